/*
 * Checks the layout store against a real database in a temporary folder: how stored rows combine
 * with defaults, and that changes reach both the listeners and the next store. A second store on
 * the same database stands for the next run.
 */
#include "app/settings/layout/workspace_layout_store.h"

#include <QTemporaryDir>
#include <gmock/gmock.h>

#include "app/base/log.h"
#include "app/settings/database/app_database.h"

using namespace quillo;

namespace {

class WorkspaceLayouts : public testing::Test {
protected:
    // Writes the row past the store, which reads rows only when it is made, so this has to come
    // first.
    void put(const char* key, const char* value) {
        database.execute("insert into preferences values(?, ?)", {key, value});
    }

    // Declared before the database, whose file lies in it, so the folder is also removed after the
    // database is closed.
    QTemporaryDir folder;
    AppDatabase database{folder.filePath("app.db")};
};

TEST_F(WorkspaceLayouts, storedObjectsLieOverTheWorkspacesDefault) {
    put("layout.Stage", "{}");
    // Null clears the default right panel but says nothing about leftCollapsed, which can't be
    // null.
    put("layout.Physical",
        R"({"rightPanel": null, "leftWidth": 300, "rigPanels": ["pose", 5], "leftCollapsed": null})");
    // A list is no layout, so this row is passed over.
    put("layout.Rig", "[1]");
    put("layout.Other", R"({"rigSplit": "wide", "bottomMinimised": true})");
    put("theme.Image", R"({"leftWidth": 1})");
    const WorkspaceLayoutStore store(database);

    const WorkspaceLayout stage = store.layoutFor("Stage");
    EXPECT_EQ(stage.rightPanel, "Mocap");
    EXPECT_TRUE(stage.stageLightOpen && stage.stageModelOpen);

    WorkspaceLayout physical;
    physical.leftWidth = 300;
    physical.rigPanels = {"pose", "5"};
    physical.mocapDeviceOpen = true;
    EXPECT_EQ(store.layoutFor("Physical"), physical);

    WorkspaceLayout other;
    other.bottomMinimised = true;
    EXPECT_EQ(store.layoutFor("Other"), other);
    EXPECT_EQ(store.layoutFor("Rig"), WorkspaceLayout());
    EXPECT_EQ(store.layoutFor("Image"), WorkspaceLayout());
}

TEST_F(WorkspaceLayouts, changesLastOverRuns) {
    WorkspaceLayoutStore store(database);
    int changes = 0;
    const Subscription subscription = store.listen([&changes] { ++changes; });
    store.storeLayout("Stage", [](WorkspaceLayout& layout) {
        layout.rightPanel.reset();
        layout.rigPanels = {"key", "pose"};
        layout.rigSplit = 0.25;
    });
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(WorkspaceLayoutStore(database).layoutFor("Stage"), store.layoutFor("Stage"));
    // The default panel of Stage must not come back after it was closed.
    EXPECT_EQ(store.layoutFor("Stage").rightPanel, std::nullopt);

    // Without the table the next write fails, which must cost neither the change nor the program.
    database.execute("drop table preferences");
    setLogSink([](const QString&) {});
    store.storeLayout("Stage", [](WorkspaceLayout& layout) { layout.leftCollapsed = true; });
    setLogSink({});
    EXPECT_TRUE(store.layoutFor("Stage").leftCollapsed);
}

}  // namespace
