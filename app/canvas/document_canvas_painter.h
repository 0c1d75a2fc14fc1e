#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <optional>

#include <QByteArray>
#include <QSize>
#include <QSurfaceFormat>
#include <QTransform>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/base/task.h"

namespace quillo {

class LayerViewSource;
struct LayerDocument;
struct StageLighting;

/// What an OpenGL widget or context needs for the painter.
QSurfaceFormat canvasSurfaceFormat();

/// Where and how a document is painted.
struct CanvasPaint {
    QSize pixels{};          // of the framebuffer, all of which may be painted
    QTransform transform{};  // from the document to those pixels, counted from the top left
    /// For covers, thumbnails and the stage: the layers alone, without paper, previews and wireframes.
    bool allLayers = false;
    /// Nothing is left for a later paint, however long that takes.
    bool wait = false;
    /// For a window, which must answer in between: where painting takes long, the last whole picture is shown, in
    /// its new place, until the next is there. The listeners are told when to paint again.
    bool mayTakeSteps = false;
    /// With `mayTakeSteps`: the document still looks as it did in the last paint.
    bool isUnchanged = false;
    const StageLighting* lighting = nullptr;  // null: unlit
    /// Gets the milliseconds that painting each layer took.
    std::function<void(int layer, double milliseconds)> onLayerPainted{};
};

/// Paints documents with OpenGL: textured, deformed layers with their blend modes, clip layers and lights.
/// Keeps what it sent to the graphics card, and sends again only what changed.
///
/// One painter serves one context. Tells its listeners when there is more to see than the last paint could
/// show: pictures that have reached the card since, or lights whose program was just loaded.
class DocumentCanvasPainter : public ChangeNotifier {
public:
    DocumentCanvasPainter();
    /// The context must be current if anything was painted and release() wasn't called.
    ~DocumentCanvasPainter();
    DocumentCanvasPainter(const DocumentCanvasPainter&) = delete;
    DocumentCanvasPainter& operator=(const DocumentCanvasPainter&) = delete;

    /// Builds the programs in the current context, which takes a moment, and lets the driver get ready for paints of so
    /// many pixels. Otherwise the first paints do it.
    void prepare(QSize pixels);

    /// Paints into the current context's current framebuffer, over what is there. Leaves that framebuffer
    /// bound, and blending, scissor and depth test off.
    void paint(LayerViewSource& source, const CanvasPaint& paint);

    /// Whether the last paint showed everything, as far as it can be shown.
    bool isWhole() const;

    /// Sends pictures that such a paint with `wait` will need, for a few milliseconds. True when all are there.
    bool sendPictures(LayerViewSource& source, const CanvasPaint& paint);

    /// Has the lights' program loaded, unless it is there. Call it whenever a canvas gets lights; until it is
    /// loaded, and when it can't be, layers are painted unlit.
    void loadLightingShader();

    /// To be called before another document is painted: its layers may have the same ids, and must not be shown with
    /// the pictures of the last one until their own are there. Needs the context.
    void forgetDocument();

    /// Frees everything on the graphics card; the next paint may use another context. The present one must
    /// be current.
    void release();

    /// What was sent to the graphics card since the last release().
    std::size_t uploadedBytes() const;

private:
    class Device;
    Task<> readLightingShader();
    void makeDevice();
    void rehearse(int step);
    void runLater(std::chrono::milliseconds time, std::function<void()> action);
    void paintStep(LayerViewSource& source, const LayerDocument& document, CanvasPaint paint);
    void sendPicturesIn(std::chrono::milliseconds time);
    void sendMorePictures();

    std::unique_ptr<Device> device_;
    std::optional<QByteArray> lightingSource_;
    bool isLoadingLights_ = false;
    bool isUnsupported_ = false;
    LifetimeGuard guard_;
};

}  // namespace quillo
