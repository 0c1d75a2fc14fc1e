// Scatters points over a picture so that they keep a distance from each other.
#pragma once

#include <cstdint>
#include <random>
#include <vector>

#include "native/core/triangulation/predicates.h"

namespace Vantor::Core {

// Random numbers that are the same on every machine and with every standard library: artists keep
// rigs that hang on the meshes made from them.
class UniformSource {
public:
    explicit UniformSource(std::uint32_t seed) : bits_(seed) {}

    double between(double low, double high) {
        const std::uint32_t fine = std::uint32_t(bits_()), coarse = std::uint32_t(bits_());
        return low + (high - low) * ((coarse * 0x1p21 + (fine >> 11)) * 0x1p-53);
    }

private:
    std::mt19937 bits_;
};

class SpacedPointSampler {
public:
    // `spacing` is the least radius that will be asked for.
    SpacedPointSampler(std::int32_t width, std::int32_t height, double spacing, UniformSource& random);

    // Adds the point, moved by a little chance, unless another one lies within the radius or it lies
    // far outside the picture.
    bool tryInsert(double x, double y, double radius);

    // Adds the point as it is and gives its index.
    std::int32_t insertFixed(double x, double y);

    // A point never moves or leaves.
    const std::vector<PlanePoint>& points() const { return points_; }

private:
    std::int64_t cellOf(double place) const;
    bool holdsCell(std::int64_t column, std::int64_t row) const;
    std::int32_t& newestIn(std::int64_t column, std::int64_t row);

    double spacing_;
    std::int64_t columns_, rows_;
    UniformSource& random_;
    std::vector<PlanePoint> points_;
    // The points of a cell are a chain from the newest to the oldest.
    std::vector<std::int32_t> newest_, older_;
};

}  // namespace Vantor::Core
