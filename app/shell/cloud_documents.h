/*
 * Implements the port through which cloud code reaches the open documents, so that this code needs
 * no knowledge of tabs or dialogs. The object owns none of the services it passes calls to.
 */
#pragma once

#include "app/cloud/documents/open_documents_port.h"
#include "app/shell/documents/document_tab.h"

namespace quillo {

class DocumentDialogs;
class ProjectSaver;
class QilAccountService;
class TabManager;

/// Lends the tabs and the questions to the artist to what travels to and from the cloud.
class CloudDocuments final : public OpenDocumentsPort {
public:
    // Holds references, so the four services must outlive the object.
    struct Inputs {
        TabManager& tabs;
        ProjectSaver& saver;
        DocumentDialogs& dialogs;
        QilAccountService& account;
    };
    explicit CloudDocuments(const Inputs& inputs) : with_(inputs) {}

    // Null while the front tab is empty or opening.
    EditorSession* front() override;
    std::vector<EditorSession*> sessions() override;
    // False also when the document was closed.
    Task<bool> save(EditorSession& session, BundleSaveOptions options) override;
    Task<QString> pickProjectPath(SaveFileSuggestion suggestion) override;
    Task<QString> pickSaveFile(SaveFileSuggestion suggestion) override;
    Task<QString> pickFolder(QString title) override;
    Task<std::optional<BundleSaveOptions>> askSaveOptions() override;
    Task<> openProject(QString path) override;
    Task<bool> signIn() override;
    // Throws when the document was closed or replaced by another.
    Task<QByteArray> buildRuntime(EditorSession& session, KernelEdit edit) override;
    Task<QByteArray> renderCover(EditorSession& session) override;
    void importMocap(EditorSession& session, TrackerDataSet set) override;

private:
    /// Null when it was closed.
    DocumentTabPtr tabOf(EditorSession& session) const;

    const Inputs with_;
};

}  // namespace quillo
