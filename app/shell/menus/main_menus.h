#pragma once

#include <vector>

#include "app/base/task.h"
#include "app/ui/kit/menu.h"

namespace quillo {

namespace platform {
class WindowControl;
}

class DocumentActions;
class NoticeRegistry;

/// What the main menus can do beyond the documents. The domains set it; an entry stands in its menu as soon as
/// there is something behind it.
struct MenuCommands {
    Callback<void()> saveToCloud = {};
    Callback<void()> openCloudFiles = {};
    std::function<std::vector<KMenuItem>(QWidget* owner)> accountMenu = {};  // asked whenever it opens
    Callback<void(QWidget* owner, QString section)> openSettings = {};
    std::function<std::vector<std::pair<QString, QString>>()> settingsSections = {};  // id and title of each
    Callback<void()> checkForUpdates = {};
    Callback<void(QByteArray screenshot)> sendFeedback = {};                   // a PNG, or nothing
    std::function<std::vector<std::pair<QString, QString>>()> aboutRows = {};  // what the About dialog tells besides
    QString accountSite = QStringLiteral("https://quillo.example");
};

struct MainMenu {
    QString label;
    std::vector<KMenuItem> items;
};

/// Lets the user choose a folder of pictures, which become the layers of a project.
Task<> importPngFolder(DocumentActions& documents);

/// The file, settings and info menus, made anew whenever they are shown. The owner is what dialogs belong to.
std::vector<MainMenu> mainMenus(QWidget* owner, DocumentActions& documents, platform::WindowControl& window,
                                const NoticeRegistry& notices, const MenuCommands& more);

}  // namespace quillo
