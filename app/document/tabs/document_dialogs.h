#pragma once

#include <optional>

#include <QStringList>

#include "app/base/task.h"
#include "app/document/project/save_project.h"
#include "app/document/saving/recovery.h"

namespace quillo {

/// Where a file could be saved.
struct SaveFileSuggestion {
    QString title{};
    QString folder{};  // empty: where the user was last
    QString name{};
    QString extension{};  // without the dot
};

enum class UnsavedAnswer { save, discard, cancel };
enum class RecoveryAnswer { restore, discard, later };
enum class ReplaceAnswer { saveAs, replace, cancel };

/// What opening, saving and closing ask the artist.
class DocumentDialogs {
public:
    virtual ~DocumentDialogs() = default;

    /// A path that ends in the extension; empty when cancelled. The user agreed to replace a file that is there.
    virtual Task<QString> pickSaveFile(SaveFileSuggestion suggestion) = 0;
    virtual Task<QStringList> pickProjects() = 0;
    /// A PSD or PSB file; empty when cancelled.
    virtual Task<QString> pickArtwork() = 0;
    /// None when cancelled.
    virtual Task<std::optional<BundleSaveOptions>> askSaveOptions() = 0;
    /// Before a changed document is closed.
    virtual Task<UnsavedAnswer> askUnsaved(QString name) = 0;
    /// Before a save leaves out what no other file has; `save` saves it, too.
    virtual Task<UnsavedAnswer> askLeaveOut(QString name) = 0;
    /// Before what another program has saved since is replaced.
    virtual Task<ReplaceAnswer> askReplace(QString name) = 0;
    /// Closing the dialog without an answer means `later`.
    virtual Task<RecoveryAnswer> promptRecovery(QString name, RecoveryCandidate candidate) = 0;
};

}  // namespace quillo
