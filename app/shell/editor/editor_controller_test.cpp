/*
 * Runs whole editing sessions with the built engine and checks what the rig shows, what would be
 * saved and what undo gives back. The fixtures build on each other: a studio with services, an
 * editor with an open portrait, an eye that rides on a turning head, then a head with a side pose
 * or a trained face. Most tests pose the head, sculpt, and compare the eye's shift with a sum of
 * simple parts, such as 6 for the turn plus 3 by hand. Models are built in the background, so
 * checks either poll or await a rebuild first.
 */
#include "app/shell/editor/editor_controller.h"

#include <QCoroTask>
#include <QLineF>
#include <QTest>
#include <gmock/gmock.h>

#include "app/animation/clips/clip_editor.h"
#include "app/animation/clips/clip_trigger_engine.h"
#include "app/animation/commands/move_layers_command.h"
#include "app/animation/model/clips/clip_store.h"
#include "app/base/task_testing.h"
#include "app/collab/stage/live_state.h"
#include "app/document/commands/layer_look_command.h"
#include "app/document/looks/layer_looks_editor.h"
#include "app/document/open/artwork_opener.h"
#include "app/document/project/document_file_state.h"
#include "app/document/project/layer_clipboard.h"
#include "app/engine/bindings/engine_values.h"
#include "app/engine/context/canvas_gesture.h"
#include "app/engine/context/cover_renderer.h"
#include "app/engine/context/looked_at.h"
#include "app/engine/session/live_model_session.h"
#include "app/notices/notice_centre.h"
#include "app/rig/commands/cage_commands.h"
#include "app/rig/commands/layer_removal.h"
#include "app/rig/commands/pose_binding_commands.h"
#include "app/rig/expressions/capture_expression.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/expressions/mocap_keyframes.h"
#include "app/rig/ffd/ffd_basis_cache.h"
#include "app/rig/mesh/mesh_notices.h"
#include "app/rig/model/expressions/expression_keyframe.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/kernel/pair_list.h"
#include "app/rig/model/kernel/saved_kernel_fit.h"
#include "app/rig/model/live/pose_direction_state.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/own_shape.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/poses/pose_eye_controller.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/rig/transitions/expression_map.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/migrations.h"
#include "app/settings/database/preferences_store.h"
#include "app/shell/editor/editor_testing.h"
#include "app/stage/depth/depth_bake_engine.h"
#include "app/tools/common/cage_gesture.h"
#include "app/tools/mesh/mesh_tool.h"
#include "app/tracker/drive/frame_drive.h"
#include "app/tracker/drive/live_drive.h"
#include "app/tracker/drive/tracker_drive_settings.h"
#include "app/tracker/playback/mocap_bridge.h"
#include "app/tracker/playback/mocap_controller.h"
#include "native/imaging/psd/psd_writer_testing.h"

namespace quillo {

using testing::ElementsAre;
using testing::HasSubstr;
using Vantor::Psd::group;
using Vantor::Psd::groupEnd;
using Vantor::Psd::solidLayer;
using Vantor::Psd::TemporaryFile;
using Vantor::Psd::TestFile;

namespace {

// Members are made in the order they stand in: the database before the preferences, and both
// before the opener that borrows them. The tables are there once the constructor's body has run.
struct Studio : ServicesForTests {
    Studio() { migrateAppDatabase(database); }

    bool open(EditorSession& session, const TestFile& artwork) {
        const TemporaryFile file(artwork);
        // Waits for the task here, as the temporary file must exist until it has been read.
        return valueOf(opener.openPsdDocument(session, pathOf(file)));
    }
    static QString pathOf(const TemporaryFile& file) { return QString::fromStdString(file.path.string()); }

    AppDatabase database{QStringLiteral(":memory:")};
    PreferencesStore preferences{database};
    NoticeCentre notices;
    ArtworkOpener opener{workers, preferences, &notices};
};

struct OpenEditor : Studio {
    explicit OpenEditor(const TestFile& artwork) { EXPECT_TRUE(open(editor, artwork)); }

    int idOf(const char* name) {
        // Stays -1 if no layer has the name; with duplicates, the last one that is visited counts.
        int id = -1;
        forEachLayer(document.layers.document()->rootLayers, [&](const LayerNode& layer) {
            if (layer.name == QLatin1String(name)) id = layer.id;
        });
        return id;
    }
    // For shown layers alone: a hidden one has no image here, and the pointer would be null.
    QRgb colorOf(const char* name) { return editor.view().layerImage(idOf(name))->pixel(0, 0); }
    // A square of 40 pixels within the face, its four corners at rest.
    void addCage(int layer) {
        document.part<MeshStore>().putCage(Cage(QStringLiteral("cage"), layer, {{10, 10}, {50, 10}, {50, 50}, {10, 50}},
                                                {{0, 1}, {1, 2}, {2, 3}, {3, 0}}, {0, 1, 2, 3}, {}));
    }

    ActiveTool tool;
    EditorController editor{services(&tool)};
    DocumentState& document = editor.context().document;
};

/// A face of 60 x 60 pixels with an eye, and a hidden sketch.
TestFile portrait(std::uint8_t red) {
    TestFile file{.width = 80, .height = 70};
    // Layers stand from the bottom up, as in the format, so the end of a group comes before its
    // content and its name after it. The eye is 10 pixels wide and 20 high.
    file.layers = {solidLayer("sketch", {0, 0, 80, 70}, 1, 2, 3), solidLayer("face", {5, 10, 65, 70}, red, 0, 0),
                   groupEnd(), solidLayer("eye", {20, 30, 30, 50}, 0, red, 0), group("eyes")};
    // Hides the sketch.
    file.layers[0].flags = 2;
    return file;
}

// Runs the event loop while it waits, for 10 seconds at most, so work in the background can
// finish.
bool waitFor(const std::function<bool()>& condition) { return QTest::qWaitFor(condition, 10000); }

/// The eye rides with the face on a pose layer; each of the two has a cage.
struct RiddenEye : OpenEditor {
    // Both layers need a mesh before a pose layer can be built over them; building selects the new
    // layer, which is how its id is found. Keyframes and cages are there before the session is
    // activated, so the first model knows them.
    RiddenEye() : OpenEditor(portrait(200)) {
        for (const int layer : {idOf("face"), eye}) EXPECT_TRUE(valueOf(editor.remesh().remeshLayer(layer)));
        const MeshSpacing spacing{.padding = 6, .minSpacing = 8, .maxSpacing = 20};
        EXPECT_TRUE(valueOf(editor.meshLayers().buildPoseLayer({idOf("face"), eye}, spacing)));
        pose = *document.selection.firstId();
        putCage(pose, 100);
        putCage(eye, 10);
        // Moves all four corners alike: directions 0, -1 and -1.5 give 0, 6 and 9 pixels down. A
        // turn by 3 lies halfway between the first two.
        for (const QPointF by : {QPointF(), {0, 6}, {0, 9}})
            document.part<PoseKeyframeStore>().add(pose, {.dir = {0, -by.y() / 6}, .deltas = std::vector<QPointF>(4, by)});
        editor.setActive(true);
        // A model alone isn't enough: the loop goes on until the eye really follows a turn by 6,
        // then the head goes back ahead.
        EXPECT_TRUE(waitFor([&] {
            return editor.rig().model() && eyeFollows({0, 6});
        })) << editor.rig().lastError().toStdString();
        turn(0);
    }
    void putCage(int layer, double size) {
        document.part<MeshStore>().putCage(Cage(QStringLiteral("cage_%1").arg(layer), layer,
                                                {{0, 0}, {size, 0}, {size, size}, {0, size}},
                                                {{0, 1}, {1, 2}, {2, 3}, {3, 0}}, {0, 1, 2, 3}, {}));
    }
    const Cage& cageOf(int layer) { return *document.part<MeshStore>().firstCageOfLayer(layer); }
    /// Turns the head so that it moves by 0, 6 or 9 pixels.
    void turn(double by) {
        // The angles of the head and the direction of the pose layer are separate state; both are
        // set so that they tell the same.
        editor.context().part<ManualHeadPose>().setHeadPose({}, {.pitch = -by / 6 * kDirectionRadians});
        document.part<PoseDirectionState>().set(pose, {{0, -by / 6}, 0});
        show();
    }
    bool eyeFollows(QPointF by) {
        turn(by.y());
        return QLineF(eyeDelta(), by).length() < 0.1;
    }
    // One whole drag from start to commit, so it makes one step for undo. All points move alike,
    // which lets a single point stand for the shape.
    void edit(int layer, QPointF by) {
        CageGesture drag(editor.context(), cageOf(layer));
        endDrag(drag, by);
        show();
    }
    void endDrag(CageGesture& drag, QPointF by) {
        // Starts from the shape at the beginning of the drag, not from what the rig shows by now.
        std::vector<QPointF> after = drag.before();
        for (QPointF& delta : after) delta += by;
        drag.setDeltas(after);
        drag.commit();
    }
    void show() {
        // Calls the rig itself, without waiting for the ticker.
        for (int i = 0; i < 3; ++i) editor.rig().frame(0.016);
    }
    // What the cage holds now, which includes the part that the head adds while the rig runs.
    QPointF eyeDelta() { return cageOf(eye).controlDeltas()[0]; }
    /// How far the middle of the eye's cage is from where it was drawn.
    QPointF eyeShift() {
        const LiveMeshRecord& mesh = *document.meshes.of(eye);
        const auto& rest = mesh.restVertices();
        // Coordinates alternate, x then y, so i is the x of a vertex and goes by two. The cage
        // spans 0 to 10, and the vertex nearest to {5, 5} is far from its borders.
        std::size_t middle = 0;
        const auto away = [&](std::size_t i) { return std::hypot(rest[i] - 5, rest[i + 1] - 5); };
        for (std::size_t i = 0; i < rest.size(); i += 2)
            if (away(i) < away(middle)) middle = i;
        return {mesh.vertices()[middle] - rest[middle], mesh.vertices()[middle + 1] - rest[middle + 1]};
    }
    /// Another model may be on its way.
    void expectEyeAt(QPointF shift) {
        // Shows frames at each poll and compares the mesh itself, so it passes as soon as a model
        // with the expected shape has arrived.
        EXPECT_TRUE(waitFor([&] {
            show();
            return QLineF(eyeShift(), shift).length() < 0.1;
        })) << eyeShift().x() << ", " << eyeShift().y() << " for " << shift.x() << ", " << shift.y();
    }

    const int eye = idOf("eye");
    int pose = -1;
};

/// The head has a pose aside, and looks ahead when a tracker lets go of it.
struct TurnedHead : RiddenEye {
    TurnedHead() {
        // The wiring between the tracker and the head is made by hand here; `poses` is initialised
        // before this body runs, though it stands below.
        editor.context().part<LiveDriveTakers>().headLooksAhead = [this] { poses.shapeAhead(); };
        // Keyframe 3: a full turn aside moves the head down by 6 pixels, too. Tests that apply
        // poses by index count on this order.
        document.part<PoseKeyframeStore>().add(pose, {.dir = {1, 0}, .deltas = std::vector<QPointF>(4, {0, 6})});
        EXPECT_TRUE(valueOf(editor.rig().rebuildModel(true)));
    }
    PoseEyeController& poses = editor.context().part<PoseEyeController>();
};

void expectNear(QPointF point, QPointF expected) {
    EXPECT_LT(QLineF(point, expected).length(), 0.1) << point.x() << ", " << point.y();
}

}  // namespace

// From file to moving mesh: the layers and their pixels come in, a denser mesh replaces the first
// one, and a cage moves it once the session is active. Deactivating drops the model, since these
// services give no budget that would keep it.
TEST(EditorController, OpensArtworkThatMovesWithItsCages) {
    OpenEditor studio(portrait(200));
    const int face = studio.idOf("face");
    EXPECT_FALSE(studio.editor.isLoading());
    EXPECT_EQ(studio.document.selection.firstId(), studio.idOf("eye"));
    EXPECT_EQ(studio.colorOf("face"), qRgb(200, 0, 0));
    // Hidden layers get no image, but their pixels are loaded.
    EXPECT_EQ(studio.editor.view().layerImage(studio.idOf("sketch")), nullptr);
    EXPECT_TRUE(studio.editor.context().pixels.contains(studio.idOf("sketch")));
    const auto mesh = studio.document.meshes.of(face);
    // The first mesh is two triangles around the 60 pixels of the face with 32 pixels of margin:
    // -32 to 92 on both axes.
    EXPECT_THAT(mesh->vertices(), ElementsAre(-32, -32, 92, -32, -32, 92, 92, 92));

    EXPECT_TRUE(valueOf(studio.editor.remesh().remeshLayer(face)));
    // More than four vertices. The record is the one fetched before, so it is changed in place.
    EXPECT_GT(mesh->vertices().size(), 8u);
    EXPECT_TRUE(studio.document.part<DocumentFileState>().isModified());

    studio.addCage(face);
    studio.editor.setActive(true);
    ASSERT_TRUE(waitFor([&] { return studio.editor.rig().model() != nullptr; }))
        << studio.editor.rig().lastError().toStdString();
    const std::vector<float> before = mesh->vertices();
    studio.document.part<MeshStore>().setCageDeltas(QStringLiteral("cage"), std::vector<QPointF>(4, QPointF(7, 0)));
    studio.editor.rig().frame(0.016);
    double most = 0;
    // Vertices at the border of the cage may move less; the one that moves most has to reach the
    // full 7 pixels.
    for (std::size_t i = 0; i < before.size(); i += 2) most = std::max<double>(most, mesh->vertices()[i] - before[i]);
    EXPECT_NEAR(most, 7, 0.1);

    studio.editor.setActive(false);
    EXPECT_EQ(studio.editor.rig().model(), nullptr);
}

// Uses a session heavily, opens a second file in it, and compares it with a session that opened
// this file first. Records, path, history, pixels and the vertices in the engine must be the same.
TEST(EditorController, LeavesNothingOfTheDocumentBefore) {
    OpenEditor fresh(portrait(90));
    TestFile other = portrait(200);
    // 64 x 50 instead of 60 x 60, so a mesh that stayed behind would show in the comparison.
    other.layers[1] = solidLayer("face", {0, 0, 64, 50}, 200, 0, 0);
    OpenEditor studio(other);
    const int face = studio.idOf("face");
    studio.editor.rig().status().source();  // a painter has looked at it before it was live
    studio.addCage(face);
    studio.editor.setActive(true);
    ASSERT_TRUE(waitFor([&] { return studio.editor.rig().model() != nullptr; }));
    studio.document.part<MeshStore>().setCageDeltas(QStringLiteral("cage"), std::vector<QPointF>(4, QPointF(7, 0)));
    studio.document.layers.looks().offsetOf(face).set({3, 4});
    studio.document.layers.looks().opacityOf(face, 1).set(0.5);
    studio.editor.rig().frame(0.016);
    studio.document.part<DocumentFileState>().setPath(QStringLiteral("/first.qilproject"));
    studio.document.selection.select(studio.idOf("eye"));
    // A deleted layer leaves vertices in the engine, and the next document uses its id again.
    // resetSession() has to overwrite those, too.
    EXPECT_TRUE(studio.editor.layerEdits().deleteSelectedLayers());

    EXPECT_TRUE(studio.open(studio.editor, portrait(90)));
    EXPECT_EQ(studio.sections.write(studio.document), fresh.sections.write(fresh.document));
    EXPECT_EQ(studio.document.part<DocumentFileState>().path(), QString());
    EXPECT_FALSE(studio.document.part<DocumentFileState>().isModified());
    EXPECT_TRUE(studio.editor.context().commands.undoList().empty());
    EXPECT_EQ(studio.colorOf("face"), qRgb(90, 0, 0));

    // Takes each layer from both ends: what the engine holds for the frame and what painters would
    // draw.
    const auto framesOf = [](OpenEditor& of) {
        std::vector<std::vector<float>> frames;
        for (const auto& [layer, mesh] : of.document.meshes.all()) {
            const EngineSessionHolder& engine = of.editor.context().engine;
            frames.push_back(copied(enginePoints(engine.bindings().Frame_LayerVertices, engine.engine(), layer)));
            frames.push_back(of.editor.rig().status().source().mesh(layer)->vertices());
        }
        return frames;
    };
    // Compared twice, before waiting for the new model and once it is there, since either moment
    // could show something old.
    EXPECT_EQ(framesOf(studio), framesOf(fresh));
    EXPECT_TRUE(waitFor([&] { return studio.editor.rig().model() != nullptr; })) << "the new document is live, too";
    EXPECT_EQ(framesOf(studio), framesOf(fresh));
}

// A file that is refused leaves the revision of the open document alone and tells why in the
// newest notice. The session isn't left loading, so the next file can be opened.
TEST(EditorController, KeepsTheDocumentWhenAnotherCantBeOpened) {
    OpenEditor studio(portrait(200));
    const int revision = studio.document.layers.documentRevision();
    const auto refusalOf = [&](const TestFile& artwork) {
        EXPECT_FALSE(studio.open(studio.editor, artwork));
        EXPECT_FALSE(studio.editor.isLoading());
        return studio.notices.notices().front().message.toStdString();
    };
    TestFile wide{.width = 20000, .height = 1};
    // One pixel wider than 16384. At half the resolution below it is about 8193 pixels wide and
    // passes.
    wide.layers = {solidLayer("ribbon", {0, 0, 16385, 1}, 1, 2, 3)};
    EXPECT_THAT(refusalOf(wide), HasSubstr("Layer \"ribbon\" is a 16385×1 picture"));
    wide.colorMode = 99;
    EXPECT_THAT(refusalOf(wide), HasSubstr("Could not open the file: "));
    EXPECT_EQ(studio.document.layers.documentRevision(), revision);

    studio.preferences.setValue(preferences::kWorkingResolution, "2");
    wide.colorMode = 3;
    EXPECT_TRUE(studio.open(studio.editor, wide)) << "half as wide, it fits";
    EXPECT_EQ(studio.document.layers.workingResolution(), 2);
}

// Three openings overlap, and one session ends while its file is still being read. Its task has to
// finish with false instead of touching the session, and the other two must not mix up their
// pixels.
TEST(EditorController, GivesEachOfTwoImportsItsOwnPixels) {
    Studio studio;
    EditorController first(studio.services()), second(studio.services());
    auto ended = std::make_unique<EditorController>(studio.services());
    const TemporaryFile red(portrait(200)), dark(portrait(50));
    std::vector<Task<bool>> opens;
    opens.push_back(studio.opener.openPsdDocument(first, Studio::pathOf(red)));
    opens.push_back(studio.opener.openPsdDocument(*ended, Studio::pathOf(red)));
    opens.push_back(studio.opener.openPsdDocument(second, Studio::pathOf(dark)));
    EXPECT_TRUE(first.isLoading());
    ended.reset();
    EXPECT_TRUE(valueOf(std::move(opens[0])));
    EXPECT_FALSE(valueOf(std::move(opens[1]))) << "its session is gone";
    EXPECT_TRUE(valueOf(std::move(opens[2])));
    // The layers have the same names and sizes; the green of the eye alone tells the files apart,
    // 200 against 50.
    for (const auto& [editor, red] : {std::pair{&first, 200}, std::pair{&second, 50}}) {
        const int eye = *editor->view().primarySelectedLayer();
        EXPECT_EQ(editor->view().layerImage(eye)->pixel(0, 0), qRgb(0, red, 0));
    }
}

// Cut, paste and delete, checked against the whole written project, so anything that undo forgets
// shows up as a difference.
TEST(EditorController, MovesLayersWithinAndBetweenDocuments) {
    OpenEditor studio(portrait(200));
    const int eye = studio.idOf("eye");
    const Json before = studio.sections.write(studio.document);
    LayerEditService& edits = studio.editor.layerEdits();
    CommandStack& commands = studio.editor.context().commands;

    studio.document.selection.select(studio.idOf("face"));
    // Afterwards the face is no longer in the selection, so cutting has to take the eye alone.
    studio.document.selection.setAll({eye});  // as a click on a group does
    EXPECT_TRUE(edits.cutLayer());
    EXPECT_EQ(studio.editor.view().layerById(eye), nullptr);
    EXPECT_EQ(studio.editor.view().layerImage(eye), nullptr);
    commands.undo();
    EXPECT_EQ(studio.sections.write(studio.document), before);
    // Undo gives the layer back without waiting for its picture, which is made when somebody asks
    // for it.
    studio.editor.view().ensureLayerImage(eye);
    EXPECT_TRUE(waitFor([&] { return studio.editor.view().layerImage(eye) != nullptr; }));

    EditorController other(studio.services());
    // The first attempt fails without a document; the same clipboard then works in the opened one.
    EXPECT_FALSE(other.layerEdits().pasteLayers()) << "no document is open";
    EXPECT_TRUE(studio.open(other, portrait(10)));
    EXPECT_TRUE(other.layerEdits().pasteLayers());
    const int pasted = *other.view().primarySelectedLayer();
    EXPECT_NE(other.context().engine.meshes.of(pasted), 0u);
    EXPECT_EQ(other.view().mesh(pasted)->vertices(), studio.editor.view().mesh(eye)->vertices());
    other.view().ensureLayerImage(pasted);
    ASSERT_TRUE(waitFor([&] { return other.view().layerImage(pasted) != nullptr; }));
    // The green of the first document, 200, though the eye of the second has 10: the pixels came
    // along.
    EXPECT_EQ(other.view().layerImage(pasted)->pixel(0, 0), qRgb(0, 200, 0));

    const Json both = studio.sections.write(studio.document);
    const int face = studio.idOf("face");
    studio.document.selection.setAll({face, eye});
    EXPECT_TRUE(edits.deleteSelectedLayers());
    EXPECT_EQ(studio.editor.view().layerById(eye), nullptr);
    EXPECT_EQ(studio.editor.view().layerById(face), nullptr);
    commands.undo();
    EXPECT_EQ(studio.sections.write(studio.document), both) << "one step";

    // Replaces the hook that the controller has set. deleteSelection() asks it first and makes no
    // step if it answers true; deleteSelectedLayers() goes past it and adds one.
    edits.deleteInTools = [] { return true; };
    const std::size_t steps = commands.undoList().size();
    EXPECT_TRUE(edits.deleteSelection());
    EXPECT_EQ(commands.undoList().size(), steps) << "a tool took it";
    EXPECT_TRUE(edits.deleteSelectedLayers());
    EXPECT_EQ(commands.undoList().size(), steps + 1);
}

// The first edit is made with the head at rest and goes into the eye's own shape, the second on
// the turned head and becomes a departure. {4, 0} plus 6 for the turn plus {0, 3} gives {4, 9},
// and undo takes each part from where it was put.
TEST(EditorController, KeepsEditsOfLayersThatRideOnOthers) {
    RiddenEye studio;
    CommandStack& commands = studio.editor.context().commands;
    studio.edit(studio.eye, {4, 0});
    expectNear(studio.eyeDelta(), {4, 0});
    studio.turn(6);
    expectNear(studio.eyeDelta(), {4, 6});
    studio.edit(studio.eye, {0, 3});
    expectNear(studio.eyeDelta(), {4, 9});
    commands.undo();
    studio.show();
    expectNear(studio.eyeDelta(), {4, 6});
    commands.redo();
    commands.undo();
    // Undoes the edit of the resting head while the head is turned: the own shape goes back to
    // zero and the 6 of the turn stay.
    commands.undo();
    studio.show();
    expectNear(studio.eyeDelta(), {0, 6});
    studio.turn(0);
    expectNear(studio.eyeDelta(), {0, 0});
}

// Unbinding the eye and deleting the layer that carries it must both leave the eye with its own
// {4, 0}, without the 6 of the turned head. Undo brings the turn back, and a second round through
// redo shows that nothing adds up.
TEST(EditorController, LayersThatAreLetGoWhileTheHeadIsTurnedKeepTheirOwnShape) {
    RiddenEye studio;
    CommandStack& commands = studio.editor.context().commands;
    studio.edit(studio.eye, {4, 0});
    // The eye has a keyframe of its own as well, which mustn't get in the way.
    studio.editor.context().part<PoseEyeController>().addEyeKeyframe(studio.eye, {}, {}, std::nullopt, 0);
    studio.turn(6);
    studio.expectEyeAt({4, 6});
    const auto unbind = [&] {
        return std::make_unique<UnbindChildCommand>(studio.document, studio.eye, studio.pose);
    };
    const auto remove = [&] {
        return std::make_unique<DeleteLayerCommand>(studio.document, studio.editor.context().pixels, studio.pose);
    };
    for (const std::function<std::unique_ptr<DocumentCommand>()>& letGo :
         {std::function<std::unique_ptr<DocumentCommand>()>(unbind), {remove}}) {
        commands.push(letGo());
        studio.expectEyeAt({4, 0});
        commands.undo();
        studio.expectEyeAt({4, 6});
        commands.redo();
        studio.expectEyeAt({4, 0});
        commands.undo();
        studio.expectEyeAt({4, 6});
    }
    // Back at rest, the own shape is what it was before the layer was let go.
    studio.turn(0);
    studio.expectEyeAt({4, 0});
}

// Moving a layer changes where it stands, not its shape. The eye's shift is measured against its
// own rest points, so it stays {0, 6} during the drag and after the step, and goes to zero when
// the head looks ahead.
TEST(EditorController, AMovedLayerTakesItsShapeAlong) {
    RiddenEye studio;
    studio.turn(6);
    auto& offset = studio.document.layers.looks().offsetOf(studio.eye);
    offset.set({5, 0});  // a drag
    studio.show();
    expectNear(studio.eyeShift(), {0, 6});
    // The drag's preview is taken back before the command brings the same offset for good;
    // otherwise it would be there twice.
    offset.set({});
    studio.editor.context().commands.push(std::make_unique<MoveLayersCommand>(
        studio.document, OrderedMap<int, MoveLayersCommand::Move>{{studio.eye, {.before = {}, .after = {5, 0}}}}));
    studio.expectEyeAt({0, 6});
    studio.turn(0);
    studio.expectEyeAt({0, 0});
}

// Three things add up in an eye: the gaze gives up to 8 to the side, the head 6 down, and
// sculpting the rest. Each must be found again on its own, in a captured expression, at rest, and
// after undo.
TEST(EditorController, EyesKeepGazeTurnOfTheHeadAndWhatIsSculptedApart) {
    RiddenEye studio;
    auto& poses = studio.editor.context().part<PoseEyeController>();
    const auto look = [&](double x) { poses.setHeadAndGaze({}, {x, 0}); };
    // Captures an expression now and takes the eye's part of it; zero if the eye isn't in it.
    const auto captured = [&] {
        ExpressionKeyframe face;
        captureRig(studio.document, face);
        const std::vector<QPointF>* const deltas = face.deltas.get(studio.eye);
        return deltas ? deltas->front() : QPointF();
    };
    poses.addEyeKeyframe(studio.eye, {0, 0}, {}, std::nullopt, 0);
    studio.turn(6);
    studio.edit(studio.eye, {8, 0});
    poses.addEyeKeyframe(studio.eye, {1, 0}, {}, std::nullopt, 0);
    // The new key of the gaze took the 8, so nothing is left for an expression.
    expectNear(captured(), {0, 0});
    studio.expectEyeAt({8, 6});
    look(0.5);
    // Halfway between the keys at 0 and 1, so 4 of 8; the turn is unaffected.
    studio.expectEyeAt({4, 6});
    studio.turn(0);
    studio.expectEyeAt({4, 0});

    studio.edit(studio.eye, {0, 3});  // begins at what is shown
    studio.expectEyeAt({4, 3});
    expectNear(captured(), {0, 3});
    {
        const SessionRestorer atRest = studio.editor.putAtRest();
        // At rest the gaze goes back to the middle and its 4 vanish, but what was sculpted since
        // stays.
        expectNear(studio.eyeShift(), {0, 3});
    }
    studio.expectEyeAt({4, 3});
    look(1);
    // Looking on drops the {0, 3} that was sculpted on the former gaze and put into no key.
    studio.expectEyeAt({8, 0});
    poses.applyEyeKeyframe(studio.eye, studio.document.part<EyeKeyframeStore>().keyframesOf(studio.eye)[0].id);
    studio.expectEyeAt({0, 0});

    auto& expressions = studio.editor.context().part<ExpressionController>();
    expressions.createNamed(std::nullopt);
    const QString plain = expressions.selected()->id;
    studio.edit(studio.eye, {0, 3});
    expressions.createNamed(std::nullopt);
    const QString withEyes = expressions.selected()->id;
    look(1);
    expressions.select(withEyes);
    // What an expression holds stays with each gaze: 8 from the gaze and 3 from the expression.
    studio.expectEyeAt({8, 3});
    expressions.select(plain);
    studio.expectEyeAt({8, 0});
    expressions.select(withEyes);
    look(0.5);
    studio.expectEyeAt({4, 3});
    expressions.select(plain);
    // Undo selects the expression with the eyes again, while the gaze is still at a half.
    studio.editor.context().commands.undo();
    studio.expectEyeAt({4, 3});
    look(1);
    studio.expectEyeAt({8, 3});
}

// An expression, an eye key and a clip key each take over what was sculpted on a turned head. The
// eye mustn't jump when that happens: it stays at {8, 6}, and the 6 of the turn don't get into the
// key.
TEST(EditorController, KeysTakeWhatWasSculptedOnATurnedHead) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    session.document.selection.select(studio.eye);
    session.part<ClipEditor>().addClip();
    const std::function<void()> keys[] = {
        [&] { session.part<ExpressionController>().createNamed(std::nullopt); },
        [&] { session.part<PoseEyeController>().addEyeKeyframe(studio.eye, {1, 0}, {}, std::nullopt, 0); },
        [&] { session.part<ClipEditor>().addKey(session.document.part<ClipStore>().allClips().front()->id); },
    };
    for (const auto& key : keys) {
        studio.turn(6);
        studio.edit(studio.eye, {8, 0});
        key();
        studio.expectEyeAt({8, 6});
        // The first undo takes the key back and leaves the sculpted 8; the second takes the
        // sculpting, too.
        for (const double x : {8, 0}) {
            session.commands.undo();
            studio.expectEyeAt({x, 6});
        }
        for (int i = 0; i < 2; ++i) {
            session.commands.redo();
            studio.expectEyeAt({8, 6});
        }
        // If the key had taken the turn as well, 6 would be left here.
        studio.turn(0);
        studio.expectEyeAt({8, 0});
        // Leaves the history as it was, so the next kind of key starts with the same eye.
        session.commands.undo();
        session.commands.undo();
    }
}

// Saving must see the head ahead, but with what was sculpted and is in no key yet. The turn's 6
// pixels disappear inside the scope and come back at its end, without another frame.
TEST(EditorController, LiesAtRestWhileItIsSaved) {
    RiddenEye studio;
    studio.turn(6);
    studio.edit(studio.eye, {0, 3});
    {
        const SessionRestorer atRest = studio.editor.putAtRest();
        EXPECT_TRUE(studio.cageOf(studio.pose).isAtRest());
        expectNear(studio.eyeDelta(), {0, 3});  // what was sculpted on the turned head is not lost
    }
    expectNear(studio.eyeDelta(), {0, 9});

    studio.edit(studio.pose, {1, 0});
    {
        const SessionRestorer atRest = studio.editor.putAtRest();
        expectNear(studio.cageOf(studio.pose).controlDeltas()[0], {1, 0});
        // The eye rides on the edited head: 1 from the pose layer and its own 3. Turned, the same
        // sum has 6 more.
        expectNear(studio.eyeDelta(), {1, 3});
    }
    expectNear(studio.eyeDelta(), {1, 9});
}

// Departures that were never keyed have to survive a rebuild, letting go of the carrying layer, a
// new cage and a copy. On the turned head the eye shows {2, 9}: 2 from the pose layer, 6 from the
// turn and 3 of its own.
TEST(EditorController, WhatIsInNoKeyOutlastsEditsAroundIt) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    studio.turn(6);
    studio.edit(studio.eye, {0, 3});
    studio.edit(studio.pose, {2, 0});
    const auto expectPoseAtRest = [&](QPointF delta) {
        const SessionRestorer atRest = studio.editor.putAtRest();
        expectNear(studio.cageOf(studio.pose).controlDeltas()[0], delta);
    };
    const auto expectKept = [&] {
        ASSERT_TRUE(valueOf(studio.editor.rig().rebuildModel(true)));
        studio.expectEyeAt({2, 9});
        expectPoseAtRest({2, 0});
    };
    expectKept();

    const auto unbind = [&] { return std::make_unique<UnbindChildCommand>(studio.document, studio.eye, studio.pose); };
    const auto remove = [&] { return std::make_unique<DeleteLayerCommand>(studio.document, session.pixels, studio.pose); };
    const std::function<std::unique_ptr<DocumentCommand>()> letGo[] = {unbind, remove};
    for (const auto& command : letGo) {
        session.commands.push(command());
        // Without its carrier the eye loses both the 2 and the 6, and keeps its own 3.
        studio.expectEyeAt({0, 3});
        session.commands.undo();
        expectKept();
    }

    session.commands.push(std::make_unique<RemoveCageCommand>(studio.document, studio.cageOf(studio.pose)));
    // A new cage of the same layer starts at zero and must not inherit the 2; undo gives the old
    // cage back together with them.
    studio.putCage(studio.pose, 100);
    expectPoseAtRest({0, 0});
    session.commands.undo();
    expectKept();

    pasteLayerClipboard(studio.document, session.pixels, copyLayer(studio.document, session.pixels, studio.pose));
    // The helpers read `pose`, so from here on they look at the copy.
    studio.pose = *studio.document.selection.firstId();
    ASSERT_TRUE(layerAs<PoseLayerNode>(studio.document.layers.layerNodeById(studio.pose)));
    expectPoseAtRest({2, 0});
}

// An edit that spans several drags isn't committed, yet files must have it. Each round opens one
// on a layer, puts the session at rest twice and then cancels, after which nothing of it may be
// left.
TEST(EditorController, FilesHoldAnEditThatStaysOpen) {
    RiddenEye studio;
    auto& openLayer = studio.document.part<CanvasGesture>().openLayer;
    for (const auto& [layer, turned] : {std::pair(studio.eye, 0), {studio.pose, 0}, {studio.eye, 6}}) {
        studio.turn(turned);
        CageGesture bend(studio.editor.context(), studio.cageOf(layer));  // as of a lattice, between its drags
        // On the turned head this begins at {0, 6}, so the bent shape is {8, 6}, of which a file
        // gets {8, 0}.
        const std::vector<QPointF> bent(4, bend.before()[0] + QPointF(8, 0));
        openLayer.set(layer);
        bend.setDeltas(bent);
        studio.show();
        for (int i = 0; i < 2; ++i) {
            {
                const SessionRestorer atRest = studio.editor.putAtRest();
                expectNear(studio.cageOf(layer).controlDeltas()[0], {8, 0});
                expectNear(wholeShapeOf(*keptShapeOf(studio.document, layer))[0], {8, 0});
            }
            studio.show();
            // Compared exactly, as the rig must not write its own result into a cage that is being
            // edited.
            EXPECT_EQ(studio.cageOf(layer).controlDeltas(), bent);
        }
        bend.cancel();
        openLayer.set(std::nullopt);
        studio.show();
        const SessionRestorer atRest = studio.editor.putAtRest();
        expectNear(studio.cageOf(layer).controlDeltas()[0], {0, 0});
    }
}

// A pose key, an expression and a turn with a command each end an open edit before they do their
// own work. So there are two steps: the first undo takes back what came after, and the second
// takes back the edit with its 8 pixels.
TEST(EditorController, AnEditThatStaysOpenIsDoneWhenTheArtistGoesOn) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    session.document.selection.select(studio.eye);
    session.part<ClipEditor>().addClip();
    const ExpressionKeyframe smile{.name = "Smile"};
    studio.document.part<ExpressionList>().add(smile);
    auto& poses = session.part<PoseEyeController>();
    auto& openLayer = studio.document.part<CanvasGesture>().openLayer;
    const std::function<void()> ways[] = {
        [&] { poses.addPoseKeyframe(studio.pose, {0.5, 0}, std::nullopt, 0); },
        [&] { session.part<ExpressionController>().select(smile.id); },
        [&] {
            poses.turn([] {});
            session.commands.push(std::make_unique<LayerLookCommand>(studio.document, studio.eye, LayerLookValues{}));
        },
    };
    for (const auto& goOn : ways) {
        std::optional<CageGesture> bend(std::in_place, session, studio.cageOf(studio.eye));
        openLayer.set(studio.eye);
        const Subscription ends = session.commands.openEditsMustEnd().listen([&] {
            if (!bend) return;
            // Empties `bend` before the commit; should the commit ask open edits to end again, the
            // listener returns at once.
            auto step = std::exchange(bend, std::nullopt);
            step->commit();
            openLayer.set(std::nullopt);
        });
        bend->setDeltas(std::vector<QPointF>(4, {8, 0}));
        goOn();
        EXPECT_FALSE(bend);
        session.commands.undo();
        studio.expectEyeAt({8, 0});
        session.commands.undo();
        studio.expectEyeAt({0, 0});
    }
}

// A bake paints through the given renderer, which records the vertices it is handed. They must be
// the resting ones although the head is turned, and the screen has to show the turned head again
// afterwards.
TEST(EditorController, IsBakedAsItWasDrawn) {
    struct Painter final : CoverRenderer {
        int layer = -1;
        std::vector<float> painted;
        QImage render(LayerViewSource& source, QSize size) override {
            painted = source.mesh(layer)->vertices();
            return QImage(size, QImage::Format_RGBA8888);
        }
    } painter;
    RiddenEye studio;
    painter.layer = studio.eye;
    studio.turn(6);
    const auto mesh = studio.document.meshes.of(studio.eye);
    const std::vector<float> shown = mesh->vertices();
    // Without a difference between shown and rest, the comparisons below would prove nothing.
    ASSERT_NE(shown, mesh->restVertices());
    DepthBakeEngine baking({.engine = builtEngine().engine, .painter = painter});
    EXPECT_TRUE(baking.captureState(studio.editor));
    EXPECT_THAT(painter.painted, testing::Pointwise(testing::FloatNear(0.01f), mesh->restVertices()));
    EXPECT_THAT(mesh->vertices(), testing::Pointwise(testing::FloatNear(0.01f), shown));
}

// A hold gives the canvas a resting picture of its own, while the rig goes on for whoever else
// watches. While it lasts, the two sources differ; letting go makes them the same object again.
TEST(EditorController, OnlyTheCanvasRestsWhileACageIsDrawn) {
    RiddenEye studio;
    studio.turn(6);
    LiveRig& rig = studio.editor.rig();
    const std::vector<float> rest = studio.document.meshes.of(studio.eye)->restVertices();
    const auto vertices = [&](LayerViewSource& source) { return source.mesh(studio.eye)->vertices(); };
    PreviewHold hold = rig.holdAtRest();
    EXPECT_EQ(vertices(rig.canvasSource()), rest);
    EXPECT_THAT(rig.liveCageDeltas(studio.eye), testing::Each(0)) << "what tools paint, too";
    const std::vector<float> before = vertices(rig.status().source());
    studio.turn(3);
    EXPECT_NE(vertices(rig.status().source()), before) << "an audience sees the rig go on";
    EXPECT_EQ(vertices(rig.canvasSource()), rest);
    hold.reset();
    EXPECT_EQ(&rig.canvasSource(), &rig.status().source());
}

// A performance shows an expression at full strength, which moves the eye by 5. It counts as
// something that is looked at, so putting the session at rest removes it, and a file holds the eye
// as it was drawn.
TEST(EditorController, LeavesTheTrackedFaceOutOfFiles) {
    RiddenEye studio;
    const ExpressionKeyframe smile{.name = "Smile", .deltas = {{studio.eye, std::vector<QPointF>(4, {0, 5})}}};
    studio.document.part<ExpressionList>().add(smile);
    ASSERT_TRUE(valueOf(studio.editor.rig().rebuildModel(true)));
    EditorContext& session = studio.editor.context();
    // Asked for its effect: the part is made here, before the first drive request.
    session.part<MocapBridge>();
    applyLiveDrive(session, {.expressions = {{smile.id, 1}}});
    studio.show();
    expectNear(studio.eyeDelta(), {0, 5});
    EXPECT_TRUE(session.part<LookedAt>().isAny()) << "autosaves leave it out, too";
    const SessionRestorer atRest = studio.editor.putAtRest();
    expectNear(studio.eyeDelta(), {0, 0});
}

/// It has learned a face's looks, numbered by how far the jaw is open.
struct LearnedFace : RiddenEye {
    LearnedFace() {
        // The model learns from one feature and one point of the face, which keeps training short.
        document.part<SavedKernelFit>().schema = {.source = "arkit", .features = {"jawOpen"}, .cloudPoints = 1};
        learn({0, 1, 2, 3});
    }
    static TrackerFrame faceOf(int look, double way = 0) {
        // Look 2 with a way of 0.05 has the jaw at 0.55 and the point at 2.05, so looks stand
        // apart and variants of one stay close.
        return {.blendShapes = {{"jawOpen", look / 4.0 + way}}, .points = {{look + way, 0, 1}}};
    }
    void learn(std::initializer_list<int> looks) {
        for (const int look : looks) {
            // Each look begins where the last one ended, so looks 0 to 3 move the eye to 5, 10, 15
            // and 20 pixels.
            edit(eye, {5, 0});
            pair(look, session.part<ExpressionController>().createNamed());
        }
        train();
    }
    void pair(int look, const QString& expression) {
        // Two captures a little apart belong to the same expression, so each look has more than
        // one example.
        for (const double way : {0.0, 0.05})
            document.part<PairList>().add(
                {.mocapId = captureMocapKeyframe(session, faceOf(look, way), {}), .exprId = expression});
    }
    void train() {
        EXPECT_TRUE(trainer.buildRegions() && valueOf(trainer.train())) << trainer.status().toStdString();
        // Training alone changes nothing on screen; the rig sees the result with a model that was
        // built afterwards.
        EXPECT_TRUE(valueOf(editor.rig().rebuildModel(true)));
    }
    /// What a captured face makes of the eye, which the rig shows from now on.
    QPointF performedEyeShift() {
        // Look 0 is set as a fixed frame, so the performance stands still while it is measured.
        session.part<MocapBridge>();
        session.part<TrackerDriveSettings>().setDrivesExpressions(true);
        session.part<MocapController>().setManualFrame(faceOf(0));
        show();
        return eyeShift();
    }
    EditorContext& session = editor.context();
    KernelTrainer& trainer = session.part<KernelTrainer>();
};

// A kernel and a model belong together. Training with another pair may change the numbers inside,
// but the same face has to look the same with each of them, after the undo of a step, too.
TEST(EditorController, AFaceIsSeenAsEachModelLearnedIt) {
    LearnedFace studio;
    const QPointF shown = studio.performedEyeShift();
    // Look 0 was learned at 5 pixels and the last one at 20, so less than 10 means that the face
    // decides and not the last edit.
    EXPECT_LT(shown.x(), 10) << "not as it was sculpted last";

    studio.pair(5, studio.document.part<ExpressionList>().expressions().front().id);
    studio.train();
    expectNear(studio.eyeShift(), shown);
    studio.session.commands.undo();
    EXPECT_TRUE(valueOf(studio.editor.rig().rebuildModel(true)));
    expectNear(studio.eyeShift(), shown);
}

// Some edits put the performance aside for a moment. The checks right after them show no frame of
// their own, so they would see it if the face came back only with the next one.
TEST(EditorController, ATrackedFaceIsThereAgainBeforeAnybodySeesThatItWasPutAside) {
    LearnedFace studio;
    const QPointF shown = studio.performedEyeShift();
    studio.session.part<ExpressionController>().createNamed();
    expectNear(studio.eyeShift(), shown);
    studio.document.selection.select(studio.idOf("sketch"));
    EXPECT_TRUE(studio.session.part<LayerEditService>().cutLayer());
    expectNear(studio.eyeShift(), shown);

    auto& map = studio.session.part<ExpressionMap>();
    map.refresh();
    map.moveCursor(map.places().back().at);
    studio.show();
    // While the map's cursor is at a far place, it overrides the face by more than a pixel; ending
    // the blend gives the face back.
    EXPECT_GT(std::abs(studio.eyeShift().x() - shown.x()), 1);
    map.endBlend();
    studio.show();
    expectNear(studio.eyeShift(), shown);
}

// A partner plays an exported copy of the model with frames from this session. Training goes on
// here, but the partner's copy knows the old kernel, so its frames have to be computed with the
// one that was lent.
TEST(EditorController, AFigureThatWasLentPerformsOnWhileItsRigIsTrainedAnew) {
    LearnedFace studio;
    EditorContext& session = studio.session;
    KernelTrainer& trainer = studio.trainer;
    const QByteArray lent = *valueOf(studio.editor.models().buildExport());
    const auto* const bytes = reinterpret_cast<const std::uint8_t*>(lent.constData());
    const EngineBindings& engine = builtEngine().engine;
    CoreModelPtr model(engine.Core_LoadLiveModel(bytes, std::uint64_t(lent.size()), nullptr, nullptr),
                       {engine.Core_Unload.pointer()});
    LiveModelSession partner(builtEngine().core, std::move(model));
    // The fit that belongs to the exported bytes is kept apart from the trainer, whose own fit is
    // replaced by learn() below.
    session.part<LentTraining>().kernel = trainer.fit();
    const RigFrameSource frames = liveStateOf({.main = &studio.editor}, [&] { return session.part<MocapController>().currentFrame(); });
    const auto seenByPartner = [&](int look) {
        session.part<MocapController>().setManualFrame(LearnedFace::faceOf(look));
        applyLiveDrive(session, liveDriveFromFrame(LearnedFace::faceOf(look), trainer.schema()));
        partner.applyDriveRequest(*frames());
        // 30 steps of 0.05 s, so 1.5 s for the partner's model to settle before it is measured.
        for (int i = 0; i < 30; ++i) partner.updateNow(0.05f);
        double sum = 0;
        // One number for the whole shape: every vertex that moves to the side changes the sum.
        for (const float coordinate : partner.mesh(studio.eye)->vertices()) sum += coordinate;
        return sum;
    };
    const double first = seenByPartner(0), last = seenByPartner(3);
    // The two faces must differ clearly, or the equality after training would hold for a partner
    // that doesn't move at all.
    EXPECT_GT(last, first + 5);
    studio.learn({5, 6});
    EXPECT_NEAR(seenByPartner(0), first, 0.1);
    EXPECT_NEAR(seenByPartner(3), last, 0.1);
}

// An export has to contain the document without what is being looked at. It may put that aside for
// an instant only: the half opacity is there when the call returns and again at the end, yet the
// bytes equal those of the opaque layer.
TEST(EditorController, WhatIsLookedAtGoesOnWhileAModelIsExportedWithoutIt) {
    OpenEditor studio(portrait(200));
    const std::optional<QByteArray> asAuthored = valueOf(studio.editor.models().buildExport());
    ASSERT_TRUE(asAuthored);
    auto& opacity = studio.document.layers.looks().opacityOf(studio.idOf("face"), 1);
    const auto show = [&] { opacity.set(0.5); };
    // The address serves as the name of the one who looks. `giveBack` restores the document's own
    // value, and `show` brings the look back.
    studio.editor.context().part<LookedAt>().begin(&studio, {.show = show, .giveBack = [&] { opacity.set(1); }});
    show();
    Task<std::optional<QByteArray>> exporting = studio.editor.models().buildExport();
    EXPECT_EQ(opacity.value(), 0.5) << "while the pictures are read";
    EXPECT_EQ(valueOf(std::move(exporting)), asAuthored);
    EXPECT_EQ(opacity.value(), 0.5);
}

// The cage gets a fifth point while the running model still knows four. The edit can't be derived
// from the model's composition then, so the shift by hand alone has to be kept: {4, 0}, with 6
// from the turn.
TEST(EditorController, KeepsAnEditOfACageThatIsNewerThanTheModel) {
    RiddenEye studio;
    studio.turn(6);
    std::vector<QPointF> points{{0, 0}, {5, 0}, {10, 0}, {10, 10}, {0, 10}};
    studio.document.part<MeshStore>().putCage(Cage(studio.cageOf(studio.eye).id(), studio.eye, points,
                                                   {{0, 1}, {1, 2}, {2, 3}, {3, 4}, {4, 0}}, {0, 1, 2, 3, 4}, {}));
    studio.edit(studio.eye, {4, 0});
    studio.expectEyeAt({4, 6});
}

// Drags a vertex of the resting mesh while the mesh is shown turned. The hand's way must arrive in
// the rest points as it is, and the rig's part must stay out of them, in the document and in what
// painters draw.
TEST(EditorController, AVertexOfTheBaseMeshFollowsTheHandAndOthersLeaveNothingInIt) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    MeshTool tool(session);
    tool.setMode(MeshToolMode::rest);
    for (const int layer : {studio.eye, studio.idOf("face")}) {
        studio.turn(6);
        studio.document.selection.select(layer);
        const LiveMeshRecord& mesh = *studio.document.meshes.of(layer);
        // Copies, because `mesh` is the live record and changes under the drag.
        const std::vector<float> rest = mesh.restVertices(), shown = mesh.vertices();
        const auto expectMoved = [&](QPointF byHand, QPointF byRig) {
            studio.show();  // a frame may have gone by already in this tick
            const auto drawn = studio.editor.rig().status().source().mesh(layer);
            expectNear({mesh.restVertices()[0] - rest[0], mesh.restVertices()[1] - rest[1]}, byHand);
            expectNear({mesh.vertices()[0] - shown[0], mesh.vertices()[1] - shown[1]}, byHand + byRig);
            expectNear({drawn->vertices()[0] - shown[0], drawn->vertices()[1] - shown[1]}, byHand + byRig);
        };
        const LayerNode& node = *studio.document.layers.layerNodeById(layer);
        // The tool takes points of the screen, so the shown vertex goes from the layer to the
        // document and through the viewport.
        const QPointF vertex = node.toDocument({shown[0], shown[1]});
        tool.press({session.viewport.transform().map(vertex)});
        tool.move({session.viewport.transform().map(vertex + QPointF(5, 0))});
        expectMoved({5, 0}, {0, 0});
        studio.turn(9);
        // The head goes from 6 to 9 during the drag: 3 more in what is shown, nothing in the rest
        // points.
        expectMoved({5, 0}, {0, 3});
        tool.move({session.viewport.transform().map(vertex + QPointF(5, 2))});
        tool.release({});
        // The second round starts from what redo gave back, and both compare before and after a
        // rebuild with a new basis.
        for (int i = 0; i < 2; ++i) {
            expectMoved({5, 2}, {0, 3});
            finish(session.part<FfdBasisCache>().ensureBasis(layer));
            ASSERT_TRUE(valueOf(studio.editor.rig().rebuildModel(true)));
            expectMoved({5, 2}, {0, 3});
            session.commands.undo();
            expectMoved({0, 0}, {0, 3});
            session.commands.redo();
        }
    }
}

// The eye is hidden for the key at yaw 1 and shown again afterwards. The other pose is the one
// straight ahead in the first round and a new key at -1 in the second; at both the eye has to be
// visible.
TEST(EditorController, ALayerHiddenInOnePoseIsShownInTheOthers) {
    for (const double otherPose : {0.0, -1.0}) {
        RiddenEye studio;
        EditorContext& session = studio.editor.context();
        auto& poses = session.part<PoseEyeController>();
        const auto show = [&](bool visible) {
            session.commands.push(
                std::make_unique<LayerLookCommand>(studio.document, studio.eye, LayerLookValues{.visible = visible}));
        };
        if (otherPose != 0) poses.addPoseKeyframe(studio.pose, {otherPose, 0}, std::nullopt, 0);
        show(false);
        poses.addPoseKeyframe(studio.pose, {1, 0}, std::nullopt, 0);
        show(true);
        for (const double yaw : {0.0, 1.0, otherPose}) {
            // Drives the head at each poll, since a model that knows the new key may take over in
            // between.
            EXPECT_TRUE(waitFor([&] {
                poses.driveHeadDirection(studio.pose, {yaw, 0}, 0);
                studio.show();
                return studio.editor.rig().model()->layerFlag(studio.eye, true).value() == (yaw < 1);
            })) << yaw;
        }
    }
}

// A pose holds an opacity of 0.25 and a hidden eye. Changing the opacity there shows 0.5 until the
// head turns, but doesn't bring along the visibility of the document: the eye stays hidden at this
// pose.
TEST(EditorController, OnlyTheLookThatIsEditedAtAPoseLeavesItUntilTheHeadTurns) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    auto& poses = session.part<PoseEyeController>();
    auto& looks = session.part<LayerLooksEditor>();
    const auto fade = [&](double opacity) {
        looks.beginOpacity({studio.eye});
        looks.setOpacity(opacity);
        studio.show();
    };
    const auto show = [&](bool isVisible) {
        session.commands.push(
            std::make_unique<LayerLookCommand>(studio.document, studio.eye, LayerLookValues{.visible = isVisible}));
    };
    const auto seen = [&] { return studio.editor.rig().model()->layerOpacity(studio.eye).value(); };
    const auto rebuild = [&] {
        ASSERT_TRUE(valueOf(studio.editor.rig().rebuildModel(true)));
        studio.show();
    };
    fade(0.25);
    looks.commitOpacity();
    show(false);
    ASSERT_TRUE(poses.addPoseKeyframe(studio.pose, {1, 0}, std::nullopt, 0));
    fade(1);
    looks.commitOpacity();
    show(true);
    // Three poses come with the fixture, so the one added above has index 3.
    poses.applyPoseKeyframe(studio.pose, 3);
    rebuild();
    EXPECT_NEAR(seen(), 0.25, 1e-3);

    fade(0.5);
    EXPECT_NEAR(seen(), 0.5, 1e-3);
    looks.commitOpacity();
    // Looks at rest, rebuilds and undoes; the second round checks that redo gives the same
    // departure.
    for (int i = 0; i < 2; ++i) {
        EXPECT_NEAR(seen(), 0.5, 1e-3);
        { const SessionRestorer atRest = studio.editor.putAtRest(); }
        EXPECT_NEAR(seen(), 0.5, 1e-3);
        rebuild();
        EXPECT_NEAR(seen(), 0.5, 1e-3);
        EXPECT_FALSE(studio.editor.rig().model()->layerFlag(studio.eye, true).value());
        session.commands.undo();
        studio.show();
        EXPECT_NEAR(seen(), 0.25, 1e-3);
        session.commands.redo();
        studio.show();
    }
    poses.driveHeadDirection(studio.pose, {0.99, 0}, 0);
    studio.show();
    // Just beside the pose, the departure is gone. A linear mix of 1 ahead and 0.25 at the pose
    // would be 0.2575, within the tolerance.
    EXPECT_NEAR(seen(), 0.25, 1e-2);
}

// The tracker holds the head halfway aside while the artist sculpts. The key must hold what the
// pose showed plus the 5 by hand, in the second round also after the head has left that place and
// come back.
TEST(EditorController, APoseHoldsWhatIsSculptedWhileAPerformerTurnsTheHead) {
    TurnedHead studio;
    EditorContext& session = studio.editor.context();
    PoseEyeController& poses = studio.poses;
    for (const bool movesOn : {false, true}) {
        applyLiveDrive(session, {.headDirection = QPointF(0.5, 0)});
        studio.show();
        const QPointF posed = studio.cageOf(studio.pose).controlDeltas()[0];
        studio.edit(studio.pose, {5, 0});
        if (movesOn) {
            applyLiveDrive(session, {.headDirection = QPointF(0.4, 0)});
            studio.show();
            applyLiveDrive(session, {.headDirection = QPointF(0.5, 0)});
            studio.show();
        }
        ASSERT_TRUE(poses.addPoseKeyframe(studio.pose, {0.5, 0}, std::nullopt, 0));
        expectNear(studio.document.part<PoseKeyframeStore>().keyframesOf(studio.pose).back().deltas[0], posed + QPointF(5, 0));
        // Takes back the key and then the sculpting, so the second round starts from the same
        // cage.
        session.commands.undo();
        session.commands.undo();
        endLiveDrive(session);
    }
}

// What a key has taken for a turned head belongs to that key. An expression captured ahead must
// not contain the eye at all, not even as a list of zeros.
TEST(EditorController, EyesThatAreKeyedOnATurnedHeadAreInNoExpression) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    studio.turn(6);
    studio.edit(studio.eye, {9, 0});
    session.part<PoseEyeController>().addEyeKeyframe(studio.eye, {}, {0.5, 0}, std::nullopt, 0);
    studio.turn(0);
    const QString id = session.part<ExpressionController>().createNamed();
    EXPECT_TRUE(studio.document.part<ExpressionList>().findById(id)->deltas.empty());
}

// With a single key at gaze 1, the eye has its 8 pixels straight ahead, too. The mirrored key at
// -1 has -8, and the two cancel each other in the middle, so what was sculpted is all that shows.
TEST(EditorController, EyesFollowKeyframesThatComeAndGoWhileTheyLookAside) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    auto& poses = session.part<PoseEyeController>();
    const auto rebuild = [&] { ASSERT_TRUE(valueOf(studio.editor.rig().rebuildModel(true))); };
    const auto expectAhead = [&](QPointF shape) {
        const SessionRestorer atRest = studio.editor.putAtRest();
        expectNear(studio.eyeDelta(), shape);
    };
    studio.edit(studio.eye, {8, 0});
    poses.addEyeKeyframe(studio.eye, {1, 0}, {}, std::nullopt, 0);
    rebuild();
    studio.turn(6);
    studio.edit(studio.eye, {0, 3});
    poses.mirrorEyeKeyframe(studio.eye);
    rebuild();
    expectAhead({0, 3});

    session.part<ExpressionController>().createNamed();
    rebuild();
    session.commands.undo();
    session.commands.undo();  // at once: the model still knows the mirrored one
    rebuild();
    // Both undo steps came before a rebuild: one key is left and gives 8 again, and the sculpted 3
    // are still there.
    expectAhead({8, 3});
}

// The mirrored key remains alone and gives -8. Three undo and three redo steps follow without a
// model in between, so the result must not depend on what the model knew at each step.
TEST(EditorController, EyesFollowKeyframesThatUndoAndRedoChangeAtOnce) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    auto& poses = session.part<PoseEyeController>();
    const auto& keyframes = studio.document.part<EyeKeyframeStore>();
    const auto rebuild = [&] { ASSERT_TRUE(valueOf(studio.editor.rig().rebuildModel(true))); };
    studio.edit(studio.eye, {8, 0});
    poses.addEyeKeyframe(studio.eye, {1, 0}, {}, std::nullopt, 0);
    rebuild();
    poses.mirrorEyeKeyframe(studio.eye);
    rebuild();
    // Copies the id, as the keyframe that owns it is removed by this call.
    poses.deleteEyeKeyframe(studio.eye, QString(keyframes.keyframesOf(studio.eye).front().id));
    rebuild();
    studio.expectEyeAt({-8, 0});
    for (int i = 0; i < 3; ++i) session.commands.undo();
    for (int i = 0; i < 3; ++i) session.commands.redo();
    rebuild();
    studio.expectEyeAt({-8, 0});
}

// Adding a key leaves the clip on show, with the look of that moment. Putting it aside and back
// must not write an old look over the one edited meanwhile: the eye was hidden for a key, then
// shown, and stays visible.
TEST(EditorController, AClipThatIsLookedAtComesBackAsItWasWithWhatWasEditedMeanwhile) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    session.document.selection.select(studio.eye);
    session.part<ClipEditor>().addClip();
    const QString clip = session.document.part<ClipStore>().allClips().front()->id;
    const auto show = [&](bool isVisible) {
        session.commands.push(
            std::make_unique<LayerLookCommand>(studio.document, studio.eye, LayerLookValues{.visible = isVisible}));
    };
    session.part<ClipEditor>().addKey(clip);
    show(false);
    session.part<ClipEditor>().addKey(clip);
    show(true);
    { const SessionRestorer atRest = studio.editor.putAtRest(); }
    EXPECT_EQ(lookOfLayer(studio.document, studio.eye).visible, true);

    auto& poses = session.part<PoseEyeController>();
    poses.addEyeKeyframe(studio.eye, {}, {}, std::nullopt, 0);
    session.part<ClipEditor>().addKey(clip);
    studio.edit(studio.eye, {8, 0});
    poses.addEyeKeyframe(studio.eye, {1, 0}, {}, std::nullopt, 0);
    studio.expectEyeAt({8, 0});
}

// A clip shows the eye at {9, 0} in place of its own {0, 2}. Five kinds of edits, at rest and on a
// turned head, are made during that moment and undone; none may store the clip's shape as the
// eye's own.
TEST(EditorController, NothingThatIsKeptHoldsTheMomentThatIsLookedAt) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    const LayerDeltas aside{{studio.eye, std::vector<QPointF>(4, {9, 0})}};
    const AnimationClip glance{.layerId = studio.eye, .keys = {{.deltas = aside}}};
    studio.document.part<ClipStore>().add(glance);
    auto& player = session.part<ClipTriggerEngine>();
    auto& pixels = session.pixels;
    studio.edit(studio.eye, {0, 2});
    const std::function<void()> edits[] = {
        [&] { studio.edit(studio.eye, {3, 0}); },
        [&] { session.commands.push(std::make_unique<RemoveCageCommand>(studio.document, studio.cageOf(studio.eye))); },
        [&] { session.commands.push(std::make_unique<DeleteLayerCommand>(studio.document, pixels, studio.eye)); },
        [&] { session.part<PoseEyeController>().addPoseKeyframe(studio.pose, {0.5, 0}, std::nullopt, 0); },
        [&] { session.part<ExpressionController>().createNamed(); },
    };
    for (const double turned : {0, 6}) {
        studio.turn(turned);
        for (const auto& edit : edits) {
            SCOPED_TRACE(&edit - edits);
            player.seekTo(glance.id, 0);
            studio.expectEyeAt({9, turned});
            // The own deltas tell what would be kept, apart from what the clip shows.
            const QPointF before = studio.cageOf(studio.eye).ownDeltas()[0];
            expectNear(before, {0, 2});
            edit();
            { const SessionRestorer atRest = studio.editor.putAtRest(); }
            session.commands.undo();
            player.endSeeking();
            // With the clip gone, the eye shows its own 2 and what the turn gives, so 8 on the
            // turned head.
            studio.expectEyeAt({0, 2 + turned});
            expectNear(studio.cageOf(studio.eye).ownDeltas()[0], {0, 2});
        }
    }
}

// Each edit here takes the sculpted {0, 3} or moves on from it, while the clip covers it on
// screen. Keying the clip afterwards must leave the kept shape as the edit made it, and the key
// itself gets the 9 that are shown.
TEST(EditorController, AKeyOfAClipBringsNothingBackThatAnotherEditTookWhileItWasLookedAt) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    auto& poses = session.part<PoseEyeController>();
    const LayerDeltas aside{{studio.eye, std::vector<QPointF>(4, {9, 0})}};
    const AnimationClip glance{.layerId = studio.eye, .keys = {{.deltas = aside}}};
    studio.document.part<ClipStore>().add(glance);
    session.document.selection.select(studio.eye);
    const std::function<void()> edits[] = {
        [&] { poses.addPoseKeyframe(studio.pose, {0.5, 0}, std::nullopt, 0); },
        [&] { poses.applyPoseKeyframe(studio.pose, 0); },
        [&] { session.part<ExpressionController>().createNamed(); },
        [&] { poses.addEyeKeyframe(studio.eye, {}, {}, std::nullopt, 0); },
        [&] {
            session.commands.push(std::make_unique<UnbindChildCommand>(studio.document, studio.eye, studio.pose));
        },
    };
    for (const auto& edit : edits) {
        SCOPED_TRACE(&edit - edits);
        studio.turn(6);
        studio.edit(studio.eye, {0, 3});
        session.part<ClipTriggerEngine>().seekTo(glance.id, 0);
        edit();
        // Taken between the edit and the key, so it tells what the key alone would change.
        const std::optional<KeptShape> kept = keptShapeOf(studio.document, studio.eye);
        session.part<ClipEditor>().addKey(glance.id);
        EXPECT_EQ(keptShapeOf(studio.document, studio.eye), kept);
        expectNear(studio.document.part<ClipStore>().findById(glance.id)->keys.back().deltas.get(studio.eye)->front(),
                   {9, 0});
        session.part<ClipTriggerEngine>().endSeeking();
    }
}

// The expression has the same 8 pixels as the gaze at 1. At rest the gaze is removed, and the
// expression must not be mistaken for it because of its shape.
TEST(EditorController, AnExpressionIsSavedWhoseEyesLookLikeAGaze) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    auto& poses = session.part<PoseEyeController>();
    poses.addEyeKeyframe(studio.eye, {}, {}, std::nullopt, 0);
    studio.edit(studio.eye, {8, 0});
    poses.addEyeKeyframe(studio.eye, {1, 0}, {}, std::nullopt, 0);
    const ExpressionKeyframe glance{.name = "Glance", .deltas = {{studio.eye, std::vector<QPointF>(4, {8, 0})}}};
    studio.document.part<ExpressionList>().add(glance);
    session.part<ExpressionController>().select(glance.id);
    ASSERT_TRUE(valueOf(studio.editor.rig().rebuildModel(true)));
    const SessionRestorer atRest = studio.editor.putAtRest();
    expectNear(studio.eyeDelta(), {8, 0});
}

// The clip on show lies over the eye while it is sculpted on a turned head. The new expression
// takes the 8 into the own shape, so no departure is left that would be added a second time.
TEST(EditorController, KeysTakeWhatWasSculptedOnEyesWhileAClipIsLookedAt) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    session.document.selection.select(studio.eye);
    session.part<ClipEditor>().addClip();
    session.part<PoseEyeController>().addEyeKeyframe(studio.eye, {}, {}, std::nullopt, 0);
    session.part<ClipEditor>().addKey(session.document.part<ClipStore>().allClips().front()->id);
    studio.turn(6);
    studio.edit(studio.eye, {8, 0});
    session.part<ExpressionController>().createNamed();
    EXPECT_FALSE(studio.document.part<PoseLayerRegistry>().residualOf(studio.eye));
    expectNear(studio.cageOf(studio.eye).ownDeltas()[0], {8, 0});
}

// Two heads exist, and the eye rides on one of them. Its keys have to follow that head; the body
// may turn either way without changing what the eye shows.
TEST(EditorController, EyesLookWithTheHeadThatCarriesThem) {
    TurnedHead studio;
    constexpr int kBody = 900;
    const LayerFields body{.id = kBody, .width = 100, .height = 100};
    studio.document.layers.insertLayer(std::make_unique<PoseLayerNode>(body), {}, 0);
    studio.putCage(kBody, 100);
    // Keys without any shift, so whatever moves the eye in this test comes from its own keys or
    // the head.
    for (const double yaw : {0.0, 1.0})
        studio.document.part<PoseKeyframeStore>().add(kBody, {.dir = {yaw, 0}, .deltas = std::vector<QPointF>(4)});
    const auto turn = [&](int layer, double yaw) {
        studio.poses.turn([&] {
            studio.poses.driveHeadDirection(layer, {yaw, 0}, 0);
            studio.poses.setHeadAndGaze({yaw, 0}, {});
        });
    };
    studio.poses.addEyeKeyframe(studio.eye, {}, {}, std::nullopt, 0);
    turn(studio.pose, 1);
    studio.edit(studio.eye, {8, 0});
    studio.poses.addEyeKeyframe(studio.eye, {}, {1, 0}, std::nullopt, 0);
    // 8 from the key for the turned head and 6 from the turn itself.
    studio.expectEyeAt({8, 6});
    turn(kBody, 0);
    studio.expectEyeAt({8, 6});
    turn(studio.pose, 0);
    turn(kBody, 1);
    studio.expectEyeAt({0, 0});
    studio.poses.applyEyeKeyframe(studio.eye, studio.document.part<EyeKeyframeStore>().keyframesOf(studio.eye)[1].id);
    // Applying a key turns the head that carries the eye to where the key was made, so the 6 are
    // back.
    studio.expectEyeAt({8, 6});
    studio.document.part<MeshStore>().removeCagesOfLayer(studio.pose);  // nothing turns that head any more
    // Without a cage the head has no part in the eye any more, so neither the key for the turned
    // head nor the turn itself shows.
    turn(studio.pose, 0);
    studio.expectEyeAt({0, 0});
}

/// Those of an expression stay with every gaze, and are in no danger.
TEST(EditorController, ShapedEyesStayWhileOthersMoveTheGazeAndComeBackWithUndo) {
    TurnedHead studio;
    EditorContext& session = studio.editor.context();
    PoseEyeController& poses = studio.poses;
    poses.addEyeKeyframe(studio.eye, {0, 0}, {}, std::nullopt, 0);
    studio.edit(studio.eye, {8, 0});
    poses.addEyeKeyframe(studio.eye, {1, 0}, {}, std::nullopt, 0);
    ASSERT_TRUE(valueOf(studio.editor.rig().rebuildModel(true)));
    const auto look = [&](double yaw, double gaze) {
        session.part<ManualHeadPose>().setGaze(gaze, 0);
        poses.turn([&] {
            poses.driveHeadDirection(studio.pose, {yaw, 0}, 0);
            poses.setHeadAndGaze({yaw, 0}, {gaze, 0});
        });
    };
    look(0, 0);
    studio.expectEyeAt({0, 0});
    const ExpressionKeyframe blink{.name = "Blink", .deltas = {{studio.eye, std::vector<QPointF>(4, {0, -5})}}};
    // The first round sculpts the closed eye, the second wears it as an expression. On screen both
    // have to act alike; they differ in the warning further down.
    for (const bool isWorn : {false, true}) {
        SCOPED_TRACE(isWorn);
        if (isWorn) {
            studio.document.part<ExpressionList>().add(blink);
            session.part<ExpressionController>().select(blink.id);
        } else {
            studio.edit(studio.eye, {0, -5});
        }
        studio.expectEyeAt({0, -5});
        const std::size_t steps = session.commands.undoList().size();
        look(1, 0);
        // 6 down for the turn and 5 up for the closed eye. Turning back finds the sculpted shape
        // again, and no step was made for it.
        studio.expectEyeAt({0, 1});
        look(0, 0);
        studio.expectEyeAt({0, -5});
        EXPECT_EQ(session.commands.undoList().size(), steps);

        applyLiveDrive(session, {.headDirection = QPointF(1, 0), .gaze = QPointF(1, 0)});
        // The tracked gaze adds its 8 and the tracked head its 6, over a shape that is still there
        // underneath.
        studio.expectEyeAt({8, 1});
        {
            const SessionRestorer atRest = studio.editor.putAtRest();
            expectNear(studio.eyeShift(), {0, -5});
        }
        studio.expectEyeAt({8, 1});
        endLiveDrive(session);
        studio.expectEyeAt({0, -5});
        applyLiveDrive(session, {.gaze = QPointF(1, 0)});
        studio.expectEyeAt({8, -5});
        poses.shapeAhead();
        // The tracker's gaze is let go by looking ahead, which has no step of its own either.
        studio.expectEyeAt({0, -5});
        EXPECT_EQ(session.commands.undoList().size(), steps);

        int warnings = 0;
        const Subscription warned =
            studio.document.part<MeshNotices>().warning.listen([&](const QString&) { ++warnings; });
        poses.applyEyeKeyframe(studio.eye, studio.document.part<EyeKeyframeStore>().keyframesOf(studio.eye)[1].id);
        studio.expectEyeAt({8, 0});
        // Applying a key is a wish for exactly that shape, so the closed eye gives way. A warning
        // comes when it was in no key, as it would be lost without undo.
        EXPECT_EQ(warnings, isWorn ? 0 : 1);  // the expression still has that shape
        ASSERT_EQ(session.commands.undoList().size(), steps + 1);
        session.commands.undo();
        studio.expectEyeAt({0, -5});
        session.commands.redo();
        studio.expectEyeAt({8, 0});
        look(0, 0);
        // The closed eye was given up by the redone step, so nothing of it returns with the gaze.
        studio.expectEyeAt({0, 0});
    }
}

// The head is posed by hand, by a gaze and by a tracker in turn, while edits are made and undone
// below it. What a file would get depends on the edits alone; the pose of the moment never appears
// in it.
TEST(EditorController, EditsAreSavedAndUndoneWhoeverPosesTheRigMeanwhile) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    auto& poses = session.part<PoseEyeController>();
    session.part<LiveDriveTakers>().headLooksAhead = [&] { poses.shapeAhead(); };
    poses.addEyeKeyframe(studio.eye, {}, {}, std::nullopt, 0);
    ASSERT_TRUE(valueOf(studio.editor.rig().rebuildModel(true)));
    const auto expectSaved = [&](QPointF pose, QPointF eye) {
        const SessionRestorer atRest = studio.editor.putAtRest();
        expectNear(studio.cageOf(studio.pose).controlDeltas()[0], pose);
        expectNear(studio.eyeDelta(), eye);
    };
    const auto track = [&] {
        applyLiveDrive(session, {.headDirection = QPointF(1, 0), .gaze = QPointF()});
        studio.show();
    };

    studio.edit(studio.pose, {2, 0});
    studio.edit(studio.eye, {0, 3});
    // The eye rides on the sculpted head, so 2 come from there and 3 are its own.
    expectSaved({2, 0}, {2, 3});
    poses.setHeadAndGaze({}, {0.5, 0});
    expectSaved({2, 0}, {2, 3});
    studio.edit(studio.pose, {-2, 0});
    session.commands.undo();
    expectSaved({2, 0}, {2, 3});
    // Takes back the eye and then the head, so the tracked part below starts from nothing.
    session.commands.undo();
    session.commands.undo();

    track();
    studio.edit(studio.pose, {2, 0});
    expectSaved({2, 0}, {2, 0});
    session.commands.undo();
    expectSaved({0, 0}, {0, 0});

    const ExpressionKeyframe blink{.name = "Blink", .deltas = {{studio.eye, std::vector<QPointF>(4, {0, -5})}}};
    studio.document.part<ExpressionList>().add(blink);
    session.part<ExpressionController>().select(blink.id);
    track();
    expectSaved({0, 0}, {0, -5});
    // Selecting the expression was a step, so undo takes it off again, though the tracker has
    // driven the head since.
    session.commands.undo();
    track();
    expectSaved({0, 0}, {0, 0});

    endLiveDrive(session);
    studio.edit(studio.eye, {0, 3});
    track();
    expectSaved({0, 0}, {0, 3});
    // Undone while the tracker still drives: the shape goes back to zero where it is kept, and the
    // last check sees that after the release.
    session.commands.undo();
    expectSaved({0, 0}, {0, 0});
    endLiveDrive(session);
    studio.expectEyeAt({0, 0});
}

// The resumed performance is compared without showing a frame or waiting. An audience would see
// the open eye for a moment if it came back with the next tick.
TEST(EditorController, APerformingFaceIsThereAgainAsSoonAsItWasSaved) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    const ExpressionKeyframe blink{.name = "Blink", .deltas = {{studio.eye, std::vector<QPointF>(4, {0, -5})}}};
    studio.document.part<ExpressionList>().add(blink);
    ASSERT_TRUE(valueOf(studio.editor.rig().rebuildModel(true)));
    const auto perform = [&] { applyLiveDrive(session, {.expressions = {{blink.id, 1}}}); };
    // The restorer calls this through the release part, so the test stands in for the tracker that
    // would send its last face again.
    session.part<TrackerRelease>().resume = perform;
    perform();
    studio.expectEyeAt({0, -5});
    {
        const SessionRestorer atRest = studio.editor.putAtRest();
        expectNear(studio.eyeShift(), {0, 0});
    }
    expectNear(studio.eyeShift(), {0, -5});
}

// The drag begins at 6 and ends at 9, and its result is built on the shape of its start, {4, 6}.
// The eye has to show {4, 9}: the 4 by hand count, and the head's part comes from where it is at
// the end.
TEST(EditorController, ADragKeepsNothingOfAHeadThatMovesMeanwhile) {
    RiddenEye studio;
    studio.turn(6);
    CageGesture drag(studio.editor.context(), studio.cageOf(studio.eye));
    studio.turn(9);
    studio.endDrag(drag, {4, 0});
    studio.expectEyeAt({4, 9});
}

/// Else it would lie on top of a turned head, and no expression would have it.
TEST(EditorController, ADragRightAfterATurnIsRedoneBelongsToTheHeadAhead) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    auto& poses = session.part<PoseEyeController>();
    poses.applyPoseKeyframe(studio.pose, 1);
    studio.edit(studio.pose, {7, 0});
    poses.applyPoseKeyframe(studio.pose, 0);
    // Brings back the pose that the head had with its 7 sculpted pixels; redo then turns it ahead
    // again and drops them.
    session.commands.undo();
    studio.expectEyeAt({7, 6});
    session.commands.redo();
    // No frame is shown between the redo and this edit, so the parents must count as resting
    // already. The 3 then go into the own shape.
    studio.edit(studio.eye, {3, 0});
    expectNear(studio.cageOf(studio.eye).ownDeltas()[0], {3, 0});
}

// A take turns the head and leaves what was sculpted on it in place, while applying a pose drops
// it. Undo has to give the sculpting back on the head where the take had left it, not where it was
// sculpted.
TEST(EditorController, WhatIsSculptedOnAHeadStaysInSightWhileATakeTurnsItAndAfterUndo) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    auto& poses = session.part<PoseEyeController>();
    // Stands in for the wiring that lets the head's controller follow a take.
    session.part<LiveDriveTakers>().headTurned = [&](const LiveDriveRequest& drive) {
        poses.followHead(drive.headDirection, drive.headRoll, drive.gaze);
    };
    poses.applyPoseKeyframe(studio.pose, 1);
    studio.edit(studio.pose, {7, 0});
    studio.expectEyeAt({7, 6});
    applyLiveDrive(session, {.headDirection = QPointF(0, 0), .gaze = QPointF()});
    studio.expectEyeAt({7, 0});
    poses.applyPoseKeyframe(studio.pose, 1);
    // The applied pose has no 7, and the head is back at its 6.
    studio.expectEyeAt({0, 6});
    session.commands.undo();
    studio.expectEyeAt({7, 0});
    EXPECT_EQ(session.part<ManualHeadPose>().angles(), HeadAngles());  // the pads tell where the head is
    session.commands.redo();
    studio.expectEyeAt({0, 6});
}

// A key takes the 7 that were sculpted at yaw 1, then the head goes ahead. Undoing the key gives
// them back where the head is now, and redo takes them from there again, each checked with a newly
// built model.
TEST(EditorController, AHeadPoseGivesAndTakesBackWhatWasSculptedWhereverTheHeadIsByThen) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    auto& poses = session.part<PoseEyeController>();
    const auto waitForModel = [&] { return valueOf(studio.editor.rig().rebuildModel(false)); };
    poses.driveHeadDirection(studio.pose, {1, 0}, 0);
    studio.edit(studio.pose, {7, 0});
    ASSERT_TRUE(poses.addPoseKeyframe(studio.pose, {1, 0}, std::nullopt, 0));
    poses.driveHeadDirection(studio.pose, {}, 0);
    ASSERT_TRUE(waitForModel());
    session.commands.undo();
    ASSERT_TRUE(waitForModel());
    studio.expectEyeAt({7, 0});
    session.commands.redo();
    ASSERT_TRUE(waitForModel());
    studio.expectEyeAt({0, 0});
}

// The eye is carried by two heads. Its 4 pixels are in a key of the first one, so a key of the
// second must not store them as well, or they would be added twice.
TEST(EditorController, APoseTakesNothingOfWhatAnotherHeadAddsToALayer) {
    RiddenEye studio;
    auto& poses = studio.editor.context().part<PoseEyeController>();
    poses.applyPoseKeyframe(studio.pose, 1);
    studio.edit(studio.eye, {4, 0});
    ASSERT_TRUE(poses.updatePoseKeyframe(studio.pose, {0, -1}, 0));
    const MeshSpacing spacing{.padding = 6, .minSpacing = 8, .maxSpacing = 20};
    ASSERT_TRUE(valueOf(studio.editor.meshLayers().buildPoseLayer({studio.idOf("face"), studio.eye}, spacing)));
    const int body = *studio.document.selection.firstId();
    studio.putCage(body, 100);
    ASSERT_TRUE(valueOf(studio.editor.rig().rebuildModel(true)));
    // The new head is at rest, and each carries half: 6 and 0 give 3. The 4 come from the key's
    // override of the eye.
    studio.expectEyeAt({4, 3});  // both carry it
    ASSERT_TRUE(poses.addPoseKeyframe(body, {0.5, 0}, std::nullopt, 0));
    studio.expectEyeAt({4, 3});
    EXPECT_FALSE(studio.document.part<PoseKeyframeStore>().keyframesOf(body).back().overrides.contains(studio.eye));
    studio.edit(studio.eye, {0, 3});
    ASSERT_TRUE(poses.updatePoseKeyframe(body, {0.5, 0}, 0));
    // What was sculpted since belongs to neither head yet, so the second may take these 3 on top
    // of the other 3.
    studio.expectEyeAt({4, 6});
}

// Removes the poses first, so the sculpted 7 lie on a head that no key drives. The first key takes
// them, and the eye must stay in place with the model that doesn't know the key yet and with the
// one that does.
TEST(EditorController, AHeadStaysAsItWasSculptedWhenItGetsItsFirstPose) {
    RiddenEye studio;
    studio.document.part<PoseKeyframeStore>().setKeyframes(studio.pose, {});
    studio.document.part<PoseDirectionState>().clear();
    ASSERT_TRUE(valueOf(studio.editor.rig().rebuildModel(true)));
    studio.edit(studio.pose, {7, 0});
    studio.editor.context().part<PoseEyeController>().addPoseKeyframe(studio.pose, {}, std::nullopt, 0);
    studio.show();
    expectNear(studio.eyeDelta(), {7, 0});
    ASSERT_TRUE(valueOf(studio.editor.rig().rebuildModel(false)));
    studio.show();
    expectNear(studio.eyeDelta(), {7, 0});
}

// The clip plays on through a save and two new keys. The keys have to take the artist's {0, 2} or
// nothing, not the 9 of the clip, and the clip must still run at the end.
TEST(EditorController, KeepsWhatTheArtistShapedWhileAClipPlays) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    const LayerDeltas aside{{studio.eye, std::vector<QPointF>(4, {9, 0})}};
    const AnimationClip glance{
        .layerId = studio.eye, .keys = {{.deltas = aside}, {.t = 60000, .deltas = aside}}, .loop = true};
    studio.document.part<ClipStore>().add(glance);
    studio.edit(studio.eye, {0, 2});
    ASSERT_TRUE(valueOf(studio.editor.rig().rebuildModel(true)));

    auto& player = session.part<ClipTriggerEngine>();
    player.playClip(glance.id);
    studio.expectEyeAt({9, 0});
    {
        const SessionRestorer atRest = studio.editor.putAtRest();
        expectNear(studio.eyeDelta(), {0, 2});
    }
    studio.show();
    expectNear(studio.eyeDelta(), {9, 0});

    auto& poses = session.part<PoseEyeController>();
    ASSERT_TRUE(poses.addPoseKeyframe(studio.pose, {0.5, 0}, std::nullopt, 0));
    // The eye was sculpted in its own shape, which isn't part of a head pose.
    EXPECT_TRUE(studio.document.part<PoseKeyframeStore>().keyframesOf(studio.pose).back().overrides.empty());
    ASSERT_TRUE(poses.addEyeKeyframe(studio.eye, {}, {}, std::nullopt, 0));
    expectNear(studio.document.part<EyeKeyframeStore>().keyframesOf(studio.eye).back().deltas[0], {0, 2});
    EXPECT_TRUE(player.isRunning(glance.id));
    studio.expectEyeAt({9, 0});
}

// The tracker turns the head by 6 and the gaze by 8. At rest both are gone from the cages.
TEST(EditorController, LeavesTheTrackedHeadAndGazeOutOfFiles) {
    RiddenEye studio;
    EditorContext& session = studio.editor.context();
    auto& poses = session.part<PoseEyeController>();
    poses.addEyeKeyframe(studio.eye, {0, 0}, {}, std::nullopt, 0);
    studio.edit(studio.eye, {8, 0});
    poses.addEyeKeyframe(studio.eye, {1, 0}, {}, std::nullopt, 0);
    const PoseKeyframe turned{.dir = {1, 0}, .deltas = std::vector<QPointF>(4, {0, 6})};
    studio.document.part<PoseKeyframeStore>().add(studio.pose, turned);
    ASSERT_TRUE(valueOf(studio.editor.rig().rebuildModel(true)));
    poses.resetHeadPose();
    studio.expectEyeAt({0, 0});

    applyLiveDrive(session, {.headDirection = QPointF(1, 0), .gaze = QPointF(1, 0)});
    // The first pass takes the drive away before it was ever shown; a request that is still
    // pending must not reach the file.
    for (int i = 0; i < 2; ++i) {  // before and after a frame has shown them
        {
            const SessionRestorer atRest = studio.editor.putAtRest();
            expectNear(studio.eyeDelta(), {0, 0});
        }
        studio.show();
        expectNear(studio.eyeDelta(), {8, 6});
    }
}

// The 2 sculpted on the resting head stay in sight while the tracker turns it, and they belong to
// the file meanwhile. When the tracker lets go, the head looks ahead, and undo still finds the
// edit.
TEST(EditorController, TheTrackerGivesBackWhatIsInNoKey) {
    TurnedHead studio;
    EditorContext& session = studio.editor.context();
    PoseEyeController& poses = studio.poses;
    poses.resetHeadPose();
    studio.edit(studio.pose, {2, 0});
    studio.expectEyeAt({2, 0});

    applyLiveDrive(session, {.headDirection = QPointF(1, 0)});
    // 2 by hand and 6 from the side pose.
    studio.expectEyeAt({2, 6});
    {
        const SessionRestorer atRest = studio.editor.putAtRest();
        expectNear(studio.cageOf(studio.pose).controlDeltas()[0], {2, 0});
    }
    studio.expectEyeAt({2, 6});
    endLiveDrive(session);
    studio.expectEyeAt({2, 0});
    session.commands.undo();
    studio.expectEyeAt({0, 0});
}

}  // namespace quillo
