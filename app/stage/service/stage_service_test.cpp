/*
 * Tests the service against a real settings file in a temporary folder and a window that is just a
 * flag. The sending test uses the built engine, while the others pass null. Together they cover
 * saving at once and later, the count of refused frames, and the tie between the sender and the
 * window.
 */
#include "app/stage/service/stage_service.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include "app/base/app_data.h"
#include "app/base/files.h"
#include "app/engine/bindings/built_engine_testing.h"

namespace quillo {
namespace {

struct Stage : testing::Test {
    Stage() {
        // Set before a test body creates a service, whose constructor already reads the settings
        // file.
        qputenv("APPDATA", folder.path().toUtf8());
        qputenv("XDG_RUNTIME_DIR", folder.path().toUtf8());
    }
    QByteArray file() const { return readFile(appDataFilePath(QStringLiteral("stage.json"))); }

    QTemporaryDir folder;
    bool isShown = false;
    const StageWindow window{.isShown = [this] { return isShown; },
                             .show = [this] { isShown = true; },
                             .hide = [this] { isShown = false; }};
};

TEST_F(Stage, keepsItsSettingsForTheNextRun) {
    QDir().mkpath(appDataFolder());
    writeFileReplacing(appDataFilePath(QStringLiteral("stage.json")), "{ no json");
    {
        StageService stage(nullptr, window);
        EXPECT_EQ(stage.settings(), StageSettings());
        stage.setBackgroundColor(Qt::black);  // written at once
        EXPECT_TRUE(file().contains("4278190080"));
        StageLight light = lightOf(stage.lighting(), LightRole::fill);
        light.x = 0.125;
        stage.setLight(LightRole::fill, light);  // a moment later, and before the app ends
        EXPECT_FALSE(file().contains("0.125"));
    }
    // The first service has been destroyed by now, and its destructor wrote the waiting change;
    // this second one reads it back.
    EXPECT_EQ(lightOf(StageService(nullptr, window).lighting(), LightRole::fill).x, 0.125);
}

TEST_F(Stage, isSentAsLongAsItsWindowIsShown) {
    StageService stage(&builtEngine().engine, window);
    // 64 bytes: enough for 4 by 4 pixels, but not for the 80 that 5 by 4 need.
    const std::vector<uchar> frame(4 * 4 * 4, 7);
    stage.startSpout();
    EXPECT_TRUE(stage.isSpoutRunning());
    EXPECT_TRUE(isShown);

    for (int i = 0; i < 4; ++i) stage.sendFrame(frame, 5, 4);  // too few bytes
    EXPECT_TRUE(stage.spoutError().isNull());
    // The fifth refusal in a row is the one that sets the error; the accepted frame after it
    // clears the error again.
    stage.sendFrame(frame, 5, 4);
    EXPECT_FALSE(stage.spoutError().isNull());
    stage.sendFrame(frame, 4, 4);
    EXPECT_TRUE(stage.spoutError().isNull());

    isShown = false;
    stage.onWindowsChanged();
    EXPECT_FALSE(stage.isSpoutRunning());
}

TEST_F(Stage, tellsWhenItCannotBeSent) {
    StageService stage(nullptr, window);
    stage.startSpout();
    EXPECT_FALSE(stage.isSpoutRunning());
    EXPECT_FALSE(isShown);
    EXPECT_TRUE(stage.spoutError().startsWith(QStringLiteral("Spout sender failed to start")));
}

}  // namespace
}  // namespace quillo
