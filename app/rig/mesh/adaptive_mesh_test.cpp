/*
 * Checks the spacing limits by plain numbers, and the mesh job against a real engine. The job's
 * cases are variations of one opaque picture: fainter, of a wrong size, and at last empty.
 */
#include "app/rig/mesh/adaptive_mesh.h"

#include <cmath>

#include <gmock/gmock.h>

#include "app/engine/bindings/built_engine_testing.h"
#include "app/rig/mesh/pose_layer_form.h"

namespace quillo {

TEST(AdaptiveMeshSettings, FollowTheArea) {
    struct Case {
        double area;
        MeshSpacing lowest, highest, standard;  // padding, min, max
    };
    // The first three areas all fall back to a base of 6. The fourth has the largest base, 20,
    // where the highest padding of 160 is cut to 150 and the minimum of 80 to 60. The last has the
    // smallest, 1, where 0.25 is raised to 0.5 and a padding of 8 to 12.
    const Case cases[] = {
        {0, {1, 1.5, 6}, {48, 24, 37.5}, {7.2, 6, 15}},
        {-5, {1, 1.5, 6}, {48, 24, 37.5}, {7.2, 6, 15}},
        {std::nan(""), {1, 1.5, 6}, {48, 24, 37.5}, {7.2, 6, 15}},
        {1e12, {1, 5, 20}, {150, 60, 125}, {24, 20, 50}},
        {1, {1, 0.5, 1}, {12, 4, 6.25}, {1.2, 1, 2.5}},
    };
    const auto expectEqual = [](const MeshSpacing& a, const MeshSpacing& b, double area) {
        // Allows for rounding, as in 1.2 * 6 against 7.2.
        EXPECT_DOUBLE_EQ(a.padding, b.padding) << area;
        EXPECT_DOUBLE_EQ(a.minSpacing, b.minSpacing) << area;
        EXPECT_DOUBLE_EQ(a.maxSpacing, b.maxSpacing) << area;
    };
    for (const Case& c : cases) {
        const AdaptiveMeshSettings settings = adaptiveMeshDefaults(c.area);
        expectEqual(settings.lowest, c.lowest, c.area);
        expectEqual(settings.highest, c.highest, c.area);
        expectEqual(settings.standard, c.standard, c.area);
    }
}

TEST(MeshSpacing, KeepsItsTwoSpacingsInOrder) {
    MeshSpacing spacing{.padding = 1, .minSpacing = 5, .maxSpacing = 10};
    // Each call goes past the other spacing, which has to follow: first up to 12, then down to 3.
    spacing.setMinSpacing(12);
    EXPECT_EQ(spacing.maxSpacing, 12);
    spacing.setMaxSpacing(3);
    EXPECT_EQ(spacing.minSpacing, 3);
}

TEST(AdaptiveMeshJob, MakesAMeshOfVisiblePixels) {
    const EngineBindings& engine = builtEngine().engine;
    AdaptiveMeshJob job{.rgba = QByteArray(100 * 60 * 4, '\xff'),
                        .width = 100,
                        .height = 60,
                        .padding = 4,
                        .minSpacing = 8,
                        .maxSpacing = 16,
                        .scale = 2};
    const auto mesh = runAdaptiveMeshJob(engine, job);
    ASSERT_TRUE(mesh);
    // Looks at x and y together. The picture is wider than high, so the greatest number is an x:
    // (100 + 4) * 2 = 208. The least is -4 * 2 = -8.
    const auto [least, most] = std::minmax_element(mesh->vertices.begin(), mesh->vertices.end());
    EXPECT_NEAR(*least, -8, 3) << "scaled with its padding";
    EXPECT_NEAR(*most, 208, 3);
    EXPECT_FALSE(mesh->boundary.empty());

    AdaptiveMeshJob faint = job;
    // Every byte is 1, alpha too. The same vertices show that the faintest visible pixel counts as
    // much as an opaque one.
    faint.rgba.fill('\1');
    EXPECT_EQ(runAdaptiveMeshJob(engine, faint)->vertices, mesh->vertices);

    // 99 * 60 * 4 is 23760, but there are 24000 bytes.
    job.width = 99;
    EXPECT_FALSE(runAdaptiveMeshJob(engine, job)) << "bytes of another size";
    // The product of the two negative sides is 24000 again and fits the bytes, so only the check
    // of the signs can refuse this.
    job.width = -100;
    job.height = -60;
    EXPECT_FALSE(runAdaptiveMeshJob(engine, job));
    job = {.rgba = QByteArray(16 * 16 * 4, '\0'), .width = 16, .height = 16, .minSpacing = 4, .maxSpacing = 8};
    EXPECT_FALSE(runAdaptiveMeshJob(engine, job)) << "nothing to see";
}

}  // namespace quillo
