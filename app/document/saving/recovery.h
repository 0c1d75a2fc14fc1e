#pragma once

#include <map>
#include <optional>

#include <QDateTime>
#include <QSize>
#include <QString>

#include "app/base/task.h"
#include "app/files/bundle/file_stamp.h"

namespace quillo {

/// Work that a crash left beside a project file.
struct RecoveryCandidate {
    QString path{};        // of the autosave
    QDateTime modified{};  // local time
    bool isStale = false;  // the project file is another than the one that the autosave was made of
};

/// None when there is nothing to offer. Removes an autosave that tells nothing of its project and is no newer.
Task<std::optional<RecoveryCandidate>> findAutosave(QString projectPath);

/// The state of the project file that an autosave was made of; none when it doesn't tell or is unreadable.
std::optional<FileStamp> readRecoveryOf(const QString& autosavePath);

/// How large the textures of a project file are, by layer. None of an unreadable project.
std::map<int, QSize> readTextureSizes(const QString& projectPath);

}  // namespace quillo
