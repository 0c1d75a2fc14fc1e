#pragma once

#include <cstddef>
#include <new>
#include <utility>
#include <vector>

namespace Vantor::Depth {

// Memory for pictures. Work on large ones takes and gives back the same few sizes over and over, and fresh memory from
// the system costs more than most of that work: so every thread keeps some of what it gave back until it ends.
void* takePixelMemory(std::size_t bytes);
void givePixelMemory(void* memory, std::size_t bytes) noexcept;

template <class Value>
struct PixelAllocator {
    using value_type = Value;

    PixelAllocator() = default;
    template <class Other>
    PixelAllocator(const PixelAllocator<Other>&) {}

    Value* allocate(std::size_t count) { return static_cast<Value*>(takePixelMemory(count * sizeof(Value))); }
    template <class Other>
    void construct(Other* value) {
        ::new (static_cast<void*>(value)) Other;
    }
    template <class Other, class... Values>
    void construct(Other* value, Values&&... values) {
        ::new (static_cast<void*>(value)) Other(std::forward<Values>(values)...);
    }
    void deallocate(Value* memory, std::size_t count) noexcept { givePixelMemory(memory, count * sizeof(Value)); }
    bool operator==(const PixelAllocator&) const { return true; }
};

// Made with a size alone, its values are open: whoever makes it writes them all.
template <class Value>
using Pixels = std::vector<Value, PixelAllocator<Value>>;

}  // namespace Vantor::Depth
