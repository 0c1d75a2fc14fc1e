// Takes the tracker's jitter out of keyframe weights while fast changes still pass (one-euro filter).
#pragma once

#include <cstddef>
#include <limits>
#include <optional>
#include <span>
#include <vector>

namespace Vantor::Core {

double monotonicSeconds();

struct WeightFilterState {
    // Not finite: the next value passes as it is. So a broken tracker frame is forgotten at once.
    float value = std::numeric_limits<float>::quiet_NaN();
    float derivative = 0;  // per second
};

class WeightSmoothing {
public:
    // Switching on starts afresh; later calls keep what the filters have seen. `minCutoff` in Hz.
    void configure(bool enabled, float minCutoff, float beta);
    void reset();
    bool enabled() const { return enabled_; }

    // Once per prediction, before its regions.
    void beginFrame(double seconds, std::size_t regionCount);
    // In place; the weights no longer sum to 1.
    void smoothWeights(std::size_t region, std::span<float> weights);
    void smoothSimilarities(std::size_t region, std::span<float> similarities);

private:
    struct RegionFilters {
        std::vector<WeightFilterState> weights;
        std::vector<WeightFilterState> similarities;
    };

    void follow(std::vector<WeightFilterState>& states, std::span<float> values) const;
    float follow(WeightFilterState& state, float value) const;

    bool enabled_ = false;
    float minCutoff_ = 1.0f;
    float beta_ = 0.05f;
    std::optional<double> lastTime_;
    float step_ = 0;  // seconds
    std::vector<RegionFilters> regions_;
};

}  // namespace Vantor::Core
