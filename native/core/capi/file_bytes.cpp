#include "native/core/capi/file_bytes.h"

#include <algorithm>
#include <cstdio>
#include <memory>
#include <utility>

namespace Vantor::Core {
namespace {

// Memory is taken in multiples of this: getting what is left over in small pages would take longer than reading it.
constexpr std::size_t kLargePage = std::size_t{2} << 20;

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
    std::size_t capacity = kLargePage;
    if (std::fseek(file.get(), 0, SEEK_END) == 0) {
        if (const long end = std::ftell(file.get()); end > 0) capacity = (end / kLargePage + 1) * kLargePage;
        std::rewind(file.get());
    }
    bytes.data = quillo::platform::takeSystemMemory(capacity);
    for (;;) {
        bytes.size += std::fread(bytes.data.get() + bytes.size, 1, capacity - bytes.size, file.get());
        if (std::ferror(file.get())) return false;
        if (std::feof(file.get())) return true;
        auto larger = quillo::platform::takeSystemMemory(2 * capacity);
        std::copy_n(bytes.data.get(), bytes.size, larger.get());
        bytes.data = std::move(larger);
        capacity *= 2;
    }
}

}  // namespace Vantor::Core
