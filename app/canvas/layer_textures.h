#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <unordered_map>
#include <vector>

#include <QFuture>
#include <QImage>
#include <QThreadPool>

#include "app/canvas/gl.h"

namespace quillo {

/// One texture of a picture, with a few pixels more than it has to show: its neighbours' edges.
struct PictureTile {
    GLuint texture = 0;
    // Texture coordinates are shares of the layer, scaled and then moved.
    float scale[2] = {1, 1};
    float move[2] = {0, 0};
    // The shares of the layer that it shows: left, top, right, bottom. Endless at the picture's own edges.
    float part[4] = {};
};

/// How much of the pictures a paint sends to the graphics card.
enum class Sending { nothing, aLittle, everything };

/// A layer's picture on the graphics card.
struct LayerPicture {
    std::vector<PictureTile> tiles;
    bool isFine = false;  // has more pixels than are shown: take the average of several
};

/// Makes a texture of a part of an image, which has four bytes a pixel.
GLuint uploadPicture(Gl& gl, const QImage& image, const QRect& part);

/// The layers' pictures on the graphics card, as fine as they are seen: of a large picture that is shown
/// small, only a reduced one is sent. Large pictures travel in tiles over several paints, so that no paint
/// takes long; until then the layer's former one is shown.
class LayerTextures {
public:
    /// `isSoftware`: no graphics card, spare its time.
    LayerTextures(Gl& gl, bool isSoftware);
    ~LayerTextures();
    LayerTextures(const LayerTextures&) = delete;
    LayerTextures& operator=(const LayerTextures&) = delete;

    /// With Sending::everything every picture is there at once, however long that takes. `fine`: looks matter more than
    /// time.
    void beginPaint(Sending sending, bool fine);
    /// `density`: how many of the image's pixels lie along one pixel of the canvas. Null while nothing is there.
    const LayerPicture* picture(int layer, const QImage& image, double density);
    /// Begins to reduce a picture that a later call of picture() will want.
    void prepare(int layer, const QImage& image, double density);
    /// Normals and depth: channels that are not colours, with straight alpha. Always a single texture.
    GLuint depthPicture(int layer, const QImage& image);
    /// Goes on with all pictures that are on their way, for a few milliseconds.
    void proceed();
    /// Whether the pictures given since beginPaint(), or those of proceed(), are still on their way.
    bool unfinished() const { return unfinished_; }
    /// Whether one of them came further since then.
    bool progressed() const { return sent_; }

    void forget(const std::function<bool(int layer)>& isGone);

    /// What was sent to the graphics card so far.
    std::size_t uploadedBytes() const { return uploadedBytes_; }

private:
    struct Version {
        qint64 image = 0;
        int level = 0;  // how often it was halved
        bool operator==(const Version&) const = default;
    };
    struct Entry {
        LayerPicture shown;
        Version shownVersion;

        // on its way
        std::optional<Version> coming;
        QSize fullSize;
        QFuture<QImage> preparing;
        QImage pixels;
        std::vector<PictureTile> sent;
    };

    int levelFor(double density) const;
    bool takesFine() const { return fine_ || !isSoftware_; }
    void beginSending(Sending sending);
    void begin(Entry& entry, const QImage& image, Version version, QImage::Format format);
    void proceed(Entry& entry);
    void sendTile(Entry& entry);
    void cancel(Entry& entry);
    void release(Entry& entry);
    void deleteTextures(std::vector<PictureTile>& tiles);

    Gl& gl_;
    QThreadPool preparers_;  // of its own: after an import, others fill the common one for long
    std::unordered_map<int, Entry> pictures_;
    std::unordered_map<int, Entry> depths_;
    const bool isSoftware_;
    std::chrono::steady_clock::time_point began_;  // this paint
    bool sent_ = false;                            // something in this paint
    Sending sending_ = Sending::aLittle;
    bool fine_ = false;
    bool unfinished_ = false;
    std::size_t uploadedBytes_ = 0;
};

}  // namespace quillo
