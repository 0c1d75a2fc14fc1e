#pragma once

#include <QOpenGLFunctions_3_3_Core>

namespace quillo {

/// The functions of the context that is current. Whatever holds one frees its objects when it ends, and
/// must end while that context is current.
using Gl = QOpenGLFunctions_3_3_Core;

}  // namespace quillo
