#pragma once

#include <chrono>

namespace quillo {

/// The pause before the next try after one that failed: it grows from a second to half a minute.
constexpr std::chrono::milliseconds longerPause(std::chrono::milliseconds latest) {
    using namespace std::chrono_literals;
    return latest == 0ms ? 1000ms : latest < 15000ms ? 2 * latest : 30000ms;
}

}  // namespace quillo
