/*
 * Keeps textures of layer images on the graphics card, halved until they roughly match the size
 * they are seen at. beginPaint() or proceed() starts a round and sets how much may be sent.
 * picture() and depthPicture() compare the wanted image and level with what is shown and what is
 * on its way. A new version is converted and halved on the pool where needed, then uploaded tile
 * by tile; the old tiles stay until the last new one is there. The round's start time and its flag
 * for a sent tile are shared by all layers. Calls that make or delete textures need the GL
 * context.
 */
#include "app/canvas/layer_textures.h"

#include <cmath>
#include <limits>

#include <QThread>
#include <QtConcurrent>

#include "app/canvas/reduce_picture.h"
#include "platform/process/thread_priority.h"

namespace quillo {

namespace {

constexpr int kCoarsestLevel = 6;
// A picture is shown up to this much smaller (in powers of two) than its texture before it is halved.
constexpr double kOversize = 0.75;
// A paint that took longer so far sends a single tile, so that all arrive sometime.
constexpr std::chrono::milliseconds kTimeForPictures{4};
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

// Neighbouring tiles start 1016 pixels apart, so that a tile with 4 pixels of overlap on both
// sides comes to 1024.
constexpr int kTileStep = kLongestSide - 2 * kOverlap;

int tilesAlong(int length) { return length <= kLongestSide ? 1 : (length + kTileStep - 1) / kTileStep; }

// A length of 2048 gives three tiles: they show 0 to 1016, 1016 to 2032 and 2032 to 2048, from
// textures that hold 0 to 1020, 1012 to 2036 and 2028 to 2048. The shown parts meet without a gap,
// and the overlap stops at the picture's own edges.
TileSpan tileSpan(int length, int index) {
    if (tilesAlong(length) == 1) return {0, length, 0, length};
    const int first = index * kTileStep, end = std::min(first + kTileStep, length);
    return {first, end, std::max(first - kOverlap, 0), std::min(end + kOverlap, length)};
}

QImage preparedPicture(const QImage& image, int level, QImage::Format format, const QThread* painting) {
    // Software drivers paint with threads of their own. The painting thread does this itself when it has to wait.
    if (QThread::currentThread() != painting) platform::yieldToOtherThreads(platform::Yield::some);
    return reducePicture(image.format() == format ? image : image.convertToFormat(format), level);
}

}  // namespace

GLuint uploadPicture(Gl& gl, const QImage& image, const QRect& part) {
    GLuint texture = 0;
    gl.glGenTextures(1, &texture);
    gl.glBindTexture(GL_TEXTURE_2D, texture);
    // No mipmaps: the texture has the size that it is shown at.
    gl.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    gl.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    gl.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    gl.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    // Counted in pixels, this lets GL step over the rest of an image row when the part is narrower
    // than the image. It goes back to 0 afterwards, as it is state that other uploads share.
    gl.glPixelStorei(GL_UNPACK_ROW_LENGTH, GLint(image.bytesPerLine() / 4));
    gl.glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, part.width(), part.height(), 0, GL_RGBA, GL_UNSIGNED_BYTE,
                    image.constScanLine(part.top()) + std::ptrdiff_t(part.left()) * 4);
    gl.glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    return texture;
}

LayerTextures::LayerTextures(Gl& gl, bool isSoftware) : gl_(gl), isSoftware_(isSoftware) {}

LayerTextures::~LayerTextures() {
    // Drops jobs that haven't started, as the pool waits for its jobs when it is destroyed.
    preparers_.clear();
    forget([](int) { return true; });
}

// At density 4 the logarithm is 2, less 0.75 is 1.25, rounded up 2; where fine pictures are taken,
// one halving fewer leaves 1. The negated comparison sends NaN to level 0 too.
int LayerTextures::levelFor(double density) const {
    if (!(density > 1)) return 0;
    const double halvings = std::ceil(std::log2(density) - kOversize) - (takesFine() ? 1 : 0);
    return int(std::clamp(halvings, 0.0, double(kCoarsestLevel)));
}

void LayerTextures::beginPaint(Sending sending, bool fine) {
    fine_ = fine;
    beginSending(sending);
}

void LayerTextures::beginSending(Sending sending) {
    // Whoever doesn't wait still needs time to go on, above all to paint. Sending takes longer than preparing anyway.
    const int threads = QThread::idealThreadCount();
    preparers_.setMaxThreadCount(sending == Sending::everything ? threads
                                 : sending == Sending::aLittle  ? std::max(threads / 4, 1)
                                                                : 1);
    sending_ = sending;
    unfinished_ = false;
    sent_ = false;
    began_ = std::chrono::steady_clock::now();
}

void LayerTextures::proceed() {
    beginSending(Sending::aLittle);
    for (auto* entries : {&pictures_, &depths_}) {
        for (auto& [layer, entry] : *entries) {
            if (entry.coming) proceed(entry);
        }
    }
}

void LayerTextures::prepare(int layer, const QImage& image, double density) {
    Entry& entry = pictures_[layer];
    const Version wanted{image.cacheKey(), levelFor(density)};
    if (!entry.shown.tiles.empty() && entry.shownVersion == wanted) {
        // What is shown is wanted again, so another version on its way is dropped.
        cancel(entry);
    } else if (entry.coming != wanted) {
        begin(entry, image, wanted, QImage::Format_RGBA8888_Premultiplied);
    }
}

// The pointer may lead to the former version while the new one is on its way. It holds until
// forget() removes the layer, as the map doesn't move its entries when it grows.
const LayerPicture* LayerTextures::picture(int layer, const QImage& image, double density) {
    prepare(layer, image, density);
    Entry& entry = pictures_[layer];
    if (entry.coming) proceed(entry);
    entry.shown.isFine = density > 1 && takesFine();
    return entry.shown.tiles.empty() ? nullptr : &entry.shown;
}

GLuint LayerTextures::depthPicture(int layer, const QImage& image) {
    Entry& entry = depths_[layer];
    // Halved until the longer side fits into one texture: 3000 exceeds 1024 and 2048 but not 4096,
    // so level 2 makes it about 750.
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
    // Nothing to convert or halve: the image's pixels are shared, not copied, and can be sent in
    // this very paint.
    if (version.level == 0 && image.format() == format) {
        entry.pixels = image;
    } else {
        entry.preparing =
            QtConcurrent::run(&preparers_, preparedPicture, image, version.level, format, QThread::currentThread());
    }
}

void LayerTextures::proceed(Entry& entry) {
    const bool waits = sending_ == Sending::everything;
    // Taking the result empties the future, so a valid one means a result still to be collected.
    // When everything has to be there at once, result() blocks until it is.
    if (entry.preparing.isValid() && (waits || entry.preparing.isFinished()))
        entry.pixels = std::exchange(entry.preparing, {}).result();
    // The first tile of a round goes out whatever the time, later ones only within 4 ms of its
    // start, unless everything is wanted. The loop also ends when sendTile() clears the pixels
    // after the last tile.
    while (!entry.pixels.isNull() && sending_ != Sending::nothing &&
           (waits || !sent_ || std::chrono::steady_clock::now() - began_ < kTimeForPictures)) {
        sendTile(entry);
        sent_ = true;
    }
    // A preparation that gave a null image leaves `coming` set but doesn't count as unfinished,
    // and the same version isn't begun again.
    if (entry.coming && (entry.preparing.isValid() || !entry.pixels.isNull())) unfinished_ = true;
}

void LayerTextures::sendTile(Entry& entry) {
    const QImage& pixels = entry.pixels;
    const int columns = tilesAlong(pixels.width()), rows = tilesAlong(pixels.height());
    // The number of tiles sent picks the next one, row by row: with 3 columns, 4 tiles are
    // followed by column 1 of row 1.
    const int column = int(entry.sent.size()) % columns, row = int(entry.sent.size()) / columns;
    const TileSpan across = tileSpan(pixels.width(), column), down = tileSpan(pixels.height(), row);
    const int width = across.textureEnd - across.textureFirst, height = down.textureEnd - down.textureFirst;

    // A reduced picture's last pixels may lie half beyond the layer's edge.
    const float side = float(1 << entry.coming->level);
    // Not rounded: a layer 1001 pixels wide spans 500.5 at level 1, and its shares have to be
    // measured by that.
    const float pixelsAcross = float(entry.fullSize.width()) / side, pixelsDown = float(entry.fullSize.height()) / side;
    constexpr float kEndless = std::numeric_limits<float>::max();
    // A share s of the layer lies at pixel s * pixelsAcross of the reduced picture; less
    // textureFirst and divided by the texture's width, that is the texture coordinate.
    PictureTile& tile = entry.sent.emplace_back(
        PictureTile{.scale = {pixelsAcross / float(width), pixelsDown / float(height)},
                    .move = {-float(across.textureFirst) / float(width), -float(down.textureFirst) / float(height)},
                    .part = {column == 0 ? -kEndless : float(across.first) / pixelsAcross,
                             row == 0 ? -kEndless : float(down.first) / pixelsDown,
                             column == columns - 1 ? kEndless : float(across.end) / pixelsAcross,
                             row == rows - 1 ? kEndless : float(down.end) / pixelsDown}});

    tile.texture = uploadPicture(gl_, pixels, QRect(across.textureFirst, down.textureFirst, width, height));
    uploadedBytes_ += std::size_t(width) * std::size_t(height) * 4;
    if (int(entry.sent.size()) < columns * rows) return;

    // Only now do the old tiles go. The new ones have to leave `sent` before cancel(), which
    // deletes the textures it finds there, and `coming` has to be read before cancel() resets it.
    deleteTextures(entry.shown.tiles);
    entry.shown.tiles = std::exchange(entry.sent, {});
    entry.shownVersion = *entry.coming;
    cancel(entry);
}

// `sent`, `preparing` and `pixels` hold something only while `coming` is set, hence the early
// return. A job that already runs isn't interrupted; its result is just not collected.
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
                // An entry doesn't delete its textures by itself, so this has to come before it is
                // erased.
                release(item->second);
                item = entries->erase(item);
            } else {
                ++item;
            }
        }
    }
}

}  // namespace quillo
