// The stage that carries layers along with those that they ride on.
#include <algorithm>
#include <chrono>
#include <cmath>
#include <limits>

#include "native/core/engine/live_engine.h"
#include "native/core/pool/worker_pool.h"
#include "native/core/pose/pose_interpolation.h"
#include "native/core/runtime/frame_plan.h"
#include "native/core/runtime/list_data.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {
namespace {

constexpr std::int32_t kComposed = 1;

bool childMeshIsStale(const LayerState& layer) {
    return layer.basis && (layer.childMeshDeltasVersion != layer.childDeltasVersion ||
                           layer.childMeshBasisGeneration != layer.basis->generation());
}

// Where the layer's vertices would be if nothing carried it.
void updateChildMesh(LayerState& layer) {
    layer.childMesh.resize(layer.record->rest.size());
    if (!layer.basis->evaluateTo(layer.childDeltas.data(), layer.nodeCount(), layer.childMesh.data()))
        layer.childMesh = layer.record->rest;
    layer.childMeshDeltasVersion = layer.childDeltasVersion;
    layer.childMeshBasisGeneration = layer.basis->generation();
    ++layer.childMeshVersion;
}

void placeChild(LayerState& layer, TransportPairs& pairs) {
    if (childMeshIsStale(layer)) updateChildMesh(layer);
    const PointList& vertices = layer.basis ? layer.childMesh : layer.record->rest;
    pairs.setChildExpression(layer.record->id, dataOf(vertices), layer.vertexCount(), layer.childMeshVersion);
}

// What else a child's composition depends on: the directions of its parents' poses, and its own settings.
std::int32_t tokenOf(const ChildPlan& child) {
    std::uint32_t hash = 0;
    for (const PosedLayer* const parent : child.posedParents) hash = hash * 31 + parent->directions;
    return static_cast<std::int32_t>((hash * 31 + child.layer->childCompositionVersion) & 0x7fffffff);
}

bool ridesOnCompanions(const ChildBatch& batch) {
    return std::any_of(batch.parents.begin(), batch.parents.end(), [](const LayerState* parent) { return parent->way.has_value(); });
}

}  // namespace

void RuntimeModel::placeParent(const LayerState& parent) {
    const LayerRecord& record = *parent.record;
    engine_->transportPairs.setParentFrame(record.id, dataOf(record.rest), dataOf(record.indices),
                                           static_cast<std::int32_t>(record.indices.size()), record.vertexCount(),
                                           dataOf(parent.rigVertices), parent.rigVerticesVersion);
}

void RuntimeModel::composeChildren() {
    for (ChildBatch& batch : plan_->batches) composeBatch(batch);
    if (!bringCompanionsAlong()) return;
    // One that came along with a layer of a later batch takes those with it that ride on it.
    for (ChildBatch& batch : plan_->batches)
        if (ridesOnCompanions(batch)) composeBatch(batch);
}

// One thread does all for a child: each step reads its basis, which the caches hold only for a while.
void RuntimeModel::composeBatch(ChildBatch& batch) {
    const auto start = std::chrono::steady_clock::now();
    TransportPairs& pairs = engine_->transportPairs;
    if (ridesOnCompanions(batch)) bringCompanionsAlong();
    for (LayerState* const parent : batch.parents)
        if (!pairs.isParentFrame(parent->record->id, parent->rigVerticesVersion)) placeParent(*parent);
    for (const ChildPlan& child : batch.children)
        if (pairs.childExpressionVersion(child.layer->record->id) == 0) placeChild(*child.layer, pairs);
    for (std::size_t i = 0; i < batch.children.size(); ++i) batch.tokens[i] = tokenOf(batch.children[i]);
    const TransportSteps steps{
        .isStale = [&batch](std::int32_t i) { return childMeshIsStale(*batch.children[i].layer); },
        .before = [&batch, &pairs](std::int32_t i) { placeChild(*batch.children[i].layer, pairs); },
        .riddenCage = [&batch](std::int32_t i) -> float* {
            auto& way = batch.children[i].layer->way;
            return way ? way->ridden.data() : nullptr;
        },
        .after = [this, &batch](std::int32_t i, const float* carried) { takeComposition(batch, i, carried); }};
    engine_->composeTransport(batch.stage(), workerPool(), steps);

    const std::chrono::duration<float, std::milli> elapsed = std::chrono::steady_clock::now() - start;
    const auto composed = std::count(batch.status.begin(), batch.status.end(), kComposed);
    movedLayers_.clear();
    for (std::size_t i = 0; i < batch.children.size(); ++i) {
        LayerState& layer = *batch.children[i].layer;
        if (batch.status[i] == kComposed) {
            layer.costComposeMs += elapsed.count() / static_cast<float>(composed);
            layer.costPhases |= 1u << kCostChildComposition;
        }
        if (layer.basis && !layer.ownDeltas.empty() && layer.cageMoved()) movedLayers_.push_back(&layer);
    }
    evaluateLayers(movedLayers_, kCostChildComposition);
}

// May run for several children at once. A child alone is left to the pool, which shares out a large one.
void RuntimeModel::takeComposition(const ChildBatch& batch, std::int32_t i, const float* carried) {
    const ChildPlan& child = batch.children[i];
    LayerState& layer = *child.layer;
    const std::span cage =
        std::span(batch.cages).subspan(batch.cageOffsets[i], layer.basis ? layer.ownDeltas.size() : 0);
    if (cage.empty()) {
        std::copy_n(&batch.vertices[batch.vertexOffsets[i]], layer.rigVertices.size(), layer.rigVertices.begin());
        layer.takeEvaluation();
        takePoseLooks(child);
    } else {
        layer.carryLooseVertices({carried, layer.rigVertices.size()});
        if (layer.cageOverride.empty()) {
            takeComposedCage(child, cage);
            takePoseLooks(child);
        }
    }
    if (layer.way) takeWay(layer);
    if (!cage.empty() && batch.children.size() > 1 && layer.cageMoved()) evaluateLayer(layer, true);
}

// From what the parents make of the cage to what the artist wants: with the corrections of their head poses, those
// that are authored live, and as near to the layer's own shape as it is set to stay.
void RuntimeModel::takeComposedCage(const ChildPlan& child, std::span<const float> cage) {
    LayerState& layer = *child.layer;
    layer.childCompositionBase.assign(cage.begin(), cage.end());
    PointList& withPoses = layer.childCompositionResidual;
    withPoses.assign(cage.begin(), cage.end());
    thread_local PointList deltas;
    deltas.resize(cage.size());
    for (const PoseOverride& list : child.overrides) {
        if (!list.pose->hasDirection) continue;
        interpolatePoseOverride(list.directions.data(), list.deltas.data(),
                                static_cast<std::int32_t>(list.directions.size() / 2), layer.nodeCount(), list.pose->dx,
                                list.pose->dy, deltas.data());
        addScaled(deltas, 1, withPoses);
    }

    deltas.assign(withPoses.begin(), withPoses.end());
    if (layer.childResidual.size() == cage.size()) addScaled(layer.childResidual, 1, deltas);
    if (layer.childBaseBlend > 0) {
        const auto baseline = engine_->mixer.baseline(layer.record->id);
        const bool shaped = baseline && baseline->size() == cage.size();
        for (std::size_t i = 0; i < cage.size(); ++i)
            deltas[i] += ((shaped ? (*baseline)[i] : 0) - deltas[i]) * layer.childBaseBlend;
    }
    layer.setOwnDeltas(deltas);
}

// Keyframes have a look that they leave alone as the layer's own: as it was when the poses were made, or is now.
void RuntimeModel::takePoseLooks(const ChildPlan& child) {
    const LayerAppearance& now = child.layer->authoredAppearance;
    const LayerRecord& before = *child.layer->record;
    thread_local std::vector<float> shares, others;
    LooksInPose looks;
    for (const PoseLooks& list : child.looks) {
        if (!list.pose->hasDirection) continue;
        const auto interpolate = [&list](const std::vector<float>& opacities, std::int32_t* visible, std::int32_t* blend) {
            float opacity = 0;
            interpolatePoseAppearance(list.directions.data(), static_cast<std::int32_t>(list.directions.size() / 2),
                                      opacities.data(), list.visibles.data(), list.blends.data(), list.pose->dx,
                                      list.pose->dy, &opacity, visible, blend);
            return opacity;
        };
        shares.clear();
        others.clear();
        for (const float entry : list.opacities) {
            const bool isOwn = entry == now.opacity || entry == before.opacity;
            shares.push_back(std::isnan(entry) ? entry : isOwn);
            others.push_back(isOwn ? 0 : entry);
        }
        std::int32_t visible = -1, blend = -1;
        if (const float share = interpolate(shares, &visible, &blend); !std::isnan(share)) {
            looks.opacityShare *= share;
            looks.opacity = share * looks.opacity + interpolate(others, nullptr, nullptr);
        }
        if (visible >= 0 && now.visible != (visible != 0) && before.visible != visible) looks.visible = visible != 0;
        if (blend >= 0 && now.blend != blend && before.blend != blend) looks.blend = blend;
    }
    if (looks == LooksInPose{} && looks == child.layer->poseLooks) return;
    child.layer->poseLooks = looks;
    updateAppearance(*child.layer);
}

}  // namespace Vantor::Core
