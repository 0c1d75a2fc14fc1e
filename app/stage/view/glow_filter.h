#pragma once

#include <memory>

#include <QRect>

#include "app/canvas/gl.h"

class QOpenGLFramebufferObject;
class QOpenGLShaderProgram;

namespace quillo {

struct StageLighting;

/// Puts the picture of the rigs over what is painted already, with the exposure and the glow of the lighting.
class GlowFilter {
public:
    /// The context that is current now must be so when it ends.
    explicit GlowFilter(Gl& gl);
    ~GlowFilter();
    GlowFilter(const GlowFilter&) = delete;
    GlowFilter& operator=(const GlowFilter&) = delete;

    /// Paints into the current framebuffer. `area` is in its pixels, counted from the top left, and `size` is that of
    /// the framebuffer. `pixelRatio`: pixels for each logical one.
    void show(GLuint picture, const QRectF& area, QSize size, double pixelRatio, const StageLighting& lighting);

private:
    GLuint blurred(GLuint picture, QSize size, double sigma);
    void draw(GLuint picture, const QRectF& place, double exposure, double opacity);

    Gl& gl_;
    std::unique_ptr<QOpenGLShaderProgram> show_;
    std::unique_ptr<QOpenGLShaderProgram> blur_;
    std::unique_ptr<QOpenGLFramebufferObject> blurs_[2];
    GLuint emptyArray_ = 0;
};

}  // namespace quillo
