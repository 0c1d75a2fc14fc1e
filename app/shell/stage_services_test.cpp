#include <gmock/gmock.h>

#include "app/document/project/document_file_state.h"
#include "app/shell/editor/editor_testing.h"
#include "app/stage/scene/scene_file.h"
#include "app/stage/scene/stage_scene.h"
#include "app/tracker/drive/live_drive.h"
#include "app/tracker/playback/mocap_controller.h"

namespace quillo {
namespace {

using testing::ElementsAre;

/// Two open documents and a stage.
struct Troupe : ServicesForTests {
    Troupe() {
        for (const QString& name : {QStringLiteral("Ada"), QStringLiteral("Bo")}) {
            auto& editor = open.emplace_back(std::make_unique<EditorController>(services()));
            editor->context().document.layers.setDocument(LayerDocument{.width = 4000, .height = 2000});
            editor->context().document.part<DocumentFileState>().setPath(u'/' + name);
        }
        changes.notifyListeners();
    }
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
        for (const StageDocument& document : documents())
            document.session->context().part<LiveDriveTakers>().kernelSchema = [this, name = document.title] {
                driven << name;
                return std::nullopt;
            };
        open[0]->context().part<MocapController>().setManualFrame({});
    }

    std::vector<std::unique_ptr<EditorController>> open;
    ChangeNotifier changes;
    bool isVisible = true;
    QStringList driven;
    StageScene scene{{.documents = [this] { return documents(); },
                      .current = [this]() -> EditorSession* { return open.empty() ? nullptr : open[0].get(); },
                      .documentsChanged = &changes,
                      .isVisible = [this] { return isVisible; }}};
};

TEST(StageScene, showsEachDocumentOnceAndLetsItGoWhenItIsClosed) {
    Troupe troupe;
    StageScene& scene = troupe.scene;
    for (int i = 0; i < 2; ++i)
        for (const StageDocument& document : troupe.documents()) scene.addDocument(document);
    ASSERT_EQ(scene.items().size(), 2u);
    EXPECT_DOUBLE_EQ(scene.items()[0]->scale, 0.48);
    EXPECT_EQ(scene.items()[0]->position, QPointF(0, 60));
    EXPECT_EQ(scene.selected(), scene.items()[1].get());

    LiveRig& rig = troupe.open[0]->rig();
    EXPECT_TRUE(rig.isAttached());
    scene.removeItem(scene.items()[0]->id());
    EXPECT_FALSE(rig.isAttached());

    const auto closed = std::move(troupe.open[1]);
    troupe.open.pop_back();
    troupe.changes.notifyListeners();
    closed->dispose();
    EXPECT_TRUE(scene.items().empty());
    EXPECT_EQ(scene.selected(), nullptr);
}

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

TEST(StageScene, isKeptInAFile) {
    Troupe troupe;
    StageScene& scene = troupe.scene;
    for (const StageDocument& document : troupe.documents()) scene.addDocument(document);
    scene.items()[1]->name = QStringLiteral("Left");
    troupe.open[0]->context().document.part<DocumentFileState>().setPath({});
    EXPECT_THAT(scene.unsavedItems(), ElementsAre("Ada"));
    SceneFile file = scene.toFile();
    ASSERT_EQ(file.items.size(), 1u);
    file.items.push_back({.path = "/gone"});
    EXPECT_THAT(scene.replaceWith(file), ElementsAre("/gone"));
    ASSERT_EQ(scene.items().size(), 1u);
    EXPECT_EQ(scene.items()[0]->name, QStringLiteral("Left"));
    EXPECT_FALSE(troupe.open[0]->rig().isAttached());
}

}  // namespace
}  // namespace quillo
