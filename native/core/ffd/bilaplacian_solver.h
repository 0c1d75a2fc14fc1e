// Bends a triangle mesh as smoothly as it can while some of its vertices are held: the displacements
// with the least bi-Laplacian energy. Made once for a mesh and a set of held vertices, then quick.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

#include "native/core/ffd/loop_geometry.h"

namespace Vantor::Core {

class BiLaplacianSolver {
public:
    BiLaplacianSolver();
    ~BiLaplacianSolver();
    BiLaplacianSolver(BiLaplacianSolver&&) noexcept;
    BiLaplacianSolver& operator=(BiLaplacianSolver&&) noexcept;

    // True when it can solve. Vertices that no sound triangle joins to a held one stay where they are.
    bool precompute(std::span<const Point> rest, std::span<const Triangle> triangles,
                    std::span<const std::int32_t> held);
    bool ready() const { return problem_ != nullptr; }

    // One coordinate of the displacements, one value a vertex: takes those of the held vertices and 0 for
    // all others, and fills in the others. Several threads may solve at once.
    void solve(std::span<double> displacements) const;

    std::size_t memoryBytes() const;

private:
    struct Problem;
    std::unique_ptr<Problem> problem_;  // null until ready
};

}  // namespace Vantor::Core
