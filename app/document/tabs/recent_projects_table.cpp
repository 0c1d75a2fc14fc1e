/*
 * Records a project as opened now, with one statement that inserts its row or refreshes the one
 * that has the path.
 */
#include "app/document/tabs/recent_projects_table.h"

#include <QDateTime>

#include "app/settings/database/app_database.h"

namespace quillo {

void RecentProjectsTable::upsertRecentProject(const QString& name, const QString& path, const QString& projectId) {
    // The values follow the column order, path first, unlike the parameters of the method.
    database_.execute(
        "insert into recent_projects(path, project_id, name, last_opened_at) values(?, ?, ?, ?) "
        "on conflict(path) do update set project_id = excluded.project_id, name = excluded.name, "
        "last_opened_at = excluded.last_opened_at",
        {path, projectId, name, QDateTime::currentMSecsSinceEpoch()});
}

}  // namespace quillo
