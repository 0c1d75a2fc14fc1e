#pragma once

#include <QOpenGLContext>
#include <QOpenGLFunctions>
#include <QOpenGLPaintDevice>
#include <QOpenGLWidget>

namespace quillo {

/// What a QPainter takes in paintGL() in place of the widget: while a picture of the whole window is taken, the widget
/// itself would send it elsewhere.
class GlPaintDevice final : public QOpenGLPaintDevice {
public:
    explicit GlPaintDevice(const QOpenGLWidget& widget)
        : QOpenGLPaintDevice(widget.size() * widget.devicePixelRatio()), framebuffer_(widget.defaultFramebufferObject()) {
        setDevicePixelRatio(widget.devicePixelRatio());
    }
    void ensureActiveTarget() override {
        QOpenGLContext::currentContext()->functions()->glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    }

private:
    const GLuint framebuffer_;
};

/// A widget paints itself whenever it is resized, and once more with the window. `resize` is its own answer to the event;
/// this way it paints with the window only.
template <typename Resize>
void resizeUnpainted(QOpenGLWidget& widget, const Resize& resize) {
    widget.setUpdatesEnabled(false);
    resize();
    widget.setUpdatesEnabled(true);
}

}  // namespace quillo
