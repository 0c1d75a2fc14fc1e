/*
 * Checks which entries the main menus offer and that tapping one reaches what stands behind it.
 * The menus are built twice, first with empty commands and then with them filled in, and each
 * result is flattened to one string for comparison. Taps on document entries are noted by name in
 * a DocumentActions made for the test, while the other callbacks write to local variables.
 */
#include "app/shell/menus/main_menus.h"

#include <QTest>
#include <QWidget>
#include <QWindow>
#include <gmock/gmock.h>

#include "app/shell/about/library_notices.h"
#include "app/shell/documents/document_actions.h"
#include "platform/windows/window_control.h"

namespace quillo {
namespace {

struct NotedActions final : DocumentActions {
    Task<> note(const char* what) {
        done << what;
        co_return;
    }
    EditorController* current() override { return nullptr; }
    Task<> newProject() override { return note("new"); }
    Task<> importArtwork() override { return note("import"); }
    Task<> openPaths(QStringList) override { return note("paths"); }
    Task<> openProjects() override { return note("open"); }
    Task<> save() override { return note("save"); }
    Task<> saveAs() override { return note("save as"); }
    Task<> saveProject() override { return note("save project"); }
    Task<> exportRuntime() override { return note("export"); }
    Task<> showNext() override { return note("next"); }
    Task<> showPrevious() override { return note("previous"); }
    Task<> closeCurrent() override { return note("close"); }

    QStringList done;
};

// A separator becomes a bare "- " and an entry its label with ", ", so a File menu of New, a
// separator and Exit reads "File: New, - Exit, ".
QString linesOf(const std::vector<MainMenu>& menus) {
    QString text;
    for (const MainMenu& menu : menus) {
        text += menu.label + ": ";
        for (const KMenuItem& item : menu.items) text += item.separator ? QStringLiteral("- ") : item.label + ", ";
    }
    return text;
}

TEST(MainMenus, offerWhatThereIsSomethingBehind) {
    QWidget owner;
    // Asking for the id makes Qt create the native window. Without it windowHandle() is null, and
    // the next line dereferences that.
    owner.winId();
    platform::WindowControl window(*owner.windowHandle());
    NotedActions documents;
    const NoticeRegistry notices;
    MenuCommands more;
    EXPECT_EQ(
        linesOf(mainMenus(&owner, documents, window, notices, more)),
        "File: New Project…, - Save Project, Save As…, Export Runtime…, Open Project…, Import PSD…, Load PNG Folder…, "
        "Load mocap, - Exit, Info: About, - Licenses…, Legal…, ");

    more.saveToCloud = more.openCloudFiles = more.checkForUpdates = [] {};
    QByteArray screenshot;
    more.sendFeedback = [&](QByteArray png) { screenshot = png; };
    QString opened;
    more.openSettings = [&](QWidget*, QString section) { opened = section; };
    more.settingsSections = [] { return std::vector<std::pair<QString, QString>>{{"theme", "Theme"}}; };
    const std::vector<MainMenu> menus = mainMenus(&owner, documents, window, notices, more);
    EXPECT_EQ(
        linesOf(menus),
        "File: New Project…, - Save Project, Save As…, Save to cloud…, Export Runtime…, Open Project…, Import PSD…, "
        "Load PNG Folder…, Load mocap, - Your files, - Exit, Settings: Theme, "
        "Info: Check for updates…, About, Send feedback, - Licenses…, Legal…, ");
    // The indexes count separators too: 1 is the one after New Project…, and 4 is Save to cloud…,
    // which is no document action.
    for (const int index : {0, 2, 3, 5, 6, 7}) menus[0].items[std::size_t(index)].onTap();
    EXPECT_EQ(documents.done.join(", "), "new, save project, save as, export, open, import");
    EXPECT_EQ(menus[0].items[3].shortcut, "Ctrl+Shift+S");
    // Settings is at 1 because sections were given; in the first build Info stood there. The
    // callback gets the id "theme", not the title "Theme".
    menus[1].items[0].onTap();
    EXPECT_EQ(opened, "theme");
    menus[2].items[2].onTap();
    // The picture may come after the tap has returned, hence the wait. PNG data begins with the
    // byte 0x89 and the letters PNG.
    EXPECT_TRUE(QTest::qWaitFor([&] { return screenshot.startsWith("\x89PNG"); }));
}

}  // namespace
}  // namespace quillo
