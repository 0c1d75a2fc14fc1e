/*
 * Calls the exported C functions as a host program would, and checks what crosses the boundary:
 * failure values, cleared counts, short buffers and ownership. Engines are made anew for each test
 * that needs one and end with it, so no layer leaks from one test into the next. Several tests
 * solve or mix through one call and read the result through the frame, which shows that both sides
 * share the engine's state. The small square keeps the expected numbers easy to work out by hand.
 */
#include <cmath>
#include <memory>
#include <stdexcept>
#include <vector>

#include <gmock/gmock.h>

#include "native/core/solver_capi/solver_call.h"
#include "native/rigbridge.h"

namespace {

using testing::ElementsAre;
using testing::FloatEq;
using testing::IsNan;

using Engine = std::unique_ptr<LiveEngine, decltype(&Engine_Destroy)>;

// The engine travels with its destroy function, so it is released even when a failed ASSERT leaves
// the test early.
Engine makeEngine() { return {Engine_Create(), Engine_Destroy}; }

// A square of two triangles, and a basis in which each vertex follows one of four control points.
constexpr float kSquare[] = {0, 0, 10, 0, 10, 10, 0, 10};
constexpr std::int32_t kTriangles[] = {0, 1, 2, 0, 2, 3};
// One row of four weights a vertex, with a single 1 on the diagonal: vertex 2 takes all of control
// 2 and nothing of the others.
constexpr float kWeights[] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
// Moves control 0 by (1, 0) and leaves the other three in place.
constexpr float kPull[] = {1, 0, 0, 0, 0, 0, 0, 0};

std::vector<std::int32_t> takeChanged(const Engine& engine) {
    std::vector<std::int32_t> layers(10);
    // The call returns how many layers it wrote, and the list is cut to that. Asking also empties
    // the engine's list, so a second call shows only what changed since the first.
    layers.resize(Frame_ChangedLayers(engine.get(), layers.data(), 10));
    return layers;
}

TEST(SolverExports, NothingThrownReachesTheCaller) {
    int object = 0;
    // Needs its return type written out, as a body that only throws would be taken for void.
    const auto fails = [](int&) -> int { throw std::runtime_error("out of reach"); };
    EXPECT_EQ(Vantor::Core::callOn(&object, -1, fails), -1);
}

TEST(SolverExports, MissingObjectsAreAnsweredWithTheFailureValue) {
    // The 9s make a difference visible: an output that was cleared reads 0, one that was forgotten
    // still 9.
    std::int32_t count = 9, counts[4] = {9, 9, 9, 9};
    EXPECT_EQ(KernelExprAddKeyframe(nullptr, nullptr, 0, nullptr, 0, nullptr, 0), 0);
    EXPECT_EQ(KernelExprExportFit(nullptr, nullptr, 0), -1);
    EXPECT_EQ(KernelExprFitMetric(nullptr, 10), -1);
    EXPECT_EQ(KernelExprGetInfo(nullptr, &count, nullptr, nullptr), 0);
    EXPECT_EQ(count, 0);
    EXPECT_EQ(Mix_Baseline(nullptr, 1, nullptr, 0), -1);
    EXPECT_EQ(Appear_Predict(99, kSquare, 2, 0, nullptr, nullptr, nullptr, nullptr, 0, nullptr, nullptr, nullptr), -1);
    EXPECT_EQ(Pose_ExactHit(99, 0, 0), -1);
    EXPECT_EQ(Clip_DurationMs(99), 0);
    Xpbd_Describe(99, counts);
    EXPECT_THAT(counts, ElementsAre(0, 0, 0, 0));
    count = 9;
    EXPECT_EQ(MeshGetIndices(99, &count), nullptr);
    EXPECT_EQ(count, 0);
    count = 9;
    EXPECT_EQ(Engine_GetDeformedVertices(nullptr, 1, &count), nullptr);
    EXPECT_EQ(count, 0);
    Engine_Destroy(nullptr);
    FfdBasisBuildFree(nullptr);
}

TEST(SolverExports, TheFrameKnowsWhatTheSolversMade) {
    const Engine engine = makeEngine();
    std::int32_t count = 0;
    // Three layers change in three ways: layer 3 by its mesh, layer 1 by a solve, layer 2 by a
    // mixed appearance.
    Engine_SetMesh(engine.get(), 3, kSquare, 4);
    ASSERT_EQ(FfdBasisUpload(engine.get(), 1, kSquare, 4, kWeights, 4), 1);
    ASSERT_NE(FfdBasisSolve(engine.get(), 1, kPull, 4), nullptr);
    Mix_SetBaselineAppearance(engine.get(), 2, 1, 1, -1, nullptr, 0);
    Mix_SetContributorAppearance(engine.get(), 5, 2, 0.5f, 0, -1, -1, nullptr, -1, 0);
    // All outputs are null, so the mix can only be seen through the frame: 1 + 0.5 * (0 - 1) = 0.5
    // for the opacity.
    Mix_MixAppearance(engine.get(), 2, nullptr, nullptr, nullptr, nullptr, 0, nullptr);
    // The layers were changed in the order 3, 1, 2 but come back sorted.
    EXPECT_THAT(takeChanged(engine), ElementsAre(1, 2, 3));
    EXPECT_THAT(takeChanged(engine), ElementsAre());

    const float* moved = Frame_LayerVertices(engine.get(), 1, &count);
    ASSERT_EQ(count, 4);
    // Vertex 0 rests at x = 0 and follows control 0 alone, which was pulled by 1.
    EXPECT_EQ(moved[0], 1);
    float opacity = 0;
    std::int32_t visible = 0, blend = 0, clips = 9;
    ASSERT_EQ(Frame_LayerAppearance(engine.get(), 2, &opacity, &visible, &blend, nullptr, 0, &clips), 1);
    EXPECT_EQ(opacity, 0.5f);
    EXPECT_EQ(visible, 1);
    EXPECT_EQ(blend, -1);
    EXPECT_EQ(clips, 0);
    // Layer 1 has vertices in the frame but was never given an appearance.
    EXPECT_EQ(Frame_LayerAppearance(engine.get(), 1, &opacity, nullptr, nullptr, nullptr, 0, nullptr), 0);

    // An emptied mesh keeps what the frame shows.
    Engine_SetMesh(engine.get(), 3, nullptr, 0);
    EXPECT_EQ(Engine_GetDeformedVertices(engine.get(), 3, &count), nullptr);
    EXPECT_NE(Frame_LayerVertices(engine.get(), 3, nullptr), nullptr);
    // Emptying the mesh doesn't count as a change of the layer either.
    EXPECT_THAT(takeChanged(engine), ElementsAre());
}

TEST(SolverExports, ABatchSolvesWhatItCan) {
    const Engine engine = makeEngine();
    for (std::int32_t layer : {1, 2}) FfdBasisUpload(engine.get(), layer, kSquare, 4, kWeights, 4);
    // Layer 1 twice, layer 2 with too little room, and one without a basis.
    const std::int32_t layers[] = {1, 1, 2, 7}, from[] = {0, 8, 16, 24, 32}, to[] = {0, 8, 16, 22, 30};
    // Each job reads 8 floats, 4 controls of x and y. The offsets have one entry more than there
    // are jobs, so job 2 may write to floats 16 up to 22: 6 floats where 8 are needed.
    const std::vector<float> displacements(32, 2.0f);
    std::vector<float> vertices(30);
    std::int32_t status[] = {9, 9, 9, 9};
    EXPECT_EQ(FfdBasisSolveBatch(engine.get(), 4, layers, displacements.data(), from, vertices.data(), to, status), 1);
    // Only the first job is solved. The repeated layer, the short one and the one without a basis
    // each get a 0, and none of them stops the batch.
    EXPECT_THAT(status, ElementsAre(1, 0, 0, 0));
    EXPECT_EQ(vertices[0], 2);
    EXPECT_THAT(takeChanged(engine), ElementsAre(1));
}

TEST(SolverExports, ABuildIsAdoptedOnce) {
    const Engine engine = makeEngine();
    // The loop runs around the square at a distance of 1; `moved` is the same loop shifted by 10
    // in x.
    const float loop[] = {-1, -1, 11, -1, 11, 11, -1, 11}, moved[] = {9, -1, 21, -1, 21, 11, 9, 11};
    const std::int32_t size = 4, wrongSize = 3;
    // A loop size of 3 doesn't match the 4 points given, so nothing is built.
    EXPECT_EQ(FfdBasisBuild(kSquare, 4, kTriangles, 6, loop, 4, &wrongSize, nullptr, 1, 1, moved, 1, 10), nullptr);
    FfdBasisBuildResult* build = FfdBasisBuild(kSquare, 4, kTriangles, 6, loop, 4, &size, nullptr, 1, 1, moved, 1, 10);
    std::int32_t vertices = 0, controls = 0;
    const float* weights = FfdBasisBuildFields(build, &vertices, &controls);
    ASSERT_TRUE(weights);
    EXPECT_EQ(vertices, 4);
    EXPECT_EQ(controls, 1);
    // With a single control, each vertex follows it fully.
    EXPECT_THAT(std::vector(weights, weights + 4), testing::Each(FloatEq(1)));

    EXPECT_EQ(Engine_FfdAdoptBuild(engine.get(), 5, build), 1);
    // The first adoption took the content out of the build, so a second layer gets nothing and the
    // fields below read as null. The emptied shell still has to be freed.
    EXPECT_EQ(Engine_FfdAdoptBuild(engine.get(), 6, build), 0);
    EXPECT_EQ(FfdBasisBuildFields(build, nullptr, nullptr), nullptr);
    FfdBasisBuildFree(build);

    // The layer bends by its loops now, too.
    EXPECT_GT(Engine_RigMemoryBytes(engine.get()), 0);
    Engine_FfdSolveMultiLoop(engine.get(), 5, moved, 4, &size, 1);
    std::int32_t count = 0;
    const float* field = Engine_FfdGetField(engine.get(), 5, kFfdFieldDisplacement, &count);
    ASSERT_EQ(count, 4);
    // The whole loop moved by 10 in x, and the vertices inside move along.
    EXPECT_FLOAT_EQ(field[0], 10);
    EXPECT_EQ(Engine_FfdGetField(engine.get(), 5, 1, &count), nullptr);
    EXPECT_EQ(count, 0);
}

TEST(SolverExports, PredictedAppearancesAreGatheredByLayer) {
    const std::uint64_t model = Appear_Create();
    const float position = 0, opacities[] = {0.5f, 0.25f};
    const std::int32_t transition = -1, two[] = {0, 2}, one[] = {0, 1}, opacityLayers[] = {3, 1},
                       visibleLayers[] = {2, 3}, visibles[] = {0, 5}, blendLayer = 2, blend = kBlendAdd;
    const auto setSamples = [&](const std::int32_t* blends) {
        // The pairs {0, 2} and {0, 1} are offsets: the one sample owns two opacities, two
        // visibilities and one blend mode.
        return Appear_SetSamples(model, 1, 1, &position, &transition, two, opacityLayers, opacities, two, visibleLayers,
                                 visibles, one, &blendLayer, blends);
    };
    EXPECT_EQ(setSamples(&blend), 1);
    // A blend entry is announced but no array is given, so the call is refused. The prediction
    // below still finds the earlier samples.
    EXPECT_EQ(setSamples(nullptr), 0);  // the samples stay

    std::int32_t layers[2], visible[2], blendModes[2], dominant = 0;
    float opacity[2];
    EXPECT_EQ(
        Appear_Predict(model, &position, 1, 0, layers, opacity, visible, blendModes, 2, &dominant, nullptr, nullptr),
        3);
    // The sample names layers 1, 2 and 3, so 3 is returned, but there is room for two. They come
    // sorted, and a value that the sample lacks is marked: NaN for opacity, -1 for visibility and
    // blend mode.
    EXPECT_THAT(layers, ElementsAre(1, 2));
    EXPECT_THAT(opacity, ElementsAre(0.25f, IsNan()));
    EXPECT_THAT(visible, ElementsAre(-1, 0));
    EXPECT_THAT(blendModes, ElementsAre(-1, kBlendAdd));
    EXPECT_EQ(dominant, -1);
    Appear_Destroy(model);
}

TEST(SolverExports, TriangulationFillsWhatTheCallerHasRoomFor) {
    // The sides, and diagonals that cross in a new point.
    const std::int32_t edges[] = {0, 1, 1, 2, 2, 3, 3, 0, 0, 2, 1, 3};
    std::int32_t indices[12], added = 0;
    float middle[2] = {0, 0};
    // The four sides give two triangles, 6 indices. Room for 5 holds one whole triangle, so 3 are
    // written.
    EXPECT_EQ(TriangulateCDTFFI(kSquare, 4, edges, 4, indices, 5, nullptr, 0, nullptr), 3);
    // With both diagonals the square falls into four triangles around the new point (5, 5), hence
    // 12 indices.
    EXPECT_EQ(TriangulateCDTFFI(kSquare, 4, edges, 6, indices, 12, middle, 1, &added), 12);
    EXPECT_EQ(added, 1);
    EXPECT_THAT(middle, ElementsAre(5, 5));
    EXPECT_EQ(TriangulateCDTFFI(kSquare, 4, nullptr, 4, indices, 12, middle, 1, &added), 0);
    // The 1 of the call before is gone, though this call was refused.
    EXPECT_EQ(added, 0);

    // The first point lies on corner 1 of the square and so gets weight 1 there; the second is
    // outside every triangle and stays unbound.
    const float inside[] = {10, 0, 50, 50};
    std::int32_t corners[6];
    float weights[6];
    BindMeshVerticesToCDTFFI(kSquare, 4, kTriangles, 6, inside, 2, corners, weights);
    EXPECT_THAT(corners, ElementsAre(0, 1, 2, -1, -1, -1));
    EXPECT_THAT(weights, ElementsAre(0, 1, 0, 0, 0, 0));
}

}  // namespace
