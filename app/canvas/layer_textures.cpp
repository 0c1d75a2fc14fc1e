#include "app/canvas/layer_textures.h"

#include <cmath>
#include <limits>

#include <QThread>
#include <QtConcurrent>

#include "app/canvas/reduce_picture.h"

namespace quillo {

namespace {

constexpr int kCoarsestLevel = 6;
// A picture is shown up to this much smaller (in powers of two) than its texture before it is halved.
constexpr double kOversize = 0.75;
// A paint that took longer so far sends a single tile, so that all arrive sometime.
constexpr std::chrono::milliseconds kTimeForPictures{8};
// Of a texture in pixels. Software drivers clear a texture when it is made: one of 4096 x 4096 takes long
// enough to be felt.
constexpr int kLongestSide = 1024;
constexpr int kOverlap = 4;  // as far as filters reach beyond a tile's part

/// Of one side of a picture: what a tile shows, and the pixels that its texture holds for that.
struct TileSpan {
    int first = 0;
    int end = 0;
    int textureFirst = 0;
    int textureEnd = 0;
};

constexpr int kTileStep = kLongestSide - 2 * kOverlap;

int tilesAlong(int length) { return length <= kLongestSide ? 1 : (length + kTileStep - 1) / kTileStep; }

TileSpan tileSpan(int length, int index) {
    if (tilesAlong(length) == 1) return {0, length, 0, length};
    const int first = index * kTileStep, end = std::min(first + kTileStep, length);
    return {first, end, std::max(first - kOverlap, 0), std::min(end + kOverlap, length)};
}

QImage preparedPicture(const QImage& image, int level, QImage::Format format) {
    return reducePicture(image.format() == format ? image : image.convertToFormat(format), level);
}

}  // namespace

LayerTextures::LayerTextures(Gl& gl) : gl_(gl) {
    const QByteArray renderer(reinterpret_cast<const char*>(gl_.glGetString(GL_RENDERER)));
    isSoftware_ = renderer.contains("llvmpipe") || renderer.contains("softpipe") || renderer.contains("SwiftShader");
}

LayerTextures::~LayerTextures() {
    preparers_.clear();
    forget([](int) { return true; });
}

int LayerTextures::levelFor(double density) const {
    if (!(density > 1)) return 0;
    const double halvings = std::ceil(std::log2(density) - kOversize) - (takesFine() ? 1 : 0);
    return int(std::clamp(halvings, 0.0, double(kCoarsestLevel)));
}

void LayerTextures::beginPaint(bool wait, bool fine) {
    // Whoever doesn't wait still needs time to go on.
    preparers_.setMaxThreadCount(wait ? QThread::idealThreadCount() : std::max(QThread::idealThreadCount() / 2, 1));
    wait_ = wait;
    fine_ = fine;
    unfinished_ = false;
    sent_ = false;
    began_ = std::chrono::steady_clock::now();
}

void LayerTextures::prepare(int layer, const QImage& image, double density) {
    Entry& entry = pictures_[layer];
    const Version wanted{image.cacheKey(), levelFor(density)};
    if (!entry.shown.tiles.empty() && entry.shownVersion == wanted) {
        cancel(entry);
    } else if (entry.coming != wanted) {
        begin(entry, image, wanted, QImage::Format_RGBA8888_Premultiplied);
    }
}

const LayerPicture* LayerTextures::picture(int layer, const QImage& image, double density) {
    prepare(layer, image, density);
    Entry& entry = pictures_[layer];
    if (entry.coming) proceed(entry);
    entry.shown.isFine = density > 1 && takesFine();
    return entry.shown.tiles.empty() ? nullptr : &entry.shown;
}

GLuint LayerTextures::depthPicture(int layer, const QImage& image) {
    Entry& entry = depths_[layer];
    Version wanted{image.cacheKey()};
    while (std::max(image.width(), image.height()) > kLongestSide << wanted.level) ++wanted.level;
    if (entry.shown.tiles.empty() || entry.shownVersion != wanted) {
        if (entry.coming != wanted) begin(entry, image, wanted, QImage::Format_RGBA8888);
        proceed(entry);
    }
    return entry.shown.tiles.empty() ? 0 : entry.shown.tiles.front().texture;
}

void LayerTextures::begin(Entry& entry, const QImage& image, Version version, QImage::Format format) {
    cancel(entry);
    entry.coming = version;
    entry.fullSize = image.size();
    if (version.level == 0 && image.format() == format) {
        entry.pixels = image;
    } else {
        entry.preparing = QtConcurrent::run(&preparers_, preparedPicture, image, version.level, format);
    }
}

void LayerTextures::proceed(Entry& entry) {
    if (entry.preparing.isValid() && (wait_ || entry.preparing.isFinished()))
        entry.pixels = std::exchange(entry.preparing, {}).result();
    while (!entry.pixels.isNull() &&
           (wait_ || !sent_ || std::chrono::steady_clock::now() - began_ < kTimeForPictures)) {
        sendTile(entry);
        sent_ = true;
    }
    if (entry.coming && (entry.preparing.isValid() || !entry.pixels.isNull())) unfinished_ = true;
}

void LayerTextures::sendTile(Entry& entry) {
    const QImage& pixels = entry.pixels;
    const int columns = tilesAlong(pixels.width()), rows = tilesAlong(pixels.height());
    const int column = int(entry.sent.size()) % columns, row = int(entry.sent.size()) / columns;
    const TileSpan across = tileSpan(pixels.width(), column), down = tileSpan(pixels.height(), row);
    const int width = across.textureEnd - across.textureFirst, height = down.textureEnd - down.textureFirst;

    // A reduced picture's last pixels may lie half beyond the layer's edge.
    const float side = float(1 << entry.coming->level);
    const float pixelsAcross = float(entry.fullSize.width()) / side, pixelsDown = float(entry.fullSize.height()) / side;
    constexpr float kEndless = std::numeric_limits<float>::max();
    PictureTile& tile = entry.sent.emplace_back(
        PictureTile{.scale = {pixelsAcross / float(width), pixelsDown / float(height)},
                    .move = {-float(across.textureFirst) / float(width), -float(down.textureFirst) / float(height)},
                    .part = {column == 0 ? -kEndless : float(across.first) / pixelsAcross,
                             row == 0 ? -kEndless : float(down.first) / pixelsDown,
                             column == columns - 1 ? kEndless : float(across.end) / pixelsAcross,
                             row == rows - 1 ? kEndless : float(down.end) / pixelsDown}});

    gl_.glGenTextures(1, &tile.texture);
    gl_.glBindTexture(GL_TEXTURE_2D, tile.texture);
    // No mipmaps: the texture has the size that it is shown at.
    gl_.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    gl_.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    gl_.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    gl_.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    gl_.glPixelStorei(GL_UNPACK_ROW_LENGTH, GLint(pixels.bytesPerLine() / 4));
    gl_.glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                     pixels.constScanLine(down.textureFirst) + std::ptrdiff_t(across.textureFirst) * 4);
    gl_.glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    uploadedBytes_ += std::size_t(width) * std::size_t(height) * 4;
    if (int(entry.sent.size()) < columns * rows) return;

    deleteTextures(entry.shown.tiles);
    entry.shown.tiles = std::exchange(entry.sent, {});
    entry.shownVersion = *entry.coming;
    cancel(entry);
}

void LayerTextures::cancel(Entry& entry) {
    if (!entry.coming) return;
    deleteTextures(entry.sent);
    entry.coming.reset();
    entry.preparing.cancel();
    entry.preparing = {};
    entry.pixels = {};
}

void LayerTextures::release(Entry& entry) {
    cancel(entry);
    deleteTextures(entry.shown.tiles);
}

void LayerTextures::deleteTextures(std::vector<PictureTile>& tiles) {
    for (const PictureTile& tile : tiles) gl_.glDeleteTextures(1, &tile.texture);
    tiles.clear();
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
