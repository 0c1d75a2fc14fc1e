// Counts every allocation of the program, to show that a frame makes none. Include it in one source file of
// a test or benchmark program only: it replaces malloc.
#pragma once

#include <atomic>
#include <cstddef>

namespace Vantor::Core {

inline std::atomic<long> allocationCount = 0;

// The sanitizers bring a malloc of their own; the count then stays 0.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
inline constexpr bool kCountsAllocations = false;
#else
inline constexpr bool kCountsAllocations = true;
#endif

}  // namespace Vantor::Core

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
extern "C" void* __libc_malloc(std::size_t size);
extern "C" void* malloc(std::size_t size) {
    Vantor::Core::allocationCount.fetch_add(1, std::memory_order_relaxed);
    return __libc_malloc(size);
}
#endif
