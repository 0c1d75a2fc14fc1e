// The clips of a new model, each split into what it does to every single layer.
#include <algorithm>
#include <cmath>
#include <optional>
#include <stdexcept>

#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {
namespace {

// Every layer that a clip names gets all keys of the clip, so few bytes of a file can ask for many.
constexpr std::size_t kMostClipBytes = std::size_t{1} << 30;

// Two floats make one point of the curve, so a timing list of 8 floats is handed on with a count
// of 4, and an empty list with a count of 0.
UnitCurve timingOf(const ClipRecord& clip) {
    return {clip.timing.data(), static_cast<std::int32_t>(clip.timing.size() / 2)};
}

// These keys are bare: time and easing are set, while deltas and looks are left for lanesOf to
// fill for a single layer.
std::vector<ClipSamplerKey> timesOf(const ClipRecord& clip) {
    std::vector<ClipSamplerKey> keys(clip.keys.size());
    for (std::size_t i = 0; i < keys.size(); ++i) {
        keys[i].time = clip.keys[i].timeMs;
        keys[i].easing = clip.keys[i].easing;
    }
    return keys;
}

// A NaN opacity or a negative visible or blend means that the key says nothing about that look, so
// the field stays as it was. The copy does not check for room: key.deltas must already be at least
// as long as lane.deltas, which lanesOf ensures by sizing it to the layer's longest list. A
// shorter list leaves zeros behind it.
void addLane(const ClipKeyRecord::ClipLane& lane, ClipSamplerKey& key) {
    std::copy(lane.deltas.begin(), lane.deltas.end(), key.deltas.begin());
    if (!std::isnan(lane.opacity)) key.appearance.opacity = lane.opacity;
    if (lane.visible >= 0) key.appearance.visible = lane.visible != 0;
    if (lane.blend >= 0) key.appearance.blendMode = lane.blend;
}

std::vector<ClipLane> lanesOf(const ClipRecord& clip) {
    std::map<LayerId, std::size_t> widths;  // of each layer's longest list of deltas
    for (const ClipKeyRecord& key : clip.keys)
        for (const ClipKeyRecord::ClipLane& lane : key.lanes) {
            std::size_t& width = widths[lane.layer];
            width = std::max(width, lane.deltas.size());
        }
    std::size_t keyBytes = 0;
    for (const auto& [layer, width] : widths) keyBytes += sizeof(ClipSamplerKey) + width * sizeof(float);
    // Dividing the limit, rather than multiplying the need, keeps the product from overflowing.
    // With 5,000 keys the layers together may take 214,748 bytes per key. The max guards the
    // division when a clip has no keys.
    if (keyBytes > kMostClipBytes / std::max<std::size_t>(clip.keys.size(), 1))
        throw std::length_error("clip '" + clip.id + "' takes unreasonably much memory");

    std::map<LayerId, std::vector<ClipSamplerKey>> keysOf;
    for (const auto& [layer, width] : widths) {
        // A layer gets a key for each time of the clip, even where the clip's key does not name
        // it; there its deltas are zero.
        std::vector<ClipSamplerKey>& keys = keysOf[layer] = timesOf(clip);
        for (ClipSamplerKey& key : keys) key.deltas.assign(width, 0);
    }
    // The lookup always finds its entry, because the same lanes supplied the layers in widths, and
    // i stays in range because timesOf made one key per record.
    for (std::size_t i = 0; i < clip.keys.size(); ++i)
        for (const ClipKeyRecord::ClipLane& lane : clip.keys[i].lanes) addLane(lane, keysOf[lane.layer][i]);

    std::vector<ClipLane> lanes;
    for (auto& [layer, keys] : keysOf) {
        ClipLane& lane = lanes.emplace_back();
        lane.layer = layer;
        lane.sampler.setKeys(std::move(keys));
        lane.sampler.setTiming(timingOf(clip));
    }
    return lanes;
}

// The regions of the nodes that the lane moves; nothing when it moves none, or one that is in no region.
std::optional<std::vector<std::int32_t>> regionsOf(const ClipLane& lane, const LayerRecord& record) {
    // Asked with no buffer, movedNodes gives the count that sizes the list; the second call fills
    // it. The list holds node numbers at first, and the loop below turns them into regions in
    // place.
    std::vector<std::int32_t> regions(lane.sampler.movedNodes(nullptr, 0));
    lane.sampler.movedNodes(regions.data(), static_cast<std::int32_t>(regions.size()));
    if (regions.empty()) return {};
    for (std::int32_t& entry : regions) {
        const auto node = static_cast<std::size_t>(entry);
        // A negative node number becomes huge in the cast, so the range check catches it as well.
        if (node >= record.nodeRegion.size() || record.nodeRegion[node] < 0) return {};
        entry = record.nodeRegion[node];
    }
    return regions;
}

}  // namespace

// Needs the layer states in place, as the regions are read through each layer's record. Clips
// start anew here, so whatever was playing has to be carried over afterwards.
void RuntimeModel::buildClipStates() {
    clipStates_.clear();
    clipStates_.resize(data_.clips.size());
    for (std::size_t i = 0; i < clipStates_.size(); ++i) {
        const ClipRecord& record = data_.clips[i];
        ClipState& clip = clipStates_[i];
        clip.sampler.setKeys(timesOf(record));
        clip.sampler.setTiming(timingOf(record));
        clip.lanes = lanesOf(record);

        for (const ClipLane& lane : clip.lanes) {
            const LayerState* const layer = findLayer(lane.layer);
            // A lane for an unknown layer is passed over and does not spoil the regions of the
            // other lanes.
            if (!layer) continue;
            const auto regions = regionsOf(lane, *layer->record);
            if (!regions) {
                // One lane without an answer empties the list for the whole clip, and leaving the
                // loop keeps later lanes from filling it again.
                clip.regions.clear();
                break;
            }
            clip.regions.insert(clip.regions.end(), regions->begin(), regions->end());
        }
        // unique drops only neighbours that are equal, hence the sort: 1, 0, 1 becomes 0, 1.
        std::sort(clip.regions.begin(), clip.regions.end());
        clip.regions.erase(std::unique(clip.regions.begin(), clip.regions.end()), clip.regions.end());
    }
}

void RuntimeModel::buildExpressionIndex() {
    const std::size_t count = data_.expressions.size();
    expressionValues_.assign(count, 0);
    expressionRegions_.assign(count, {});
    expressionWhole_.assign(count, 0);
    expressionIndex_.clear();
    // Where two expressions share an id, the later position stays.
    for (std::size_t i = 0; i < count; ++i) expressionIndex_[data_.expressions[i].id] = static_cast<std::int32_t>(i);
}

}  // namespace Vantor::Core
