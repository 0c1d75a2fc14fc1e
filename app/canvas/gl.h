#pragma once

#include <QOpenGLFunctions_3_3_Core>

namespace quillo {

/// The functions of the context that is current. Whatever holds one frees its objects when it ends, and
/// must end while that context is current.
using Gl = QOpenGLFunctions_3_3_Core;

/// The one that is painted into.
inline GLuint currentFramebuffer(Gl& gl) {
    GLint framebuffer = 0;
    gl.glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &framebuffer);
    return GLuint(framebuffer);
}

}  // namespace quillo
