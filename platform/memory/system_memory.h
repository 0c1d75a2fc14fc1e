#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace quillo::platform {

struct GiveBackMemory {
    std::size_t size = 0;
    void operator()(std::uint8_t* memory) const;
};

/// Memory that goes back to the system as soon as it is released, from whichever thread: a heap may keep it. It takes
/// whole pages, so it is meant for large things.
using SystemMemory = std::unique_ptr<std::uint8_t[], GiveBackMemory>;

/// Filled with zeros. Throws std::bad_alloc.
SystemMemory takeSystemMemory(std::size_t size);

/// Asks for large pages behind memory that was not written yet: to get it in small ones takes longer than to fill it.
void preferLargePages(void* memory, std::size_t size);

/// The heap keeps what was released for what comes next; this gives it back. Takes as long as some frames: for background
/// work after much was released.
void giveBackFreeMemory();

}  // namespace quillo::platform
