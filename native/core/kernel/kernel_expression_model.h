// Turns a tracked face into displacements of cage nodes, by blending what the artist posed for other
// tracked faces.
//
// A keyframe pairs one tracker input (3-D cloud points and named feature values) with the
// displacements of all nodes. Regions of nodes are blended independently of each other.
//
// Order of use: keyframes, regions, local points of single regions, then train or import a fit, then
// predict. Float counts count floats: three per cloud point, two per node. A null array is refused
// even when its count is 0.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "native/core/kernel/kernel_region_fit.h"
#include "native/core/kernel/transition_warps.h"
#include "native/core/kernel/weight_smoothing.h"

namespace Vantor::Core {

// One call at a time.
class KernelExpressionModel {
public:
    // The index of the new keyframe, or -1 when its sizes differ from the first one's. Regions must be
    // set again afterwards.
    std::int32_t addKeyframe(const float* cloud, std::int32_t cloudFloatCount, const float* features,
                             std::int32_t featureCount, const float* deltas, std::int32_t deltaFloatCount);
    void clearKeyframes();

    // Splits the nodes into regions and starts each with an untrained fit. A region looks at the
    // `localPointCount` cloud points that move most like its nodes. False when the counts do not fit
    // the keyframes, a node names no region, or the regions would take unreasonably much memory.
    bool setRegions(const std::int32_t* nodeRegion, std::int32_t nodeCount, std::int32_t regionCount,
                    std::int32_t localPointCount);
    // Chooses a region's cloud points by hand and starts its fit anew.
    bool setRegionLocalPoints(std::int32_t region, const std::int32_t* points, std::int32_t count);

    // Trains every region on the keyframes. Returns the mean error, in the unit of the displacements, of
    // predicting each keyframe from the others; -1 when nothing was trained.
    // `proceed` is told the share that is done and may end it, with -1 and half of the regions trained.
    float fitMetric(std::int32_t iterations, const std::function<bool(float share)>& proceed = {});
    // How much it counts in training that a keyframe's own input brings back its own pose.
    void setFitSelfWeight(float weight) { fitSelfWeight_ = weight > 0 ? weight : 0; }

    // The trained numbers as one array, to be imported into a model with the same keyframes and
    // regions. Returns the length, also when `values` is null or too small and nothing is written; -1
    // without a fit.
    std::int32_t exportFit(float* values, std::int32_t capacity) const;
    // False, and nothing changed, when the fit belongs to other keyframes or regions.
    bool importFit(const float* values, std::int32_t count);

    // Writes dx, dy of every node and returns how many floats that are; -1 when the input does not fit
    // the keyframes or `capacity` is too small. `seconds` is a clock that never runs backwards.
    std::int32_t predict(const float* cloud, std::int32_t cloudFloatCount, const float* features,
                         std::int32_t featureCount, float* deltas, std::int32_t capacity,
                         double seconds = monotonicSeconds());
    // The same from weights made elsewhere: regionCount rows of keyframeCount weights, used as they are.
    std::int32_t predictFromWeights(const float* weights, std::int32_t regionCount, std::int32_t keyframeCount,
                                    float* deltas, std::int32_t capacity);
    // The keyframe weights that a region would use, neither smoothed nor warped. Returns their number or -1.
    std::int32_t regionWeightsFor(std::int32_t region, const float* cloud, std::int32_t cloudFloatCount,
                                  const float* features, std::int32_t featureCount, float* weights,
                                  std::int32_t capacity) const;

    // Of the last `predict`, one value per keyframe; return how many were written. A similarity is the
    // highest of any region; 1 is the best match.
    std::int32_t lastRegionWeights(std::int32_t region, float* weights, std::int32_t capacity) const;
    std::int32_t lastSims(float* similarities, std::int32_t capacity) const;

    // `minCutoff` in Hz.
    void setWeightSmoothing(bool enabled, float minCutoff, float beta) {
        smoothing_.configure(enabled, minCutoff, beta);
    }
    void setTransitionEnabled(bool enabled) { transitionEnabled_ = enabled; }
    // Points are (x, y) pairs; none clear the warp. False for keyframes that don't exist.
    bool setKeyframeWarp(std::int32_t keyframe, const float* points, std::int32_t pointCount);
    bool setPairWarp(std::int32_t keyframe, std::int32_t source, const float* points, std::int32_t pointCount);
    void clearPairWarps() { warps_.clearPairWarps(); }

    bool isReady() const { return fitted_ && !keyframes_.empty(); }
    std::int32_t keyframeCount() const { return static_cast<std::int32_t>(keyframes_.size()); }
    std::int32_t regionCount() const { return static_cast<std::int32_t>(regions_.size()); }
    std::int32_t featureCount() const { return featureCount_; }
    std::int32_t nodeCount() const { return nodeCount_; }
    // Both return the number written, or -1.
    std::int32_t regionLocalPoints(std::int32_t region, std::int32_t* points, std::int32_t capacity) const;
    std::int32_t regionGlobalWeights(std::int32_t region, float* weights, std::int32_t capacity) const;

private:
    struct Keyframe {
        std::vector<float> cloud;
        std::vector<float> features;
        std::vector<float> deltas;
    };

    // What one region makes of an input, with the buffers that this takes.
    struct RegionAnswer {
        std::vector<float> weights;       // of the keyframes; they sum to 1
        std::vector<float> similarities;  // of the keyframes; the best has 1
        std::vector<float> coordinateWeights;
        std::vector<float> logits;
    };

    std::int32_t cloudPointCount() const { return cloudFloatCount_ / 3; }
    std::int32_t deltaFloatCount() const { return 2 * nodeCount_; }
    bool hasRegion(std::int32_t region) const { return region >= 0 && region < regionCount(); }
    bool hasKeyframe(std::int32_t keyframe) const { return keyframe >= 0 && keyframe < keyframeCount(); }
    bool takesInput(const float* cloud, std::int32_t cloudFloatCount, const float* features,
                    std::int32_t featureCount) const;
    bool takesDeltas(const float* deltas, std::int32_t capacity) const;

    void arrangeKeyframes();
    void collectDeltas(KernelRegionFit& region) const;
    void startFit(KernelRegionFit& region, std::vector<std::int32_t> localPoints) const;
    std::size_t fitFloats(std::size_t localPointCount) const;

    void compare(const KernelRegionFit& region, const float* cloud, const float* features, RegionAnswer& answer) const;
    void shapeWeights(std::size_t region);
    void blend(const KernelRegionFit& region, const float* weights, float* deltas);

    std::int32_t cloudFloatCount_ = 0;
    std::int32_t featureCount_ = 0;
    std::int32_t nodeCount_ = 0;
    std::vector<Keyframe> keyframes_;
    std::vector<KernelRegionFit> regions_;
    std::size_t regionFloats_ = 0;  // what the regions hold beyond copies of the keyframes
    bool fitted_ = false;
    float fitSelfWeight_ = 1;

    // The keyframes again, coordinate after coordinate. All regions read these, so that none needs its
    // own copy of the points it looks at.
    std::vector<float> cloudColumns_;
    std::vector<float> featureColumns_;
    // Mean squared difference between two keyframes, by coordinate.
    std::vector<float> cloudSpread_;
    std::vector<float> featureSpread_;

    WeightSmoothing smoothing_;
    TransitionWarps warps_;
    bool transitionEnabled_ = false;

    std::vector<float> lastSims_;
    std::vector<std::vector<float>> lastRegionWeights_;
    RegionAnswer answer_;
    std::vector<float> rawWeights_;
    std::vector<float> regionDeltas_;
};

}  // namespace Vantor::Core
