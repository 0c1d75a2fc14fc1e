#pragma once

// The drive of a network that is gone lets everybody wait who asks it for a file, for minutes or forever. The window never
// does, and work that others wait for shall not.

#include <QFuture>

#include "app/base/files.h"
#include "app/base/task.h"

namespace quillo {

/// Whether the drive tells anything of `path` within 2 s, also that nothing is there. However often it is asked, one thread
/// waits for the answer.
Task<bool> isAnswering(QString path);

/// Waits for work on `path` as long as its drive answers. False when it no longer does: the work then goes on by itself, and
/// may still end well.
Task<bool> isDoneWhileAnswering(QFuture<void> work, QString path);

/// What is told of a drive that doesn't answer.
FileError noAnswerError(const QString& action, const QString& path);

}  // namespace quillo
