/*
 * Paints a document, scaled to a wanted size, into a framebuffer of a private OpenGL context and
 * returns the pixels as an image. prepare() can send pictures ahead of time, and render() does the
 * painting and reading; both create the context on demand through makeCurrent(). The context, the
 * painter and the framebuffer are kept between calls. Each entry point puts a CurrentContextKeeper
 * on the stack before it switches contexts, so the caller finds its own context current again on
 * every way out.
 */
#include "app/canvas/offscreen_cover_renderer.h"

#include <QOpenGLFramebufferObject>
#include <QOpenGLFunctions>

#include "app/base/log.h"
#include "app/document/model/layer_tree.h"
#include "app/engine/context/layer_view_source.h"

namespace quillo {

namespace {

/// Gives the thread its former context back.
class CurrentContextKeeper {
public:
    CurrentContextKeeper()
        : context_(QOpenGLContext::currentContext()), surface_(context_ ? context_->surface() : nullptr) {}
    ~CurrentContextKeeper() {
        // Without a former context there is nothing to return to, so the one used in between is
        // released instead of staying current on this thread.
        if (context_) {
            context_->makeCurrent(surface_);
        } else if (QOpenGLContext* used = QOpenGLContext::currentContext()) {
            used->doneCurrent();
        }
    }
    CurrentContextKeeper(const CurrentContextKeeper&) = delete;
    CurrentContextKeeper& operator=(const CurrentContextKeeper&) = delete;

private:
    QOpenGLContext* context_;
    QSurface* surface_;
};

bool canBePainted(const LayerDocument* document, QSize size) {
    return document && document->width > 0 && document->height > 0 && !size.isEmpty();
}

CanvasPaint paintOf(const LayerDocument& document, QSize size) {
    return {.pixels = size,
            .transform =
                QTransform::fromScale(double(size.width()) / document.width, double(size.height()) / document.height),
            .allLayers = true,
            .wait = true};
}

}  // namespace

OffscreenCoverRenderer::OffscreenCoverRenderer() = default;

OffscreenCoverRenderer::~OffscreenCoverRenderer() {
    if (!context_) return;
    const CurrentContextKeeper keeper;
    if (!context_->makeCurrent(&surface_)) return;
    painter_.release();
    target_.reset();
}

bool OffscreenCoverRenderer::makeCurrent() {
    if (!context_) {
        context_ = std::make_unique<QOpenGLContext>();
        context_->setFormat(canvasSurfaceFormat());
        if (!context_->create()) {
            // Dropping the failed context lets the next call try again, as a null context_ means
            // that none was made yet.
            context_.reset();
            return false;
        }
        surface_.setFormat(context_->format());
        surface_.create();
    }
    return context_->makeCurrent(&surface_);
}

bool OffscreenCoverRenderer::prepare(LayerViewSource& source, QSize size) {
    const LayerDocument* document = source.layerTree();
    if (!canBePainted(document, size)) return true;
    const CurrentContextKeeper keeper;
    // Has to be read before makeCurrent(), which fills context_. The call that creates the context
    // returns false without sending pictures, and leaves those to a later call.
    const bool isNew = !context_;
    if (!makeCurrent()) return true;  // render() tells
    return !isNew && painter_.sendPictures(source, paintOf(*document, size));
}

QImage OffscreenCoverRenderer::render(LayerViewSource& source, QSize size) {
    const LayerDocument* document = source.layerTree();
    if (!canBePainted(document, size)) return {};
    const CurrentContextKeeper keeper;
    if (!makeCurrent()) {
        logLine("CoverRenderer", "no OpenGL context");
        return {};
    }
    if (!target_ || target_->size() != size) target_ = std::make_unique<QOpenGLFramebufferObject>(size);
    if (!target_->bind()) {
        logLine("CoverRenderer", "no framebuffer");
        return {};
    }
    QOpenGLFunctions& gl = *context_->functions();
    // glClear is confined to the scissor rectangle, so a test left on would keep old pixels of the
    // reused framebuffer.
    gl.glDisable(GL_SCISSOR_TEST);
    gl.glClearColor(0, 0, 0, 0);
    gl.glClear(GL_COLOR_BUFFER_BIT);

    painter_.paint(source, paintOf(*document, size));

    QImage picture(size, QImage::Format_RGBA8888_Premultiplied);
    if (!picture.isNull())
        gl.glReadPixels(0, 0, size.width(), size.height(), GL_RGBA, GL_UNSIGNED_BYTE, picture.bits());
    return std::move(picture).mirrored();
}

}  // namespace quillo
