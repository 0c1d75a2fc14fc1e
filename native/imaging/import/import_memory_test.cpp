// An import takes little more memory than the pixels it keeps, however far they are reduced.

#include <malloc.h>

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <new>

#include <gtest/gtest.h>

#include "native/imaging/import/psd_import.h"
#include "native/imaging/psd/psd_writer_testing.h"

namespace {

std::size_t memoryNow = 0;
std::size_t memoryPeak = 0;

}  // namespace

[[gnu::noinline]] void* operator new(std::size_t size) {
    void* memory = std::malloc(size);
    if (!memory) throw std::bad_alloc();
    memoryNow += malloc_usable_size(memory);
    memoryPeak = std::max(memoryPeak, memoryNow);
    return memory;
}

[[gnu::noinline]] void operator delete(void* memory) noexcept {
    if (memory) memoryNow -= malloc_usable_size(memory);
    std::free(memory);
}

void operator delete(void* memory, std::size_t) noexcept { operator delete(memory); }

namespace Vantor::Psd {

namespace {

TEST(ImportMemory, StaysBelowTwiceThePixels) {
    constexpr std::int32_t kSide = 2048;
    TestLayer soft = solidLayer("soft", {0, 0, kSide, kSide}, 1, 2, 3, 200);
    const Bytes feather = ByteWriter().number<std::uint8_t>(2).number(std::bit_cast<std::uint64_t>(100.0)).bytes;
    addMask(soft, soft.rect, Bytes(std::size_t{kSide} * kSide, 77), 0, 16, feather);
    TestLayer clipped = solidLayer("clipped", soft.rect, 1, 2, 3);
    clipped.isClipped = true;
    const TemporaryFile file(TestFile{kSide, kSide, {groupEnd(), soft, group("G"), clipped}});
    for (const int factor : {1, 2, 4, 8}) {
        const std::size_t before = memoryNow;
        memoryPeak = memoryNow;
        const PsdDocument document = ReadPsdFile(file.path, factor);
        std::size_t kept = 0;
        for (const auto& [id, pixels] : document.pixels) kept += pixels.size();
        EXPECT_EQ(kept, std::size_t{2} * 4 * (kSide / factor) * (kSide / factor));
        EXPECT_LT(memoryPeak - before, 2 * kept) << "reduced by " << factor;
    }
}

}  // namespace

}  // namespace Vantor::Psd
