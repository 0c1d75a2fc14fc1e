/*
 * Takes memory straight from the kernel with mmap and returns it with munmap, past the heap. The
 * size is rounded up to small pages, and the deleter keeps that rounded size because munmap needs
 * the length. Blocks of 2 MiB and more are also lined up with large pages.
 */
#include "platform/memory/system_memory.h"

#include <malloc.h>
#include <sys/mman.h>

#include <new>

namespace quillo::platform {

namespace {

constexpr std::size_t kSmallPage = std::size_t{4} << 10;
constexpr std::size_t kLargePage = std::size_t{2} << 20;

std::size_t roundUp(std::size_t size, std::size_t page) { return (size + page - 1) / page * page; }

}  // namespace

void GiveBackMemory::operator()(std::uint8_t* memory) const { ::munmap(memory, size); }

SystemMemory takeSystemMemory(std::size_t size) {
    // Large pages begin at their multiples: more is taken than needed, and what lies around them given back.
    const std::size_t used = roundUp(size, kSmallPage);
    const std::size_t spare = used < kLargePage ? 0 : kLargePage;
    // Catches sums that wrap around: the largest size_t rounds up to 0, which is less than size.
    if (used + spare < size) throw std::bad_alloc();
    void* const mapped = ::mmap(nullptr, used + spare, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (mapped == MAP_FAILED) throw std::bad_alloc();
    auto* memory = static_cast<std::uint8_t*>(mapped);
    if (spare > 0) {
        const auto address = reinterpret_cast<std::uintptr_t>(memory);
        // For an address 1 MiB past a multiple, 1 MiB goes back in front and the other 1 MiB
        // behind the block.
        const std::size_t before = roundUp(address, kLargePage) - address;
        if (before > 0) ::munmap(memory, before);
        memory += before;
        ::munmap(memory + used, spare - before);
        preferLargePages(memory, used);
    }
    return SystemMemory(memory, GiveBackMemory{used});
}

void preferLargePages(void* memory, std::size_t size) {
    // Only pages that lie wholly inside, so that it never takes more memory.
    const auto address = reinterpret_cast<std::uintptr_t>(memory);
    // For 3 MiB from address 1 MiB, begin is 2 MiB and end 4 MiB: one large page.
    const std::uintptr_t begin = roundUp(address, kLargePage);
    const std::uintptr_t end = (address + size) / kLargePage * kLargePage;
    if (begin < end) ::madvise(reinterpret_cast<void*>(begin), end - begin, MADV_HUGEPAGE);
}

void giveBackFreeMemory() { ::malloc_trim(0); }

}  // namespace quillo::platform
