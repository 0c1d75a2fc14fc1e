// How an appearance model answers a query; runs at every frame.
#include <algorithm>
#include <cmath>

#include "native/core/appearance/appearance_model.h"

namespace Vantor::Core {

namespace {

// Curves that leave less than this in all are ignored.
constexpr double kLeastShapedSum = 1e-9;

// Scans all cells, since they lie by layer and not by sample. The entries therefore come out in
// layer order.
void takeEntriesOf(std::int32_t sample, std::span<const LayerCell> cells, std::vector<AppearanceEntry>& entries) {
    for (const LayerCell& cell : cells)
        if (cell.sample == sample) entries.push_back({cell.layer, cell.value});
}

}  // namespace

// `query` must hold one value per feature weight. The result is cleared first, so that after a
// failure nothing of the last frame is left; clearing keeps the capacity of the lists.
bool AppearanceModel::predict(const float* query, bool useTransitions, AppearancePrediction& prediction) {
    prediction.opacity.clear();
    prediction.visibility.clear();
    prediction.blend.clear();
    prediction.transitionId = kNoTransition;
    prediction.winnerWeight = 0;
    prediction.settled = false;
    if (!query || !weighSamples(query)) return false;

    if (useTransitions) {
        // Has to run before shapeWeights, which reads the masses for the pair curves.
        weighTransitions();
        shapeWeights(Look::opacity, shapedWeights_);
    }
    // With transitions this refers to the buffer that predictSwitchesWithTransitions fills anew,
    // so the opacities must be blended before that call.
    const std::vector<double>& weights = useTransitions ? shapedWeights_ : weights_;
    forEachLayer(opacities_, [&](std::span<const LayerCell> cells) {
        double blended = 0, weight = 0;
        for (const LayerCell& cell : cells) {
            blended += weights[std::size_t(cell.sample)] * cell.value;
            weight += weights[std::size_t(cell.sample)];
        }
        // Dividing by the weight of the layer's own samples keeps a layer that few samples mention
        // at full strength: 0.2 from one sample of weight 0.5 stays 0.2. A layer without any
        // weight is left out.
        if (weight > 0) prediction.opacity.push_back({cells.front().layer, float(blended / weight)});
    });

    if (useTransitions) {
        predictSwitchesWithTransitions(prediction);
    } else {
        predictSwitches(prediction);
    }
    return true;
}

// Fills nearness_ and weights_.
bool AppearanceModel::weighSamples(const float* query) {
    const std::size_t samples = sampleTransitions_.size(), features = featureWeights_.size();
    if (samples == 0) return false;
    nearness_.assign(samples, 1.0);
    weights_.assign(samples, 1.0);
    // A single sample has the weight 1 wherever the query lies, so its distance is not computed.
    if (samples == 1) return true;

    // Features lie sample after sample without gaps; the pointer runs on through both loops.
    const double* feature = features_.data();
    for (std::size_t sample = 0; sample < samples; ++sample) {
        double distance = 0;
        for (std::size_t i = 0; i < features; ++i, ++feature) {
            const double difference = query[i] - *feature;
            distance += featureWeights_[i] * difference * difference;
        }
        nearness_[sample] = sampleBiases_[sample] - distance / bandwidth_;
    }
    // Taking off the largest exponent makes the nearest sample exactly 1 and keeps far queries
    // from rounding all to 0: -1000 and -1001 become 1 and 0.368.
    const double nearest = *std::max_element(nearness_.begin(), nearness_.end());
    double sum = 0;
    for (double& nearness : nearness_) sum += nearness = std::exp(nearness - nearest);
    // Written as a negation so that a NaN sum is refused too.
    if (!(sum > 0)) return false;
    for (std::size_t sample = 0; sample < samples; ++sample) weights_[sample] = nearness_[sample] / sum;
    return true;
}

void AppearanceModel::weighTransitions() {
    for (TransitionMass& each : masses_) each.mass = 0;
    for (std::size_t sample = 0; sample < sampleTransitions_.size(); ++sample) {
        if (sampleTransitions_[sample] < 0) continue;
        // masses_ must be sorted by transition and hold an entry for each id of 0 or more among
        // the samples, as the result is used without a check.
        const auto found = std::lower_bound(
            masses_.begin(), masses_.end(), sampleTransitions_[sample],
            [](const TransitionMass& each, std::int32_t transition) { return each.transition < transition; });
        // Adds nearness, not normalised weight, so a mass can exceed 1 when several samples share
        // a transition.
        found->mass += nearness_[sample];
    }
}

double AppearanceModel::massOf(std::int32_t transition) const {
    const auto found = std::lower_bound(
        masses_.begin(), masses_.end(), transition,
        [](const TransitionMass& each, std::int32_t wanted) { return each.transition < wanted; });
    // A transition that no sample has counts as 0, so its pair curves have no effect.
    return found != masses_.end() && found->transition == transition ? found->mass : 0;
}

// Null both for a sample without a transition and for a transition that has no settings.
const AppearanceTransition* AppearanceModel::transitionOf(std::size_t sample) const {
    if (sampleTransitions_[sample] == kNoTransition) return nullptr;
    const auto found = transitions_.find(sampleTransitions_[sample]);
    return found == transitions_.end() ? nullptr : &found->second;
}

// A sample's weight after its transition's curves.
double AppearanceModel::shapeWeight(std::size_t sample, Look look) const {
    const double weight = weights_[sample];
    const AppearanceTransition* transition = transitionOf(sample);
    if (!transition) return weight;

    // Opacity falls back on the switch curve, but the pair curves below have no such fallback.
    const bool ownOpacity = look == Look::opacity && !transition->opacityCurve.empty();
    const UnitCurve& curve = ownOpacity ? transition->opacityCurve : transition->switchCurve;
    const double shaped = curve.empty() ? weight : curve.valueAt(float(weight));

    const auto& pairCurves = look == Look::opacity ? transition->opacityPairCurves : transition->switchPairCurves;
    double others = 0, shapedByOthers = 0;
    for (const auto& [other, pairCurve] : pairCurves) {
        const double mass = other == sampleTransitions_[sample] ? 0 : massOf(other);
        if (!(mass > 0)) continue;
        others += mass;
        shapedByOthers += mass * pairCurve.valueAt(float(weight));
    }
    // Up to a total of 1, the other transitions take their share and the own curve keeps the rest:
    // a mass of 0.4 mixes 0.6 of the own curve with 0.4 of the pair curve. Beyond 1 the own curve
    // drops out and the pair curves are averaged by mass.
    return others > 1 ? shapedByOthers / others : (1 - others) * shaped + shapedByOthers;
}

void AppearanceModel::shapeWeights(Look look, std::vector<double>& shaped) const {
    shaped.resize(weights_.size());
    double sum = 0;
    for (std::size_t sample = 0; sample < shaped.size(); ++sample)
        sum += shaped[sample] = std::max(shapeWeight(sample, look), 0.0);
    // When the curves shape nearly everything to 0, the plain weights apply, so the division below
    // stays meaningful.
    if (!(sum > kLeastShapedSum)) {
        shaped = weights_;
        return;
    }
    for (double& weight : shaped) weight /= sum;
}

// Every layer by the majority of its samples.
void AppearanceModel::predictSwitches(AppearancePrediction& prediction) const {
    forEachLayer(visibilities_, [&](std::span<const LayerCell> cells) {
        double visible = 0, all = 0;
        for (const LayerCell& cell : cells) {
            const double weight = weights_[std::size_t(cell.sample)];
            all += weight;
            // Any value other than 0 counts as visible.
            if (cell.value != 0) visible += weight;
        }
        if (all > 0) prediction.visibility.push_back({cells.front().layer, visible / all >= 0.5 ? 1.0f : 0.0f});
    });

    forEachLayer(blends_, [&](std::span<const LayerCell> cells) {
        float chosen = -1;
        double chosenWeight = -1;
        double weight = 0;
        for (std::size_t i = 0; i < cells.size(); ++i) {
            // Sums the weight of a run of equal values, so equal values of a layer must be
            // neighbours. Values 2, 3, 3 with weights 0.4, 0.3, 0.3 give 2 a weight of 0.4 and 3
            // one of 0.6, and 3 wins.
            const bool sameValue = i > 0 && cells[i].value == cells[i - 1].value;
            weight = (sameValue ? weight : 0) + weights_[std::size_t(cells[i].sample)];
            // Being strict, this keeps the earlier value on a tie.
            if (weight > chosenWeight) {
                chosen = cells[i].value;
                chosenWeight = weight;
            }
        }
        // A negative value takes part in the vote, but when it wins the layer gets no entry.
        if (chosen >= 0) prediction.blend.push_back({cells.front().layer, chosen});
    });
}

// The heaviest sample decides for all layers, once it is heavy enough.
void AppearanceModel::predictSwitchesWithTransitions(AppearancePrediction& prediction) {
    shapeWeights(Look::switches, shapedWeights_);
    // On a tie the first of the heaviest samples wins.
    const auto heaviest = std::max_element(shapedWeights_.begin(), shapedWeights_.end());
    const auto winner = std::size_t(heaviest - shapedWeights_.begin());
    const AppearanceTransition* transition = transitionOf(winner);
    const AppearanceTransition defaults;
    const AppearanceTransition& rules = transition ? *transition : defaults;

    prediction.transitionId = sampleTransitions_[winner];
    prediction.winnerWeight = float(*heaviest);
    prediction.settled = prediction.winnerWeight >= rules.settleThreshold;
    const auto sample = static_cast<std::int32_t>(winner);
    // Below a threshold the list stays empty, while the id and weight of the winner are still
    // reported.
    if (prediction.winnerWeight >= rules.visibilityThreshold)
        takeEntriesOf(sample, visibilities_, prediction.visibility);
    if (prediction.winnerWeight >= rules.blendThreshold) takeEntriesOf(sample, blends_, prediction.blend);
}

}  // namespace Vantor::Core
