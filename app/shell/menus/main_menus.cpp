/*
 * Builds the main menus from the document actions, the window and a set of optional commands.
 * Items gathers each menu's entries and drops those whose command is empty, and a menu left with
 * no entries is dropped as a whole. The entries hold references and pointers to what they act on,
 * so those objects must outlive the menus. Longer actions are coroutines, spawned when an entry is
 * chosen.
 */
#include "app/shell/menus/main_menus.h"

#include "app/base/guarded.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/shell/about/about_dialogs.h"
#include "app/shell/documents/document_actions.h"
#include "app/shell/documents/document_keys.h"
#include "app/shell/editor/editor_controller.h"
#include "app/shell/menus/feedback_screenshot.h"
#include "app/tracker/panels/files/mocap_file_actions.h"
#include "app/ui/dialogs/file_picker.h"
#include "app/ui/kit/dialog.h"
#include "platform/windows/window_control.h"

namespace quillo {

Task<> importPngFolder(DocumentActions& documents) {
    const QString folder = co_await pickFolder(documentMessages().chooseTheFolderOfPngParts());
    // No folder chosen means nothing to open.
    if (folder.isEmpty()) co_return;
    const QStringList paths{folder};
    co_await documents.openPaths(paths);
}

namespace {

Task<> askForFeedback(QPointer<QWidget> owner, Callback<void(QByteArray)> send) {
    // The owner must be alive when this starts, since its window is looked up before the first
    // wait.
    const QPointer<QWidget> window(owner->window());
    const QByteArray screenshot = co_await captureFeedbackScreenshot(window);
    // The owner may have gone during the capture, and then nothing is sent. An empty screenshot is
    // still passed on.
    if (owner) send(screenshot);
}

Task<> loadMocap(DocumentActions& documents) {
    EditorController* const editor = documents.current();
    if (!editor) co_return;
    QString told = documentMessages().noDocumentOpenSentence();
    // The qualified name picks the function declared outside this unnamed namespace; it returns
    // the text to show, and an empty text means there is nothing to tell. Without a document the
    // sentence set above is shown instead.
    if (editor->context().document.layers.document()) told = co_await quillo::loadMocap(editor->context());
    if (told.isEmpty()) co_return;
    const QStringList answers{commonMessages().ok()};
    const QString title = trackerMessages().loadMocap();
    co_await askChoice(nullptr, title, told, answers);
}

/// Collects the items of a menu; those without an action are left out, and so are lines at its ends.
class Items {
public:
    void add(QString label, Callback<void()> action, QString shortcut = {}) {
        if (!action) return;
        // A line is only remembered until the next real item arrives, so none can stand first or
        // last and several in a row become one. In the file menu without openCloudFiles, the two
        // lines around that item leave a single separator before the exit item.
        if (line_ && !items_.empty()) items_.push_back(menuSeparator());
        line_ = false;
        items_.push_back({.label = std::move(label), .shortcut = std::move(shortcut), .onTap = std::move(action)});
    }
    void addLine() { line_ = true; }
    std::vector<KMenuItem> take() { return std::move(items_); }

private:
    std::vector<KMenuItem> items_;
    bool line_ = false;
};

std::vector<KMenuItem> fileMenu(DocumentActions& documents, platform::WindowControl& window, const MenuCommands& more) {
    const DocumentMessages say = documentMessages();
    Items items;
    const auto add = [&](QString label, DocumentAction action) {
        // The inner function runs long after this one has returned, so it copies the member
        // pointer and refers only to the documents.
        items.add(std::move(label), [&documents, action] { spawn((documents.*action)(), "file menu"); }, shortcutOf(action));
    };
    add(say.newProjectTitleDots(), &DocumentActions::newProject);
    items.addLine();
    // Written out because the item runs saveProject but shows the shortcut that belongs to save.
    items.add(
        say.saveProject(), [&documents] { spawn(documents.saveProject(), "file menu"); },
        shortcutOf(&DocumentActions::save));
    add(say.saveAs(), &DocumentActions::saveAs);
    items.add(accountMessages().saveToCloud(), more.saveToCloud);
    add(say.exportRuntimeTitleDots(), &DocumentActions::exportRuntime);
    add(say.openProject(), &DocumentActions::openProjects);
    add(say.importPsd(), &DocumentActions::importArtwork);
    items.add(say.loadPngFolder(), [&documents] { spawn(importPngFolder(documents), "file menu"); });
    items.add(trackerMessages().loadMocap(), [&documents] { spawn(loadMocap(documents), "file menu"); });
    items.addLine();
    items.add(hubMessages().yourFiles(), more.openCloudFiles);
    items.addLine();
    items.add(commonMessages().exit(), [&window] { window.close(); });
    return items.take();
}

std::vector<KMenuItem> settingsMenu(QWidget* owner, const MenuCommands& more) {
    Items items;
    // The items below wrap openSettings in a function that is never empty, so Items could not
    // notice that it is missing. The empty result makes mainMenus drop this menu.
    if (!more.openSettings || !more.settingsSections) return {};
    for (const auto& [id, title] : more.settingsSections())
        items.add(title, [owner, open = more.openSettings, id = id] { open(owner, id); });
    return items.take();
}

std::vector<KMenuItem> infoMenu(QWidget* owner, const NoticeRegistry& notices, const MenuCommands& more) {
    Items items;
    items.add(settingsMessages().checkForUpdatesDots(), more.checkForUpdates);
    // The rows are asked for when the dialog opens, not when the menu is built; without a source
    // the dialog gets an empty list.
    items.add(editorMessages().about(),
              [owner, rows = more.aboutRows] { showAboutDialog(owner, rows ? rows() : LabelledTexts()); });
    // Tested here for the same reason as in settingsMenu: the wrapping function would always count
    // as an action.
    if (more.sendFeedback) {
        items.add(accountMessages().sendFeedback(),
                  [owner, send = more.sendFeedback] { spawn(askForFeedback(owner, send), "feedback"); });
    }
    items.addLine();
    items.add(editorMessages().licensesDots(), [owner, &notices] { showLicensesDialog(owner, notices); });
    items.add(editorMessages().legal(), [owner, site = more.accountSite] { showLegalDialog(owner, site); });
    return items.take();
}

}  // namespace

std::vector<MainMenu> mainMenus(QWidget* owner, DocumentActions& documents, platform::WindowControl& window,
                                const NoticeRegistry& notices, const MenuCommands& more) {
    std::vector<MainMenu> menus{{editorMessages().file(), fileMenu(documents, window, more)},
                                {settingsMessages().settings(), settingsMenu(owner, more)},
                                {commonMessages().info(), infoMenu(owner, notices, more)}};
    // Without the settings commands, for example, only the file and info menus remain.
    std::erase_if(menus, [](const MainMenu& menu) { return menu.items.empty(); });
    return menus;
}

}  // namespace quillo
