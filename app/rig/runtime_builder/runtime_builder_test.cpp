/*
 * Builds live and exported models of a small rig and looks at them in two ways: parsed into plain
 * records, to compare single values, and loaded by the engine, to see that it accepts and plays
 * them. FullRig fills the stores of the document, partly with entries that a model has to leave
 * out. The later tests change one thing each, such as a scale, a picture or the open document, and
 * check what is built or which message the artist gets.
 */
#include "app/rig/runtime_builder/runtime_builder.h"

#include <QCoroTask>
#include <gmock/gmock.h>

#include "app/animation/model/clips/clip_store.h"
#include "app/animation/model/physics_model_store.h"
#include "app/base/task_testing.h"
#include "app/engine/bindings/engine_values.h"
#include "app/engine/session/load_live_model.h"
#include "app/files/runtime/runtime_blob_writer.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/model/kernel/kernel_regions.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/runtime_builder/rigged_document_testing.h"
#include "app/stage/model/depth/depth_store.h"
#include "native/core/reader/parse_blob.h"

namespace quillo {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using Vantor::Core::ModelData;

namespace {

using Offsets = std::vector<QPointF>;

/// With something of everything that a model can hold.
struct FullRig : RiggedDocument {
    // The tests below rely on these numbers. Cages have four handles, so each list of deltas has
    // four points; the head's cage stays at rest and so gives no base record.
    FullRig() {
        for (const int layer : {kFace, kNose, kHead}) addCage(layer);
        document.part<MeshStore>().setCageDeltas("cage1", Offsets(4, {1, 2}));
        document.part<PoseBindings>().bind(kNose, kHead);
        document.part<MeshStore>().setCageDeltas(QStringLiteral("cage%1").arg(kNose), Offsets(4, {3, 0}));

        LayerLookNotifiers& looks = document.layers.looks();
        // With the group's 0.5 this makes 0.4 in the model.
        looks.opacityOf(kNose, 1).set(0.8);
        looks.offsetOf(kNose).set({7, -3});
        looks.clipTargetsOf(kNose).set({kFace});
        // Hides the group only; the nose's own flag isn't touched.
        looks.flagOf(kFeatures, true).set(false);

        PoseKeyframe left;
        left.dir = {-1, 0};
        left.deltas = Offsets(4, {-6, 0});
        left.overrides[kNose] = Offsets(4, {-1, 0});
        // The same in both keyframes, unlike the opacity below, so that only the opacity should
        // reach the model.
        left.appearance.blendMode[kNose] = LayerBlendMode::screen;
        left.appearance.opacity[kNose] = 0.8;
        document.part<PoseKeyframeStore>().add(kHead, left);
        PoseKeyframe right = left;
        right.dir = {1, 0};
        right.appearance.opacity[kNose] = 0.3;
        document.part<PoseKeyframeStore>().add(kHead, right);
        document.part<PoseKeyframeStore>().add(99, left);  // no such layer: the engine would refuse the model
        EyeKeyframe up;
        up.gaze = {0, -1};
        up.deltas = Offsets(4, {0, -2});
        document.part<EyeKeyframeStore>().add(kFace, up);
        // A group has no layer record, so this eye pose has to be left out.
        document.part<EyeKeyframeStore>().add(kFeatures, up);

        ExpressionKeyframe smile;
        smile.id = "smile";
        smile.name = "Smile";
        smile.deltas[kFace] = Offsets(4, {10, 0});
        smile.weightCurve = TimingCurve{{{0, 0}, {0.5, 0.9}, {1, 1}}};
        // Differs from the blend threshold, which isn't set and is expected as 0.5.
        smile.clipThreshold = 0.25;
        smile.pairOpacityCurves["frown"] = TimingCurve();
        document.part<ExpressionList>().add(smile);

        KeyPackage package;
        package.id = "p1";
        package.keys = {"shift", "a"};
        package.samples.resize(1);
        package.samples[0].exprId = "smile";
        document.part<KeyPackageList>().add(package);
        document.part<KeyPackageList>().add(KeyPackage{.id = "p2"});
        // The three packages cover the ways to a name: from the keys without a label ("A+SHIFT"),
        // from the position without either ("param2"), and from the label without its outer spaces
        // ("Wink").
        document.part<KeyPackageList>().add(KeyPackage{.id = "p3", .label = " Wink "});

        AnimationClip clip{.id = "blink", .name = "Blink", .layerId = kFace};
        clip.keys.resize(2);
        clip.keys[1].t = 250;
        // The only thing that this key changes, so the other values of its lane have to come out
        // as unset.
        clip.keys[1].appearance.blendMode[kNose] = LayerBlendMode::add;
        document.part<ClipStore>().add(clip);

        KernelRegion mouth;
        mouth.name = "Mouth";
        // The second handle of the face alone; its node regions are therefore expected as -1, 0,
        // -1, -1.
        mouth.nodes = {{kFace, 1}};
        document.part<KernelRegionSet>().replaceAll({mouth});

        document.part<PhysicsModelStore>().update(kFace, [](PhysicsModel& model) {
            // Sits on handle 2 of the face's cage, the corner at (35, 35).
            model.createNodesForHandles(std::vector<PhysicsNodeOnHandle>{{{"cage1", 2}, {35, 35}, {}}});
        });
        document.part<PhysicsModelStore>().update(kNose, [](PhysicsModel&) {});  // without nodes
    }
};

// A failed parse is reported with the reader's own message, and the test goes on with what was
// read.
ModelData parsed(const QByteArray& file) {
    ModelData model;
    std::string error;
    const auto* const bytes = reinterpret_cast<const std::uint8_t*>(file.constData());
    EXPECT_TRUE(Vantor::Core::parseBlob(bytes, quint64(file.size()), model, error)) << error;
    return model;
}

// The returned pointer unloads the model when it goes, so callers have to keep it as long as they
// ask the engine about it.
CoreModelPtr loaded(const QByteArray& file) {
    const CoreBindings& core = builtEngine().core;
    const auto* const bytes = reinterpret_cast<const std::uint8_t*>(file.constData());
    CoreModelPtr model(core.Core_LoadFromMemory(bytes, quint64(file.size()), nullptr), {core.Core_Unload.pointer()});
    EXPECT_TRUE(model) << core.Core_LastError(nullptr);
    return model;
}

// The bytes run through 50 values from `first`. A row of 40 pixels has 160 bytes, no multiple of
// 50, so neighbouring rows differ and a shifted copy would be noticed.
QByteArray picture(int width, int height, char first) {
    QByteArray rgba(4 * width * height, '\0');
    for (qsizetype i = 0; i < rgba.size(); ++i) rgba[i] = char(first + i % 50);
    return rgba;
}

}  // namespace

TEST(RuntimeModelBuilder, LiveModelHoldsTheWholeRigAndNoPictures) {
    FullRig rig;
    // Half the layer's size on each side, to show that a live model knows the picture's size
    // without holding its bytes.
    rig.pixels.put(rig.kFace, picture(20, 20, 1), 20, 20);
    const auto built = valueOf(rig.builder.buildLive());
    ASSERT_TRUE(built);
    ASSERT_TRUE(loaded(built->bytes));
    // Six layers have records; the group has none, and its opacity and visibility go into its
    // layers.
    EXPECT_EQ(built->inputs.layers.size(), 6u);

    const ModelData model = parsed(built->bytes);
    std::vector<int> order;
    for (const auto& layer : model.layers) order.push_back(layer.id);
    // The tree from bottom to top, with the group replaced by its brow and nose.
    EXPECT_THAT(order, ElementsAre(rig.kFace, rig.kEar, rig.kEyes, rig.kBrow, rig.kNose, rig.kHead));

    const auto& face = *findLayerById(model, rig.kFace);
    EXPECT_EQ(std::pair(face.texW, face.scale), std::pair(20u, 0.5f)) << "shown in a lower resolution, it moves as far";
    EXPECT_THAT(face.texture, IsEmpty());
    EXPECT_THAT(face.basis, IsEmpty());
    EXPECT_THAT(face.nodeRegion, ElementsAre(-1, 0, -1, -1));
    // The last vertex is the layer's lower right corner.
    EXPECT_EQ(std::vector<float>(face.uvs.end() - 2, face.uvs.end()), (std::vector<float>{1, 1}));

    const auto& nose = *findLayerById(model, rig.kNose);
    EXPECT_FLOAT_EQ(nose.opacity, 0.4f);
    EXPECT_FALSE(nose.visible) << "its group is hidden";
    EXPECT_EQ(nose.blend, 1);
    EXPECT_EQ(std::pair(nose.tx, nose.ty), std::pair(7.f, -3.f));
    EXPECT_THAT(nose.clipTargets, ElementsAre(rig.kFace));
    EXPECT_THAT(nose.parents, ElementsAre(rig.kHead));
    EXPECT_THAT(findLayerById(model, rig.kEyes)->members, ElementsAre(rig.kBrow, rig.kEar));

    // Only face and nose: the head has a cage too, but no offsets.
    ASSERT_EQ(model.bases.size(), 2u);
    EXPECT_EQ(model.bases[0].deltas, (std::vector<float>{1, 2, 1, 2, 1, 2, 1, 2}));
    EXPECT_EQ(model.bases[1].deltas, (std::vector<float>{3, 0, 3, 0, 3, 0, 3, 0})) << "bound: the artist's part alone";

    // The nose carried by the head is the one pair; brow and ear are the two members of the eyes.
    ASSERT_EQ(model.transportPairs.size(), 1u);
    ASSERT_EQ(model.memberBindings.size(), 2u);
    EXPECT_EQ(model.memberBindings[0].member, rig.kBrow);

    // The keyframe for layer 99 is gone, and both of the head's are in one set.
    ASSERT_EQ(model.poseSets.size(), 1u);
    EXPECT_EQ(model.poseSets[0].keyframes[0].overrides[0].key, rig.kNose);
    // 0.8 on one side and 0.3 on the other, so the poses do change it.
    EXPECT_THAT(model.poseSets[0].keyframes[0].opacity, SizeIs(1));
    EXPECT_THAT(model.poseSets[0].keyframes[0].blend, IsEmpty()) << "the same in all poses: no pose changes it";
    ASSERT_EQ(model.eyeSets.size(), 1u);
    EXPECT_FLOAT_EQ(model.eyeSets[0].keyframes[0].gy, -1);

    ASSERT_EQ(model.expressions.size(), 1u);
    EXPECT_THAT(model.expressions[0].weightCurve, ElementsAre(0, 0, 0.5f, 0.9f, 1, 1));
    EXPECT_FLOAT_EQ(model.expressions[0].clipThreshold, 0.25f);
    EXPECT_FLOAT_EQ(model.expressions[0].blendThreshold, 0.5f);

    std::vector<std::string> parameters;
    for (const auto& parameter : model.parameters) parameters.push_back(parameter.name);
    EXPECT_THAT(parameters, ElementsAre("A+SHIFT", "param2", "Wink"));

    ASSERT_EQ(model.clips.size(), 1u);
    ASSERT_EQ(model.clips[0].keys[1].lanes.size(), 1u);
    const auto& lane = model.clips[0].keys[1].lanes[0];
    // NaN and -1 stand for an opacity and a visibility that the key leaves alone.
    EXPECT_TRUE(lane.layer == rig.kNose && lane.deltas.empty() && std::isnan(lane.opacity) && lane.visible == -1);
    EXPECT_EQ(lane.blend, 3);

    // The rig has a kernel region, but `trainedKernel` gives none by default.
    EXPECT_FALSE(model.hasKernel);
    ASSERT_EQ(model.physics.size(), 1u);
    EXPECT_EQ(model.physics[0].nodes[0].ownerCp, 2);
}

// Follows pictures and normal maps through gathering, cutting and atlas packing to the place where
// the engine says they are, then plays the model.
TEST(RuntimeModelBuilder, ExportedModelPlaysWithItsPictures) {
    FullRig rig;
    const QByteArray color = picture(40, 40, 1);
    rig.pixels.put(rig.kFace, color, 40, 40);
    rig.pixels.put(rig.kNose, picture(10, 20, 60), 10, 20);
    rig.document.layers.looks().lightModeOf(rig.kNose).set(LayerLight::flat);
    QImage baked(200, 100, QImage::Format_RGBA8888);
    // One colour all over, so that each layer's cut has the same pixels wherever it lies: 10, 20
    // and 30 at a depth of 40 become 2, 3 and 5.
    baked.fill(QColor(10, 20, 30, 40));
    // The ear has a normal map but no picture.
    rig.document.part<DepthStore>().applyLoaded({{rig.kFace, {baked}}, {rig.kNose, {baked}}, {rig.kEar, {baked}}}, {});

    const auto file = valueOf(rig.builder.buildExport());
    ASSERT_TRUE(file);
    const ModelData model = parsed(*file);
    ASSERT_EQ(model.atlases.size(), 1u);
    // An export carries the basis, unlike the live model above.
    EXPECT_FALSE(findLayerById(model, rig.kFace)->basis.empty());

    const CoreModelPtr playing = loaded(*file);
    ASSERT_TRUE(playing);
    const CoreBindings& core = builtEngine().core;
    const auto& atlas = model.atlases[0];
    // The engine gives the place in shares of the atlas. Rounding undoes the float error, and 4
    // bytes per pixel make it an index into the atlas bytes.
    const auto firstPixelOf = [&](int layer) {
        float place[4];
        core.Core_LayerAtlasRect(playing.get(), layer, place);
        const int x = qRound(place[0] * float(atlas.w)), y = qRound(place[1] * float(atlas.h));
        return 4 * (std::size_t(y) * atlas.w + std::size_t(x));
    };
    const auto normal = [&](int layer) {
        const auto first = atlas.depth.begin() + std::ptrdiff_t(firstPixelOf(layer));
        return std::vector(first, first + 4);
    };
    // 160 bytes are one row of the 40 pixel wide picture, so this compares without crossing into
    // the atlas's next row.
    const QByteArray firstRow(reinterpret_cast<const char*>(&atlas.color[firstPixelOf(rig.kFace)]), 160);
    EXPECT_EQ(firstRow, color.first(160));
    EXPECT_THAT(normal(rig.kFace), ElementsAre(2, 3, 5, 40)) << "scaled by the depth";
    EXPECT_THAT(normal(rig.kNose), ElementsAre(128, 128, 255, 40)) << "flat light";

    // A key moves the face.
    core.Core_Update(playing.get(), 0.01f);
    // Vertex 12 is the middle of the 5 x 5 grid; points are pairs, so 2 * 12 is its x.
    const auto middle = [&] { return enginePoints(core.Core_LayerVertices, playing.get(), int(rig.kFace))[2 * 12]; };
    const float before = middle();
    EXPECT_EQ(core.Core_SetParameter(playing.get(), "p1", 1, 0), kCoreOk);
    // One second in all. The smile moves the face's handles by 10, and the middle must have gone
    // more than half of that.
    for (int frame = 0; frame < 60; ++frame) core.Core_Update(playing.get(), 1 / 60.f);
    EXPECT_GT(middle(), before + 5);
}

// The group of nose and brow has an opacity of 0.5.
TEST(RuntimeModelBuilder, GroupsShowTheirLayersWhateverMovesThem) {
    // An appearance that names the nose has to be combined with its group, or an expression, clip
    // or pose would show the layer at full strength or in a hidden group. With the group at 0.5,
    // the nose's 0.5 becomes 0.25 and the 0.3 of the right pose becomes 0.15.
    FullRig rig;
    // The face is in it for comparison: it is in no group, so its 0.5 has to stay.
    const LayerAppearance clear{.opacity = {{rig.kNose, 0.5}, {rig.kFace, 0.5}}, .visibility = {{rig.kNose, true}}};
    rig.document.part<ExpressionList>().replaceAll({ExpressionKeyframe{.appearance = clear}});
    rig.document.part<ClipStore>().add(AnimationClip{.layerId = rig.kNose, .keys = {{.appearance = clear}}});
    // The nose is set visible each time, so what comes out depends on the group's flag alone.
    for (const bool isShown : {false, true}) {
        rig.document.layers.looks().flagOf(rig.kFeatures, true).set(isShown);
        const ModelData model = parsed(valueOf(rig.builder.buildLive())->bytes);
        const auto& expression = model.expressions[0];
        // Looked up by layer, because the rig's own clip of the face is in the model too.
        const auto& clip = *std::ranges::find(model.clips, rig.kNose, &Vantor::Core::ClipRecord::layer);
        EXPECT_FLOAT_EQ(expression.opacity[0].value, 0.5f) << "of the face, which is in no group";
        EXPECT_FLOAT_EQ(expression.opacity[1].value, 0.25f);
        EXPECT_EQ(expression.visible[0].value, isShown);
        EXPECT_FLOAT_EQ(clip.keys[0].lanes[1].opacity, 0.25f);
        EXPECT_EQ(clip.keys[0].lanes[1].visible, isShown);
        EXPECT_FLOAT_EQ(model.poseSets[0].keyframes[1].opacity[0].value, 0.15f);
    }
}

// Exports the same layer with a picture of half its size and of its full size; the engine has to
// place both alike.
TEST(RuntimeModelBuilder, CoarsePicturesLieWhereWholeOnesDo) {
    RiggedDocument rig;
    const auto placeOfFace = [&](int side) {
        rig.pixels.put(rig.kFace, picture(side, side, 1), side, side);
        const CoreModelPtr playing = loaded(*valueOf(rig.builder.buildExport()));
        std::array<float, 6> place{};
        builtEngine().core.Core_LayerTransform(playing.get(), rig.kFace, place.data());
        return place;
    };
    EXPECT_EQ(placeOfFace(20), placeOfFace(40));
}

// Of three keyframes only the second fits the layout. The first has no target for the face, and
// the third has one point where two are needed.
TEST(RuntimeModelBuilder, KernelKeepsTheKeyframesThatFitItsLayout) {
    FullRig rig;
    rig.builder.trainedKernel = [&] {
        TrainedKernel kernel;
        kernel.schema = {"arkit", {"open"}, 1};
        // Counts numbers, not points: two nodes with x and y each, matching the two node regions
        // below.
        kernel.layout = {{rig.kFace, 4}};
        kernel.nodeRegion = {0, 1};
        kernel.regionCount = 2;
        // Region 0 with a cloud point of its own; it comes back as the override (5, 3).
        kernel.cloudPoints = {{0, {5, 3}}};
        kernel.fit = {1, 2};
        kernel.keyframes.resize(3);
        for (auto& keyframe : kernel.keyframes) keyframe.cloud = {1, 2, 3}, keyframe.features = {0.5f};
        kernel.keyframes[1].target[rig.kFace] = {{1, 2}, {3, 4}};
        kernel.keyframes[2].target[rig.kFace] = {{1, 2}};
        return std::optional(kernel);
    };
    const QByteArray file = valueOf(rig.builder.buildLive())->bytes;
    EXPECT_TRUE(loaded(file)) << "a fit of three keyframes would be refused";
    const ModelData model = parsed(file);
    ASSERT_TRUE(model.hasKernel);
    ASSERT_EQ(model.kernel.samples.size(), 1u);
    EXPECT_EQ(model.kernel.samples[0].name, "KF 1");
    EXPECT_THAT(model.kernel.samples[0].deltas, ElementsAre(1, 2, 3, 4));
    ASSERT_EQ(model.kernel.overrides.size(), 1u);
    EXPECT_THAT(model.kernel.overrides[0].points, ElementsAre(5, 3));
    // The name comes from the document's regions, not from the kernel.
    EXPECT_EQ(model.kernel.regionNames[0].name, "Mouth");
}

// Leaving a layer out must also take along what refers to it, or the engine wouldn't load the
// model. Here those are a carrier with poses, a member of the eyes, and a layer with a cage, eye
// poses, a clip and physics.
TEST(RuntimeModelBuilder, LeavesOutWhatIsScaledToNothing) {
    FullRig rig;
    rig.document.layers.layerNodeById(rig.kHead)->scale = 0;      // carries the nose, and has poses
    rig.document.layers.layerNodeById(rig.kBrow)->scaleY = -1;    // a member of the eyes
    // Not zero as a double, but below the smallest float, so it would be zero in a model that
    // holds floats.
    rig.document.layers.layerNodeById(rig.kFace)->scale = 1e-60;  // has a cage, eye poses, a clip and physics
    const auto built = valueOf(rig.builder.buildLive());
    ASSERT_TRUE(built);
    ASSERT_TRUE(loaded(built->bytes));
    const ModelData model = parsed(built->bytes);
    std::vector<int> order;
    for (const auto& layer : model.layers) order.push_back(layer.id);
    EXPECT_THAT(order, ElementsAre(rig.kEar, rig.kEyes, rig.kNose));
    // The nose itself stays, yet the head that carried it is gone.
    EXPECT_THAT(model.transportPairs, IsEmpty());
    // The ear remains as the only member of the eyes.
    EXPECT_EQ(model.memberBindings.size(), 1u);
}

// The limit of 16384 pixels is for pictures. A layer 20000 wide passes, since its picture has only
// 10000.
TEST(RuntimeModelBuilder, HoldsLayersThatAreLargerThanTheirPictures) {
    RiggedDocument rig;
    rig.document.layers.layerNodeById(rig.kFace)->width = 20000;
    rig.pixels.put(rig.kFace, picture(10000, 20, 1), 10000, 20);
    const auto built = valueOf(rig.builder.buildLive());
    ASSERT_TRUE(built);
    float affine[6] = {};
    builtEngine().core.Core_LayerTransform(loaded(built->bytes).get(), rig.kFace, affine);
    EXPECT_FLOAT_EQ(affine[0], 1);
}

// Each value is one above its limit: 16385 pixels on a side, then 65536 vertices.
TEST(RuntimeModelBuilder, RefusesLayersThatNoModelCanHold) {
    RiggedDocument rig;
    rig.pixels.put(rig.kFace, QByteArray(4 * 16385, '\0'), 16385, 1);
    EXPECT_EQ(
        failureOf(rig.builder.buildLive()),
        "Layer \"face\" is a 16385×1 picture; a graphics card draws at most 16384 pixels per side. Choose a lower "
        "working resolution in Settings.");
    // The picture is still too wide here, so this also shows that vertices are checked before
    // pictures.
    rig.document.meshes.of(rig.kFace)->setRestVertices(std::vector<float>(2 * 65536));
    EXPECT_EQ(failureOf(rig.builder.buildLive()),
              "Layer \"face\" has 65536 vertices; the runtime allows 65535. Remesh it coarser before exporting.");
}

TEST(RuntimeModelBuilder, NamesALayerWhosePictureIsDamaged) {
    RiggedDocument rig;
    LayerPixels pixels = compressPixels({.width = 40, .height = 40, .raw = picture(40, 40, 1)});
    // A wrong checksum, so that the damage is found when the export reads the pixels.
    pixels.crc32 = 1;
    rig.pixels.putRecord(rig.kFace, std::make_shared<LayerPixelRecord>(pixels));
    EXPECT_EQ(failureOf(rig.builder.buildExport()), "The picture of the layer \"face\" is damaged.");
}

// Both builds have started when another document is opened, so each has to notice the change after
// a wait of its own and give nothing.
TEST(RuntimeModelBuilder, GivesNothingOfADocumentThatIsGone) {
    RiggedDocument rig;
    rig.pixels.put(rig.kFace, picture(40, 40, 1), 40, 40);
    Task<std::optional<RuntimeModelBytes>> live = rig.builder.buildLive();
    Task<std::optional<QByteArray>> given = rig.builder.buildExport();
    rig.document.layers.setDocument(LayerDocument{10, 10});
    EXPECT_FALSE(valueOf(std::move(live)));
    EXPECT_FALSE(valueOf(std::move(given)));
    // With no document at all the build ends at its first check, before anything is read.
    rig.document.layers.setDocument(std::nullopt);
    EXPECT_FALSE(valueOf(rig.builder.buildLive()));
}

}  // namespace quillo
