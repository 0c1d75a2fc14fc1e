#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <span>
#include <vector>

#include <QPointF>

namespace quillo {

class Cage;

/// Curves that run through the control points of cages, as the engine takes them.
struct CageLoops {
    std::vector<float> points{};         // x, y pairs of all curves, one after another
    std::vector<std::int32_t> sizes{};   // points in each curve
    std::vector<std::int32_t> closed{};  // 1 for a closed curve, 0 for an open one

    bool empty() const { return sizes.empty(); }
};

/// Which curves a cage's edges form. Found once from the cage at rest: moving its points bends the curves,
/// and never makes others of them.
class CageOutline {
public:
    explicit CageOutline(const Cage& cage);

    const std::vector<std::vector<int>>& loops() const { return loops_; }    // faces, as point indices
    const std::vector<std::vector<int>>& chains() const { return chains_; }  // what lies on no face
    bool empty() const { return loops_.empty() && chains_.empty(); }

    /// Adds the curves for these positions of the cage's points.
    void sample(std::span<const QPointF> positions, CageLoops& into) const;

private:
    using Edge = std::array<int, 2>;  // the lower index first

    void findLoops(const Cage& cage, const std::vector<std::vector<int>>& neighbours);
    void findChains(const Cage& cage);

    std::vector<std::vector<int>> loops_;
    std::vector<std::vector<int>> chains_;
    std::map<Edge, int> loopsOnEdge_;
    std::vector<char> smooth_;  // by point: the curve runs on through it without a corner
};

}  // namespace quillo
