#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <unordered_map>

#include <QFuture>
#include <QImage>
#include <QSizeF>
#include <QThreadPool>

#include "app/canvas/gl.h"

namespace quillo {

/// A picture on the graphics card.
struct LayerTexture {
    GLuint id = 0;
    QSizeF share;         // of the texture that the picture fills: its last pixels may lie half beyond the edge
    bool isFine = false;  // has more pixels than are shown: take the average of several
};

/// The layers' pictures on the graphics card, as fine as they are seen: of a large picture that is shown
/// small, only a reduced one is sent. Large pictures travel over several paints, so that no paint takes
/// long; until then the layer's former one is shown.
class LayerTextures {
public:
    explicit LayerTextures(Gl& gl);
    ~LayerTextures();
    LayerTextures(const LayerTextures&) = delete;
    LayerTextures& operator=(const LayerTextures&) = delete;

    /// `wait`: every picture is there at once, however long that takes.
    void beginPaint(bool wait);
    /// `density`: how many of the image's pixels lie along one pixel of the canvas. Null while nothing is there.
    const LayerTexture* picture(int layer, const QImage& image, double density);
    /// Begins to reduce a picture that a later call of picture() will want.
    void prepare(int layer, const QImage& image, double density);
    /// Normals and depth: channels that are not colours, in full size and with straight alpha.
    const LayerTexture* depthPicture(int layer, const QImage& image);
    /// Whether the pictures given since beginPaint() are still on their way.
    bool unfinished() const { return unfinished_; }

    void forget(const std::function<bool(int layer)>& isGone);

    /// What was sent to the graphics card so far.
    std::size_t uploadedBytes() const { return uploadedBytes_; }

private:
    struct Version {
        qint64 image = 0;
        int level = 0;
        bool operator==(const Version&) const = default;
    };
    struct Entry {
        LayerTexture shown;
        Version shownVersion;
        QSize shownSize;  // of the whole picture

        // on its way
        std::optional<Version> coming;
        QSize fullSize;
        QFuture<QImage> reducing;
        QImage pixels;
        LayerTexture texture;
        int sentRows = 0;
    };

    int levelFor(QSize image, double density) const;
    bool takesFine() const { return wait_ || !isSoftware_; }
    void begin(Entry& entry, const QImage& image, Version version);
    void proceed(Entry& entry);
    void createTexture(Entry& entry);
    void sendRows(Entry& entry);
    void cancel(Entry& entry);
    void release(Entry& entry);

    Gl& gl_;
    QThreadPool reducers_;  // of its own: after an import, others fill the common one for long
    std::unordered_map<int, Entry> pictures_;
    std::unordered_map<int, Entry> depths_;
    GLint largestSide_ = 0;
    bool isSoftware_ = false;           // no graphics card: spare its time
    std::chrono::nanoseconds spent_{};  // in this paint
    bool wait_ = false;
    bool unfinished_ = false;
    std::size_t uploadedBytes_ = 0;
};

}  // namespace quillo
