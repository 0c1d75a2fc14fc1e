#pragma once

#include <optional>
#include <span>
#include <vector>

namespace quillo {

/// The numbers that the engine gives for a trained kernel, part by part.
struct FitValues {
    int faceCount = 0;
    std::vector<std::span<const float>> regions{};  // what each has learned; empty for one that had no points

    /// None for numbers that are no fit. The parts lie in `values`.
    static std::optional<FitValues> read(std::span<const float> values);
};

/// The same fit for other cages: the engine takes nothing for a region that has no points any more.
std::vector<float> withoutRegions(std::span<const float> fit, const std::vector<bool>& hasPoints);
/// What these regions have learned, in this order; -1 stands for one without points.
std::vector<float> ofRegions(std::span<const float> fit, std::span<const int> regions);

}  // namespace quillo
