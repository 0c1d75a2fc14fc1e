// The solvers from C: one small task for each family, with a result that can be told beforehand.
#include <math.h>
#include <stdio.h>

#include "native/rigbridge.h"

// Counts over all tasks, so one wrong result does not keep the others from running; main turns it
// into the exit code.
static int failures;

static void expectNear(const char* what, double value, double expected) {
    // An absolute tolerance. NaN fails this comparison and is therefore reported as wrong.
    if (fabs(value - expected) <= 1e-3) return;
    printf("%s: %g instead of %g\n", what, value, expected);
    ++failures;
}

// Halfway between two keys.
static void sampleClip(void) {
    // Two keys of one point each, 200 ms apart: (0, 0) at opacity 1, then (10, -4) at 0.5. At 100
    // ms linear easing gives (5, -2) and 0.75.
    const float times[] = {0, 200}, deltas[] = {0, 0, 10, -4}, opacities[] = {1, 0.5f};
    const int32_t easings[] = {0, 0}, nodeCounts[] = {1, 1};
    float moved[2] = {0}, opacity = 0;
    const uint64_t clip = Clip_Create();
    expectNear("keys", Clip_SetKeys(clip, 2, times, easings, nodeCounts, deltas, opacities, NULL, NULL), 1);
    expectNear("sampled points", Clip_Sample(clip, 100, moved, 1), 1);
    Clip_SampleAppearance(clip, 100, &opacity, NULL, NULL);
    Clip_Destroy(clip);
    expectNear("clip x", moved[0], 5);
    expectNear("clip y", moved[1], -2);
    expectNear("clip opacity", opacity, 0.75);
    // A quarter of the time gives 2 * 0.25 * 0.25 = 0.125 of the way.
    expectNear("ease in and out", Anim_Easing(3, 0.25f), 0.125);
    // 150 of the 300 ms of fading have passed, which makes 0.5; the end is still 850 ms away, too
    // far for fading out to matter.
    expectNear("fading in", Clip_Envelope(150, 150, 1000, 300, 0), 0.5);
}

// A critically damped spring of 1 Hz, let go 10 pixels from its target.
static void swingBody(void) {
    // NaN keeps every default of the body.
    const float settings[] = {NAN, NAN, NAN, NAN, NAN, NAN, NAN, NAN};
    // The node starts at x = 10 with inverse mass 1 and the body's own drag. Its anchor pulls to
    // (0, 0) with frequency 1, damping 1 and no sag.
    const float node[] = {10, 0, 1, -1}, anchor[] = {0, 0, 1, 1, 0};
    const int32_t anchored = 0;
    const double angle = 2 * acos(-1) * 0.25;  // after a quarter of a second
    float place[2] = {0};
    const uint64_t body = Xpbd_Create(settings, node, 1, NULL, NULL, 0, NULL, NULL, 0, &anchored, anchor, 1);
    // 15 frames of 1/60 s make the quarter second that the angle stands for.
    for (int i = 0; i < 15; ++i) Xpbd_Step(body, 1 / 60.0f);
    Xpbd_Positions(body, place);
    Xpbd_Destroy(body);
    // The exact solution for a release without speed: with an angle of about 1.571 the node should
    // be near 5.34.
    expectNear("spring", place[0], 10 * (1 + angle) * exp(-angle));
}

// Keyframes that lie on a plane are followed between them too.
static void turnHead(void) {
    // The four corners of a unit square, with deltas on the planes x = 2 * yaw + 3 * pitch and y =
    // yaw. At (0.25, 0.5) they give (2, 0.25).
    const float directions[] = {0, 0, 1, 0, 0, 1, 1, 1}, deltas[] = {0, 0, 2, 1, 3, 0, 5, 1};
    float delta[2] = {0};
    const uint64_t pose = Pose_Create();
    Pose_SetKeyframes(pose, directions, deltas, 4, 1);
    Pose_BlendCage(pose, 0.25f, 0.5f, delta);
    Pose_Destroy(pose);
    expectNear("pose x", delta[0], 2 * 0.25 + 3 * 0.5);
    expectNear("pose y", delta[1], 0.25);
}

// Two samples of one layer: what is authored at a sample shows there.
static void predictAppearance(void) {
    const float positions[] = {0, 50}, opacities[] = {0.2f, 0.8f}, place = 50;
    // Each sample has one opacity and one visibility entry, both for layer 7, so the two kinds
    // share their offsets. Blend has no entries at all, which is why its arrays may be null and -1
    // is expected.
    const int32_t transitions[] = {-1, -1}, ends[] = {0, 1, 2}, none[] = {0, 0, 0}, layers[] = {7, 7}, shown[] = {0, 1};
    // The start values differ from the expected ones, so an out that is never written is noticed.
    int32_t layer = 0, visible = -1, blend = 0;
    float opacity = 0;
    const uint64_t model = Appear_Create();
    Appear_SetSamples(model, 1, 2, positions, transitions, ends, layers, opacities, ends, layers, shown, none, NULL,
                      NULL);
    expectNear("layers", Appear_Predict(model, &place, 1, 0, &layer, &opacity, &visible, &blend, 1, NULL, NULL, NULL),
               1);
    Appear_Destroy(model);
    expectNear("layer", layer, 7);
    expectNear("opacity", opacity, 0.8);
    expectNear("visible", visible, 1);
    expectNear("blend", blend, -1);
}

// A square of two triangles, in which every vertex follows the control point of its own corner.
static const float kSquare[] = {0, 0, 100, 0, 100, 100, 0, 100};
// Both triangles share the diagonal from corner 0 to corner 2.
static const int32_t kTriangles[] = {0, 1, 2, 0, 2, 3};
// One column per control point, with a single 1 at its own vertex.
static const float kCornerWeights[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
static const float kIdentity[] = {1, 0, 0, 0, 1, 0};
// The middle of the square, in its first triangle.
static const float kMiddle[] = {50, 50};
static const int32_t kMiddleCorners[] = {0, 1, 2};
// Halfway along the diagonal: half of (0, 0) and half of (100, 100); corner 1 has no share.
static const float kMiddleWeights[] = {0.5f, 0, 0.5f};

static void mixContributors(LiveEngine* engine) {
    // The weights add up to 1.5, so each contributor ends with half: (5, 5). The far-off baseline
    // would show if any noticeable share of it were left.
    const float right[] = {10, 0}, down[] = {0, 10}, baseline[] = {100, 100};
    float mixed[2] = {0};
    Mix_SetBaseline(engine, 1, baseline, 1);
    Mix_SetContributor(engine, 1, 1, right, 1, 0.75f, NULL, 0, 0);
    Mix_SetContributor(engine, 2, 1, down, 1, 0.75f, NULL, 0, 0);
    expectNear("mix", Mix_Mix(engine, 1, mixed, 1), 1);
    expectNear("mixed x", mixed[0], 5);
    expectNear("mixed y", mixed[1], 5);
}

static void bendMesh(LiveEngine* engine) {
    // The pull moves only control point 1, by 20 in x. The targets leave every corner in place but
    // corner 2, which should go down by 30.
    const float pull[] = {0, 0, 20, 0, 0, 0, 0, 0}, targets[] = {0, 0, 100, 0, 100, 130, 0, 100};
    float fitted[8] = {0};
    FfdFitStats stats = {0};
    // Layer 2 keeps this basis, and placeMember fits the same layer's control points later, so
    // this task has to run first.
    expectNear("upload", FfdBasisUpload(engine, 2, kSquare, 4, kCornerWeights, 4), 1);
    const float* moved = FfdBasisSolve(engine, 2, pull, 4);
    // A null result becomes 0, which is reported as a wrong value instead of crashing the program.
    expectNear("pulled corner", moved ? moved[2] : 0, 120);
    FfdBasisFitPrepare(engine, 2, 0);
    FfdBasisFit(engine, 2, targets, fitted, 4, &stats);
    expectNear("fitted corner", fitted[5], 30);
    // Every corner has a control point of its own, so without regularisation all targets can be
    // met exactly.
    expectNear("fit error", stats.maxError, 0);
}

// A basis built from a loop around the whole mesh: all corners moved together move every vertex.
static void buildBasis(LiveEngine* engine) {
    // Lies 10 pixels outside the square on every side.
    const float loop[] = {-10, -10, 110, -10, 110, 110, -10, 110};
    const int32_t loopSize = 4;
    const float shift[] = {7, 0, 7, 0, 7, 0, 7, 0};
    float probes[4 * 8];
    // Row i / 8 is the whole loop with the x of that one point moved by the step. For i = 10 this
    // is control point 1: 110 + 100 = 210.
    for (int i = 0; i < 4 * 8; ++i) probes[i] = loop[i % 8] + (i % 8 == 2 * (i / 8) ? 100 : 0);
    FfdBasisBuildResult* build =
        FfdBasisBuild(kSquare, 4, kTriangles, 6, loop, 4, &loopSize, NULL, 1, 1, probes, 4, 100);
    expectNear("adopted", Engine_FfdAdoptBuild(engine, 3, build), 1);
    // Adopting only empties the build, so it still has to be freed.
    FfdBasisBuildFree(build);
    const float* moved = FfdBasisSolve(engine, 3, shift, 4);
    // Corner 2 goes from 100 to 107: the weights of all control points must add up to 1 at a
    // vertex for a common shift to arrive whole.
    expectNear("shifted vertex", moved ? moved[4] : 0, 107);
}

static void carryRider(LiveEngine* engine) {
    // One child with one parent. Its cage range is empty and its vertex range holds two floats, so
    // the result is written to the carried point and no cage is fitted. The same zeros serve as
    // token and as no force.
    const int32_t child = 11, parent = 10, triangle = 0, parentOffsets[] = {0, 1}, none[] = {0, 0}, points[] = {0, 2};
    // The whole square moved by 5 in y, which takes the child from 50 to 55.
    const float moved[] = {0, 5, 100, 5, 100, 105, 0, 105};
    float cages[1], carried[2] = {0};
    FfdFitStats stats;
    int32_t status = 0;
    TransportUploadPair(engine, child, parent, kMiddle, 1, &triangle, kMiddleWeights, kTriangles, 0);
    TransportSetParentFrame(engine, parent, kSquare, kTriangles, 6, 4, moved, 1);
    TransportSetChildExpr(engine, child, kMiddle, 1, 1);
    TransportComposeStage(engine, 1, &child, parentOffsets, &parent, kIdentity, kIdentity, none, points, none, none,
                          cages, carried, &stats, &status);
    // 1 even without force, since this child has not been composed before.
    expectNear("composed", status, 1);
    expectNear("carried y", carried[1], 55);
}

static void placeMember(LiveEngine* engine) {
    // Corner 2 moves to x = 140, and the member in the middle follows by half: 0.5 * 0 + 0.5 * 140
    // = 70.
    const float moved[] = {0, 0, 100, 0, 140, 100, 0, 100}, before[] = {50, 50}, after[] = {60, 50},
                matrix[] = {1, 0, 0, 1};
    float place[2] = {0}, fitted[8] = {0};
    Members_UploadBinding(engine, 2, 20, kMiddleCorners, kMiddleWeights, 1);
    Members_Eval(engine, 2, 20, moved, 4, kIdentity, place, 1);
    expectNear("member x", place[0], 70);
    // One sample cannot settle four control points by itself; the slight regularisation picks one
    // of the many solutions.
    Members_FitSibling(engine, 2, 20, before, after, 1, matrix, 1e-6f, fitted, 4);
    // So only the weighted sum at the member is checked, not the single displacements.
    expectNear("sibling fit", 0.5 * (fitted[0] + fitted[4]), 10);
}

static void layMesh(void) {
    // The outline alone, without a diagonal: the triangulation has to add it to get two triangles,
    // hence 6 indices.
    const int32_t sides[] = {0, 1, 1, 2, 2, 3, 3, 0};
    int32_t count = 0, triangles[6];
    const uint64_t mesh = MeshCreate();
    MeshSetupGrid(mesh, 100, 50, 32, 2, 2);
    const float* vertices = MeshGetVertices(mesh, &count);
    expectNear("grid vertices", count, 9);
    // Three rows of three vertices put the middle at number 4, whose x is float 8. Equal padding
    // on both sides leaves it at 50.
    expectNear("grid middle", vertices ? vertices[8] : 0, 50);
    MeshDestroy(mesh);
    expectNear("triangulated", TriangulateCDTFFI(kSquare, 4, sides, 4, triangles, 6, NULL, 0, NULL), 6);
}

int main(void) {
    // One engine serves the later tasks, which keep apart by layer id, save for layer 2, shared by
    // bendMesh and placeMember.
    LiveEngine* engine = Engine_Create();
    sampleClip();
    swingBody();
    turnHead();
    predictAppearance();
    layMesh();
    mixContributors(engine);
    bendMesh(engine);
    buildBasis(engine);
    carryRider(engine);
    placeMember(engine);
    Engine_Destroy(engine);
    return failures != 0;
}
