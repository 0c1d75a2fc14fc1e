#pragma once

#include <functional>
#include <memory>

namespace quillo {

/// What a document shows for a while and doesn't keep, such as a key of a clip. Steps that are made meanwhile hold values
/// that count with it alone; so the history undoes each step, and makes it again, with the same shown.
class ShownMeanwhile {
public:
    using State = std::shared_ptr<const void>;  // null: nothing is shown

    virtual State state() const = 0;
    /// Runs a step that was made in this state.
    virtual void run(const State& state, const std::function<void()>& step) = 0;

protected:
    ~ShownMeanwhile() = default;
};

}  // namespace quillo
