#pragma once

#include <cstddef>
#include <functional>

namespace quillo {

/// Calls work(0) to work(count - 1) on as many threads as the machine has cores, and returns when all have ended.
/// Throws what one of them threw.
void inParallel(std::size_t count, const std::function<void(std::size_t)>& work);

}  // namespace quillo
