/*
 * Keeps large blocks of picture memory per thread for reuse, and passes small requests straight to
 * the heap. Taking and giving back round a size the same way, so a returned block fits later
 * requests of its size class; callers must therefore give back with the size they asked for.
 */
#include "native/imaging/depth/pixels.h"

#include <algorithm>
#include <bit>

namespace Vantor::Depth {

namespace {

constexpr std::size_t kWorthKeeping = std::size_t{4} << 20;
constexpr std::size_t kMostKept = std::size_t{768} << 20;

// Layers differ in size by a little; so blocks come in sizes at most a quarter apart.
std::size_t blockSizeFor(std::size_t bytes) {
    // 9 MiB gives steps of 2 MiB and so a block of 10 MiB. Sizes below 4 would make the step zero.
    const std::size_t step = std::bit_floor(bytes) / 4;
    return (bytes + step - 1) / step * step;
}

struct Block {
    void* memory;
    std::size_t bytes;
};

thread_local bool isThreadEnding = false;  // stays readable after `kept` is gone

struct KeptBlocks {
    ~KeptBlocks() {
        isThreadEnding = true;
        for (const Block& block : blocks) ::operator delete(block.memory);
    }

    std::vector<Block> blocks;  // given back last at the end
    std::size_t bytes = 0;
};

thread_local KeptBlocks kept;

}  // namespace

void* takePixelMemory(std::size_t bytes) {
    if (bytes < kWorthKeeping) return ::operator new(bytes);
    bytes = blockSizeFor(bytes);
    if (!isThreadEnding) {
        const auto fits = [&](const Block& block) { return block.bytes == bytes; };
        const auto found = std::find_if(kept.blocks.rbegin(), kept.blocks.rend(), fits);
        if (found != kept.blocks.rend()) {
            void* memory = found->memory;
            // `base()` points one past the block found.
            kept.blocks.erase(found.base() - 1);
            kept.bytes -= bytes;
            return memory;
        }
    }
    return ::operator new(bytes);
}

void givePixelMemory(void* memory, std::size_t bytes) noexcept {
    if (bytes < kWorthKeeping || isThreadEnding) return ::operator delete(memory);
    bytes = blockSizeFor(bytes);
    if (bytes > kMostKept) return ::operator delete(memory);
    // A single block fits the limit, so while this holds there is a block to drop, oldest first.
    while (kept.bytes + bytes > kMostKept) {
        ::operator delete(kept.blocks.front().memory);
        kept.bytes -= kept.blocks.front().bytes;
        kept.blocks.erase(kept.blocks.begin());
    }
    try {
        kept.blocks.push_back({memory, bytes});
        // Counted only after `push_back` has succeeded, as it may throw.
        kept.bytes += bytes;
    } catch (const std::bad_alloc&) {
        ::operator delete(memory);
    }
}

}  // namespace Vantor::Depth
