/*
 * Gathers the examples that a kernel learns from and prepares the data for finding which cage
 * points move together. The collector goes through the document's pairs, or its faces when there
 * are no pairs, and adds a keyframe for each that fits; a single refused face makes the whole
 * collection fail. All targets cover the same layers at the cages' present sizes, and the layout
 * lists those with points by ascending id. Region building relies on that: points, movements and
 * edges are numbered in layout order.
 */
#include "app/rig/training/training_set.h"

#include <algorithm>
#include <map>

#include "app/document/model/document_state.h"
#include "app/engine/session/model_catalogue.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/kernel/kernel_regions.h"
#include "app/rig/model/kernel/pair_list.h"
#include "app/rig/model/mesh_store.h"
#include "app/tracker/drive/frame_drive.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

namespace {

/// Faces from other trackers than the one that is trained for.
struct Refusals {
    int count = 0;
    QString first{};

    void add(const TrackedKeyframe& face, const QString& reason) {
        // All refusals are counted, but only the first reason is kept for the text.
        if (++count > 1) return;
        const QString& name = face.tracking.name;
        first = QStringLiteral("%1: %2").arg(name.isEmpty() ? face.id : name, reason);
    }
    QString text(const KernelSchema& schema) const {
        // Both parts go in by one call of arg, so a %1 in a face's name isn't taken for a
        // placeholder.
        const QString rest = QStringLiteral(" refused for %1 — %2. Re-record or remove ").arg(schema.idText(), first);
        return count == 1 ? QStringLiteral("1 keyframe%1it.").arg(rest)
                          : QStringLiteral("%1 keyframes%2them.").arg(count).arg(rest);
    }
};

std::vector<QPointF> shapeIn(const LayerDeltas& shapes, const Cage& cage) {
    const std::vector<QPointF>* const deltas = shapes.get(cage.layerId());
    const std::size_t points = std::size_t(cage.pointCount());
    // Deltas for another number of points can't be matched to the cage, so they count as no
    // movement: 4 deltas for a cage of 5 points give 5 zeros.
    return deltas && deltas->size() == points ? *deltas : std::vector<QPointF>(points);
}

/// For all layers that expressions are made of.
LayerDeltas targetOf(const LayerDeltas& shapes, DocumentState& document) {
    // Layers that the shape doesn't know get zeros rather than being left out, so all targets of a
    // set have the same layers.
    LayerDeltas target;
    for (const Cage* cage : document.part<MeshStore>().cagesByLayer())
        if (!layerAs<PoseLayerNode>(document.layers.layerNodeById(cage->layerId())))
            target.set(cage->layerId(), shapeIn(shapes, *cage));
    return target;
}

/// By ascending id.
std::vector<KernelChunk::LayoutEntry> layoutOf(const LayerDeltas& target) {
    std::vector<KernelChunk::LayoutEntry> layout;
    // The copy into a map sorts by layer id. Each point takes two floats, so 5 points give a float
    // count of 10.
    for (const auto& [layer, deltas] : std::map<int, std::vector<QPointF>>(target.begin(), target.end()))
        if (!deltas.empty()) layout.push_back({layer, 2 * int(deltas.size())});
    return layout;
}

class Collector {
public:
    Collector(DocumentState& document, const KernelSchema& schema, std::optional<std::size_t> most,
              std::span<const QString> among)
        : document_(document), most_(most), among_(among), set_{.schema = schema} {}

    TrainedKernel collect() {
        const auto& pairs = document_.part<PairList>().pairs();
        const auto& faces = document_.part<MocapLibrary>().data().keyframes;
        if (pairs.empty()) {
            for (const TrackedKeyframe& face : faces)
                if (face.cagePose) add(face, targetOf(face.cagePose->layerCageDeltas, document_), {});
        }
        for (const MatchedPair& pair : pairs) {
            const auto face = std::ranges::find(faces, pair.mocapId, &TrackedKeyframe::id);
            const ExpressionKeyframe* const expression = document_.part<ExpressionList>().findById(pair.exprId);
            if (face == faces.end() || !expression) continue;
            add(*face, targetOf(expression->deltas, document_), expression->id);
        }
        // Refusals come first: when all faces were refused the set is empty too, and the later
        // messages would hide the reason.
        if (refusals_.count > 0) throw TrainingError(refusals_.text(set_.schema));
        if (set_.keyframes.empty()) throw TrainingError(poseMessages().noTrainingPairsMatchSavedExpressionKeyframes());
        if (set_.layout.empty()) throw TrainingError(poseMessages().keyframesCarryNoNonPoseCageDeltas());
        return std::move(set_);
    }

private:
    void add(const TrackedKeyframe& face, LayerDeltas target, const QString& expressionId) {
        // The limit counts keyframes that were added, not faces that were looked at. Once it is
        // reached, later faces aren't checked any more and can't cause a refusal.
        if (target.empty() || (most_ && set_.keyframes.size() >= *most_)) return;
        if (!among_.empty() && std::ranges::find(among_, face.id) == among_.end()) return;
        KernelSample sample = kernelSampleFromFrame(face.tracking.frame, set_.schema);
        if (const auto mismatch = kernelMismatchText(set_.schema, sample.schema)) return refusals_.add(face, *mismatch);
        // The first target can speak for all, since targetOf gives each the same layers and sizes.
        if (set_.keyframes.empty()) set_.layout = layoutOf(target);
        const QString& name = face.tracking.name;
        // An unnamed face is called by its place in the set: after two keyframes it gets the
        // number 3.
        set_.keyframes.push_back(
            {.name = name.isEmpty() ? poseMessages().kfNumber(qint64(set_.keyframes.size()) + 1) : name,
             .faceId = face.id,
             .expressionId = expressionId,
             .cloud = std::move(sample.cloudPoints),
             .features = std::move(sample.features),
             .target = std::move(target)});
    }

    DocumentState& document_;
    const std::optional<std::size_t> most_;
    const std::span<const QString> among_;
    TrainedKernel set_;
    Refusals refusals_;
};

}  // namespace

TrainedKernel collectTrainingSet(DocumentState& document, const KernelSchema& schema, std::optional<std::size_t> most,
                                 std::span<const QString> among) {
    return Collector(document, schema, most, among).collect();
}

// Looks the shape up anew, so later edits of the expression count. Without the expression it falls
// back on the rig captured with the face, and without that on zeros for the whole cage.
std::vector<QPointF> shapeFor(const TrainedKernel::Keyframe& keyframe, const Cage& cage, DocumentState& document) {
    if (const auto* expression = document.part<ExpressionList>().findById(keyframe.expressionId))
        return shapeIn(expression->deltas, cage);
    const auto& faces = document.part<MocapLibrary>().data().keyframes;
    const auto face = std::ranges::find(faces, keyframe.faceId, &TrackedKeyframe::id);
    return shapeIn(face != faces.end() && face->cagePose ? face->cagePose->layerCageDeltas : LayerDeltas(), cage);
}

std::vector<CageNodeRef> nodesOf(const TrainedKernel& kernel) {
    std::vector<CageNodeRef> nodes;
    for (const KernelChunk::LayoutEntry& entry : kernel.layout)
        for (int point = 0; point < entry.floatCount / 2; ++point) nodes.push_back({entry.layer, point});
    return nodes;
}

void rebuildKernelRegions(DocumentState& document, const TrainedKernel& set) {
    std::vector<std::array<int, 2>> edges;
    // Number of the layer's first point among all points: after a layer of 4 points, the edge from
    // 1 to 2 of the next one becomes 5 to 6. It moves on for a layer without a cage too, as
    // nodesOf counts those points.
    int first = 0;
    for (const KernelChunk::LayoutEntry& entry : set.layout) {
        if (const Cage* cage = document.part<MeshStore>().firstCageOfLayer(entry.layer))
            for (const auto& [from, to] : cage->validEdges()) edges.push_back({first + from, first + to});
        first += entry.floatCount / 2;
    }
    std::vector<std::vector<QPointF>> displacements;
    for (const TrainedKernel::Keyframe& keyframe : set.keyframes) {
        std::vector<QPointF>& all = displacements.emplace_back();
        for (const KernelChunk::LayoutEntry& entry : set.layout) {
            // Each keyframe needs a target for each layer of the layout; collectTrainingSet sees
            // to that.
            const std::vector<QPointF>& deltas = *keyframe.target.get(entry.layer);
            all.insert(all.end(), deltas.begin(), deltas.end());
        }
    }
    document.part<KernelRegionSet>().rebuildFromClusters(nodesOf(set), displacements, edges);
}

}  // namespace quillo
