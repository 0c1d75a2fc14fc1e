// An import takes little more memory than the pixels it keeps, however far they are reduced.

#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <bit>

#include <gtest/gtest.h>

#include "native/core/testing/memory_use_testing.h"
#include "native/imaging/import/psd_import.h"
#include "native/imaging/psd/psd_writer_testing.h"

// Pixels come straight from the system.
extern "C" void* mmap(void* address, std::size_t size, int access, int flags, int file, off_t offset) noexcept {
    Vantor::Core::countTaken(size);
    // Goes to the kernel directly, since calling mmap here would end up in this function again. A
    // failure comes back as -1, which is MAP_FAILED once cast.
    return reinterpret_cast<void*>(::syscall(SYS_mmap, address, size, access, flags, file, offset));
}

extern "C" int munmap(void* memory, std::size_t size) noexcept {
    Vantor::Core::memoryNow -= size;
    return static_cast<int>(::syscall(SYS_munmap, memory, size));
}

namespace Vantor::Psd {

namespace {

using Core::memoryNow;
using Core::memoryPeak;

TEST(ImportMemory, StaysBelowTwiceThePixels) {
    constexpr std::int32_t kSide = 2048;
    TestLayer soft = solidLayer("soft", {0, 0, kSide, kSide}, 1, 2, 3, 200);
    const Bytes feather = ByteWriter().number<std::uint8_t>(2).number(std::bit_cast<std::uint64_t>(100.0)).bytes;
    addMask(soft, soft.rect, Bytes(std::size_t{kSide} * kSide, 77), 0, 16, feather);
    TestLayer clipped = solidLayer("clipped", soft.rect, 1, 2, 3);
    clipped.isClipped = true;
    // Layers are listed from the bottom up, so `clipped` lies above the group and is clipped to
    // it, which brings feathering, group coverage and clipping into one import.
    const TemporaryFile file(TestFile{kSide, kSide, {groupEnd(), soft, group("G"), clipped}});
    for (const int factor : {1, 2, 4, 8}) {
        const std::size_t before = memoryNow;
        // The peak starts over for each factor, or the larger import before it would hide this
        // one.
        memoryPeak = before;
        const PsdDocument document = ReadPsdFile(file.path, factor);
        std::size_t kept = 0;
        for (const auto& [id, pixels] : document.pixels) kept += pixels.size();
        EXPECT_EQ(kept, std::size_t{2} * 4 * (kSide / factor) * (kSide / factor));
        // If pixels were allocated past the counters, the upper limit below would hold without
        // proving anything.
        EXPECT_GE(memoryPeak - before, kept) << "not all of it is counted";
        // At factor 8 the limit is 1048576 bytes, while a single channel at full size would
        // already take 4194304.
        EXPECT_LT(memoryPeak - before, 2 * kept) << "reduced by " << factor;
    }
}

}  // namespace

}  // namespace Vantor::Psd
