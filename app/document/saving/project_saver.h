#pragma once

#include <functional>
#include <memory>
#include <unordered_map>

#include "app/base/lifetime_guard.h"
#include "app/base/task.h"
#include "app/document/project/save_project.h"

namespace quillo {

class CoverRenderer;
class EditorSession;

/// Writes open documents to project files. One for the whole app: writes to one path happen one after the other, in
/// the order in which they were asked for. The editor stays usable meanwhile; a document is saved as it was when its
/// turn came, and edits made since leave it modified.
class ProjectSaver {
public:
    /// Borrows both; `covers` may be null.
    ProjectSaver(const ProjectSections& sections, CoverRenderer* covers) : sections_(sections), covers_(covers) {}

    /// Told of every file written; `isManual` is false for autosaves.
    std::function<void(DocumentFileState& files, const QString& path, bool isManual)> onBundleWritten;
    /// Done when everything written has left for the cloud; empty while there is none.
    std::function<Task<>()> waitForUploads;

    /// Makes `path` the document's file. Throws what kept the file from being written; the file and the document's
    /// state are then as before: FileChangedError when the document's own file was written by another program and
    /// `options` don't agree to that. Also throws when the session ends before its turn, and when the drive no longer
    /// answers: the write then goes on, and counts if it ends well while the document still lies there.
    Task<> saveDocumentToPath(EditorSession& session, QString path, BundleSaveOptions options = {});

    /// The same, and waits until the cloud has the file, too.
    Task<> saveAndWaitForSync(EditorSession& session, QString path, BundleSaveOptions options = {});

    /// The start of a new project: a file without layers, which becomes that of the session. The session must be
    /// empty. Throws like saveDocumentToPath().
    Task<> saveEmptyProject(EditorSession& session, QString path);

    /// Writes what changed since the latest save beside the project file; every picture when that is another file now, or
    /// gone. False when there is nothing to write.
    Task<bool> autosaveDocument(EditorSession& session);

    /// A picture of the document as its files show it: a PNG, or nothing.
    Task<QByteArray> renderCover(EditorSession& session);

    /// Done when no write is under way, but for those whose drive doesn't answer.
    Task<> finishWrites();

private:
    struct Turn;
    using Write = std::function<Task<>(const Turn& turn)>;

    Task<> writeDocument(EditorSession& session, WeakGuard alive, QString path, BundleSaveOptions options,
                         const Turn& turn);
    Task<> writeEmptyProject(EditorSession& session, WeakGuard alive, QString path, const Turn& turn);
    Task<> writeAutosaveOf(EditorSession& session, WeakGuard alive, QString project);
    Task<ProjectContent> collectInSteps(EditorSession& session, BundleSaveOptions options, bool endsEdits);
    ProjectContent collectContent(EditorSession& session, const BundleSaveOptions& options);
    Task<> inTurn(QString path, Write write);
    Task<> takeTurn(QString path, std::shared_ptr<Turn> turn, std::shared_ptr<Turn> earlier, Write write);
    Task<> waitForWrites(QString path);
    Task<> prepareCover(EditorSession& session);
    QImage renderProjectCover(EditorSession& session);
    void notifyBundleWritten(DocumentFileState& files, const QString& path, bool isManual);

    const ProjectSections& sections_;
    CoverRenderer* const covers_;
    std::unordered_map<QString, std::shared_ptr<Turn>> pending_;  // the latest write to each path
    LifetimeGuard guard_;
};

}  // namespace quillo
