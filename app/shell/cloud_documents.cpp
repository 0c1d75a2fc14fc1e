/*
 * Answers what the cloud side asks of the open documents by passing it to the tab manager, the
 * saver, the dialogs or the account. Callers name a document by its session; where the tab itself
 * is needed, tabOf looks it up first, as the tab may be gone by then.
 */
#include "app/shell/cloud_documents.h"

#include "app/cloud/panels/account/sign_in_dialog.h"
#include "app/document/saving/project_saver.h"
#include "app/shell/documents/runtime_model_job.h"
#include "app/shell/documents/tab_manager.h"
#include "app/tracker/edits/mocap_edits.h"
#include "app/ui/dialogs/file_picker.h"

namespace quillo {

// Compares addresses, because the session is a member of its tab.
DocumentTabPtr CloudDocuments::tabOf(EditorSession& session) const {
    for (const DocumentTabPtr& tab : with_.tabs.tabs())
        if (&tab->editor == &session) return tab;
    return nullptr;
}

EditorSession* CloudDocuments::front() {
    const DocumentTabPtr& tab = with_.tabs.front();
    // A tab that is empty or still opening has no document to offer, so callers get null and must
    // check for it.
    return tab->isEmpty() || tab->isOpening ? nullptr : &tab->editor;
}

std::vector<EditorSession*> CloudDocuments::sessions() { return with_.tabs.sessions(); }

Task<bool> CloudDocuments::save(EditorSession& session, BundleSaveOptions options) {
    // `session` is used only before the first wait; after that the work goes through the tab.
    const DocumentTabPtr tab = tabOf(session);
    if (!tab) co_return false;
    co_return co_await with_.tabs.saveTab(tab, options);
}

Task<QString> CloudDocuments::pickProjectPath(SaveFileSuggestion suggestion) {
    return with_.tabs.pickProjectPath(nullptr, std::move(suggestion));
}

Task<QString> CloudDocuments::pickSaveFile(SaveFileSuggestion suggestion) {
    return with_.dialogs.pickSaveFile(std::move(suggestion));
}

Task<QString> CloudDocuments::pickFolder(QString title) { return quillo::pickFolder(std::move(title)); }

Task<std::optional<BundleSaveOptions>> CloudDocuments::askSaveOptions() { return with_.dialogs.askSaveOptions(); }

Task<> CloudDocuments::openProject(QString path) { return with_.tabs.openPaths({path}); }

Task<bool> CloudDocuments::signIn() { return askToSignIn(nullptr, with_.account); }

Task<QByteArray> CloudDocuments::buildRuntime(EditorSession& session, KernelEdit edit) {
    const DocumentTabPtr tab = tabOf(session);
    // Throws rather than returning empty bytes, so a caller can't take a closed document for a
    // model.
    if (!tab) throw std::runtime_error("the document was closed");
    RuntimeModelJob job(tab);
    // Edits still open are committed before the export starts, so that it contains them.
    tab->editor.context().commands.commitOpenEdits();
    const std::optional<QByteArray> model = co_await tab->editor.models().buildExport(std::move(edit));
    if (!model) throw std::runtime_error("another document was opened meanwhile");
    // Set only on success: an exception on the way leaves the job not done when it is destroyed.
    job.isDone = true;
    co_return QByteArray(*model);
}

Task<QByteArray> CloudDocuments::renderCover(EditorSession& session) { return with_.saver.renderCover(session); }

void CloudDocuments::importMocap(EditorSession& session, TrackerDataSet set) {
    mergeMocapSet(session.context(), std::move(set));
}

}  // namespace quillo
