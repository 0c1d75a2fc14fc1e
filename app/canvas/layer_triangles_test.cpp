/*
 * Checks the triangle lists on meshes of a few points, with limits tried from both sides and with
 * indices that make no valid triangle.
 */
#include "app/canvas/layer_triangles.h"

#include <gmock/gmock.h>

namespace quillo {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::vector<std::uint16_t> kept(const std::vector<float>& rest, const std::vector<float>& positions,
                                const std::vector<std::uint16_t>& indices) {
    std::vector<std::uint16_t> result;
    dropStretchedTriangles(rest, positions, indices, positions.size() / 2, result);
    return result;
}

TEST(LayerTriangles, DropsThoseStretchedMoreThanSixTimes) {
    const std::vector<float> rest{0, 0, 1, 0, 0, 1};
    // Moves only the second point, so the edge from the first to it alone decides: 5.9 squared is
    // 34.81, below 36, and 6.01 squared is 36.12.
    const auto stretched = [](float length) { return std::vector<float>{0, 0, length, 0, 0, 1}; };
    EXPECT_THAT(kept(rest, stretched(5.9f), {0, 1, 2}), ElementsAre(0, 1, 2));
    EXPECT_THAT(kept(rest, stretched(6.01f), {0, 1, 2}), IsEmpty());
    EXPECT_THAT(kept({}, stretched(100), {0, 1, 2}), ElementsAre(0, 1, 2));
    // All points coincide at rest, so no edge has a length to compare with.
    EXPECT_THAT(kept({0, 0, 0, 0, 0, 0}, stretched(100), {0, 1, 2}), ElementsAre(0, 1, 2));
}

TEST(LayerTriangles, SplitByTheirPartsOfThePicture) {
    const std::vector<float> uvs{0, 0, 4, 0, 0, 4, 9, 0, 9, 4};
    std::vector<std::uint16_t> sorted;
    std::vector<std::size_t> ends;
    // The first triangle reaches from 0 to 4 across, the second from 4 to 9. Both touch the part
    // from 3 to 5, and neither reaches down to the last part, which begins at 5.
    splitTriangles(uvs, std::vector<std::uint16_t>{0, 1, 2, 1, 3, 4},
                   std::vector<PicturePart>{{0, 0, 3, 9}, {3, 0, 5, 9}, {5, 0, 9, 9}, {0, 5, 9, 9}}, sorted, ends);
    EXPECT_THAT(ends, ElementsAre(3, 9, 12, 12));
    EXPECT_THAT(sorted, ElementsAre(0, 1, 2, 0, 1, 2, 1, 3, 4, 1, 3, 4));
}

TEST(LayerTriangles, IgnoreWhatIsNoTriangle) {
    const std::vector<float> points{0, 0, 1, 0, 0, 1};
    // With three points, index 3 is missing; the last two indices make no triangle.
    EXPECT_THAT(kept(points, points, {0, 1, 3, 0, 1, 2, 0, 1}), ElementsAre(0, 1, 2));
    // Edge 1-2 belongs to two triangles but comes once, and the triangle with vertex 9 adds none.
    EXPECT_THAT(wireframeEdges(std::vector<std::uint16_t>{0, 1, 2, 2, 1, 3, 1, 2, 9}, 4),
                ElementsAre(0, 1, 0, 2, 1, 2, 1, 3, 2, 3));
}

}  // namespace
}  // namespace quillo
