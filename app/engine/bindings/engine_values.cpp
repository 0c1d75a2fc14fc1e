/*
 * Rejects a count or address from the engine before a span is built on it.
 */
#include "app/engine/bindings/engine_values.h"

#include <stdexcept>
#include <string>

namespace quillo::detail {

void checkEngineList(const void* address, std::int64_t count, std::size_t alignment) {
    if (count < 0) throw std::runtime_error("The engine returned a list of " + std::to_string(count) + " elements.");
    // A remainder means misalignment: address 4098 with alignment 4 leaves 2.
    if (reinterpret_cast<std::uintptr_t>(address) % alignment)
        throw std::runtime_error("The engine returned a list at an odd address.");
}

}  // namespace quillo::detail
