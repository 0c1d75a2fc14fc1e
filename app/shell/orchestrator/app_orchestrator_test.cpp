/*
 * Drives the orchestrator with made-up key events and checks what becomes of the tool, the
 * layouts, the document calls and the open editor. Most tests share a fixture with an in-memory
 * database, loaded key bindings and a DocumentActions that logs its calls. Some tests send keys
 * straight to handleKey(), while others send them through a window with a KeyboardFilter, where
 * focus, timestamps and dialogs matter too. A test that needs a document puts its own editor into
 * the fixture's `documents`. The orchestrator reads that pointer at each use, so it must be
 * cleared or replaced before another key follows the end of that editor.
 */
#include "app/shell/orchestrator/app_orchestrator.h"

#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <gmock/gmock.h>

#include "app/animation/model/clips/clip_store.h"
#include "app/document/commands/closure_command.h"
#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/document/model/selection_collector.h"
#include "app/document/panels/layers/layers_panel.h"
#include "app/engine/context/canvas_gesture.h"
#include "app/files/tracker/frame_file.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/model/groups/layer_groups.h"
#include "app/rig/panels/browser/rig_browser.h"
#include "app/rig/panels/expression/expression_panel.h"
#include "app/rig/panels/expression/keyframes_panel.h"
#include "app/rig/panels/key/key_panel.h"
#include "app/settings/assets/asset_path_testing.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/migrations.h"
#include "app/settings/keys/input_mapping_service.h"
#include "app/settings/layout/workspace_layout_store.h"
#include "app/shell/documents/document_actions.h"
#include "app/shell/editor/editor_testing.h"
#include "app/shell/orchestrator/keyboard_filter.h"
#include "app/shell/orchestrator/text_focus.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/panels/keyframes/mocap_keyframe_list.h"
#include "app/tracker/panels/library/mocap_library_panel.h"
#include "app/ui/kit/number_field.h"
#include "app/ui/kit/panel_testing.h"

namespace quillo {

using testing::ElementsAre;

namespace {

// Logs each call by a short name in the order it comes. openPaths() and openProjects() get
// different names, "open" and "choose", so a test can tell them apart. With `editor` null there is
// no current document.
struct LoggingDocuments : DocumentActions {
    EditorController* current() override { return editor; }
    Task<> newProject() override { return log("new"); }
    Task<> importArtwork() override { return log("import"); }
    Task<> openPaths(QStringList) override { return log("open"); }
    Task<> openProjects() override { return log("choose"); }
    Task<> save() override { return log("save"); }
    Task<> saveAs() override { return log("save as"); }
    Task<> saveProject() override { return log("save project"); }
    Task<> exportRuntime() override { return log("export"); }
    Task<> showNext() override { return log("next"); }
    Task<> showPrevious() override { return log("previous"); }
    Task<> closeCurrent() override { return log("close"); }
    Task<> log(const char* what) {
        calls.push_back(what);
        co_return;
    }

    EditorController* editor = nullptr;
    std::vector<std::string> calls;
};

struct Orchestrator : testing::Test {
    // The body runs after all members are built, so the store and the orchestrator exist before
    // the tables are made and the bindings are loaded. That works because they hold references to
    // the same database and bindings.
    Orchestrator() {
        useSourceAssets();
        // Points the user's application data folder to a temporary one, so that a lookup by this
        // variable doesn't land in the real one.
        qputenv("APPDATA", userFolder.path().toUtf8());
        migrateAppDatabase(database);
        bindings.load();
    }
    /// Pressed and let go; whether somebody took it.
    bool key(Qt::Key key, Qt::KeyboardModifiers held = {}) {
        const bool isTaken = press(key, held);
        release(key);
        return isTaken;
    }
    bool press(Qt::Key key, Qt::KeyboardModifiers held = {}) {
        return orchestrator.handleKey(QKeyEvent(QEvent::KeyPress, key, held));
    }
    // Sent without modifiers even after a press with Ctrl, so a release has to be matched by the
    // key alone.
    void release(Qt::Key key) { orchestrator.handleKey(QKeyEvent(QEvent::KeyRelease, key, {})); }

    QTemporaryDir userFolder;
    AppDatabase database{QStringLiteral(":memory:")};
    WorkspaceLayoutStore layouts{database};
    InputMappingService bindings;
    ActiveTool tool;
    LoggingDocuments documents;
    // Built last, since it takes references to the members above; these are also destroyed after
    // it.
    AppOrchestrator orchestrator{bindings, layouts, tool, [this]() -> DocumentActions& { return documents; }};
};

// The count shows which calls notify. The mesh tool makes 1, "Virtual" is no mode name and adds
// nothing, then Rig, ffd, Image, ffd again and Stage bring it to 6. Mesh on the stage is refused,
// so it stays at 6.
TEST_F(Orchestrator, ToolsFollowTheWorkspace) {
    int changes = 0;
    const Subscription subscription = orchestrator.listen([&] { ++changes; });

    orchestrator.setTool(AppTool::mesh);
    EXPECT_EQ(tool.value(), AppTool::mesh);
    orchestrator.setWorkspace("Virtual");
    EXPECT_EQ(changes, 1);
    orchestrator.setWorkspace("Rig");  // has no mesh tool
    EXPECT_EQ(tool.value(), AppTool::select);
    // The ffd tool exists in both Rig and Image, so it survives the change; choosing it a second
    // time goes back to `select`.
    orchestrator.setTool(AppTool::ffd);
    orchestrator.setWorkspace("Image");
    EXPECT_EQ(tool.value(), AppTool::ffd);
    orchestrator.setTool(AppTool::ffd);
    EXPECT_EQ(tool.value(), AppTool::select);
    orchestrator.setWorkspace("Stage");
    EXPECT_EQ(changes, 6);
    orchestrator.setTool(AppTool::mesh);
    EXPECT_EQ(changes, 6);
    EXPECT_EQ(tool.value(), AppTool::select);
}

TEST_F(Orchestrator, PanelsBelongToTheWorkspace) {
    orchestrator.setWorkspace("Stage");
    EXPECT_TRUE(orchestrator.isSidePanelOpen(ToolLatch::stageLight));
    orchestrator.toggleSidePanel(ToolLatch::stageLight);
    orchestrator.toggleSidePanel(ToolLatch::mirror);  // without a document
    orchestrator.setWorkspace("Rig");
    orchestrator.toggleRigPanel(RigPanel::key);
    orchestrator.toggleRigPanel(RigPanel::pose);
    // The second toggle of `key` takes it out again, which leaves only "pose".
    orchestrator.toggleRigPanel(RigPanel::key);
    EXPECT_EQ(orchestrator.currentLayout().rigPanels, OrderedSet<QString>{"pose"});

    // A second store on the same database finds only what was written there, as the next start of
    // the program would.
    const WorkspaceLayoutStore nextRun(database);
    EXPECT_FALSE(nextRun.layoutFor("Stage").stageLightOpen);
    EXPECT_TRUE(nextRun.layoutFor("Rig").rigPanels.contains("pose"));
}

TEST_F(Orchestrator, KeysRunWhatTheyAreBoundTo) {
    EXPECT_TRUE(key(Qt::Key_M));
    EXPECT_EQ(tool.value(), AppTool::mesh);
    EXPECT_FALSE(key(Qt::Key_M, Qt::AltModifier));
    // The last argument marks the press as an automatic repeat. Given straight to handleKey() it
    // isn't taken, although M was let go before.
    EXPECT_FALSE(orchestrator.handleKey(QKeyEvent(QEvent::KeyPress, Qt::Key_M, {}, {}, true)));
    EXPECT_TRUE(key(Qt::Key_Escape));
    EXPECT_EQ(tool.value(), AppTool::select);

    const Qt::KeyboardModifiers both = Qt::ControlModifier | Qt::ShiftModifier;
    for (const Qt::Key pressed : {Qt::Key_N, Qt::Key_S, Qt::Key_O, Qt::Key_W, Qt::Key_Tab})
        EXPECT_TRUE(key(pressed, Qt::ControlModifier));
    EXPECT_TRUE(key(Qt::Key_S, both));
    // Qt reports Tab with Shift as Key_Backtab, so going back through the documents needs this key
    // and not Key_Tab.
    EXPECT_TRUE(key(Qt::Key_Backtab, both));
    EXPECT_FALSE(key(Qt::Key_0, Qt::ControlModifier)) << "no document";
    EXPECT_THAT(documents.calls, ElementsAre("new", "save", "choose", "close", "next", "save as", "previous"));
}

TEST_F(Orchestrator, AHeldKeyIsOnePress) {
    EditorForTests session;
    documents.editor = &session.editor;
    int undone = 0;
    // Three steps are on the stack, so an undo too many would show in the count.
    for (int i = 0; i < 3; ++i)
        session.editor.context().commands.push(std::make_unique<ClosureCommand>([] {}, [&] { ++undone; }));
    EXPECT_TRUE(press(Qt::Key_Z, Qt::ControlModifier));
    // These presses carry no repeat mark, so only the missing release tells that the key is still
    // down. Without that check `undone` would reach 3.
    for (int i = 0; i < 5; ++i) press(Qt::Key_Z, Qt::ControlModifier);  // repeated without the mark for it
    EXPECT_EQ(undone, 1);
    release(Qt::Key_Z);
    EXPECT_TRUE(press(Qt::Key_Z, Qt::ControlModifier));
    EXPECT_EQ(undone, 2);
}

TEST_F(Orchestrator, AKeyIsLetGoWhateverShiftMakesOfIt) {
    std::vector<QString> released;
    orchestrator.rigKeys().released.push_back([&](const RigKeyPress& key) { released.push_back(key.label); });
    // The fourth argument is the native scan code. It is the same for press and release, while
    // Shift makes the Qt key differ between them.
    const auto at61 = [&](QEvent::Type type, Qt::Key key, Qt::KeyboardModifiers held) {
        orchestrator.handleKey(QKeyEvent(type, key, held, 20, 0, 0));
    };
    at61(QEvent::KeyPress, Qt::Key_Question, Qt::ShiftModifier);  // a German keyboard
    at61(QEvent::KeyRelease, Qt::Key_ssharp, {});
    // One release is reported, although the Qt key that was pressed never came up as such.
    EXPECT_THAT(released, ElementsAre("/"));
}

TEST_F(Orchestrator, RigsTakeKeysBeforeTheBindings) {
    std::vector<QString> taken, released;
    // Returning true takes the key from the bindings. "m" is taken, so the mesh tool stays off,
    // while "f" is passed on and switches to ffd.
    orchestrator.rigKeys().packages.push_back([&](const RigKeyPress& key) {
        taken.push_back(key.label);
        return key.label == "m";
    });
    orchestrator.rigKeys().released.push_back([&](const RigKeyPress& key) { released.push_back(key.label); });
    EXPECT_TRUE(key(Qt::Key_M));
    EXPECT_EQ(tool.value(), AppTool::select) << "the rig has the key";
    EXPECT_TRUE(key(Qt::Key_F));
    EXPECT_EQ(tool.value(), AppTool::ffd);
    EXPECT_FALSE(key(Qt::Key_M, Qt::AltModifier));
    EXPECT_THAT(taken, ElementsAre("m", "f"));
    // With Alt held, M isn't offered to the packages, yet its release is still reported, hence the
    // third entry here.
    EXPECT_THAT(released, ElementsAre("m", "f", "m"));
}

TEST(TypedText, IsTakenByWhoLeavesThroughTheBar) {
    QWidget window;
    window.resize(100, 100);
    KNumberField field(&window);
    QPushButton close(&window);
    // The button fills the lower half of the window, so the press at (50, 75) further down lands
    // on it.
    close.setGeometry(0, 50, 100, 50);
    const TypedTextKeeper keeper(close);
    double taken = 0;
    field.setProps({.value = 1.0, .max = 9, .onChanged = [&](double value) { taken = value; }});
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));
    // A widget has the keyboard focus only in the active window, and the checks of hasFocus()
    // depend on that.
    QApplication::setActiveWindow(&window);
    auto* const edit = field.findChild<QLineEdit*>();
    const auto type = [&](const char* number) {
        edit->setFocus();
        edit->selectAll();
        QTest::keyClicks(edit, number);
    };
    type("5");
    // Sent to the native window and not to the button, so that the press takes the way of a real
    // one.
    QTest::mousePress(window.windowHandle(), Qt::LeftButton, {}, {50, 75});
    EXPECT_EQ(taken, 5);
    EXPECT_TRUE(close.hasFocus());
    type("7");
    // Takes the number without moving the focus, unlike the press on the button before.
    takeTypedText();
    EXPECT_EQ(taken, 7);
    EXPECT_TRUE(edit->hasFocus());
    type("3");
    QWidget other;
    other.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&other));
    QTest::mousePress(other.windowHandle(), Qt::LeftButton, {}, {5, 5});
    EXPECT_EQ(taken, 3) << "before the press chooses what the field shows next";
}

TEST_F(Orchestrator, AWindowsKeysComeHereUnlessSomebodyTypes) {
    const KeyboardFilter filter(orchestrator);
    QWidget window;
    QLineEdit field(&window);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));
    window.activateWindow();
    QApplication::setActiveWindow(&window);

    field.setFocus();
    // Goes to the native window, where the filter can decide between the orchestrator and the
    // focused field. Here the field gets the letter and the tool stays as it is.
    QTest::keyClick(window.windowHandle(), Qt::Key_M);
    EXPECT_EQ(field.text(), "m");
    EXPECT_EQ(tool.value(), AppTool::select);

    QString taken;
    QObject::connect(&field, &QLineEdit::editingFinished, [&] { taken = field.text(); });
    QTest::keyClick(window.windowHandle(), Qt::Key_Z, Qt::ControlModifier);
    // Ctrl+S reaches the orchestrator even while somebody types. The field reports its text on the
    // way and keeps the focus.
    QTest::keyClick(window.windowHandle(), Qt::Key_S, Qt::ControlModifier);
    EXPECT_THAT(documents.calls, ElementsAre("save"));
    EXPECT_EQ(taken, field.text()) << "what is typed is saved too";
    EXPECT_TRUE(field.hasFocus());
    // Gives the field a known text, so the next M shows whether it was typed: "mm" would mean that
    // it was.
    field.setText("m");

    field.clearFocus();
    QTest::keyClick(window.windowHandle(), Qt::Key_M);
    EXPECT_EQ(field.text(), "m");
    EXPECT_EQ(tool.value(), AppTool::mesh);

    const auto keyAt = [&](QEvent::Type type, quint64 time, bool isRepeated = false) {
        QKeyEvent event(type, Qt::Key_M, {}, 58, 0, 0, {}, isRepeated);  // as a real keyboard sends it
        event.setTimestamp(time);
        QApplication::sendEvent(window.windowHandle(), &event);
    };
    // Mesh is active from the key before, so this press switches it off. Each press that counts as
    // new flips the tool, which makes the tool show how many did.
    keyAt(QEvent::KeyPress, 10);
    EXPECT_EQ(tool.value(), AppTool::select);
    // A release and a press with the same timestamp are one repeat of a held key, even without the
    // mark. Three such pairs would otherwise flip the tool three times and end in mesh.
    for (const quint64 time : {40, 70, 100}) {  // it is held
        keyAt(QEvent::KeyRelease, time);
        keyAt(QEvent::KeyPress, time);
    }
    EXPECT_EQ(tool.value(), AppTool::select);
    // Here 30 ms lie between release and press, so the key really was let go and the tool flips
    // back to mesh.
    keyAt(QEvent::KeyRelease, 130);
    keyAt(QEvent::KeyPress, 160);
    EXPECT_EQ(tool.value(), AppTool::mesh);
    // The same kind of pair, this time with the repeat mark, changes nothing either.
    keyAt(QEvent::KeyRelease, 190, true);
    keyAt(QEvent::KeyPress, 190, true);
    EXPECT_EQ(tool.value(), AppTool::mesh);
    // Forgets which keys are down. The press after it is new although it is marked as repeated, so
    // mesh goes off.
    orchestrator.releaseKeys();  // another program has the keyboard for a while
    keyAt(QEvent::KeyPress, 900, true);
    EXPECT_EQ(tool.value(), AppTool::select) << "a new press, whatever its mark says";
}

TEST_F(Orchestrator, EditsAndMovesTheViewOfTheDocumentInFront) {
    EditorForTests session;
    EditorController& editor = session.editor;
    documents.editor = &editor;

    int value = 0;
    // Pushing a command runs its first closure, so `value` is 1 before the undo.
    editor.context().commands.push(std::make_unique<ClosureCommand>([&] { value = 1; }, [&] { value = 0; }));
    EXPECT_TRUE(key(Qt::Key_Z, Qt::ControlModifier));
    EXPECT_EQ(value, 0);
    EXPECT_TRUE(key(Qt::Key_Y, Qt::ControlModifier));
    EXPECT_EQ(value, 1);

    Viewport& view = editor.context().viewport;
    view.setSize({800, 600});
    EXPECT_TRUE(press(Qt::Key_E));
    // The zoom goes on in steps while the key is down, so the test waits for it to pass 1.1 and
    // doesn't expect an exact scale.
    EXPECT_TRUE(QTest::qWaitFor([&] { return view.scale() > 1.1; }));
    release(Qt::Key_E);
    const double scale = view.scale();
    // Long enough to notice a zoom that goes on after the release.
    QTest::qWait(60);
    EXPECT_EQ(view.scale(), scale);
    QPointF centre;
    // (400, 300) is the middle of the 800 by 600 view. It must still show the same document point,
    // since the keys zoom about the middle.
    view.toDocument({400, 300}, centre);
    EXPECT_NEAR(centre.x(), 400, 1e-6);
    EXPECT_NEAR(centre.y(), 300, 1e-6);

    orchestrator.setWorkspace(modeName(AppMode::cloud));
    key(Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(value, 1) << "the document isn't to be seen there";
}

TEST_F(Orchestrator, AnEditInTheMiddleOfADragTakesTheDragBack) {
    EditorForTests session;
    documents.editor = &session.editor;
    EditorContext& context = session.editor.context();
    int value = 0;
    context.commands.push(std::make_unique<ClosureCommand>([&] { value = 1; }, [&] { value = 0; }));
    bool isDragged = true;
    context.document.part<CanvasGesture>().active.set(true);
    // The second closure is what takes the drag back, so `isDragged` turning false shows that it
    // ran.
    session.editor.tools().base().edit().begin({}, [&] { isDragged = false; });
    key(Qt::Key_W);
    EXPECT_TRUE(isDragged) << "the view moves, and nothing is edited";
    // The first undo ends only the drag and leaves the command at 1; the second one undoes the
    // command.
    key(Qt::Key_Z, Qt::ControlModifier);
    EXPECT_FALSE(isDragged);
    EXPECT_EQ(value, 1) << "the drag was the latest step";
    key(Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(value, 0);
}

TEST_F(Orchestrator, AKeyThatOpensADialogIsNoLongerHeld) {
    EditorForTests session;
    documents.editor = &session.editor;
    const Viewport& view = session.editor.context().viewport;
    session.editor.context().viewport.setSize({800, 600});
    const KeyboardFilter filter(orchestrator);
    QWidget window;
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));
    QTest::keyPress(window.windowHandle(), Qt::Key_S);
    // Nobody lets S go in this test. The view must be moving before the dialog opens, or the
    // comparison at the end would prove nothing.
    EXPECT_TRUE(QTest::qWaitFor([&] { return view.transform().dy() < -20; }));
    QDialog dialog(&window);
    // An open dialog gets the keys from now on, and with them the release that would have stopped
    // the view.
    dialog.open();
    const QTransform before = view.transform();
    QTest::qWait(60);
    EXPECT_EQ(view.transform(), before);
}

TEST_F(Orchestrator, CollectsLayersInTheDocumentWhereTheKeyWentDown) {
    EditorForTests session, other;
    const auto collects = [](EditorForTests& of) {
        return of.editor.context().document.part<SelectionCollector>().isActive();
    };
    // Collecting has to end both by the release of its key and by releaseKeys(), which stands for
    // losing the keyboard.
    for (const bool isLetGo : {true, false}) {
        documents.editor = &session.editor;
        press(Qt::Key_QuoteLeft);
        EXPECT_TRUE(collects(session));
        // Another document comes to the front while the key is down. The release must still end
        // the collecting in the first one.
        documents.editor = &other.editor;
        if (isLetGo) release(Qt::Key_QuoteLeft);
        else orchestrator.releaseKeys();
        EXPECT_FALSE(collects(session));
    }
    // With Ctrl the collecting stays on. Neither the plain key nor releaseKeys() ends it, only the
    // same combination again.
    key(Qt::Key_QuoteLeft, Qt::ControlModifier);
    key(Qt::Key_QuoteLeft);
    orchestrator.releaseKeys();
    EXPECT_TRUE(collects(other)) << "until the same keys end it";
    key(Qt::Key_QuoteLeft, Qt::ControlModifier);
    EXPECT_FALSE(collects(other));
}

TEST_F(Orchestrator, GroupsTheSelectedLayers) {
    EditorForTests session;
    documents.editor = &session.editor;
    DocumentState& document = session.editor.context().document;
    document.layers.setDocument(LayerDocument{.width = 20, .height = 10});
    LayerGroups& groups = document.part<LayerGroups>();
    groups.put("eg_1", {1, 2});

    document.selection.setAll({2});
    key(Qt::Key_G, Qt::ControlModifier);
    EXPECT_EQ(groups.groupOfLayer(1), "eg_1") << "one layer is no group";
    document.selection.setAll({2, 3});
    key(Qt::Key_G, Qt::ControlModifier);
    // Layer 2 leaves "eg_1" for the new group along with 3; the last undo shows it back where it
    // was.
    EXPECT_EQ(groups.groupOfLayer(3), "eg_2");
    document.selection.select(3);
    key(Qt::Key_G, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_EQ(groups.groupOfLayer(3), std::nullopt);
    key(Qt::Key_Z, Qt::ControlModifier);
    // Undoing the ungrouping leaves both members of "eg_2" selected.
    EXPECT_EQ(document.selection.selectedIds(), (OrderedSet<int>{2, 3}));
    key(Qt::Key_Z, Qt::ControlModifier);
    // The second undo takes back the grouping itself, so "eg_1" is the only group left.
    EXPECT_EQ(groups.groups().size(), 1u);
    EXPECT_EQ(groups.groupOfLayer(2), "eg_1");
}

/// A list of the studio, in a workspace that shows it.
struct ListedThing {
    // The workspace where the list is on the screen.
    AppMode home;
    // The text that is clicked. It may differ from `thing`: the row "(unbound)" stands for the
    // package with the id "package".
    const char* row;
    const char* thing;  // as thingsOf() names it
    std::function<std::unique_ptr<Panel>(EditorContext&)> panel;
};

template <class List>
std::unique_ptr<Panel> makeList(EditorContext& session) {
    // Gives every kind of list the same signature, so that the table of the test can hold them
    // side by side.
    return std::make_unique<List>(session);
}

// Puts the names of everything that Delete might take into one list, so a comparison also shows
// when something else went, or more than one thing. This needs names that don't repeat across
// kinds, as fill() gives them.
QStringList thingsOf(EditorContext& session) {
    DocumentState& document = session.document;
    QStringList all;
    forEachLayer(document.layers.document()->rootLayers, [&](const LayerNode& layer) { all << layer.name; });
    for (const auto& expression : document.part<ExpressionList>().expressions()) all << expression.name;
    for (const auto& package : document.part<KeyPackageList>().packages()) all << package.id;
    for (const AnimationClip* clip : document.part<ClipStore>().allClips()) all << clip->name;
    const TrackerDataSet& data = document.part<MocapLibrary>().data();
    // The label is dereferenced unchecked, so each snapshot needs one.
    for (const TrackerFrame& snapshot : data.snapshots) all << *snapshot.label;
    for (const Recording& take : data.recordings) all << take.name();
    for (const TrackedKeyframe& keyframe : data.keyframes) all << keyframe.tracking.name;
    return all;
}

// Makes at least two of each kind, so that a deletion too many shows up as a missing neighbour.
void fill(EditorContext& session) {
    DocumentState& document = session.document;
    document.layers.setDocument(LayerDocument{.width = 20, .height = 10});
    for (const auto& [id, name] : {std::pair(1, "Ear"), {2, "Nose"}, {3, "Eye"}})
        document.layers.insertLayer(std::make_unique<ImageLayer>(LayerFields{.id = id, .name = name}), std::nullopt, 0);
    // Nose is what Delete takes in a workspace with layers when no list row comes before it.
    document.selection.select(2);
    for (const char* name : {"Smile", "Pout"}) document.part<ExpressionList>().add({.id = name, .name = name});
    // The first package has no keys, which is why its row reads "(unbound)".
    document.part<KeyPackageList>().replaceAll({{.id = "package"}, {.id = "other", .keys = {"x"}}});
    // The clips belong to layer 3, which the Delete test doesn't remove, so they don't vanish
    // along with a layer.
    for (const char* name : {"Nod", "Wink"}) document.part<ClipStore>().add({.id = name, .name = name, .layerId = 3});
    const QByteArray frames = writeVFramesFile(std::vector<TrackerFrame>{{.time = 0}, {.time = 5000}});
    const auto keyframe = [](const char* id) { return TrackedKeyframe{.id = id, .tracking = {.id = id, .name = id}}; };
    // Both snapshots have the time 3, so a deletion that looked for the time alone couldn't tell
    // them apart.
    document.part<MocapLibrary>().replaceAll({.snapshots = {{.time = 3, .label = "Grin"}, {.time = 3, .label = "Gape"}},
                                              .recordings = {Recording("Talk", frames), Recording("Sing", frames)},
                                              .keyframes = {keyframe("Mocap 1"), keyframe("Mocap 2")}});
}

/// Each list is clicked, then Delete is pressed there and in all other workspaces.
TEST_F(Orchestrator, DeleteTakesWhatIsHighlightedOnTheScreen) {
    using enum AppMode;
    const ListedThing lists[] = {
        {image, "Ear", "Ear", makeList<LayersPanel>},
        {image, "Smile", "Smile", makeList<KeyframesPanel>},
        {rig, "Smile", "Smile", makeList<ExpressionPanel>},
        {rig, "Mocap 1", "Mocap 1", makeList<ExpressionPanel>},
        {rig, "Smile", "Smile", makeList<KeyPanel>},
        {rig, "Smile", "Smile", makeList<RigBrowser>},
        {rig, "(unbound)", "package", makeList<RigBrowser>},
        {rig, "Grin", "Grin", makeList<RigBrowser>},
        {rig, "Talk", "Talk", makeList<RigBrowser>},
        {rig, "Nod", "Nod", makeList<RigBrowser>},
        {physical, "Talk", "Talk", makeList<MocapLibraryPanel>},
        {physical, "Mocap 1", "Mocap 1", makeList<MocapKeyframeList>},
        {stage, "Talk", "Talk", makeList<MocapLibraryPanel>},
    };
    for (const ListedThing& list : lists) {
        for (const AppMode next : enumMembers<AppMode>()) {
            SCOPED_TRACE(QStringLiteral("%1 in %2, then %3").arg(list.row, modeName(list.home), modeName(next)).toStdString());
            // A new session for each pair of workspaces, so that no deletion or click carries over
            // to the next round.
            EditorForTests session;
            EditorContext& context = session.editor.context();
            documents.editor = &session.editor;
            fill(context);
            orchestrator.setWorkspace(modeName(list.home));
            const std::unique_ptr<Panel> panel = list.panel(context);
            ShownPanel shown(*panel, {1400, 800});
            ASSERT_TRUE(shown.press(list.row));
            // Hidden before the workspace changes, as its highlighted row is no longer on the
            // screen there.
            if (next != list.home) panel->hide();
            orchestrator.setWorkspace(modeName(next));

            // At home the clicked thing goes. In the other of image and rig it is the selected
            // layer: Ear if its row was clicked, otherwise Nose. Elsewhere nothing goes. With Grin
            // clicked in rig, for example, image loses Nose and stage loses nothing.
            QStringList left = thingsOf(context);
            if (next == list.home) left.removeOne(list.thing);
            else if (next == image || next == rig) left.removeOne(list.thing == QLatin1StringView("Ear") ? "Ear" : "Nose");
            // `left` lacks one thing at most, so the second and third press must not go on to a
            // neighbour or to the selected layer.
            for (int press = 0; press < 3; ++press) {
                key(Qt::Key_Delete);
                shown.settle();
                EXPECT_EQ(thingsOf(context), left);
            }
            // The session ends with this round, but the orchestrator lives on and would find a
            // dangling pointer.
            documents.editor = nullptr;
        }
    }
}

TEST_F(Orchestrator, EditsLayersOnlyWhereTheyAreInSight) {
    for (const AppMode workspace : enumMembers<AppMode>()) {
        EditorForTests session;
        EditorContext& context = session.editor.context();
        documents.editor = &session.editor;
        fill(context);
        context.document.selection.setAll({2, 3});
        // Gives Ctrl+V something to paste, so that it could change the layers if it wrongly ran.
        session.editor.layerEdits().copyLayer();
        orchestrator.setWorkspace(modeName(workspace));
        const QStringList before = thingsOf(context);
        for (const Qt::Key edit : {Qt::Key_X, Qt::Key_V, Qt::Key_A, Qt::Key_G, Qt::Key_BracketLeft, Qt::Key_BracketRight})
            key(edit, Qt::ControlModifier);
        SCOPED_TRACE(modeName(workspace).data());
        const bool isInSight = workspace == AppMode::image || workspace == AppMode::rig;
        // Names and selection must both change where layers are in sight, and both stay as they
        // were elsewhere.
        EXPECT_EQ(thingsOf(context) != before, isInSight);
        EXPECT_EQ(context.document.selection.selectedIds() != (OrderedSet<int>{2, 3}), isInSight);
        documents.editor = nullptr;
    }
}

TEST_F(Orchestrator, UndoAndRedoAskTheToolFirst) {
    // Returning true means that the tool took the step, and the document's command stack is then
    // left alone. The reference lets the test switch this after the editor owns the tool.
    struct OpenTool final : CanvasTool {
        explicit OpenTool(bool& isOpen) : isOpen(isOpen) {}
        bool undo() override { return isOpen; }
        bool redo() override { return isOpen; }
        bool& isOpen;
    };
    // The editor shares the fixture's active tool, so setTool() on the orchestrator also decides
    // which canvas tool is asked.
    EditorForTests session(&tool);
    documents.editor = &session.editor;
    bool isOpen = false;
    session.editor.tools().add(AppTool::mesh, std::make_unique<OpenTool>(isOpen));
    orchestrator.setWorkspace("Image");
    orchestrator.setTool(AppTool::mesh);
    int value = 0;
    session.editor.context().commands.push(std::make_unique<ClosureCommand>([&] { value = 1; }, [&] { value = 0; }));
    // `value` starts at 1. While the tool is open, undo leaves it there, and once it is closed
    // undo makes it 0; redo then goes the same way back to 1.
    for (const Qt::Key step : {Qt::Key_Z, Qt::Key_Y}) {
        const int before = value;
        isOpen = true;
        key(step, Qt::ControlModifier);
        EXPECT_EQ(value, before);
        isOpen = false;
        key(step, Qt::ControlModifier);
        EXPECT_NE(value, before);
    }
    documents.editor = nullptr;
}

TEST_F(Orchestrator, KeysInTheStagesOwnWindowMeanTheStage) {
    EditorForTests session;
    documents.editor = &session.editor;
    int value = 0, onStage = 0;
    session.editor.context().commands.push(std::make_unique<ClosureCommand>([&] { value = 1; }, [&] { value = 0; }));
    orchestrator.setWorkspace("Rig");
    // Counts only undo, and returns true for it because the raised counter isn't 0; other actions
    // are left to the orchestrator.
    orchestrator.setStageEdits([&](AppAction action) { return action == AppAction::undo && ++onStage; });
    bool hasKeys = true;
    // Asked again for each key, so changing `hasKeys` is enough to move the keys from one window
    // to the other.
    orchestrator.setStageWindow([&] { return hasKeys; });
    key(Qt::Key_Z, Qt::ControlModifier);
    key(Qt::Key_F);
    // Held without a release, because isHeld() is true only in between. In the stage's window W
    // moves the light, while it moves the view of a document elsewhere.
    press(Qt::Key_W);
    EXPECT_TRUE(orchestrator.isHeld(AppAction::lightMoveUp));
    release(Qt::Key_W);
    // The stage took the undo, so the document's command stays done, and F chose no tool although
    // the main window shows Rig.
    EXPECT_EQ(onStage, 1);
    EXPECT_EQ(value, 1);
    EXPECT_EQ(tool.value(), AppTool::select);

    // The same keys now mean the workspace of the main window: the undo reaches the document, and
    // F chooses the ffd tool.
    hasKeys = false;
    key(Qt::Key_Z, Qt::ControlModifier);
    key(Qt::Key_F);
    EXPECT_EQ(onStage, 1);
    EXPECT_EQ(value, 0);
    EXPECT_EQ(tool.value(), AppTool::ffd);
}

TEST(ViewKeyTicker, MovesAtTheSameSpeedInEveryDirection) {
    Viewport view;
    view.setSize({800, 600});
    OrderedSet<int> held{int(AppAction::viewPanUp), int(AppAction::viewPanLeft)};
    // Reads `held` by reference, so assigning a new set below changes which keys the ticker finds
    // down.
    ViewKeyTicker ticker([&](AppAction action) { return held.contains(int(action)); }, [&] { return &view; });
    ticker.step(0.1);
    // A step of 0.1 covers 90 in total. With two directions each gets 90 / √2, about 63.6, so a
    // diagonal isn't faster than a straight move.
    EXPECT_NEAR(view.transform().dx(), 90 / std::sqrt(2), 1e-9);
    EXPECT_NEAR(view.transform().dy(), 90 / std::sqrt(2), 1e-9);
    held = {int(AppAction::viewZoomOut)};
    ticker.step(1);
    // A whole step of 1 divides the scale by 3. The view started at 1, as moving it didn't change
    // the scale.
    EXPECT_NEAR(view.scale(), 1.0 / 3, 1e-12);
}

}  // namespace
}  // namespace quillo
