#pragma once

#include <functional>
#include <vector>

#include "app/ui/kit/menu.h"

namespace quillo {

/// What can be done with an entry of a list, beside choosing it.
struct EntryMenu {
    QString name{};
    std::vector<KMenuItem> extras{};
    QString renameTitle{};
    /// Called with another name, never with an empty one. Without it the entry can't be renamed.
    std::function<void(const QString&)> onRename{};
    std::function<void()> onDelete{};
};

/// Opens the menu at a place on the screen. The callbacks may outlive `owner`, whose end closes the menu and the dialog.
void showEntryMenu(QWidget* owner, EntryMenu menu, QPoint at);

}  // namespace quillo
