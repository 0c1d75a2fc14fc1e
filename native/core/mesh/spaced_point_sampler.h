// Scatters points over a picture so that they keep a distance from each other.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "native/core/triangulation/predicates.h"

namespace Vantor::Core {

// Random numbers that are the same on every machine and with every standard library: artists keep
// rigs that hang on the meshes made from them. The bits are those of std::mt19937, which works them out one by one.
class UniformSource {
public:
    explicit UniformSource(std::uint32_t seed);

    double between(double low, double high) {
        const std::uint32_t fine = next(), coarse = next();
        return low + (high - low) * ((coarse * 0x1p21 + (fine >> 11)) * 0x1p-53);
    }

private:
    static constexpr std::size_t kSize = 624;

    std::uint32_t next() {
        if (used_ == kSize) refill();
        return bits_[used_++];
    }
    void refill();

    std::array<std::uint32_t, kSize> state_, bits_;
    std::size_t used_ = kSize;
};

class SpacedPointSampler {
public:
    // `spacing` is the least radius that will be asked for.
    SpacedPointSampler(std::int32_t width, std::int32_t height, double spacing, UniformSource& random);

    // Adds the point, moved by a little chance, unless another one lies within the radius or it lies
    // far outside the picture.
    bool tryInsert(double x, double y, double radius) { return tryInsertAt(jittered({x, y}), radius); }
    // The same in two steps. Which numbers are drawn doesn't depend on what becomes of a point, so that many can be drawn
    // ahead.
    PlanePoint jittered(PlanePoint point);
    bool tryInsertAt(PlanePoint point, double radius);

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
