/*
 * Gathers a layer with its children, or a layer with those that depend on it, into a clipboard
 * that also holds pixels, meshes, cages and rig data. Layers have to be added before the rig,
 * since the ids collected on the way decide which bindings, clips, keyframes and expressions go
 * along. What has to stay behind leaves its display name in the list of skipped things. Cutting
 * copies the selected tree the same way and then hands its deletion to the command stack.
 */
#include <algorithm>

#include "app/animation/model/clips/clip_store.h"
#include "app/animation/model/joint_rig_store.h"
#include "app/animation/model/physics_model_store.h"
#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/document/project/layer_clipboard.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/commands/layer_removal.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/groups/layer_groups.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/own_shape.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_keyframe_store.h"

namespace quillo {

namespace {

LayerSnapshot snapshotLayer(DocumentState& document, const LayerPixelStore& pixels, const LayerNode& layer) {
    LayerSnapshot snapshot{.node = layer.toJson(),
                           .look = lookOfLayer(document, layer.id),
                           .offset = document.layers.looks().offsetOf(layer.id).value(),
                           .pixels = finestOf(pixels.get(layer.id))};
    // Children get entries of their own in addTree(); left in the node as well, they would be in
    // the clipboard twice.
    snapshot.node.erase("children");
    if (const auto mesh = document.meshes.of(layer.id)) {
        snapshot.mesh = LayerSnapshot::Mesh{.width = mesh->width(),
                                            .height = mesh->height(),
                                            .vertices = mesh->vertices(),
                                            .uvs = mesh->uvs(),
                                            .indices = mesh->indices(),
                                            .restVertices = mesh->restVertices()};
    }
    if (const Cage* cage = document.part<MeshStore>().firstCageOfLayer(layer.id)) {
        const KeptShape shape = *keptShapeOf(document, layer.id);
        const bool isBound = document.part<PoseBindings>().isBound(layer.id);  // what it rides on may stay behind
        snapshot.cage = *cage;
        // A bound layer takes its whole shape into the cage, so that it looks the same without the
        // pose layer it follows. An unbound one takes only its own part, and addPoses() carries
        // its residual separately.
        snapshot.cage->setControlDeltas(isBound ? wholeShapeOf(shape) : shape.own);
    }
    return snapshot;
}

class Copier {
public:
    Copier(DocumentState& document, const LayerPixelStore& pixels) : document_(document), pixels_(pixels) {}

    /// A layer, then what it holds.
    void addTree(const LayerNode& layer, std::optional<int> parentId, std::size_t index) {
        // Parents go in before their children, each with its position among its siblings. A group
        // 1 holding 2 and 3 gives the entries 1 (no parent, 0), 2 (parent 1, 0) and 3 (parent 1,
        // 1).
        add(layer, parentId, index);
        const auto* group = layerAs<GroupLayer>(&layer);
        for (std::size_t i = 0; group && i < group->children.size(); ++i) addTree(*group->children[i], layer.id, i);
    }
    void add(const LayerNode& layer, std::optional<int> parentId, std::size_t index) {
        clipboard.layers.push_back({layer.id, parentId, index, snapshotLayer(document_, pixels_, layer)});
        ids_.insert(layer.id);
    }

    /// Once all layers are there.
    void addRig() {
        addSkipped();
        addPoses();
        addExpressions();
        for (const int id : ids_)
            for (const AnimationClip& clip : document_.part<ClipStore>().clipsOfLayer(id))
                clipboard.rig.clips.push_back(clip);
    }

    LayerClipboard clipboard;

private:
    void addSkipped() {
        addSkippedTies();
        // Joint rigs are searched by the layer id inside each rig, not by the key they are stored
        // under.
        const auto isCopied = [this](const auto& rig) { return ids_.contains(rig.second.layerId); };
        // Physics models, joint rigs and eye keyframes are not copied. One copied layer that has
        // such a thing is enough to name it, and each kind is named once however many layers have
        // it.
        if (std::ranges::any_of(ids_, [&](int id) { return document_.part<PhysicsModelStore>().modelOfLayer(id); }))
            clipboard.skipped.push_back(motionMessages().physics());
        if (std::ranges::any_of(document_.part<JointRigStore>().rigs(), isCopied))
            clipboard.skipped.push_back(canvasMessages().rotation());
        if (std::ranges::any_of(ids_, [&](int id) { return document_.part<EyeKeyframeStore>().lists().contains(id); }))
            clipboard.skipped.push_back(poseMessages().eyeKeyframe());
    }

    /// What ties copied layers to others in the drawing itself.
    void addSkippedTies() {
        bool isClipped = false, isMember = false;
        // Goes through the whole drawing and not just the copied layers, since a tie can start at
        // either end: a layer that stays behind may be clipped to a copied one.
        forEachLayer(document_.layers.document()->rootLayers, [&](const LayerNode& layer) {
            const bool isCopied = ids_.contains(layer.id);
            // True when exactly one end of the tie is copied. With layer 3 copied and clipped to
            // 5, which isn't, the two sides differ and the clip is reported; if both are copied or
            // both stay, nothing is lost.
            const auto isApart = [&](int other) { return ids_.contains(other) != isCopied; };
            isClipped |= std::ranges::any_of(document_.layers.looks().clipTargetsOf(layer.id).value(), isApart);
            const auto* unified = layerAs<UnifiedImageLayer>(&layer);
            // Counts only unified images that stay behind while one of their members is copied.
            // With isCopied false, isApart() is true just for copied members.
            isMember |= unified && !isCopied && std::ranges::any_of(unified->memberLayerIds, isApart);
        });
        const auto& groups = document_.part<LayerGroups>();
        // Editor groups don't go along at all, so one grouped layer is enough, even when its whole
        // group is copied.
        const bool isGrouped = std::ranges::any_of(ids_, [&](int id) { return groups.groupOfLayer(id).has_value(); });
        if (isClipped) clipboard.skipped.push_back(documentMessages().clip());
        if (isMember) clipboard.skipped.push_back(documentMessages().unifiedLayer());
        if (isGrouped) clipboard.skipped.push_back(documentMessages().editorGroups());
    }

    void addPoses() {
        bool isTiedToOthers = false;
        for (const auto& [child, poses] : document_.part<PoseBindings>().posesByChild()) {
            for (const int pose : poses) {
                // A binding needs both ends. If child 4 is bound to poses 8 and 9 and only 4 and 8
                // are copied, (4, 8) goes along and the tie to 9 sets the flag. Bindings between
                // two uncopied layers are ignored.
                if (ids_.contains(child) && ids_.contains(pose)) clipboard.rig.bindings.emplace_back(child, pose);
                else isTiedToOthers |= ids_.contains(child) || ids_.contains(pose);
            }
        }
        if (isTiedToOthers) clipboard.skipped.push_back(poseMessages().bindings());
        for (const int id : ids_) {
            // Only for unbound layers: snapshotLayer() has already put the whole shape of a bound
            // layer into its cage, if it has one.
            if (const auto* unkeyed = document_.part<PoseLayerRegistry>().residualOf(id);
                unkeyed && !document_.part<PoseBindings>().isBound(id))
                clipboard.rig.unkeyedShapes.set(id, *unkeyed);
            const auto& keyframes = document_.part<PoseKeyframeStore>().keyframesOf(id);
            if (!keyframes.empty()) clipboard.rig.poseKeyframes.set(id, keyframes);
        }
    }

    void addExpressions() {
        for (const ExpressionKeyframe& expression : document_.part<ExpressionList>().expressions()) {
            const OrderedSet<int> named = referencedLayerIds(expression);
            const auto copied =
                std::size_t(std::count_if(named.begin(), named.end(), [&](int id) { return ids_.contains(id); }));
            // An expression that names no copied layer has nothing to do with this copy, so it
            // isn't listed as skipped either.
            if (copied == 0) continue;
            // All or nothing: an expression that names layers 2, 3 and 4 is skipped when only 2
            // and 3 are copied, as part of it would refer to a layer that isn't in the clipboard.
            if (copied == named.size()) {
                clipboard.rig.expressions.push_back(expression);
            } else {
                clipboard.skipped.push_back(poseMessages().expression() + u' ' + expression.name);
            }
        }
    }

    static OrderedSet<int> referencedLayerIds(const ExpressionKeyframe& expression) {
        OrderedSet<int> ids;
        const auto insertKeys = [&](const auto& map) {
            for (const auto& [id, value] : map) ids.insert(id);
        };
        insertKeys(expression.deltas);
        insertKeys(expression.appearance.opacity);
        insertKeys(expression.appearance.visibility);
        insertKeys(expression.appearance.blendMode);
        insertKeys(expression.clipTargets);
        // The targets count as well as the clipped layers, since an expression that clips to an
        // uncopied layer cannot go along whole.
        for (const auto& [id, targets] : expression.clipTargets)
            for (const int target : targets) ids.insert(target);
        return ids;
    }

    DocumentState& document_;
    const LayerPixelStore& pixels_;
    OrderedSet<int> ids_;
};

/// The layer, the members of unified images and the layers bound to pose layers, and so on.
OrderedSet<int> dependentLayers(DocumentState& document, int layer) {
    OrderedSet<int> ids{layer};
    std::vector<int> open{layer};
    // A layer is opened only when it is new to `ids`, so layers that refer to each other don't
    // loop forever. From pose layer 5 with owners 6 and 7, where 7 is a unified image with member
    // 8, the result is 5, 6, 7 and 8.
    while (!open.empty()) {
        const LayerNode* node = document.layers.layerNodeById(open.back());
        open.pop_back();
        std::vector<int> next;
        if (const auto* unified = layerAs<UnifiedImageLayer>(node))
            next.assign(unified->memberLayerIds.begin(), unified->memberLayerIds.end());
        if (layerAs<PoseLayerNode>(node)) next = document.part<PoseBindings>().ownersOf(node->id);
        for (const int id : next)
            if (ids.insert(id)) open.push_back(id);
    }
    return ids;
}

LayerClipboard copyTree(DocumentState& document, const LayerPixelStore& pixels, const LayerNode& layer) {
    Copier copier(document, pixels);
    copier.addTree(layer, std::nullopt, 0);
    copier.addRig();
    return std::move(copier.clipboard);
}

}  // namespace

LayerClipboard copyLayer(DocumentState& document, const LayerPixelStore& pixels, int layer) {
    const LayerNode* node = document.layers.layerNodeById(layer);
    if (!node) return {};
    const OrderedSet<int> dependents = dependentLayers(document, layer);
    // The set holds the layer itself, so a size of 1 means that nothing depends on it and its
    // plain tree is copied.
    if (dependents.size() < 2) return copyTree(document, pixels, *node);

    Copier copier(document, pixels);
    // Dependents may come from different places in the drawing, so they go in flat, without
    // parents or positions.
    copier.clipboard.isOneTree = false;
    // Walking the drawing rather than the set puts the layers in the order of the drawing, not in
    // the order in which they were found.
    forEachLayer(document.layers.document()->rootLayers, [&](const LayerNode& other) {
        if (!dependents.contains(other.id)) return;
        // add() takes a single layer without its children, so a group would arrive empty; its name
        // is listed as skipped instead.
        if (other.kind() == LayerKind::group) {
            copier.clipboard.skipped.push_back(other.name);
        } else {
            copier.add(other, std::nullopt, 0);
        }
    });
    // Has to follow the walk, because every test in it asks which ids have been added.
    copier.addRig();
    return std::move(copier.clipboard);
}

bool cutSelectedLayer(DocumentState& document, LayerPixelStore& pixels, CommandStack& commands,
                      LayerClipboard& clipboard) {
    const auto selected = document.selection.primaryId();
    const LayerNode* layer = selected ? document.layers.layerNodeById(*selected) : nullptr;
    if (!layer) return false;
    // Copied before the command is pushed, as the copy reads the layer that is to be deleted.
    // Without a selected layer the function has already returned, and the clipboard keeps what it
    // had.
    clipboard = copyTree(document, pixels, *layer);
    commands.push(std::make_unique<DeleteLayerCommand>(document, pixels, *selected));
    return true;
}

}  // namespace quillo
