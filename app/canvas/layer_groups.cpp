#include "app/canvas/layer_groups.h"

#include <QOpenGLFramebufferObject>

#include "app/canvas/shader_program.h"

namespace quillo {

namespace {

constexpr int kTargetGrid = 256;
// No side is a power of two: drivers compile the programs anew for those.
constexpr int kBeyondGrid = 8;

// One triangle over everything; the scissor box cuts it to the group's area.
constexpr char kWholeCanvas[] = R"(#version 330 core
void main() {
    gl_Position = vec4(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0, 0.0, 1.0);
}
)";

constexpr char kOver[] = R"(#version 330 core
uniform sampler2D group;
uniform vec2 groupOffset;
uniform float opacity;
out vec4 color;
void main() {
    color = texelFetch(group, ivec2(gl_FragCoord.xy + groupOffset), 0) * opacity;
}
)";

// Colours are premultiplied; the formulas want them plain.
constexpr char kBlend[] = R"(#version 330 core
uniform sampler2D group;
uniform sampler2D below;
uniform vec2 groupOffset;
uniform float opacity;
uniform int mode;
out vec4 color;

float hardLight(float top, float bottom) {
    return top <= 0.5 ? 2.0 * top * bottom : 1.0 - 2.0 * (1.0 - top) * (1.0 - bottom);
}
float softLight(float top, float bottom) {
    if (top <= 0.5) return bottom - (1.0 - 2.0 * top) * bottom * (1.0 - bottom);
    float bright = bottom <= 0.25 ? ((16.0 * bottom - 12.0) * bottom + 4.0) * bottom : sqrt(bottom);
    return bottom + (2.0 * top - 1.0) * (bright - bottom);
}
float colorDodge(float top, float bottom) {
    if (bottom <= 0.0) return 0.0;
    return top >= 1.0 ? 1.0 : min(1.0, bottom / (1.0 - top));
}
float colorBurn(float top, float bottom) {
    if (bottom >= 1.0) return 1.0;
    return top <= 0.0 ? 0.0 : 1.0 - min(1.0, (1.0 - bottom) / top);
}
float blend(float top, float bottom) {
    switch (mode) {
        case 1: return top * bottom;
        case 4: return hardLight(bottom, top);
        case 5: return softLight(top, bottom);
        case 6: return hardLight(top, bottom);
        case 7: return colorDodge(top, bottom);
        case 8: return colorBurn(top, bottom);
    }
    return top;
}

void main() {
    ivec2 pixel = ivec2(gl_FragCoord.xy + groupOffset);
    vec4 top = texelFetch(group, pixel, 0) * opacity;
    vec4 bottom = texelFetch(below, pixel, 0);
    vec3 plainTop = top.a > 0.0 ? min(top.rgb / top.a, 1.0) : vec3(0.0);
    vec3 plainBottom = bottom.a > 0.0 ? min(bottom.rgb / bottom.a, 1.0) : vec3(0.0);
    vec3 blended = vec3(blend(plainTop.r, plainBottom.r), blend(plainTop.g, plainBottom.g),
                        blend(plainTop.b, plainBottom.b));
    color.rgb = top.rgb * (1.0 - bottom.a) + bottom.rgb * (1.0 - top.a) + blended * top.a * bottom.a;
    color.a = top.a + bottom.a * (1.0 - top.a);
}
)";

}  // namespace

GroupBuffers::GroupBuffers(Gl& gl) : gl_(gl) {
    static_assert(int(LayerBlendMode::multiply) == 1 && int(LayerBlendMode::overlay) == 4 &&
                      int(LayerBlendMode::colorBurn) == 8 && kEnumCount<LayerBlendMode> == 9,
                  "kBlend mixes by these positions");
    over_ = buildProgram(kWholeCanvas, kOver);
    blend_ = buildProgram(kWholeCanvas, kBlend);
    blend_->bind();
    blend_->setUniformValue("below", 1);
    gl_.glGenVertexArrays(1, &emptyArray_);
}

GroupBuffers::~GroupBuffers() { gl_.glDeleteVertexArrays(1, &emptyArray_); }

void GroupBuffers::makeRoom(QSize size) {
    if (targets_.empty()) targets_.emplace_back();
    prepareTarget(targets_.front(), size);
}

void GroupBuffers::beginPaint(GLuint framebuffer, QSize size) {
    framebuffer_ = framebuffer;
    size_ = size;
    clip_ = QRect(QPoint(), size);
    open_.clear();
}

QRect GroupBuffers::fromBottom(const QRect& area) const {
    return {QPoint(area.left(), size_.height() - area.top() - area.height()), area.size()};
}

void GroupBuffers::clip(const QRect& area) {
    clip_ = fromBottom(area);
    bindTop();
}

void GroupBuffers::open(const QRect& area) { open_.push_back({fromBottom(area)}); }

void GroupBuffers::beginDrawing() {
    if (open_.empty() || open_.back().isBegun) return;
    const std::size_t depth = open_.size() - 1;
    if (targets_.size() <= depth) targets_.resize(depth + 1);
    prepareTarget(targets_[depth], open_.back().area.size());
    open_.back().isBegun = true;
    bindTop();
    constexpr GLfloat kClear[] = {0, 0, 0, 0};
    gl_.glClearBufferfv(GL_COLOR, 0, kClear);
}

void GroupBuffers::close(LayerBlendMode mode, double opacity) {
    const Group group = open_.back();
    open_.pop_back();
    if (!group.isBegun) return;
    beginDrawing();
    switch (mode) {
        case LayerBlendMode::normal: drawGroup(group, *over_, opacity); break;
        case LayerBlendMode::screen:
            gl_.glBlendFuncSeparate(GL_ONE, GL_ONE_MINUS_SRC_COLOR, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
            drawGroup(group, *over_, opacity);
            break;
        case LayerBlendMode::add:
            gl_.glBlendFunc(GL_ONE, GL_ONE);
            drawGroup(group, *over_, opacity);
            break;
        default: {
            // A copy of what lies below: a framebuffer can't be read while it is painted.
            const QRect area = group.area.translated(-origin());
            const int width = area.width(), height = area.height();
            prepareTarget(below_, area.size());
            bindTop();
            gl_.glDisable(GL_SCISSOR_TEST);
            gl_.glBindFramebuffer(GL_DRAW_FRAMEBUFFER, below_->handle());
            gl_.glBlitFramebuffer(area.left(), area.top(), area.left() + width, area.top() + height, 0, 0, width,
                                  height, GL_COLOR_BUFFER_BIT, GL_NEAREST);

            gl_.glActiveTexture(GL_TEXTURE1);
            gl_.glBindTexture(GL_TEXTURE_2D, below_->texture());
            gl_.glActiveTexture(GL_TEXTURE0);
            gl_.glDisable(GL_BLEND);
            blend_->bind();
            blend_->setUniformValue("mode", int(mode));
            drawGroup(group, *blend_, opacity);
            gl_.glEnable(GL_BLEND);
        }
    }
    gl_.glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
}

void GroupBuffers::closeAsMask() {
    const Group mask = open_.back();
    open_.pop_back();
    if (!mask.isBegun && !open_.back().isBegun) return;
    beginDrawing();  // where nothing lies, too: what comes next doesn't belong into the mask
    if (!mask.isBegun) {
        // Nothing covers what lies below.
        bindTop();
        constexpr GLfloat kClear[] = {0, 0, 0, 0};
        gl_.glClearBufferfv(GL_COLOR, 0, kClear);
        return;
    }
    gl_.glBlendFunc(GL_ZERO, GL_SRC_ALPHA);
    drawGroup(mask, *over_, 1);
    gl_.glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
}

void GroupBuffers::drawGroup(const Group& group, QOpenGLShaderProgram& program, double opacity) {
    bindTop();
    const QRect area = group.area.translated(-origin());
    gl_.glEnable(GL_SCISSOR_TEST);
    gl_.glScissor(area.left(), area.top(), area.width(), area.height());
    program.bind();
    program.setUniformValue("opacity", GLfloat(opacity));
    program.setUniformValue("groupOffset", QPointF(-area.topLeft()));
    gl_.glBindTexture(GL_TEXTURE_2D, targets_[open_.size()]->texture());
    gl_.glBindVertexArray(emptyArray_);
    gl_.glDrawArrays(GL_TRIANGLES, 0, 3);
    bindTop();
}

/// A group's framebuffer shows only its area: the viewport still spans the whole canvas.
void GroupBuffers::bindTop() {
    const QRect shown = open_.empty() ? clip_ : QRect(QPoint(), open_.back().area.size());
    gl_.glBindFramebuffer(GL_FRAMEBUFFER, open_.empty() ? framebuffer_ : targets_[open_.size() - 1]->handle());
    gl_.glViewport(-origin().x(), -origin().y(), size_.width(), size_.height());
    gl_.glEnable(GL_SCISSOR_TEST);
    gl_.glScissor(shown.left(), shown.top(), shown.width(), shown.height());
}

/// Making one takes software drivers long. The first is as small as can be, since others are made with it; one
/// that was outgrown gets the size of the canvas, and lasts.
void GroupBuffers::prepareTarget(Target& target, QSize size) {
    if (target && target->width() >= size.width() && target->height() >= size.height()) return;
    const QSize needed = target ? size_.expandedTo(size) : size;
    target.reset();
    const auto rounded = [](int length) { return (length + kTargetGrid - 1) / kTargetGrid * kTargetGrid + kBeyondGrid; };
    target = std::make_unique<QOpenGLFramebufferObject>(rounded(needed.width()), rounded(needed.height()));
}

}  // namespace quillo
