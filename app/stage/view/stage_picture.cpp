/*
 * Paints the rigs into one texture and hands out copies of it in main memory. Each rig has a
 * Figure that paints it on a page of the full size, and StagePicture::paint lays the pages over
 * each other in the order of shown_. A page is painted anew when its size changed, its rig looks
 * different or its painter has more to show; the whole is composed anew when isStale_ is set.
 * Copying takes two calls with time between them: beginCopy starts the transfer into a buffer of
 * the card, and takeCopy maps that buffer.
 */
#include "app/stage/view/stage_picture.h"

#include <algorithm>

#include <QElapsedTimer>
#include <QOpenGLContext>
#include <QOpenGLFramebufferObject>
#include <QOpenGLVersionFunctionsFactory>

#include "app/base/guarded.h"
#include "app/canvas/document_canvas_painter.h"
#include "app/canvas/repaint_signal.h"
#include "app/engine/context/layer_view_source.h"
#include "app/stage/view/glow_filter.h"

namespace quillo {

namespace {

constexpr int kLongestWait = 5000;  // milliseconds, for a whole figure

}  // namespace

/// What belongs to one rig for as long as it is shown.
class StagePicture::Figure {
public:
    // The two signals mean different things: the painter has more of the same content, or the
    // layers themselves changed. paint() tells them apart through isUnchanged.
    explicit Figure(StagePicture& picture)
        : painterWatch_(painter_.listen([&picture, this] {
              hasMore_ = true;
              picture.markStale();
          })),
          layerWatch_(layers_.listen([&picture, this] {
              looksDifferent = true;
              picture.markStale();
          })) {
        painter_.loadLightingShader();
    }

    // Replaces what the layer signal listens to, so the figure reacts to this source from now on.
    void follow(LayerViewSource& source) { layers_.follow(source); }

    /// Paints it on a page of its own, unless nothing has changed since the last time.
    GLuint paint(Gl& gl, const StageFigure& figure, const QTransform& toPixels, QSize pixels) {
        if (page_ && page_->size() == pixels && !looksDifferent && !hasMore_) return page_->texture();
        if (!page_ || page_->size() != pixels) page_ = std::make_unique<QOpenGLFramebufferObject>(pixels);
        page_->bind();
        clear(gl, pixels);
        // Cleared before painting, so a signal that comes during the paint stays set and the next
        // call goes on.
        hasMore_ = false;
        const bool isUnchanged = !std::exchange(looksDifferent, false);
        runGuarded("StagePicture", [&] {
            // The left transform applies first: with a rig moved by 400 and a page at half the
            // stage's size, x = 100 becomes 500 on the stage and 250 on the page.
            painter_.paint(*figure.source, {.pixels = pixels,
                                            .transform = figure.toStage * toPixels,
                                            .allLayers = true,
                                            .mayTakeSteps = true,
                                            .isUnchanged = isUnchanged,
                                            .lighting = figure.lighting.enabled ? &figure.lighting : nullptr});
        });
        return page_->texture();
    }

    /// Whether all its layers were there once, or are waited for no longer.
    bool hasEntered() {
        if (!sinceFirstPaint_.isValid()) sinceFirstPaint_.start();
        // Once true it stays true until release(), so a rig that gets new layers later does not
        // vanish while they load.
        hasEntered_ = hasEntered_ || painter_.isWhole() || sinceFirstPaint_.hasExpired(kLongestWait);
        return hasEntered_;
    }

    void release() {
        painter_.release();
        page_.reset();
        looksDifferent = true;
        sinceFirstPaint_.invalidate();
        hasEntered_ = false;
    }

    static void clear(Gl& gl, QSize pixels) {
        // glClear respects the scissor rectangle, so a leftover one would keep old pixels on the
        // page.
        gl.glDisable(GL_SCISSOR_TEST);
        gl.glViewport(0, 0, pixels.width(), pixels.height());
        gl.glClearColor(0, 0, 0, 0);
        gl.glClear(GL_COLOR_BUFFER_BIT);
    }

    bool looksDifferent = true;

private:
    DocumentCanvasPainter painter_;
    std::unique_ptr<QOpenGLFramebufferObject> page_;
    bool hasMore_ = false;  // the painter can show more than the last time
    QElapsedTimer sinceFirstPaint_;
    bool hasEntered_ = false;
    RepaintSignal layers_;
    // Declared after the painter and the layer signal, so the subscriptions end before what they
    // listen to is destroyed.
    Subscription painterWatch_;
    Subscription layerWatch_;
};

StagePicture::StagePicture() = default;
StagePicture::~StagePicture() = default;

Gl& StagePicture::gl() {
    if (!gl_) gl_ = QOpenGLVersionFunctionsFactory::get<Gl>(QOpenGLContext::currentContext());
    if (!gl_ || !gl_->initializeOpenGLFunctions()) throw std::runtime_error("OpenGL 3.3 is not available");
    return *gl_;
}

void StagePicture::markStale() {
    // Listeners hear of the first change after a paint; more changes before the next paint stay
    // silent.
    if (!std::exchange(isStale_, true)) notifyListeners();
}

void StagePicture::setFigures(std::vector<StageFigure> figures) {
    if (figures == shown_) return;
    isStale_ = true;  // whoever sets them is about to paint
    for (const StageFigure& next : figures) {
        const auto before = std::ranges::find(shown_, next.id, &StageFigure::id);
        auto& figure = figures_[next.id];
        if (!figure) figure = std::make_unique<Figure>(*this);
        // Figures that merely change their order keep their pages: the picture is composed again,
        // but no rig is painted again.
        if (before == shown_.end() || before->source != next.source) figure->follow(*next.source);
        if (before == shown_.end() || *before != next) figure->looksDifferent = true;
    }
    shown_ = std::move(figures);
}

void StagePicture::followLayers() {
    isStale_ = true;
    for (const StageFigure& each : shown_) {
        figures_[each.id]->follow(*each.source);
        figures_[each.id]->looksDifferent = true;
    }
}

GLuint StagePicture::paint(QSizeF stage, QSize pixels) {
    Gl& gl = this->gl();
    const GLuint before = currentFramebuffer(gl);
    // Figures of rigs that are gone are freed here and not in setFigures, because the context is
    // sure to be current here.
    std::erase_if(figures_, [this](auto& figure) {
        if (std::ranges::find(shown_, figure.first, &StageFigure::id) != shown_.end()) return false;
        figure.second->release();
        return true;
    });
    pixels = pixels.expandedTo({1, 1});
    if (!target_ || target_->size() != pixels) {
        target_ = std::make_unique<QOpenGLFramebufferObject>(pixels);
        gl.glBindTexture(GL_TEXTURE_2D, target_->texture());
        gl.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        gl.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        isStale_ = true;
    }
    // Reset before the figures paint: a signal from one of them sets it again, and the next call
    // composes once more.
    if (!std::exchange(isStale_, false)) return target_->texture();
    isCopied_ = false;

    const QTransform toPixels =
        QTransform::fromScale(pixels.width() / stage.width(), pixels.height() / stage.height());
    std::vector<GLuint> pages;
    for (const StageFigure& each : shown_) {
        Figure& figure = *figures_[each.id];
        const GLuint page = figure.paint(gl, each, toPixels, pixels);
        // A figure is painted even while it is held back, as its painter has to work before it can
        // be whole.
        if (figure.hasEntered()) pages.push_back(page);
    }
    if (!layers_) layers_ = std::make_unique<GlowFilter>(gl);
    target_->bind();
    Figure::clear(gl, pixels);
    // The pages are joined with default lighting; the view passes the stage's own when it shows
    // the result.
    for (const GLuint page : pages) layers_->show(page, QRectF(QPointF(), pixels), pixels, 1, {});
    gl.glBindFramebuffer(GL_FRAMEBUFFER, before);
    return target_->texture();
}

// For an unchanged picture the buffer still holds the last copy, so takeCopy can give the same
// pixels again.
void StagePicture::beginCopy() {
    if (!target_ || std::exchange(isCopied_, true)) return;
    Gl& gl = this->gl();
    const QSize size = target_->size();
    const GLuint before = currentFramebuffer(gl);
    if (!upright_ || upright_->size() != size) upright_ = std::make_unique<QOpenGLFramebufferObject>(size);
    // Rows count from the bottom here, and from the top in other programs: the card turns them over.
    gl.glBindFramebuffer(GL_READ_FRAMEBUFFER, target_->handle());
    gl.glBindFramebuffer(GL_DRAW_FRAMEBUFFER, upright_->handle());
    // The target rows run from height down to 0: of 1080 rows, row 0 lands in row 1079.
    gl.glBlitFramebuffer(0, 0, size.width(), size.height(), 0, size.height(), size.width(), 0, GL_COLOR_BUFFER_BIT,
                         GL_NEAREST);
    if (!copy_) gl.glGenBuffers(1, &copy_);
    gl.glBindBuffer(GL_PIXEL_PACK_BUFFER, copy_);
    // New storage is needed for a new size alone; 1920 by 1080 takes 8,294,400 bytes.
    if (copied_ != size)
        gl.glBufferData(GL_PIXEL_PACK_BUFFER, GLsizeiptr(size.width()) * size.height() * 4, nullptr, GL_STREAM_READ);
    copied_ = size;
    gl.glBindFramebuffer(GL_READ_FRAMEBUFFER, upright_->handle());
    // With a pack buffer bound, the null pointer is an offset into that buffer, and the call need
    // not wait for the pixels.
    gl.glReadPixels(0, 0, size.width(), size.height(), GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    gl.glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
    gl.glBindFramebuffer(GL_FRAMEBUFFER, before);
}

void StagePicture::takeCopy(const std::function<void(std::span<const uchar>, QSize)>& take) {
    if (!copy_) return;
    Gl& gl = this->gl();
    const std::size_t bytes = std::size_t(copied_.width()) * std::size_t(copied_.height()) * 4;
    gl.glBindBuffer(GL_PIXEL_PACK_BUFFER, copy_);
    const void* const pixels = gl.glMapBufferRange(GL_PIXEL_PACK_BUFFER, 0, GLsizeiptr(bytes), GL_MAP_READ_BIT);
    // The span points into mapped memory and ends with the call, so the receiver must copy what it
    // wants to keep.
    if (pixels) runGuarded("StagePicture: frame", [&] { take({static_cast<const uchar*>(pixels), bytes}, copied_); });
    if (pixels) gl.glUnmapBuffer(GL_PIXEL_PACK_BUFFER);
    gl.glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
    if (!pixels) throw std::runtime_error("the graphics card gives no picture");
}

void StagePicture::release() {
    for (auto& [id, figure] : figures_) figure->release();
    layers_.reset();
    if (copy_) gl().glDeleteBuffers(1, &copy_);
    copy_ = 0;
    // Without this, a new buffer for a picture of the same size would get no storage in beginCopy.
    copied_ = {};
    target_.reset();
    upright_.reset();
    // Comes after the buffer is deleted, which still needs the functions; the next use fetches
    // them from the context current then.
    gl_ = nullptr;
    isStale_ = true;
    isCopied_ = false;
}

}  // namespace quillo
