#pragma once

#include <optional>
#include <span>

#include "app/base/change_notifier.h"
#include "app/base/ordered_set.h"
#include "app/document/model/point_refs.h"

namespace quillo {

/// What is selected in a document: layers, and points of the primary layer's cages and physics.
class LayerSelection : public ChangeNotifier {
public:
    /// In the order in which they were selected.
    const OrderedSet<int>& selectedIds() const { return selectedIds_; }
    bool contains(int id) const { return selectedIds_.contains(id); }
    std::optional<int> firstId() const;
    /// The layer that range selection starts from. May be one that is no longer selected.
    std::optional<int> primaryId() const { return primaryId_; }

    /// Selects one layer alone; with `toggle` adds it, or removes it when it was selected. A negative
    /// id or none clears the selection.
    void select(std::optional<int> id, bool toggle = false);
    /// Selects exactly these; the primary layer stays.
    void setAll(const OrderedSet<int>& ids);

    /// Which layers are selected, for an edit whose undo selects them again.
    struct Layers {
        OrderedSet<int> ids{};
        std::optional<int> primary{};
    };
    Layers layers() const { return {selectedIds_, primaryId_}; }
    void restore(const Layers& layers);

    /// Selected items of the tools. Selecting layers lets go of them.
    const OrderedSet<CageNodeRef>& cagePoints() const { return cagePoints_; }
    const OrderedSet<PhysicsNodeRef>& physicsNodes() const { return physicsNodes_; }
    void setPoints(OrderedSet<CageNodeRef> cagePoints, OrderedSet<PhysicsNodeRef> physicsNodes);

private:
    OrderedSet<int> selectedIds_;
    std::optional<int> primaryId_;
    OrderedSet<CageNodeRef> cagePoints_;
    OrderedSet<PhysicsNodeRef> physicsNodes_;
};

/// The modifier keys of a click that selects.
struct SelectionKeys {
    bool range = false;   // Shift
    bool toggle = false;  // Control or Meta
};

/// A click on a row of a list of layers. `rows` holds the layer of each from top to bottom; a layer may have several. A
/// range begins at the primary layer's row: the one that was clicked before, if it is that layer's, else its first one.
void selectRow(LayerSelection& selection, std::span<const int> rows, std::size_t clicked, std::size_t clickedBefore,
               SelectionKeys keys);

}  // namespace quillo
