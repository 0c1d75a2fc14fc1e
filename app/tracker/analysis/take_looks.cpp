/*
 * Runs the search for one take at a time and holds its result along with the artist's choice,
 * telling listeners of each change.
 */
#include "app/tracker/analysis/take_looks.h"

#include <exception>

namespace quillo {

Task<> TakeLooks::analyse(Take take) {
    // A request during a running search is dropped, not queued.
    if (!take || isAnalysing_) co_return;
    const WeakGuard alive = guard_.watch();
    isAnalysing_ = true;
    notifyListeners();
    std::exception_ptr failure;
    try {
        std::vector<TakeState> states = co_await discoverTakeStates(take);
        if (!alive) co_return;
        take_ = take;
        states_ = std::move(states);
        // The choices are indices into the old list, so they start over with the new one.
        state_ = 0;
        segment_.reset();
    } catch (...) {
        failure = std::current_exception();
    }
    if (!alive) co_return;
    // Cleared before the error is passed on, so a failed search doesn't block the next; the
    // earlier looks stay.
    isAnalysing_ = false;
    notifyListeners();
    if (failure) std::rethrow_exception(failure);
}

const std::vector<TakeState>& TakeLooks::statesOf(const Take& take) const {
    static const std::vector<TakeState> none;
    return take && take_.lock() == take ? states_ : none;
}

void TakeLooks::chooseState(std::size_t state) {
    state_ = state;
    segment_.reset();
    notifyListeners();
}

void TakeLooks::chooseSegment(std::size_t segment) {
    segment_ = segment;
    notifyListeners();
}

}  // namespace quillo
