/*
 * Detaches a layer with its subtree from the document and can later put everything back. remove()
 * first takes the node out of the tree, then cuts the mentions that other records make of it, and
 * then moves each layer's own records into records_. putBack() goes the other way: node, own
 * records, mentions. Mentions are kept as pairs of lists from before and after the cut, which
 * putBack() combines with the lists of the moment, so it needs what the latest remove() left in
 * the members.
 */
#include "app/rig/commands/layer_removal.h"

#include "app/animation/model/physics_model_store.h"
#include "app/document/commands/layer_changes.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_loading.h"
#include "app/tracker/library/calibration_pairs.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

namespace {

/// A file may give one id to several: the second gets a key of its own.
OrderedMap<QString, ExpressionKeyframe> byId(const std::vector<ExpressionKeyframe>& expressions) {
    OrderedMap<QString, ExpressionKeyframe> map;
    for (const ExpressionKeyframe& expression : expressions) {
        // Two expressions with the id "smile" get the keys "smile" and "smile" plus a line break;
        // a third gets two line breaks. Only the key differs, the expression keeps its own id.
        QString key = expression.id;
        while (map.contains(key)) key += u'\n';
        map.set(key, expression);
    }
    return map;
}

using Members = OrderedMap<int, OrderedSet<int>>;

/// By unified image.
Members membersOf(const LayerList& layers) {
    Members members;
    forEachLayer(layers, [&](const LayerNode& layer) {
        if (const auto* unified = layerAs<UnifiedImageLayer>(&layer)) members.set(layer.id, unified->memberLayerIds);
    });
    return members;
}

// Entries whose id does not lead to a unified image are passed over.
void setMembers(const LayerModel& layers, const Members& members) {
    for (const auto& [layerId, memberIds] : members)
        if (auto* unified = layerAs<UnifiedImageLayer>(layers.layerNodeById(layerId)))
            unified->memberLayerIds = memberIds;
}

/// Of the cages that were captured with faces, and of those that the tracker's calibration is to give.
std::vector<StoredDeltas> trackedShapesOf(DocumentState& document, int layerId) {
    // The other holders are left out because expressions, poses, eyes and clips come back through
    // their own before and after lists in takeMentions().
    std::vector<StoredDeltas> shapes = storedDeltasOfLayer(document, layerId);
    std::erase_if(shapes, [](const StoredDeltas& shape) {
        return shape.holder != StoredDeltas::Holder::face && shape.holder != StoredDeltas::Holder::calibration;
    });
    return shapes;
}

// Drops the entries of these layers from the captured faces and the calibration pairs. The caller
// must have read them with trackedShapesOf() before, since nothing is kept here.
void forgetTrackedShapes(DocumentState& document, const OrderedSet<int>& layerIds) {
    const auto forget = [&](LayerDeltas& shapes) {
        shapes.eraseIf([&](int layerId, const auto&) { return layerIds.contains(layerId); });
    };
    document.part<MocapLibrary>().update([&](TrackerDataSet& data) {
        for (TrackedKeyframe& face : data.keyframes)
            if (face.cagePose) forget(face.cagePose->layerCageDeltas);
    });
    // The pairs are edited in a copy and handed back as a whole.
    std::vector<CalibrationPair> calibration = document.part<CalibrationPairs>().pairs();
    for (CalibrationPair& pair : calibration) forget(pair.layerCageDeltas);
    document.part<CalibrationPairs>().replaceAll(std::move(calibration));
}

// Works on its own copy, so the caller can still compare with the groups it passed. A group that
// ends up with no layers is dropped altogether.
LayerGroups::Groups without(LayerGroups::Groups groups, const OrderedSet<int>& layerIds) {
    for (auto& [groupId, group] : groups)
        group.layerIds.eraseIf([&](int layerId) { return layerIds.contains(layerId); });
    groups.eraseIf([](const QString&, const LayerGroups::Group& group) { return group.layerIds.empty(); });
    return groups;
}

}  // namespace

bool LayerRemoval::remove(int layerId) {
    // Cleared before the search, so that layerIds() is empty when no layer is found.
    layerIds_.clear();
    LayerDocument* tree = document_.layers.document();
    // Parent and index have to be read while the layer is still in the tree. A layer at the root
    // has no parent id.
    const LayerPlace place = tree ? findLayer(*tree, layerId) : LayerPlace{};
    if (!place) return false;
    parentId_ = place.parent ? std::optional(place.parent->id) : std::nullopt;
    index_ = place.index;

    layer_ = document_.layers.takeLayer(layerId);
    layerIds_.insert(layerId);
    // The ids inside a group are gathered from the detached node, since the tree no longer has
    // them.
    if (const auto* group = layerAs<GroupLayer>(layer_.get()))
        forEachLayer(group->children, [this](const LayerNode& child) { layerIds_.insert(child.id); });

    // Mentions go first, while MeshStore still has the cages of the layers; takeRecords() removes
    // those.
    takeMentions();
    records_.clear();
    for (const int id : layerIds_) records_.emplace(id, takeRecords(id));

    LayerSelection& selection = document_.selection;
    // When the first selected layer goes, the whole selection is cleared. Otherwise only the
    // removed ids are switched off below: with 2 and 1 selected in that order, removing 1 leaves
    // 2.
    if (const auto selected = selection.firstId(); selected && layerIds_.contains(*selected))
        selection.select(std::nullopt);
    for (const int id : layerIds_)
        if (selection.contains(id)) selection.select(id, true);
    // Listeners hear of it last, once for each id of the subtree, when the records are already
    // gone.
    for (const int id : layerIds_) document_.part<LayerChanges>().removed.notify(id);
    return true;
}

void LayerRemoval::putBack() {
    // layer_ is null when remove() found nothing, or when the layer has already been put back;
    // then nothing is done.
    if (!layer_ || !document_.layers.document()) return;
    // Read before the node is moved into the tree, which leaves layer_ null.
    const int layerId = layer_->id;
    document_.layers.insertLayer(std::move(layer_), parentId_, index_);
    // Cages and the other records of the layers must be back before the mentions, which include
    // deltas and kept shapes for them.
    for (const auto& [id, records] : records_) putRecords(id, records);
    putMentions();
    document_.selection.select(layerId);
    for (const int id : layerIds_) document_.part<LayerChanges>().changed.notify(id);
}

// Reads all the records first and removes them afterwards. The joint rigs are the exception:
// forgetLayer() takes them out and returns them in one step.
LayerRemoval::LayerRecords LayerRemoval::takeRecords(int layerId) {
    auto& meshes = document_.part<MeshStore>();
    auto& physics = document_.part<PhysicsModelStore>();
    auto& regions = document_.part<KernelRegionSet>();

    LayerRecords records{.pixels = finestOf(pixels_.get(layerId)),
                         .mesh = document_.meshes.of(layerId),
                         .cages{},
                         .departure = document_.part<PoseLayerRegistry>().departureOf(layerId),
                         .physics{},
                         .joints = document_.part<JointRigStore>().forgetLayer(layerId),
                         .regionNodes = regions.nodesOfLayer(layerId)};
    // The cages are held by value, so they outlast their removal from the store below.
    for (const Cage* cage : meshes.cagesOfLayer(layerId)) records.cages.push_back(cage->asKept());
    if (const PhysicsModel* model = physics.modelOfLayer(layerId)) records.physics = *model;

    if (records.pixels) pixels_.remove(layerId);
    if (records.mesh) document_.meshes.remove(layerId);
    if (!records.cages.empty()) meshes.removeCagesOfLayer(layerId);
    if (records.physics) physics.set(layerId, std::nullopt);
    regions.setNodesOfLayer(layerId, {});
    return records;
}

// Pixels, mesh, physics and joints are written only if there were some. Departure and region nodes
// are written in any case, also when empty.
void LayerRemoval::putRecords(int layerId, const LayerRecords& records) {
    if (records.pixels) pixels_.putRecord(layerId, records.pixels);
    if (records.mesh) document_.meshes.put(layerId, records.mesh);
    for (const Cage& cage : records.cages) document_.part<MeshStore>().putCage(cage);
    document_.part<PoseLayerRegistry>().setDeparture(layerId, records.departure);
    if (records.physics) document_.part<PhysicsModelStore>().set(layerId, records.physics);
    if (!records.joints.rigs.empty()) document_.part<JointRigStore>().restore(records.joints);
    document_.part<KernelRegionSet>().setNodesOfLayer(layerId, records.regionNodes);
}

// Must run after takeLayer(), because what is to be pruned is found from the ids still in the
// tree. Each list is read before and after the pruning, and the pair is what putMentions() works
// from.
void LayerRemoval::takeMentions() {
    auto& expressions = document_.part<ExpressionList>();
    auto& poses = document_.part<PoseKeyframeStore>();
    auto& eyes = document_.part<EyeKeyframeStore>();
    auto& clips = document_.part<ClipStore>();
    auto& bindings = document_.part<PoseBindings>();
    auto& groups = document_.part<LayerGroups>();

    const auto expressionsBefore = byId(expressions.expressions());
    const auto posesBefore = poses.lists();
    const auto eyesBefore = eyes.lists();
    const auto clipsBefore = clips.clipsByLayer();
    const auto bindingsBefore = bindings.posesByChild();
    const auto groupsBefore = groups.groups();

    letGo_.clear();
    // The shapes of all bound children are read while their bindings still stand; which of them
    // are needed is known only after the pruning.
    for (const auto& [childId, poseIds] : bindingsBefore)
        if (auto shape = keptShapeOf(document_, childId)) letGo_.set(childId, std::move(*shape));

    const LayerList& remaining = document_.layers.document()->rootLayers;
    OrderedSet<int> remainingIds;
    forEachLayer(remaining, [&](const LayerNode& layer) { remainingIds.insert(layer.id); });
    expressions.pruneLayers(remainingIds);
    prunePoseRecords(document_, remainingIds);
    // Leaves the shapes of children that stay in the document and lost their last binding. If
    // layer 1 follows only the removed layer 3, its shape is kept; if it also follows 5, it is
    // still bound and its entry goes.
    letGo_.eraseIf([&](int childId, const auto&) { return bindings.isBound(childId) || layerIds_.contains(childId); });
    clips.pruneLayers(remainingIds);
    // The groups are written only if one of them really lost a layer.
    if (auto groupsAfter = without(groupsBefore, layerIds_); groupsAfter != groupsBefore)
        groups.restore(std::move(groupsAfter));

    expressions_ = {expressionsBefore, byId(expressions.expressions())};
    poses_ = {posesBefore, poses.lists()};
    eyes_ = {eyesBefore, eyes.lists()};
    clips_ = {clipsBefore, clips.clipsByLayer()};
    bindings_ = {bindingsBefore, bindings.posesByChild()};
    // Kept apart from the bindings, because putMentions() sets those child by child and then needs
    // the old order of children.
    bindingOrder_.clear();
    for (const auto& [childId, poseIds] : bindingsBefore) bindingOrder_.push_back(childId);
    groups_ = {groupsBefore, groups.groups()};

    trackedShapes_.clear();
    // Read before forgetTrackedShapes() erases them.
    for (const int id : layerIds_)
        if (auto shapes = trackedShapesOf(document_, id); !shapes.empty()) trackedShapes_.emplace(id, std::move(shapes));
    if (!trackedShapes_.empty()) forgetTrackedShapes(document_, layerIds_);

    // Covers the unified images that stay. One that is itself removed keeps its member list in its
    // detached node.
    const Members membersBefore = membersOf(remaining);
    Members membersAfter = membersBefore;
    for (auto& [layerId, memberIds] : membersAfter)
        memberIds.eraseIf([this](int id) { return layerIds_.contains(id); });
    setMembers(document_.layers, membersAfter);
    unifiedMembers_ = {membersBefore, membersAfter};
}

// Expects the layer in the tree and its records in their stores. Each kind of list is combined
// with its present state, so an expression added since the removal survives.
void LayerRemoval::putMentions() {
    setMembers(document_.layers, unifiedMembers_.broughtBackTo(membersOf(document_.layers.document()->rootLayers)));

    if (!expressions_.empty()) {
        auto& expressions = document_.part<ExpressionList>();
        std::vector<ExpressionKeyframe> list;
        // The keys made by byId() serve only the matching and are dropped here.
        for (auto& [id, expression] : expressions_.broughtBackTo(byId(expressions.expressions())))
            list.push_back(expression);
        expressions.replaceAll(std::move(list));
    }
    if (!poses_.empty()) {
        auto& poses = document_.part<PoseKeyframeStore>();
        // Lists that already equal the wanted ones are not written again.
        for (const auto& [layerId, keyframes] : poses_.broughtBackTo(poses.lists()))
            if (const auto* now = poses.lists().get(layerId); !now || *now != keyframes)
                poses.setKeyframes(layerId, keyframes);
    }
    if (!eyes_.empty()) {
        auto& eyes = document_.part<EyeKeyframeStore>();
        eyes.restore(eyes_.broughtBackTo(eyes.lists()));
    }
    if (!clips_.empty()) {
        auto& clips = document_.part<ClipStore>();
        clips.restore(clips_.broughtBackTo(clips.clipsByLayer()));
    }
    if (!groups_.empty()) {
        auto& groups = document_.part<LayerGroups>();
        groups.restore(groups_.broughtBackTo(groups.groups()));
    }

    for (const auto& [layerId, shapes] : trackedShapes_) putStoredDeltas(document_, layerId, shapes);

    if (!bindings_.empty()) {
        auto& bindings = document_.part<PoseBindings>();
        for (const auto& [childId, poseIds] : bindings_.broughtBackTo(bindings.posesByChild()))
            bindings.setLinkedIds(childId, poseIds);
        bindings.putInOrder(bindingOrder_);
    }
    // Shapes are set once the bindings stand, in the same order as in PoseBindingCommand::undo().
    for (const auto& [childId, shape] : letGo_) setKeptShape(document_, childId, shape);
}

}  // namespace quillo
