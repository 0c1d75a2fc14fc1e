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
        if (primaryId_ == id) primaryId_ = selectedIds_.empty() ? std::nullopt : std::optional(selectedIds_.back());
    }
    cagePoints_.clear();
    notifyListeners();
}

void LayerSelection::setAll(const OrderedSet<int>& ids) {
    selectedIds_ = ids;
    cagePoints_.clear();
    notifyListeners();
}

void LayerSelection::setPoints(OrderedSet<CageNodeRef> cagePoints, OrderedSet<PhysicsNodeRef> physicsNodes) {
    cagePoints_ = std::move(cagePoints);
    physicsNodes_ = std::move(physicsNodes);
    notifyListeners();
}

void selectRow(LayerSelection& selection, int id, std::span<const int> rowOrder, SelectionKeys keys) {
    if (!keys.range) return selection.select(id, keys.toggle);

    const auto rowOf = [&](std::optional<int> layer) {
        return layer ? std::find(rowOrder.begin(), rowOrder.end(), *layer) : rowOrder.end();
    };
    auto first = rowOf(selection.primaryId());
    auto last = rowOf(id);
    if (first == rowOrder.end() || last == rowOrder.end()) return selection.select(id);
    if (last < first) std::swap(first, last);
    selection.setAll(OrderedSet<int>(first, last + 1));
}

}  // namespace quillo
