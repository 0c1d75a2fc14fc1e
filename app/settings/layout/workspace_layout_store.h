#pragma once

#include <functional>

#include "app/base/change_notifier.h"
#include "app/base/ordered_map.h"
#include "app/settings/database/preferences_table.h"
#include "app/settings/layout/workspace_layout.h"

namespace quillo {

/// The layout of every workspace, kept in the database from run to run.
class WorkspaceLayoutStore : public ChangeNotifier {
public:
    explicit WorkspaceLayoutStore(AppDatabase& database);

    WorkspaceLayout layoutFor(const QString& workspace) const;

    /// Changes a workspace's layout:
    ///   store.storeLayout("Rig", [](WorkspaceLayout& layout) { layout.leftCollapsed = true; });
    /// When it can't be written, that is logged and the change lasts for this run.
    void storeLayout(const QString& workspace, const std::function<void(WorkspaceLayout&)>& update);

private:
    PreferencesTable table_;
    OrderedMap<QString, WorkspaceLayout> layouts_;
};

}  // namespace quillo
