/*
 * Checks boundaryLoops on index lists small enough to trace by hand, among them an empty one,
 * leftover indices, and two triangles whose shared edge must vanish from the outline.
 */
#include "app/engine/session/boundary_loops.h"

#include <gmock/gmock.h>

namespace quillo {

TEST(BoundaryLoops, FollowTheTriangles) {
    const struct {
        std::vector<std::uint16_t> indices;
        std::vector<int> loops;
    } cases[] = {
        {{}, {}},
        {{0, 1}, {}},
        {{0, 1, 2, 2, 1, 3}, {0, 1, 3, 2}},
        {{0, 1, 2, 3, 4, 5, 0}, {0, 1, 2, -1, 3, 4, 5}},
        {{0, 1, 2, 0, 3, 4}, {0, 1, 2, -1, 3, 4, 0}},  // two that touch in a point
    };
    for (const auto& [indices, loops] : cases) EXPECT_EQ(boundaryLoops(indices), loops);
}

}  // namespace quillo
