#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>

namespace quillo::platform {

/// RGBA with 8 bits a channel, colours premultiplied by alpha, rows top first without padding.
inline constexpr std::uint32_t kPremultipliedRgba8 = 1;

/// One place for a frame. Its number is 0 while it is written: whoever finds the same number before and after reading
/// has read that frame and nothing else.
struct TextureSlot {
    std::atomic<std::uint64_t> frame;
    std::atomic<std::uint64_t> offset;  // of the pixels, from the beginning of the memory
    std::atomic<std::uint32_t> width;
    std::atomic<std::uint32_t> height;
};

/// How a texture's shared memory begins. Frame n, counted from 1, goes to slot n modulo 3: a receiver has the time of
/// two frames to read the newest one, and never holds up the sender.
struct TextureHeader {
    std::uint32_t format;
    std::atomic<std::uint64_t> newestFrame;  // 0 before the first
    std::array<TextureSlot, 3> slots;

    TextureSlot& slotOf(std::uint64_t frame) { return slots[frame % slots.size()]; }
    const TextureSlot& slotOf(std::uint64_t frame) const { return slots[frame % slots.size()]; }
};

/// Four bytes in the order of the picture. Atomic, as a receiver may read what is being overwritten.
using TexturePixel = std::atomic<std::uint32_t>;

static_assert(std::atomic<std::uint64_t>::is_always_lock_free && sizeof(TextureSlot) == 24);
static_assert(TexturePixel::is_always_lock_free && sizeof(TexturePixel) == 4 && sizeof(TextureHeader) == 88);

}  // namespace quillo::platform
