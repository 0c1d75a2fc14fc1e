/*
 * Tests the stage against two real editor documents, from placing and resizing items to tracked
 * faces, undo, the stage's panels and what is sent to a partner. A Troupe fixture holds the
 * documents, and its scene asks the fixture through callbacks which documents are open, which is
 * in front, whether the stage is seen and whether the phone is linked. A test therefore changes a
 * field of the fixture and then, where the scene has to hear of it, calls notifyListeners() or
 * onShownOrHidden(). Faces go in through a document's MocapController or the phone signal, and the
 * tests look for them at the far end, in the parts of each document's session or in a model's
 * vertices. Index 0 of the open documents is the one in front, so swapping the two stands for
 * changing tabs.
 */
#include <QTemporaryDir>
#include <gmock/gmock.h>

#include "app/collab/stage/live_state.h"
#include "app/document/commands/closure_command.h"
#include "app/document/commands/command_stack.h"
#include "app/document/project/document_file_state.h"
#include "app/engine/context/cover_renderer.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/looked_at.h"
#include "app/engine/live/live_drivers.h"
#include "app/engine/session/live_model_session.h"
#include "app/engine/session/sample_model_testing.h"
#include "app/files/tracker/frame_file.h"
#include "app/rig/model/live/key_values.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/migrations.h"
#include "app/settings/database/preferences_store.h"
#include "app/settings/keys/input_mapping_service.h"
#include "app/shell/editor/editor_testing.h"
#include "app/shell/stage_services.h"
#include "app/stage/depth/png_writer.h"
#include "app/stage/history/stage_history.h"
#include "app/stage/model/depth/depth_store.h"
#include "app/stage/panels/items/documents_menu.h"
#include "app/stage/panels/items/stage_items_panel.h"
#include "app/stage/panels/light/preparation_panel.h"
#include "app/stage/scene/scene_file.h"
#include "app/stage/service/stage_service.h"
#include "app/stage/view/backdrop_video.h"
#include "app/stage/view/stage_view.h"
#include "app/tracker/drive/live_drive.h"
#include "app/tracker/drive/tracker_drive_settings.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/panel_testing.h"

namespace quillo {
namespace {

using testing::ElementsAre;

/// Two open documents and a stage.
struct Troupe : ServicesForTests {
    // The body runs when all members exist, so the scene is built over an empty list of documents
    // and hears of both by the notification at the end.
    Troupe() {
        EditorServices all = services();
        all.addParts = [this](SessionParts& parts) {
            parts.provide<MocapController>([this](EditorContext& session) {
                // The condition is evaluated when the controller asks, not when it is built.
                // Swapping `open` therefore hands the phone to the other document, unless the
                // scene is still showing a take of another session. It reads open[0], so at least
                // one document has to be open by then.
                return std::make_unique<MocapController>(MocapController::Inputs{
                    .phone = &phone, .mayFollowPhone = [this, &session] {
                        return &open[0]->context() == &session && !scene.showsTakeOfOther(session);
                    }});
            });
        };
        for (const QString& name : {QStringLiteral("Ada"), QStringLiteral("Bo")}) {
            auto& editor = open.emplace_back(std::make_unique<EditorController>(all));
            // The size gives the numbers that later tests expect: on a stage of 1920 by 1080, a
            // document of 4000 by 2000 fits at 1920 / 4000 = 0.48, is 960 high, and so starts
            // (1080 - 960) / 2 = 60 from the top.
            editor->context().document.layers.setDocument(LayerDocument{.width = 4000, .height = 2000});
            editor->context().document.part<DocumentFileState>().setPath(u'/' + name);
        }
        changes.notifyListeners();
    }
    // Builds the list anew from `open` at each call, in the same order. The title is the path
    // without its leading slash, so a document whose path a test clears has an empty title here as
    // well, while an item already on the stage can still know the old one.
    std::vector<StageDocument> documents() const {
        std::vector<StageDocument> all;
        for (const auto& editor : open) {
            const QString path = editor->context().document.part<DocumentFileState>().path();
            all.push_back({.session = editor.get(), .title = path.mid(1), .path = path});
        }
        return all;
    }
    /// The tracker sends a frame to the first document. Notes whose rig is asked what it makes of it.
    void perform() {
        // Being asked for the kernel schema is the sign that a rig was offered the frame; the
        // answer nullopt gives it nothing to predict with. The name is captured as a copy because
        // the StageDocument it comes from ends with the loop.
        for (const StageDocument& document : documents())
            document.session->context().part<LiveDriveTakers>().kernelSchema = [this, name = document.title] {
                driven << name;
                return std::nullopt;
            };
        // The frame goes to the first document alone. If another name turns up in `driven`, the
        // scene has passed the face on.
        open[0]->context().part<MocapController>().setManualFrame({.blendShapes = {{"eyeLookOutRight", 1}}});
    }

    // Declared before `open`, so it is destroyed after the controllers whose MocapControllers were
    // given its address.
    Signal<TrackerFramePtr> phone;
    // Index 0 is the document in front, for the scene's `current` as well as for the right to
    // follow the phone.
    std::vector<std::unique_ptr<EditorController>> open;
    ChangeNotifier changes;
    bool isVisible = true;
    bool isPhoneLinked = false;
    // Titles in the order in which the rigs were asked. It grows with every perform(), so tests
    // clear it between two of them.
    QStringList driven;
    // Declared last: it is built after everything that its callbacks read and destroyed before any
    // of it. The callbacks look at the fixture at the moment of the call, but changing a field
    // alone tells the scene nothing.
    StageScene scene{{.documents = [this] { return documents(); },
                      .current = [this]() -> EditorSession* { return open.empty() ? nullptr : open[0].get(); },
                      .documentsChanged = &changes,
                      .isVisible = [this] { return isVisible; },
                      .isPhoneLinked = [this] { return isPhoneLinked; }}};
};

TEST(StageScene, showsEachDocumentOnceAndLetsItGoWhenItIsClosed) {
    Troupe troupe;
    StageScene& scene = troupe.scene;
    // The second round offers the same two sessions again and must add nothing, so there are 2
    // items and not 4.
    for (int i = 0; i < 2; ++i)
        for (const StageDocument& document : troupe.documents()) scene.addDocument(document);
    ASSERT_EQ(scene.items().size(), 2u);
    EXPECT_DOUBLE_EQ(scene.items()[0]->scale, 0.48);
    EXPECT_EQ(scene.items()[0]->position, QPointF(0, 60));
    EXPECT_EQ(scene.selected(), scene.items()[1].get());

    StageService stage(nullptr, {});
    BackdropVideo noFilm(stage);
    StageView view(stage, scene, noFilm, StageView::Place::dock);
    view.resize(960, 540);
    // Selects the item behind first, so that the click has something to change. Both items cover
    // the centre of the view, and the later one in the list lies in front.
    scene.selectItem(scene.items()[0]->id());
    QTest::mouseClick(&view, Qt::LeftButton, {}, view.rect().center());
    EXPECT_EQ(scene.selected(), scene.items()[1].get()) << "the front one is grabbed";

    LiveRig& rig = troupe.open[0]->rig();
    // Nothing in the test attached this rig: standing on the stage did, and leaving it detaches
    // the rig again.
    EXPECT_TRUE(rig.isAttached());
    scene.removeItem(scene.items()[0]->id());
    EXPECT_FALSE(rig.isAttached());

    // The order matters. The document leaves the list first, then the scene is told and drops its
    // item, and only then is the controller disposed. `closed` keeps it alive meanwhile, so the
    // scene can still reach the rig while letting go.
    const auto closed = std::move(troupe.open[1]);
    troupe.open.pop_back();
    troupe.changes.notifyListeners();
    closed->dispose();
    EXPECT_TRUE(scene.items().empty());
    EXPECT_EQ(scene.selected(), nullptr);
}

TEST(StageScene, DeleteTakesTheSelectedItemWhereTheStageIsSeen) {
    Troupe troupe;
    StageScene& scene = troupe.scene;
    for (const StageDocument& document : troupe.documents()) scene.addDocument(document);
    auto& deleting = troupe.open[0]->context().part<DeleteTargetService>();
    const qint64 item = scene.items()[0]->id();
    scene.selectItem(item);
    // With the stage out of sight, deleteTarget() returns false although an item is selected,
    // which leaves the key to the document's layers.
    troupe.isVisible = false;
    EXPECT_FALSE(deleting.deleteTarget()) << "the key means the document's layers";
    EXPECT_EQ(scene.items().size(), 2u);
    troupe.isVisible = true;
    scene.selectItem(item);
    // Both presses count as handled, yet one item goes: the first removes the selected one, and
    // the second finds nothing chosen and still doesn't fall through to the document.
    for (int press = 0; press < 2; ++press) EXPECT_TRUE(deleting.deleteTarget());
    EXPECT_EQ(scene.items().size(), 1u);
}

// A guest that comes in must not change what Delete means. Before the first press a clip is
// highlighted and it is the clip that goes; before the second an item was selected, and then the
// key removes nothing rather than something the artist didn't pick.
TEST(StageScene, leavesDeleteToWhatTheArtistChose) {
    Troupe troupe;
    StageScene& scene = troupe.scene;
    scene.addDocument(troupe.documents().front());
    auto& deleting = troupe.open[0]->context().part<DeleteTargetService>();
    const auto letGuestIn = [&] { scene.addItem(std::make_unique<StageRuntimeItem>(nullptr), true); };

    // Counts down when the chosen target is removed, so 0 shows that the key reached the clip and
    // not the guest that had just arrived.
    int clips = 1;
    deleting.choose({.isHighlighted = [] { return true; }, .remove = [&clips] { --clips; }});
    letGuestIn();
    EXPECT_TRUE(deleting.deleteTarget());
    EXPECT_EQ(clips, 0);

    scene.selectItem(scene.items()[0]->id());
    letGuestIn();
    EXPECT_TRUE(deleting.deleteTarget()) << "no layer of the document either";
    // One document and two guests: the second press was handled without taking any of them.
    EXPECT_EQ(scene.items().size(), 3u);
    EXPECT_EQ(scene.chosen(), nullptr);
}

TEST(StageScene, keepsItsItemsTogetherWhenTheStageIsResized) {
    Troupe troupe;
    StageScene& scene = troupe.scene;
    for (const StageDocument& document : troupe.documents()) scene.addDocument(document);
    scene.items()[1]->position = {1700, 900};
    const StageArrangement before = scene.arrangement();
    // Halving the width scales everything by min(960 / 1920, 1080 / 1080) = 0.5 and centres the
    // result, which adds (1080 - 540) / 2 = 270 to each y. The first item goes from y 60 to 30 +
    // 270 = 300, the second from (1700, 900) to (850, 450 + 270).
    scene.setSize({960, 1080});
    EXPECT_EQ(scene.items()[0]->transform().box(), QRectF(0, 300, 960, 480));
    EXPECT_EQ(scene.items()[1]->position, QPointF(850, 720));
    // Fitted to the present stage alone, 1000 by 1000 would get 960 / 1000 = 0.96. It gets the fit
    // of the broad stage, 1080 / 1000 = 1.08, times the present factor 0.5.
    EXPECT_EQ(scene.placeFor({1000, 1000}).scale, 0.54) << "it is whole on the broad stage, too";
    // Goes back by way of an odd size and compares exactly, so no rounding may pile up from one
    // resize to the next.
    scene.setSize({333, 777});
    scene.setSize({1920, 1080});
    EXPECT_EQ(scene.arrangement(), before);

    // What was arranged on a high stage is whole on a broad one.
    scene.setSize({960, 1080});
    StageItemTransform high = scene.items()[0]->transform();
    // Fills the height of the high stage: 1080 / 2000 = 0.54. Doubling that on the broad stage, as
    // the reverse of the halving above, would make the item 2160 high; it has to come out at 1080
    // instead.
    high.scale = 1080 / high.document.height();
    high.position = {0, 0};
    scene.placeItem(scene.items()[0]->id(), high);
    scene.setSize({1920, 1080});
    EXPECT_DOUBLE_EQ(scene.items()[0]->transform().box().height(), 1080);
}

// Ada's controller gets each frame, and the scene hands it to the rigs whose items have `mocap`
// on. With Ada's switch off her own rig isn't asked either, and with the stage hidden Bo's isn't,
// although his switch is still on.
TEST(StageScene, movesWithTheTrackedFace) {
    Troupe troupe;
    for (const StageDocument& document : troupe.documents()) troupe.scene.addDocument(document);
    troupe.perform();
    EXPECT_THAT(troupe.driven, ElementsAre("Ada", "Bo"));
    troupe.driven.clear();
    troupe.scene.items()[0]->mocap = false;
    troupe.perform();
    EXPECT_THAT(troupe.driven, ElementsAre("Bo"));
    troupe.driven.clear();
    troupe.isVisible = false;
    troupe.perform();
    EXPECT_THAT(troupe.driven, ElementsAre());
}

TEST(StageScene, givesBackWhatIsNotDrivenAnyMore) {
    Troupe troupe;
    for (const StageDocument& document : troupe.documents()) troupe.scene.addDocument(document);
    // Takes an index into `open`, not into the scene's items; here the two have the same order.
    const auto isDriven = [&](int rig) { return troupe.open[rig]->context().part<LiveDriveTakers>().isHeadDriven; };
    auto& switches = troupe.open[0]->context().part<TrackerDriveSettings>();
    troupe.perform();
    EXPECT_FALSE(isDriven(0)) << "switched off";
    for (const auto& editor : troupe.open) editor->context().part<TrackerDriveSettings>().setDrivesHead(true);
    troupe.perform();
    EXPECT_TRUE(isDriven(0) && isDriven(1));

    troupe.scene.items()[1]->mocap = false;
    // No new frame is sent from here on. The scene has to judge again with the face it has,
    // release the rig that was switched off and leave the other one driven.
    troupe.scene.notifyListeners();
    EXPECT_TRUE(isDriven(0));
    EXPECT_FALSE(isDriven(1));
    switches.setDrivesHead(false);
    EXPECT_FALSE(isDriven(0));
    switches.setDrivesHead(true);
    EXPECT_TRUE(isDriven(0)) << "the face is still there";
    troupe.open[0]->context().part<MocapController>().reset();
    EXPECT_FALSE(isDriven(0));
}

// A guest's rig belongs to its item and not to an editor, so the test reads the model's vertices
// to see whether the face reaches it and whether it comes back to rest.
TEST(StageScene, givesBackAGuestsRigWhenTheFaceEnds) {
    Troupe troupe;
    Vantor::Core::ModelData rig = Vantor::Core::sampleRig();
    rig.kernel.source = "arkit";
    auto guest = std::make_unique<StageRuntimeItem>(std::make_unique<LiveModelSession>(builtEngine().core, loadModel(rig)));
    // Taken before the item moves into the scene. The scene then owns the item, but the model
    // stays where it is in memory, so the reference holds as long as the guest is there.
    LiveModelSession& model = *guest->model();
    guest->mocap = true;
    troupe.scene.addItem(std::move(guest));
    // Runs 30 frames of 0.1 seconds, thus 3 seconds of the model's time, so that its movement has
    // settled, then reads one coordinate of the head and one of the face. Calling it also moves
    // the model on.
    const auto places = [&model] {
        for (int frame = 0; frame < 30; ++frame) model.updateNow(0.1f);
        return std::pair(model.vertices(kHead)[0], model.vertices(kFace)[1]);
    };
    const auto rest = places();
    auto& mocap = troupe.open[0]->context().part<MocapController>();
    // The matrix is a quarter turn about the vertical axis without any shift, and the smile moves
    // the face, so both coordinates have to leave their rest by more than 1.
    mocap.setManualFrame({.blendShapes = {{"smile", 1}},
                          .headTransform = {0, 0, -1, 0, 0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 1},
                          .points = {{0, 0, 0}, {1, 1, 0}}});
    const auto tracked = places();
    EXPECT_GT(std::abs(tracked.first - rest.first), 1);
    EXPECT_GT(std::abs(tracked.second - rest.second), 1);

    StageItem& item = *troupe.scene.items()[0];
    item.visible = false;
    troupe.scene.notifyListeners();
    // Called for its effect alone: the hidden guest gets 3 seconds in which to lose its pose.
    places();
    item.visible = true;
    troupe.scene.notifyListeners();
    // Reads the vertices directly instead of through places(), which would run more frames. The
    // pose has to be back by the time notifyListeners() returns.
    EXPECT_NEAR(model.vertices(kHead)[0], tracked.first, 0.01) << "before anybody sees it at rest";
    mocap.reset();
    const auto after = places();
    EXPECT_NEAR(after.first, rest.first, 0.01);
    EXPECT_NEAR(after.second, rest.second, 0.01);

    // With the tracked face over, what the guest itself asks for has to turn the head, so giving
    // the rig back must not leave it locked.
    troupe.scene.items()[0]->drive({.headDirection = QPointF(1, 0)});
    troupe.scene.notifyListeners();
    EXPECT_GT(std::abs(places().first - rest.first), 1) << "the guest turns it";
}

// A face held on the rigs can be put aside for a moment and has to return to each document. Hiding
// the stage then takes it from the document that had it through the stage alone.
TEST(StageScene, givesAHeldFaceBackToEveryDocumentUntilTheStageIsHidden) {
    Troupe troupe;
    for (const StageDocument& document : troupe.documents()) troupe.scene.addDocument(document);
    std::vector<int> shown(2);
    for (int i = 0; i < 2; ++i) {
        EditorContext& session = troupe.open[i]->context();
        session.part<TrackerDriveSettings>().setDrivesExpressions(true);
        session.part<LiveDriveTakers>().kernelSchema = [] { return KernelSchema(); };
        // Counts how often this document's face is worked out anew. It is reached because the
        // schema above is a value and not nullopt.
        session.part<LiveDriveTakers>().predict = [&shown, i](const KernelSample&) {
            ++shown[i];
            return KernelWeightsRequest();
        };
    }
    const auto holdsFace = [&](int i) { return troupe.open[i]->context().part<LookedAt>().isAny(); };
    troupe.open[0]->context().part<MocapController>().setManualFrame({.blendShapes = {{"jawOpen", 1}}});
    ASSERT_TRUE(holdsFace(0) && holdsFace(1));
    for (int i = 0; i < 2; ++i) {
        shown[i] = 0;
        // The result is dropped at once, which ends the putting aside, and the face must then be
        // predicted exactly once more: not left out and not doubled.
        static_cast<void>(troupe.open[i]->context().part<LookedAt>().putAside());  // and at once no more, as in a save
        EXPECT_EQ(shown[i], 1);
    }

    troupe.isVisible = false;
    // `isVisible` is merely what the scene reads when it asks, so the change has to be announced.
    // On the second call the other document gets the face back without a new frame.
    troupe.scene.onShownOrHidden();
    EXPECT_TRUE(holdsFace(0)) << "its own take";
    EXPECT_FALSE(holdsFace(1));
    troupe.isVisible = true;
    troupe.scene.onShownOrHidden();
    EXPECT_TRUE(holdsFace(1));
}

// Follows one face through tab changes. The index given to mocap() counts in the present order:
// after the first showOther(), 1 is Ada, whose face is on, and 0 is Bo, now in front. Ending the
// face at 1 therefore ends it for both, until the document in front gets one of its own.
TEST(StageScene, keepsTheFaceUntilItEndsOrTheDocumentInFrontHasOne) {
    Troupe troupe;
    for (const StageDocument& document : troupe.documents()) troupe.scene.addDocument(document);
    for (const auto& editor : troupe.open) editor->context().part<TrackerDriveSettings>().setDrivesHead(true);
    const auto mocap = [&](int i) -> MocapController& { return troupe.open[i]->context().part<MocapController>(); };
    const auto performs = [&] {
        return std::ranges::all_of(troupe.open, [](const auto& editor) {
            // The lambda is generic, so the type of `editor` isn't known yet, and `template` is
            // needed for `part<` to be read as a call of a member template.
            return editor->context().template part<LiveDriveTakers>().isHeadDriven;
        });
    };
    const auto showOther = [&] {
        std::swap(troupe.open[0], troupe.open[1]);
        troupe.changes.notifyListeners();
    };
    const TrackerFrame face{.blendShapes = {{"eyeLookOutRight", 1}}};
    mocap(0).setManualFrame(face);
    showOther();
    EXPECT_TRUE(performs());
    EXPECT_EQ(*troupe.scene.trackedFace(), face) << "what a partner is told";
    mocap(1).reset();
    EXPECT_FALSE(performs());
    mocap(1).setManualFrame(face);
    EXPECT_FALSE(performs()) << "nobody sees that one";
    mocap(0).setManualFrame(face);
    // Bo's face is the one on the stage by now, so ending Ada's changes nothing; ending Bo's, two
    // lines on, does.
    mocap(1).reset();
    EXPECT_TRUE(performs());
    mocap(0).reset();
    EXPECT_FALSE(performs());

    // While the link stands, a face from the phone outlasts both the reset of the controller that
    // took it and a change of tabs.
    troupe.isPhoneLinked = true;
    troupe.phone.notify(std::make_shared<const TrackerFrame>(face));
    mocap(0).reset();  // another document is opened there, and the phone is silent for a moment
    EXPECT_TRUE(performs());
    showOther();
    EXPECT_TRUE(performs());
    troupe.isPhoneLinked = false;
    // Nobody notifies the scene of the lost link. It has to find out by itself, so the test lets
    // the event loop run until it has.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !performs(); }));
}

TEST(StageScene, keepsThePerformersFaceWhateverTheArtistDoesBeside) {
    Troupe troupe;
    EditorContext& ada = troupe.open[0]->context();
    auto& mocap = ada.part<MocapController>();
    // Shows a face, checks that it has arrived, then calls the release that choosing an expression
    // calls, and returns whether the face is still held. It sets the switch and the callbacks anew
    // each time, so the calls don't depend on each other.
    const auto keepsFace = [&](const std::function<void(const TrackerFrame&)>& show) {
        ada.part<TrackerDriveSettings>().setDrivesExpressions(true);
        ada.part<LiveDriveTakers>().kernelSchema = [] { return KernelSchema(); };
        ada.part<LiveDriveTakers>().predict = [](const KernelSample&) { return KernelWeightsRequest(); };
        show({.blendShapes = {{"jawOpen", 1}}});
        EXPECT_TRUE(ada.part<LookedAt>().isAny());
        ada.part<TrackerRelease>()();  // as when an expression is chosen
        return ada.part<LookedAt>().isAny();
    };
    const auto phone = [&](const TrackerFrame& face) {
        // A manual frame may have been set by the call before, so the controller is first turned
        // back to the phone; otherwise the notification needn't reach it.
        mocap.goLive();
        troupe.phone.notify(std::make_shared<const TrackerFrame>(face));
    };
    EXPECT_TRUE(keepsFace(phone)) << "by itself on an empty stage";
    troupe.scene.addCurrentDocument();
    EXPECT_TRUE(keepsFace(phone));
    EXPECT_FALSE(keepsFace([&](const TrackerFrame& face) { mocap.setManualFrame(face); })) << "only looked at";
    troupe.isVisible = false;
    EXPECT_FALSE(keepsFace(phone)) << "nobody sees it";
}

// The take runs in Ada, who then goes behind. A phone frame must not push it off the air, because
// mayFollowPhone refuses Bo while the scene shows the take of another session. Choosing the phone
// in Bo with goLive() lets the next frame through.
TEST(StageScene, goesOnWithATakeUntilThePhoneIsChosen) {
    Troupe troupe;
    for (const StageDocument& document : troupe.documents()) troupe.scene.addDocument(document);
    const TrackerFrame face{.blendShapes = {{"eyeLookOutRight", 1}}};
    troupe.open[0]->context().part<MocapController>().playRecording(
        Recording("Take", writeVFramesFile(std::vector{face})));
    std::swap(troupe.open[0], troupe.open[1]);
    troupe.changes.notifyListeners();
    const auto phone = [&] { troupe.phone.notify(std::make_shared<const TrackerFrame>(face)); };
    phone();
    EXPECT_EQ(troupe.scene.onAir(), troupe.open[1].get()) << "another document has come to the front";
    troupe.open[0]->context().part<MocapController>().goLive();
    phone();
    EXPECT_EQ(troupe.scene.onAir(), troupe.open[0].get());
}

TEST(StageScene, remembersTheSwitchesOfADocumentThatIsTakenOff) {
    Troupe troupe;
    StageScene& scene = troupe.scene;
    // Builds the menu anew for each tap, as its entries depend on what is on the stage. The first
    // entry is Ada's, and tapping it puts her on the stage or takes her off.
    const auto tick = [&] { stageDocumentsMenu(scene, nullptr).front().onTap(); };
    tick();
    // An item from the menu starts with `mocap` off, unlike those that addDocument() makes, which
    // other tests see driven at once. The two switches are then set to the opposite of each other,
    // so a swap or a fallback to the default would show.
    EXPECT_FALSE(scene.items()[0]->mocap);
    scene.items()[0]->mocap = true;
    scene.items()[0]->hotkeys = false;
    tick();
    EXPECT_TRUE(scene.items().empty());
    tick();
    EXPECT_TRUE(scene.items()[0]->mocap && !scene.items()[0]->hotkeys);
    EXPECT_EQ(scene.items()[0]->position, QPointF());
}

TEST(StageScene, isKeptInAFile) {
    Troupe troupe;
    StageScene& scene = troupe.scene;
    for (const StageDocument& document : troupe.documents()) scene.addDocument(document);
    scene.items()[1]->name = QStringLiteral("Left");
    // Without a path Ada can't be written down. She is reported by the name her item has, and
    // toFile() holds Bo's item alone.
    troupe.open[0]->context().document.part<DocumentFileState>().setPath({});
    EXPECT_THAT(scene.unsavedItems(), ElementsAre("Ada"));
    SceneFile file = scene.toFile();
    ASSERT_EQ(file.items.size(), 1u);
    file.items.push_back({.path = "/gone"});
    // Returns the paths for which no open document was found. Ada's item isn't in the file, so it
    // goes and her rig is detached.
    EXPECT_THAT(scene.replaceWith(file), ElementsAre("/gone"));
    ASSERT_EQ(scene.items().size(), 1u);
    EXPECT_EQ(scene.items()[0]->name, QStringLiteral("Left"));
    EXPECT_FALSE(troupe.open[0]->rig().isAttached());
}

TEST(StageHistory, takesEverythingBackInTheOrderInWhichItWasDone) {
    const QTemporaryDir folder;
    // Set before the Troupe is built, so what is looked up under APPDATA lands in a folder that is
    // deleted with the test.
    qputenv("APPDATA", folder.path().toUtf8());
    Troupe troupe;
    StageScene& scene = troupe.scene;
    StageService stage(nullptr, {});
    for (const StageDocument& document : troupe.documents()) scene.addDocument(document);
    // Built after both items are on the stage, so adding them is no step and `start` is as far
    // back as undo goes.
    StageHistory history(scene, stage);
    const StageArrangement start = scene.arrangement();
    const StageSettings settings = stage.settings();

    int edits = 0;
    scene.items()[0]->position = {5, 6};
    // The selected item is the one added last, Bo's, and it moves to index 0. Together with the
    // position set just before it makes one step.
    scene.moveItem(scene.selected()->id(), -1);
    const StageArrangement moved = scene.arrangement();
    troupe.open[1]->context().commands.push(
        std::make_unique<ClosureCommand>([&edits] { ++edits; }, [&edits] { --edits; }));
    stage.setBackgroundColor(Qt::red);
    // Index 0 is Bo's item by now. The colour and the removal follow each other with no document
    // edit between them, and the first undo takes both back.
    scene.removeItem(scene.items()[0]->id());

    history.undo();
    EXPECT_EQ(scene.arrangement(), moved);
    EXPECT_EQ(stage.settings(), settings);
    EXPECT_EQ(edits, 1);
    history.undo();
    EXPECT_EQ(edits, 0);
    history.undo();
    EXPECT_EQ(scene.arrangement(), start);
    for (int i = 0; i < 3; ++i) history.redo();
    EXPECT_EQ(edits, 1);
    EXPECT_EQ(scene.items().size(), 1u);
    EXPECT_EQ(stage.settings().backgroundColor, QColor(Qt::red));

    // Closes the very document whose item was removed. The undo that would restore that item has
    // no document for it any more and must leave at most Ada's.
    const auto closed = std::move(troupe.open[1]);
    troupe.open.pop_back();
    troupe.changes.notifyListeners();
    closed->dispose();
    history.undo();  // of what is gone, nothing comes back
    EXPECT_LE(scene.items().size(), 1u);
}

// Edits of the stage and of the documents on it are taken back newest first. Bo's command is the
// newest of all, but he isn't on the stage, so undo passes over it, takes Ada's and then the
// colour.
TEST(StageHistory, takesTheNewestBackFirstWhereverItWasMade) {
    Troupe troupe;
    StageService stage(nullptr, {});
    troupe.scene.addDocument(troupe.documents().front());
    StageHistory history(troupe.scene, stage);
    std::vector<int> edits(2);
    const QColor before = stage.settings().backgroundColor;
    stage.setBackgroundColor(Qt::red);
    for (int i = 0; i < 2; ++i)
        troupe.open[i]->context().commands.push(
            std::make_unique<ClosureCommand>([&edits, i] { ++edits[i]; }, [&edits, i] { --edits[i]; }));
    history.undo();
    EXPECT_THAT(edits, ElementsAre(0, 1)) << "the second document isn't in sight";
    EXPECT_EQ(stage.settings().backgroundColor, QColor(Qt::red));
    history.undo();
    EXPECT_EQ(stage.settings().backgroundColor, before);
}

TEST(StageHistory, passesByWhatOnlyTheCanvasShows) {
    // A command that counts itself and says that it shows on the canvas alone. The member is a
    // reference, so it changes the counter of the test.
    struct Draft final : DocumentCommand {
        explicit Draft(int& drafts) : drafts(drafts) {}
        void apply() override { ++drafts; }
        void undo() override { --drafts; }
        bool isOnCanvasAlone() const override { return true; }
        int& drafts;
    };
    Troupe troupe;
    StageService stage(nullptr, {});
    troupe.scene.addDocument(troupe.documents().front());
    CommandStack& commands = troupe.open[0]->context().commands;
    int edits = 0, drafts = 0;
    const auto edit = [&] {
        commands.push(std::make_unique<ClosureCommand>([&edits] { ++edits; }, [&edits] { --edits; }));
        commands.push(std::make_unique<Draft>(drafts));
    };
    edit();
    StageHistory history(troupe.scene, stage);  // from here on it has its own list
    edit();
    // Each undo takes back one visible edit together with the draft above it, so both counters
    // fall in step. The second undo reaches commands that were pushed before the history was
    // built.
    for (const int left : {1, 0}) {
        history.undo();
        EXPECT_EQ(edits, left);
        EXPECT_EQ(drafts, left);
    }
    // One redo more than there are steps; the third has to do nothing.
    for (int i = 0; i < 3; ++i) history.redo();
    EXPECT_EQ(edits, 2);
    EXPECT_EQ(drafts, 2);
}

TEST(StageHistory, takesOnlyTheStagesOwnEditsBackInItsWindow) {
    Troupe troupe;
    StageService stage(nullptr, {});
    troupe.scene.addDocument(troupe.documents().front());
    StageHistory history(troupe.scene, stage);
    const StageArrangement before = troupe.scene.arrangement();
    troupe.scene.items()[0]->position = {5, 6};
    const StageArrangement moved = troupe.scene.arrangement();
    int edits = 0;
    troupe.open[0]->context().commands.push(
        std::make_unique<ClosureCommand>([&edits] { ++edits; }, [&edits] { --edits; }));
    // Two calls for a single stage step: the second finds none and must not reach for the
    // document's command, which is why `edits` stays 1.
    for (int i = 0; i < 2; ++i) history.undo(StageHistory::Of::stageAlone);
    EXPECT_EQ(troupe.scene.arrangement(), before);
    for (int i = 0; i < 2; ++i) history.redo(StageHistory::Of::stageAlone);
    EXPECT_EQ(troupe.scene.arrangement(), moved);
    EXPECT_EQ(edits, 1);
}

TEST(StageHistory, fitsEveryStepIntoTheWindowAsItIs) {
    Troupe troupe;
    StageScene& scene = troupe.scene;
    StageService stage(nullptr, {});
    scene.addDocument(troupe.documents().front());
    StageHistory history(scene, stage);
    const QRectF start = scene.items()[0]->transform().box();
    const auto place = [&](QPointF at) {
        StageItemTransform to = scene.items()[0]->transform();
        to.position = at;
        scene.placeItem(scene.items()[0]->id(), to);
    };
    place({100, 100});
    history.undo();
    scene.setSize({960, 540});
    // The step was recorded on a stage of 1920 by 1080 and is redone on one half as large, so
    // (100, 100) becomes (50, 50). Resizing is no step of its own and leaves the redo in place.
    history.redo();
    EXPECT_EQ(scene.size(), QSizeF(960, 540)) << "and the new size has emptied nothing";
    EXPECT_EQ(scene.items()[0]->position, QPointF(50, 50));
    scene.setSize({1920, 1080});
    history.undo();
    EXPECT_EQ(scene.items()[0]->transform().box(), start);

    SceneFile file = scene.toFile();
    file.size = {800, 800};
    // Loading a file can change the size of the stage, and this change does belong to the step:
    // undo and redo carry it along as long as the stage isn't resized after them.
    scene.replaceWith(file);
    history.undo();
    EXPECT_EQ(scene.size(), QSizeF(1920, 1080));
    history.redo();
    EXPECT_EQ(scene.size(), file.size);
    scene.setSize({400, 400});
    history.undo();
    EXPECT_EQ(scene.size(), QSizeF(400, 400)) << "the window has had its say since";
}

// The panel has to follow layer changes that are made in the document and not through the stage,
// undo included. settle() comes before each look after a change, so that the panel has caught up.
TEST(StageItemsPanel, listsTheLayersAsTheyAre) {
    Troupe troupe;
    LayerModel& layers = troupe.open[0]->context().document.layers;
    for (const auto& [id, name] : {std::pair(1, "Ear"), {0, "Nose"}})
        layers.insertLayer(std::make_unique<ImageLayer>(LayerFields{.id = id, .name = name}), std::nullopt, 9);
    troupe.scene.addDocument(troupe.documents().front());
    StageService stage(nullptr, {});
    const InputMappingService keys;
    StageItemsPanel panel(troupe.scene, stage, keys, {});
    const ShownPanel shown(panel);
    ASSERT_TRUE(shown.says("Ear"));
    EXPECT_TRUE(shown.says("Nose"));
    troupe.open[0]->context().document.selection.select(1);
    troupe.open[0]->layerEdits().deleteSelection();
    shown.settle();
    EXPECT_FALSE(shown.says("Ear"));
    troupe.open[0]->context().commands.undo();
    shown.settle();
    EXPECT_TRUE(shown.says("Ear"));
}

TEST(LightPreparation, attachesADetachedReliefWithoutAModel) {
    // An empty image is enough, since the relief is attached again from what the store had and
    // nothing has to be baked from a picture.
    struct Painter final : CoverRenderer {
        QImage render(LayerViewSource&, QSize) override { return {}; }
    };
    const QTemporaryDir folder;
    qputenv("APPDATA", folder.path().toUtf8());
    Troupe troupe;
    StageService stage(nullptr, {});
    Painter painter;
    DepthBakeEngine baking({.engine = builtEngine().engine, .painter = painter});
    DepthModelDownloader models;
    AppDatabase database(QStringLiteral(":memory:"));
    // The database in memory starts without tables, so the migrations have to run before the
    // preferences use it.
    migrateAppDatabase(database);
    PreferencesStore preferences(database);
    LightNudger nudger(stage, {});
    LightPreparationPanel panel({stage, troupe.scene, baking, models, preferences, nudger});
    auto& store = troupe.open[0]->context().document.part<DepthStore>();
    const uchar pixel[] = {128, 128, 255, 9};
    store.applyLoaded({{1, {.png = writePngChunks(pixel, 1, 1)}}}, {.matched = 1, .encoder = "da3_mono_large"});

    ShownPanel shown(panel);
    EXPECT_TRUE(shown.says("Precompute (no model)"));
    shown.press("Detach precompute");
    EXPECT_TRUE(store.layers().empty());
    shown.press("Attach High");
    // Attaching finishes later, in the event loop, whereas detaching has emptied the store by the
    // time the press returns.
    EXPECT_TRUE(QTest::qWaitFor([&] { return store.layers().size() == 1; }));
}

TEST(StageScene, keysLetGoOfRigsThatTheyNoLongerReach) {
    Troupe troupe;
    troupe.scene.addDocument(troupe.documents()[0]);
    // Ada stands on the stage and Bo doesn't. The values are in that order, 1 for a key value that
    // is kept and 0 for one that is let go. In the image workspace keys reach a rig through the
    // visible stage alone, which gives {1, 0}, and nothing at all once it is hidden.
    const struct {
        AppMode entered;
        bool isStageSeen;
        std::vector<double> values;
    } cases[] = {{AppMode::rig, false, {1, 1}},
                 {AppMode::stage, true, {1, 1}},
                 {AppMode::image, true, {1, 0}},
                 {AppMode::image, false, {0, 0}}};
    for (const auto& [entered, isStageSeen, values] : cases) {
        // Switched on again for each case, because the one before may have let go of it.
        for (const auto& editor : troupe.open) editor->context().document.part<KeyValues>().setValue("glasses", 1);
        troupe.isVisible = isStageSeen;
        letGoOfKeys(troupe.scene, entered);
        std::vector<double> left;
        for (const auto& editor : troupe.open)
            left.push_back(editor->context().document.part<KeyValues>().valueOf("glasses"));
        EXPECT_EQ(left, values) << enumText(entered).toStdString() << isStageSeen;
    }
}

TEST(LiveState, tellsOfTheFaceWhileTheRigWearsItAndOfClipsThatRunAlready) {
    Troupe troupe;
    EditorController& ada = *troupe.open[0];
    ada.rig().attach();
    // The model arrives some time after attach(), and what follows needs a rig that has one.
    ASSERT_TRUE(QTest::qWaitFor([&] { return ada.rig().model() != nullptr; }));
    ada.context().document.part<PlayingClips>().running = [] { return std::vector<ClipRequest>{{.clipId = "tail"}}; };
    const RigFrameSource frames = liveStateOf({.main = &ada}, [&troupe] { return troupe.scene.trackedFace(); });
    // A clip that is already running is told of once, in the first frame of a source. The second
    // call must not start it again.
    EXPECT_EQ(frames()->clips.size(), 1u);
    EXPECT_EQ(frames()->clips.size(), 0u);

    ada.rig().forwardLiveDrive({.kernelWeights = KernelWeightsRequest{.schemaId = "arkit"}});
    EXPECT_EQ(frames()->kernelWeights->schemaId, "arkit");
    ada.rig().forgetTrackedFace();
    EXPECT_FALSE(frames()->kernelWeights);

    ada.context().part<MocapController>().setManualFrame({.blendShapes = {{"eyeLookOutRight", 1}}});
    EXPECT_EQ(frames()->gaze, QPointF()) << "\"Head & Eye\" is off";
    ada.context().part<TrackerDriveSettings>().setDrivesHead(true);
    EXPECT_GT(frames()->gaze->x(), 0);

    const RigFrameSource besideNone =
        liveStateOf({.main = &ada}, [&troupe] { return troupe.scene.trackedFace(); }, [] { return false; });
    EXPECT_GT(besideNone()->gaze->x(), 0) << "while a document is being opened, or an empty tab is in front";

    ada.context().part<LentTraining>().kernel = nullptr;
    // The regions that were lent, in the partner's order: of the weights {0}, {1}, {2}, entries 2
    // and 0 are sent, as {2}, {0}.
    ada.context().part<LentTraining>().regions = {2, 0};
    const RigFrameSource fewer = liveStateOf({.main = &ada}, [&troupe] { return troupe.scene.trackedFace(); });
    ada.rig().forwardLiveDrive({.kernelWeights = KernelWeightsRequest{.regionWeights = {{0}, {1}, {2}}}});
    EXPECT_THAT(fewer()->kernelWeights->regionWeights, ElementsAre(ElementsAre(2), ElementsAre(0)));

    // Another model than the rig has by now was lent: it never gets what that one asks for.
    ada.context().part<LentTraining>().kernel = std::make_shared<const TrainedKernel>();
    const RigFrameSource lent = liveStateOf({.main = &ada}, [&troupe] { return troupe.scene.trackedFace(); });
    ada.rig().forwardLiveDrive({.kernelWeights = KernelWeightsRequest{.schemaId = "arkit"}});
    EXPECT_FALSE(lent()->kernelWeights);
    // The source made earlier keeps the terms it was made with; what is lent afterwards doesn't
    // change it.
    EXPECT_TRUE(frames()->kernelWeights) << "who was lent the rig before";
}

TEST(StageHistory, bringsARemovedGuestBackUntilItLeaves) {
    Troupe troupe;
    StageScene& scene = troupe.scene;
    StageService stage(nullptr, {});
    scene.addDocument(troupe.documents().front());
    const qint64 guest = scene.addItem(std::make_unique<StageRuntimeItem>(nullptr)).id();
    StageHistory history(scene, stage);
    scene.removeItem(guest);
    history.undo();
    EXPECT_TRUE(scene.item(guest));
    history.redo();
    EXPECT_FALSE(scene.item(guest));
    history.undo();

    // Replacing the scene with an empty one clears the documents and leaves the guest, under the
    // id it had.
    scene.replaceWith({});
    ASSERT_EQ(scene.items().size(), 1u) << "a file can't hold guests";
    EXPECT_EQ(scene.items().front()->id(), guest);
    scene.removeItem(guest);
    // Once its model has ended, a guest can't come back: undoing the removal then leaves the stage
    // without it.
    scene.endModel(guest);
    history.undo();
    EXPECT_FALSE(scene.item(guest));
}

TEST(StageHistory, hasNoStepForWhatCameOrLeftWithAGuest) {
    Troupe troupe;
    StageScene& scene = troupe.scene;
    StageService stage(nullptr, {});
    StageHistory history(scene, stage);
    scene.addCurrentDocument();
    const qint64 guest = scene.addItem(std::make_unique<StageRuntimeItem>(nullptr)).id();
    scene.moveItem(guest, -1);  // where it stood before
    // Adding the document came together with the guest, so there is no step to undo: both stay,
    // and the guest keeps its place in front.
    history.undo();
    ASSERT_EQ(scene.items().size(), 2u);
    EXPECT_EQ(scene.items().front()->id(), guest);

    const QPointF before = scene.items().back()->position;
    scene.items().back()->position = {5, 6};
    history.undo();
    history.redo();
    const qint64 later = scene.addItem(std::make_unique<StageRuntimeItem>(nullptr)).id();
    // Moves from the last of three places to the first. The undo after it takes back the
    // document's position, which was set before this guest came, and must not restore the order of
    // that time.
    scene.moveItem(later, -2);
    history.undo();
    EXPECT_EQ(scene.items().front()->id(), later) << "what was done before it came doesn't move it";
    history.redo();
    scene.endModel(later);
    scene.removeItem(guest);
    history.undo();
    history.redo();
    scene.endModel(guest);
    // The guest's removal was a step until its model ended. Now this single undo has to pass over
    // it and reach the position; if the empty step still counted, the item would stay at (5, 6).
    history.undo();
    EXPECT_EQ(scene.items().back()->position, before) << "nothing else is left to undo";
}

}  // namespace
}  // namespace quillo
