// Deforms a layer's mesh by loops drawn over it: closed ones (a cage's outline, the rim of an eye) and
// open chains (a brow). Vertices near a loop follow it, vertices outside stay at rest, and the rest of
// the mesh bends smoothly between them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "native/core/ffd/bilaplacian_solver.h"
#include "native/core/ffd/loop_geometry.h"

namespace Vantor::Core {

struct MeshView {
    std::span<const float> points;          // (x, y) pairs
    std::span<const std::int32_t> indices;  // three a triangle
};

// Loops given as the samples of all of them, one loop after another.
struct LoopSet {
    std::span<const float> points;         // (x, y) pairs
    std::span<const std::int32_t> sizes;   // samples of each loop
    std::span<const std::int32_t> closed;  // non-zero: closed; empty: all are
};

// What a vertex does when the loops move.
enum class VertexClass : std::uint8_t { Free = 0, Anchor = 1, Pinned = 3 };

class MultiLoopSetup {
public:
    // Binds the mesh to the loops as they stand at rest. Vertices up to `maxDepth` edges from a loop
    // follow it. Returns whether the setup is ready; until it is, the mesh stays at rest.
    bool precompute(const MeshView& mesh, const LoopSet& loops, std::int32_t maxDepth);
    bool ready() const { return solver_.ready(); }

    // Every vertex for the loops' new samples. What follows a loop that is missing, or whose sample count
    // has changed, stays at rest.
    std::vector<Point> solve(std::span<const float> loopPoints, std::span<const std::int32_t> loopSizes);
    // How much farther moved loops take each vertex along x than the loops as they were bound. `moved` holds all samples
    // `count` times; `use` gets the vertices of each time. Quick when few samples differ.
    void changesOfX(std::span<const float> moved, std::size_t count,
                    const std::function<void(std::span<const double>)>& use) const;

    std::span<const Point> restPoints() const { return rest_; }
    std::span<const VertexClass> vertexClasses() const { return classes_; }

    // One float a vertex for the kinds `kFfdField...`; false for any other kind. `deformed`: the layer's
    // vertices as they stand.
    bool readField(std::int32_t kind, std::span<const float> deformed, std::vector<float>& field) const;

    std::size_t memoryBytes() const;

private:
    // A place beside a segment of an open chain, which moves and turns with the segment.
    struct SegmentAnchor {
        std::int32_t segment = 0;
        double along = 0;   // 0 at the segment's start, 1 at its end
        double offset = 0;  // to the segment's left, in pixels
        double weight = 0;  // those of one anchor sum to 1
    };
    struct Anchor {
        std::int32_t loop = 0;
        bool isClosed = true;
        std::vector<double> weights;          // closed loop: one a sample, from the first solve on
        std::vector<SegmentAnchor> segments;  // open chain: the nearest ones
    };
    // One loop as it meets the mesh.
    struct Entry {
        std::span<const Point> samples;
        bool closed = true;
        bool used = false;                 // has enough samples
        std::vector<std::int32_t> depths;  // edges from each vertex to the loop, -1 out of reach
    };

    void bindToOneLoop(std::span<const Point> loop, std::int32_t maxDepth);
    void bindToEntries(std::vector<Entry>& entries, std::int32_t maxDepth);
    void holdVertices(const Flags& pinned);
    void weighSamples();
    std::span<const Point> boundLoop(std::int32_t loop) const;
    Point anchorTarget(const Anchor& anchor, Point rest, std::span<const Point> samples) const;
    std::vector<Point> heldDisplacements(std::span<const float> loopPoints,
                                         std::span<const std::int32_t> loopSizes) const;
    void reportSolve(std::span<const Point> displacements, std::size_t loopCount) const;

    static std::vector<SegmentAnchor> segmentAnchors(Point point, std::span<const Point> chain);

    std::vector<Point> rest_;
    std::vector<Point> samples_;         // of all loops as they were bound
    std::vector<std::size_t> loopStart_; // and one more for the end
    bool isWeighed_ = false;  // most setups never solve: their weights take most of the memory
    std::vector<Triangle> triangles_;
    std::vector<VertexClass> classes_;
    std::vector<Anchor> anchors_;
    std::vector<std::int32_t> held_;  // the anchors' vertices, then the pinned ones, each ascending
    bool manyLoops_ = false;
    BiLaplacianSolver solver_;
};

}  // namespace Vantor::Core
