/*
 * Drives loaded sample rigs through the C calls and checks cages, vertices, looks and physics. The
 * usual round is to set something through a Live_ or Core_ call, run Core_Update so that it takes
 * effect, and read the result back. Some tests compare two models that should agree: one changed
 * while live and one made that way, or an old model and the one that took over from it. Return
 * values are checked as well, 1 for accepted and 0 for refused.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <functional>

#include "native/core/capi/sample_rig_testing.h"

namespace Vantor::Core {
namespace {

using testing::ElementsAre;

// --- Cages ----------------------------------------------------------------------------------------

TEST(LiveCages, FollowTheArtist) {
    const LoadedRig rig;
    const PointList authored = shift(1, 0), held = shift(0, 5);
    const auto update = [&] {
        Core_Update(rig, 0);
        return rig.shift(kFace);
    };
    EXPECT_EQ(Live_SetAuthoredCage(rig, kFace, authored.data(), 4), 1);
    EXPECT_THAT(update(), ElementsAre(1, 0));
    Core_SetExpression(rig, "smile", 0.5f, nullptr, 0);
    // Half a smile moves the cage from the authored (1, 0) half way to (0, -2), which gives (0.5,
    // -1).
    EXPECT_THAT(update(), ElementsAre(0.5f, -1));

    // While it is held, nothing else moves it.
    EXPECT_EQ(Live_SetCageOverride(rig, kFace, held.data(), 4), 1);
    EXPECT_THAT(update(), ElementsAre(0, 5));
    Core_SetExpression(rig, "smile", 0, nullptr, 0);
    // Authoring is accepted while the cage is held but does not show; the release further down
    // brings it out. The smile goes back to 0 first, so that the release gives (1, 0) and not a
    // mix.
    EXPECT_EQ(Live_SetAuthoredCage(rig, kFace, authored.data(), 4), 1);
    EXPECT_THAT(update(), ElementsAre(0, 5));
    std::vector<float> cage(8);
    EXPECT_EQ(Live_RigCage(rig, kFace, cage.data(), 4), 1);
    EXPECT_EQ(cage, held);
    EXPECT_EQ(Live_SetCageOverride(rig, kFace, nullptr, 0), 1);
    EXPECT_THAT(update(), ElementsAre(1, 0));
    EXPECT_EQ(Live_SetCageOverride(rig, kFace, nullptr, 0), 1);
    EXPECT_THAT(update(), ElementsAre(1, 0));

    // A cage that was never authored goes back to rest.
    Live_SetCageOverride(rig, kEyes, held.data(), 4);
    // This update lets the held shape reach the cage first. Without it, the check at the end would
    // also pass if the override had never been applied.
    Core_Update(rig, 0);
    Live_SetCageOverride(rig, kEyes, nullptr, 0);
    Core_Update(rig, 0);
    EXPECT_THAT(rig.shift(kEyes), ElementsAre(0, 0));
}

// Poses and gaze let go of a cage that is authored, until they are asked for again.
TEST(LiveCages, AreLeftAloneByPoses) {
    const LoadedRig rig;
    const PointList authored = shift(1, 1);
    std::vector<float> direction(3);
    Core_SetHeadDirection(rig, 1, 0, 0);
    Live_SetAuthoredCage(rig, kHead, authored.data(), 4);
    // The context is stored and can be read back, but the authored cage stays at (1, 1). A pose
    // direction set for the layer afterwards does count again and takes x from 1 to 2.
    EXPECT_EQ(Live_SetPoseContext(rig, kHead, 0.5f, 0.25f, 0.125f), 1);
    Core_Update(rig, 0);
    EXPECT_THAT(rig.shift(kHead), ElementsAre(1, 1));
    EXPECT_EQ(Live_PoseDirection(rig, kHead, direction.data()), 1);
    EXPECT_THAT(direction, ElementsAre(0.5f, 0.25f, 0.125f));
    Core_SetPoseDirection(rig, kHead, 1, 0, 0);
    Core_Update(rig, 0);
    EXPECT_NEAR(rig.shift(kHead)[0], 2, 1e-4f);

    Live_SetAuthoredCage(rig, kFace, authored.data(), 4);
    Core_SetGaze(rig, 1, 0);
    Core_Update(rig, 0);
    EXPECT_THAT(rig.shift(kFace), ElementsAre(1, 1));
    // The gaze of the whole model leaves the authored face alone, while a query for this very
    // layer brings gaze back to it, and x goes from 1 to 0.5.
    EXPECT_EQ(Live_SetEyeQuery(rig, kFace, 0, 0, 1, 0), 1);
    Core_Update(rig, 0);
    EXPECT_NEAR(rig.shift(kFace)[0], 0.5f, 1e-3f);
}

TEST(LiveCages, WearWhatWasSculptedOnTopOfTheirPoses) {
    const LoadedRig rig;
    const std::function<void(float)> turnHead = [&](float x) { Core_SetPoseDirection(rig, kHead, x, 0, 0); };
    const std::function<void(float)> look = [&](float x) { Live_SetEyeQuery(rig, kFace, 0, 0, x, 0); };
    for (const auto& [layer, turn] : {std::pair(kHead, turnHead), {kFace, look}}) {
        const auto update = [&] {
            Core_Update(rig, 0);
            std::vector<float> cage(8);
            EXPECT_EQ(Live_RigCage(rig, layer, cage.data(), 4), 1);
            return cage[0];
        };
        turn(1);
        const float posed = update();
        const std::vector<float> sculpted(8, 3);
        EXPECT_EQ(Live_SetChildResidual(rig, layer, sculpted.data(), 4), 1);
        EXPECT_FLOAT_EQ(update(), posed + 3);
        // Going away and coming back shows that the sculpted part is added to the pose anew and
        // does not pile up; it would otherwise come out as more than posed + 3.
        turn(0.5f);
        update();
        turn(1);
        EXPECT_FLOAT_EQ(update(), posed + 3);
        const std::vector<float> authored(8, 1);
        // Authoring makes the pose give way but keeps the sculpted part, so the first value is 1 +
        // 3 = 4. Taking the residual away leaves the authored 1.
        Live_SetAuthoredCage(rig, layer, authored.data(), 4);
        EXPECT_FLOAT_EQ(update(), 4);
        Live_SetChildResidual(rig, layer, nullptr, 0);
        EXPECT_FLOAT_EQ(update(), 1);
    }
}

TEST(LiveCages, OfLayersThatRideOnOthers) {
    const LoadedRig rig;
    const PointList authored = shift(0, 1), residual = shift(2, 0), carried = shift(4, 0);
    std::vector<float> composed(8);
    const auto update = [&] {
        Core_Update(rig, 0);
        return rig.shift(kNose);
    };
    const auto near = [](float x, float y) {
        return ElementsAre(testing::FloatNear(x, 1e-3f), testing::FloatNear(y, 1e-3f));
    };
    // The nose has no shift of its own yet, so its (4, 0) comes from the face. Its own (0, 1) and
    // the residual (2, 0) then add up to (6, 1).
    Live_SetAuthoredCage(rig, kFace, carried.data(), 4);
    EXPECT_THAT(update(), near(4, 0));
    Live_SetAuthoredCage(rig, kNose, authored.data(), 4);
    EXPECT_THAT(update(), near(4, 1));
    EXPECT_EQ(Live_SetChildResidual(rig, kNose, residual.data(), 4), 1);
    EXPECT_THAT(update(), near(6, 1));
    EXPECT_EQ(Live_ChildComposition(rig, kNose, 1, composed.data(), 4), 1);
    EXPECT_NEAR(composed[0], 4, 1e-3f);
    // The blend leads from the full (6, 1) to the authored (0, 1): half way is (3, 1). A blend of
    // 1.5 stops at the end, (0, 1), where going on past 1 would give x = 6 - 9 = -3.
    EXPECT_EQ(Live_SetChildBaseBlend(rig, kNose, 0.5f), 1);
    EXPECT_THAT(update(), near(3, 1));
    EXPECT_EQ(Live_SetChildBaseBlend(rig, kNose, 1.5f), 1);
    EXPECT_THAT(update(), near(0, 1));
    EXPECT_EQ(Live_SetChildBaseBlend(rig, kNose, 0) + Live_SetChildResidual(rig, kNose, nullptr, 0), 2);
    EXPECT_THAT(update(), near(4, 1));
}

// --- Members that unified layers share -----------------------------------------------------------

// The iris belongs to the eye, which looks, and to the lids, which blink. Both ride on the head.
class SharedIris : public testing::Test {
protected:
    // Ids go up in the order in which data() lists the layers, so layers[member - 1] there is the
    // record with that id. A layer put in between would break this.
    enum : std::int32_t { kEye = 2, kLids, kPupil, kWhite, kLash };

    static ModelData data() {
        ModelData rig;
        rig.width = rig.height = 64;
        rig.layers = {squareLayer(kHead, "head", 0, 0, 64),   squareLayer(kEye, "eye", 16, 16, 16),
                      squareLayer(kLids, "lids", 16, 12, 24), squareLayer(kPupil, "iris", 20, 20, 8),
                      squareLayer(kWhite, "white", 16, 16, 16), squareLayer(kLash, "lash", 16, 12, 8)};
        std::vector<LayerRecord>& layers = rig.layers;
        layers[0].kind = LayerRecord::kPoseKind;
        for (const std::int32_t member : {kPupil, kWhite, kLash}) {
            LayerRecord& layer = layers[member - 1];
            // Without a cage and a basis, these three have no shape of their own to move and
            // follow the bindings below: the iris both eye and lids, the white the eye, the lash
            // the lids.
            layer.cageRest.clear(), layer.basis.clear(), layer.nodeRegion.clear();
        }
        rig.transportPairs = {transportPair(layers[1], layers[0]), transportPair(layers[2], layers[0])};
        rig.memberBindings = {memberBinding(layers[1], layers[3]), memberBinding(layers[1], layers[4]),
                              memberBinding(layers[2], layers[3]), memberBinding(layers[2], layers[5])};
        // The four points move by different amounts, so the turned head bends what rides on it
        // instead of just pushing it along. An even shift would hide mistakes in the order in
        // which movements are put together.
        const PointList turned{8, 0, 4, 1, 9, 0, 3, 2};
        rig.poseSets = {{kHead, {{0, 0, 0, shift(0, 0), {}, {}, {}, {}}, {1, 0, 0, turned, {}, {}, {}, {}}}}};
        rig.eyeSets = {{kEye, {{0, 0, 0, 0, shift(0, 0)}, {0, 0, 1, 0, shift(4, 0)}}}};
        ExpressionRecord blink;
        blink.id = "blink";
        // The upper two points of the lids come down by 6 and the lower two stay, so what lies
        // between moves the less the lower it sits.
        blink.deltas = {{kLids, {0, 6, 0, 6, 0, 0, 0, 0}}};
        rig.expressions = {blink};
        return rig;
    }

    void turn(float yaw) { Core_SetHeadDirection(rig_, yaw, 0, 0); }
    void look(float x) { Live_SetEyeQuery(rig_, kEye, 0, 0, x, 0); }
    void blink(float value) { Core_SetExpression(rig_, "blink", value, nullptr, 0); }

    std::vector<float> cage(std::int32_t layer) const {
        std::vector<float> deltas(8);
        EXPECT_EQ(Live_RigCage(rig_, layer, deltas.data(), 4), 1);
        return deltas;
    }
    // The vertices of all layers.
    std::vector<float> picture() const {
        std::vector<float> all;
        for (const std::int32_t layer : {kEye, kLids, kPupil, kWhite, kLash}) {
            const std::vector<float> vertices = rig_.vertices(layer);
            all.insert(all.end(), vertices.begin(), vertices.end());
        }
        return all;
    }
    static auto near(const std::vector<float>& expected) {
        return testing::Pointwise(testing::FloatNear(1e-3f), expected);
    }

    LoadedRig rig_{data()};
};

// The first round sets the three drivers in one frame and keeps the picture. Then each of the 6
// orders moves them one at a time, with an update after each, to 0.25 and then to 1. The detour
// over 0.25 matters: a driver that is set to 1 again would change nothing and could not be the
// last to move.
TEST_F(SharedIris, LooksTheSameWhoeverMovedLast) {
    const std::function<void(float)> moves[] = {[&](float x) { turn(x); }, [&](float x) { Core_SetGaze(rig_, x, 0); },
                                                [&](float x) { blink(x); }};
    for (const auto& move : moves) move(1);
    Core_Update(rig_, 0);
    const std::vector<float> expected = picture();
    int order[] = {0, 1, 2};
    do {
        for (const float value : {0.25f, 1.0f})
            for (const int i : order) {
                moves[i](value);
                Core_Update(rig_, 0);
            }
        EXPECT_THAT(picture(), near(expected)) << order[0] << order[1] << order[2];
    } while (std::next_permutation(std::begin(order), std::end(order)));
}

TEST_F(SharedIris, TakesAlongWhatRidesOnTheEyeInTheSameFrame) {
    ModelData rig = data();
    std::vector<LayerRecord>& layers = rig.layers;
    layers.push_back(squareLayer(7, "brow", 8, 8, 40));
    layers.push_back(squareLayer(8, "tear", 18, 18, 8));
    // The lids now sit one step further from the head than the eye does, through the brow, and the
    // tear rides on the eye. The blink itself names just the lids; it gets to the tear by way of
    // the iris that eye and lids share.
    rig.transportPairs = {transportPair(layers[1], layers[0]), transportPair(layers[6], layers[0]),
                          transportPair(layers[2], layers[6]), transportPair(layers[7], layers[1])};
    const LoadedRig loaded(rig);
    Core_SetExpression(loaded, "blink", 1, nullptr, 0);
    Core_Update(loaded, 0);
    const std::vector<float> tear = loaded.shift(8);
    EXPECT_GT(tear[1], 2);
    // Nothing is set before this second update, so a movement that arrived one frame late would
    // show as a difference. The comparison has no tolerance.
    Core_Update(loaded, 0);
    EXPECT_EQ(loaded.shift(8), tear);
}

TEST_F(SharedIris, GoesTheWaysOfBothWhileTheHeadTurns) {
    const auto shiftBy = [&](const std::function<void(float)>& move) {
        move(0);
        Core_Update(rig_, 0);
        const std::vector<float> before = rig_.shift(kPupil);
        move(1);
        Core_Update(rig_, 0);
        const std::vector<float> after = rig_.shift(kPupil);
        return std::vector{after[0] - before[0], after[1] - before[1]};
    };
    const auto near = [](float x, float y) {
        return ElementsAre(testing::FloatNear(x, 1e-3f), testing::FloatNear(y, 1e-3f));
    };
    EXPECT_THAT(shiftBy([&](float x) { look(x); }), near(4, 0));
    // The lids reach from 12 to 36 and the iris begins at 20, which is 8 / 24 of the way down. Two
    // thirds of the 6 at the top are left there: 6 * 2 / 3 = 4.
    EXPECT_THAT(shiftBy([&](float x) { blink(x); }), near(0, 4));  // a third of the way down the lids
    const std::vector<float> lidsWithGaze = cage(kLids);
    look(0);
    Core_Update(rig_, 0);
    const std::vector<float> lids = cage(kLids);
    for (int i = 0; i < 4; ++i) {
        EXPECT_NEAR(lidsWithGaze[2 * i + 1], lids[2 * i + 1], 1e-3f) << "they stay shut";
        EXPECT_GT(lidsWithGaze[2 * i], lids[2 * i]) << "and come along";
    }
    // On a head that turns meanwhile, as far as that bends the way.
    turn(1);
    look(1);
    Core_Update(rig_, 0);
    const std::vector<float> looking = rig_.shift(kPupil);
    // The head goes back by just a hundredth in the same frame as the gaze, so nearly the whole
    // difference must come from the gaze's 4. The tolerance of 0.5 leaves room for the bend of the
    // turned head.
    turn(0.99f);
    look(0);
    Core_Update(rig_, 0);
    EXPECT_NEAR(looking[0] - rig_.shift(kPupil)[0], 4, 0.5f);
}

// What the artist's hand holds stays under it, and letting go changes nothing.
TEST_F(SharedIris, StaysWhereTheHandLeavesIt) {
    turn(1);
    look(1);
    blink(0.5f);
    Core_Update(rig_, 0);
    const std::vector<float> before = cage(kLids);
    const PointList drag{0, 2, 0, 0, 1, 0, 0, 0};
    std::vector<float> held = before;
    // An override replaces the whole cage, so the drag is added to what the cage shows now. A
    // residual is added by the model itself, and therefore gets the bare drag further down.
    for (std::size_t i = 0; i < held.size(); ++i) held[i] += drag[i];
    Live_SetCageOverride(rig_, kLids, held.data(), 4);
    Core_Update(rig_, 0);
    EXPECT_THAT(cage(kLids), near(held));
    const std::vector<float> whileHeld = picture();

    Live_SetCageOverride(rig_, kLids, nullptr, 0);
    Live_SetChildResidual(rig_, kLids, drag.data(), 4);
    Core_Update(rig_, 0);
    EXPECT_THAT(picture(), near(whileHeld));

    // Coming along is no departure.
    std::vector<float> composed(8);
    for (const std::int32_t layer : {kEye, kLids}) {
        EXPECT_EQ(Live_ChildComposition(rig_, layer, 1, composed.data(), 4), 1);
        std::vector<float> departure = cage(layer);
        // The composition holds the cage without the residual. What is left after subtracting it
        // is the drag for the lids and eight zeros for the eye, even though the eye has been
        // carried along.
        for (std::size_t i = 0; i < departure.size(); ++i) departure[i] -= composed[i];
        EXPECT_THAT(departure, near(layer == kLids ? drag : PointList(8)));
    }
}

// --- Looks and place ------------------------------------------------------------------------------

TEST(LiveLooks, ShowUnlessADriverSaysOtherwise) {
    const LoadedRig rig;
    const std::int32_t targets[] = {kHead, kHair};
    CoreLayerAppearance looks;
    const auto authorAndUpdate = [&](float opacity) {
        EXPECT_EQ(Live_SetAuthoredAppearance(rig, kFace, opacity, 2, kBlendScreen, targets, 2), 1);
        Core_Update(rig, 0);
        Core_LayerAppearance(rig, kFace, &looks);
        return looks.opacity;
    };
    EXPECT_EQ(authorAndUpdate(0.5f), 0.5f);
    EXPECT_EQ(looks.visible, 1);
    EXPECT_EQ(looks.blend, kBlendScreen);
    std::int32_t count = 0;
    const std::int32_t* const clipTargets = Core_LayerClipTargets(rig, kFace, &count);
    EXPECT_THAT(std::vector(clipTargets, clipTargets + count), ElementsAre(kHead, kHair));
    Core_SetExpression(rig, "smile", 1, nullptr, 0);
    // At full smile the expression decides: the opacity reads 0.75 although 0.25 was just
    // authored. The authored value is kept underneath and comes out when the smile is back at 0.
    EXPECT_EQ(authorAndUpdate(0.25f), 0.75f);
    Core_SetExpression(rig, "smile", 0, nullptr, 0);
    Core_Update(rig, 0);
    Core_LayerAppearance(rig, kFace, &looks);
    EXPECT_EQ(looks.opacity, 0.25f);
}

TEST(LivePlace, MovesTheLayerAndWhatDependsOnIt) {
    const LoadedRig rig;
    float affine[6];
    EXPECT_EQ(Live_SetLayerTransform(rig, kEyes, 40, 10, 2, 3, 0, 0.5f, 0.25f), 1);
    Core_LayerTransform(rig, kEyes, affine);
    // Two rows of three: scale 2 with offset 40 + 0.5, then scale 3 with offset 10 + 0.25. Without
    // rotation the other two entries are 0.
    EXPECT_THAT(affine, ElementsAre(2, 0, 40.5f, 0, 3, 10.25f));
    Core_Update(rig, 0);
    std::int32_t count = 0;
    const std::int32_t* const changed = Core_LayersChanged(rig, &count);
    EXPECT_THAT(std::vector(changed, changed + count), ElementsAre(kEyes, kIris));
}

// --- Head poses -----------------------------------------------------------------------------------

// The face rides on a head and on a body; both have poses.
class LivePoses : public testing::Test {
protected:
    enum : std::int32_t { kBody = 2, kCheeks };
    using Poses = std::vector<PoseKeyframeRecord>;

    static ModelData rigWith(const Poses& poses) {
        ModelData rig;
        rig.width = rig.height = 64;
        rig.layers = {squareLayer(kHead, "head", 0, 0, 64), squareLayer(kBody, "body", 0, 0, 64),
                      squareLayer(kCheeks, "cheeks", 16, 16, 16)};
        const std::vector<LayerRecord>& layers = rig.layers;
        for (const int pose : {0, 1}) {
            rig.layers[pose].kind = LayerRecord::kPoseKind;
            rig.transportPairs.push_back(transportPair(layers[2], layers[pose]));
        }
        if (!poses.empty()) rig.poseSets = {{kHead, poses}};
        rig.poseSets.push_back({kBody, {{1, 0, 0, shift(0, 2), {{kCheeks, shift(0, 1)}}, {}, {}, {}}}});
        return rig;
    }
    static std::int32_t set(CoreModel* rig, std::int32_t layer, const Poses& poses, int cut = 0) {
        // The payload names the head whatever layer is passed in, which is how a test gets a
        // record that does not belong to its layer. The cut lowers just the size that is passed
        // on, so the record ends too early.
        const std::vector<std::uint8_t> payload = posePayload({kHead, poses});
        return Live_SetHeadPoses(rig, layer, payload.data(), static_cast<std::int32_t>(payload.size()) - cut);
    }
    static std::vector<float> picture(const LoadedRig& rig) {
        Core_Update(rig, 0);
        std::vector<float> all;
        for (std::int32_t layer = kHead; layer <= kCheeks; ++layer) {
            const std::vector<float> vertices = rig.vertices(layer);
            all.insert(all.end(), vertices.begin(), vertices.end());
        }
        CoreLayerAppearance looks;
        Core_LayerAppearance(rig, kCheeks, &looks);
        all.push_back(looks.opacity);
        return all;
    }

    const PoseKeyframeRecord ahead_{0, 0, 0, shift(0, 0), {}, {{kCheeks, 1}}, {}, {}};
    const PoseKeyframeRecord turned_{1, 0, 0, shift(6, 0), {{kCheeks, shift(3, 0)}}, {{kCheeks, 0.5f}}, {}, {}};
    const PoseKeyframeRecord bent_{1, 0, 0, {4, 0, 4, 1, 8, 0, 2, 2}, {}, {}, {}, {}};
    const PoseKeyframeRecord up_{0, 1, 0, {0, 4, 1, 4, 0, 3, 0, 9}, {{kCheeks, shift(0, 2)}}, {}, {}, {}};
};

TEST_F(LivePoses, AreThoseOfAModelThatWasMadeWithThem) {
    const Poses cases[] = {{ahead_, turned_}, {ahead_, bent_, up_}, {turned_}, {}, {ahead_, up_, turned_}};
    // This rig lives through the whole list, so poses left over from one case would spoil the
    // next. The cases include sets without a pose straight ahead, an empty set, and records in
    // another order.
    const LoadedRig rig(rigWith({bent_}));
    for (const Poses& poses : cases) {
        const LoadedRig made(rigWith(poses));
        ASSERT_EQ(poses.empty() ? Live_SetHeadPoses(rig, kHead, nullptr, 0) : set(rig, kHead, poses), 1);
        for (const float yaw : {1.0f, 0.5f}) {
            for (const LoadedRig* const model : {&rig, &made}) Core_SetHeadDirection(*model, yaw, 0.25f, 0.1f);
            ASSERT_THAT(picture(rig), testing::Pointwise(testing::FloatNear(1e-4f), picture(made)))
                << "case " << &poses - cases << ", yaw " << yaw;
        }
    }
}

TEST_F(LivePoses, ChangeOnAHeadThatStaysTurned) {
    const LoadedRig rig(rigWith({ahead_, turned_})), other(rigWith({ahead_, bent_})), none(rigWith({}));
    // The direction is set once. After that the poses change under a standing head, and they have
    // to take effect without a new direction.
    for (const LoadedRig* const model : {&rig, &other, &none}) Core_SetHeadDirection(*model, 1, 0, 0);
    const std::vector<float> before = picture(rig);
    EXPECT_EQ(set(rig, kHead, {ahead_, bent_}, 1), 0) << "cut short";
    EXPECT_EQ(set(rig, kBody, {ahead_, bent_}), 0) << "of another layer";
    EXPECT_EQ(picture(rig), before);
    EXPECT_EQ(set(rig, kHead, {ahead_, bent_}), 1);
    EXPECT_EQ(picture(rig), picture(other));
    EXPECT_EQ(Live_SetHeadPoses(rig, kHead, nullptr, -4), 1);
    EXPECT_EQ(picture(rig), picture(none));
}

// --- Physics --------------------------------------------------------------------------------------

TEST(LivePhysics, IsReplacedWhileItMoves) {
    const ModelData data = swingingRig();
    const LoadedRig rig(data), undisturbed(data);
    const auto blow = [](CoreModel* model, int frames) {
        Core_SetPhysicsWind(model, 3000, 0);
        while (frames-- > 0) Core_Update(model, 1.0f / 60);
    };
    const auto nodes = [](CoreModel* model) {
        std::vector<float> points(2 * Live_PhysicsNodes(model, kHair, nullptr, 0));
        Live_PhysicsNodes(model, kHair, points.data(), static_cast<std::int32_t>(points.size() / 2));
        return points;
    };
    const auto set = [&](const PhysicsRecord& record, std::int32_t layer, int cut = 0) {
        const std::vector<std::uint8_t> payload = physicsPayload(record);
        return Live_SetPhysics(rig, layer, payload.data(), static_cast<std::int32_t>(payload.size()) - cut);
    };
    blow(rig, 5);
    blow(undisturbed, 5);
    ASSERT_EQ(nodes(rig).size(), 8);

    // The same body goes on as if nothing had happened.
    PhysicsRecord record = data.physics[0];
    // Setting the same record again must keep the motion: if the body started over, the five
    // frames of wind before would be lost and the nodes would differ from the undisturbed ones.
    EXPECT_EQ(set(record, kHair), 1);
    blow(rig, 5);
    blow(undisturbed, 5);
    EXPECT_THAT(nodes(rig), testing::Pointwise(testing::FloatNear(1e-3f), nodes(undisturbed)));

    // What is cut short or meant for another layer changes nothing.
    const std::vector<float> before = nodes(rig);
    EXPECT_EQ(set(record, kHair, 1), 0);
    EXPECT_EQ(set(record, kFace), 0);
    EXPECT_EQ(set(record, 99), 0);
    EXPECT_EQ(nodes(rig), before);

    // Another number of nodes starts at rest.
    record.nodes.pop_back();
    record.nodes[1].links.clear();
    // With three nodes instead of four, the old motion no longer fits the body, so the positions
    // are those of rest, even before the next update.
    EXPECT_EQ(set(record, kHair), 1);
    EXPECT_THAT(nodes(rig), ElementsAre(0, 0, 8, 0, 0, 8));

    std::int32_t count = -7;
    blow(rig, 5);
    const float* const rigid = Live_RigVertices(rig, kHair, &count);
    ASSERT_EQ(count, 9);
    EXPECT_NE(std::vector(rigid, rigid + 18), rig.vertices(kHair));
    // The 18 floats are the 9 points of the hair without its swing. The copy keeps them for the
    // last check, when the physics are gone and the drawn vertices must equal them although the
    // wind still blows.
    const std::vector<float> atRest(rigid, rigid + 18);
    EXPECT_EQ(Live_SetPhysics(rig, kHair, nullptr, -4), 1);
    blow(rig, 1);
    EXPECT_EQ(Live_PhysicsNodes(rig, kHair, nullptr, 0), 0);
    EXPECT_EQ(Live_RigVertices(rig, kHair, &count), nullptr);
    EXPECT_EQ(count, 0);
    EXPECT_EQ(rig.vertices(kHair), atRest);
}

TEST(LiveCalls, RefuseWhatDoesNotFit) {
    const LoadedRig rig;
    float points[8] = {};
    std::int32_t count = -7;
    // Sizes have to be checked before anything is written: points has room for 4 points, but one
    // case asks for 8. The last case folds pointer and count into one answer, which is 0 unless a
    // list is handed out that has no entries.
    const std::function<std::int32_t(CoreModel*)> cases[] = {
        [&](auto m) { return Live_SetAuthoredCage(m, 99, points, 4); },
        [&](auto m) { return Live_SetAuthoredCage(m, kFace, points, 3); },
        [&](auto m) { return Live_SetAuthoredCage(m, kFace, nullptr, 4); },
        [&](auto m) { return Live_SetCageOverride(m, kFace, points, 0); },
        [&](auto m) { return Live_SetCageOverride(m, 99, nullptr, 0); },
        [&](auto m) { return Live_SetAuthoredAppearance(m, 99, 1, 1, 0, nullptr, 0); },
        [&](auto m) { return Live_HoldLooks(m, 99, 1, 1, 1); },
        [&](auto m) { return Live_SetChildBaseBlend(m, kFace, 1); },
        [&](auto m) { return Live_SetChildResidual(m, kNose, points, -4); },
        [&](auto m) { return Live_SetEyeQuery(m, kHead, 0, 0, 0, 0); },
        [&](auto m) { return Live_SetLayerTransform(m, 99, 0, 0, 1, 1, 0, 0, 0); },
        [&](auto m) { return Live_SetPhysics(m, 99, nullptr, 0); },
        [&](auto m) { return Live_SetPoseContext(m, kFace, 0, 0, 0); },
        [&](auto m) { return Live_SetHeadPoses(m, 99, nullptr, 0); },
        [&](auto m) { return Live_RigCage(m, kFace, points, 8); },
        [&](auto m) { return Live_RigCage(m, kFace, nullptr, 4); },
        [&](auto m) { return Live_PhysicsNodes(m, kFace, points, 4); },
        [&](auto m) { return Live_PoseDirection(m, kHead, points); },
        [&](auto m) { return Live_ChildComposition(m, kFace, 1, points, 4); },
        [&](auto m) { return Live_CarryOver(m, m); },
        [&](auto m) { return Live_CarryOver(m, nullptr); },
        [&](auto m) { return Live_LayerCosts(m, &count) && count == 0; },
    };
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        EXPECT_EQ(cases[i](rig), 0) << i;
        EXPECT_EQ(cases[i](nullptr), 0) << i;
    }
    EXPECT_STREQ(Core_LastError(rig), "");
}

TEST(LiveCosts, NameTheLayersThatWereWorkedOn) {
    const LoadedRig rig;
    Core_SetExpression(rig, "smile", 1, nullptr, 0);
    Core_Update(rig, 0);
    std::int32_t count = 0;
    const LayerCost* const costs = Live_LayerCosts(rig, &count);
    const auto worked = [&](std::int32_t layer, std::int32_t stage) {
        return std::any_of(costs, costs + count, [&](const LayerCost& cost) {
            return cost.layer == layer && cost.stage == stage && cost.ms > 0;
        });
    };
    EXPECT_TRUE(worked(kFace, kCostOwn));
    // The nose has costs of composition because it rides on the face that the smile moves, while
    // the eyes were left alone and have none of their own.
    EXPECT_TRUE(worked(kNose, kCostChildComposition));
    EXPECT_FALSE(worked(kEyes, kCostOwn));
}

// --- From one model to the next -------------------------------------------------------------------

// A document is written and loaded again in the middle of everything, with its records in another order. A tracked
// face outdoes gaze, and an expression hides what it does to looks, so they have their turns.
class CarryOver : public testing::TestWithParam<bool> {};

TEST_P(CarryOver, GoesOnWhereTheOldModelStood) {
    ModelData data = swingingRig();
    data.parameters[0].easeMs = 300;
    // The two entries differ in nothing but the id and are listed in reverse for the second model,
    // so state matched by position instead of by id would land on the wrong one.
    data.parameters.push_back(data.parameters[0]);
    data.parameters[1].id = "other";
    data.clips.push_back(data.clips[0]);
    data.clips[1].id = "still";
    const LoadedRig old(data);
    std::reverse(data.parameters.begin(), data.parameters.end());
    std::reverse(data.clips.begin(), data.clips.end());
    std::reverse(data.expressions.begin(), data.expressions.end());
    const LoadedRig next(data);

    const std::int32_t jaw[] = {1};
    Core_SetParameterDirection(old, "mouth", 1, 0);
    Core_SetParameter(old, "mouth", 0.5f, 1);
    if (!GetParam()) Core_SetExpression(old, "smile", 0.25f, jaw, 1);
    Core_PlayClip(old, "nod", 0.5f, 300, 400, 1, jaw, 1);
    Core_SetHeadDirection(old, 0.5f, 0.25f, 0.1f);
    Core_SetGaze(old, 0.5f, 0);
    Core_SetPhysicsWind(old, 2000, 0);
    Core_SetPhysicsStrength(old, kHair, 0.5f);
    // Ten frames are about 167 ms, well short of the easeMs of 300, so the hand-over falls into
    // the middle of the easing. In the tracked case the smile is on for the first 5 frames and off
    // for the rest, which leaves a look behind that no current input explains.
    for (int frame = 0; frame < 10; ++frame) {
        // The nose is hidden by the smile and stays so.
        const float weights[] = {0.5f, 0.5f, 0.25f, 0.75f}, features[] = {0, frame < 5 ? 1.0f : 0.0f};
        if (GetParam()) Core_PushKernelWeights(old, "tracker-2/2", features, 2, weights, 2, 2);
        Core_Update(old, 1.0f / 60);
    }
    // The stop comes one frame before the hand-over, so the new model has to take over a clip that
    // has just been told to end.
    Core_StopClip(old, "nod");
    Core_Update(old, 1.0f / 60);

    // From here on neither model gets any input. The new one has to go the same way for 40 frames
    // on the strength of what was carried over, clip playhead included.
    ASSERT_EQ(Live_CarryOver(next, old), 1);
    for (int frame = 0; frame < 40; ++frame) {
        Core_Update(old, 1.0f / 60);
        Core_Update(next, 1.0f / 60);
        for (const std::int32_t layer : {kHead, kFace, kNose, kHair, kEyes, kIris}) {
            ASSERT_THAT(next.vertices(layer), testing::Pointwise(testing::FloatNear(2e-3f), old.vertices(layer)))
                << "layer " << layer << ", frame " << frame;
            CoreLayerAppearance before, now;
            Core_LayerAppearance(old, layer, &before);
            Core_LayerAppearance(next, layer, &now);
            ASSERT_EQ(now.visible, before.visible) << "layer " << layer << ", frame " << frame;
            ASSERT_FLOAT_EQ(now.opacity, before.opacity) << "layer " << layer << ", frame " << frame;
        }
        ASSERT_EQ(Core_ClipPlayheadMs(next, "nod"), Core_ClipPlayheadMs(old, "nod"));
    }
}

INSTANTIATE_TEST_SUITE_P(WithATrackedFace, CarryOver, testing::Bool());

// The nose is hidden by the smile and stays so, until its group is shown or hidden or no expression hides it any more.
TEST(LiveCalls, CarryOverNoLookThatNoExpressionMakesAnyMore) {
    ModelData data = sampleRig();
    const LoadedRig old(data);
    for (const float smile : {1.0f, 0.0f}) {
        const float weights[] = {0.5f, 0.5f, 0.25f, 0.75f}, features[] = {0, smile};
        Core_PushKernelWeights(old, "tracker-2/2", features, 2, weights, 2, 2);
        Core_Update(old, 1.0f / 60);
    }
    // Loads a new model from data as it stands at the moment of the call, so the edits below reach
    // the next model, while the old one still holds the look from its second frame.
    const auto isNoseShown = [&] {
        const LoadedRig next(data);
        Live_CarryOver(next, old);
        Core_Update(next, 1.0f / 60);
        CoreLayerAppearance looks;
        Core_LayerAppearance(next, kNose, &looks);
        return looks.visible != 0;
    };
    EXPECT_FALSE(isNoseShown());
    // An expression that shows the nose, or none that touches it, can no longer account for the
    // hidden look, so the nose comes up visible in both cases.
    data.expressions[1].visible = {{kNose, 1}};
    EXPECT_TRUE(isNoseShown());
    data.expressions[1].visible.clear();
    EXPECT_TRUE(isNoseShown());
}

}  // namespace
}  // namespace Vantor::Core
