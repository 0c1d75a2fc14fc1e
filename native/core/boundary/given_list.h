#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace Vantor::Core {

// `count` items of `width` values each, as a caller gives them: null is as good as any other pointer when there are
// none. Look at `valid` before using it as a span.
template <class Value>
struct GivenList {
    const Value* data;
    std::int64_t count;
    std::int32_t width = 1;

    bool valid() const { return count == 0 || (count > 0 && data); }
    operator std::span<const Value>() const {
        return count == 0 ? std::span<const Value>() : std::span(data, std::size_t(count) * std::size_t(width));
    }
};

}  // namespace Vantor::Core
