#pragma once

#include <memory>
#include <vector>

#include <QRect>

#include "app/base/layer_enums.h"
#include "app/canvas/gl.h"

class QOpenGLFramebufferObject;
class QOpenGLShaderProgram;

namespace quillo {

/// Pictures in between: what is painted between open() and close() is put together on its own first, then
/// blended as one into what lies below it. A group in which nothing is painted costs nothing.
class GroupBuffers {
public:
    explicit GroupBuffers(Gl& gl);
    ~GroupBuffers();
    GroupBuffers(const GroupBuffers&) = delete;
    GroupBuffers& operator=(const GroupBuffers&) = delete;

    /// So that the first group as large as that needn't do it.
    void makeRoom(QSize size);

    /// Painting begins in a framebuffer of `size` pixels.
    void beginPaint(GLuint framebuffer, QSize size);

    // Areas are in pixels of the framebuffer, their origin at the top left.

    /// From here on, what is painted outside of groups ends at the area's edge.
    void clip(const QRect& area);
    /// Nothing is painted beyond the area.
    void open(const QRect& area);
    /// To be called before anything is painted: from here on it goes to the innermost group.
    void beginDrawing();
    void close(LayerBlendMode mode, double opacity);
    /// Ends a group that keeps what lies below it only where the group is painted.
    void closeAsMask();

private:
    using Target = std::unique_ptr<QOpenGLFramebufferObject>;
    struct Group {
        QRect area;  // counted from the bottom left
        bool isBegun = false;
    };

    QRect fromBottom(const QRect& area) const;
    void prepareTarget(Target& target, QSize size);
    void bindTop();
    /// Where the innermost group's first pixel lies in the whole framebuffer.
    QPoint origin() const { return open_.empty() ? QPoint() : open_.back().area.topLeft(); }
    /// Paints the picture of the group that was just closed.
    void drawGroup(const Group& group, QOpenGLShaderProgram& program, double opacity);

    Gl& gl_;
    std::unique_ptr<QOpenGLShaderProgram> over_;   // for modes that the card blends by itself
    std::unique_ptr<QOpenGLShaderProgram> blend_;  // for those that look at the colours below
    GLuint emptyArray_ = 0;
    GLuint framebuffer_ = 0;
    QSize size_;
    QRect clip_;                   // counted from the bottom left
    std::vector<Target> targets_;  // by depth
    std::vector<Group> open_;
    Target below_;
};

}  // namespace quillo
