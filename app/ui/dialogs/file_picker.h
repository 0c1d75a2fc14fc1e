#pragma once

#include <QStringList>

#include "app/base/task.h"

namespace quillo {

// All of them wait for the answer while the app goes on, and belong to the window in use. What comes back is
// empty when the artist cancelled. Extensions come without their dots. The title may be the menu entry that asks: its "…"
// is left out.

/// One file that is there.
Task<QString> pickFile(QStringList extensions, QString title);
Task<QStringList> pickFiles(QStringList extensions, QString title);
Task<QString> pickFolder(QString title);

/// A path that ends in the extension, beginning with this suggestion; without a folder where the artist was last.
/// The artist agreed to replace a file that is there.
Task<QString> pickFileToSave(QString title, QString folder, QString name, QString extension);

}  // namespace quillo
