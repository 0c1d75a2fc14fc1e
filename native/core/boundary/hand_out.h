#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <limits>

namespace Vantor::Core {

inline std::int32_t countOf(std::size_t size) {
    return static_cast<std::int32_t>(std::min<std::size_t>(size, std::numeric_limits<std::int32_t>::max()));
}

// A list as callers read it: null with count 0 when it is empty. `width` elements count as one; `count` may be null.
template <class List>
auto handOut(const List& list, std::int32_t* count, std::size_t width = 1) -> decltype(list.data()) {
    if (count) *count = countOf(list.size() / width);
    return list.empty() ? nullptr : list.data();
}

}  // namespace Vantor::Core
