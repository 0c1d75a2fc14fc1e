/*
 * Keeps a listener list intact while notifications walk over it. A NotifyRound counts itself in
 * `running`; meanwhile removal only marks a listener as disconnected, and the last round to end
 * sweeps out the marked ones. Subscriptions reach the list through a weak pointer, so they may
 * outlive it.
 */
#include "app/base/subscription.h"

#include <algorithm>
#include <iterator>

#include "app/base/guarded.h"

namespace quillo {

namespace detail {

void ListenerList::remove(const Listener* listener) {
    const auto found = std::find_if(listeners.begin(), listeners.end(),
                                    [&](const auto& candidate) { return candidate.get() == listener; });
    if (found == listeners.end()) return;
    (*found)->connected = false;
    if (running > 0) return;  // a round under way counts on the positions
    const std::shared_ptr<Listener> last = std::move(*found);  // what it captured may come back here
    listeners.erase(found);
}

void ListenerList::dropRemoved() {
    // Holds the removed listeners until the vector is in order again, as destroying their captures
    // may call back into the list.
    std::vector<std::shared_ptr<Listener>> removed;
    // Stable, so that the remaining listeners keep their calling order.
    const auto gone = std::stable_partition(listeners.begin(), listeners.end(),
                                            [](const auto& listener) { return listener->connected; });
    removed.assign(std::make_move_iterator(gone), std::make_move_iterator(listeners.end()));
    listeners.erase(gone, listeners.end());
}

// The size is read from the member, as the parameter is already moved from. Listeners added later
// lie beyond `end_`.
NotifyRound::NotifyRound(std::shared_ptr<ListenerList> list) : list_(std::move(list)), end_(list_->listeners.size()) {
    ++list_->running;
}

NotifyRound::~NotifyRound() {
    current_.reset();
    // With nested rounds only the outermost reaches 0, so no positions shift under the others.
    if (--list_->running == 0) list_->dropRemoved();
}

Listener* NotifyRound::next() {
    while (index_ < end_ && !list_->closed) {
        current_ = list_->listeners[index_++];  // kept alive should it disconnect itself
        if (current_->connected) return current_.get();
    }
    return nullptr;
}

void logListenerFailure() noexcept {
    reportUnhandledError("Listener: failed");
}

}  // namespace detail

void Subscription::reset() {
    // Both fields are emptied first, so a reset() that comes back from a destroyed capture finds
    // nothing to do.
    const auto list = std::exchange(list_, {}).lock();
    const auto* listener = std::exchange(listener_, nullptr);
    if (list) list->remove(listener);
}

}  // namespace quillo
