/*
 * Sets up an OpenGL context on an offscreen surface with a framebuffer that stays bound, so that a
 * DocumentCanvasPainter can paint without a window. paint() adds to what the framebuffer holds,
 * while picture() clears it first, paints and copies the pixels into a QImage. Both work on
 * whatever context is current, so makeCurrent() has to come first once another context was in use.
 */
#pragma once

#include <memory>
#include <stdexcept>

#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QOpenGLFramebufferObject>
#include <QOpenGLFunctions>

#include "app/canvas/document_canvas_painter.h"
#include "app/engine/context/layer_view_source.h"

namespace quillo {

/// A painter with a framebuffer of its own to paint into.
class OffscreenCanvas {
public:
    explicit OffscreenCanvas(QSize size) : size_(size) {
        context_.setFormat(canvasSurfaceFormat());
        if (!context_.create()) throw std::runtime_error("no OpenGL context");
        surface_.setFormat(context_.format());
        surface_.create();
        makeCurrent();
        target_ = std::make_unique<QOpenGLFramebufferObject>(size);
        target_->bind();
    }
    ~OffscreenCanvas() {
        // OpenGL objects can only be freed while their context is current. This body runs before
        // the members, the context among them, are destroyed.
        makeCurrent();
        painter.release();
        target_.reset();
    }

    void makeCurrent() {
        if (!context_.makeCurrent(&surface_)) throw std::runtime_error("the OpenGL context is lost");
    }

    /// Paints over what is there.
    void paint(LayerViewSource& source, CanvasPaint how = {}) {
        how.pixels = size_;
        painter.paint(source, how);
    }

    /// Paints on a clear canvas and reads it back: premultiplied RGBA.
    QImage picture(LayerViewSource& source, const CanvasPaint& how) {
        gl().glClearColor(0, 0, 0, 0);
        gl().glClear(GL_COLOR_BUFFER_BIT);
        paint(source, how);
        QImage picture(size_, QImage::Format_RGBA8888_Premultiplied);
        gl().glReadPixels(0, 0, size_.width(), size_.height(), GL_RGBA, GL_UNSIGNED_BYTE, picture.bits());
        // glReadPixels delivers the bottom row first, QImage keeps the top row first.
        return picture.mirrored();
    }

    QOpenGLFunctions& gl() { return *context_.functions(); }

    DocumentCanvasPainter painter;

private:
    QSize size_;
    QOpenGLContext context_;
    QOffscreenSurface surface_;
    std::unique_ptr<QOpenGLFramebufferObject> target_;
};

}  // namespace quillo
