// Counts how much memory the program holds, and the most that it held. Include it in one source file of a test program
// only: it replaces operator new.
#pragma once

#include <malloc.h>

#include <atomic>
#include <cstddef>
#include <cstdlib>
#include <new>

namespace Vantor::Core {

inline std::atomic<std::size_t> memoryNow = 0;
inline std::atomic<std::size_t> memoryPeak = 0;

inline void countTaken(std::size_t size) {
    const std::size_t now = memoryNow += size;
    std::size_t peak = memoryPeak;
    while (peak < now && !memoryPeak.compare_exchange_weak(peak, now)) {}
}

}  // namespace Vantor::Core

// Not inlined: the compiler would see malloc'ed memory given to delete, and warn.
[[gnu::noinline]] void* operator new(std::size_t size) {
    void* const memory = std::malloc(size);
    if (!memory) throw std::bad_alloc();
    Vantor::Core::countTaken(malloc_usable_size(memory));
    return memory;
}
[[gnu::noinline]] void operator delete(void* memory) noexcept {
    if (memory) Vantor::Core::memoryNow -= malloc_usable_size(memory);
    std::free(memory);
}
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { operator delete(memory); }
