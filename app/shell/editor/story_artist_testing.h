/*
 * Drives a whole editor session through its tools, controllers and pointer, so that stories of
 * edits can be made from plain numbers and their results compared. drawRig() makes a rig and saves
 * it as a project, from which open() starts a story. An edit changes the session and returns a
 * sentence, or an empty string when it couldn't be done. saved() gives what the document keeps and
 * seen() what the rig shows, both as JSON. Flags gather along the way whether an edit depended on
 * something only looked at or driven by others, and rest() ends such states.
 */
#pragma once

// An artist at work on a small rig in which everybody takes part, for stories of edits. Each thing that she does is a
// method that tells what was done, or nothing when something was missing for it.

#include <cmath>
#include <numbers>

#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

#include "app/animation/clips/clip_editor.h"
#include "app/animation/clips/clip_trigger_engine.h"
#include "app/animation/commands/joint_commands.h"
#include "app/animation/model/clips/clip_store.h"
#include "app/animation/model/joint_places.h"
#include "app/base/json_points.h"
#include "app/base/task_testing.h"
#include "app/document/looks/layer_looks_editor.h"
#include "app/document/open/artwork_opener.h"
#include "app/document/project/document_file_state.h"
#include "app/document/saving/project_loader.h"
#include "app/document/saving/project_saver.h"
#include "app/engine/context/looked_at.h"
#include "app/engine/session/eye_shape.h"
#include "app/notices/notice_centre.h"
#include "app/rig/binding/layer_binding.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/expressions/mocap_keyframes.h"
#include "app/rig/ffd/ffd_basis_cache.h"
#include "app/rig/geometry/cage_points.h"
#include "app/rig/geometry/layer_geometry.h"
#include "app/rig/keys/rig_input_state.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/model/live/key_values.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/carrying_head.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/poses/pose_eye_controller.h"
#include "app/rig/transitions/transition_editor.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/migrations.h"
#include "app/settings/database/preferences_store.h"
#include "app/shell/editor/editor_testing.h"
#include "app/tools/cage/cage_builder_tool.h"
#include "app/tools/joints/joint_chain_tool.h"
#include "app/tools/lattice/lattice_warp_tool.h"
#include "app/tracker/drive/frame_drive.h"
#include "app/tracker/drive/live_drive.h"
#include "app/tracker/drive/tracker_drive_settings.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/playback/mocap_bridge.h"
#include "app/tracker/playback/mocap_controller.h"
#include "native/imaging/psd/psd_writer_testing.h"

namespace quillo {

/// What the studio has once.
struct StoryStudio : ServicesForTests {
    // The body runs after all members are constructed, so preferences, opener and loader already
    // refer to the database when it is migrated here.
    StoryStudio() { migrateAppDatabase(database); }

    // The database lives in memory and ends with the studio. It and the preferences stand before
    // the opener and the loader, which are constructed with them.
    AppDatabase database{QStringLiteral(":memory:")};
    PreferencesStore preferences{database};
    NoticeCentre notices;
    ArtworkOpener opener{workers, preferences, &notices};
    ProjectLoader loader{sections, workers, preferences, &notices};
    ProjectSaver saver{sections, nullptr};
    QTemporaryDir folder;
    LayerClipboard copiedElsewhere;  // in another tab, before each story
};

// Holds a reference to the studio, which has to outlive it. The edits share one signature, even
// where they ignore an argument, so that a caller can treat them alike. `which` has to be zero or
// more, because it goes through remainders into indices.
class StoryArtist {
public:
    explicit StoryArtist(StoryStudio& studio) : studio_(studio), editor_(services()) {}

    // ---- The document ----

    /// The rig with which all stories begin.
    void drawRig(const QString& project) {
        using namespace Vantor::Psd;
        // The rectangles here are left, top, right and bottom. areaOfLayer() has the same places
        // as x, y, width and height, and both have to change together, because cages are drawn by
        // that table and not by the pixels.
        TestFile artwork{.width = 200, .height = 200};
        artwork.layers = {
            solidLayer("hair", {10, 0, 190, 60}, 90, 60, 30), solidLayer("face", {20, 30, 180, 190}, 230, 190, 170),
            solidLayer("mouth", {70, 130, 130, 160}, 200, 60, 60), solidLayer("eye", {60, 70, 110, 110}, 40, 90, 200)};
        const TemporaryFile file(artwork);
        EXPECT_TRUE(valueOf(studio_.opener.openPsdDocument(editor_, QString::fromStdString(file.path.string()))));
        // The hair is left out, so the rig also has a layer that the head doesn't carry. It gets
        // its mesh by itself below.
        const std::vector<int> bound{*layerNamed("face"), *layerNamed("mouth"), *layerNamed("eye")};
        EXPECT_TRUE(
            valueOf(editor_.meshLayers().buildPoseLayer(bound, {.padding = 6, .minSpacing = 12, .maxSpacing = 24})));
        EXPECT_TRUE(valueOf(editor_.remesh().remeshLayer(*layerNamed("hair"))));
        editor_.setActive(true);
        // Runs over the first five values of Layer: face, eye, mouth, head and hair. There is no
        // united image yet, so layerAt(kUnited) would find nothing and drawCage() would return an
        // empty string.
        for (int i = 0; i < kUnited; ++i) EXPECT_FALSE(drawCage(i, {}).isEmpty());
        // The joints are placed by where the live rig has the cage points, so the rig has to have
        // caught up with the new cages first.
        settle();
        for (const int layer : {kMouth, kEye}) layJoints(*layerAt(layer));

        // From here each shape is sculpted between turning there and taking the keyframe. The eye
        // gets one keyframe looking ahead and one at gaze (1, 0), with its whole cage moved by 8.
        // The head then gets a pose at (1, 0) with one corner moved by 6, as sculptLayer() takes a
        // single point for a way that has a y.
        addEyes(0, {});
        look(0, {1, 0});
        sculpt(kEye, {8, 0});
        addEyes(0, {});
        look(0, {});
        turnHead(0, {1, 0});
        sculpt(kHead, {0, 6});
        addPose(0, {});
        turnHead(0, {});
        // The head looks ahead again before the mouth is sculpted, so that this shape goes into an
        // expression and not onto a turned head.
        sculpt(kMouth, {0, 5});
        addExpression(0, {});
        captureSlot(0, {});
        wearExpression(0, {});
        // addClip() is given no layer, so the eye is selected before it.
        editor_.context().document.selection.select(*layerAt(kEye));
        part<ClipEditor>().addClip();
        addClipKey(0, {});
        sculpt(kMouth, {7, 0});
        sculpt(kHair, {-7, 0});
        sculpt(kEye, {0, -7});
        // The second key is taken while the moment of the first is looked at, so
        // tookWhatWasShown() is true for this artist from here on; nothing clears it. An artist
        // who only opens the project starts with false.
        addClipKey(0, {});
        // Ends the look at the clip and lets the rig settle before saving, so the project is
        // written from a session that shows no clip moment.
        endLookingAtClip(0, {});
        settle();
        finish(studio_.saver.saveDocumentToPath(editor_, project));
        copy(kHead, {});
        studio_.copiedElsewhere = studio_.clipboard;
    }

    // The clipboard is put back to the head that drawRig() copied. So a story can paste from its
    // first step, and what an earlier story copied doesn't reach the next one.
    void open(const QString& project) {
        studio_.clipboard = studio_.copiedElsewhere;
        EXPECT_TRUE(valueOf(studio_.loader.loadProject(editor_, project)));
        editor_.setActive(true);
    }
    void saveTo(const QString& project) { finish(studio_.saver.saveDocumentToPath(editor_, project)); }

    /// What an autosave would hold now of what the artist made; "shapes" has the layers' own ones.
    Json saved() {
        // Has to stay a named variable: a temporary would be gone before the next line, and the
        // document would be written after the session had left its rest.
        const SessionRestorer atRest = editor_.putAtRest();
        Json saved = studio_.sections.write(editor_.context().document);
        // Takes the cages and the authored expressions out and leaves null in their places. The
        // cages come back below without their deltas; the authored expressions come back only
        // through "shapes", so a layer's own shape stands in one place for comparing.
        Json cages = std::exchange(saved["cages"], nullptr), shapes = Json::object();
        const Json own = std::exchange(saved["authoredExpressions"], nullptr);
        for (Json& cage : cages) {
            const int layer = cage["layerId"];
            const std::string id = std::to_string(layer);
            Json shape = std::exchange(cage["controlDeltas"], nullptr);
            // Where others move a layer, its cage only tells where they have it; nothing is told of an undeformed one.
            if (record<PoseBindings>().isBound(layer)) {
                // A bound layer without an entry of its own gets zeros, one pair for each cage
                // point: with four points that is four times [0, 0]. So "shapes" has an entry with
                // the right number of points for each cage, and the function from takeExpected()
                // can add to it.
                if (own.contains(id)) shape = own[id];
                else
                    for (Json& point : shape) point = {0, 0};
            }
            shapes[keyOf(layer)] = std::move(shape);
        }
        saved["cages"] = std::move(cages);
        saved["shapes"] = std::move(shapes);
        // Captured faces hold cage shapes of their own. They are listed by face and layer, so a
        // change to one of them shows up in a comparison, as do the rest vertices of the meshes
        // below.
        for (const TrackedKeyframe& face : record<MocapLibrary>().data().keyframes)
            for (const auto& [layer, shape] : face.cagePose->layerCageDeltas)
                saved["faces"][face.id.toStdString()][keyOf(layer)] = pointsToJson(shape);
        for (const auto& [layer, mesh] : editor_.context().document.meshes.all())
            saved["meshes"][keyOf(layer)] = mesh->restVertices();
        return saved;
    }

    /// Where the screen shows the vertices of all layers.
    Json seen() {
        // Without settling first, the vertices could come from a model that is older than the
        // latest edit. A layer for which the rig has no mesh is left out of the result, so it
        // differs from one that is drawn.
        settle();
        Json seen = Json::object();
        for (const auto& [layer, mesh] : editor_.context().document.meshes.all())
            if (const auto drawn = editor_.rig().status().source().mesh(layer)) seen[keyOf(layer)] = drawn->vertices();
        return seen;
    }

    /// Waits until the rig shows the document.
    void settle() {
        // Loops over a copy of the list, so the loop stays valid should the store's own list
        // change while a basis is awaited.
        for (const Cage* cage : std::vector(record<MeshStore>().cagesByLayer()))
            finish(part<FfdBasisCache>().ensureBasis(cage->layerId()));
        // The rebuild is tried again and again until it reports success, for at most 20 seconds,
        // while events are processed in between. The 20 frames after it, 1.0 of rig time in all,
        // let movements run on before anybody reads the vertices.
        EXPECT_TRUE(QTest::qWaitFor([this] { return valueOf(editor_.rig().rebuildModel(false)); }, 20000));
        show(20);
    }

    CommandStack& commands() { return editor_.context().commands; }
    /// A lattice is bent, and its step comes with the next edit.
    bool hasOpenEdit() const { return isBent_ && lattice_->isDeforming(); }
    /// An edit may end that: the picture is another one then.
    bool looksAtSomething() { return part<LookedAt>().isAny() || isMovedByKeys(); }
    /// Eyes that the artist takes from a performer are hers again, also after undo.
    bool areEyesPerformed() {
        return part<LiveDriveTakers>().isGazeDriven && !part<LiveDriveTakers>().isGazeByHand;
    }
    /// A key was taken of what others showed, or an open edit ended there: what was looked at makes a difference then.
    bool tookWhatWasShown() const { return tookWhatWasShown_; }

    /// Lets go of everything that is only looked at; head and eyes look ahead.
    void rest() {
        // Comes first, because turnTo() passes the head on to the pose layer only while this is
        // on.
        drivesHead_ = true;
        commitLattice(0, {});
        endLookingAtClip(0, {});
        endTransition(0, {});
        releaseKeys(0, {});
        // Has to come before the turns below: turnTo() refuses a head or a gaze that is still
        // tracked.
        endPerformance(0, {});
        tiltHead(0, {});
        if (!head().isNull()) turnTo(QPointF(), std::nullopt);
        // Each head with a direction of its own is selected before it is turned, because turnTo()
        // drives the current pose layer and no other. Heads without a direction, or with the
        // default one, are passed over and the selection stays.
        for (const Cage* cage : std::vector(record<MeshStore>().cagesByLayer())) {  // a copied head turns alone
            const PoseDirection* const direction = record<PoseDirectionState>().find(cage->layerId());
            if (!direction || *direction == PoseDirection()) continue;
            editor_.context().document.selection.select(cage->layerId());
            turnTo(QPointF(), std::nullopt);
        }
        if (!gaze().isNull()) turnTo(std::nullopt, QPointF());
    }

    // ---- Edits ----
    // `which` chooses among the layers or keyframes, `by` is a way in pixels or where head and eyes turn to.

    QString sculpt(int which, QPointF by) { return sculptLayer(layerAt(which), which, by); }
    QString sculptHead(int which, QPointF by) { return sculptLayer(headWorkedOn(), which, by); }
    // Drags cage points by `by` in document pixels and notes what the saved shape has to become.
    // An empty way or a layer without a cage does nothing.
    QString sculptLayer(std::optional<int> layer, int which, QPointF by) {
        const Cage* const cage = layer ? cageOf(*layer) : nullptr;
        if (!cage || by.isNull()) return {};
        choose(AppTool::ffd, *layer);
        OrderedSet<CageNodeRef> points;
        // Decides between all points and point 0 alone. With which = 3 and by = (0, 6), 3 / 6 % 3
        // is 0 and y isn't, so one corner moves; with by = (8, 0) the whole cage does. With which
        // = 7, 7 / 6 % 3 is 1, and the whole cage moves in any direction.
        const bool isWhole = which / kLayers % 3 != 0 || by.y() == 0;
        for (int i = 0; i < (isWhole ? cage->pointCount() : 1); ++i) points.insert({*layer, i});
        editor_.context().document.selection.setPoints(points, {});
        const QPointF from = placesOf(*cage)[0];
        const int count = isWhole ? cage->pointCount() : 1;
        // Runs later, on the JSON that saved() gave before the edit: it adds the way to the first
        // `count` points, so [0, 0] dragged by (8, 0) has to be [8, 0]. It holds copies, so it
        // needs neither the cage nor the layer afterwards.
        expected_ = [name = keyOf(*layer), count, by](Json& shapes) {
            for (int i = 0; i < count; ++i) {
                Json& point = shapes[name][std::size_t(i)];
                point = {point[0].get<double>() + by.x(), point[1].get<double>() + by.y()};
            }
        };
        // The places are absolute and not added up: a way of 8 goes to 4 and then to 8. The stop
        // half way gives the tool a move that the next one has to replace.
        drag(from, {from + by / 2, from + by});
        return QStringLiteral("drags %1 of the %2 by %3")
            .arg(isWhole ? "the cage" : "a corner", nameOf(*layer), text(by));
    }

    /// What the latest edit has to make of the shapes that were saved; none for others. Only once.
    std::function<void(Json& shapes)> takeExpected() { return std::exchange(expected_, {}); }

    // Draws a lattice if none is open, then drags its top left corner. While one is open, `which`
    // is ignored and the bending goes on at the selected layer, so several calls can add to one
    // open edit.
    QString bendLattice(int which, QPointF by) {
        const std::optional<int> layer = lattice_->isDeforming() ? selected() : layerAt(which);
        const Cage* const cage = layer ? cageOf(*layer) : nullptr;
        if (!cage || by.isNull()) return {};
        choose(AppTool::lattice, *layer);
        if (!lattice_->isDeforming()) {
            isBent_ = false;
            lattice_->setApplyMode(LatticeApplyMode::direct);  // fits depend a little on what is shown
            // The lattice is drawn 16 pixels outside the cage, so that it holds all its points.
            // For a cage that begins at (58, 68) the corner to grab is at (42, 52).
            const QRectF area = areaOf(*cage).adjusted(-16, -16, 16, 16);
            latticeCorner_ = area.topLeft();
            drag(area.topLeft(), {area.topRight(), area.bottomRight(), area.bottomLeft()});
        }
        if (!lattice_->isDeforming()) return {};
        const auto before = keptShapeOf(editor_.context().document, *layer);  // a clip's key may show it elsewhere
        drag(latticeCorner_, {latticeCorner_ + by});
        // The corner is moved on before the check below, because the lattice was dragged even
        // where the kept shape stayed the same. Otherwise the next drag would start beside the
        // corner.
        latticeCorner_ += by;
        if (keptShapeOf(editor_.context().document, *layer) == before) return {};
        isBent_ = true;
        ++bends_;
        return QStringLiteral("bends the %1 with a lattice by %2, and leaves it open").arg(nameOf(*layer), text(by));
    }
    // Counts lattice bends that changed the kept shape, and turned joints. Undo doesn't take
    // anything off.
    int bends() const { return bends_; }

    QString commitLattice(int, QPointF) {
        if (!lattice_->isDeforming()) return {};
        lattice_->edit().commit();
        return QStringLiteral("commits the lattice");
    }

    // Odd numbers take the eye and even ones the mouth, the two layers for which drawRig() lays
    // joints. A rig that lacks its second joint, or whose layer has lost its cage, gives nothing.
    QString turnJoint(int which, QPointF by) {
        const std::optional<int> layer = layerAt(which % 2 ? kEye : kMouth);
        if (!layer || !cageOf(*layer)) return {};
        const auto& rigs = record<JointRigStore>();
        const auto found =
            std::ranges::find_if(rigs.rigs(), [&](const auto& rig) { return rig.second.layerId == layer; });
        if (found == rigs.rigs().end() || !found->second.joint(1)) return {};
        choose(AppTool::rotation, *layer);
        // The joints are asked for where the live rig has the cage points now, because the pointer
        // has to hit joint 1 where it is shown.
        const JointPlaces places(found->second, rigs.restPositions(),
                                 jointCagePoints(editor_.context().document, *layer, [this](const Cage& cage) {
                                     return cagePointPositions(editor_.context().liveRig, cage);
                                 }));
        const QPointF centre = places.of(0), from = places.of(1);
        // The way gives the angle in radians: 8 / 20 is 0.4, told as 23°. Joint 1 is then dragged
        // along to where that angle around joint 0 puts it, so its distance from the centre stays
        // the same.
        const double angle = by.x() / 20;
        if (angle == 0) return {};
        drag(from, {centre + rotateVector(from - centre, angle)});
        ++bends_;
        return QStringLiteral("turns the joint of the %1 by %2°").arg(nameOf(*layer)).arg(qRound(angle * 57.3));
    }

    QString fillCage(int which, QPointF) {
        const std::optional<int> layer = layerAt(which);
        if (!layer || !cageOf(*layer)) return {};
        choose(AppTool::ffd, *layer);
        // Selects the first two points of the cage as the pair to fill, with a fill count of one.
        editor_.context().document.selection.setPoints({{*layer, 0}, {*layer, 1}}, {});
        cages_->setFillCount(1);
        cages_->fillPoints();
        return QStringLiteral("fills the cage of the %1").arg(nameOf(*layer));
    }

    QString drawCage(int which, QPointF) {
        const std::optional<int> layer = layerAt(which);
        if (!layer) return {};
        // The margin is 2, 3 or 4 pixels: which = 1 gives 2, 7 gives 3 and 13 gives 4. So a cage
        // drawn anew for the same kind of layer can differ from the one before.
        const double room = 2 + which / kLayers % 3;
        drawCageAround(*layer, areaOfLayer(which).adjusted(-room, -room, room, room));
        return QStringLiteral("draws a cage around the %1").arg(nameOf(*layer));
    }

    QString deleteCage(int which, QPointF) {
        const std::optional<int> layer = layerAt(which);
        if (!layer || !cageOf(*layer)) return {};
        choose(AppTool::ffd, *layer);
        cages_->deleteCage();
        return QStringLiteral("deletes the cage of the %1").arg(nameOf(*layer));
    }

    QString bind(int which, QPointF) {
        const std::optional<int> layer = layerAt(which), head = headWorkedOn();
        // Asks first whether there is anything to bind, so that the sentence is told only when a
        // binding is started.
        if (!layer || !head || layersToBind(editor_.context().document, {*layer}, *head).empty()) return {};
        finish(bindChildLayers(editor_.context(), {*layer}, *head));
        return QStringLiteral("binds the %1 to the head").arg(nameOf(*layer));
    }
    QString unbind(int which, QPointF) {
        const std::optional<int> layer = layerAt(which), head = headWorkedOn();
        if (!layer || !head || !unbindChildLayer(editor_.context(), *layer, *head)) return {};
        return QStringLiteral("unbinds the %1 from the head").arg(nameOf(*layer));
    }

    QString deleteLayer(int which, QPointF) {
        const std::optional<int> layer = layerAt(which);
        if (!layer) return {};
        // The name is read before the layer goes, because nameOf() gives an empty string for a
        // layer that is no longer there. cut() does the same.
        const QString name = nameOf(*layer);
        editor_.context().document.selection.select(*layer);
        if (!editor_.layerEdits().deleteSelectedLayers()) return {};
        return QStringLiteral("deletes the layer \"%1\"").arg(name);
    }

    QString copy(int which, QPointF) {
        const std::optional<int> layer = layerAt(which);
        if (!layer) return {};
        editor_.context().document.selection.select(*layer);
        editor_.layerEdits().copyLayer();
        return QStringLiteral("copies the %1").arg(nameOf(*layer));
    }
    QString cut(int which, QPointF) {
        const std::optional<int> layer = layerAt(which);
        if (!layer) return {};
        const QString name = nameOf(*layer);
        editor_.context().document.selection.select(*layer);
        editor_.layerEdits().cutLayer();
        return QStringLiteral("cuts the %1").arg(name);
    }
    QString paste(int, QPointF) {
        if (!editor_.layerEdits().pasteLayers()) return {};
        // Counts on the pasted layer being selected after pasting; the name comes from there.
        return QStringLiteral("pastes the %1").arg(nameOf(*selected()));
    }

    // Needs an eye and a mouth and allows one united image at a time. Its area, x 60 to 130 and y
    // 70 to 160, spans both parts in the artwork; with 8 pixels around it the outline goes from
    // (52, 62) to (138, 168), closed by the edge from point 3 to 0.
    QString unite(int, QPointF) {
        const std::optional<int> eye = layerAt(kEye), mouth = layerAt(kMouth);
        if (!eye || !mouth || layerAt(kUnited)) return {};
        const QRectF area = areaOfLayer(kUnited).adjusted(-8, -8, 8, 8);
        if (!valueOf(editor_.meshLayers().createUnifiedImage(
                {*eye, *mouth}, {.points = {area.topLeft(), area.topRight(), area.bottomRight(), area.bottomLeft()},
                                 .edges = {{0, 1}, {1, 2}, {2, 3}, {3, 0}}})))
            return {};
        return QStringLiteral("unites the eye and the mouth to one image");
    }

    QString fade(int which, QPointF by) {
        const std::optional<int> layer = layerAt(which);
        if (!layer || which % kLayers == kHead) return {};
        auto& looks = part<LayerLooksEditor>();
        const double opacity = by.x() > 0 ? 0.5 : 1;
        // Begin, set and commit belong together as one change of opacity. A way to the right gives
        // 0.5, any other 1; the head is left out.
        looks.beginOpacity({*layer});
        looks.setOpacity(opacity);
        looks.commitOpacity();
        return QStringLiteral("gives the %1 an opacity of %2").arg(nameOf(*layer)).arg(opacity);
    }

    // ---- Head and eyes ----

    QString turnHead(int, QPointF to) {
        // Read before turnTo(), which changes what head() returns.
        const bool isThere = head() == to;  // then it may end nothing; performers leave it looking ahead
        if (!turnTo(to, std::nullopt)) return {};
        return (isThere ? QStringLiteral("leaves the head at %1") : QStringLiteral("turns the head to %1")).arg(text(to));
    }
    QString tiltHead(int, QPointF to) {
        // Asked here although turnTo() asks again, because the tilt is set before turnTo() could
        // refuse. The tilt is to.x() / 4 in radians, so 1 gives 0.25, told as 14°.
        if (part<LiveDriveTakers>().isHeadTracked()) return {};
        part<ManualHeadPose>().setHeadPose({}, {.roll = to.x() / 4});
        if (!turnTo(head(), std::nullopt)) return {};
        return QStringLiteral("tilts the head by %1°").arg(qRound(roll()));
    }
    QString look(int, QPointF to) {
        if (!turnTo(std::nullopt, to)) return {};
        return QStringLiteral("has the eyes look to %1").arg(text(to));
    }

    // "Base" stays: without it a head that looks ahead isn't told from one that was never turned.

    /// The face rides on both then.
    QString buildBody(int, QPointF) {
        const std::optional<int> face = layerAt(kFace), mouth = layerAt(kMouth);
        // layerNamed() counts round, so numbers 0 and 1 give the same layer while there is one
        // head and two different ones as soon as there are more. A second body is therefore not
        // built.
        if (!face || !mouth || layerNamed("head", 1) != layerNamed("head", 0)) return {};
        finish(editor_.meshLayers().buildPoseLayer({*face, *mouth}, {.padding = 6, .minSpacing = 12, .maxSpacing = 24}));
        drawCageAround(*selected(), areaOfLayer(kHead));
        return QStringLiteral("builds a body that carries the face and the mouth, too");
    }
    QString chooseHead(int which, QPointF) {
        // The choice is kept even if nothing is told. With one head both numbers lead to it;
        // should another be pasted later, the number tells them apart.
        head_ = which % 2;
        const std::optional<int> layer = headWorkedOn();
        if (!layer || selected() == layer) return {};
        editor_.context().document.selection.select(*layer);
        return QStringLiteral("selects head %1").arg(head_ + 1);
    }
    QString switchDrive(int, QPointF) {
        drivesHead_ = !drivesHead_;
        return QStringLiteral("switches \"Drive\" %1 in the head section").arg(drivesHead_ ? "on" : "off");
    }

    QString addPose(int, QPointF) {
        const std::optional<int> layer = headWorkedOn();
        if (!layer) return {};
        // Noted before the keyframe is taken, while the state still tells who turned the head. The
        // other methods that call this do so first as well.
        noteKeyframe();
        if (!poses().addPoseKeyframe(*layer, head(), std::nullopt, roll())) return {};
        return QStringLiteral("adds a head pose at %1, tilted by %2°").arg(text(head())).arg(qRound(roll()));
    }
    QString updatePose(int, QPointF) {
        const std::optional<int> layer = headWorkedOn();
        if (!layer) return {};
        noteKeyframe();
        if (poses().selectedPoseKeyframe() == 0 && !head().isNull()) return {};  // "Base", as above
        if (!poses().updatePoseKeyframe(*layer, head(), roll())) return {};
        return QStringLiteral("updates the head pose to what is shown at %1, tilted by %2°")
            .arg(text(head()))
            .arg(qRound(roll()));
    }
    // Shows one of the poses, counted round, and tells whether the head already stood in it.
    QString showPose(int which, QPointF) {
        const std::optional<int> layer = headWorkedOn();
        const int count = layer ? int(record<PoseKeyframeStore>().keyframesOf(*layer).size()) : 0;
        if (count == 0) return {};
        noteKeyframe();
        const int index = which % count;
        const auto& keyframes = record<PoseKeyframeStore>();
        const PoseDirection* const direction = record<PoseDirectionState>().find(*layer);
        const PoseKeyframe* const shown = keyframes.findAt(*layer, direction ? direction->direction : QPointF());
        // Compares addresses, so both sides have to point into the store's own list; `keyframes`
        // has to stay a reference. It is worked out before the pose is applied, which may turn the
        // head.
        const bool isThere = shown == &keyframes.keyframesOf(*layer)[std::size_t(index)];
        poses().applyPoseKeyframe(*layer, index);
        return (isThere ? QStringLiteral("selects head pose %1, in which it stands") : QStringLiteral("shows head pose %1"))
            .arg(index + 1);
    }
    QString deletePose(int which, QPointF) {
        const std::optional<int> layer = headWorkedOn();
        // Counts the poses without "Base", which is number 0 and isn't deleted. With three poses
        // and which = 5 there are two others: 1 + 5 % 2 is index 2, told as head pose 3.
        const int others = layer ? int(record<PoseKeyframeStore>().keyframesOf(*layer).size()) - 1 : 0;
        if (others < 1) return {};
        poses().deletePoseKeyframe(*layer, 1 + which % others);
        return QStringLiteral("deletes head pose %1").arg(which % others + 2);
    }

    QString mirrorPose(int, QPointF) {
        const std::optional<int> layer = headWorkedOn();
        if (!layer || !poses().mirrorPoseKeyframe(*layer)) return {};
        return QStringLiteral("mirrors the selected head pose");
    }

    QString addEyes(int, QPointF) {
        const std::optional<int> eye = selectedEye();
        // Takes the direction of the head that carries this eye, which may be another one than the
        // pads show when there are several heads.
        const QPointF head = eye ? headOf(*eye) : QPointF();
        if (!eye || !poses().addEyeKeyframe(*eye, gaze(), head, std::nullopt, 0)) return {};
        return QStringLiteral("adds an eye keyframe for the gaze %1, head %2").arg(text(gaze()), text(head));
    }
    QString updateEyes(int, QPointF) {
        const std::optional<int> eye = selectedEye();
        const QPointF head = eye ? headOf(*eye) : QPointF();
        if (!eye || !poses().updateEyeKeyframe(*eye, gaze(), head, 0)) return {};
        return QStringLiteral("updates the eye keyframe for the gaze %1, head %2").arg(text(gaze()), text(head));
    }
    QString showEyes(int which, QPointF) {
        const std::optional<int> eye = selectedEye();
        const auto& keyframes = record<EyeKeyframeStore>();
        if (!eye || keyframes.keyframesOf(*eye).empty()) return {};
        const int index = which % int(keyframes.keyframesOf(*eye).size());
        noteKeyframe();
        poses().applyEyeKeyframe(*eye, QString(keyframes.keyframesOf(*eye)[std::size_t(index)].id));
        return QStringLiteral("shows eye keyframe %1").arg(index + 1);
    }
    QString deleteEyes(int which, QPointF) {
        const std::optional<int> eye = selectedEye();
        const auto& keyframes = record<EyeKeyframeStore>();
        if (!eye || keyframes.keyframesOf(*eye).empty()) return {};
        const int index = which % int(keyframes.keyframesOf(*eye).size());
        // Passes a copy of the id, because the string in the list goes with the keyframe while the
        // call may still need it. Ids of expressions and clips are copied below for the same
        // reason.
        poses().deleteEyeKeyframe(*eye, QString(keyframes.keyframesOf(*eye)[std::size_t(index)].id));
        return QStringLiteral("deletes eye keyframe %1").arg(index + 1);
    }

    QString mirrorEyes(int, QPointF) {
        const std::optional<int> eye = selectedEye();
        if (!eye || !poses().mirrorEyeKeyframe(*eye)) return {};
        return QStringLiteral("mirrors the selected eye keyframe");
    }

    // ---- Expressions ----

    QString addExpression(int, QPointF) {
        part<ExpressionController>().createNamed();
        return QStringLiteral("adds an expression");
    }
    QString wearExpression(int which, QPointF) {
        const auto& expressions = record<ExpressionList>().expressions();
        if (expressions.empty()) return {};
        const std::size_t index = std::size_t(which) % expressions.size();
        const QString name = expressions[index].name;
        // Runs later and looks up cages and eye keyframes then, so it has to be used before the
        // next edit and while the artist lives. The deltas are copied now. Layers called head are
        // skipped, as the expression isn't expected to change them.
        expected_ = [this, deltas = expressions[index].deltas](Json& shapes) {
            for (const Cage* cage : record<MeshStore>().cagesByLayer()) {
                const int layer = cage->layerId();
                if (nameOf(layer) == QStringLiteral("head")) continue;
                // One zero offset for each cage point, which is the undeformed shape. It is what a
                // layer without deltas in the expression falls back to.
                const std::vector<QPointF> drawn(std::size_t(cage->pointCount()));
                std::vector<QPointF> shape = deltas.valueOr(layer, drawn);
                if (shape == drawn)  // eyes are as their keyframes have them then
                    shape = eyeShape(editor_.context().engine.bindings(),
                                     record<EyeKeyframeStore>().keyframesOf(layer), cage->pointCount(), {});
                // A cage may have gained or lost points since the expression was made. Four
                // offsets on a cage of five points get (0, 0) for the fifth; surplus ones are cut
                // off.
                shape.resize(drawn.size());
                shapes[keyOf(layer)] = pointsToJson(shape);
            }
        };
        part<ExpressionController>().select(QString(expressions[index].id));
        return QStringLiteral("chooses the expression \"%1\"").arg(name);
    }
    QString deleteExpression(int which, QPointF) {
        const auto& expressions = record<ExpressionList>().expressions();
        if (expressions.empty()) return {};
        const std::size_t index = std::size_t(which) % expressions.size();
        const QString name = expressions[index].name;
        part<ExpressionController>().remove(QString(expressions[index].id));
        return QStringLiteral("deletes the expression \"%1\"").arg(name);
    }
    QString captureSlot(int, QPointF) {
        auto& input = part<RigInputState>();
        // A package has to be selected for the capture, so one is added when none is; the next
        // line relies on it being selected then.
        if (!input.selectedPackage()) input.addPackage();
        if (!input.captureSlot(QString(input.selectedPackage()->id), DirectionSlot::centre)) return {};
        return QStringLiteral("captures the face for a key");
    }
    QString captureFace(int, QPointF) {
        captureMocapKeyframe(editor_.context(), *part<MocapController>().currentFrame(), QStringLiteral("Face"));
        return QStringLiteral("captures the performer's face");
    }

    // ---- Clips ----

    QString addClipKey(int, QPointF) {
        const AnimationClip* const clip = theClip();
        if (!clip || !selectClipLayer(*clip)) return {};
        // Called after the checks and before the key is taken: it notes whether the clip was
        // looked at until now, and then marks it as looked at.
        noteShownMoment();
        part<ClipEditor>().addKey(QString(clip->id));
        return QStringLiteral("adds a key to the clip");
    }
    QString updateClipKey(int which, QPointF) {
        const AnimationClip* const clip = theClip();
        if (!clip || clip->keys.empty() || !selectClipLayer(*clip)) return {};
        noteShownMoment();
        const std::size_t key = std::size_t(which) % clip->keys.size();
        part<ClipEditor>().recaptureKey(QString(clip->id), QString(clip->keys[key].id));
        return QStringLiteral("has key %1 of the clip take what is shown").arg(key + 1);
    }
    QString deleteClipKey(int which, QPointF) {
        const AnimationClip* const clip = theClip();
        if (!clip || clip->keys.empty()) return {};
        const std::size_t key = std::size_t(which) % clip->keys.size();
        part<ClipEditor>().removeKey(QString(clip->id), QString(clip->keys[key].id));
        return QStringLiteral("deletes key %1 of the clip").arg(key + 1);
    }

    // ---- Looks: nothing of them is kept ----

    QString lookAtClipKey(int which, QPointF) {
        const AnimationClip* const clip = theClip();
        if (!clip || clip->keys.empty()) return {};
        const std::size_t key = std::size_t(which) % clip->keys.size();
        part<ClipTriggerEngine>().selectClip(clip->id);
        part<ClipTriggerEngine>().seekTo(QString(clip->id), clip->keys[key].t);
        looksAtClip_ = true;
        return QStringLiteral("looks at key %1 of the clip").arg(key + 1);
    }
    // Works without a clip, too, because rest() calls it in any state.
    QString endLookingAtClip(int, QPointF) {
        const AnimationClip* const clip = theClip();
        auto& player = part<ClipTriggerEngine>();
        if (clip) player.stopClip(QString(clip->id));
        player.endSeeking();
        looksAtClip_ = false;
        return QStringLiteral("presses \"Done\" in the clip");
    }
    QString playClip(int, QPointF) {
        const AnimationClip* const clip = theClip();
        if (!clip || clip->keys.empty()) return {};
        part<ClipTriggerEngine>().playClip(QString(clip->id));
        show();
        return QStringLiteral("plays the clip");
    }
    QString previewTransition(int, QPointF) {
        auto& transitions = part<TransitionEditor>();
        if (!transitions.hasPair()) return {};
        transitions.previewAt(0.5);
        show();
        return QStringLiteral("looks at a transition half way");
    }
    QString endTransition(int, QPointF) {
        if (!part<TransitionEditor>().isPreviewing()) return {};
        part<TransitionEditor>().endPreview();
        return QStringLiteral("leaves the transition");
    }
    QString holdKeys(int, QPointF) {
        auto& input = part<RigInputState>();
        if (!input.selectedPackage()) return {};
        input.steer({{input.selectedPackage()->id, 0.5}}, {});
        // Keys take effect over time, so 30 frames, 1.5 of rig time, go by before the next step.
        // releaseKeys() waits as long for the way back.
        show(30);
        return QStringLiteral("has a key package half on");
    }
    QString releaseKeys(int, QPointF) {
        part<RigInputState>().clear();
        show(30);
        return QStringLiteral("lets go of the keys");
    }
    QString perform(int which, QPointF to) {
        // Set before the frame is sent, because the session asks isPhoneSending() through a
        // callback and may do so while it takes the frame.
        isPhoneSending_ = true;
        noteOtherHead();
        phone_.notify(std::make_shared<const TrackerFrame>(faceTurnedTo(to, which)));
        show();
        return QStringLiteral("has a phone turn the head to %1").arg(text(to));
    }
    // Only the flag changes and no frame is sent, so the session has to find out through its
    // callback that the phone is no longer there.
    QString silencePhone(int, QPointF) {
        if (!isPhoneSending()) return {};
        isPhoneSending_ = false;
        return QStringLiteral("sees the phone fall silent");
    }
    QString playTake(int which, QPointF to) {
        noteOtherHead();
        // The first frame looks ahead and the second is turned; seeking to frame 1 shows the
        // turned one. The library's recordings are replaced as a whole, so it holds the latest
        // take alone.
        const TrackerFrame frames[] = {faceTurnedTo({}, which), faceTurnedTo(to, which)};
        const Recording take(QStringLiteral("take"), QStringLiteral("Take"), {}, frames);
        record<MocapLibrary>().update([&](TrackerDataSet& data) { data.recordings = {take}; });
        auto& player = part<MocapController>();
        player.playRecording(take);
        player.seekToFrame(1);
        show();
        return QStringLiteral("has a take turn the head to %1").arg(text(to));
    }
    /// As somebody on the stage or a trained face does it.
    QString driveExpression(int which, QPointF) {
        const auto& expressions = record<ExpressionList>().expressions();
        if (expressions.empty()) return {};
        const ExpressionKeyframe& driven = expressions[std::size_t(which) % expressions.size()];
        applyLiveDrive(editor_.context(), {.expressions = {{driven.id, 0.5}}});
        show(30);
        return QStringLiteral("has a performer drive the expression \"%1\" half way").arg(driven.name);
    }
    QString endPerformance(int, QPointF) {
        part<MocapController>().letGoOfFace();
        endLiveDrive(editor_.context());
        show(30);
        return QStringLiteral("ends the performance");
    }
    // Odd numbers move the slider for poses, even ones that for expressions. It goes to 0.6 and
    // back to 0 before it ends, so it ends where it began.
    QString relaxAndBack(int which, QPointF) {
        RelaxSlider& slider = which % 2 ? poses().relax : part<ExpressionController>().relax;
        // Asked before the slider begins, which may end an open lattice; afterwards that could no
        // longer be told. visitMocap() asks before it changes the tool for the same reason.
        tookWhatWasShown_ |= hasOpenEdit();
        slider.begin();
        slider.set(0.6);
        show();
        slider.set(0);
        slider.end();
        return QStringLiteral("moves %1 toward base and back").arg(which % 2 ? "the pose" : "the expression");
    }
    /// As the studio's services do it.
    QString visitMocap(int, QPointF) {
        tookWhatWasShown_ |= hasOpenEdit();
        tool_.set(AppTool::select);
        auto& player = part<MocapController>();
        // Enters one mode and then the other, so the session goes through both changes without a
        // frame in between.
        for (const AppMode entered : {AppMode::physical, AppMode::image}) studio_.workspace.enterWorkspace(entered);
        // A face from a take is let go of, but a live one is kept: the phone is still there, and
        // its latest frame is sent once more after the drive has ended.
        if (player.mode() != MocapSourceMode::live) player.letGoOfFace();
        endLiveDrive(editor_.context());
        if (isPhoneSending()) phone_.notify(std::make_shared<const TrackerFrame>(*player.currentFrame()));  // it goes on
        show();
        looksAtClip_ = false;
        return QStringLiteral("goes to Mocap and back");
    }
    QString wait(int, QPointF) {
        settle();
        return QStringLiteral("waits");
    }

    // ---- The history ----

    QString undo(int which, QPointF) {
        // Multiples of five undo everything, other numbers one to four steps: which = 7 gives two.
        // The sentence tells the steps that were really taken, so four wanted with two in the
        // history are told as 2.
        const int most = which % 5 == 0 ? 1000 : which % 5;
        int steps = 0;
        // An open lattice counts although its step isn't in the list yet. Hence the active tool is
        // asked first, and the command stack has its turn only if the tool had nothing to undo.
        while (steps < most && (!commands().undoList().empty() || hasOpenEdit())) {
            CanvasTool* const tool = editor_.tools().active();
            if (!tool || !tool->undo()) commands().undo();
            ++steps;
        }
        return steps ? QStringLiteral("undoes %1").arg(most == 1000 ? QStringLiteral("all") : QString::number(steps))
                     : QString();
    }
    QString redo(int which, QPointF) {
        const int most = which % 3 == 0 ? 1000 : which % 3;
        int steps = 0;
        for (; steps < most && !commands().redoList().empty(); ++steps) commands().redo();
        return steps ? QStringLiteral("redoes %1").arg(most == 1000 ? QStringLiteral("all") : QString::number(steps))
                     : QString();
    }

    // The order is that of the tables in layerAt() and areaOfLayer(), and drawRig() draws cages
    // for all values before kUnited. kLayers is their number and has to stay last.
    enum Layer { kFace, kEye, kMouth, kHead, kHair, kUnited, kLayers };

private:
    EditorServices services() {
        EditorServices services = studio_.services(&tool_);
        // These functions hold `this`, and the services a pointer to tool_, so an artist must stay
        // at one place in memory while the editor lives. The mocap controller listens to the
        // artist's own signal in place of a phone.
        services.addParts = [this](SessionParts& parts) {
            parts.lend(studio_.workers);
            parts.provide<MocapController>([this](EditorContext&) {
                return std::make_unique<MocapController>(
                    MocapController::Inputs{.phone = &phone_, .mayFollowPhone = [] { return true; }});
            });
        };
        services.begin = [this](EditorContext& session) { beginSession(session); };
        return services;
    }

    /// As the studio's domains do it.
    void beginSession(EditorContext& session) {
        const auto addTool = [&]<class Tool>(AppTool name, Tool*& place) {
            auto tool = std::make_unique<Tool>(session);
            // The plain pointer is taken before the tool is moved into the manager, which owns it
            // from then on. So cages_ and lattice_ are valid only as long as the session's tools
            // are.
            place = tool.get();
            session.part<ToolManager>().add(name, std::move(tool));
        };
        JointChainTool* joints = nullptr;
        addTool(AppTool::ffd, cages_);
        addTool(AppTool::lattice, lattice_);
        addTool(AppTool::rotation, joints);
        // The results are dropped here and below: asking is enough to have these parts in the
        // session from its beginning.
        session.part<RigInputState>();
        session.part<ClipTriggerEngine>();
        session.part<TransitionEditor>();
        session.part<TrackerDriveSettings>().setDrivesHead(true);
        session.part<TrackerDriveSettings>().setDrivesExpressions(true);
        session.part<MocapBridge>();
        auto& takers = session.part<LiveDriveTakers>();
        takers.isPhoneSending = [this] { return isPhoneSending(); };
        // Ties those who drive the face to the poses: a driven head, its tilt and its gaze are
        // followed, and when the drive lets go, the head is set to look ahead before the shapes
        // follow.
        takers.headTurned = [&session](const LiveDriveRequest& drive) {
            session.part<PoseEyeController>().followHead(drive.headDirection, drive.headRoll, drive.gaze);
        };
        takers.headLooksAhead = [&session] {
            session.part<ManualHeadPose>().lookAhead();
            session.part<PoseEyeController>().shapeAhead();
        };
    }

    template <class Part>
    Part& part() {
        return editor_.context().part<Part>();
    }
    template <class Record>
    Record& record() {
        return editor_.context().document.part<Record>();
    }
    PoseEyeController& poses() { return part<PoseEyeController>(); }

    // ---- Layers ----

    /// Copies have the name, too, with something after it.
    std::optional<int> layerNamed(const char* name, int which = 0) {
        // Gathers the layers in the order of the tree and counts round among them. With two eyes,
        // numbers 0 and 2 give the first and 1 the second; with none the result is empty.
        std::vector<int> found;
        if (const LayerDocument* tree = std::as_const(editor_.context().document.layers).document())
            forEachLayer(tree->rootLayers, [&](const LayerNode& layer) {
                if (nameOf(layer).startsWith(QLatin1StringView(name))) found.push_back(layer.id);
            });
        return found.empty() ? std::nullopt : std::optional(found[std::size_t(which) % found.size()]);
    }
    std::optional<int> headWorkedOn() { return layerNamed("head", head_); }
    std::optional<int> layerAt(int which) {
        constexpr const char* kNames[kLayers] = {"face", "eye", "mouth", "head", "hair", "united image"};
        // The remainder chooses the kind and the quotient the copy: 7 is 7 % 6 = 1, an eye, and 7
        // / 6 = 1, the second one. If there is a single eye, it is that one.
        return layerNamed(kNames[which % kLayers], which / kLayers);
    }
    QRectF areaOfLayer(int which) {
        const QRectF areas[kLayers] = {{20, 30, 160, 160}, {60, 70, 50, 40}, {70, 130, 60, 30},
                                       {0, -10, 200, 210}, {10, 0, 180, 60}, {60, 70, 70, 90}};
        return areas[which % kLayers];
    }
    // A pose layer is "head" and a unified image "united image", whatever they are called in the
    // document, so layerAt() finds them by a fixed name.
    static QString nameOf(const LayerNode& layer) {
        if (layer.kind() == LayerKind::pose) return QStringLiteral("head");
        return layer.kind() == LayerKind::unifiedImage ? QStringLiteral("united image") : layer.name;
    }
    QString nameOf(int layer) {
        const LayerNode* const node = editor_.context().document.layers.layerNodeById(layer);
        return node ? nameOf(*node) : QString();
    }
    /// What is told of it in saved() and seen().
    std::string keyOf(int layer) { return nameOf(layer).toStdString() + " " + std::to_string(layer); }
    /// Beside keys that are half on, a shape looks otherwise once it is in a keyframe.
    bool isMovedByKeys() {
        const KeyPackage* const package = part<RigInputState>().selectedPackage();
        return package && record<KeyValues>().valueOf(package->id) > 0;
    }
    const Cage* cageOf(int layer) { return record<MeshStore>().firstCageOfLayer(layer); }
    std::optional<int> selected() { return editor_.context().document.selection.firstId(); }
    // Also selects the eye, so the callers work on it afterwards. An eye without a cage counts as
    // none.
    std::optional<int> selectedEye() {
        const std::optional<int> eye = layerAt(kEye);
        if (!eye || !cageOf(*eye)) return std::nullopt;
        if (selected() != eye) editor_.context().document.selection.select(*eye);
        return eye;
    }
    std::vector<QPointF> placesOf(const Cage& cage) {
        std::vector<QPointF> places = cagePointPositions(editor_.context().liveRig, cage);
        const LayerPlacement placement = LayerGeometry(editor_.context().document.layers).placementOf(cage.layerId());
        // The rig gives places within the layer, while pointer and tools work in the document's,
        // so the layer's placement has to be added.
        for (QPointF& place : places) place = placement.toDocument(place);
        return places;
    }
    QRectF areaOf(const Cage& cage) {
        const std::vector<QPointF> places = placesOf(cage);
        return QPolygonF(QList<QPointF>(places.begin(), places.end())).boundingRect();
    }

    // ---- The pointer ----

    CanvasPointer at(QPointF place) { return {.position = editor_.context().viewport.transform().map(place)}; }
    void choose(AppTool tool, int layer) {
        // Sets only what differs, so a second edit with the same tool on the same layer doesn't
        // set off another change of selection or tool.
        if (selected() != layer) editor_.context().document.selection.select(layer);
        if (tool_.value() != tool) tool_.set(tool);
    }
    void drag(QPointF from, std::initializer_list<QPointF> to) {
        // Remembers for good that something was shaped while others drove the head. Keyframes and
        // changes of gaze that come later then count as having taken what was shown.
        shapedForOthers_ |= part<LiveDriveTakers>().isHeadDriven;
        const QPointF start(PointerPress::kClickDistance, 0);  // a drag begins there, without a jump
        CanvasPointer pointer = at(from);
        editor_.pointer().press(pointer);
        // Goes just beyond the click distance d, so that the press becomes a drag. The targets are
        // shifted by d as well: from 60 to 68 the pointer ends at 68 + d, and counted from 60 + d
        // that is 8.
        pointer.position += 1.01 * start;  // rounding would make it a click
        editor_.pointer().move(pointer);
        for (const QPointF place : to) {
            pointer = at(place);
            pointer.position += start;
            editor_.pointer().move(pointer);
            show(1);
        }
        editor_.pointer().release(pointer);
    }
    void drawCageAround(int layer, QRectF area) {
        choose(AppTool::ffd, layer);
        cages_->startNew();
        const QPointF corners[] = {area.topLeft(), area.topRight(), area.bottomRight(), area.bottomLeft(),
                                   area.topLeft()};
        // The fifth click is on the first corner again and closes the outline. Only then is the
        // draft committed and waited for.
        for (const QPointF corner : corners) cages_->takesClick(at(corner));
        finish(cages_->commitDraft());
    }
    void layJoints(int layer) {
        choose(AppTool::rotation, layer);
        auto& rigs = record<JointRigStore>();
        const QRectF area = areaOf(*cageOf(layer));
        const auto click = [this](QPointF place) {
            editor_.pointer().press(at(place));
            editor_.pointer().release(at(place));
        };
        // The phase decides what the pointer does. Two clicks place joint 0 in the middle and
        // joint 1 at the right edge, for an eye cage from (58, 68) to (112, 112) at (85, 90) and
        // (112, 90). Then a drag around the cage, 15 pixels outside, binds its points, which the
        // last line checks.
        rigs.setPhase(RotationToolPhase::placeAnchor);
        click(area.center());
        click(area.center() + QPointF(area.width() / 2, 0));
        rigs.setPhase(RotationToolPhase::binding);
        const QRectF around = area.adjusted(-15, -15, 15, 15);
        drag(around.topLeft(), {around.topRight(), around.bottomRight(), around.bottomLeft()});
        rigs.setPhase(RotationToolPhase::idle);
        EXPECT_FALSE(rigs.rig(*rigs.activeRigId())->bindings.empty());
    }
    void show(int frames = 3) {
        for (int i = 0; i < frames; ++i) editor_.rig().frame(0.05);
    }

    // ---- Head and eyes ----

    /// As the pads show them.
    QPointF head() {
        // Angles are in radians and directions in units of kDirectionRadians; turnTo() multiplies
        // by the same number, so a direction that was set is read back as it was.
        return QPointF(part<ManualHeadPose>().angles().yaw, part<ManualHeadPose>().angles().pitch) / kDirectionRadians;
    }
    QPointF headOf(int eye) {
        const PoseDirection* const carrying = headCarrying(editor_.context().document, eye);
        return carrying ? carrying->direction : head();
    }
    double roll() {
        // While the head is tracked, the shown tilt is the performer's, so the artist's own one is
        // taken instead. The result is in degrees, unlike the angles themselves.
        const double radians = part<LiveDriveTakers>().isHeadTracked() ? part<ManualHeadPose>().ownRoll()
                                                                       : part<ManualHeadPose>().angles().roll;
        return radians * 180 / std::numbers::pi;
    }
    QPointF gaze() {
        return part<ManualHeadPose>().gaze();
    }
    // A phone that still sends doesn't count while a take plays, because the controller isn't live
    // then.
    bool isPhoneSending() { return isPhoneSending_ && part<MocapController>().mode() == MocapSourceMode::live; }
    /// As the pads do it, which follow a phone.
    bool turnTo(std::optional<QPointF> head, std::optional<QPointF> gaze) {
        auto& mocap = part<MocapController>();
        const auto& takers = part<LiveDriveTakers>();
        // Nothing is changed or noted when the performer has the part that is to be turned.
        if (head ? takers.isHeadTracked() : takers.isGazeTracked()) return false;
        auto& manual = part<ManualHeadPose>();
        // Turning the head takes over what others showed. A gaze alone does so only if it asks for
        // what is already shown or for the artist's own latest gaze.
        if (head || gaze == this->gaze() || gaze == ownGaze_) noteHeadOfOthers();
        if (gaze) {
            tookWhatWasShown_ |= shapedForOthers_;  // another gaze takes back what was shaped, but not on a turned head
            ownGaze_ = *gaze;
        }
        // Head and gaze change within one turn. The pads are set first, because the calls after it
        // read this->head() and this->gaze(); the arguments of the same name hide these methods.
        poses().turn([&] {
            if (head)
                manual.setHeadPose(mocap.currentFrame()->headTransform,
                                   {.yaw = head->x() * kDirectionRadians, .pitch = head->y() * kDirectionRadians});
            if (gaze) manual.setGaze(gaze->x(), gaze->y());
            const std::optional<int> layer = poses().currentPoseLayer();
            if (head && layer && drivesHead_) poses().driveHeadDirection(*layer, this->head(), roll());
            poses().setHeadAndGaze(this->head(), this->gaze());
        });
        show();
        return true;
    }
    static TrackerFrame faceTurnedTo(QPointF to, int which) {
        const double yaw = to.x() * kDirectionRadians;
        TrackerFrame frame{.time = to.isNull() ? 0 : 100};
        // A turn about the vertical axis by to.x() alone; to.y() has no part in it, and zero gives
        // the identity. The two blend shapes have both eyes look to the same side by 0.5, unless
        // `which` is a multiple of three.
        frame.headTransform = {std::cos(yaw), 0, -std::sin(yaw), 0, 0, 1, 0, 0,
                               std::sin(yaw), 0, std::cos(yaw),  0, 0, 0, 0, 1};
        const double gaze = which % 3 ? 0.5 : 0;
        frame.blendShapes = {{QStringLiteral("eyeLookOutRight"), gaze}, {QStringLiteral("eyeLookInLeft"), gaze}};
        return frame;
    }
    /// Poses take the head as whoever turns it has it, and a hand turns it on from there.
    void noteHeadOfOthers() { tookWhatWasShown_ |= part<LiveDriveTakers>().isHeadDriven; }
    /// Performers leave all heads looking ahead, and the pads turn one alone.
    void noteOtherHead() { tookWhatWasShown_ |= layerNamed("head", 1) != layerNamed("head", 0); }
    /// Keyframes take, or take back, what was sculpted on a turned head, whoever had turned it.
    void noteKeyframe() {
        noteHeadOfOthers();
        tookWhatWasShown_ |= shapedForOthers_;
    }

    // ---- Clips ----

    const AnimationClip* theClip() {
        const auto clips = record<ClipStore>().allClips();
        // The list is local, but it holds pointers to clips in the store, so the result stays
        // valid until the store changes.
        return clips.empty() ? nullptr : clips.front();
    }
    bool selectClipLayer(const AnimationClip& clip) {
        // A clip can outlast the cage of its layer; its keys then can't be taken.
        if (!cageOf(clip.layerId)) return false;
        if (selected() != clip.layerId) editor_.context().document.selection.select(clip.layerId);
        return true;
    }
    /// After a key was taken, its moment is looked at.
    void noteShownMoment() { tookWhatWasShown_ |= std::exchange(looksAtClip_, true); }

    static QString text(QPointF point) { return QStringLiteral("(%1, %2)").arg(point.x()).arg(point.y()); }

    StoryStudio& studio_;
    Signal<TrackerFramePtr> phone_;
    ActiveTool tool_;
    CageBuilderTool* cages_ = nullptr;
    LatticeWarpTool* lattice_ = nullptr;
    // Stands after the signal, the tool and the two tool pointers, which its services use or fill.
    // Were cages_ and lattice_ declared later, their initial null could overwrite what
    // beginSession() had put there.
    EditorController editor_;
    QPointF latticeCorner_;
    bool isBent_ = false;
    int bends_ = 0;
    bool isPhoneSending_ = false;
    int head_ = 0;  // on whose poses she works
    bool drivesHead_ = true;
    bool looksAtClip_ = false;
    // This and the next flag are only ever raised, so they tell of the artist's whole life and not
    // of the latest edit.
    bool tookWhatWasShown_ = false;
    bool shapedForOthers_ = false;
    QPointF ownGaze_;  // where the eyes would look without others
    std::function<void(Json&)> expected_;
};

}  // namespace quillo
