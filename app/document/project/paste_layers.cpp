/*
 * Inserts the layers of a clipboard into the open document under new ids and returns those ids.
 * The work goes in passes that share one table from copied ids to new ones. The first pass inserts
 * the layers and fills the table, the next turns references between layers into references between
 * the copies, then the document's own expressions learn the copied cages, and the rig comes last.
 * A clip target or member that was not copied along has no entry in the table and is dropped. The
 * paste sends its change notices only when these passes are done.
 */
#include "app/animation/model/clips/clip_store.h"
#include "app/document/commands/layer_changes.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_outline.h"
#include "app/document/project/document_file_state.h"
#include "app/document/project/layer_clipboard.h"
#include "app/document/project/remap_records.h"
#include "app/l10n/common_messages.h"
#include "app/rig/commands/capture_look.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/own_shape.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/model/poses/pose_loading.h"

namespace quillo {

namespace {

// Only a pasted tree is shifted by this; layers pasted side by side keep their offsets.
constexpr QPointF kPasteOffset(20, 20);

// The defaults are those of a side by side copy: no shift, top level, its own name.
struct CopyPlace {
    QPointF offset{};
    std::optional<int> parentId{};
    // Counts only together with a parent; at the top level rootIndex() chooses the place.
    std::size_t index = 0;
    QString name{};  // empty: its own
};

// Serves one paste. One of the insert methods for layers has to run first, since the later passes
// dereference the entries of ids_ without a check.
class Paster {
public:
    Paster(DocumentState& document, LayerPixelStore& pixels) : document_(document), pixels_(pixels) {}

    // A parent has to stand before its children in the list, because its new id is looked up while
    // the list is walked. The first layer's former parent is not in the table, so the copy of the
    // tree goes in at the top level.
    void insertTree(const std::vector<CopiedLayer>& layers) {
        for (const CopiedLayer& layer : layers) {
            const bool isTop = &layer == &layers.front();
            const int* parentId = layer.parentId ? ids_.layers.get(*layer.parentId) : nullptr;
            CopyPlace place{.offset = kPasteOffset, .index = layer.index};
            if (parentId) place.parentId = *parentId;
            if (isTop) place.name = commonMessages().nameCopy(layer.snapshot.node["name"].get<QString>());
            insertLayerCopy(layer, place);
        }
        // Each insertLayerCopy() selects what it inserted, which would leave the last child
        // selected instead of the top layer.
        document_.selection.select(*ids_.layers.get(layers.front().id));
    }

    /// Each goes in above the one before it, so the last comes first.
    void insertSideBySide(const std::vector<CopiedLayer>& layers) {
        // Relies on the selection that each insertion leaves: rootIndex() finds the copy just made
        // and puts the next one in its place. With a selected layer at index 3 and A, B in the
        // clipboard, B goes to 3, then A goes to 3 and moves B to 4.
        for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer) insertLayerCopy(*layer, {});
    }

    /// Once all layers are there.
    void pointAtCopies(const std::vector<CopiedLayer>& layers) {
        // A pass of its own, because a layer can refer to one that stands later in the list and
        // has no new id until then.
        for (const CopiedLayer& layer : layers) {
            const int id = *ids_.layers.get(layer.id);
            std::vector<int> targets;
            for (const int target : layer.snapshot.look.clipTargets.value_or(std::vector<int>()))
                if (const int* copy = ids_.layers.get(target)) targets.push_back(*copy);
            // Set even when no target is left, so that no id of an original stays in the copy.
            // With targets 4 and 9, of which only 4 was copied, as 21, the copy gets just 21.
            document_.layers.looks().clipTargetsOf(id).set(std::move(targets));

            auto* unified = layerAs<UnifiedImageLayer>(document_.layers.layerNodeById(id));
            if (!unified) continue;
            // The node was built from the original's JSON and still holds the original member ids.
            // They are taken out first, so that old and new ids never mix in one set.
            const OrderedSet<int> members = std::exchange(unified->memberLayerIds, {});
            for (const int member : members)
                if (const int* copy = ids_.layers.get(member)) unified->memberLayerIds.insert(*copy);
        }
    }

    /// The document's own expressions take them as if their cages had been drawn here.
    void teachExpressions(const std::vector<CopiedLayer>& layers) {
        for (const CopiedLayer& layer : layers) {
            const int id = *ids_.layers.get(layer.id);
            const bool isPose = layerAs<PoseLayerNode>(document_.layers.layerNodeById(id));
            if (layer.snapshot.cage && !isPose) teachLook(document_, id);
        }
    }

    void insertRig(const CopiedRig& rig) {
        for (const auto& [child, pose] : remapPoseBindings(rig.bindings, ids_)) bindChild(document_, child, pose);
        for (const auto& [layer, unkeyed] : rig.unkeyedShapes)
            if (const int* copy = ids_.layers.get(layer)) shapeByHand(document_, *copy, unkeyed);
        // Keyframes of a layer that has no copy are dropped.
        for (const auto& [layer, keyframes] : rig.poseKeyframes) {
            std::vector<PoseKeyframe> copies;
            for (const PoseKeyframe& keyframe : keyframes) copies.push_back(remapPoseKeyframe(keyframe, ids_));
            if (const int* copy = ids_.layers.get(layer))
                document_.part<PoseKeyframeStore>().setKeyframes(*copy, std::move(copies));
        }
        // All new expression ids are in the table before the first record is remapped, so the
        // remapping of expressions and clips can look up each of them, whatever their order.
        for (const ExpressionKeyframe& expression : rig.expressions)
            ids_.expressions.set(expression.id, makeTimestampedId("expr"));
        for (const ExpressionKeyframe& expression : rig.expressions)
            document_.part<ExpressionList>().add(remapExpression(expression, ids_));
        for (const AnimationClip& clip : rig.clips) document_.part<ClipStore>().add(remapClip(clip, ids_));
    }

    /// A group before what it holds.
    std::vector<int> copies() const {
        std::vector<int> copies;
        for (const auto& [original, copy] : ids_.layers) copies.push_back(copy);
        return copies;
    }

private:
    // The new id enters the table at once, for children later in the list. The node goes in before
    // its pixels, mesh, cage and look, which are all filed under that id.
    void insertLayerCopy(const CopiedLayer& layer, const CopyPlace& place) {
        const LayerSnapshot& snapshot = layer.snapshot;
        const int id = document_.layers.newLayerId();
        ids_.layers.set(layer.id, id);
        // Changes go to a copy, so the clipboard keeps its snapshot and can be pasted again.
        Json json = snapshot.node;
        json["id"] = id;
        // A snapshot without a recorded visibility gives a visible layer.
        json["isVisible"] = snapshot.look.visible.value_or(true);
        if (!place.name.isEmpty()) json["name"] = place.name;
        document_.layers.insertLayer(layerNodeFromJson(json), place.parentId,
                                     place.parentId ? place.index : rootIndex());

        if (snapshot.pixels) pixels_.putRecord(id, snapshot.pixels);
        if (snapshot.mesh) insertMesh(id, *snapshot.mesh);
        if (snapshot.cage) insertCage(id, *snapshot.cage);
        setLayerLook(document_, id, snapshot.look);
        // A layer of a tree that was copied at (100, 50) lands at (120, 70).
        document_.layers.looks().offsetOf(id).set(snapshot.offset + place.offset);
        applyVertexList(document_, id);
        document_.selection.select(id);
    }

    void insertMesh(int id, const LayerSnapshot::Mesh& copied) {
        LiveMeshRecord& mesh = document_.meshes.create(id, copied.width, copied.height);
        mesh.setVertices(copied.vertices, copied.uvs, copied.indices);
        mesh.setRestVertices(copied.restVertices);
    }

    void insertCage(int id, const Cage& copied) {
        // The cage is rebuilt because its name and owner follow the layer: for layer 21 it is
        // "cage_21". The handle ids are not among the constructor's arguments and have to be set
        // before the cage moves into the store.
        Cage cage(QStringLiteral("cage_%1").arg(id), id, copied.controlPoints(), copied.edges(), copied.breakpoints(),
                  copied.cdtTriangles(), copied.controlDeltas());
        cage.setHandleIds(copied.handleIds());
        document_.part<MeshStore>().putCage(std::move(cage));
    }

    /// Where the primary selected layer stands at the top level; else the top.
    std::size_t rootIndex() {
        // A selected layer inside a group counts like no selection, and the copy goes to index 0.
        const auto selected = document_.selection.primaryId();
        const LayerPlace place = selected ? findLayer(*document_.layers.document(), *selected) : LayerPlace{};
        return place && !place.parent ? place.index : 0;
    }

    DocumentState& document_;
    LayerPixelStore& pixels_;
    CopiedIds ids_;
};

}  // namespace

// Without an open document or with an empty clipboard this gives an empty list and does not mark
// the document as modified. The check also lets insertTree() take the first layer unasked.
std::vector<int> pasteLayerClipboard(DocumentState& document, LayerPixelStore& pixels,
                                     const LayerClipboard& clipboard) {
    if (!document.layers.document() || clipboard.isEmpty()) return {};
    Paster paster(document, pixels);
    if (clipboard.isOneTree) {
        paster.insertTree(clipboard.layers);
    } else {
        paster.insertSideBySide(clipboard.layers);
    }
    paster.pointAtCopies(clipboard.layers);
    // Has to come before insertRig(): until then the expression list holds only the document's own
    // expressions, not the pasted ones, which bring their own records.
    paster.teachExpressions(clipboard.layers);
    paster.insertRig(clipboard.rig);
    const std::vector<int> copies = paster.copies();
    for (const int copy : copies) document.part<LayerChanges>().changed.notify(copy);
    document.part<DocumentFileState>().markModified();
    return copies;
}

}  // namespace quillo
