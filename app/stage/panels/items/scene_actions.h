#pragma once

#include <QPointer>

#include "app/base/task.h"

class QWidget;

namespace quillo {

class StageScene;

/// Asks for a scene file and puts it on the stage; tells which documents would have to be open for it.
Task<> openScene(StageScene& scene, QPointer<QWidget> owner);
/// Asks where to save the stage; tells which items no file can hold.
Task<> saveScene(StageScene& scene, QPointer<QWidget> owner);

/// A title and some lines; nothing without lines.
Task<> showItemListDialog(QPointer<QWidget> owner, QString title, QStringList lines);

}  // namespace quillo
