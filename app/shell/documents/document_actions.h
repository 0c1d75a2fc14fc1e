#pragma once

#include <QStringList>

#include "app/base/change_notifier.h"
#include "app/base/task.h"

namespace quillo {

class EditorController;

/// The open documents, as the keys, menus and drops of the shell see them. Listeners hear when another document
/// comes to the front. What goes wrong is told to the user inside.
class DocumentActions : public ChangeNotifier {
public:
    virtual ~DocumentActions() = default;

    /// The session in front; null while there is none.
    virtual EditorController* current() = 0;

    /// Opens files and folders, each when the one before is done.
    virtual Task<> openPaths(QStringList paths) = 0;
    /// Lets the user choose projects.
    virtual Task<> openProjects() = 0;
    /// Asks for a place when the document has none yet.
    virtual Task<> save() = 0;
    virtual Task<> saveAs() = 0;
};

}  // namespace quillo
