/*
 * Gathers selections between two switches of `active_`, and on the way out writes the result back
 * to the document's selection.
 */
#include "app/document/model/selection_collector.h"

#include <utility>

#include "app/document/model/document_state.h"

namespace quillo {

void SelectionCollector::setActive(bool active) {
    if (std::exchange(active_, active) == active) return;
    // Emptied on both switches, so that each round begins with nothing gathered.
    const OrderedSet<int> collected = std::exchange(collected_, {});
    if (active) {
        before_ = document_.selection.selectedIds();
    } else if (const auto before = std::exchange(before_, std::nullopt); !collected.empty() || before) {
        document_.selection.setAll(collected.empty() ? *before : collected);
    }
    notifyListeners();
}

std::shared_ptr<const void> SelectionCollector::hold() {
    if (active_) return {};
    setActive(true);
    // The pointer's deleter ends the round; the watch covers a collector that is destroyed before
    // the last holder.
    return {this, [this, alive = guard_.watch()](const void*) {
                if (alive) setActive(false);
            }};
}

void SelectionCollector::collect() {
    if (!active_) return;
    collected_.insertAll(document_.selection.selectedIds());
    notifyListeners();
}

}  // namespace quillo
