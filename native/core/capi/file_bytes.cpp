#include "native/core/capi/file_bytes.h"

#include <algorithm>
#include <cstdio>
#include <new>

#ifdef __linux__
#include <sys/mman.h>
#endif

namespace Vantor::Core {
namespace {

constexpr std::size_t kPage = std::size_t{2} << 20;

// In large pages, where the system has them: getting 100 MB page by page takes longer than reading a file of
// that size.
std::unique_ptr<std::uint8_t[], FileBytes::Free> allocate(std::size_t size) {
    auto* const memory = static_cast<std::uint8_t*>(std::aligned_alloc(kPage, size));
    if (!memory) throw std::bad_alloc();
#ifdef __linux__
    ::madvise(memory, size, MADV_HUGEPAGE);
#endif
    return std::unique_ptr<std::uint8_t[], FileBytes::Free>(memory);
}

}  // namespace

bool readFile(const char* path, FileBytes& bytes) {
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path, "rb"), &std::fclose);
    if (!file) return false;
    std::setvbuf(file.get(), nullptr, _IONBF, 0);

    // A directory opens too, and says that it is endless.
    const int first = std::fgetc(file.get());
    if (first == EOF) return !std::ferror(file.get());
    std::ungetc(first, file.get());

    // More than the file should hold, so that the read that meets its end needs no larger buffer.
    std::size_t capacity = kPage;
    if (std::fseek(file.get(), 0, SEEK_END) == 0) {
        if (const long end = std::ftell(file.get()); end > 0) capacity = (end / kPage + 1) * kPage;
        std::rewind(file.get());
    }
    bytes.data = allocate(capacity);
    for (;;) {
        bytes.size += std::fread(bytes.data.get() + bytes.size, 1, capacity - bytes.size, file.get());
        if (std::ferror(file.get())) return false;
        if (std::feof(file.get())) return true;
        auto larger = allocate(2 * capacity);
        std::copy_n(bytes.data.get(), bytes.size, larger.get());
        bytes.data = std::move(larger);
        capacity *= 2;
    }
}

}  // namespace Vantor::Core
