/*
 * Draws a picture with OpenGL, with exposure and a soft glow behind it when the lighting asks for
 * them. show() first has blurred() make a small, blurred copy in two passes, draws that copy
 * stretched over the picture's area, and then draws the sharp picture on top. Both shader programs
 * share one vertex shader, which makes the rectangle's corners from gl_VertexID, so no vertex
 * buffer is needed. A current OpenGL context is required throughout, from construction to
 * destruction.
 */
#include "app/stage/view/glow_filter.h"

#include <algorithm>
#include <cmath>

#include <QOpenGLFramebufferObject>
#include <QOpenGLShaderProgram>

#include "app/stage/model/stage_lighting.h"

namespace quillo {

namespace {

constexpr int kBlurReduction = 4;  // the glow is soft: it needs no more than every fourth pixel

constexpr char kVertices[] = R"(#version 330 core
uniform vec4 place;  // left, top, width, height in clip coordinates
out vec2 uv;
void main() {
    uv = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    gl_Position = vec4(place.xy + uv * place.zw, 0.0, 1.0);
}
)";

// Colours are premultiplied, so none may exceed its alpha: 0.4 at exposure 2 would be 0.8, but
// with alpha 0.5 it stops at 0.5. Opacity then scales all four channels alike.
constexpr char kShow[] = R"(#version 330 core
uniform sampler2D picture;
uniform vec2 strength;  // exposure, opacity
in vec2 uv;
out vec4 colour;
void main() {
    vec4 texel = texture(picture, uv);
    colour = vec4(min(texel.rgb * strength.x, vec3(texel.a)), texel.a) * strength.y;
}
)";

// One direction of a Gaussian blur; two passes at right angles equal the full one at far less
// cost. With sigma 4 it reaches 10 steps to either side, so 21 samples a pass instead of 441 at
// once. Dividing by the sum of the weights keeps the brightness. Sigma must be above 0.
constexpr char kBlur[] = R"(#version 330 core
uniform sampler2D picture;
uniform vec2 stride;  // one pixel along the direction
uniform float sigma;
in vec2 uv;
out vec4 colour;
void main() {
    int reach = int(ceil(2.5 * sigma));
    float total = 1.0;
    colour = texture(picture, uv);
    for (int i = 1; i <= reach; ++i) {
        float weight = exp(-0.5 * float(i * i) / (sigma * sigma));
        colour += weight * (texture(picture, uv + float(i) * stride) + texture(picture, uv - float(i) * stride));
        total += 2.0 * weight;
    }
    colour /= total;
}
)";

std::unique_ptr<QOpenGLShaderProgram> programOf(const char* fragments) {
    auto program = std::make_unique<QOpenGLShaderProgram>();
    if (!program->addShaderFromSourceCode(QOpenGLShader::Vertex, kVertices) ||
        !program->addShaderFromSourceCode(QOpenGLShader::Fragment, fragments) || !program->link())
        throw std::runtime_error("stage filter: " + program->log().toStdString());
    return program;
}

}  // namespace

GlowFilter::GlowFilter(Gl& gl) : gl_(gl), show_(programOf(kShow)), blur_(programOf(kBlur)) {
    // Stays empty, but a core profile draws nothing without a bound vertex array.
    gl_.glGenVertexArrays(1, &emptyArray_);
}

GlowFilter::~GlowFilter() { gl_.glDeleteVertexArrays(1, &emptyArray_); }

void GlowFilter::show(GLuint picture, const QRectF& area, QSize size, double pixelRatio, const StageLighting& lighting) {
    const bool isOn = lighting.enabled;
    const double exposure = isOn ? lighting.exposure : 1;
    // Clip coordinates run from -1 to 1 and upwards, while the area's run downwards, so the origin
    // is its lower edge. An area from 0 to 100 in a height of 400 starts at 1 - 200 / 400 = 0.5
    // and is 0.5 high, up to the top at 1.
    const QRectF place(2 * area.left() / size.width() - 1, 1 - 2 * area.bottom() / size.height(),
                       2 * area.width() / size.width(), 2 * area.height() / size.height());
    gl_.glBindVertexArray(emptyArray_);
    if (isOn && lighting.bloom > 0) {
        // Remembered because blurred() binds framebuffers of its own and changes the viewport;
        // both are set back before the glow is drawn.
        const GLuint target = currentFramebuffer(gl_);
        // Given in pixels of the reduced copy: bloom 0.5 at pixel ratio 1 gives 23 / 4 = 5.75, and
        // an opacity of 0.675 below.
        const double sigma = (34 * lighting.bloom + 6) * pixelRatio / kBlurReduction;
        const GLuint glow = blurred(picture, area.size().toSize() / kBlurReduction, sigma);
        gl_.glBindFramebuffer(GL_FRAMEBUFFER, target);
        gl_.glViewport(0, 0, size.width(), size.height());
        draw(glow, place, exposure, std::clamp(lighting.bloom * 0.65 + 0.35, 0.0, 1.0));
    }
    gl_.glViewport(0, 0, size.width(), size.height());
    draw(picture, place, exposure, 1);
    gl_.glBindVertexArray(0);
}

GLuint GlowFilter::blurred(GLuint picture, QSize size, double sigma) {
    // A tiny area may shrink to 0 pixels, which no framebuffer can have.
    size = size.expandedTo({1, 1});
    // Without blending each pass overwrites what the reused target held, so it needs no clearing.
    gl_.glDisable(GL_BLEND);
    gl_.glActiveTexture(GL_TEXTURE0);
    blur_->bind();
    blur_->setUniformValue("picture", 0);
    blur_->setUniformValue("sigma", GLfloat(sigma));
    blur_->setUniformValue("place", -1.f, -1.f, 2.f, 2.f);
    for (int pass = 0; pass < 2; ++pass) {
        auto& target = blurs_[pass];
        if (!target || target->size() != size) {
            target = std::make_unique<QOpenGLFramebufferObject>(size);
            gl_.glBindTexture(GL_TEXTURE_2D, target->texture());
            // Linear filtering smooths the small copy when it is stretched to full size.
            gl_.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
            gl_.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        }
        target->bind();
        gl_.glViewport(0, 0, size.width(), size.height());
        gl_.glBindTexture(GL_TEXTURE_2D, pass == 0 ? picture : blurs_[0]->texture());
        // First along the rows, from the picture, then along the columns, from the first result. A
        // step is one pixel of the small target, not of the picture.
        const QPointF stride = pass == 0 ? QPointF(1.0 / size.width(), 0) : QPointF(0, 1.0 / size.height());
        blur_->setUniformValue("stride", stride);
        gl_.glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
    }
    blur_->release();
    // The texture still belongs to this filter, and the next call draws over it or replaces it.
    return blurs_[1]->texture();
}

void GlowFilter::draw(GLuint picture, const QRectF& place, double exposure, double opacity) {
    gl_.glEnable(GL_BLEND);
    gl_.glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);  // the picture is premultiplied
    gl_.glActiveTexture(GL_TEXTURE0);
    gl_.glBindTexture(GL_TEXTURE_2D, picture);
    show_->bind();
    show_->setUniformValue("picture", 0);
    show_->setUniformValue("strength", GLfloat(exposure), GLfloat(opacity));
    show_->setUniformValue("place", GLfloat(place.x()), GLfloat(place.y()), GLfloat(place.width()), GLfloat(place.height()));
    gl_.glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
    show_->release();
    gl_.glBindTexture(GL_TEXTURE_2D, 0);
    gl_.glDisable(GL_BLEND);
}

}  // namespace quillo
