/*
 * Flattens the document into the list of rows that a panel shows, either along the layer tree or
 * by the artist's groups. Each call reads the document afresh and keeps nothing; which rows are
 * open and what a search lets through come from the caller. One layer can appear in several rows
 * of the tree, so a row is told apart by its key and not by its layer id.
 */
#include "app/document/panels/layers/layer_rows.h"

#include <algorithm>
#include <unordered_map>

#include "app/document/model/document_state.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/model/groups/layer_groups.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

namespace {

// No filter lets everything through, but a filter that is set and empty lets nothing through.
bool passes(const LayerFilter& filter, int layer) { return !filter || filter->contains(layer); }

/// Walks the tree, and from there on what hangs on a layer without being in it.
class TreeRows {
public:
    // The bindings list the poses of each child. They are turned round once here, so that a pose
    // can look up its followers; a child with two poses is listed under both.
    TreeRows(DocumentState& document, const std::unordered_set<int>& open, const LayerFilter& filter)
        : layers_(document.layers), open_(open), filter_(filter) {
        for (const auto& [child, poses] : document.part<PoseBindings>().posesByChild())
            for (const int pose : poses) followers_[pose].push_back(child);
    }

    // Moves the rows out, so it can be called only once per object.
    LayerRows build() {
        if (const LayerDocument* document = layers_.document())
            for (const auto& layer : document->rootLayers) add(*layer);
        return std::move(rows_);
    }

private:
    // Groups own their children, while unified images and poses only know ids. An id without a
    // node is skipped, so the result holds no nulls.
    std::vector<const LayerNode*> childrenOf(const LayerNode& layer) const {
        std::vector<const LayerNode*> children;
        const auto addAll = [&](const auto& ids) {
            for (const int id : ids)
                if (const LayerNode* child = layers_.layerNodeById(id)) children.push_back(child);
        };
        if (const auto* group = layerAs<GroupLayer>(&layer)) {
            for (const auto& child : group->children) children.push_back(child.get());
        } else if (const auto* unified = layerAs<UnifiedImageLayer>(&layer)) {
            addAll(unified->memberLayerIds);
        } else if (layer.kind() == LayerKind::pose) {
            if (const auto found = followers_.find(layer.id); found != followers_.end()) addAll(found->second);
        }
        return children;
    }

    // path_ holds the ids from the root down to the parent. Only a repeat on this path is a loop;
    // the same layer on another branch is wanted. A layer that the filter stops hides all below
    // it, so a filter has to contain the parents of its matches too.
    void add(const LayerNode& layer) {
        // A damaged file may hang a layer on itself.
        if (!passes(filter_, layer.id) || std::find(path_.begin(), path_.end(), layer.id) != path_.end()) return;
        const std::vector<const LayerNode*> children = childrenOf(layer);
        // A group can be folded even when empty, other kinds only when something hangs on them.
        const bool folds = layer.kind() == LayerKind::group || !children.empty();
        const bool isOpen = folds && (filter_ || open_.contains(layer.id));
        // The hash covers the path as well as the layer, which gives a layer below its group
        // another key than below a pose. Folding does not alter the path, so keys last. The level
        // is the path's length, 0 at the root.
        rows_.push_back({.layer = layer.id,
                         .key = qHashRange(path_.begin(), path_.end(), std::size_t(layer.id)),
                         .level = int(path_.size()),
                         .fold = !folds   ? KRowFold::leaf
                                 : isOpen ? KRowFold::open
                                          : KRowFold::folded});
        if (!isOpen) return;
        // Pushed only for the walk below this layer and popped after it, so that siblings see the
        // same path.
        path_.push_back(layer.id);
        for (const LayerNode* child : children) add(*child);
        path_.pop_back();
    }

    const LayerModel& layers_;
    const std::unordered_set<int>& open_;
    const LayerFilter& filter_;
    std::unordered_map<int, std::vector<int>> followers_;
    std::vector<int> path_;
    LayerRows rows_;
};

/// "eg_12" is 12; an id without digits counts as 0.
qulonglong numberOf(const QString& group) {
    QString digits;
    for (const QChar letter : group)
        if (letter >= QLatin1Char('0') && letter <= QLatin1Char('9')) digits += letter;
    // A number too large for the type also gives 0.
    return digits.toULongLong();
}

// A section without layers gets no heading either. Its layers are plain rows without a fold, keyed
// by their id alone.
void addSection(LayerRows& rows, const QString& title, std::vector<int> layers) {
    if (layers.empty()) return;
    rows.push_back({.kind = LayerRow::Kind::heading, .title = title, .members = layers});
    for (const int layer : layers) rows.push_back({.layer = layer, .key = std::size_t(layer)});
}

}  // namespace

LayerRows treeRows(DocumentState& document, const std::unordered_set<int>& open, const LayerFilter& filter) {
    return TreeRows(document, open, filter).build();
}

LayerRows editorGroupRows(DocumentState& document, const std::unordered_set<QString>& open, const LayerFilter& filter) {
    // The walk for ungrouped layers below relies on there being a document.
    if (!document.layers.document()) return {};
    const DocumentMessages say = documentMessages();
    std::vector<std::pair<QString, std::vector<int>>> groups;
    std::unordered_set<int> grouped;
    for (const auto& [id, group] : document.part<LayerGroups>().groups()) {
        std::vector<int> members;
        for (const int layer : group.layerIds) {
            // Noted for every group, open or folded, so that no member turns up again among the
            // ungrouped.
            grouped.insert(layer);
            if (passes(filter, layer) && document.layers.layerNodeById(layer)) members.push_back(layer);
        }
        // An empty group stays in sight, but a search drops groups without a match.
        if (!filter || !members.empty()) groups.emplace_back(id, std::move(members));
    }
    // Sorts by number and not by text: "eg_2" comes before "eg_10". Groups with equal numbers keep
    // their order.
    std::stable_sort(groups.begin(), groups.end(),
                     [](const auto& a, const auto& b) { return numberOf(a.first) < numberOf(b.first); });

    LayerRows rows;
    for (const auto& [id, members] : groups) {
        const bool isOpen = filter || open.contains(id);
        // The members are in the row even when it is folded, since no rows below tell of them
        // then.
        rows.push_back({.kind = LayerRow::Kind::editorGroup,
                        .fold = isOpen ? KRowFold::open : KRowFold::folded,
                        .group = id,
                        .title = editorGroupTitle(document, id),
                        .members = members});
        if (!isOpen) continue;
        // The node can be used without a check, as members took in only ids that have one.
        const auto ofKind = [&](auto matches) {
            std::vector<int> layers;
            std::copy_if(members.begin(), members.end(), std::back_inserter(layers),
                         [&](int layer) { return matches(document.layers.layerNodeById(layer)->kind()); });
            return layers;
        };
        // The three tests shut each other out and cover all kinds, so each member gets exactly one
        // row here; layer groups fall under the last.
        addSection(rows, poseMessages().pose(), ofKind([](LayerKind kind) { return kind == LayerKind::pose; }));
        addSection(rows, say.unified(), ofKind([](LayerKind kind) { return kind == LayerKind::unifiedImage; }));
        addSection(rows, say.layers(),
                   ofKind([](LayerKind kind) { return kind != LayerKind::pose && kind != LayerKind::unifiedImage; }));
    }

    std::vector<int> ungrouped;
    forEachLayer(document.layers.document()->rootLayers, [&](const LayerNode& layer) {
        // Only images are listed as ungrouped; a pose, unified image or layer group outside all
        // groups gets no row.
        if (layer.kind() == LayerKind::image && !grouped.contains(layer.id) && passes(filter, layer.id))
            ungrouped.push_back(layer.id);
    });
    addSection(rows, say.ungrouped(), std::move(ungrouped));
    return rows;
}

QString editorGroupTitle(DocumentState& document, const QString& group) {
    if (const auto name = document.part<LayerGroups>().nameOf(group)) return *name;
    const QLatin1StringView prefix("eg_");
    // Without a name of its own, "eg_12" is titled by "12", and an id without the prefix by the
    // whole id.
    return documentMessages().groupNameText(group.startsWith(prefix) ? group.mid(prefix.size()) : group);
}

std::vector<int> groupsAbove(const DocumentState& document, int layer) {
    std::vector<int> groups;
    // Goes depth first, with groups as the path walked so far. A group is pushed before its
    // children are searched and popped if the layer is not among them; once found, the path is
    // left as the answer. The layer itself is not part of it, and one at the root or not in the
    // tree gives an empty list.
    const auto search = [&](const auto& self, const LayerList& layers) -> bool {
        for (const auto& each : layers) {
            if (each->id == layer) return true;
            const auto* group = layerAs<GroupLayer>(each.get());
            if (!group) continue;
            groups.push_back(group->id);
            if (self(self, group->children)) return true;
            groups.pop_back();
        }
        return false;
    };
    if (const LayerDocument* tree = document.layers.document()) search(search, tree->rootLayers);
    return groups;
}

}  // namespace quillo
