/*
 * Pins down how a layer mesh lays a grid and takes arrays from outside, reading the results back
 * through its position, coordinate, triangle and boundary lists. A grid starts with texture
 * coordinates equal to its positions, and both are scaled together.
 */
#include "native/core/mesh/layer_mesh.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace Vantor::Core {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::IsEmpty;

TEST(LayerMesh, LaysAGridThatReachesBeyondThePicture) {
    LayerMesh mesh;
    mesh.setupGrid(100, 50, 32, 2, 2);
    // With a margin of 32 the columns are (100 + 64) / 2 = 82 apart and the rows (50 + 64) / 2 =
    // 57.
    const float corners[] = {-32, -32, 50, -32, 132, -32, -32, 25, 50, 25, 132, 25, -32, 82, 50, 82, 132, 82};
    EXPECT_THAT(mesh.positions(), ElementsAreArray(corners));
    EXPECT_THAT(mesh.textureCoordinates(), ElementsAreArray(corners));
    EXPECT_THAT(mesh.triangles(), ElementsAre(0, 3, 4, 0, 4, 1, 1, 4, 5, 1, 5, 2, 3, 6, 7, 3, 7, 4, 4, 7, 8, 4, 8, 5));
    EXPECT_THAT(mesh.boundaryIndices(), IsEmpty());

    // A zero width, zero columns or far too many cells leave the earlier grid in place.
    mesh.setupGrid(0, 50, 1, 1, 1);
    mesh.setupGrid(10, 10, 1, 0, 1);
    mesh.setupGrid(10, 10, 1, 1 << 20, 1 << 20);
    EXPECT_THAT(mesh.positions(), ElementsAreArray(corners));
}

TEST(LayerMesh, TakesArraysAndScalesThem) {
    LayerMesh mesh;
    EXPECT_EQ(mesh.positions().data(), nullptr);
    const std::vector<float> positions{0, 0, 2, 0, 0, 2}, coordinates{1, 1, 3, 1, 1, 3};
    // The seventh index completes no triangle and is dropped.
    const std::vector<std::int32_t> indices{0, 1, 2, 2, 1, 0, 1};
    mesh.set(positions, coordinates, indices);
    EXPECT_THAT(mesh.triangles(), ElementsAre(0, 1, 2, 2, 1, 0));

    mesh.scale(2);
    EXPECT_THAT(mesh.positions(), ElementsAre(0, 0, 4, 0, 0, 4));
    EXPECT_THAT(mesh.textureCoordinates(), ElementsAre(2, 2, 6, 2, 2, 6));

    // The spans point into the mesh's own arrays, so set must cope with input that it is
    // overwriting.
    mesh.set(mesh.textureCoordinates(), mesh.positions(), mesh.triangles().first(3));
    EXPECT_THAT(mesh.positions(), ElementsAre(2, 2, 6, 2, 2, 6));
    EXPECT_THAT(mesh.textureCoordinates(), ElementsAre(0, 0, 4, 0, 0, 4));
    EXPECT_THAT(mesh.triangles(), ElementsAre(0, 1, 2));
}

}  // namespace
}  // namespace Vantor::Core
