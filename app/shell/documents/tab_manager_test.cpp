/*
 * Runs the tab manager against real loaders, savers and files in a temporary folder, with the
 * user's answers scripted in advance. A Studio stands for one run of the app with its own
 * in-memory database, so only files on disk carry over from one Studio to the next. A test queues
 * answers in the dialogs, starts tasks on the tabs and either finishes them at once or holds them
 * to let something else happen in between. Letting a Studio go out of scope without saving plays
 * the crash that leaves an autosave behind. An unexpected question throws, so an empty queue also
 * asserts that nothing is asked.
 */
#include "app/shell/documents/tab_manager.h"

#include <deque>

#include <QCoroTask>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <gmock/gmock.h>

#include "app/base/files.h"
#include "app/base/slow_drives.h"
#include "app/base/task_testing.h"
#include "app/document/open/artwork_opener.h"
#include "app/document/project/document_file_state.h"
#include "app/document/project/file_names.h"
#include "app/document/project/layer_clipboard.h"
#include "app/document/project/project_records.h"
#include "app/document/saving/damaged_texture_testing.h"
#include "app/document/saving/project_loader.h"
#include "app/document/saving/project_saver.h"
#include "app/document/tabs/file_kinds.h"
#include "app/engine/bindings/built_engine_testing.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/context/cover_renderer.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/files/bundle/project_sections.h"
#include "app/notices/background_task_tracker.h"
#include "app/notices/status_line.h"
#include "app/rig/mesh/mesh_notices.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/migrations.h"
#include "app/settings/database/preferences_store.h"
#include "app/shell/documents/hanging_folder_testing.h"
#include "app/shell/documents/runtime_model_job.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/link/phone_link_service.h"
#include "app/tracker/link/tracker_service.h"
#include "native/imaging/psd/psd_writer_testing.h"

namespace quillo {

using testing::HasSubstr;
using Vantor::Psd::solidLayer;
using Vantor::Psd::TemporaryFile;
using Vantor::Psd::TestFile;

namespace {

/// Answers as the test says; fails for questions that it didn't expect.
struct ScriptedDialogs final : DocumentDialogs {
    // Used from the front, one for each question. An empty string stands for a dialog that was
    // cancelled.
    std::deque<QString> savePaths;
    std::deque<QString> artwork;
    std::deque<UnsavedAnswer> unsaved;
    // Runs before the answer is taken from `unsaved`, so the queue still counts the question being
    // asked. With three answers scripted, its size is 3, 2 and 1 during the three questions.
    std::function<void()> whileAskingUnsaved = [] {};
    std::deque<RecoveryAnswer> recovery;
    std::deque<ReplaceAnswer> replace;
    // Not a queue: the same options answer every question until the test sets others.
    std::optional<BundleSaveOptions> options;
    // Here `save` puts the pictures or takes into the file after all, `discard` leaves them out
    // and `cancel` writes nothing.
    std::deque<UnsavedAnswer> leaveOut;
    // Tells of the latest recovery question only; each one overwrites it.
    bool wasStale = false;
    SaveFileSuggestion suggested;

    template <class Answer>
    static Answer next(std::deque<Answer>& answers) {
        // Without this check, front() on an empty deque would be undefined behaviour instead of a
        // failed test.
        if (answers.empty()) throw std::logic_error("an unexpected question");
        const Answer answer = answers.front();
        answers.pop_front();
        return answer;
    }
    Task<QString> pickSaveFile(SaveFileSuggestion suggestion) override {
        // Noted before an answer is taken, so that tests can check the suggested name and folder
        // even when the dialog is then cancelled.
        suggested = suggestion;
        co_return next(savePaths);
    }
    Task<QStringList> pickProjects() override { co_return QStringList(); }
    Task<QString> pickArtwork() override { co_return next(artwork); }
    Task<std::optional<BundleSaveOptions>> askSaveOptions() override { co_return options; }
    Task<UnsavedAnswer> askLeaveOut(QString) override { co_return next(leaveOut); }
    Task<UnsavedAnswer> askUnsaved(QString) override {
        whileAskingUnsaved();
        co_return next(unsaved);
    }
    Task<ReplaceAnswer> askReplace(QString) override { co_return next(replace); }
    Task<RecoveryAnswer> promptRecovery(QString, RecoveryCandidate candidate) override {
        wasStale = candidate.isStale;
        co_return next(recovery);
    }
};

/// One run of the app.
struct Studio {
    // The members are all built before this body runs, so `preferences` and `tabs` are constructed
    // on a database that has no tables yet. Their constructors must not count on any.
    Studio() {
        migrateAppDatabase(database);
        addRecordSections(sections);
    }
    void open(const QString& path) { finish(tabs.openPaths({path})); }
    // Looked up anew on each call, so this and the helpers below follow the tab in front. A
    // reference that is kept stays with the tab it came from.
    DocumentState& document() { return tabs.current()->context().document; }
    DocumentFileState& files() { return document().part<DocumentFileState>(); }
    // The top left pixel of the selected layer. Without a layer or image it gives 0, which is
    // fully transparent and so can't equal a qRgb() colour, whose alpha is 255.
    QRgb color() {
        const std::optional<int> layer = tabs.current()->view().primarySelectedLayer();
        const QImage* image = layer ? tabs.current()->view().layerImage(*layer) : nullptr;
        return image ? image->pixel(0, 0) : 0;
    }
    // Sets the offset itself, not a step from the last one: 5 and then 6 ends at 6, not 11. A
    // layer must be selected. The document is marked as modified by hand here.
    void moveLayer(double x) {
        document().layers.looks().offsetOf(*document().selection.firstId()).set({x, 0});
        files().markModified();
    }
    double layerX() { return document().layers.looks().offsetOf(*document().selection.firstId()).value().x(); }

    // The members stand in the order in which they need each other. They are destroyed in reverse,
    // so `tabs`, the last one, goes while the services that it refers to still exist.
    AppDatabase database{QStringLiteral(":memory:")};
    PreferencesStore preferences{database};
    BackgroundTaskTracker tasks;
    NoticeCentre notices;
    StatusLine status{notices};
    EngineWorkerService workers{builtEnginePath()};
    ProjectSections sections;
    LayerClipboard clipboard;
    QuietWorkspace workspace;
    ActiveTool tool;
    ArtworkOpener artwork{workers, preferences, &notices};
    ProjectLoader loader{sections, workers, preferences, &notices};
    // No cover renderer; the test for two saves at once makes a saver of its own that has one.
    ProjectSaver saver{sections, nullptr};
    ScriptedDialogs dialogs;
    PhoneLinkService phone;
    // `tabs` is declared further down, so the function may only be called once the Studio is
    // complete. It asks for the library of whichever document is in front at that moment.
    MocapStoreService libraries{[this] { return &document().part<MocapLibrary>(); }};
    TrackerService recorder{phone, libraries};
    TabManager tabs{{.session = {.core = builtEngine().core,
                                 .engine = builtEngine().engine,
                                 .workers = workers,
                                 .sections = sections,
                                 .clipboard = clipboard,
                                 .workspace = workspace,
                                 .tool = &tool},
                     .artwork = artwork,
                     .loader = loader,
                     .saver = saver,
                     .dialogs = dialogs,
                     .preferences = preferences,
                     .database = database,
                     .tasks = tasks,
                     .status = status,
                     .notices = notices,
                     .recorder = &recorder}};
};

// Gives each test a fresh folder with a small piece of artwork in it. The paths are members and so
// are ready before the constructor body copies the file there.
struct TabManagerTest : testing::Test {
    TabManagerTest() {
        TestFile file{.width = 80, .height = 70};
        // The plain red is what color() is compared with, to tell that the pixels really were
        // loaded.
        file.layers = {solidLayer("face", {5, 10, 65, 70}, 200, 0, 0)};
        const TemporaryFile written(file);
        // The copy gets the name face.psd, from which the tests expect the title "face" and the
        // suggested name face.qilproject.
        QFile::copy(QString::fromStdString(written.path.string()), artwork);
    }
    /// Saves the artwork as a project, with its layer moved by 5.
    void makeProject() {
        // This Studio ends with the function, so whoever opens the project later reads it from
        // disk, with the layer at 5. A failed ASSERT leaves only this helper, not the test that
        // called it.
        Studio studio;
        studio.open(artwork);
        studio.moveLayer(5);
        studio.dialogs.savePaths = {project};
        finish(studio.tabs.save());
        ASSERT_TRUE(QFile::exists(project));
    }
    /// An edit that a crash leaves in the autosave.
    void leaveAutosave(double x) {
        // Needs makeProject() first. The Studio ends without saving, so the project keeps its old
        // offset and only the autosave has `x`.
        Studio studio;
        studio.open(project);
        studio.moveLayer(x);
        // runOnce() gives the number of documents written: 1 for the change, then 0 because
        // nothing has changed since.
        EXPECT_EQ(valueOf(studio.tabs.autosaves().runOnce()), 1);
        EXPECT_EQ(valueOf(studio.tabs.autosaves().runOnce()), 0) << "nothing new";
        ASSERT_TRUE(QFile::exists(autosave));
    }

    // Declared before the paths that are built from it. It belongs to the fixture, so it outlives
    // the Studios in a test's body.
    QTemporaryDir folder;
    const QString artwork = folder.filePath(QStringLiteral("face.psd"));
    const QString project = folder.filePath(QStringLiteral("face.qilproject"));
    const QString autosave = autosavePathOf(project);
};

}  // namespace

// Upper and lower case count the same, and only the extension of the last path component matters:
// in "/missing.png/face" the dot belongs to a folder, so the kind is `other`. A folder is
// recognised as it exists on disk.
TEST(FileKinds, GoByTheExtension) {
    const QTemporaryDir folder;
    const std::pair<QString, OpenedKind> cases[] = {
        {QStringLiteral("/a/face.QILPROJECT"), OpenedKind::project},
        {QStringLiteral("C:\\a\\old.vntr"), OpenedKind::project},
        {QStringLiteral("face.Psd"), OpenedKind::psd},
        {QStringLiteral("a.b/face.jpeg"), OpenedKind::image},
        {QStringLiteral("face.tar"), OpenedKind::other},
        {QStringLiteral("/missing.png/face"), OpenedKind::other},
        {folder.path(), OpenedKind::folder},
    };
    for (const auto& [path, kind] : cases) EXPECT_EQ(bundleFileKindOf(path), kind) << path.toStdString();
}

// Follows one document through a cancelled save, a save during which it changes, a second run that
// reads it back, and the rules for a project that is open already.
TEST_F(TabManagerTest, SavesArtworkAsAProjectAndOpensIt) {
    Studio studio;
    studio.open(artwork);
    EXPECT_EQ(studio.tabs.tabs().size(), 1u) << "into the empty tab";
    studio.moveLayer(5);
    // Two answers for two saves: the first is cancelled and must leave the document modified, the
    // second picks the project.
    studio.dialogs.savePaths = {QString(), project};
    finish(studio.tabs.save());
    EXPECT_EQ(studio.dialogs.suggested.name, QStringLiteral("face.qilproject"));
    EXPECT_EQ(studio.dialogs.suggested.folder, folder.path());
    EXPECT_TRUE(studio.files().isModified()) << "cancelled";

    // The task is held instead of finished, so that the layer can move while the save is shown as
    // running.
    Task<> saving = studio.tabs.save();
    ASSERT_TRUE(QTest::qWaitFor([&] { return studio.tasks.tasks().size() == 1; }));
    // Too late for the file, which gets 5, as `next` reads below. The save must therefore not
    // clear the modified mark, or the move to 6 would be lost without a question.
    studio.moveLayer(6);
    EXPECT_EQ(studio.tasks.tasks()[0].label, QStringLiteral("Saving project…"));
    finish(std::move(saving));
    EXPECT_TRUE(studio.tasks.tasks().empty());
    EXPECT_EQ(studio.files().path(), project);
    EXPECT_TRUE(studio.files().isModified()) << "moved on while the file was written";
    EXPECT_TRUE(valueOf(studio.files().needsAutosave()));

    Studio next;
    next.open(project);
    EXPECT_EQ(next.color(), qRgb(200, 0, 0));
    EXPECT_EQ(next.layerX(), 5);
    EXPECT_FALSE(next.files().isModified());
    EXPECT_EQ(next.files().projectId, studio.files().projectId);
    EXPECT_EQ(next.tabs.tabs()[0]->title, QStringLiteral("face"));
    // The database is new with this Studio, so the one row comes from opening the project here and
    // not from the save above.
    const QList<DatabaseRow> recent = next.database.select("select * from recent_projects");
    ASSERT_EQ(recent.size(), 1);
    EXPECT_EQ(recent[0][QStringLiteral("path")].toString(), project);

    // The only tab holds the project and isn't empty, so the artwork gets a second one. Opening
    // the project again just brings tab 0 to the front.
    next.open(artwork);
    EXPECT_EQ(next.tabs.tabs().size(), 2u);
    next.open(project);
    EXPECT_EQ(next.tabs.tabs().size(), 2u) << "it is open already";
    EXPECT_EQ(next.tabs.currentIndex(), 0);

    // Goes round: from tab 0 of two, the previous one is tab 1. showNext() below goes from 1 back
    // to 0 in the same way.
    finish(next.tabs.showPrevious());
    EXPECT_EQ(next.tabs.currentIndex(), 1);
    // The artwork may not be saved over a project that another tab has open, or two tabs would
    // write to one file.
    next.dialogs.savePaths = {project};
    finish(next.tabs.save());
    EXPECT_THAT(next.status.text().toStdString(), HasSubstr("face is open in another tab"));
    finish(next.tabs.showNext());
    finish(next.tabs.closeCurrent());
    EXPECT_EQ(next.tabs.tabs().size(), 1u);
    EXPECT_EQ(next.files().path(), QString()) << "the artwork stays";
}

// A new project gets its file at once, with or without artwork. One that has none yet takes the
// next picture that is opened while it is in front.
TEST_F(TabManagerTest, BeginsAProjectWithArtwork) {
    Studio studio;
    studio.dialogs.savePaths = {project};
    studio.dialogs.artwork = {artwork};
    finish(studio.tabs.newProject());
    EXPECT_EQ(studio.dialogs.suggested.name, QStringLiteral("Untitled.qilproject"));
    EXPECT_EQ(studio.tabs.tabs().size(), 1u);
    EXPECT_EQ(studio.files().path(), project);
    EXPECT_FALSE(studio.files().isModified());

    const QString other = folder.filePath(QStringLiteral("other.qilproject"));
    studio.dialogs.savePaths = {other};
    // No artwork is picked, yet the project is created in its own tab and can be opened from disk
    // later.
    studio.dialogs.artwork = {QString()};
    finish(studio.tabs.newProject());
    EXPECT_EQ(studio.tabs.currentIndex(), 1);
    EXPECT_EQ(studio.files().path(), other) << "it waits for its artwork";

    Studio next;
    next.open(project);
    EXPECT_EQ(next.color(), qRgb(200, 0, 0));
    next.open(other);
    EXPECT_EQ(next.tabs.tabs().size(), 2u);
    QImage picture(3, 2, QImage::Format_ARGB32);
    // Green, so that color() can't mistake it for the red artwork of the first project.
    picture.fill(qRgb(0, 200, 0));
    const QString path = folder.filePath(QStringLiteral("hat.png"));
    ASSERT_TRUE(picture.save(path));
    // The picture goes into the waiting project: there is no third tab, the path stays, and the
    // project is saved with it, so nothing is left modified.
    next.open(path);
    EXPECT_EQ(next.tabs.tabs().size(), 2u);
    EXPECT_EQ(next.color(), qRgb(0, 200, 0));
    EXPECT_EQ(next.files().path(), other);
    EXPECT_FALSE(next.files().isModified());
}

// A change of the working resolution in the middle of the import must neither stop the new project
// nor make it forget its path.
TEST_F(TabManagerTest, ANewProjectKeepsItsPlaceWhenTheResolutionChanges) {
    Studio studio;
    studio.dialogs.savePaths = {project};
    studio.dialogs.artwork = {artwork};
    Task<> beginning = studio.tabs.newProject();
    // Looks for an empty list first, since there is no task to look at before the import begins.
    const auto isImporting = [&] {
        const auto& tasks = studio.tasks.tasks();
        return !tasks.empty() && tasks[0].label.startsWith(QStringLiteral("Importing"));
    };
    ASSERT_TRUE(QTest::qWaitFor(isImporting));
    studio.preferences.setValue(preferences::kWorkingResolution, Json("2"));
    finish(std::move(beginning));
    EXPECT_EQ(studio.files().path(), project);
    // The new resolution may arrive only after newProject() has ended, so it is waited for rather
    // than checked at once.
    EXPECT_TRUE(QTest::qWaitFor([&] { return studio.document().layers.workingResolution() == 2; }));
}

// Warnings are raised on a part of the document; the tab manager's documents must pass them on to
// the notices that the user sees.
TEST_F(TabManagerTest, TellsWhatAMeshRefused) {
    Studio studio;
    studio.document().part<MeshNotices>().warning.notify(QStringLiteral("too fine"));
    ASSERT_EQ(studio.notices.notices().size(), 1u);
    EXPECT_EQ(studio.notices.notices()[0].message, QStringLiteral("too fine"));
}

TEST_F(TabManagerTest, TellsWhenAProjectCantBeSaved) {
    Studio studio;
    studio.open(artwork);
    studio.moveLayer(5);
    // The folder "missing" is never created, so the write has to fail. The document must then stay
    // modified and without a path, as if no place had been picked.
    studio.dialogs.savePaths = {folder.filePath(QStringLiteral("missing/face.qilproject"))};
    finish(studio.tabs.save());
    EXPECT_THAT(studio.status.text().toStdString(), HasSubstr("Could not save: "));
    EXPECT_TRUE(studio.files().isModified());
    EXPECT_EQ(studio.files().path(), QString());
}

// A save may be asked for while a recovery or a reload is still under way. It must wait for that
// and then write the result, not be dropped.
TEST_F(TabManagerTest, SavesWhateverIsOnItsWay) {
    makeProject();
    leaveAutosave(9);
    Studio studio;
    studio.dialogs.recovery = {RecoveryAnswer::restore};
    std::optional<Task<>> saving;
    // Listens to the empty tab, which works because the project opens into that same tab. The
    // restored autosave marks it as modified, and the save starts right there, inside the opening.
    // `saving` makes sure that later notifications don't start another.
    const Subscription recovered = studio.files().listen([&] {
        if (!saving && studio.files().isModified()) saving = studio.tabs.save();
    });
    studio.open(project);
    // If the listener never fired, there would be no task to take from the optional below.
    ASSERT_TRUE(saving);
    finish(std::move(*saving));
    EXPECT_FALSE(studio.files().isModified());

    studio.moveLayer(7);
    // The new resolution makes the tab read its pixels again, so this save starts while the
    // document is loading.
    studio.preferences.setValue(preferences::kWorkingResolution, Json("2"));
    ASSERT_TRUE(studio.tabs.current()->isLoading()) << "the pixels are read again";
    finish(studio.tabs.save());
    EXPECT_FALSE(studio.files().isModified());
}

// A draft that a tool holds isn't in the document yet, so the document counts as unmodified.
// Closing must ask all the same.
TEST_F(TabManagerTest, AsksAboutWhatAToolHasDrawn) {
    struct Pencil final : CanvasTool {
        explicit Pencil(DocumentFileState& files) : files(files) {}
        bool hasDraft() const override { return isDrawn; }
        Task<> commitDraft() override {
            isDrawn = false;
            // Marks the document as the draft enters it, so that the save which follows has
            // something to write.
            files.markModified();
            co_return;
        }
        DocumentFileState& files;
        bool isDrawn = true;
    };
    makeProject();
    Studio studio;
    studio.open(project);
    auto made = std::make_unique<Pencil>(studio.files());
    // Taken before the tool is handed over. Moving the unique_ptr passes on ownership but not the
    // object, so the reference stays valid.
    Pencil& pencil = *made;
    studio.tabs.current()->tools().add(AppTool::ffd, std::move(made));
    studio.tool.set(AppTool::ffd);
    ASSERT_FALSE(studio.files().isModified());
    // prepareToClose() removes no tab, so the same draft can be asked about three times.
    // Cancelling and discarding leave it uncommitted; only saving commits it and then writes the
    // document.
    studio.dialogs.unsaved = {UnsavedAnswer::cancel};
    EXPECT_FALSE(valueOf(studio.tabs.prepareToClose()));
    studio.dialogs.unsaved = {UnsavedAnswer::discard};
    EXPECT_TRUE(valueOf(studio.tabs.prepareToClose()));
    EXPECT_TRUE(pencil.isDrawn);
    studio.dialogs.unsaved = {UnsavedAnswer::save};
    EXPECT_TRUE(valueOf(studio.tabs.prepareToClose()));
    EXPECT_FALSE(pencil.isDrawn);
    EXPECT_FALSE(studio.files().isModified());
}

// Artwork without a project has no place for an autosave. The user is told so once for each
// document, and only when there is something to lose.
TEST_F(TabManagerTest, TellsOnceThatArtworkIsNotAutosaved) {
    Studio studio;
    studio.open(artwork);
    studio.preferences.setValue(preferences::kAutosaveEnabled, false);
    // Started while the preference is off, the service must stay off but still follow the
    // preference when it changes.
    studio.tabs.autosaves().start();
    EXPECT_FALSE(studio.tabs.autosaves().isOn());
    studio.preferences.setValue(preferences::kAutosaveEnabled, true);
    EXPECT_TRUE(studio.tabs.autosaves().isOn()) << "at once";
    // The expected counts: 0 while nothing is changed, 1 after the first move, and still 1 after
    // the second, as this document was told about already.
    for (const std::size_t notices : {0, 1, 1}) {
        finish(studio.tabs.autosaves().runOnce());
        EXPECT_EQ(studio.notices.notices().size(), notices);
        studio.moveLayer(5);
    }
    // Gets a tab and a document of its own, so the count goes from 1 to 2.
    studio.open(artwork);
    studio.moveLayer(5);
    finish(studio.tabs.autosaves().runOnce());
    EXPECT_EQ(studio.notices.notices().size(), 2u) << "another document";
}

// A file that can't be opened must not stop the ones after it. The notice about empty.psd stands
// first in the list although the file was passed second.
TEST_F(TabManagerTest, TellsOfEachFileThatIsRefused) {
    const QString text = folder.filePath(QStringLiteral("notes.qilproject"));
    const QString empty = folder.filePath(QStringLiteral("empty.psd"));
    writeFileReplacing(text, "a text");
    writeFileReplacing(empty, "");
    Studio studio;
    finish(studio.tabs.openPaths({text, empty}));
    ASSERT_EQ(studio.notices.notices().size(), 2u);
    EXPECT_THAT(studio.notices.notices()[0].message.toStdString(), HasSubstr("empty.psd"));
    EXPECT_THAT(studio.notices.notices()[1].message.toStdString(), HasSubstr("notes.qilproject"));
}

// Both saves need the one renderer. If they took turns in it, neither would ever be ready.
TEST_F(TabManagerTest, TwoDocumentsAreSavedAtOnce) {
    /// Has room for the pictures of one document.
    struct Covers final : CoverRenderer {
        // True only when the same source was prepared the time before. For A, A it gives false,
        // then true; for A, B, A, B it gives false each time, so one document must be finished
        // before the next begins.
        bool prepare(LayerViewSource& source, QSize) override { return std::exchange(prepared, &source) == &source; }
        QImage render(LayerViewSource&, QSize) override { return {}; }
        const LayerViewSource* prepared = nullptr;
    };
    Studio studio;
    studio.open(artwork);
    studio.open(artwork);
    Covers covers;
    ProjectSaver saver(studio.sections, &covers);
    const auto& tabs = studio.tabs.tabs();
    // The tasks are declared after `covers` and `saver` and so are destroyed before them.
    const Task<> first = saver.saveDocumentToPath(tabs[0]->editor, project);
    const Task<> second = saver.saveDocumentToPath(tabs[1]->editor, folder.filePath(QStringLiteral("b.qilproject")));
    // qWaitFor gives up after its timeout, so two saves that block each other show up as a failure
    // and not as a test that hangs.
    EXPECT_TRUE(QTest::qWaitFor([&] { return first.isReady() && second.isReady(); }));
}

/// Its drive may have been taken out.
TEST_F(TabManagerTest, AProjectThatIsGoneDoesNotStandForOthers) {
    makeProject();
    Studio studio;
    studio.open(project);
    // Only the file goes; its tab is still open and keeps the path.
    ASSERT_TRUE(QFile::remove(project));
    studio.open(artwork);
    const QString other = folder.filePath(QStringLiteral("other.qilproject"));
    // The first place belongs to the open tab, though no file lies there now, so the save is
    // refused. The document stays without a path, and the next save asks again and gets `other`.
    studio.dialogs.savePaths = {project, other};
    finish(studio.tabs.save());
    EXPECT_EQ(studio.files().path(), QString()) << "that tab will save there again";
    finish(studio.tabs.save());
    EXPECT_EQ(studio.files().path(), other);
}

// Discarding opens the project as saved, at 5, and deletes the autosave. Restoring gives 9, counts
// as modified, and keeps the autosave, since the project file doesn't have the change yet.
TEST_F(TabManagerTest, OffersWhatACrashLeft) {
    makeProject();
    struct Case {
        RecoveryAnswer answer;
        double x;
        bool isKept;
    };
    for (const Case& expected : {Case{RecoveryAnswer::discard, 5, false}, Case{RecoveryAnswer::restore, 9, true}}) {
        // Made anew for each round, because discarding deletes it.
        leaveAutosave(9);
        Studio studio;
        studio.dialogs.recovery = {expected.answer};
        studio.open(project);
        EXPECT_EQ(studio.layerX(), expected.x);
        EXPECT_EQ(studio.color(), qRgb(200, 0, 0)) << "the autosave has no textures of its own";
        EXPECT_EQ(studio.files().path(), project);
        EXPECT_EQ(studio.files().isModified(), expected.answer == RecoveryAnswer::restore);
        EXPECT_EQ(QFile::exists(autosave), expected.isKept);
        EXPECT_FALSE(studio.dialogs.wasStale);
        // A restored autosave is still there. Left in place, it would bring up an unscripted
        // question in whatever opens the project next.
        QFile::remove(autosave);
    }
}

// An autosave leaves the pictures out as long as another file has them. When those files vanish,
// it must be written again with the pictures, even though the document hasn't changed.
TEST_F(TabManagerTest, AnAutosaveBringsBackAProjectThatIsGone) {
    makeProject();
    {
        Studio studio;
        studio.open(project);
        studio.moveLayer(9);
        EXPECT_EQ(valueOf(studio.tabs.autosaves().runOnce()), 1);
        // Both have to go, since either could still supply the pictures.
        ASSERT_TRUE(QFile::remove(project) && QFile::remove(artwork));
        EXPECT_EQ(valueOf(studio.tabs.autosaves().runOnce()), 1) << "now with the pictures";
        EXPECT_EQ(valueOf(studio.tabs.autosaves().runOnce()), 0);
    }
    Studio next;
    next.dialogs.recovery = {RecoveryAnswer::restore};
    // Opens the autosave file itself. The save below goes to the project's old path without
    // asking, for no path is scripted and a question would throw.
    next.open(autosave);
    EXPECT_EQ(next.layerX(), 9);
    EXPECT_EQ(next.color(), qRgb(200, 0, 0));
    finish(next.tabs.save());
    EXPECT_TRUE(QFile::exists(project));
}

// "Later" must neither delete an autosave nor let a newer one overwrite it. Here two pile up, and
// they are offered in turn until each is settled.
TEST_F(TabManagerTest, AsksAgainAboutAnAutosaveThatGotNoAnswer) {
    makeProject();
    leaveAutosave(9);
    {
        // Leaves three states behind: the old autosave at 9, the project at 6, and a second
        // autosave at 7 that is newer than the project.
        Studio studio;
        studio.dialogs.recovery = {RecoveryAnswer::later};
        studio.open(project);
        EXPECT_EQ(studio.layerX(), 5);
        studio.moveLayer(6);
        finish(studio.tabs.save());
        studio.moveLayer(7);
        EXPECT_EQ(valueOf(studio.tabs.autosaves().runOnce()), 1);
    }
    const struct {
        std::deque<RecoveryAnswer> answers;
        double x;
        // In the first round both are put off, so the project's 6 shows. The second takes 7, which
        // is asked about first and isn't stale. The third discards 7 and reaches 9, which is stale
        // because the project was saved after it.
        bool isStale;
    } openings[] = {{{RecoveryAnswer::later, RecoveryAnswer::later}, 6, true},
                    {{RecoveryAnswer::restore}, 7, false},
                    {{RecoveryAnswer::discard, RecoveryAnswer::restore}, 9, true}};
    for (const auto& [answers, x, isStale] : openings) {
        Studio studio;
        studio.dialogs.recovery = answers;
        studio.open(project);
        // Each scripted answer was used, so exactly this many questions came; one more would have
        // thrown.
        EXPECT_TRUE(studio.dialogs.recovery.empty());
        EXPECT_EQ(studio.layerX(), x);
        EXPECT_EQ(studio.dialogs.wasStale, isStale);
        // Only the last round saves. The earlier ones must leave the autosaves for the rounds
        // after them.
        if (x == 9) finish(studio.tabs.save());
    }
    Studio last;
    last.open(project);
    EXPECT_EQ(last.layerX(), 9) << "and no question is left";
}

// `second` loaded the project before `first` saved it, so its save would wipe out the 6 without
// the user knowing.
TEST_F(TabManagerTest, AsksBeforeItReplacesWhatAnotherStudioSaved) {
    makeProject();
    Studio first, second;
    first.open(project);
    second.open(project);
    first.moveLayer(6);
    finish(first.tabs.save());
    second.moveLayer(7);
    // One answer for each of the next three saves. The fourth save finds the queue empty, so it
    // may not ask.
    second.dialogs.replace = {ReplaceAnswer::cancel, ReplaceAnswer::saveAs, ReplaceAnswer::replace};
    // Reads the file through a third Studio, so that neither of the two open documents can colour
    // the result.
    const auto savedX = [this] {
        Studio third;
        third.open(project);
        return third.layerX();
    };
    finish(second.tabs.save());
    EXPECT_EQ(savedX(), 6);
    EXPECT_TRUE(second.files().isModified());
    // `saveAs` leads on to the file dialog. That one is cancelled, and the empty queue proves that
    // it was shown.
    second.dialogs.savePaths = {QString()};
    finish(second.tabs.save());
    EXPECT_TRUE(second.dialogs.savePaths.empty());
    finish(second.tabs.save());
    EXPECT_EQ(savedX(), 7);
    second.moveLayer(8);
    finish(second.tabs.save());
    EXPECT_EQ(savedX(), 8) << "its own may be replaced";
}

// Leaving out the pictures needs a question only when no other file would still have them.
TEST_F(TabManagerTest, AsksBeforeTheOnlyPicturesAreLeftOut) {
    makeProject();
    const QString light = folder.filePath(QStringLiteral("light.qilproject"));
    const auto hasPictures = [](const QString& path) { return !readBundleTextures(path).empty(); };
    Studio studio;
    studio.open(project);
    studio.dialogs.options = {.includeTextures = false};
    // `answers` must be used up exactly. An empty list says that no question may come.
    const auto saveAs = [&](const QString& path, std::deque<UnsavedAnswer> answers) {
        studio.dialogs.savePaths = {path};
        studio.dialogs.leaveOut = answers;
        finish(studio.tabs.saveAs());
        EXPECT_TRUE(studio.dialogs.leaveOut.empty());
    };
    // No question: the artwork file still has the pictures, so the project can do without them.
    saveAs(project, {});
    EXPECT_FALSE(hasPictures(project)) << "the artwork has them";
    // A plain save doesn't keep to the options of the last saveAs() and puts the pictures back.
    // With the artwork gone, the project then has the only copy.
    finish(studio.tabs.save());
    ASSERT_TRUE(QFile::remove(artwork));
    saveAs(project, {UnsavedAnswer::cancel});
    EXPECT_TRUE(hasPictures(project));
    // No question here either, because the project, which isn't touched, still has the pictures.
    saveAs(light, {});
    EXPECT_FALSE(hasPictures(light));
    // Now the save would overwrite the very file with the last copy. `save` writes the pictures in
    // spite of the options, and `discard` below really drops them.
    saveAs(project, {UnsavedAnswer::save});
    EXPECT_TRUE(hasPictures(project));
    saveAs(project, {UnsavedAnswer::discard});
    EXPECT_FALSE(hasPictures(project));
}

// The same rule for recorded takes. What counts is whether they are in a saved project: an
// autosave is not enough, and neither is a save that began before the take came.
TEST_F(TabManagerTest, AsksBeforeTheOnlyTakesAreLeftOut) {
    makeProject();
    const auto record = [](Studio& studio) {
        studio.document().part<MocapLibrary>().update([](TrackerDataSet& data) { data.snapshots.emplace_back(); });
    };
    // Scripts a single `cancel` and reports whether it was used. When the question comes,
    // cancelling it writes nothing, so the next check starts from the same state.
    const auto isAskedBySaveAs = [&](Studio& studio) {
        studio.dialogs.options = {.includeMocap = false};
        studio.dialogs.savePaths = {folder.filePath(QStringLiteral("light.qilproject"))};
        studio.dialogs.leaveOut = {UnsavedAnswer::cancel};
        finish(studio.tabs.saveAs());
        return studio.dialogs.leaveOut.empty();
    };
    {
        // Ends without saving, so the snapshot lies in the autosave and not in the project.
        Studio studio;
        studio.open(project);
        record(studio);
        EXPECT_EQ(valueOf(studio.tabs.autosaves().runOnce()), 1);
    }
    Studio studio;
    studio.dialogs.recovery = {RecoveryAnswer::restore};
    studio.open(project);
    EXPECT_TRUE(isAskedBySaveAs(studio)) << "only the autosave has it";
    Task<> saving = studio.tabs.save();
    // Added after the save has begun, so the file is written without it.
    record(studio);
    finish(std::move(saving));
    EXPECT_TRUE(isAskedBySaveAs(studio)) << "it came while the file was written";
    finish(studio.tabs.save());
    EXPECT_FALSE(isAskedBySaveAs(studio));
}

// An autosave whose Studio is still running is no leftover: others don't offer it, and their saves
// don't delete it.
TEST_F(TabManagerTest, TwoStudiosLeaveEachOthersAutosavesAlone) {
    makeProject();
    {
        Studio first, second;
        first.open(project);
        second.open(project);
        first.moveLayer(6);
        second.moveLayer(7);
        EXPECT_EQ(valueOf(first.tabs.autosaves().runOnce()), 1);
        EXPECT_EQ(valueOf(second.tabs.autosaves().runOnce()), 1);
        Studio third;
        third.open(project);  // asks nothing: both still live
        third.moveLayer(8);
        finish(third.tabs.save());
    }
    Studio next;
    // Both autosaves are left once their Studios are gone. Which is asked about first isn't fixed,
    // so the one restored may be 6 or 7.
    next.dialogs.recovery = {RecoveryAnswer::discard, RecoveryAnswer::restore};
    next.open(project);
    EXPECT_TRUE(next.dialogs.recovery.empty());
    EXPECT_THAT(next.layerX(), testing::AnyOf(6, 7));
}

// When the project can't be read, the autosave is the best copy left. It must stay even if the
// user chose to discard it.
TEST_F(TabManagerTest, KeepsTheAutosaveOfADamagedProject) {
    makeProject();
    leaveAutosave(9);
    QFile file(project);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("not a project");
    file.close();

    Studio studio;
    // One answer for each of the two openings below. The first fails with a notice; the second
    // restores the autosave.
    studio.dialogs.recovery = {RecoveryAnswer::discard, RecoveryAnswer::restore};
    studio.open(project);
    EXPECT_TRUE(studio.dialogs.wasStale);
    EXPECT_EQ(studio.notices.notices().size(), 1u);
    EXPECT_TRUE(QFile::exists(autosave));
    studio.open(project);
    EXPECT_EQ(studio.layerX(), 9);
    EXPECT_EQ(studio.color(), qRgb(200, 0, 0)) << "from the artwork";

    // Writes a readable project over the damaged file. Only then is the autosave no longer needed.
    finish(studio.tabs.save());
    EXPECT_FALSE(QFile::exists(autosave));
    Studio next;
    next.open(project);
    EXPECT_EQ(next.layerX(), 9);
}

// An autosave that starts while a save is running must not leave its file behind, or the next
// opening would offer changes that are in the project already.
TEST_F(TabManagerTest, AManualSaveLeavesNoAutosave) {
    makeProject();
    Studio studio;
    studio.open(project);
    studio.moveLayer(7);
    Task<> saving = studio.tabs.save();
    Task<bool> autosaving = studio.saver.autosaveDocument(*studio.tabs.current());
    finish(std::move(saving));
    finish(std::move(autosaving));
    EXPECT_FALSE(QFile::exists(autosave));
    EXPECT_FALSE(studio.files().isModified());
}

TEST_F(TabManagerTest, AsksBeforeAChangedDocumentIsClosed) {
    Studio studio;
    studio.open(artwork);
    // Refused although nothing was changed, for there is always at least one tab.
    EXPECT_FALSE(valueOf(studio.tabs.closeTab(0))) << "the last tab stays";
    studio.open(artwork);
    studio.moveLayer(5);
    // The first answer is for prepareToClose(), the other two for the closings of tab 1. The first
    // of those fails because the file dialog is cancelled, the second saves to the project.
    studio.dialogs.unsaved = {UnsavedAnswer::cancel, UnsavedAnswer::save, UnsavedAnswer::save};
    studio.dialogs.savePaths = {QString(), project};
    EXPECT_FALSE(valueOf(studio.tabs.prepareToClose()));
    EXPECT_FALSE(valueOf(studio.tabs.closeTab(1))) << "no place chosen";
    EXPECT_TRUE(valueOf(studio.tabs.closeTab(1)));
    EXPECT_TRUE(QFile::exists(project));
    EXPECT_EQ(studio.tabs.currentIndex(), 0);
    EXPECT_TRUE(valueOf(studio.tabs.prepareToClose())) << "nothing was changed in the other";

    studio.moveLayer(5);
    studio.dialogs.unsaved = {UnsavedAnswer::discard};
    EXPECT_TRUE(valueOf(studio.tabs.prepareToClose()));

    studio.open(project);
    studio.moveLayer(8);
    std::optional<Task<int>> autosaving;
    // Changes the document and starts an autosave while the question is open, so that the autosave
    // is still under way when the tab closes.
    studio.dialogs.whileAskingUnsaved = [&] {
        studio.moveLayer(9);
        autosaving = studio.tabs.autosaves().runOnce();
    };
    studio.dialogs.unsaved = {UnsavedAnswer::discard};
    EXPECT_TRUE(valueOf(studio.tabs.closeTab(1)));
    // The autosave did write, but closing with `discard` must clear its file away, or the changes
    // would be offered again.
    EXPECT_EQ(valueOf(std::move(*autosaving)), 1);
    EXPECT_FALSE(QFile::exists(autosave)) << "the changes were given up";
}

// Unchanged since it was loaded, but the open document is now the only copy. Closing must ask as
// for a change, and saving brings the file back.
TEST_F(TabManagerTest, AsksAboutAProjectThatIsGone) {
    makeProject();
    Studio studio;
    studio.open(artwork);
    studio.open(project);
    ASSERT_TRUE(QFile::remove(project));
    studio.dialogs.unsaved = {UnsavedAnswer::cancel, UnsavedAnswer::save};
    EXPECT_FALSE(valueOf(studio.tabs.closeTab(1)));
    EXPECT_TRUE(valueOf(studio.tabs.closeTab(1)));
    EXPECT_TRUE(QFile::exists(project));
}

// Each operation on the hanging folder must end by itself and must not hold up the files
// elsewhere.
TEST_F(TabManagerTest, NothingElseWaitsForAFolderThatHangs) {
    makeProject();
    const QTemporaryDir network;
    const QString far = network.filePath(QStringLiteral("far.qilproject"));
    const QString farToo = network.filePath(QStringLiteral("far-too.qilproject"));
    ASSERT_TRUE(QFile::copy(project, far) && QFile::copy(project, farToo));
    Studio studio;
    // Gives tab 0 far-too, unchanged, tab 1 far, changed, and tab 2 the local project, changed and
    // in front.
    for (const QString& path : {farToo, far, project}) {
        studio.open(path);
        if (path != farToo) studio.moveLayer(9);
    }
    {
        const HangingFolder hanging(network.path());
        // Counts only the local project; the autosave for `far` can't be written now.
        EXPECT_EQ(valueOf(studio.tabs.autosaves().runOnce()), 1);
        EXPECT_TRUE(QFile::exists(autosave));
        studio.tabs.switchTo(1);
        finish(studio.tabs.save());
        EXPECT_THAT(studio.status.text().toStdString(), HasSubstr("Could not save"));
        studio.dialogs.options = BundleSaveOptions();
        // Saving to a folder that answers must work even though the failed save to the old place
        // may still be pending.
        studio.dialogs.savePaths = {folder.filePath(QStringLiteral("near.qilproject"))};
        finish(studio.tabs.saveAs());
        EXPECT_FALSE(studio.files().isModified());
        studio.dialogs.unsaved = {UnsavedAnswer::discard};
        EXPECT_TRUE(valueOf(studio.tabs.closeTab(0))) << "as it was, but who knows whether its file is";
        EXPECT_TRUE(studio.dialogs.unsaved.empty());
        // The project can't be read, so no tab may remain from the attempt: two are left after the
        // closing above.
        studio.open(farToo);
        EXPECT_EQ(studio.tabs.tabs().size(), 2u);
        studio.dialogs.savePaths = {network.filePath(QStringLiteral("far.qilruntime"))};
        finish(studio.tabs.exportRuntime());
        EXPECT_TRUE(studio.tasks.tasks().empty()) << "autosaves wait for them";
    }
    // The writes that were held up go on once the folder answers. They must not set the path back
    // to `far`, nor leave an autosave there.
    for (const QString& path : {far, autosavePathOf(far)})
        ASSERT_TRUE(QTest::qWaitFor([&] { return valueOf(isAnswering(path)); }));
    finish(studio.saver.finishWrites());
    EXPECT_EQ(studio.files().path(), folder.filePath(QStringLiteral("near.qilproject"))) << "where it was saved last";
    EXPECT_FALSE(QFile::exists(autosavePathOf(far))) << "nobody needs it any more";
}

// Saves that got stuck may still reach the disk later. They must not overwrite a newer one.
TEST_F(TabManagerTest, SavesWhatIsNewestWhenItsFolderIsBack) {
    const QTemporaryDir network;
    makeProject();
    const QString far = network.filePath(QStringLiteral("far.qilproject"));
    ASSERT_TRUE(QFile::copy(project, far));
    Studio studio;
    studio.open(far);
    {
        const HangingFolder hanging(network.path());
        // Two saves that can't finish while the folder hangs. If either were written after the
        // save of 11, the last reading would find 9 or 10.
        for (const double x : {9, 10}) {
            studio.moveLayer(x);
            finish(studio.tabs.save());
        }
    }
    ASSERT_TRUE(QTest::qWaitFor([&] { return valueOf(isAnswering(far)); }));
    studio.moveLayer(11);
    finish(studio.tabs.save());
    EXPECT_FALSE(studio.files().isModified());
    finish(studio.saver.finishWrites());
    Studio next;
    next.open(far);
    EXPECT_EQ(next.layerX(), 11);
}

// A recording ends only when the closing of its document is settled. It is therefore asked about
// last, so that a cancel at any other document leaves it running.
TEST_F(TabManagerTest, ARecordingGoesOnUntilItsDocumentCloses) {
    Studio studio;
    studio.open(artwork);
    studio.open(artwork);
    studio.tabs.tabs()[1]->files().markModified();
    studio.tabs.switchTo(0);
    // Sends one frame to the recorder.
    const auto film = [&] { studio.phone.allFrames.notify(std::make_shared<const TrackerFrame>()); };
    studio.recorder.startRecording();
    film();
    const auto closes = [&](std::deque<UnsavedAnswer> answers, std::deque<QString> places = {}) {
        studio.dialogs.unsaved = std::move(answers);
        studio.dialogs.savePaths = std::move(places);
        const bool mayClose = valueOf(studio.tabs.prepareToClose());
        EXPECT_TRUE(studio.dialogs.unsaved.empty());
        return mayClose;
    };
    using enum UnsavedAnswer;
    // Each question adds a frame, which shows that the recording goes on while the user thinks.
    studio.dialogs.whileAskingUnsaved = film;
    EXPECT_FALSE(closes({cancel}));
    EXPECT_FALSE(closes({save}, {QString()})) << "no place chosen";
    // Tab 1 is discarded, then the recorded document cancels. The closing was called off, so that
    // discard doesn't count later: tab 1 is asked about again below.
    EXPECT_FALSE(closes({discard, cancel}));
    EXPECT_TRUE(studio.recorder.isRecording());
    EXPECT_FALSE(closes({save, cancel}, {folder.filePath("other.qilproject")}));
    EXPECT_TRUE(studio.recorder.isRecording()) << "its document is asked about last";
    EXPECT_TRUE(closes({save}, {project}));
    EXPECT_FALSE(studio.recorder.isRecording());
    const auto takes = [&] { return readProjectBundle(project).tracker.recordings; };
    ASSERT_EQ(takes().size(), 1u);
    // One frame from before the questions, then 1 + 1 + 2 + 2 + 1 for the questions in the five
    // calls, makes 8. The frame from the very last question is included.
    EXPECT_EQ(takes()[0].frameCount(), 8);

    studio.tabs.switchTo(0);
    studio.recorder.startRecording();
    // A plain save leaves the running take out and doesn't stop it. Discarding at the end drops
    // it, so the file still has one.
    finish(studio.tabs.save());
    EXPECT_TRUE(studio.recorder.isRecording()) << "only a save before the end takes it";
    EXPECT_TRUE(closes({discard}));
    EXPECT_FALSE(studio.recorder.isRecording());
    EXPECT_EQ(takes().size(), 1u);
}

// Closing waits for an export that is running, and is refused when the export fails.
TEST_F(TabManagerTest, ClosesNothingWhileItsRuntimeModelIsMade) {
    Studio studio;
    studio.open(artwork);
    studio.open(artwork);
    const auto closesDuringExportTo = [&](const QString& path) {
        studio.dialogs.savePaths = {path};
        Task<> exporting = studio.tabs.exportRuntime();
        const bool isClosed = valueOf(studio.tabs.closeTab(1));
        // Checked before the export is finished here, so it shows that closeTab() itself waited
        // until the outcome was known.
        EXPECT_EQ(QFile::exists(path), isClosed);
        finish(std::move(exporting));
        return isClosed;
    };
    EXPECT_FALSE(closesDuringExportTo(folder.filePath(QStringLiteral("missing/face.qilruntime"))));
    EXPECT_EQ(studio.tabs.tabs().size(), 2u);
    EXPECT_TRUE(closesDuringExportTo(folder.filePath(QStringLiteral("face.qilruntime"))));

    studio.open(artwork);
    std::optional<RuntimeModelJob> first(studio.tabs.tabs()[0]), second(studio.tabs.tabs()[1]);
    Task<bool> closing = studio.tabs.prepareToClose();
    // Ends without `isDone`, which counts as failed. The success of the other job, still awaited
    // at that time, must not hide it.
    second.reset();
    first->isDone = true;
    first.reset();
    EXPECT_FALSE(valueOf(std::move(closing))) << "one failed while the other was waited for";
}

TEST_F(TabManagerTest, AsksAboutChangesMadeWhileItAsks) {
    Studio studio;
    studio.open(artwork);
    studio.moveLayer(5);
    studio.open(artwork);
    studio.moveLayer(5);
    studio.dialogs.unsaved = {UnsavedAnswer::discard, UnsavedAnswer::discard, UnsavedAnswer::cancel};
    studio.dialogs.whileAskingUnsaved = [&] {
        // True only during the second question, as its answer is still in the queue along with the
        // third. The first document changes again after it was given up, so it needs another
        // question, and the cancel there brings its tab to the front.
        if (studio.dialogs.unsaved.size() == 2) studio.tabs.tabs()[0]->files().markModified();
    };
    EXPECT_FALSE(valueOf(studio.tabs.prepareToClose()));
    EXPECT_TRUE(studio.dialogs.unsaved.empty());
    EXPECT_EQ(studio.tabs.currentIndex(), 0);
}

// Tab 0 is closed while a second one is still loading. When that loading fails, its tab is the
// last and must stay as an empty one instead of being removed.
TEST_F(TabManagerTest, KeepsATabWhenTheLastOneFailsToOpen) {
    const QString damaged = folder.filePath(QStringLiteral("damaged.qilproject"));
    writeFileReplacing(damaged, "no project");
    Studio studio;
    studio.open(artwork);
    std::optional<Task<bool>> closing;
    // The first background task to be shown means that the new tab exists, so closing tab 0 is
    // allowed by then. `closing` keeps later notifications from closing again.
    const Subscription begins = studio.tasks.listen([&] {
        if (!closing) closing = studio.tabs.closeTab(0);
    });
    studio.open(damaged);
    EXPECT_TRUE(valueOf(std::move(*closing)));
    ASSERT_EQ(studio.tabs.tabs().size(), 1u);
    studio.open(artwork);
    EXPECT_EQ(studio.tabs.tabs().size(), 1u) << "in the empty one";
}

TEST_F(TabManagerTest, ExportsARuntimeModel) {
    Studio studio;
    studio.open(artwork);
    const QString path = folder.filePath(QStringLiteral("face.qilruntime"));
    studio.dialogs.savePaths = {path};
    finish(studio.tabs.exportRuntime());
    EXPECT_EQ(studio.dialogs.suggested.name, QStringLiteral("face.qilruntime"));
    const QByteArray bytes = readFile(path);
    // Lets the engine load the bytes, which proves more than the file being there. The model has
    // to be unloaded by hand.
    CoreModel* const model = builtEngine().core.Core_LoadFromMemory(
        reinterpret_cast<const std::uint8_t*>(bytes.constData()), quint64(bytes.size()), nullptr);
    ASSERT_NE(model, nullptr) << builtEngine().core.Core_LastError(nullptr);
    builtEngine().core.Core_Unload(model);
    ASSERT_EQ(studio.notices.notices().size(), 1u);
    EXPECT_EQ(studio.notices.notices()[0].message, QStringLiteral("Runtime exported: %1").arg(path));
}

// The picture can't be read from the project, and with the artwork gone nothing can replace it.
// The export must name the layer and write no file.
TEST_F(TabManagerTest, ExportsNoRuntimeModelWithoutADamagedPicture) {
    makeProject();
    damageTexture(project, 0);
    ASSERT_TRUE(QFile::remove(artwork));
    Studio studio;
    studio.open(project);
    const QString path = folder.filePath(QStringLiteral("face.qilruntime"));
    // Twice, because the damage must be reported again and not be forgotten after the first
    // attempt.
    for (int i = 0; i < 2; ++i) {
        studio.dialogs.savePaths = {path};
        finish(studio.tabs.exportRuntime());
        EXPECT_THAT(studio.notices.notices()[0].message.toStdString(), HasSubstr("\"face\" is damaged"));
        // Dismissed so that the first notice in the next round is a new one.
        studio.notices.dismiss(studio.notices.notices()[0].id);
        EXPECT_FALSE(QFile::exists(path));
    }
}

}  // namespace quillo
