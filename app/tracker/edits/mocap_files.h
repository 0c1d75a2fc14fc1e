#pragma once

#include <QStringList>

#include "app/base/task.h"

namespace quillo {

struct EditorContext;
struct TrackerDataSet;

// The document's mocap library and files. Reading and writing happen in the background; a document that was closed or
// replaced meanwhile takes nothing. All throw what the user can be told, and then have changed nothing.

/// What an import brought, and the names of files that it had no use for.
struct ImportedMocap {
    std::size_t snapshots = 0;
    std::size_t takes = 0;
    QStringList sets{};  // by their paths: openMocapSet() adds them
    QStringList others{};
};
/// Lists of frames (.json), which take the place of all snapshots, and clips (.vclip), which become takes. One undo step.
Task<ImportedMocap> importMocapFiles(EditorContext& session, QStringList paths);
/// Adds all of a mocap set (.qilmocap), as one undo step. Gives unreadNames() of the set; none when it holds nothing.
Task<std::optional<QStringList>> openMocapSet(EditorContext& session, QString path);
Task<> saveMocapSet(EditorContext& session, QString path);

/// What of a set can't be read: takes by their names, the rest by that of its entry.
QStringList unreadNames(const TrackerDataSet& data);

}  // namespace quillo
