#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <memory>

namespace Vantor::Core {

struct FileBytes {
    struct Free {
        void operator()(std::uint8_t* memory) const { std::free(memory); }
    };
    std::unique_ptr<std::uint8_t[], Free> data;
    std::size_t size = 0;
};

// The whole file. False when it can't be opened or read to its end.
bool readFile(const char* path, FileBytes& bytes);

}  // namespace Vantor::Core
