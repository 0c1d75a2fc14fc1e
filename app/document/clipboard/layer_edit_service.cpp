/*
 * Turns the layer commands of keys and menus into steps of the undo history. The methods read the
 * selection, return false when there is nothing to do, and otherwise leave the change to a
 * command, apart from copying, which only fills the clipboard. That clipboard is borrowed and
 * shared by copy, cut and paste. Warnings are sent after the edit has gone through, though their
 * text is gathered before it.
 */
#include "app/document/clipboard/layer_edit_service.h"

#include <algorithm>

#include "app/document/clipboard/paste_layers_command.h"
#include "app/document/commands/closure_command.h"
#include "app/document/commands/command_stack.h"
#include "app/document/commands/compound_command.h"
#include "app/document/model/document_state.h"
#include "app/document/project/layer_clipboard.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/looked_at.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/commands/layer_removal.h"
#include "app/rig/mesh/mesh_notices.h"
#include "app/rig/model/poses/pose_keyframe_store.h"

namespace quillo {

namespace {

// Climbs from the parent upwards, so a layer that is itself selected doesn't count. At the root
// there is no parent and the answer is false.
bool isInSelectedGroup(DocumentState& document, int layer) {
    LayerDocument& tree = *document.layers.document();
    for (const GroupLayer* group = findLayer(tree, layer).parent; group; group = findLayer(tree, group->id).parent)
        if (document.selection.contains(group->id)) return true;
    return false;
}

}  // namespace

bool LayerEditService::copyLayer() {
    const auto selected = context_.document.selection.firstId();
    if (!selected) return false;
    // The result is named so that it lives until the method returns; as a temporary it would end
    // on this line, before the layer is copied.
    const auto asAuthored = context_.part<LookedAt>().putAside();
    LayerClipboard copy = quillo::copyLayer(context_.document, context_.pixels, *selected);
    // Checked before the assignment: a copy that fails leaves the clipboard as it was.
    if (copy.isEmpty()) return false;
    clipboard_ = std::move(copy);
    return true;
}

bool LayerEditService::cutLayer() {
    LayerSelection& selection = context_.document.selection;
    const auto selected = selection.firstId();
    if (!selected) return false;
    context_.commands.commitOpenEdits();
    if (selection.primaryId() != selected) selection.select(selected);  // the primary layer is cut
    const auto asAuthored = context_.part<LookedAt>().putAside();
    // Taken by value before the cut, as the node is no longer in the tree when the warning is put
    // together.
    const QString name = context_.document.layers.layerNodeById(*selected)->name;
    if (!cutSelectedLayer(context_.document, context_.pixels, context_.commands, clipboard_)) return false;
    const QString skipped = QStringList(clipboard_.skipped.begin(), clipboard_.skipped.end()).join(QStringLiteral(", "));
    if (!skipped.isEmpty())
        context_.document.part<MeshNotices>().warning.notify(documentMessages().nameIsPastedWithoutWhat(name, skipped));
    return true;
}

bool LayerEditService::pasteLayers() {
    if (!context_.document.layers.document() || clipboard_.isEmpty()) return false;
    // The command gets its own copy of the clipboard, so the same content can be pasted again and
    // a later copy doesn't change a step in the history.
    context_.commands.push(std::make_unique<PasteLayersCommand>(context_, clipboard_));
    return true;
}

bool LayerEditService::deleteSelectedLayers() {
    DocumentState& document = context_.document;
    if (!document.layers.document()) return false;
    // What a selected group holds goes with it. The first comes back last, and is the selected one then.
    std::vector<std::unique_ptr<DocumentCommand>> removals;
    QString told;
    for (const int layer : document.selection.selectedIds()) {
        const LayerNode* const node = document.layers.layerNodeById(layer);
        // With group 7 and its layer 8 both selected, only 7 gets a removal; a second one for 8
        // would look for a layer that has gone with its group.
        if (!node || isInSelectedGroup(document, layer)) continue;
        // Asked while the layer still exists. Each hit replaces the text, so one notice is sent,
        // with the name of the last such layer.
        if (!document.part<PoseKeyframeStore>().keyframesOf(layer).empty())
            told = poseMessages().nameIsDeletedWithItsPoses(node->name);
        removals.push_back(std::make_unique<DeleteLayerCommand>(document, context_.pixels, layer));
    }
    if (removals.empty()) return false;
    context_.commands.commitOpenEdits();
    // Several removals are bundled so that one undo brings them all back.
    context_.commands.push(removals.size() == 1 ? std::move(removals.front())
                                                : std::make_unique<CompoundCommand>(std::move(removals)));
    if (!told.isEmpty()) document.part<MeshNotices>().warning.notify(told);
    return true;
}

// ---- Groups ----

bool LayerEditService::groupLayers() {
    const OrderedSet<int> members = context_.document.selection.selectedIds();
    if (!context_.document.layers.document() || members.size() < 2) return false;
    const auto& groups = context_.document.part<LayerGroups>();
    const auto present = groups.groupOfLayer(*members.begin());
    // If layers 1 and 2 are both in group 5, the group keeps its id. With an ungrouped layer 3
    // among them, or when the first has no group, a new id is taken.
    const bool isOneGroup = present && std::all_of(members.begin(), members.end(),
                                                   [&](int layer) { return groups.groupOfLayer(layer) == present; });
    // Built on a copy: the document's own groups change only when the command is applied.
    LayerGroups after;
    after.restore(groups.groups());
    after.put(isOneGroup ? *present : groups.newGroupId(), members);
    pushGroups(after.groups(), members);
    return true;
}

bool LayerEditService::ungroupLayers() {
    const auto& groups = context_.document.part<LayerGroups>();
    for (const int layer : context_.document.selection.selectedIds()) {
        const auto group = groups.groupOfLayer(layer);
        if (!group) continue;
        LayerGroups::Groups after = groups.groups();
        // Copied before the erase, which would take the set away with the group.
        const OrderedSet<int> members = after.get(*group)->layerIds;
        after.erase(*group);
        pushGroups(after, members);
        return true;
    }
    return false;
}

/// The members are selected by the edit and by its undo, so that the artist sees what it was about.
void LayerEditService::pushGroups(const LayerGroups::Groups& groups, const OrderedSet<int>& members) {
    DocumentState& document = context_.document;
    // Holds the members by value, because it lives in the history long after this call; only the
    // document is held by reference.
    const auto set = [&document, members](const LayerGroups::Groups& groups) {
        document.part<LayerGroups>().restore(groups);
        document.selection.setAll(members);
    };
    // The = capture copies the groups, too, although the parameter is a reference. "before" is
    // read while the command is built, so it is the state that the push then replaces.
    context_.commands.push(std::make_unique<ClosureCommand>(
        [=] { set(groups); }, [=, before = document.part<LayerGroups>().groups()] { set(before); }));
}

}  // namespace quillo
