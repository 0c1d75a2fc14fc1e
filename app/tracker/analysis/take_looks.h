#pragma once

#include <optional>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/tracker/analysis/take_states.h"

namespace quillo {

/// The looks that come back in one take, and which of them the artist has chosen.
class TakeLooks : public ChangeNotifier {
public:
    using Take = std::shared_ptr<const FrameIndex>;

    /// Searches the take on a worker thread. The first look is chosen when it is done.
    Task<> analyse(Take take);
    bool isAnalysing() const { return isAnalysing_; }

    /// Empty for any other take than the one that was searched last.
    const std::vector<TakeState>& statesOf(const Take& take) const;

    std::size_t state() const { return state_; }
    void chooseState(std::size_t state);
    /// One time that the chosen look appears.
    const std::optional<std::size_t>& segment() const { return segment_; }
    void chooseSegment(std::size_t segment);

private:
    bool isAnalysing_ = false;
    std::weak_ptr<const FrameIndex> take_;
    std::vector<TakeState> states_;
    std::size_t state_ = 0;
    std::optional<std::size_t> segment_;
    LifetimeGuard guard_;
};

}  // namespace quillo
