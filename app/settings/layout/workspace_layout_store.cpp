/*
 * Keeps layouts in memory, read once from the preferences table at construction and written back
 * on each change. Every stored layout is laid over its workspace's default; a workspace without
 * one gets the default itself.
 */
#include "app/settings/layout/workspace_layout_store.h"

#include "app/base/json.h"
#include "app/base/log.h"
#include "app/settings/database/app_database.h"

namespace quillo {

namespace {

// Sets layouts apart from other preferences in the same table: "layout.Stage" holds Stage's.
const QString kPrefix = QStringLiteral("layout.");

}  // namespace

WorkspaceLayoutStore::WorkspaceLayoutStore(AppDatabase& database) : table_(database) {
    for (const auto& [key, value] : table_.loadPreferenceRows()) {
        if (!key.startsWith(kPrefix) || !value.is_object()) continue;
        const QString workspace = key.mid(kPrefix.size());
        layouts_.set(workspace, layoutFromJson(value, defaultLayoutOf(workspace)));
    }
}

WorkspaceLayout WorkspaceLayoutStore::layoutFor(const QString& workspace) const {
    const WorkspaceLayout* stored = layouts_.get(workspace);
    return stored ? *stored : defaultLayoutOf(workspace);
}

void WorkspaceLayoutStore::storeLayout(const QString& workspace, const std::function<void(WorkspaceLayout&)>& update) {
    // The update works on a copy, so if it throws, nothing has changed.
    WorkspaceLayout layout = layoutFor(workspace);
    update(layout);
    // Set before writing, so that a failed save still leaves the change for this run.
    layouts_.set(workspace, layout);
    try {
        table_.upsertPreferenceRow(kPrefix + workspace, layoutToJson(layout));
    } catch (const std::exception& error) {
        logLine("WorkspaceLayoutStore",
                QStringLiteral("layout of %1 not saved (%2)").arg(workspace, QString::fromUtf8(error.what())));
    }
    notifyListeners();
}

}  // namespace quillo
