// Brings together what several drivers (parameters, expressions, clips, the kernel prediction) want of
// the same layer: one set of cage deltas and one appearance.
//
// A layer has a baseline of its own. Contributors are mixed over it by weight and never take more than
// the whole share: above a sum of 1 they are scaled down, below it the baseline fills the rest.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <vector>

#include "native/core/mix/layer_appearance.h"

namespace Vantor::Core {

enum class MixResult : std::int32_t {
    nothing = 0,       // nothing written
    mixed = 1,         // contributors reached the layer
    released = 2,      // the last contributor has gone: the baseline, written this once
    baselineOnly = 3,  // there are contributors, but none reached a point: the baseline
};

// Deltas are x, y pairs, one per cage node, and counts count points. Contributors act in the order of
// their ids. One call at a time, but different layers may be mixed side by side. Mixing, and setting
// again what was removed before, needs no new memory (clip targets apart).
class ContributorMixer {
public:
    // No points (null or a count of 0) empty the baseline.
    void setBaseline(std::int32_t layer, const float* deltas, std::int32_t pointCount);
    void setBaselineAppearance(std::int32_t layer, const LayerAppearance& appearance);
    // The region of each cage node; a node without one is reached only by contributors that act everywhere.
    void setLayerRegions(std::int32_t layer, const std::int32_t* regions, std::int32_t count);

    // What a contributor wants of a layer. `weight` is clamped to 0..1; NaN is refused, as are missing
    // deltas, and then nothing changes. Without regions it acts on the whole layer. One that
    // `replacesBaseline` stands in for the baseline instead of being mixed over it. Weight and
    // `replacesBaseline` belong to the contributor: the last of the two calls decides.
    bool setContributor(std::int32_t contributor, std::int32_t layer, const float* deltas, std::int32_t pointCount,
                        float weight, const std::int32_t* regions, std::int32_t regionCount, bool replacesBaseline);
    bool setContributorAppearance(std::int32_t contributor, std::int32_t layer, float weight,
                                  const LayerAppearance& appearance, bool replacesBaseline);

    // Whether the layer's baseline deltas or any of its contributors were set or removed since this was last asked.
    bool takeChange(std::int32_t layer);
    // Deltas that do not have exactly `pointCount` points take no part.
    MixResult mixDeltas(std::int32_t layer, float* deltas, std::int32_t pointCount);
    // False, and nothing written, for a layer that has no contributors and is not driven. A record that is
    // given again from frame to frame needs no new memory.
    bool mixAppearance(std::int32_t layer, LayerAppearance& appearance) const;

    // Nothing for a layer that the mixer doesn't know.
    std::optional<std::span<const float>> baseline(std::int32_t layer) const;
    const LayerAppearance* baselineAppearance(std::int32_t layer) const;

    // Whether the last mix of the layer's deltas had contributors, so that it has yet to be released.
    bool isDriven(std::int32_t layer) const;
    // The caller keeps the layer's deltas as they are: the layer need not be released.
    void adopt(std::int32_t layer);

    // Writes the ids of the layers that have contributors or are driven, ascending, up to `capacity` of
    // them; `layers` may be null. Returns how many there are.
    std::int32_t touchedLayers(std::int32_t* layers, std::int32_t capacity) const;

    void removeContributor(std::int32_t contributor);
    void removeContributorFromLayer(std::int32_t contributor, std::int32_t layer);
    void removeLayer(std::int32_t layer);
    void clear();

private:
    struct MixContribution {
        std::vector<float> deltas;
        float weight = 0;
        std::vector<std::int32_t> regions;
        bool replacesBaseline = false;
        LayerAppearance appearance;
    };

    using Contributors = std::map<std::int32_t, MixContribution>;

    // Neighbouring cage nodes in one region.
    struct RegionRun {
        std::int32_t region;
        std::size_t begin, end;
    };

    struct MixerLayer {
        std::vector<RegionRun> runs;  // by region, then node
        std::size_t nodesWithRegion = 0;
        std::vector<float> baselineDeltas;
        LayerAppearance baselineAppearance;
        Contributors contributors;
        std::vector<Contributors::node_type> removed;  // kept for their memory
        bool driven = false;
        bool changed = false;
    };

    MixContribution& contribution(std::int32_t contributor, std::int32_t layer);
    static void remove(MixerLayer& layer, std::int32_t contributor);
    static bool mixRegion(const Contributors& contributors, std::span<const RegionRun> runs,
                          std::span<const float> base, std::span<float> deltas);

    std::map<std::int32_t, MixerLayer> layers_;
};

}  // namespace Vantor::Core
