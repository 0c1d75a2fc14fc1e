#pragma once

#include <cmath>
#include <optional>

#include <QtGlobal>

namespace quillo {

/// Counts frames in windows of at least one second. Times are microseconds.
class FrameRateMeter {
public:
    void count(qint64 now) {
        if (start_ && now - *start_ < 1'000'000) {
            ++frames_;
            return;
        }
        if (start_) rate_ = int(std::lround(frames_ * 1000.0 / double((now - *start_) / 1000)));
        start_ = now;
        frames_ = 1;
    }

    /// Frames per second; 0 once they stopped.
    int rate(qint64 now) const { return start_ && now - *start_ <= 2'000'000 ? rate_ : 0; }

private:
    std::optional<qint64> start_;
    int frames_ = 0;
    int rate_ = 0;
};

}  // namespace quillo
