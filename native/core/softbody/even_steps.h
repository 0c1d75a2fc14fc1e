// Steps of a like length, however uneven the frames of a busy machine are.
#pragma once

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "native/core/softbody/xpbd_body.h"

namespace Vantor::Core {

// What links correct in a long step of a soft body would fling its nodes in a much shorter one right after it. So a
// frame that is much longer than the step before is taken in several, and short ones are saved up until together they
// are worth one.
class EvenSteps {
public:
    // Brings the body on by `dt` seconds, in which its targets have come evenly to where they are now. False when
    // nothing was done.
    bool advance(XpbdBody& body, float dt, std::span<const float> targets) {
        saved_ += dt;
        if (saved_ < kShortest * last_) return false;
        const float time = std::min(std::exchange(saved_, 0.0f), kLongestFrame);
        int steps = 1;
        while (last_ > 0 && time > kLongest * last_ * float(steps) && steps < kMostSteps) ++steps;
        last_ = time / float(steps);

        if (reached_.size() != targets.size()) reached_.assign(targets.begin(), targets.end());
        bool moved = false;
        for (; steps > 0; --steps) {
            for (std::size_t i = 0; i < targets.size(); ++i)
                reached_[i] = steps == 1 ? targets[i] : reached_[i] + (targets[i] - reached_[i]) / float(steps);
            moved |= body.stepTargets(last_, reached_.data());
        }
        return moved;
    }

    // The targets are so much further on than they were, without having come there.
    void moveTargets(std::span<const float> ways) {
        for (std::size_t i = 0; i < std::min(reached_.size(), ways.size()); ++i) reached_[i] += ways[i];
    }

private:
    static constexpr float kShortest = 0.4f;      // times the step before
    static constexpr float kLongest = 1.5f;       // likewise; so they grow when all frames get longer
    static constexpr float kLongestFrame = 0.1f;  // seconds; a body is brought no further at once
    static constexpr int kMostSteps = 16;         // in a frame

    float saved_ = 0;
    float last_ = 0;
    std::vector<float> reached_;  // the targets of the step before
};

}  // namespace Vantor::Core
