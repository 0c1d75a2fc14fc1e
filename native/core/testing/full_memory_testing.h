// Lets the program, and the libraries that it has loaded, run out of memory. Include it in one source file of a test
// program only: it replaces operator new.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdlib>
#include <new>

namespace Vantor::Core {

inline std::atomic<bool> memoryIsFull = false;

}  // namespace Vantor::Core

// Not inlined: the compiler would see malloc'ed memory given to delete, and warn.
[[gnu::noinline]] void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    return Vantor::Core::memoryIsFull ? nullptr : std::malloc(size);
}
[[gnu::noinline]] void* operator new(std::size_t size) {
    void* const memory = operator new(size, std::nothrow);
    if (!memory) throw std::bad_alloc();
    return memory;
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }
