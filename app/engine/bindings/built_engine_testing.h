#pragma once

// The engine library of this build, for tests of the app's side.

#include "app/engine/bindings/engine_bindings.h"

namespace quillo {

inline QString builtEnginePath() { return platform::programFolder() + QStringLiteral("/../bin/librigbridge.so"); }

struct BuiltEngine {
    const platform::DynamicLibrary library{builtEnginePath()};
    const CoreBindings core{library};
    const EngineBindings engine{library};
};

/// Opened once for all tests of a program. The CMakeLists.txt of a folder that uses it reads:
///   add_dependencies(app_engine_bindings_test rigbridge)
inline const BuiltEngine& builtEngine() {
    static const BuiltEngine built;
    return built;
}

}  // namespace quillo
