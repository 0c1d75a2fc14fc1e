#pragma once

#include <QString>

namespace quillo {

class AppDatabase;

/// The projects that were opened or saved, one row for each path.
class RecentProjectsTable {
public:
    explicit RecentProjectsTable(AppDatabase& database) : database_(database) {}

    /// As opened now. Throws DatabaseError.
    void upsertRecentProject(const QString& name, const QString& path, const QString& projectId);

private:
    AppDatabase& database_;
};

}  // namespace quillo
