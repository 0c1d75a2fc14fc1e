#pragma once

#include <functional>
#include <vector>

#include <QByteArray>
#include <QString>

#include "app/base/task.h"
#include "app/document/tabs/document_dialogs.h"
#include "app/files/tracker/tracker_entries.h"

namespace quillo {

class EditorSession;
struct TrainedKernel;

/// The open documents and the questions to the artist, as the cloud's transfers need them. The shell implements it.
class OpenDocumentsPort {
public:
    using KernelEdit = std::function<void(TrainedKernel&)>;

    virtual ~OpenDocumentsPort() = default;

    /// The session in front; null while no document is open there.
    virtual EditorSession* front() = 0;
    virtual std::vector<EditorSession*> sessions() = 0;

    /// Saves the document where it lies, or asks where it shall. False when it wasn't saved, which the artist knows
    /// then.
    virtual Task<bool> save(EditorSession& session, BundleSaveOptions options) = 0;
    /// A path for a project that no tab shows; empty when cancelled.
    virtual Task<QString> pickProjectPath(SaveFileSuggestion suggestion) = 0;
    virtual Task<QString> pickSaveFile(SaveFileSuggestion suggestion) = 0;
    virtual Task<QString> pickFolder(QString title) = 0;
    virtual Task<std::optional<BundleSaveOptions>> askSaveOptions() = 0;
    virtual Task<> openProject(QString path) = 0;
    /// Shows the sign-in dialog; false when the artist isn't signed in afterwards.
    virtual Task<bool> signIn() = 0;

    /// The document as a runtime model file, with what `edit` makes of the kernel. Throws what it lacks.
    virtual Task<QByteArray> buildRuntime(EditorSession& session, KernelEdit edit = {}) = 0;
    /// A PNG; empty when there is nothing to show.
    virtual Task<QByteArray> renderCover(EditorSession& session) = 0;
    /// As one undo step.
    virtual void importMocap(EditorSession& session, TrackerDataSet set) = 0;
};

}  // namespace quillo
