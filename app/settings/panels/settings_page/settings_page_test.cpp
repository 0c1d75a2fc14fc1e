/*
 * Works the settings page by the texts it shows, with a preferences database in memory and the key
 * and theme files in a temporary folder. The fixture sets up the services and a shown page for
 * each test. The tests press, type and send keys, then check what the page says and what reached
 * the store or the files.
 */
#include "app/settings/panels/settings_page/settings_page.h"

#include <gmock/gmock.h>

#include <QTemporaryDir>

#include "app/base/files.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/preferences_store.h"
#include "app/settings/keys/input_mapping_service.h"
#include "app/settings/theme/theme_service.h"
#include "app/settings/theme/theme_tokens.h"
#include "app/ui/kit/panel_testing.h"

using namespace quillo;

namespace {

class SettingsPageTest : public testing::Test {
protected:
    SettingsPageTest() {
        useBuiltAssets();
        // Set before startUp() and load(), so that the files they use lie in the temporary folder
        // and not among the user's own.
        qputenv("APPDATA", folder_.path().toUtf8());
        theme_.startUp();
        keys_.load();
        page_ = std::make_unique<SettingsPage>(SettingsPage::Services{preferences_, theme_, keys_});
        shown_ = std::make_unique<ShownPanel>(*page_, QSize(640, 440));
    }
    // The theme tokens belong to the whole program; without this the theme of one test would reach
    // into the next.
    ~SettingsPageTest() override { setAppThemeTokens({}); }

    QTemporaryDir folder_;
    AppDatabase database_{":memory:"};
    PreferencesStore preferences_{database_};
    ThemeService theme_;
    // Makes Ctrl+S a fixed chord, which the service refuses to give to an action.
    InputMappingService keys_{{{.key = Qt::Key_S, .ctrl = true}}};
    std::unique_ptr<SettingsPage> page_;
    std::unique_ptr<ShownPanel> shown_;
};

TEST_F(SettingsPageTest, changesAndResetsPreferences) {
    shown_->press("Language: System language");
    shown_->press("Español");
    EXPECT_EQ(preferences_.read(preferences::kLanguage), "es");
    shown_->press("Reset to defaults");
    EXPECT_EQ(preferences_.read(preferences::kLanguage), "system");

    // Goes to another section of the same kind, which has to replace the panel and not just the
    // selected row.
    shown_->press("Memory");
    EXPECT_TRUE(shown_->says("Memory limit")) << shown_->texts().join(", ").toStdString();
    EXPECT_FALSE(shown_->says("Language"));
}

TEST_F(SettingsPageTest, saysWhyAPreferenceSpringsBack) {
    // SQLite then refuses to write but still reads, so the page can show the stored language
    // again.
    database_.execute("pragma query_only = on");
    shown_->press("Language: System language");
    shown_->press("Español");
    EXPECT_TRUE(shown_->says("Could not save: attempt to write a readonly database"))
        << shown_->texts().join(", ").toStdString();
    database_.execute("pragma query_only = off");
    // That this text can be pressed again shows that the failed choice was taken back.
    shown_->press("Language: System language");
    shown_->press("Español");
    EXPECT_FALSE(shown_->texts().join(", ").contains("Could not save"));
}

TEST_F(SettingsPageTest, asksForAKeyBeforeAnybodyElseGetsIt) {
    writeFileReplacing(
        InputMappingService::userFile(),
        "actions:  # mine\n  tool_move: { input: key_down, key: v }\n  tool_mesh: { input: key_down, key: m }\n");
    keys_.load();
    shown_->press("Keybindings");

    struct Case {
        Qt::Key key;
        Qt::KeyboardModifiers held;
        const char* shown;    // afterwards
        const char* message;  // none when it is bound
    };
    // The cases build on each other. Shift leaves the question open for Escape, which ends it; M,
    // Ctrl+S and PageUp are refused for three different reasons, and the last chord is bound.
    const Case cases[] = {{Qt::Key_Shift, Qt::ShiftModifier, "Tool move: Press a key", ""},
                          {Qt::Key_Escape, {}, "Tool move: V", ""},
                          {Qt::Key_M, {}, "Tool move: V", "In use: Tool mesh"},
                          {Qt::Key_S, Qt::ControlModifier, "Tool move: V", "In use: Ctrl+S"},
                          {Qt::Key_PageUp, {}, "Tool move: V", "Key not supported"},
                          {Qt::Key_K, Qt::ControlModifier | Qt::ShiftModifier, "Tool move: Ctrl+Shift+K", ""}};
    for (const Case& c : cases) {
        // Skipped for Escape, since the row is still listening after Shift.
        if (shown_->says("Tool move: V")) shown_->press("Tool move: V");
        QTest::keyClick(page_.get(), c.key, c.held);
        shown_->settle();
        EXPECT_TRUE(shown_->says(c.shown)) << c.shown << ": " << shown_->texts().join(", ").toStdString();
        EXPECT_TRUE(!*c.message || shown_->says(c.message)) << c.message;
    }
    EXPECT_THAT(readFile(InputMappingService::userFile()).toStdString(),
                testing::AllOf(testing::HasSubstr("# mine"), testing::HasSubstr("key: k"),
                               testing::HasSubstr("[ctrl, shift]")));

    shown_->press("Reset to defaults");
    EXPECT_TRUE(shown_->says("Tool move: V"));
}

TEST_F(SettingsPageTest, recolorsTheStudioAndKeepsTheFilesComments) {
    shown_->press("Theme");
    const QByteArray before = readFile(ThemeService::userFile());
    shown_->type("Knob accent", "12345");
    EXPECT_TRUE(shown_->says("\"12345\" is not a colour. Use #RRGGBB."));
    EXPECT_EQ(readFile(ThemeService::userFile()), before);

    // Three digits are doubled: 0, f and 8 become 00, FF and 88.
    shown_->type("Knob accent", "#0f8");
    EXPECT_EQ(appThemeTokens().colors.throttleAccent, QColor(0x00FF88u));
    const QByteArray after = readFile(ThemeService::userFile());
    // Counts the # signs of comments: colours stand in quotes, so a # right behind a quote is
    // taken off. A colour that was added to the file therefore doesn't change the result.
    EXPECT_EQ(after.count('#') - after.count("\"#"), before.count('#') - before.count("\"#"));

    // A preset replaces the whole file, so the colour typed before is gone.
    shown_->press("Light mono");
    EXPECT_EQ(readFile(ThemeService::userFile()), loadThemeAsset("light_mono"));
}

}  // namespace
