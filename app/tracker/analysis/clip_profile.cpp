/*
 * Condenses a take into at most 1,000 steps, each with its average motion and its strongest mood.
 * Mood weights are first matched to the take's own list of shapes, so that a frame's score is a
 * plain inner product. One pass over the frames then adds motion and scores to the sums of the
 * step that the frame falls into. At the end the sums become averages, and weak moods become
 * neutral.
 */
#include "app/tracker/analysis/clip_profile.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <span>

namespace quillo {

namespace {

constexpr int kMostSteps = 1000;
constexpr double kWeakestMood = 0.18;

struct ShapeWeight {
    const char* shape;
    double weight;
};

// A mood's share of each blend shape.
constexpr ShapeWeight kJoy[]{
    {"mouthSmileLeft", 1.0}, {"mouthSmileRight", 1.0}, {"cheekSquintLeft", 0.6}, {"cheekSquintRight", 0.6}};
constexpr ShapeWeight kSadness[]{{"browInnerUp", 0.8},
                                 {"browDownLeft", 0.4},
                                 {"browDownRight", 0.4},
                                 {"mouthFrownLeft", 1.0},
                                 {"mouthFrownRight", 1.0}};
constexpr ShapeWeight kSurprise[]{{"browInnerUp", 0.7}, {"browOuterUpLeft", 0.8}, {"browOuterUpRight", 0.8},
                                  {"eyeWideLeft", 0.8}, {"eyeWideRight", 0.8},    {"jawOpen", 0.9}};
constexpr ShapeWeight kAnger[]{{"browDownLeft", 1.0},   {"browDownRight", 1.0},  {"eyeSquintLeft", 0.5},
                               {"eyeSquintRight", 0.5}, {"noseSneerLeft", 0.3},  {"noseSneerRight", 0.3},
                               {"mouthPressLeft", 0.6}, {"mouthPressRight", 0.6}};
constexpr ShapeWeight kDisgust[]{{"noseSneerLeft", 1.0},     {"noseSneerRight", 1.0}, {"mouthUpperUpLeft", 0.5},
                                 {"mouthUpperUpRight", 0.5}, {"mouthFrownLeft", 0.6}, {"mouthFrownRight", 0.6}};
constexpr ShapeWeight kFear[]{{"browInnerUp", 0.8},       {"browOuterUpLeft", 0.5}, {"browOuterUpRight", 0.5},
                              {"eyeWideLeft", 1.0},       {"eyeWideRight", 1.0},    {"mouthStretchLeft", 0.8},
                              {"mouthStretchRight", 0.8}, {"jawOpen", 0.4}};

/// In the order of EmotionId, without `neutral`. The first of equally strong moods counts.
constexpr std::array<std::span<const ShapeWeight>, 6> kMoods{kJoy, kSadness, kSurprise, kAnger, kDisgust, kFear};

/// For each mood one factor per blend shape of the take; together with the shapes' values they give its score.
using MoodFactors = std::array<std::vector<float>, kMoods.size()>;

// Weights are divided by their sum, so moods with many shapes have no advantage and a full
// expression scores 1. A shape that the take lacks still counts in the sum: without the cheeks,
// joy reaches at most 2 / 3.2 = 0.625.
MoodFactors factorsFor(const std::vector<QString>& shapes) {
    MoodFactors factors;
    for (std::size_t mood = 0; mood < kMoods.size(); ++mood) {
        factors[mood].resize(shapes.size());
        const double sum = std::accumulate(kMoods[mood].begin(), kMoods[mood].end(), 0.0,
                                           [](double total, const ShapeWeight& part) { return total + part.weight; });
        for (const auto& [name, weight] : kMoods[mood]) {
            const auto shape = std::find(shapes.begin(), shapes.end(), QLatin1StringView(name));
            if (shape != shapes.end()) factors[mood][std::size_t(shape - shapes.begin())] = float(weight / sum);
        }
    }
    return factors;
}

struct StepSums {
    double motion = 0;
    std::array<double, kMoods.size()> moods{};
    int frames = 0;
};

// Needs at least one frame in the sums, as it divides by their number.
ClipProfile::Step stepOf(const StepSums& sums) {
    const auto strongest = std::max_element(sums.moods.begin(), sums.moods.end());
    const double strength = *strongest / sums.frames;
    ClipProfile::Step step{.motion = float(sums.motion / sums.frames)};
    if (strength >= kWeakestMood) {
        // The added 1 skips `neutral`, which has no entry in `kMoods`.
        step.mood = EmotionId(strongest - sums.moods.begin() + 1);
        step.strength = float(std::min(strength, 1.0));
    }
    return step;
}

}  // namespace

ClipProfile clipProfileOf(const FrameIndex& take) {
    const qint64 frames = take.frameCount();
    // With no more steps than frames, every step gets a frame. An empty take has no steps and
    // skips the loop.
    const qint64 steps = std::min<qint64>(frames, kMostSteps);
    const MoodFactors factors = factorsFor(take.shapeNames());
    std::vector<StepSums> sums(std::size_t(steps), StepSums{});
    std::vector<float> values(take.shapeNames().size());
    // Empty for the first frame, which therefore has no motion.
    std::vector<float> before;
    for (qint64 frame = 0; frame < frames; ++frame) {
        take.readShapes(int(frame), values);
        // Spreads the frames evenly: of 2,500 frames, 0 to 2 go to step 0, and 3 and 4 to step 1.
        StepSums& step = sums[std::size_t(steps * frame / frames)];
        ++step.frames;
        float motion = 0;
        // The shape that changed most decides, so one moving part of the face is not averaged away
        // by the still ones.
        for (std::size_t i = 0; i < before.size(); ++i) motion = std::max(motion, std::abs(values[i] - before[i]));
        step.motion += double(motion);
        for (std::size_t mood = 0; mood < kMoods.size(); ++mood)
            step.moods[mood] += double(std::inner_product(values.begin(), values.end(), factors[mood].begin(), 0.0f));
        before = values;
    }
    ClipProfile profile;
    for (const StepSums& step : sums) profile.steps.push_back(stepOf(step));
    return profile;
}

}  // namespace quillo
