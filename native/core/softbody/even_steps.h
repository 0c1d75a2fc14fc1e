// Steps of a like length, however uneven the frames of a busy machine are.
#pragma once

#include <algorithm>
#include <utility>

namespace Vantor::Core {

// What links correct in a long step of a soft body would fling its nodes in a much shorter one right after it. So short
// frames after a long one are saved up until together they are worth a step.
class EvenSteps {
public:
    // The seconds to step by now; 0 while they are saved up.
    float take(float dt) {
        saved_ += dt;
        if (saved_ < kShortest * last_) return 0;
        last_ = std::min(saved_, kLongest);
        return std::exchange(saved_, 0.0f);
    }

private:
    static constexpr float kShortest = 0.4f;  // times the step before
    static constexpr float kLongest = 0.1f;   // seconds; a body steps no further at once

    float saved_ = 0;
    float last_ = 0;
};

}  // namespace Vantor::Core
