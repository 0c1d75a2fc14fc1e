/*
 * Builds the menu of a list entry from the caller's extras, an optional rename and a delete, and
 * opens it. Renaming goes on in a spawned task that waits for a text dialog.
 */
#include "app/rig/panels/parts/entry_menu.h"

#include "app/l10n/common_messages.h"
#include "app/ui/kit/dialog.h"

namespace quillo {

namespace {

Task<> renameEntry(QWidget* owner, QString title, QString name, std::function<void(const QString&)> rename) {
    const std::optional<QString> entered = co_await askText(owner, title, name);
    // A cancelled dialog, an empty text and the unchanged name all end here without calling back.
    if (entered && !entered->isEmpty() && *entered != name) rename(*entered);
}

}  // namespace

void showEntryMenu(QWidget* owner, EntryMenu menu, QPoint at) {
    std::vector<KMenuItem> items = std::move(menu.extras);
    if (!items.empty()) items.push_back(menuSeparator());
    if (menu.onRename) {
        items.push_back({.label = commonMessages().renameDots(),
                         .onTap = [owner, title = menu.renameTitle, name = menu.name, rename = menu.onRename] {
                             spawn(renameEntry(owner, title, name, rename), "Rename");
                         }});
        items.push_back(menuSeparator());
    }
    items.push_back({.label = commonMessages().deleteEntry(), .tone = KRowActionTone::danger, .onTap = menu.onDelete});
    pushThemedPopupRoute(owner, std::move(items), at);
}

}  // namespace quillo
