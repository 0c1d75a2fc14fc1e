#pragma once

#include <memory>

#include <QByteArray>
#include <QOpenGLShaderProgram>

namespace quillo {

/// Builds a program in the current context. An empty geometry stage is left out. Throws std::runtime_error
/// with the compiler's words.
std::unique_ptr<QOpenGLShaderProgram> buildProgram(const QByteArray& vertex, const QByteArray& fragment,
                                                   const QByteArray& geometry = {});

}  // namespace quillo
