#pragma once

#include <chrono>

namespace quillo::platform {

/// The time since the program was started, to a hundredth of a second; zero when unknown.
std::chrono::milliseconds processAge();

}  // namespace quillo::platform
