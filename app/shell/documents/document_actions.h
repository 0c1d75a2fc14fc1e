#pragma once

#include <QStringList>

#include "app/base/change_notifier.h"
#include "app/base/task.h"

namespace quillo {

class EditorController;

/// The open documents, as the keys, menus and drops of the shell see them. Listeners hear when another document
/// comes to the front. What goes wrong is told to the user inside. All actions are tasks, so that a menu or a table
/// of keys runs them alike.
class DocumentActions : public ChangeNotifier {
public:
    virtual ~DocumentActions() = default;

    /// The session in front; null while there is none.
    virtual EditorController* current() = 0;

    /// Asks where the project shall lie, then for the artwork that it begins with.
    virtual Task<> newProject() = 0;
    /// Lets the user choose a PSD, which becomes a project.
    virtual Task<> importArtwork() = 0;
    /// Opens files and folders, each when the one before is done.
    virtual Task<> openPaths(QStringList paths) = 0;
    /// Lets the user choose projects.
    virtual Task<> openProjects() = 0;

    /// Asks for a place when the document has none yet.
    virtual Task<> save() = 0;
    virtual Task<> saveAs() = 0;
    /// saveAs() for a document without a place, else save().
    virtual Task<> saveProject() = 0;
    /// The runtime model of the document in front, where the user wants it.
    virtual Task<> exportRuntime() = 0;

    /// Brings the next document to the front; after the last comes the first.
    virtual Task<> showNext() = 0;
    virtual Task<> showPrevious() = 0;
    /// Closes the document in front, unless it is the only one.
    virtual Task<> closeCurrent() = 0;
};

}  // namespace quillo
