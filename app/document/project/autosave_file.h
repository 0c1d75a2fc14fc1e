#pragma once

// The autosaves that lie beside a project: "<project>.autosave", "<project>.autosave.1", … Each open document has one of
// its own, which it keeps locked: two studios may have one project open. What isn't locked was left by a crash.

#include <vector>

#include <QString>

#include "app/base/task.h"
#include "app/files/bundle/project_bundle.h"

namespace quillo {

/// An autosave that nobody else touches as long as this lives.
struct AutosaveFile {
    QString path{};
    platform::FileLock lock{};

    /// False also when somebody has removed it.
    bool exists() const { return lock.isOf(path); }
    void remove();
};

/// In the background. Waits for it, unless the drive doesn't answer.
Task<> removeAutosave(AutosaveFile file);

/// The autosaves of a project that nobody has open, the youngest first.
std::vector<AutosaveFile> takeLeftAutosaves(const QString& projectPath);

/// The project of an autosave; any other path as it is.
QString projectPathOf(const QString& path);

/// Takes the place of `own`, or has one of its own beside the project when that doesn't exist. Throws like
/// writeProjectBundle().
AutosaveFile writeAutosave(const QString& projectPath, AutosaveFile own, ProjectBundle bundle);

}  // namespace quillo
