#pragma once

#include <functional>

#include "app/rig/model/groups/layer_groups.h"

namespace quillo {

struct EditorContext;
struct LayerClipboard;

/// What keys and menus do to layers: copy, cut and paste for the one that was selected first, delete and groups for all
/// selected ones. The clipboard goes from document to document.
class LayerEditService {
public:
    /// Borrows both.
    LayerEditService(EditorContext& context, LayerClipboard& clipboard) : context_(context), clipboard_(clipboard) {}

    /// With what a group holds, or with the layers that depend on it. False, as below, when nothing is selected.
    bool copyLayer();
    bool cutLayer();
    bool pasteLayers();

    bool deleteSelectedLayers();
    /// What the Delete key means: what a tool has selected, or else the layers.
    bool deleteSelection() { return (deleteInTools && deleteInTools()) || deleteSelectedLayers(); }
    std::function<bool()> deleteInTools;  // true when one had something

    /// Keeps the selected layers together from now on; a click on one selects them all. Needs two.
    bool groupLayers();
    /// Lets the group go that the first grouped one of the selected layers is in.
    bool ungroupLayers();

private:
    void pushGroups(const LayerGroups::Groups& groups, const OrderedSet<int>& members);

    EditorContext& context_;
    LayerClipboard& clipboard_;
};

}  // namespace quillo
