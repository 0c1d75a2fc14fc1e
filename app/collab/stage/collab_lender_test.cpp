/*
 * Takes a sample model through show, drive, remove and a second show on a stage that starts empty,
 * checking mesh vertices, playing clips and item state on the way. The steps build on one another,
 * so their order matters: the id from the first show serves until remove and is then used once
 * more as a stale one. No project is open, which lets the last step check how lend fails.
 */
#include "app/collab/stage/collab_lender.h"

#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/document/model/live_mesh.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/session/live_drive_request.h"
#include "app/engine/session/live_model_session.h"
#include "app/engine/session/sample_model_testing.h"
#include "app/notices/background_task_tracker.h"
#include "app/stage/scene/stage_scene.h"

using namespace quillo;
using testing::HasSubstr;
using testing::SizeIs;

namespace {

// With front null, pick has nothing to fall back on, so lend throws before it reaches buildRuntime
// or the cloud.
struct NoDocuments final : OpenDocumentsPort {
    EditorSession* front() override { return nullptr; }
    std::vector<EditorSession*> sessions() override { return {}; }
    Task<bool> save(EditorSession&, BundleSaveOptions) override { co_return false; }
    Task<QString> pickProjectPath(SaveFileSuggestion) override { co_return QString(); }
    Task<QString> pickSaveFile(SaveFileSuggestion) override { co_return QString(); }
    Task<QString> pickFolder(QString) override { co_return QString(); }
    Task<std::optional<BundleSaveOptions>> askSaveOptions() override { co_return std::nullopt; }
    Task<> openProject(QString) override { co_return; }
    Task<bool> signIn() override { co_return false; }
    Task<QByteArray> buildRuntime(EditorSession&, KernelEdit) override { co_return QByteArray(); }
    Task<QByteArray> renderCover(EditorSession&) override { co_return QByteArray(); }
    void importMocap(EditorSession&, TrackerDataSet) override {}
};

TEST(CollabLender, ShowsAndMovesWhatOthersLent) {
    test_cloud::TestCloud service;
    SignedInStudio mira(service, "mira");
    NoDocuments documents;
    StageScene stage({.documents = [] { return std::vector<StageDocument>(); },
                      .current = []() -> EditorSession* { return nullptr; },
                      .isVisible = [] { return true; }});
    const EngineWorkerService workers(builtEngine().library.path());
    BackgroundTaskTracker tasks;
    // The inputs are kept as references, so the locals passed here are declared before the lender
    // and outlive it.
    CollabLender lender({.cloud = mira.cloud,
                         .documents = documents,
                         .stage = stage,
                         .tasks = tasks,
                         .core = builtEngine().core,
                         .workers = workers});

    const std::vector<std::uint8_t> file = Vantor::Core::modelFile(Vantor::Core::sampleRig());
    const qint64 id =
        valueOf(lender.show(QByteArray(reinterpret_cast<const char*>(file.data()), qsizetype(file.size())), "@leon"));
    ASSERT_THAT(stage.items(), SizeIs(1));
    EXPECT_EQ(stage.selected(), stage.item(id));
    EXPECT_EQ(stage.item(id)->name, "@leon");

    LiveModelSession& model = *dynamic_cast<StageRuntimeItem&>(*stage.item(id)).model();
    const std::vector<float> before = model.mesh(kFace)->vertices();
    const auto faceAfter = [&](const LiveDriveRequest& request) {
        lender.drive(id, request);
        // Thirty steps of 0.05 make 1.5 seconds, time for the model to settle before its vertices
        // are compared exactly.
        for (int i = 0; i < 30; ++i) model.updateNow(0.05f);
        return model.mesh(kFace)->vertices();
    };
    const QString schema = model.kernelSchema()->idText();
    EXPECT_NE(faceAfter({.kernelWeights = {{schema, {0, 1}, {{0, 1}, {0, 1}}}}}), before);
    // An empty request carries no kernel weights, so drive makes the item forget its face.
    EXPECT_EQ(faceAfter({}), before) << "nobody makes that face any more";
    EXPECT_NE(faceAfter({.expressions = {{"smile", 1.0}}}), before);

    // The catalogue has no clip called unknown, so beginLoops drops it and passes on only the
    // loop.
    lender.beginLoops(id, {{.clipId = "nod"}, {.clipId = "unknown"}});
    EXPECT_TRUE(model.isPlaying("nod"));
    // Passed on to the model, this second play would end the loop, so drive has to filter it out.
    lender.drive(id, {.clips = {{.clipId = "nod"}}});
    EXPECT_TRUE(model.isPlaying("nod")) << "told again, for somebody who came later";
    lender.drive(id, {.clips = {{ClipEventKind::stop, "nod"}}});
    EXPECT_FALSE(model.isPlaying("nod"));

    const std::vector<float> ahead = model.mesh(kHead)->vertices();
    stage.item(id)->followsFace = true;
    // With followsFace set, drive strips the face from the request, and the head must not move at
    // all.
    lender.drive(id, {.headDirection = QPointF(1, 0)});
    for (int i = 0; i < 30; ++i) model.updateNow(0.05f);
    EXPECT_EQ(model.mesh(kHead)->vertices(), ahead) << "two faces would tear at it";

    stage.item(id)->name = "Leon's fox";
    stage.item(id)->position = {7, 8};
    // Taken after the name and position were changed by hand, which tells a restored item from a
    // newly placed one: that would be called @leon.
    const StageItemState arranged = stage.item(id)->state();
    // Needs no model, as it only stands in front. The lent item leaves from place 0, comes back at
    // index 1 and has to move back by one.
    stage.addItem(std::make_unique<StageRuntimeItem>(nullptr));
    lender.remove(id);
    EXPECT_THAT(stage.items(), SizeIs(1));
    const auto lendAgain = [&](const QString& name) {
        const QByteArray runtime(reinterpret_cast<const char*>(file.data()), qsizetype(file.size()));
        return stage.item(valueOf(lender.show(runtime, name)))->state();
    };
    EXPECT_EQ(lendAgain("@leon"), arranged);
    EXPECT_EQ(stage.items().front()->state(), arranged) << "behind what it stood behind";
    // A name without a record gets a fresh item under that name, although the file is the same.
    EXPECT_EQ(lendAgain("@mira").name, "@mira");
    // The item with this id was removed above, so drive finds nothing and returns.
    lender.drive(id, {.headDirection = QPointF(0, 0)});
    EXPECT_NE(failureOf(lender.show("no model", "@leon")), "");
    // The stage now holds only runtime items, none of them a rig of this studio, and there is no
    // front document either.
    EXPECT_THAT(failureOf(lender.lend("leon")).toStdString(),
                HasSubstr("Open the project you want to bring first."));
}

}  // namespace
