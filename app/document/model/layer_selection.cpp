/*
 * Changes which layers are selected and turns clicks on rows into selections. select, setAll and
 * restore all end in setPoints, which replaces the selected points and notifies listeners once, so
 * the points are dropped even when the same layers stay selected.
 */
#include "app/document/model/layer_selection.h"

#include <algorithm>

namespace quillo {

std::optional<int> LayerSelection::firstId() const {
    return selectedIds_.empty() ? std::nullopt : std::optional(selectedIds_.front());
}

void LayerSelection::select(std::optional<int> id, bool toggle) {
    if (!id || *id < 0) {
        selectedIds_.clear();
        primaryId_.reset();
    } else if (!toggle) {
        selectedIds_ = {*id};
        primaryId_ = id;
    } else if (selectedIds_.insert(*id)) {
        primaryId_ = id;
    } else {
        selectedIds_.erase(*id);
        // Of layers 4, 7 and 9 with 9 primary, toggling 9 off makes 7 primary. Removing another
        // layer leaves the primary as it is.
        if (primaryId_ == id) primaryId_ = selectedIds_.empty() ? std::nullopt : std::optional(selectedIds_.back());
    }
    setPoints({}, {});
}

void LayerSelection::setAll(const OrderedSet<int>& ids) {
    selectedIds_ = ids;
    setPoints({}, {});
}

void LayerSelection::restore(const Layers& layers) {
    // Set first, because setAll notifies and a listener may read the primary layer at once.
    primaryId_ = layers.primary;
    setAll(layers.ids);
}

void LayerSelection::setPoints(OrderedSet<CageNodeRef> cagePoints, OrderedSet<PhysicsNodeRef> physicsNodes) {
    cagePoints_ = std::move(cagePoints);
    physicsNodes_ = std::move(physicsNodes);
    notifyListeners();
}

void selectRow(LayerSelection& selection, std::span<const int> rows, std::size_t clicked, std::size_t clickedBefore,
               SelectionKeys keys) {
    if (!keys.range) return selection.select(rows[clicked], keys.toggle);

    const std::optional<int> primary = selection.primaryId();
    std::size_t begin = clickedBefore;
    // The bounds are checked before the row is read. Without a primary layer the search finds
    // nothing, and the click selects its row alone.
    if (begin >= rows.size() || rows[begin] != primary)
        begin = std::size_t(std::ranges::find(rows, primary) - rows.begin());
    if (begin == rows.size()) return selection.select(rows[clicked]);
    const auto [first, last] = std::minmax(begin, clicked);
    selection.setAll(OrderedSet<int>(rows.begin() + std::ptrdiff_t(first), rows.begin() + std::ptrdiff_t(last) + 1));
}

}  // namespace quillo
