// A unified layer is a mesh that stands for several member layers, drawn as pictures of their own.
// Every vertex of a member lies in a triangle of the unified mesh: so members follow whatever moves the
// unified layer, and an edit of one member is carried back to the unified layer's cage.
//
// Points are (x, y) pairs of floats, counts count points.
#pragma once

#include <cstdint>
#include <map>
#include <utility>
#include <vector>

#include "native/core/ffd/dense_basis.h"

namespace Vantor::Core {

class MemberBindings {
public:
    // In place of an earlier binding of the two. Per vertex of the member: the three vertices of the
    // unified mesh around it (the first one negative for none) and their weights. False for null arrays
    // or no vertices.
    bool upload(std::int32_t unified, std::int32_t member, const std::int32_t* triangleVertices, const float* weights,
                std::int32_t vertexCount);

    // Places the member's vertices on the unified layer's points, through the affine (a, b, tx, c, d,
    // ty). Vertices that lie in no triangle are left as they are. False, with nothing written, for a
    // binding that is missing or of another size.
    bool evaluate(std::int32_t unified, std::int32_t member, const float* unifiedPoints, std::int32_t unifiedCount,
                  const float* affine, float* memberPoints, std::int32_t memberCount) const;

    // The same for displacements, which are added to the member's points.
    bool displace(std::int32_t unified, std::int32_t member, const float* unifiedDisplacements,
                  std::int32_t unifiedCount, const float* affine, float* memberPoints, std::int32_t memberCount) const;

    // The displacements of the unified layer's control points that come closest to moving the member
    // from `before` to `after`. `matrix`: 2 x 2, row by row, from the member's space to the unified
    // layer's. A higher regularisation keeps control points nearer to rest. False, with nothing written,
    // when no bound vertex moves or there is no solution.
    //
    // Quick as long as the same vertices move. Different pairs may be fitted on different threads at once.
    bool fitSibling(const DenseBasis& unifiedBasis, std::int32_t unified, std::int32_t member, const float* before,
                    const float* after, std::int32_t memberCount, const float* matrix, float regularisation,
                    float* displacements, std::int32_t controlCount);

    // Every binding in which the layer takes part.
    void release(std::int32_t layer);
    void clear() { bindings_.clear(); }

private:
    struct Binding {
        std::vector<std::int32_t> triangleVertices;
        std::vector<float> weights;

        // The last sibling fit, and the member's vertices that moved in it.
        std::vector<std::int32_t> fitVertices;
        SampleFitSystem fitSystem;

        std::int32_t vertexCount() const { return static_cast<std::int32_t>(weights.size() / 3); }
    };

    // Calls place(vertex, point) for each vertex of the member that lies in a triangle.
    template <class Place>
    bool eachPlace(std::int32_t unified, std::int32_t member, const float* unifiedPoints, std::int32_t unifiedCount,
                   std::int32_t memberCount, Place place) const;

    std::map<std::pair<std::int32_t, std::int32_t>, Binding> bindings_;  // by unified layer and member
};

}  // namespace Vantor::Core
