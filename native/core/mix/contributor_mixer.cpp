/*
 * Keeps, for each layer, a baseline and the contributions of several drivers, and mixes them into
 * one set of deltas and one appearance. Setters store their input in the layer's record and mixing
 * reads it from there, so nothing is blended until a mix is asked for. Deltas are mixed region by
 * region, each with its own sum of weights, while an appearance is mixed once for the whole layer.
 * The `driven` mark, set by a mix of deltas with contributors, lets the first mix after the last
 * one has gone write the baseline once more. Removed contributions are parked in the layer and
 * used again.
 */
#include "native/core/mix/contributor_mixer.h"

#include <Eigen/Core>
#include <algorithm>
#include <cmath>
#include <utility>

namespace Vantor::Core {

namespace {

using Floats = Eigen::Map<Eigen::ArrayXf>;
using ConstFloats = Eigen::Map<const Eigen::ArrayXf>;

constexpr std::int32_t kNoRegion = -1;

// Clearing keeps the vector's capacity, so that a later assign of the same size needs no new
// memory.
template <class Value>
void assignOrClear(std::vector<Value>& values, const Value* first, std::size_t count) {
    if (first && count > 0) {
        values.assign(first, first + count);
    } else {
        values.clear();
    }
}

std::size_t countOrNone(std::int32_t count) { return count > 0 ? std::size_t(count) : 0; }

// Scales shares down that sum to more than the whole.
float shareScale(float weightSum) { return weightSum > 1 ? 1 / weightSum : 1; }

// An empty list acts everywhere. A negative region is never matched by a list, even by one that
// holds the same negative number.
bool actsOn(const std::vector<std::int32_t>& regions, std::int32_t region) {
    return regions.empty() || (region >= 0 && std::find(regions.begin(), regions.end(), region) != regions.end());
}

// The first contribution that stands in for the baseline and has what `qualifies` asks for; null without one.
template <class Contributors, class Qualifies>
auto findReplacement(const Contributors& contributors, Qualifies qualifies) -> decltype(&contributors.begin()->second) {
    // The map is ordered by id, so the lowest id that qualifies wins; weight plays no part.
    for (const auto& [id, contribution] : contributors) {
        if (contribution.replacesBaseline && qualifies(contribution)) return &contribution;
    }
    return nullptr;
}

// A field that cannot be blended comes from the heaviest contributor that sets it, the first one on ties. Without weight
// it has no say: a clip that has faded out must not hide a layer.
template <class Value>
struct Heaviest {
    // Points at a field of the baseline or of a contribution instead of copying it, so the layer
    // must not change while this is in use.
    const std::optional<Value>* field;  // the baseline's until a contributor sets it
    float weight = 0;

    void consider(const std::optional<Value>& candidate, float candidateWeight) {
        // Starting from a weight of 0 and asking for strictly more shuts out weightless candidates
        // and keeps the first on ties.
        if (!candidate || candidateWeight <= weight) return;
        field = &candidate;
        weight = candidateWeight;
    }
};

}  // namespace

void ContributorMixer::setBaseline(std::int32_t layer, const float* deltas, std::int32_t pointCount) {
    // Makes the record of a layer that isn't known yet, as the other setters do.
    MixerLayer& changed = layers_[layer];
    assignOrClear(changed.baselineDeltas, deltas, 2 * countOrNone(pointCount));
    changed.changed = true;
}

void ContributorMixer::setBaselineAppearance(std::int32_t layer, const LayerAppearance& appearance) {
    // Doesn't mark the layer as changed: takeChange reports baseline deltas and contributors only.
    layers_[layer].baselineAppearance = appearance;
}

void ContributorMixer::setLayerRegions(std::int32_t layer, const std::int32_t* regions, std::int32_t count) {
    MixerLayer& changed = layers_[layer];
    changed.runs.clear();
    changed.nodesWithRegion = regions ? countOrNone(count) : 0;
    // Gathers equal neighbours into runs: the regions 4, 2, 4, 4 become 4 at [0, 1), 2 at [1, 2)
    // and 4 at [2, 4).
    for (std::size_t begin = 0, end = 0; begin < changed.nodesWithRegion; begin = end) {
        while (end < changed.nodesWithRegion && regions[end] == regions[begin]) ++end;
        changed.runs.push_back({regions[begin], begin, end});
    }
    // Puts the runs of a region next to each other, which mixDeltas needs to treat them as one
    // group, and the earliest node first, by which it can skip a group.
    std::sort(changed.runs.begin(), changed.runs.end(), [](const RegionRun& a, const RegionRun& b) {
        return a.region != b.region ? a.region < b.region : a.begin < b.begin;
    });
}

bool ContributorMixer::setContributor(std::int32_t contributor, std::int32_t layer, const float* deltas,
                                      std::int32_t pointCount, float weight, const std::int32_t* regions,
                                      std::int32_t regionCount, bool replacesBaseline) {
    // Refused before the contribution is looked up, because the lookup would create a record and
    // mark the layer as changed. A NaN would also get through the clamp below.
    if (!deltas || pointCount <= 0 || std::isnan(weight)) return false;
    MixContribution& changed = contribution(contributor, layer);
    // Mostly only the weight is new. What is not written stays in the caches of those who mix.
    const std::span given(deltas, 2 * std::size_t(pointCount));
    // Given both ends of both ranges, the comparison covers the lengths too, so another point
    // count always leads to the assignment.
    if (!std::equal(given.begin(), given.end(), changed.deltas.begin(), changed.deltas.end()))
        changed.deltas.assign(given.begin(), given.end());
    changed.weight = std::clamp(weight, 0.0f, 1.0f);
    assignOrClear(changed.regions, regions, countOrNone(regionCount));
    changed.replacesBaseline = replacesBaseline;
    return true;
}

bool ContributorMixer::setContributorAppearance(std::int32_t contributor, std::int32_t layer, float weight,
                                                const LayerAppearance& appearance, bool replacesBaseline) {
    if (std::isnan(weight)) return false;
    // A contribution made here has no deltas yet. Its size then differs from that of any mix, so
    // it takes no part in mixDeltas.
    MixContribution& changed = contribution(contributor, layer);
    changed.weight = std::clamp(weight, 0.0f, 1.0f);
    changed.appearance = appearance;
    changed.replacesBaseline = replacesBaseline;
    return true;
}

MixResult ContributorMixer::mixDeltas(std::int32_t layer, float* deltas, std::int32_t pointCount) {
    const auto found = layers_.find(layer);
    if (!deltas || pointCount <= 0 || found == layers_.end()) return MixResult::nothing;
    MixerLayer& mixed = found->second;
    const std::span out(deltas, 2 * std::size_t(pointCount));

    const MixContribution* replacement = findReplacement(
        mixed.contributors, [&](const MixContribution& candidate) { return candidate.deltas.size() == out.size(); });
    // The replacement is taken at full strength whatever its weight. Only those with the right
    // number of points were looked at, so one with another count doesn't hide a later one that
    // fits.
    std::span<const float> base = replacement ? replacement->deltas : mixed.baselineDeltas;
    // A baseline of another size is dropped as a whole, and the layer then rests at zero.
    if (base.size() != out.size()) base = {};

    // Without contributors there is no replacement either, so `base` is the layer's own baseline.
    // A layer that isn't driven is left unwritten; a driven one gets the baseline, or zeros, once.
    if (mixed.contributors.empty()) {
        if (!mixed.driven) return MixResult::nothing;
        if (base.empty()) {
            std::fill(out.begin(), out.end(), 0.0f);
        } else {
            std::copy(base.begin(), base.end(), out.begin());
        }
        mixed.driven = false;
        return MixResult::released;
    }

    const auto nodes = std::size_t(pointCount);
    // When no contributor names a region, all nodes mix alike. The count then stays 0 and the
    // whole layer goes through the single run at the end.
    const bool byRegion = std::any_of(mixed.contributors.begin(), mixed.contributors.end(),
                                      [](const auto& entry) { return !entry.second.regions.empty(); });
    const std::size_t nodesWithRegion = byRegion ? std::min(mixed.nodesWithRegion, nodes) : 0;
    // A replacement covers every node, so it alone makes the result `mixed`.
    bool reached = replacement != nullptr;
    if (nodesWithRegion > 0) {
        for (auto begin = mixed.runs.begin(), end = begin; begin != mixed.runs.end(); begin = end) {
            while (end != mixed.runs.end() && end->region == begin->region) ++end;
            // The first run of a group has the lowest node, so if it starts past the end the
            // others do too.
            if (begin->begin < nodes) reached |= mixRegion(mixed.contributors, {begin, end}, base, out);
        }
    }
    if (nodesWithRegion < nodes) {
        // The nodes after the region list, or all of them, form one run that only contributors
        // without regions can reach.
        const RegionRun rest{kNoRegion, nodesWithRegion, nodes};
        reached |= mixRegion(mixed.contributors, {&rest, 1}, base, out);
    }
    // Set even when no contributor reached a node, so a release still follows once they are all
    // gone.
    mixed.driven = true;
    return reached ? MixResult::mixed : MixResult::baselineOnly;
}

// Mixes the nodes of one region. Whether any contributor acts on them.
bool ContributorMixer::mixRegion(const Contributors& contributors, std::span<const RegionRun> runs,
                                 std::span<const float> base, std::span<float> deltas) {
    // Replacements are left out because they already went into `base`. A weight of 0 still acts,
    // so it counts as reaching the region though it adds nothing.
    const auto acts = [&](const MixContribution& contribution) {
        return !contribution.replacesBaseline && contribution.deltas.size() == deltas.size() &&
               actsOn(contribution.regions, runs.front().region);
    };
    const auto forEachRun = [&](auto mix) {
        for (const RegionRun& run : runs) {
            // Runs come from the region list, which may be longer than this mix, so the end is cut
            // to the deltas at hand. Indices are doubled for the x, y pairs.
            const std::size_t begin = 2 * run.begin, end = std::min(2 * run.end, deltas.size());
            if (begin < end) mix(Floats(deltas.data() + begin, Eigen::Index(end - begin)), begin);
        }
    };

    float weightSum = 0;
    bool reached = false;
    // The sum has to be complete before anything is written, as both the baseline's share and the
    // scale depend on it.
    for (const auto& [id, contribution] : contributors) {
        if (!acts(contribution)) continue;
        weightSum += contribution.weight;
        reached = true;
    }

    // One contributor at 0.25 leaves the baseline 0.75, so 10 and 4 give 8.5. Two at 0.75 sum to
    // 1.5: the baseline gets nothing and each counts for 0.5.
    const float baseShare = base.empty() ? 0 : std::max(1 - weightSum, 0.0f);
    if (baseShare > 0) {
        forEachRun([&](Floats run, std::size_t begin) {
            run = baseShare * ConstFloats(base.data() + begin, run.size());
        });
    } else {
        // Output must be cleared here, since the contributors below add to what is there.
        forEachRun([](Floats run, std::size_t) { run.setZero(); });
    }
    for (const auto& [id, contribution] : contributors) {
        if (contribution.weight <= 0 || !acts(contribution)) continue;
        const float share = shareScale(weightSum) * contribution.weight;
        forEachRun([&](Floats run, std::size_t begin) {
            run += share * ConstFloats(contribution.deltas.data() + begin, run.size());
        });
    }
    return reached;
}

bool ContributorMixer::mixAppearance(std::int32_t layer, LayerAppearance& appearance) const {
    const auto found = layers_.find(layer);
    if (found == layers_.end()) return false;
    const MixerLayer& mixed = found->second;
    // A driven layer still gets an answer after its last contributor has gone: its baseline
    // appearance. Once mixDeltas has released it, this returns false.
    if (mixed.contributors.empty() && !mixed.driven) return false;

    const MixContribution* replacement =
        findReplacement(mixed.contributors, [](const MixContribution&) { return true; });
    // Chosen field by field: what the replacement leaves unset still comes from the layer's
    // baseline. It has to return a reference, because the Heaviest records keep its address.
    const auto base = [&](auto field) -> const auto& {
        const bool replaced = replacement && replacement->appearance.*field;
        return replaced ? replacement->appearance.*field : mixed.baselineAppearance.*field;
    };

    Heaviest<bool> visible{&base(&LayerAppearance::visible)};
    Heaviest<std::int32_t> blend{&base(&LayerAppearance::blend)};
    Heaviest<std::vector<std::int32_t>> clipTargets{&base(&LayerAppearance::clipTargets)};
    float weightSum = 0;
    float opacityWeight = 0;
    float opacitySum = 0;
    for (const auto& [id, contribution] : mixed.contributors) {
        if (contribution.replacesBaseline) continue;
        const float weight = contribution.weight;
        // Counts contributors without an opacity too. They take up part of the whole, and so limit
        // how far the others can pull the opacity.
        weightSum += weight;
        if (contribution.appearance.opacity) {
            opacityWeight += weight;
            opacitySum += weight * *contribution.appearance.opacity;
        }
        visible.consider(contribution.appearance.visible, weight);
        blend.consider(contribution.appearance.blend, weight);
        clipTargets.consider(contribution.appearance.clipTargets, weight);
    }

    appearance.opacity = base(&LayerAppearance::opacity);
    // Without any weight contributors have no say: a layer must not vanish because a clip has faded out.
    if (opacityWeight > 0) {
        const float scale = shareScale(weightSum);
        // Two contributors of weight 1, one with opacity 0 and one with none, give a scale of 0.5
        // and a base share of 0.5, so a baseline of 1 becomes 0.5. Without a base opacity there is
        // nothing to fill the rest, and the weighted mean is taken.
        const float baseShare = std::max(1 - scale * opacityWeight, 0.0f);
        appearance.opacity = appearance.opacity ? baseShare * *appearance.opacity + scale * opacitySum
                                                : opacitySum / opacityWeight;
    }
    appearance.visible = *visible.field;
    appearance.blend = *blend.field;
    // Assigning to the caller's record lets its vector reuse the memory it has.
    appearance.clipTargets = *clipTargets.field;
    return true;
}

std::optional<std::span<const float>> ContributorMixer::baseline(std::int32_t layer) const {
    const auto found = layers_.find(layer);
    if (found == layers_.end()) return std::nullopt;
    // An empty span means a known layer without baseline deltas. The span views the mixer's own
    // storage and is no longer valid once the baseline is set anew or the layer removed.
    return std::span<const float>(found->second.baselineDeltas);
}

const LayerAppearance* ContributorMixer::baselineAppearance(std::int32_t layer) const {
    const auto found = layers_.find(layer);
    return found == layers_.end() ? nullptr : &found->second.baselineAppearance;
}

bool ContributorMixer::takeChange(std::int32_t layer) {
    const auto found = layers_.find(layer);
    // An unknown layer counts as unchanged. Reading the mark also resets it, so the next call
    // returns false until something is set or removed.
    return found != layers_.end() && std::exchange(found->second.changed, false);
}

bool ContributorMixer::isDriven(std::int32_t layer) const {
    const auto found = layers_.find(layer);
    return found != layers_.end() && found->second.driven;
}

void ContributorMixer::adopt(std::int32_t layer) {
    const auto found = layers_.find(layer);
    if (found != layers_.end()) found->second.driven = false;
}

std::int32_t ContributorMixer::touchedLayers(std::int32_t* layers, std::int32_t capacity) const {
    std::int32_t count = 0;
    for (const auto& [id, layer] : layers_) {
        if (layer.contributors.empty() && !layer.driven) continue;
        // Goes on counting past the capacity, so a caller can ask with null first and then bring
        // enough room.
        if (layers && count < capacity) layers[count] = id;
        ++count;
    }
    return count;
}

void ContributorMixer::removeContributor(std::int32_t contributor) {
    for (auto& [id, layer] : layers_) remove(layer, contributor);
}

void ContributorMixer::removeContributorFromLayer(std::int32_t contributor, std::int32_t layer) {
    const auto found = layers_.find(layer);
    if (found != layers_.end()) remove(found->second, contributor);
}

// The driven mark goes with the record, so no mix will report this layer as released.
void ContributorMixer::removeLayer(std::int32_t layer) { layers_.erase(layer); }

void ContributorMixer::clear() { layers_.clear(); }

ContributorMixer::MixContribution& ContributorMixer::contribution(std::int32_t contributor, std::int32_t layer) {
    MixerLayer& owner = layers_[layer];
    owner.changed = true;
    // Serves both as the search and as the hint for inserting, so the map is searched only once.
    const auto place = owner.contributors.lower_bound(contributor);
    if (place != owner.contributors.end() && place->first == contributor) return place->second;
    if (owner.removed.empty()) return owner.contributors.try_emplace(place, contributor)->second;

    Contributors::node_type reused = std::move(owner.removed.back());
    owner.removed.pop_back();
    // The key may be changed only while the node is outside the map. The setters overwrite the
    // weight and `replacesBaseline` that it still carries.
    reused.key() = contributor;
    return owner.contributors.insert(place, std::move(reused))->second;
}

void ContributorMixer::remove(MixerLayer& layer, std::int32_t contributor) {
    Contributors::node_type removed = layer.contributors.extract(contributor);
    // The layer had no such contributor, so it isn't marked as changed.
    if (!removed) return;
    layer.changed = true;
    // Clearing keeps the capacity of both vectors for the next contributor. The appearance must be
    // emptied as well, or its fields would show up under another id. `driven` stays as it is, so
    // that the next mix can release the layer.
    removed.mapped().deltas.clear();
    removed.mapped().regions.clear();
    removed.mapped().appearance = {};
    layer.removed.push_back(std::move(removed));
}

}  // namespace Vantor::Core
