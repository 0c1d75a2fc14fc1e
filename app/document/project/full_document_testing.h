/*
 * Fills the stores of a TestEditor with fixed values, so that a test can compare what is left of
 * them after a copy, a save or an undo. fillDocument runs the add functions in turn, and addLayers
 * goes first because it installs the tree whose ids the pixels, cages, poses and tracker records
 * use. Records also refer to one another by string id, such as a clip to an expression, and some
 * of these ties cross the edge of the group, which gives partial copies something to leave out.
 */
#pragma once

// A small document that holds something of every kind that the studio keeps of one.

#include <map>

#include <QBuffer>
#include <QImage>

#include "app/animation/model/clips/clip_store.h"
#include "app/animation/model/joint_rig_store.h"
#include "app/animation/model/physics_model_store.h"
#include "app/document/commands/layer_look_command.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/document/project/document_file_state.h"
#include "app/document/project/project_records.h"
#include "app/files/bundle/project_sections.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/model/groups/layer_groups.h"
#include "app/rig/model/kernel/kernel_regions.h"
#include "app/rig/model/kernel/pair_list.h"
#include "app/rig/model/kernel/saved_kernel_fit.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/authored_offsets.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/model/poses/pose_loading.h"
#include "app/stage/model/depth/depth_store.h"
#include "app/tracker/library/calibration_pairs.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

/// An open document with its stores, without an engine.
struct TestEditor {
    TestEditor() { addRecordSections(sections); }

    DocumentState document;
    // Built from the layers of the document, so it has to stay declared after it: members are
    // initialised in the order of their declaration.
    LayerPixelStore pixels{document.layers};
    ProjectSections sections;
};

namespace full_document {

// The ids serve as data as well: they shift mesh vertices, seed pixel bytes and scale cage
// offsets, so that a record given to the wrong layer shows up in a comparison.
constexpr int kGroup = 1, kFace = 2, kEye = 3, kMouth = 7, kUnified = 5, kHead = 40;

// One offset for each of the four corners in cageOf. The amount tells the lists apart: 3 gives (3,
// 0), (0, 1), (-3, 1e-9) and (0.1, 0.2). The tiny and the fractional values reveal a loss of
// precision in saved numbers.
inline std::vector<QPointF> movedBy(double amount) {
    return {{amount, 0}, {0, amount / 3}, {-amount, 1e-9}, {0.1, 0.2}};
}

// A square of 30 by 30 split into two triangles. The name follows the layer id, so the physics and
// joint records in addRig can name the face's cage as "cage_2" and its corners by index 0 to 3.
inline Cage cageOf(int layer) {
    return Cage(QStringLiteral("cage_%1").arg(layer), layer, {{0, 0}, {30, 0}, {30, 30}, {0, 30}},
                {{0, 1}, {1, 2}, {2, 3}, {3, 0}}, {0, 2}, {{0, 1, 2}, {0, 2, 3}}, movedBy(layer));
}

inline void addLayers(DocumentState& document) {
    LayerList features;
    // The name has quotes and characters outside ASCII, which saved text has to escape or encode
    // properly. The two scales differ, so mixing them up would be noticed.
    features.push_back(std::make_unique<ImageLayer>(LayerFields{.id = kEye,
                                                                .name = QStringLiteral("目 \"left\""),
                                                                .width = 16,
                                                                .height = 16,
                                                                .x = 5,
                                                                .scale = 1.5,
                                                                .scaleY = 0.5,
                                                                .rotation = 0.25},
                                                    true, LayerBlendMode::multiply));
    features.push_back(std::make_unique<ImageLayer>(LayerFields{.id = kMouth,
                                                                .name = "Mouth",
                                                                .width = 16,
                                                                .height = 16,
                                                                .opacity = 0.3,
                                                                .isVisible = false,
                                                                .boundaryIndices = {{0, 1, 2}}},
                                                    true));
    LayerDocument tree{.width = 64, .height = 48};
    tree.rootLayers.push_back(
        std::make_unique<PoseLayerNode>(LayerFields{.id = kHead, .name = "Head", .width = 64, .height = 48}));
    tree.rootLayers.push_back(
        std::make_unique<GroupLayer>(LayerFields{.id = kGroup, .name = "Features"}, std::move(features)));
    // The members are named mouth first, the reverse of their order in the group. Both lie inside
    // the group while this layer lies outside, so a copy of the group can't take it along.
    tree.rootLayers.push_back(std::make_unique<UnifiedImageLayer>(
        LayerFields{.id = kUnified, .name = "Both", .width = 20, .height = 20}, OrderedSet<int>{kMouth, kEye}));
    tree.rootLayers.push_back(std::make_unique<ImageLayer>(
        LayerFields{.id = kFace, .name = "Face", .width = 32, .height = 32, .meshPadding = 8}, true));
    // Moves the tree into the document, so the layers are reached by id from here on. The meshes
    // and looks below need it to be in place.
    document.layers.setDocument(std::move(tree));

    for (const int id : {kFace, kEye, kMouth, kUnified, kHead}) {
        LiveMeshRecord& mesh = document.meshes.create(id, 64, 48);
        mesh.setVertices({0, 0, 32, 0, 32, 32, 0, 32}, {0, 0, 1, 0, 1, 1, 0, 1}, {0, 1, 2, 0, 2, 3});
        // Moves the corners after they were set, so the current vertices differ from the first
        // ones. For the eye, id 3, the first corner goes from (0, 0) to (0, 3).
        mesh.moveVertices(std::vector<float>{0, float(id), 32.1F, 0, 32, 32, 0, 32});
    }
    document.layers.looks().offsetOf(kEye).set({3.5, -1});
    // Differs from the layer's own fields, which say multiply, so a test can tell the present look
    // from the node's. Of the two clip targets, the mouth is in the eye's group and the face
    // isn't.
    setLayerLook(
        document, kEye,
        {.visible = false, .opacity = 0.7, .blendMode = LayerBlendMode::screen, .clipTargets = {{kFace, kMouth}}});
    setLayerLook(document, kFace, {.lightMode = LayerLight::flat});
    // A group is left out of the saved looks unless something about it was changed, so this gives
    // it an entry.
    setLayerLook(document, kGroup, {.visible = false});
}

inline void addPixels(LayerPixelStore& pixels) {
    // The second number is the side of the square in pixels. The eye has 8 pixels for a layer
    // width of 16, a working resolution of 2, while the others have as many pixels as their layers
    // are wide.
    for (const auto& [id, side] : std::map<int, int>{{kFace, 32}, {kEye, 8}, {kMouth, 16}}) {
        QByteArray raw(4 * side * side, char(id));
        // Steps of three through pixels of four bytes put the pattern into different channels in
        // turn. The product wraps to a byte: for the eye, byte 87 becomes 261, which is stored as
        // 5.
        for (qsizetype i = 0; i < raw.size(); i += 3) raw[i] = char(i * id);
        pixels.put(id, raw, side, side);
    }
}

inline void addRig(DocumentState& document) {
    auto& meshes = document.part<MeshStore>();
    for (const int id : {kFace, kEye, kMouth, kUnified, kHead}) meshes.putCage(cageOf(id));

    // The face and the unified layer follow the head. Copying the head therefore brings both, and
    // through the unified layer also the eye and the mouth.
    bindChild(document, kFace, kHead);
    bindChild(document, kUnified, kHead);
    const LayerAppearance look{
        .opacity = {{kFace, 0.5}}, .visibility = {{kFace, true}}, .blendMode = {{kFace, LayerBlendMode::overlay}}};
    document.part<PoseKeyframeStore>().setKeyframes(kHead, {{.id = "front", .name = "Front", .deltas = movedBy(1)},
                                                            {.id = "left",
                                                             .dir = {-0.5, 0.1},
                                                             .roll = 4,
                                                             .deltas = movedBy(2),
                                                             .overrides = {{kFace, movedBy(3)}},
                                                             .appearance = look}});
    document.part<EyeKeyframeStore>().setKeyframes(
        kEye, {{.id = "up", .head = {0.1, 0}, .roll = 1, .gaze = {0, -1}, .deltas = movedBy(4)}});

    // "smile" moves the mouth and the face, so it reaches beyond the group, while "wink" names
    // just the eye and the mouth, which are both inside. A copy of the group can thus hold "wink"
    // but not "smile". The curves include both chosen points and the default.
    document.part<ExpressionList>().replaceAll(
        {{.id = "smile",
          .name = "Smile",
          .deltas = {{kMouth, movedBy(5)}, {kFace, movedBy(6)}},
          .appearance = look,
          .clipTargets = {{kMouth, {kFace}}},
          .weightCurve = TimingCurve{{{0, 0}, {0.3, 0.9}, {1, 1}}},
          .opacityCurve = TimingCurve{},
          .visibilityThreshold = 0.2,
          .blendThreshold = 0.4,
          .clipThreshold = 0.6,
          .pairWeightCurves = {{"wink", TimingCurve{}}},
          .pairOpacityCurves = {{"wink", TimingCurve{}}}},
         {.id = "wink", .name = "Wink", .deltas = {{kEye, movedBy(7)}}, .clipTargets = {{kEye, {kMouth}}}}});
    document.part<KeyPackageList>().add(
        {.id = "keys",
         .label = "Moods",
         .keys = {"A", "Shift"},
         .region = 1,
         .gesture = KeyGesture::step,
         .useDirection = true,
         .samples = {{.id = "slot", .label = "Up", .pos = {0, -1}, .exprId = "smile"}}});
    // The trigger names "wink", so a copied clip has to follow the copied expression or lose the
    // reference. The second key hides the eye, which gives the clip an effect on visibility
    // besides its movement.
    document.part<ClipStore>().add({.id = "blink",
                                    .name = "Blink",
                                    .layerId = kEye,
                                    .keys = {{.id = "open", .deltas = {{kEye, movedBy(8)}}},
                                             {.id = "shut",
                                              .t = 120.5,
                                              .deltas = {{kEye, movedBy(9)}},
                                              .appearance = {.visibility = {{kEye, false}}}}},
                                    .loop = true,
                                    .triggerSettings = {.type = AnimTrigger::expression, .exprId = "wink"},
                                    .enabled = true,
                                    .timing = TimingCurve{{{0, 0}, {0.5, 0.1}, {1, 1}}}});

    document.part<PhysicsModelStore>().update(kFace, [](PhysicsModel& model) {
        model.params = PhysicsParams{{.mass = 2}};
        // The positions are those of corners 0 and 1 in the face's cage.
        const std::vector<PhysicsNodeOnHandle> nodes{{{"cage_2", 0}, {0, 0}, {1}}, {{"cage_2", 1}, {30, 0}, {0}}};
        model.createNodesForHandles(nodes);
        // Has to follow createNodesForHandles, since there is no second node to change before it.
        model.nodes[1].sag = 3.5;
    });
    auto& joints = document.part<JointRigStore>();
    // Joint 1 hangs from joint 0 and holds corner 3 of the cage, whose rest position (0, 30) is
    // remembered below. The next id, 2, is above both ids in use.
    joints.put({.id = "arm",
                .layerId = kFace,
                .joints = {{0, {.id = 0, .rest = {1, 2}}},
                           {1, {.id = 1, .parent = 0, .rest = {9, 2}, .angle = 0.3, .radius = 4}}},
                .bindings = {{1, {{"cage_2", 3}}}},
                .nextJointId = 2});
    joints.rememberRestPosition({"cage_2", 3}, {0, 30});

    document.part<KernelRegionSet>().replaceAll(
        {{.id = 0, .name = "Mouth", .nodes = {{kMouth, 0}, {kMouth, 3}}, .locked = true},
         {.id = 1, .nodes = {{kEye, 1}}, .cloudPoints = {7, 3}, .cloudPointsManual = true}});
    // Refers to a tracked keyframe and a group that addTrackerData adds later. The ties are plain
    // ids, so the two sides must keep the same spelling.
    document.part<PairList>().replaceAll({{.mocapId = "m1", .exprId = "smile", .group = "takes", .name = "Pair 1"}});
    document.part<SavedKernelFit>().values = {0.1F, -2, 3e-9F};
    document.part<SavedKernelFit>().cloudPoints = {{1, {4, 2}}};
    document.part<SavedKernelFit>().trainedAt = "2024-05-01T12:30:00.250";
    // Holds one layer from inside the features group and one from outside, so copying the group
    // can't keep it whole.
    document.part<LayerGroups>().put("eg_1", {kFace, kEye});
    document.part<LayerGroups>().setName("eg_1", "Skin");
}

inline void addTrackerData(DocumentState& document) {
    // One frame serves the calibration pair, the snapshot, both frames of the recording and the
    // tracked keyframe.
    TrackerFrame frame{.time = 40, .blendShapes = {{"jawOpen", 0.5}}, .points = {{0.1, 0.2, 0.3}}, .label = "Aa"};
    document.part<CalibrationPairs>().replaceAll(
        {{.name = "Neutral", .input = frame, .layerCageDeltas = {{kFace, movedBy(10)}}}});
    const QDateTime time = QDateTime::fromString("2024-05-01T12:30:00.250", Qt::ISODateWithMs);
    document.part<MocapLibrary>().replaceAll(
        {.snapshots = {frame},
         .recordings = {Recording("take", "Take 1", time, std::vector{frame, frame})},
         .keyframes = {{.id = "m1",
                        .tracking = {.id = "t1", .name = "Grin", .source = "live", .frame = frame},
                        .rigState = RigStateSnapshot{.capturedAt = 5,
                                                     .layers = {{kFace, {.layerId = kFace, .translation = {1, 2}}}}},
                        .cagePose = CagePoseSnapshot{.name = "Grin",
                                                     .layerCageDeltas = {{kFace, movedBy(11)}},
                                                     .layerOpacity = {{{kFace, 0.5}}}}}},
         .groups = {{.id = "takes", .name = "Takes", .members = {"m1"}}}});
}

inline void addDepth(DocumentState& document) {
    QImage image(8, 8, QImage::Format_RGBA8888);
    image.fill(QColor(9, 99, 199, 255));
    // The image is encoded here rather than given as fixed bytes, so the PNG and the picture
    // stored beside it show the same thing. The buffer writes straight into the array and must be
    // open before the image is saved.
    QByteArray png;
    QBuffer buffer(&png);
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, "PNG");
    document.part<DepthStore>().applyLoaded({{kFace, {.image = image, .png = png, .sourceHash = "1f"}}},
                                            {.source = "bake",
                                             .matched = 1,
                                             .documentLayers = 3,
                                             .flavour = "f",
                                             .encoder = "e",
                                             .workingWidth = 8,
                                             .workingHeight = 8});
}

}  // namespace full_document

inline void fillDocument(TestEditor& editor) {
    using namespace full_document;
    addLayers(editor.document);
    addPixels(editor.pixels);
    addRig(editor.document);
    addTrackerData(editor.document);
    addDepth(editor.document);
    auto& files = editor.document.part<DocumentFileState>();
    files.artworkPath = "/art/face.psd";
    files.projectId = "8f14e45f-ceea-467f-ab5e-2a1c1c1c1c1c";
    files.cloudProjectId.set("c1");
    files.cover.set("cover");
}

}  // namespace quillo
