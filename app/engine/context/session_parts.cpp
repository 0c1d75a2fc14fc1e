/*
 * Runs the life cycle of the parts in made_, which lists a part after those that its constructor
 * asked for.
 */
#include "app/engine/context/session_parts.h"

#include <utility>

#include "app/base/guarded.h"

namespace quillo {

void SessionParts::reset() {
    for (std::size_t i = 0; i < made_.size(); ++i)  // a part may ask for another one
        if (made_[i].steps) made_[i].steps->reset();
}

void SessionParts::dispose() {
    // Set before any part stops, so none can be added to made_ during the loop.
    if (std::exchange(hasEnded_, true)) return;
    for (auto made = made_.rbegin(); made != made_.rend(); ++made)
        if (made->steps) runGuarded("SessionParts: dispose", [&] { made->steps->dispose(); });
}

void SessionParts::clear() {
    dispose();
    while (!made_.empty()) {
        // Kept alive until its entry in found_ is gone.
        const std::shared_ptr<void> last = std::move(made_.back().part);
        made_.pop_back();
        std::erase_if(found_, [&](const auto& entry) { return entry.second == last.get(); });
    }
}

}  // namespace quillo
