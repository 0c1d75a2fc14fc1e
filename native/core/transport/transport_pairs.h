// Carries a layer (the child) along with the layers that it rides on (its parents): every vertex of the
// child lies in a triangle of the parent and follows it.
//
// Points are (x, y) pairs of floats, counts count points, indices are three a triangle, affines six
// floats (a, b, tx, c, d, ty) from the layer's own space to the document's.
#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <mutex>
#include <optional>
#include <unordered_map>
#include <vector>

#include "native/core/plane/plane.h"

namespace Vantor::Core {

class TransportPairs {
public:
    // Binds a child to a parent, in place of an earlier binding of the two. `bindPose`: the child's
    // vertices when it was bound; `parentTriangle`: the parent's triangle around each of them, or
    // negative; `weights`: those of its three corners. `indices` are the CHILD's triangles. False for
    // null arrays or no vertices.
    bool uploadPair(std::int32_t child, std::int32_t parent, const float* bindPose, std::int32_t vertexCount,
                    const std::int32_t* parentTriangle, const float* weights, const std::int32_t* indices,
                    std::int32_t indexCount);

    // Where a parent's vertices are now. The rest points and triangles are read only when their counts
    // differ from the last ones, `current` only when that or `revision` does (0 or more). Parents that had a frame before
    // may be set side by side.
    bool setParentFrame(std::int32_t parent, const float* rest, const std::int32_t* indices, std::int32_t indexCount,
                        std::int32_t vertexCount, const float* current, std::int32_t revision);

    // Whether the parent has a frame, and of this revision.
    bool hasParentFrame(std::int32_t parent) const { return frames_.contains(parent); }
    bool isParentFrame(std::int32_t parent, std::int32_t revision) const;

    // Where the child's vertices are by its own doing, before anything carries it. Read only when
    // `revision` or the count differs from the last one. Children that had points before may be set side by side.
    bool setChildExpression(std::int32_t child, const float* points, std::int32_t count, std::int32_t revision);

    // `none`: the child as if it did not move by itself.
    enum class Own { asSet, none };
    // The child's vertices as that parent carries them, valid until the next call for the same two.
    // Null when something of them is missing or the child's affine can't be inverted. Different pairs may
    // be carried on different threads at once.
    const float* transport(std::int32_t child, std::int32_t parent, const float* childAffine, const float* parentAffine,
                           Own own = Own::asSet);

    // Adds to each vertex of the child the point where it lies on the given parent points (for
    // displacements: its displacement), through the 2 x 2 matrix.
    bool addBarycentric(std::int32_t child, std::int32_t parent, const float* parentPoints, std::int32_t parentCount,
                        const float* matrix, float* childPoints, std::int32_t childCount) const;

    // 0 when absent.
    std::int32_t pairVertexCount(std::int32_t child, std::int32_t parent) const;
    // Each change of these gives them a number that no state before had; 0 when absent.
    std::uint64_t childExpressionVersion(std::int32_t child) const;
    std::uint64_t parentFrameVersion(std::int32_t parent) const;
    std::uint64_t pairVersion(std::int32_t child, std::int32_t parent) const;

    // Forgets the child's points and its pairs; the parents stay.
    void releaseChild(std::int32_t child);
    void clear();

private:
    using Triangle = std::array<std::int32_t, 3>;  // corner 0 is negative for one that names a missing vertex

    struct alignas(32) ParentTriangle {
        Triangle corners;
        std::optional<Matrix2> restInverse;  // see restInverseOf()
    };

    struct ParentFrame {
        std::int32_t indexCount = 0;
        std::vector<float> rest;
        std::vector<ParentTriangle> triangles;
        std::vector<float> current;
        std::int32_t revision = -1;
        std::uint64_t version = 0;

        // What the children share is made by the first one that needs it, under the lock.
        std::mutex mutex;
        std::uint64_t motionVersion = 0;
        std::optional<Affine2> motion;  // of the parent as a whole

        bool hasTriangle(std::int32_t triangle) const {
            return triangle >= 0 && triangle < static_cast<std::int32_t>(triangles.size()) &&
                   triangles[triangle].corners[0] >= 0;
        }
        void makeMotion();
    };

    // Where a vertex of the child lies on the parent.
    struct Place {
        std::int32_t triangle = -1;
        std::array<float, 3> weights{};  // of its corners
    };

    // A vertex of the child on its way.
    struct CarriedVertex {
        Vector2 point;  // where the parent brings it
        Vector2 own;    // where it is by its own doing
        float turn [[gnu::vector_size(16)]];  // how the parent is deformed around it: a matrix, column by column
    };

    struct ChildExpression {
        std::vector<float> points;
        std::int32_t revision = 0;
        std::uint64_t version = 0;
    };

    struct Pair {
        std::vector<float> bindPose;
        std::vector<Place> places;
        // Each triangle of the child holds its corners together: the first that lies on the parent is the anchor of the
        // other two.
        std::vector<std::int32_t> anchors;     // of each vertex, one vertex after another
        std::vector<std::int32_t> anchorEnds;  // for each vertex
        std::uint64_t version = 0;
        bool unbound = true;  // no vertex lies in a triangle of the parent
        std::vector<float> output;

        std::int32_t vertexCount() const { return static_cast<std::int32_t>(places.size()); }
    };

    static std::uint64_t keyOf(std::int32_t child, std::int32_t parent) {
        return std::uint64_t{static_cast<std::uint32_t>(child)} << 32 | static_cast<std::uint32_t>(parent);
    }
    static std::vector<Triangle> trianglesOf(const std::int32_t* indices, std::int32_t indexCount,
                                             std::int32_t vertexCount);
    static void joinNeighbours(Pair& pair, const std::vector<Triangle>& triangles);
    // The matrix of a triangle's edges, inverted; none for a triangle without an area.
    static std::optional<Matrix2> restInverseOf(const Triangle& triangle, const float* rest);
    // `points`: the child's, by its own doing.
    static void carryWhole(Pair& pair, const ParentFrame& frame, const std::vector<float>& points,
                           const Affine2& childAffine, const Affine2& parentAffine);
    static void carryVertices(const Pair& pair, const ParentFrame& frame, const std::vector<float>& points,
                              const Affine2& childAffine, const Affine2& parentAffine, CarriedVertex* carried);
    static void smooth(Pair& pair, const CarriedVertex* carried);

    std::unordered_map<std::int32_t, ParentFrame> frames_;
    std::unordered_map<std::int32_t, ChildExpression> expressions_;
    std::unordered_map<std::uint64_t, Pair> pairs_;
    std::atomic<std::uint64_t> lastVersion_ = 0;
};

}  // namespace Vantor::Core
