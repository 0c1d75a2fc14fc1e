#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include <QString>

#include "app/engine/bindings/engine_function.h"

namespace quillo {

namespace detail {

/// Throws std::runtime_error when the engine's count is negative or the address can't hold such elements.
void checkEngineList(const void* address, std::int64_t count, std::size_t alignment);

template <class Element, class... Parameters, class... Arguments>
std::span<const Element> readEngineList(const EngineFunction<const Element*(Parameters...)>& function,
                                        std::size_t valuesPerElement, Arguments... arguments) {
    std::int32_t count = 0;
    const Element* const values = function(arguments..., &count);
    if (!values) return {};
    checkEngineList(values, count, alignof(Element));
    return {values, std::size_t(count) * valuesPerElement};
}

}  // namespace detail

/// A list that the engine returns with its count in the last argument; empty when it returns none:
///   for (int layer : engineList(core.Core_DrawOrder, model))
/// The memory is the engine's: copy what is to outlast the next call on the same object.
template <class Element, class... Parameters, class... Arguments>
std::span<const Element> engineList(const EngineFunction<const Element*(Parameters...)>& function,
                                    Arguments... arguments) {
    return detail::readEngineList(function, 1, arguments...);
}

/// The same for a list of points, as x, y pairs.
template <class... Parameters, class... Arguments>
std::span<const float> enginePoints(const EngineFunction<const float*(Parameters...)>& function,
                                    Arguments... arguments) {
    return detail::readEngineList(function, 2, arguments...);
}

template <class Element>
std::vector<Element> copied(std::span<const Element> values) {
    return {values.begin(), values.end()};
}

/// A text that the engine returned; empty for null.
inline QString engineText(const char* text) { return QString::fromUtf8(text); }

}  // namespace quillo
