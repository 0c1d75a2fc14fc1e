/*
 * Paints a document into the current OpenGL context and spreads the costly parts over several
 * turns of the event loop. A paint makes the device on demand, then draws either straight to the
 * framebuffer or, without a graphics card, in timed steps into a picture kept between paints.
 * Textures left over are sent by a chain of delayed calls, which tell the listeners when painting
 * again is worthwhile. Delayed work that needs OpenGL first makes the context current in which the
 * device was made. The lighting shader is read in the background and built by the next paint.
 */
#include "app/canvas/document_canvas_painter.h"

#include <QOpenGLContext>
#include <QOpenGLVersionFunctionsFactory>
#include <QTimer>

#include "app/base/background.h"
#include "app/base/files.h"
#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/canvas/canvas_device.h"
#include "app/canvas/canvas_rehearsal.h"
#include "app/canvas/document_walk.h"
#include "app/canvas/lighting_uniforms.h"
#include "app/engine/context/layer_view_source.h"
#include "app/settings/assets/asset_path.h"

namespace quillo {

using std::chrono::milliseconds;
using std::chrono::steady_clock;

namespace {

constexpr int kPaintsBetweenCleanings = 64;
constexpr milliseconds kWaitForPictures{10};  // while none can be sent yet
// While pictures arrive, the canvas is painted again this often: every paint delays them.
constexpr milliseconds kPaintsOfArrivals{400};
// How long a paint may take without a graphics card. While pictures arrive, there is more to do in every frame.
constexpr milliseconds kStep{30};
constexpr milliseconds kStepOfArrivals{12};

constexpr char kLightingShader[] = "shaders/layer_lighting.frag";

}  // namespace

class DocumentCanvasPainter::Device : public CanvasDevice {
public:
    using CanvasDevice::CanvasDevice;

    /// For what is done between the paints.
    bool makeCurrent() { return context->makeCurrent(surface); }

    // Taken when the device is made, so a context must be current then. Work between the paints
    // returns to this context and surface.
    QOpenGLContext* context = QOpenGLContext::currentContext();
    QSurface* surface = context->surface();
    steady_clock::time_point lastPaint;
    int paints = 0;
    bool isSending = false;
    bool isArriving = true;  // until a whole picture shows everything
};

QSurfaceFormat canvasSurfaceFormat() {
    QSurfaceFormat format;
    format.setRenderableType(QSurfaceFormat::OpenGL);
    format.setVersion(3, 3);
    format.setProfile(QSurfaceFormat::CoreProfile);
    format.setAlphaBufferSize(8);
    format.setStencilBufferSize(8);  // QPainter cuts paths with it
    return format;
}

DocumentCanvasPainter::DocumentCanvasPainter() = default;
DocumentCanvasPainter::~DocumentCanvasPainter() = default;

void DocumentCanvasPainter::release() {
    device_.reset();
    isUnsupported_ = false;
}

void DocumentCanvasPainter::forgetDocument() {
    if (!device_) return;
    device_->forget([](int) { return true; });
    device_->picture.clear();
    device_->isArriving = true;
}

std::size_t DocumentCanvasPainter::uploadedBytes() const { return device_ ? device_->uploadedBytes() : 0; }

void DocumentCanvasPainter::makeDevice() {
    if (device_ || isUnsupported_) return;
    try {
        Gl* gl = QOpenGLVersionFunctionsFactory::get<Gl>(QOpenGLContext::currentContext());
        if (!gl || !gl->initializeOpenGLFunctions()) throw std::runtime_error("OpenGL 3.3 is not available");
        device_ = std::make_unique<Device>(*gl);
    } catch (...) {
        // Remembered, so that later paints don't try and log again until release().
        isUnsupported_ = true;
        logCurrentError("DocumentCanvas: nothing can be painted");
    }
}

void DocumentCanvasPainter::runLater(milliseconds time, std::function<void()> action) {
    const auto run = [this, alive = guard_.watch(), action = std::move(action)] {
        // `alive` comes first: device_ is a member, and may be read only while the painter exists.
        // Actions can rely on having a device, though after release() it may be a newer one than
        // when they were planned.
        if (alive && device_) runGuarded("DocumentCanvas: between the paints", action);
    };
    // Two rounds of the event loop, so that what the artist does in the meantime comes first.
    QTimer::singleShot(time, [run] { QTimer::singleShot(0, run); });
}

void DocumentCanvasPainter::prepare(QSize pixels) {
    makeDevice();
    if (!device_) return;
    device_->groups.makeRoom(pixels);
    if (device_->isSoftware()) device_->picture.makeRoom(pixels);
    rehearse(0);
}

// One step for each turn of the event loop, until rehearsePainting() returns false or the context
// can't be made current.
void DocumentCanvasPainter::rehearse(int step) {
    runLater(milliseconds(0), [this, step] {
        if (!device_->makeCurrent()) return;
        const bool wasStep = rehearsePainting(*device_, step);
        device_->context->doneCurrent();
        if (wasStep) rehearse(step + 1);
    });
}

void DocumentCanvasPainter::paint(LayerViewSource& source, const CanvasPaint& paint) {
    makeDevice();
    if (!device_ || paint.pixels.isEmpty()) return;
    const LayerDocument* document = source.layerTree();
    if (!document) return forgetDocument();
    if (lightingSource_ && !device_->hasLightingProgram()) {
        try {
            device_->buildLightingProgram(lightingDeclarations() + *lightingSource_);
        } catch (...) {
            // Without its source the program isn't tried again in every paint;
            // loadLightingShader() may read it anew.
            lightingSource_.reset();
            logLine("DocumentCanvas", "lighting shader unavailable (" + currentErrorText() + ")");
        }
    }

    if (paint.mayTakeSteps && device_->isSoftware()) {
        paintStep(source, *document, paint);
    } else {
        device_->beginPaint(paint.pixels, paint.wait ? Sending::everything : Sending::aLittle);
        paintDocument(*device_, source, *document, paint);
        device_->endPaint();
    }
    // After 64, 128 and so on paints, what is kept for layers that the source no longer knows is
    // dropped.
    if (++device_->paints % kPaintsBetweenCleanings == 0)
        device_->forget([&](int layer) { return !source.layerById(layer); });
    device_->lastPaint = steady_clock::now();
    if (device_->textures.unfinished()) sendPicturesIn(milliseconds(0));
}

// `paint` is a copy because its transform is replaced: a picture begun for an earlier view is
// finished for that view, and show() then places it where the present one wants it.
void DocumentCanvasPainter::paintStep(LayerViewSource& source, const LayerDocument& document, CanvasPaint paint) {
    const QTransform shown = paint.transform;
    StepwisePicture& picture = device_->picture;
    if (!paint.isUnchanged) picture.invalidate();
    if (picture.beginStep(paint.pixels, paint.transform, device_->isArriving ? kStepOfArrivals : kStep)) {
        paint.transform = picture.transform();
        device_->beginPaint(paint.pixels, Sending::nothing);  // that happens between the paints
        // What fails leaves its layers out, and doesn't keep the window from showing the others.
        runGuarded("DocumentCanvas: paint", [&] { paintDocument(*device_, source, document, paint, &picture); });
        device_->endPaint();
        picture.endStep();
        // While this is true, it takes both to end it: no texture unfinished, and a picture
        // painted to its end. After that an unfinished picture alone doesn't set it again; here
        // only unfinished textures do.
        device_->isArriving = device_->textures.unfinished() || (device_->isArriving && picture.isUnfinished());
    }
    picture.show(shown);
    if (picture.isUnfinished()) runLater(milliseconds(0), [this] { notifyListeners(); });
}

// Without a device there is nothing to wait for, so a context that can't be used counts as whole.
bool DocumentCanvasPainter::isWhole() const {
    if (isLoadingLights_) return false;
    return !device_ || !(device_->isSoftware() ? device_->isArriving : device_->textures.unfinished());
}

bool DocumentCanvasPainter::sendPictures(LayerViewSource& source, const CanvasPaint& paint) {
    makeDevice();
    const LayerDocument* document = source.layerTree();
    if (!device_ || !document) return true;
    device_->textures.beginPaint(Sending::aLittle, true);
    sendDocumentPictures(*device_, source, *document, paint);
    return !device_->textures.unfinished();
}

void DocumentCanvasPainter::sendPicturesIn(milliseconds time) {
    if (std::exchange(device_->isSending, true)) return;
    runLater(time, [this] { sendMorePictures(); });
}

void DocumentCanvasPainter::sendMorePictures() {
    // Cleared first, or sendPicturesIn() below would take this very call for a pending one and the
    // chain would end.
    device_->isSending = false;
    if (!device_->makeCurrent()) return;
    device_->textures.proceed();
    device_->context->doneCurrent();
    const bool isDone = !device_->textures.unfinished();
    // Without progress it looks again after 10 ms instead of keeping the event loop busy.
    if (!isDone) sendPicturesIn(device_->textures.progressed() ? milliseconds(0) : kWaitForPictures);
    // With pictures still missing, a new paint is asked for once the last is 400 ms old; when all
    // are there, one is asked for at once.
    if (!isDone && steady_clock::now() - device_->lastPaint < kPaintsOfArrivals) return;
    device_->picture.invalidate();
    runLater(milliseconds(0), [this] { notifyListeners(); });
}

void DocumentCanvasPainter::loadLightingShader() {
    if (lightingSource_ || isLoadingLights_) return;
    isLoadingLights_ = true;
    spawn(readLightingShader(), "DocumentCanvas: lighting shader");
}

Task<> DocumentCanvasPainter::readLightingShader() {
    // Taken before the wait, during which the painter may be destroyed; after it no member may be
    // touched until `alive` is checked.
    const WeakGuard alive = guard_.watch();
    const QString path = assetPath(QLatin1String(kLightingShader));
    std::optional<QByteArray> source;
    try {
        source = co_await runInBackground(readFile, path);
    } catch (...) {
        logLine("DocumentCanvas", "lighting shader unavailable (" + currentErrorText() + ")");
    }
    if (!alive) co_return;
    isLoadingLights_ = false;
    lightingSource_ = std::move(source);
    if (device_ && lightingSource_) device_->picture.invalidate();
    // Told after a failure too, since isWhole() was false while loading.
    notifyListeners();
}

}  // namespace quillo
