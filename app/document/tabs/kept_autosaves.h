#pragma once

#include <QString>

namespace quillo {

/// For an autosave that the user has not decided about: it leaves the place where the next autosave goes and a save
/// removes it.
void setAsideAutosave(const QString& projectPath);

/// Puts the youngest autosave that was set aside back in its place, unless a new one is there.
void bringBackAutosave(const QString& projectPath);

}  // namespace quillo
