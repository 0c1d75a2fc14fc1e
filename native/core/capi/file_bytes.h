#pragma once

#include <cstddef>

#include "platform/memory/system_memory.h"

namespace Vantor::Core {

struct FileBytes {
    quillo::platform::SystemMemory data;
    std::size_t size = 0;
};

// The whole file. False when it can't be opened or read to its end.
bool readFile(const char* path, FileBytes& bytes);

}  // namespace Vantor::Core
