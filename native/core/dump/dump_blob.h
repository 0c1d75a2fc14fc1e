#pragma once

// A runtime model file as text, one line for each chunk that the engine knows. Only the frame and the
// shape of each chunk must be sound; what loading would refuse beyond that is shown as it stands.

#include <cstdint>
#include <string>

namespace Vantor::Core {

// False with a message in `error`; `text` then holds the lines before the fault.
bool dumpBlob(const std::uint8_t* data, std::uint64_t size, std::string& text, std::string& error);

// What the C interface hands out: the dump with `ok` (may be null) 1, or the failure's message with 0.
// Allocated with malloc for the caller to free; null when memory ran out. Never throws.
char* dumpBlobForCaller(const std::uint8_t* data, std::int64_t size, std::int32_t* ok) noexcept;

}  // namespace Vantor::Core
