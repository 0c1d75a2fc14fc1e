#pragma once

#include <memory>
#include <vector>

#include <QRect>

#include "app/base/tool_enums.h"
#include "app/canvas/gl.h"

class QOpenGLShaderProgram;

namespace quillo {

/// Pictures in between: what is painted between open() and close() is put together on its own first, then
/// blended as one into what lies below it.
class GroupBuffers {
public:
    explicit GroupBuffers(Gl& gl);
    ~GroupBuffers();
    GroupBuffers(const GroupBuffers&) = delete;
    GroupBuffers& operator=(const GroupBuffers&) = delete;

    /// Painting begins in a framebuffer of `size` pixels.
    void beginPaint(GLuint framebuffer, QSize size);

    /// `area` in pixels of the framebuffer, its origin at the top left. Nothing is painted beyond it.
    void open(const QRect& area);
    void close(LayerBlendMode mode, double opacity);
    /// Ends a group that keeps what lies below it only where the group is painted.
    void closeAsMask();

private:
    struct Target {
        GLuint framebuffer = 0;
        GLuint texture = 0;
        QSize size;
    };

    void prepareTarget(Target& target);
    void release(Target& target);
    void bindTop();
    /// Goes back to what lies below the innermost group, and gives the group's picture.
    const Target& leave(QRect& area);
    void drawArea(QOpenGLShaderProgram& program, const Target& source, double opacity);

    Gl& gl_;
    std::unique_ptr<QOpenGLShaderProgram> over_;   // for modes that the card blends by itself
    std::unique_ptr<QOpenGLShaderProgram> blend_;  // for those that look at the colours below
    GLuint emptyArray_ = 0;
    GLuint framebuffer_ = 0;
    QSize size_;
    std::vector<Target> targets_;  // by depth
    std::vector<QRect> open_;
    Target below_;
};

}  // namespace quillo
