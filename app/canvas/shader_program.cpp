/*
 * Compiles the given stages and links them into one program.
 */
#include "app/canvas/shader_program.h"

#include <stdexcept>

namespace quillo {

std::unique_ptr<QOpenGLShaderProgram> buildProgram(const QByteArray& vertex, const QByteArray& fragment,
                                                   const QByteArray& geometry) {
    auto program = std::make_unique<QOpenGLShaderProgram>();
    // The first failure ends the chain, so the log read below is about the stage that failed, or
    // about linking.
    const bool isBuilt = program->addShaderFromSourceCode(QOpenGLShader::Vertex, vertex) &&
                         (geometry.isEmpty() || program->addShaderFromSourceCode(QOpenGLShader::Geometry, geometry)) &&
                         program->addShaderFromSourceCode(QOpenGLShader::Fragment, fragment) && program->link();
    if (!isBuilt) throw std::runtime_error(program->log().trimmed().toStdString());
    return program;
}

}  // namespace quillo
