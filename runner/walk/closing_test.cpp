// Documents are closed while all of their panels are on the screen and work for them is under way.
#include <QCoroTask>
#include <QDir>
#include <QTemporaryDir>

#include "app/base/files.h"
#include "app/base/json.h"
#include "app/cloud/account/qil_account_service.h"
#include "app/cloud/documents/cloud_transfers.h"
#include "app/cloud/test_cloud/test_cloud.h"
#include "app/document/project/full_document_testing.h"
#include "app/document/project/save_project.h"
#include "app/files/bundle/project_bundle.h"
#include "app/l10n/common_messages.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/expressions/mocap_keyframes.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/rig/transitions/transition_editor.h"
#include "app/shell/orchestrator/app_orchestrator.h"
#include "app/stage/depth/depth_bake_engine.h"
#include "native/imaging/inference/onnx_model_testing.h"
#include "runner/walk/studio_testing.h"

namespace quillo {

namespace {

// Writes one document to two projects: `stays` is open for the studio's whole run, while `closes`
// is opened and closed again in each round.
class Closing : public testing::Test {
protected:
    Closing() {
        // Both variables are set before a test makes its Studio, so what the studio reads from
        // them leads to the temporary folder and the test cloud.
        qputenv("APPDATA", folder.path().toUtf8());
        qputenv("VANTOR_API_BASE_URL", QByteArray::fromStdString(cloud.apiUrl()));
        TestEditor rig;
        fillDocument(rig);
        // Cleared before the content is collected, so neither project starts out tied to a cloud
        // project.
        rig.document.part<DocumentFileState>().cloudProjectId.set(std::nullopt);
        for (const QString& path : {stays, closes})
            writeProjectBundle(path, collectBundleContent(rig.document, rig.pixels, rig.sections).bundle);
    }

    /// Opens the document that is closed, with an expression in the middle of its transition.
    std::weak_ptr<DocumentTab> open(Studio& studio) {
        // The document must be open and loaded first, because everything below works on the
        // current editor. The caller gets a weak pointer, which shows when the last owner has let
        // go without being an owner itself.
        QCoro::waitFor(studio.tabs().openPaths({closes}));
        studio.awaitDocument();
        EditorContext& session = studio.editor().context();
        session.document.selection.select(full_document::kFace);
        session.part<ExpressionController>().selectWithFace(QStringLiteral("smile"));
        session.part<TransitionEditor>().selectPair(QStringLiteral("wink"), QStringLiteral("smile"));
        // Halfway between the wink and the smile, so the preview is at neither end when the tab
        // closes.
        session.part<TransitionEditor>().previewAt(0.5);
        return studio.tabs().front();
    }
    /// Shows the workspace with everything open in it; `variant` chooses where one takes the place of the other.
    void show(AppMode workspace, int variant) {
        auto& screen = services().get<AppOrchestrator>();
        screen.enterWorkspace(workspace);
        for (const RigPanel panel : enumMembers<RigPanel>()) screen.openRigPanel(panel, true);
        for (const ToolLatch panel : enumMembers<ToolLatch>()) screen.openSidePanel(panel, true);
        // The remainder wraps short lists round: with three choices, variant 4 takes index 4 % 3 =
        // 1. The five variants of the first test therefore reach every choice of a list of up to
        // five.
        const auto choose = [&](auto choices) { return choices[std::size_t(variant) % std::size(choices)]; };
        screen.showRightPanel(choose(enumMembers<ModeRightPanel>()));
        screen.showMocapView(choose(enumMembers<RigMocapView>()));
        screen.chooseTool(choose(enumMembers<AppTool>()));
        // Lets the event loop run, so the panels get a chance to lay out and paint before the
        // close.
        QTest::qWait(50);
    }
    /// Nothing may hold the document afterwards.
    void close(Studio& studio, const std::weak_ptr<DocumentTab>& tab) {
        // The task isn't awaited here, because it may stop at the question about unsaved changes.
        // The wait below presses the discard button whenever it finds one and ends once the task
        // is done.
        const Task<bool> closed = studio.tabs().closeTab(studio.tabs().currentIndex());
        ASSERT_TRUE(waitFor([&] {
            if (KButton* const discard = studio.button(commonMessages().discard())) discard->press();
            return closed.isReady();
        }));
        // Polled, since owners may let go only in later turns of the event loop.
        EXPECT_TRUE(waitFor([&] { return tab.expired(); }));
    }

    // Must stay above the two paths: members are initialised in the order of their declaration,
    // and the paths are built from the folder.
    const QTemporaryDir folder;
    const QString stays = folder.filePath(QStringLiteral("stays.qilproject"));
    const QString closes = folder.filePath(QStringLiteral("closes.qilproject"));
    test_cloud::TestCloud cloud;
};

/// Enough faces with their expressions to learn from.
void addLessons(EditorContext& session) {
    // The feature has to carry the same name as the blend shape in the frames below.
    session.document.part<SavedKernelFit>().schema = {.source = "arkit", .features = {"jawOpen"}, .cloudPoints = 1};
    for (int i = 0; i < 4; ++i) {
        // The cage is moved before the expression is made, by 0, 10, 20 and 30 over the four
        // passes.
        session.document.part<MeshStore>().setCageDeltas(QStringLiteral("cage_7"), full_document::movedBy(10 * i));
        const QString expression = session.part<ExpressionController>().createNamed();
        // Two frames lying close together for each expression, eight pairs in all. For i = 2,
        // jawOpen is 0.5 and then 0.55, and the point's x is 2 and then 2.05.
        for (const double way : {0.0, 0.05}) {
            const TrackerFrame face{.blendShapes = {{"jawOpen", i / 4.0 + way}}, .points = {{i + way, 0, 1}}};
            session.document.part<PairList>().add({.mocapId = captureMocapKeyframe(session, face, {}), .exprId = expression});
        }
    }
}

}  // namespace

TEST_F(Closing, ADocumentMayHaveItsPanelsOpen) {
    Studio studio({stays});
    studio.awaitDocument();
    for (const AppMode workspace : enumMembers<AppMode>())
        for (int variant = 0; variant < 5; ++variant) {
            const auto tab = open(studio);
            show(workspace, variant);
            close(studio, tab);
        }
}

TEST_F(Closing, ADocumentMayBeAtWork) {
    const QString models = depthModelSearchDirs().front();
    QDir().mkpath(models);
    // A small generated model under the file name of the encoder that the bakes below ask for,
    // written before the studio starts.
    writeFileReplacing(models + u'/' + depthModelOf(DepthEncoder::vits).fileName,
                       QByteArray::fromStdString(Vantor::Depth::brightnessModel(56)));
    cloud.with([](test_cloud::World& world) { world.addUser("mira"); });
    // Slow answers keep the push under way long enough for the close to cut into it.
    cloud.inject({.times = -1, .delay = std::chrono::milliseconds(100)});

    Studio studio({stays});
    studio.awaitDocument();
    const std::string tokens = cloud.with([](test_cloud::World& world) { return world.issueTokens("mira").dump(); });
    services().get<QilAccountService>().setTokens(readTokenAnswer(parseJson(tokens)));
    // Each entry sets how far the push has come when the document closes; for "/projects" the
    // close waits until the cloud has seen such a call.
    for (const char* reached : {"", "/projects", "/storage/missing"}) {
        // Calls left from the round before would end the wait for this round's call at once.
        cloud.forgetCalls();
        const auto tab = open(studio);
        show(AppMode::stage, 0);
        addLessons(studio.editor().context());
        auto& trainer = studio.editor().context().part<KernelTrainer>();
        ASSERT_TRUE(trainer.buildRegions()) << trainer.status().toStdString();
        // Training, baking and saving start together and are held, not awaited, so that all three
        // can be under way during the close.
        const Task<bool> training = trainer.train();
        const Task<bool> baking = services().get<DepthBakeEngine>().bake(studio.editor(), DepthEncoder::vits);
        const Task<QString> saving = services().get<CloudTransfers>().pushOpenProject();
        EXPECT_TRUE(waitFor([&] { return !*reached || !cloud.calls(reached).empty(); }));
        close(studio, tab);
        // Asks only that the three tasks end, not what they return, as their document has been
        // closed.
        EXPECT_TRUE(waitFor([&] { return training.isReady() && baking.isReady() && saving.isReady(); }));
    }

    // Every `closes` tab is gone, so this is the document that stayed. Marked as saved first, it
    // can owe a later change only to the bake.
    studio.file().markSaved();
    EXPECT_TRUE(QCoro::waitFor(services().get<DepthBakeEngine>().bake(studio.editor(), DepthEncoder::vits)));
    EXPECT_TRUE(studio.file().isModified()) << "a bake is work that could be lost";
}

}  // namespace quillo
