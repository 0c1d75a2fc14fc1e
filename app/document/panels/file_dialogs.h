#pragma once

#include "app/document/tabs/document_dialogs.h"

namespace quillo {

/// The questions about files, as dialogs over the active window. The app goes on while they stand.
class FileDialogs final : public DocumentDialogs {
public:
    Task<QString> pickSaveFile(SaveFileSuggestion suggestion) override;
    Task<QStringList> pickProjects() override;
    Task<QString> pickArtwork() override;
    Task<std::optional<BundleSaveOptions>> askSaveOptions() override;
    Task<UnsavedAnswer> askUnsaved(QString name) override;
    Task<UnsavedAnswer> askLeaveOut(QString name) override;
    Task<ReplaceAnswer> askReplace(QString name) override;
    Task<RecoveryAnswer> promptRecovery(QString name, RecoveryCandidate candidate) override;
};

}  // namespace quillo
