// What the outside world asks of a running model.
#include <algorithm>
#include <limits>

#include "native/core/plane/plane.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {
namespace {

// The position of the first record of that id, or -1.
template <class Record>
std::int32_t indexOf(const std::vector<Record>& records, std::string_view id) {
    const auto found =
        std::find_if(records.begin(), records.end(), [&](const Record& record) { return record.id == id; });
    return found == records.end() ? -1 : static_cast<std::int32_t>(found - records.begin());
}

// Null for an index that is out of range.
template <class Value>
const Value* at(const std::vector<Value>& values, std::int32_t index) {
    return index >= 0 && static_cast<std::size_t>(index) < values.size() ? &values[index] : nullptr;
}

// Positive on one side of the line from `from` to `to`, negative on the other.
float sideOf(Vector2 point, Vector2 from, Vector2 to) {
    return (to.y - from.y) * (point.x - from.x) - (to.x - from.x) * (point.y - from.y);
}

// Points on an edge are inside. Triangles without an area, and points that are no numbers, hold nothing.
bool holds(Vector2 a, Vector2 b, Vector2 c, Vector2 point) {
    const float sides[] = {sideOf(point, a, b), sideOf(point, b, c), sideOf(point, c, a)};
    // A side of exactly 0 passes both tests, which keeps edge points in. With a = (0,0), b =
    // (1,0), c = (0,1) and the point (0.25, 0.25) the sides are -0.25, -0.5 and -0.25: left is
    // false, right is true.
    const bool left = std::all_of(std::begin(sides), std::end(sides), [](float side) { return side >= 0; });
    const bool right = std::all_of(std::begin(sides), std::end(sides), [](float side) { return side <= 0; });
    // Takes triangles of either winding. Without an area the sides add up to 0, so they are mixed
    // and fail both tests, or are all 0 and pass both; a NaN fails both. Either way the two agree
    // and the point is refused.
    return left != right;
}

bool meshHolds(const std::vector<std::int32_t>& indices, const PointList& vertices, Vector2 point) {
    // Three indices make a triangle; one or two left over at the end are ignored. Adding to i,
    // rather than subtracting from the unsigned size, keeps an empty list from wrapping around.
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3)
        if (holds(pointAt(vertices.data(), indices[i]), pointAt(vertices.data(), indices[i + 1]),
                  pointAt(vertices.data(), indices[i + 2]), point))
            return true;
    return false;
}

// The region of the cage node that is nearest to the point; -1 without one.
std::int32_t nearestRegion(const LayerRecord& record, std::span<const float> deltas, Vector2 point) {
    // An index just past nodeRegion stands for none found. The check at the end turns it into -1,
    // as it does a nearest node that has no entry in nodeRegion.
    std::size_t nearest = record.nodeRegion.size();
    float shortest = std::numeric_limits<float>::infinity();
    for (std::size_t node = 0; node < deltas.size() / 2; ++node) {
        // The deltas set the number of nodes, two floats each, so cageRest must hold at least as
        // many points. Rest plus delta is where the node stands now.
        const Vector2 way = pointAt(record.cageRest.data(), node) + pointAt(deltas.data(), node) - point;
        const float distance = way.x * way.x + way.y * way.y;
        // Written as a negation so that a NaN distance is skipped too. Of equally near nodes the
        // first wins, and squared distances give the same order as real ones.
        if (!(distance < shortest)) continue;
        shortest = distance;
        nearest = node;
    }
    return nearest < record.nodeRegion.size() ? record.nodeRegion[nearest] : -1;
}

}  // namespace

// --- What the file holds --------------------------------------------------------------------------

std::int32_t RuntimeModel::expressionIndex(std::string_view id) const {
    const auto found = expressionIndex_.find(id);
    return found == expressionIndex_.end() ? -1 : found->second;
}

std::int32_t RuntimeModel::parameterIndex(std::string_view id) const { return indexOf(data_.parameters, id); }

std::int32_t RuntimeModel::clipIndex(std::string_view id) const { return indexOf(data_.clips, id); }

bool RuntimeModel::regionKnown(std::int32_t region) const {
    // Needs regionIds_ in ascending order; in an unsorted list a known region could be missed.
    return std::binary_search(regionIds_.begin(), regionIds_.end(), region);
}

const std::string& RuntimeModel::regionName(std::int32_t region) const {
    // Static, because the caller gets a reference that has to outlive this call.
    static const std::string kNoName;
    const auto found = regionNames_.find(region);
    return found == regionNames_.end() ? kNoName : found->second;
}

// --- Layers ---------------------------------------------------------------------------------------

std::optional<std::span<const float>> RuntimeModel::layerVertices(LayerId id) const {
    const LayerState* const found = layer(id);
    // An empty optional, which a caller can tell from a drawn layer whose vertex list is empty.
    if (!found || found->record->kind == kUndrawnKind) return {};
    return found->outputVertices[found->frontBuffer];
}

const Placement* RuntimeModel::layerTransform(LayerId id) const {
    const LayerState* const found = layer(id);
    return found ? &found->placement : nullptr;
}

std::span<const LayerId> RuntimeModel::layerClipTargets(LayerId id) const {
    const LayerState* const found = layer(id);
    if (!found) return {};
    // Targets set in the current appearance replace the record's entirely, even when they are an
    // empty list.
    return found->currentAppearance.clipTargets ? *found->currentAppearance.clipTargets : found->record->clipTargets;
}

std::optional<LayerHit> RuntimeModel::hitTest(float x, float y) const {
    // drawOrder_ runs bottom first, so going backwards meets the topmost layer first and the first
    // hit can end the search.
    for (auto id = drawOrder_.rbegin(); id != drawOrder_.rend(); ++id) {
        const LayerState* const top = layer(*id);
        if (!top || !top->currentAppearance.visible.value_or(top->record->visible)) continue;
        if (top->placementInverse == Placement{}) continue;  // scaled to nothing
        // The mesh is in the layer's own space. Taking the one point back through the inverse
        // spares placing every vertex.
        const Vector2 point = Affine2::from(top->placementInverse.data())({x, y});
        if (!meshHolds(top->record->indices, top->shapedValid ? top->shapedVertices : top->rigVertices, point))
            continue;
        // The cage shares the mesh's space, so the same point serves again. A layer without cage
        // deltas is still hit, with region -1.
        return LayerHit{*id, nearestRegion(*top->record, layerCageDeltas(*id), point)};
    }
    return {};
}

// --- Drivers --------------------------------------------------------------------------------------

float RuntimeModel::parameterValue(std::int32_t index) const {
    const ParameterState* const parameter = at(parameterStates_, index);
    return parameter ? parameter->current : 0;
}

float RuntimeModel::clipDurationMs(std::int32_t index) const {
    const ClipState* const clip = at(clipStates_, index);
    return clip ? clip->sampler.durationMs() : 0;
}

bool RuntimeModel::clipIsPlaying(std::int32_t index) const {
    const ClipState* const clip = at(clipStates_, index);
    return clip && clip->playing;
}

float RuntimeModel::clipPlayheadMs(std::int32_t index) const {
    // clipIsPlaying is false for an index out of range, so the unchecked access is reached with a
    // valid one.
    return clipIsPlaying(index) ? clipStates_[index].playheadMs : -1;
}

const std::vector<std::int32_t>& RuntimeModel::clipRegions(std::int32_t index) const {
    static const std::vector<std::int32_t> kNoRegions;
    const ClipState* const clip = at(clipStates_, index);
    return clip ? clip->regions : kNoRegions;
}

// --- For the editor's own drawing -----------------------------------------------------------------

std::span<const float> RuntimeModel::rigCage(LayerId id) const {
    const LayerState* const found = layer(id);
    if (!found) return {};
    // Stays the rig's own share even while physics is active, when layerCageDeltas answers with
    // the totals.
    return found->ownDeltas;
}

std::span<const float> RuntimeModel::rigVertices(LayerId id) const {
    const LayerState* const found = layer(id);
    if (!found || !found->shapedValid) return {};
    return found->rigVertices;
}

PointList RuntimeModel::childComposition(LayerId id, bool withPoses) const {
    const LayerState* const found = layer(id);
    if (!found || !found->ridesOnParents()) return {};
    // A copy, so that adding the way below leaves the layer's stored composition alone.
    PointList cage = withPoses ? found->childCompositionResidual : found->childCompositionBase;
    if (found->way) addScaled(found->way->along, 1, cage);
    return cage;
}

const PoseState* RuntimeModel::poseDirection(LayerId id) const {
    // A pose state without a direction is passed over, so null can also come back for a layer that
    // has head poses.
    const auto found = std::find_if(poseStates_.begin(), poseStates_.end(),
                                    [&](const PoseState& pose) { return pose.layer == id && pose.hasDirection; });
    return found == poseStates_.end() ? nullptr : &*found;
}

const PhysicsBodyState* RuntimeModel::physicsBody(LayerId id) const {
    const auto found = std::find_if(physicsBodies_.begin(), physicsBodies_.end(),
                                    [&](const PhysicsBodyState& body) { return body.record.layer == id; });
    return found == physicsBodies_.end() ? nullptr : &*found;
}

}  // namespace Vantor::Core
