// Appearance models: how layers look at a point of the rig's control space.
#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <vector>

#include "native/core/appearance/appearance_registry.h"
#include "native/core/solver_capi/solver_call.h"
#include "native/rigbridge.h"

using namespace Vantor::Core;

namespace {

// What all samples say of one kind of look: sample i has the entries from offsets[i] to offsets[i + 1].
template <class Value>
struct GivenEntries {
    const int32_t* offsets;
    const int32_t* layers;
    const Value* values;

    // False when entries are announced but missing.
    bool read(int32_t sample, std::vector<AppearanceEntry>& entries) const {
        // Offsets need one entry more than there are samples. An empty or descending range reads
        // nothing and needs no arrays, so a kind without entries may pass null for layers and
        // values.
        const int32_t begin = offsets[sample], end = offsets[sample + 1];
        if (begin < end && (begin < 0 || !layers || !values)) return false;
        for (int32_t i = begin; i < end; ++i) entries.push_back({layers[i], static_cast<float>(values[i])});
        return true;
    }
};

// Takes the next entry from a list that ascends by layer, if it is that layer's.
float takeEntry(std::span<const AppearanceEntry>& entries, int32_t layer, float missing) {
    // Takes every leading entry of the layer and keeps the last value. A duplicate left at the
    // front would make the merge report the same layer twice.
    for (; !entries.empty() && entries.front().layer == layer; entries = entries.subspan(1))
        missing = entries.front().value;
    return missing;
}

// NaN is how a caller asks for the default, since 0 is a usable threshold.
float thresholdOrDefault(float threshold) { return std::isnan(threshold) ? 0.5f : threshold; }

}  // namespace

uint64_t Appear_Create() {
    return guardedCall(uint64_t{0}, [] { return appearanceRegistry().create(); });
}

void Appear_Destroy(uint64_t appearance) { appearanceRegistry().destroy(appearance); }

// Returns 1 when the samples were set and 0 when the input is refused. The model is touched only
// after all samples were read, so refused input leaves its former samples in place.
int32_t Appear_SetSamples(uint64_t appearance, int32_t dimensions, int32_t sampleCount, const float* positions,
                          const int32_t* transitions, const int32_t* opacityOffsets, const int32_t* opacityLayers,
                          const float* opacityValues, const int32_t* visibleOffsets, const int32_t* visibleLayers,
                          const int32_t* visibleValues, const int32_t* blendOffsets, const int32_t* blendLayers,
                          const int32_t* blendValues) {
    if (dimensions < 0 || sampleCount < 0) return 0;
    if (sampleCount > 0 && (!positions || !transitions || !opacityOffsets || !visibleOffsets || !blendOffsets))
        return 0;
    return callOn(findAppearance(appearance), 0, [&](AppearanceModel& model) {
        const GivenEntries<float> opacities{opacityOffsets, opacityLayers, opacityValues};
        const GivenEntries<int32_t> visibles{visibleOffsets, visibleLayers, visibleValues};
        const GivenEntries<int32_t> blends{blendOffsets, blendLayers, blendValues};
        std::vector<AppearanceSample> samples(sampleCount);
        for (int32_t i = 0; i < sampleCount; ++i) {
            AppearanceSample& sample = samples[i];
            // Positions lie sample after sample, so with 3 dimensions sample 2 starts at float 6.
            // With 0 dimensions the features stay empty.
            sample.features.assign(positions, positions + dimensions);
            positions += dimensions;
            sample.transitionId = transitions[i];
            if (!opacities.read(i, sample.opacityEntries) || !visibles.read(i, sample.visibilityEntries) ||
                !blends.read(i, sample.blendEntries))
                return 0;
            // Any value other than 0 becomes 1, so large flags do not weigh more than others in
            // the model.
            for (AppearanceEntry& entry : sample.visibilityEntries) entry.value = entry.value != 0;
        }
        model.setSamples(dimensions, samples);
        return 1;
    });
}

int32_t Appear_Fit(uint64_t appearance, int32_t iterations, float learningRate, float* error) {
    return callOn(findAppearance(appearance), 0, [&](AppearanceModel& model) {
        return static_cast<int32_t>(model.fit(iterations, learningRate, error));
    });
}

// Returns the number of layers predicted, or -1 when there is no prediction. The number may exceed
// the capacity, so a caller can ask with capacity 0 first and then provide arrays of that size.
// Each output pointer may be null.
int32_t Appear_Predict(uint64_t appearance, const float* position, int32_t dimensions, int32_t useTransitions,
                       int32_t* layers, float* opacity, int32_t* visible, int32_t* blend, int32_t capacity,
                       int32_t* dominantTransition, float* dominantWeight, int32_t* settled) {
    return callOn(findAppearance(appearance), -1, [&](AppearanceModel& model) {
        AppearancePrediction prediction;
        // The size is compared before predict() gets the pointer, which carries no length of its
        // own.
        if (!position || dimensions != model.featureCount() ||
            !model.predict(position, useTransitions != 0, prediction))
            return -1;
        // The three lists ascend by layer and are merged into one row per layer. Opacity for
        // layers 1 and 3 with visibility for 1 and 2 gives rows 1, 2 and 3, and row 2 has no
        // opacity.
        std::span<const AppearanceEntry> opacities = prediction.opacity, visibles = prediction.visibility,
                                         blends = prediction.blend;
        int32_t count = 0;
        for (; !opacities.empty() || !visibles.empty() || !blends.empty(); ++count) {
            int32_t layer = std::numeric_limits<int32_t>::max();
            // The smallest layer at the front of any list comes next. At least one list has
            // entries here, so the starting maximum is always replaced or equalled.
            for (const auto& entries : {opacities, visibles, blends})
                if (!entries.empty()) layer = std::min(layer, entries.front().layer);
            // A layer absent from a list gets NaN as opacity and -1 as visibility or blend, which
            // lets the caller tell "not predicted" from 0.
            const float opacityValue = takeEntry(opacities, layer, std::numeric_limits<float>::quiet_NaN());
            const float visibleValue = takeEntry(visibles, layer, -1), blendValue = takeEntry(blends, layer, -1);
            // The entries were taken already, so the loop goes on counting rows that no longer fit
            // and still comes to an end.
            if (count >= capacity) continue;
            if (layers) layers[count] = layer;
            if (opacity) opacity[count] = opacityValue;
            if (visible) visible[count] = visibleValue < 0 ? -1 : visibleValue != 0;
            if (blend) blend[count] = blendValue < 0 ? -1 : static_cast<int32_t>(blendValue);
        }
        if (dominantTransition) *dominantTransition = prediction.transitionId;
        if (dominantWeight) *dominantWeight = prediction.winnerWeight;
        if (settled) *settled = prediction.settled;
        return count;
    });
}

// Starts from fresh settings without pair curves, while the pairs call below starts from the
// stored ones. Set the transition first and its pairs afterwards.
int32_t Appear_SetTransition(uint64_t appearance, int32_t transition, const float* weightCurve,
                             int32_t weightPointCount, const float* opacityCurve, int32_t opacityPointCount,
                             float visibleThreshold, float blendThreshold, float settledThreshold) {
    return callOn(findAppearance(appearance), 0, [&](AppearanceModel& model) {
        AppearanceTransition settings;
        settings.switchCurve = {weightCurve, weightPointCount};
        settings.opacityCurve = {opacityCurve, opacityPointCount};
        settings.visibilityThreshold = thresholdOrDefault(visibleThreshold);
        settings.blendThreshold = thresholdOrDefault(blendThreshold);
        settings.settleThreshold = thresholdOrDefault(settledThreshold);
        model.setTransition(transition, std::move(settings));
        return 1;
    });
}

// Replaces the curves of one kind and keeps the other kind, the common curves and the thresholds.
// A count of 0 just removes that kind's pair curves.
int32_t Appear_SetTransitionPairs(uint64_t appearance, int32_t transition, int32_t kind, int32_t count,
                                  const int32_t* sources, const int32_t* offsets, const float* points) {
    if (count < 0 || (count > 0 && (!sources || !offsets || !points))) return 0;
    return callOn(findAppearance(appearance), 0, [&](AppearanceModel& model) {
        AppearanceTransition settings = model.transitionOrDefault(transition);
        // Kind 0 selects the switch curves; any other value selects the opacity curves.
        auto& curves = kind == 0 ? settings.switchPairCurves : settings.opacityPairCurves;
        curves.clear();
        for (int32_t i = 0; i < count; ++i) {
            // Offsets count points of two floats, and there is one more offset than there are
            // curves. With offsets 0, 3, 5 the second curve starts at float 6 and has 2 points.
            // The wider type keeps the doubling from overflowing 32 bits.
            const float* curve = points + 2 * std::ptrdiff_t(offsets[i]);
            // When a source is listed twice, its later curve wins.
            curves.insert_or_assign(sources[i], UnitCurve(curve, offsets[i + 1] - offsets[i]));
        }
        model.setTransition(transition, std::move(settings));
        return 1;
    });
}

void Appear_ClearTransitions(uint64_t appearance) {
    changeOn(findAppearance(appearance), [](AppearanceModel& model) { model.clearTransitions(); });
}
