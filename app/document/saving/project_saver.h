#pragma once

#include <functional>
#include <unordered_map>

#include <QPromise>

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

    /// Makes `path` the document's file. Throws what kept the file from being written; the file and the document's
    /// state are then as before. Also throws when the session ends before its turn.
    Task<> saveDocumentToPath(EditorSession& session, QString path, BundleSaveOptions options = {});

    /// Writes what changed since the latest save beside the project file. False when there is nothing to write.
    Task<bool> autosaveDocument(EditorSession& session);

    /// Done when no write is under way.
    Task<> finishWrites();

private:
    Task<ProjectContent> writeBundleSafely(EditorSession& session, QString path, BundleSaveOptions options);
    Task<> waitForWrites(QString path);
    QByteArray renderProjectCover(EditorSession& session);
    void notifyBundleWritten(DocumentFileState& files, const QString& path, bool isManual);

    const ProjectSections& sections_;
    CoverRenderer* const covers_;
    std::unordered_map<QString, std::shared_ptr<QPromise<void>>> pending_;  // the latest write to each path
};

}  // namespace quillo
