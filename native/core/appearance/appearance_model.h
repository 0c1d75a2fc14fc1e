// Predicts how layers look (opacity, visibility, blend mode) at a point of the rig's control space, from
// samples at which the artist authored it.
//
// Every sample counts by its nearness to the point. Training learns what "near" means, by predicting each
// sample's opacities from the others. Samples may belong to transitions, whose curves and thresholds say when
// the look switches and how opacity fades.
#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <vector>

#include "native/core/appearance/layer_cell.h"
#include "native/core/clip/unit_curve.h"

namespace Vantor::Core {

constexpr std::int32_t kNoTransition = -1;

struct AppearanceEntry {
    std::int32_t layer = 0;
    float value = 0;

    friend bool operator==(const AppearanceEntry&, const AppearanceEntry&) = default;
};

struct AppearanceSample {
    std::vector<float> features = {};  // where in the control space it was authored
    std::vector<AppearanceEntry> opacityEntries = {};
    std::vector<AppearanceEntry> visibilityEntries = {};  // 0 or 1
    std::vector<AppearanceEntry> blendEntries = {};       // index of a blend mode
    std::int32_t transitionId = kNoTransition;
};

// Curves turn a sample's weight, 0 to 1, into the weight that it gets. Pair curves, by the id of the other
// transition, take the curve's place while samples of that transition are near too.
struct AppearanceTransition {
    UnitCurve switchCurve = {};  // for visibility and blend mode, and for opacity too unless it has its own
    UnitCurve opacityCurve = {};
    float visibilityThreshold = 0.5f;  // weight from which the winning sample sets the visibility
    float blendThreshold = 0.5f;
    float settleThreshold = 0.5f;
    std::map<std::int32_t, UnitCurve> switchPairCurves = {};
    std::map<std::int32_t, UnitCurve> opacityPairCurves = {};
};

// Entries ascend by layer; only what was predicted is listed.
struct AppearancePrediction {
    std::vector<AppearanceEntry> opacity;
    std::vector<AppearanceEntry> visibility;
    std::vector<AppearanceEntry> blend;
    // Only with transitions: the heaviest sample's transition and weight, and whether it has settled.
    std::int32_t transitionId = kNoTransition;
    float winnerWeight = 0;
    bool settled = false;
};

enum class AppearanceFit : std::int32_t {
    nothingToTrain = 0,
    singleSample = 1,
    trained = 2,
    nothingMeasurable = 3,  // no two samples give the same layer an opacity, or no iteration was asked for
};

// How models that come with a file are trained.
constexpr std::int32_t kTrainingIterations = 400;
constexpr float kTrainingRate = 0.08f;

// One call at a time.
class AppearanceModel {
public:
    // Replaces the samples and forgets the training; transitions stay. Features are cut or filled with zeros
    // to `featureCount`.
    void setSamples(std::int32_t featureCount, std::span<const AppearanceSample> samples);

    // `error`, which may be null, gets the root mean square error of the predicted opacities in the last
    // iteration.
    AppearanceFit fit(std::int32_t iterations, float learningRate, float* error);
    // Lets samples reach less far until each of them decides at its own place whether its layers are shown. Training
    // looks at opacities alone: a layer that a single sample shows would stay hidden there, outvoted by the others.
    void settleVisibility();
    // Takes what `other` learned. False, and nothing changes, when it learned that from other samples.
    bool adoptTraining(const AppearanceModel& other);

    // `query` holds featureCount() values. False when there are no samples or no sample gets any weight. A
    // prediction that is given again from frame to frame needs no new memory.
    bool predict(const float* query, bool useTransitions, AppearancePrediction& prediction);

    // Replaces the transition whole, pair curves included.
    void setTransition(std::int32_t id, AppearanceTransition transition);
    AppearanceTransition transitionOrDefault(std::int32_t id) const;
    void clearTransitions() { transitions_.clear(); }

    std::int32_t featureCount() const { return featureCount_; }
    std::int32_t sampleCount() const { return static_cast<std::int32_t>(sampleTransitions_.size()); }
    // What training learned: how far a sample reaches, how much each feature counts in a distance, and how much
    // each sample is preferred.
    double bandwidth() const { return bandwidth_; }
    std::span<const double> featureWeights() const { return featureWeights_; }
    std::span<const double> sampleBiases() const { return sampleBiases_; }

private:
    enum class Look { switches, opacity };

    // The samples that belong to one transition, and how near the query is to them.
    struct TransitionMass {
        std::int32_t transition;
        double mass;
    };

    bool weighSamples(const float* query);
    void weighTransitions();
    double massOf(std::int32_t transition) const;
    const AppearanceTransition* transitionOf(std::size_t sample) const;
    double shapeWeight(std::size_t sample, Look look) const;
    void shapeWeights(Look look, std::vector<double>& shaped) const;
    void predictSwitches(AppearancePrediction& prediction) const;
    void predictSwitchesWithTransitions(AppearancePrediction& prediction);

    std::int32_t featureCount_ = 0;
    std::vector<double> features_;  // sample after sample
    std::vector<std::int32_t> sampleTransitions_;
    std::vector<LayerCell> opacities_;     // by layer, then sample
    std::vector<LayerCell> visibilities_;  // by layer, then sample
    std::vector<LayerCell> blends_;        // by layer, then value

    double bandwidth_ = 1;
    std::vector<double> featureWeights_;
    std::vector<double> sampleBiases_;
    std::map<std::int32_t, AppearanceTransition> transitions_;

    // Of the last query, one value per sample.
    std::vector<double> nearness_;  // the nearest has 1
    std::vector<double> weights_;   // the same, summing to 1
    std::vector<double> shapedWeights_;
    std::vector<TransitionMass> masses_;  // by transition
};

}  // namespace Vantor::Core
