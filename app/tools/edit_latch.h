#pragma once

#include <functional>
#include <utility>

namespace quillo {

/// The edit that a tool has under way, from the press to the release.
class EditLatch {
public:
    /// Cancels the one before.
    void begin(std::function<void()> commit, std::function<void()> cancel) {
        this->cancel();
        edit_ = {std::move(commit), std::move(cancel)};
    }
    void commit() { end(std::exchange(edit_, {}).commit); }
    void cancel() { end(std::exchange(edit_, {}).cancel); }
    bool isOpen() const { return edit_.commit || edit_.cancel; }
    bool changesNothing() const { return isOpen() && !edit_.commit; }

private:
    struct Edit {
        std::function<void()> commit{};
        std::function<void()> cancel{};
    };

    static void end(const std::function<void()>& action) {
        if (action) action();
    }

    Edit edit_;
};

}  // namespace quillo
