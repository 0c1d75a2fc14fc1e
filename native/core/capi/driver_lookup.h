// Expressions, parameters and clips are called by their text ids.
#pragma once

#include <cstdint>
#include <string_view>

#include "native/core/capi/core_call.h"

namespace Vantor::Core {

struct DriverKind {
    std::int32_t (RuntimeModel::*indexOf)(std::string_view id) const;
    std::string_view unknown;
};

inline constexpr DriverKind kExpressions{&RuntimeModel::expressionIndex, "unknown expression"};
inline constexpr DriverKind kParameters{&RuntimeModel::parameterIndex, "unknown parameter"};
inline constexpr DriverKind kClips{&RuntimeModel::clipIndex, "unknown clip"};

// Returns `work(index)`, or the failure value for an id that the model doesn't have.
template <class Answer, class Work>
Answer withDriver(CoreModel& core, const DriverKind& kind, const char* id, Answer noAnswer, Work&& work) {
    const std::int32_t index = id ? (core.runtime.*kind.indexOf)(id) : -1;
    return index < 0 ? refuse(core, noAnswer, kind.unknown) : work(index);
}

}  // namespace Vantor::Core
