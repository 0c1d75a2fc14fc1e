#include "app/canvas/layer_textures.h"

#include <cmath>

#include <QtConcurrent>

#include "app/canvas/reduce_picture.h"

namespace quillo {

namespace {

constexpr double kCoarsestLevel = 6;
// A picture is shown up to this much smaller (in powers of two) than its texture before it is halved.
constexpr double kOversize = 0.75;
constexpr std::chrono::milliseconds kTimeForPictures{8};
constexpr int kBytesAtOnce = 1 << 20;

QImage asRgba(const QImage& image, QImage::Format format) {
    return image.format() == format ? image : image.convertToFormat(format);
}

QImage reducedPicture(const QImage& image, int level) {
    return reducePicture(asRgba(image, QImage::Format_RGBA8888_Premultiplied), level);
}

}  // namespace

LayerTextures::LayerTextures(Gl& gl) : gl_(gl) {
    gl_.glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largestSide_);
    const QByteArray renderer(reinterpret_cast<const char*>(gl_.glGetString(GL_RENDERER)));
    isSoftware_ = renderer.contains("llvmpipe") || renderer.contains("softpipe") || renderer.contains("SwiftShader");
}

LayerTextures::~LayerTextures() {
    reducers_.clear();
    forget([](int) { return true; });
}

int LayerTextures::levelFor(QSize image, double density) const {
    const double halvings = density > 1 ? std::ceil(std::log2(density) - kOversize) - (takesFine() ? 1 : 0) : 0;
    int level = int(std::clamp(halvings, 0.0, kCoarsestLevel));
    while (std::max(image.width(), image.height()) >> level > largestSide_) ++level;
    return level;
}

void LayerTextures::beginPaint(bool wait) {
    wait_ = wait;
    unfinished_ = false;
    spent_ = {};
}

void LayerTextures::prepare(int layer, const QImage& image, double density) {
    Entry& entry = pictures_[layer];
    const Version wanted{image.cacheKey(), levelFor(image.size(), density)};
    if (entry.shown.id && entry.shownVersion == wanted) {
        cancel(entry);
    } else if (entry.coming != wanted) {
        begin(entry, image, wanted);
    }
}

const LayerTexture* LayerTextures::picture(int layer, const QImage& image, double density) {
    prepare(layer, image, density);
    Entry& entry = pictures_[layer];
    if (entry.coming) proceed(entry);
    entry.shown.isFine = density > 1 && takesFine();
    return entry.shown.id ? &entry.shown : nullptr;
}

const LayerTexture* LayerTextures::depthPicture(int layer, const QImage& image) {
    Entry& entry = depths_[layer];
    const Version wanted{image.cacheKey(), -1};
    if (!entry.shown.id || entry.shownVersion != wanted) {
        if (entry.coming != wanted) begin(entry, image, wanted);
        proceed(entry);
    }
    return entry.shown.id ? &entry.shown : nullptr;
}

void LayerTextures::begin(Entry& entry, const QImage& image, Version version) {
    cancel(entry);
    if (entry.shown.id && entry.shownSize != image.size()) release(entry);  // of another document's layer
    entry.coming = version;
    entry.fullSize = image.size();
    if (version.level > 0) {
        entry.reducing = QtConcurrent::run(&reducers_, reducedPicture, image, version.level);
    } else {
        entry.pixels =
            asRgba(image, version.level < 0 ? QImage::Format_RGBA8888 : QImage::Format_RGBA8888_Premultiplied);
    }
}

void LayerTextures::proceed(Entry& entry) {
    if (entry.pixels.isNull() && entry.reducing.isValid()) {
        if (wait_ || entry.reducing.isFinished()) entry.pixels = std::exchange(entry.reducing, {}).result();
    }
    if (!entry.pixels.isNull()) {
        while (entry.coming && (wait_ || spent_ < kTimeForPictures)) {
            const auto begin = std::chrono::steady_clock::now();
            sendRows(entry);
            spent_ += std::chrono::steady_clock::now() - begin;
        }
    }
    if (entry.coming) unfinished_ = true;
}

void LayerTextures::createTexture(Entry& entry) {
    const QSize size = entry.pixels.size();
    const double side = 1 << std::max(entry.coming->level, 0);
    entry.texture.share = {entry.fullSize.width() / side / size.width(),
                           entry.fullSize.height() / side / size.height()};
    gl_.glGenTextures(1, &entry.texture.id);
    gl_.glBindTexture(GL_TEXTURE_2D, entry.texture.id);
    // No mipmaps: the texture has the size that it is shown at.
    gl_.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    gl_.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    gl_.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    gl_.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    gl_.glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, size.width(), size.height(), 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
}

void LayerTextures::sendRows(Entry& entry) {
    if (entry.texture.id) {
        gl_.glBindTexture(GL_TEXTURE_2D, entry.texture.id);
    } else {
        createTexture(entry);
    }
    const QImage& pixels = entry.pixels;
    const int rowBytes = pixels.width() * 4;
    const int rows = std::min(std::max(1, kBytesAtOnce / rowBytes), pixels.height() - entry.sentRows);
    gl_.glPixelStorei(GL_UNPACK_ROW_LENGTH, GLint(pixels.bytesPerLine() / 4));
    gl_.glTexSubImage2D(GL_TEXTURE_2D, 0, 0, entry.sentRows, pixels.width(), rows, GL_RGBA, GL_UNSIGNED_BYTE,
                        pixels.constScanLine(entry.sentRows));
    gl_.glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    uploadedBytes_ += std::size_t(rows) * rowBytes;
    entry.sentRows += rows;
    if (entry.sentRows < pixels.height()) return;

    if (entry.shown.id) gl_.glDeleteTextures(1, &entry.shown.id);
    entry.shown = std::exchange(entry.texture, {});
    entry.shownVersion = *entry.coming;
    entry.shownSize = entry.fullSize;
    cancel(entry);
}

void LayerTextures::cancel(Entry& entry) {
    if (!entry.coming) return;
    if (entry.texture.id) gl_.glDeleteTextures(1, &entry.texture.id);
    entry.texture = {};
    entry.coming.reset();
    entry.reducing = {};
    entry.pixels = {};
    entry.sentRows = 0;
}

void LayerTextures::release(Entry& entry) {
    cancel(entry);
    if (entry.shown.id) gl_.glDeleteTextures(1, &entry.shown.id);
    entry.shown = {};
}

void LayerTextures::forget(const std::function<bool(int layer)>& isGone) {
    for (auto* entries : {&pictures_, &depths_}) {
        for (auto item = entries->begin(); item != entries->end();) {
            if (isGone(item->first)) {
                release(item->second);
                item = entries->erase(item);
            } else {
                ++item;
            }
        }
    }
}

}  // namespace quillo
