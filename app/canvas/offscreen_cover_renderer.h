#pragma once

#include <memory>

#include <QOffscreenSurface>
#include <QOpenGLContext>

#include "app/canvas/document_canvas_painter.h"
#include "app/engine/context/cover_renderer.h"

class QOpenGLFramebufferObject;

namespace quillo {

/// Paints documents off screen, in a context of its own that is made with the first picture. What it sent to
/// the graphics card stays there, in the pictures' small size, for the next time.
class OffscreenCoverRenderer : public CoverRenderer {
public:
    OffscreenCoverRenderer();
    ~OffscreenCoverRenderer() override;

    bool prepare(LayerViewSource& source, QSize size) override;
    /// Premultiplied RGBA.
    QImage render(LayerViewSource& source, QSize size) override;

private:
    bool makeCurrent();

    QOffscreenSurface surface_;
    std::unique_ptr<QOpenGLContext> context_;
    std::unique_ptr<QOpenGLFramebufferObject> target_;
    DocumentCanvasPainter painter_;
};

}  // namespace quillo
