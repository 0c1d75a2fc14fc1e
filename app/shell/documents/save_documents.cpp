// How the tab manager saves documents and exports runtime models.

#include <algorithm>

#include <QFileInfo>

#include "app/base/background.h"
#include "app/base/files.h"
#include "app/base/guarded.h"
#include "app/base/slow_drives.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/document/open/until_loaded.h"
#include "app/document/project/document_file_state.h"
#include "app/document/project/file_names.h"
#include "app/document/saving/project_loader.h"
#include "app/document/saving/project_saver.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/notices/background_task_tracker.h"
#include "app/notices/status_line.h"
#include "app/shell/documents/runtime_model_job.h"
#include "app/shell/documents/tab_manager.h"
#include "app/tracker/edits/mocap_edits.h"
#include "app/tracker/library/calibration_pairs.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/link/tracker_service.h"

namespace quillo {

namespace {

/// Beside the file that the document came from, with its name.
SaveFileSuggestion suggestionFor(DocumentTab& tab, QString title, QString (*fileNameFor)(const QString& path),
                                 QString extension) {
    // A document from /art/cat.psd gets the folder /art and a name made from that path. One
    // without a file gets no folder, and its name is made from the untitled text.
    const QString source = tab.sourcePath();
    return {.title = std::move(title),
            .folder = source.isEmpty() ? QString() : QFileInfo(source).absolutePath(),
            .name = fileNameFor(source.isEmpty() ? tab.name() : source),
            .extension = std::move(extension)};
}

}  // namespace

void TabManager::tellNotSaved(const QString& reason) {
    with_.status.show(commonMessages().couldNotSaveError(reason), AppNoticeKind::warning);
}

/// Lets a document that is being opened arrive first. False when there is none, or when something that the user asked
/// for before waits already.
Task<bool> TabManager::untilReady(DocumentTabPtr tab, QString busyLabel) {
    // One waiter at a time: a second save or export during the same load gets false and does
    // nothing, instead of running after the first.
    if (tab->isEmpty() || tab->isAwaited) co_return false;
    if (!tab->isOpening) co_return true;
    const WeakGuard alive = tab->editor.watch();
    const BusyTask busy(with_.tasks, busyLabel);
    tab->isAwaited = true;
    co_await untilLoaded(tab->editor);
    // The shared pointer keeps the tab beyond its closing, so the flag can be reset; whether its
    // editor still lives is checked after that.
    tab->isAwaited = false;
    co_return alive && !tab->isEmpty();
}

// ---- Projects ----

Task<> TabManager::save() {
    with_.takeTypedText();
    // Taken before the first wait, so the save goes to this tab even if another comes to the front
    // meanwhile.
    const DocumentTabPtr tab = front();
    const BundleSaveOptions options;
    co_await saveTab(tab, options);
}

Task<> TabManager::saveAs() {
    with_.takeTypedText();
    const DocumentTabPtr tab = front();
    const QString label = documentMessages().savingProject();
    const bool isReady = co_await untilReady(tab, label);
    if (!isReady) co_return;
    const std::optional<BundleSaveOptions> options = co_await with_.dialogs.askSaveOptions();
    if (options) co_await saveDocumentAs(tab, *options);
}

Task<> TabManager::saveProject() {
    // While a document is opening its path may not be known yet; save() waits for it and then asks
    // for a place if there is still none.
    const bool hasPlace = front()->isOpening || !front()->files().path().isEmpty();
    return hasPlace ? save() : saveAs();
}

Task<bool> TabManager::saveTab(DocumentTabPtr tab, BundleSaveOptions options) {
    const QString label = documentMessages().savingProject();
    const bool isReady = co_await untilReady(tab, label);
    if (!isReady) co_return false;
    const QString path = tab->files().path();
    if (path.isEmpty()) co_return co_await saveDocumentAs(tab, options);
    co_return co_await saveToPath(tab, path, options);
}

Task<bool> TabManager::saveDocumentAs(DocumentTabPtr tab, BundleSaveOptions options) {
    const WeakGuard alive = tab->editor.watch();
    const SaveFileSuggestion suggestion =
        suggestionFor(*tab, documentMessages().saveProject(), projectFileNameFor, QStringLiteral("qilproject"));
    const QString path = co_await pickProjectPath(tab, suggestion);
    if (!alive || path.isEmpty()) co_return false;
    co_return co_await saveToPath(tab, path, options);
}

/// The file of another tab is refused: two tabs would save over each other.
Task<QString> TabManager::pickProjectPath(DocumentTabPtr tab, SaveFileSuggestion suggestion) {
    const WeakGuard alive = guard_.watch();
    const QString path = co_await with_.dialogs.pickSaveFile(suggestion);
    if (!alive || path.isEmpty()) co_return QString();
    const DocumentTabPtr other = co_await tabOf(path);
    if (!alive) co_return QString();
    // newProject() passes no tab, so for it the file of any open tab is refused.
    if (!other || other == tab) co_return path;
    tellNotSaved(documentMessages().nameIsOpenInAnotherTab(other->name()));
    co_return QString();
}

/// Whether the pictures or the tracker's data are left out while no other file has them.
Task<bool> TabManager::leavesOutOnlyCopy(DocumentTabPtr tab, QString path, BundleSaveOptions options) {
    const DocumentFileState& files = tab->files();
    const EditorContext& context = tab->editor.context();
    const WeakGuard alive = tab->editor.watch();
    const QString place = co_await findPlace(path);
    if (!alive) co_return false;
    // Another file counts as a copy only if this save doesn't write over it and it is still as the
    // document knows it. Saving over the document's own file gives false here, since what is left
    // out would vanish from it.
    const bool hasOtherFile = place != files.place && co_await files.isFileAsKnown();
    if (!alive) co_return false;
    // Tracker data is at risk when it is left out and not held by that other file, but an empty
    // library without calibration pairs has nothing to lose.
    if (!options.includeMocap && !(hasOtherFile && files.isMocapSaved())) {
        const bool isEmpty = context.document.part<MocapLibrary>().data().isEmpty() &&
                             context.document.part<CalibrationPairs>().pairs().empty();
        if (!isEmpty) co_return true;
    }
    // Compares the finest form of each picture. One that isn't saved is enough to go on to the
    // artwork, the last place where the pictures may still lie.
    const auto isSaved = [&](const auto& picture) { return files.isSaved(picture.first, finestOf(picture.second)); };
    if (options.includeTextures || (hasOtherFile && std::ranges::all_of(context.pixels.records(), isSaved)))
        co_return false;
    const BusyTask busy(with_.tasks, documentMessages().savingProject());
    co_return !co_await with_.loader.isAllInArtwork(tab->editor);
}

Task<bool> TabManager::saveToPath(DocumentTabPtr tab, QString path, BundleSaveOptions options) {
    const WeakGuard alive = guard_.watch();
    // Agreement to replace a changed file skips this question, which was put before the first
    // attempt.
    if (!options.agreed && (!options.includeTextures || !options.includeMocap)) {
        const bool isLost = co_await leavesOutOnlyCopy(tab, path, options);
        if (!alive || indexOf(tab) < 0) co_return false;
        const QString name = tab->name();
        // Here discard means going on without the parts; if nothing would be lost, it stands
        // without asking. Save puts both parts back in, even if just one was left out.
        UnsavedAnswer answer = UnsavedAnswer::discard;
        if (isLost) answer = co_await with_.dialogs.askLeaveOut(name);
        if (!alive || indexOf(tab) < 0 || answer == UnsavedAnswer::cancel) co_return false;
        if (answer == UnsavedAnswer::save) options.includeTextures = options.includeMocap = true;
    }
    // The recording must end before the write, so that its take is in the library that gets saved.
    // Other saves let it run on.
    if (tab->isClosing && isRecordedInto(*tab))
        with_.recorder->stopRecording(nextTakeName(tab->editor.context().document.part<MocapLibrary>().data()));
    QString error;
    // Only noted in the handler, since C++ allows no co_await there and the question has to wait
    // for an answer.
    std::optional<FileStamp> changed;
    try {
        // Ends with the block, so the task isn't listed while the user is asked about replacing.
        const BusyTask busy(with_.tasks, documentMessages().savingProject());
        co_await with_.saver.saveDocumentToPath(tab->editor, path, options);
    } catch (const FileChangedError& change) {
        changed = change.present;
    } catch (...) {
        error = currentErrorText();
    }
    if (!alive) co_return error.isEmpty() && !changed;
    if (changed) {
        const QString name = displayNameOf(path);
        const ReplaceAnswer answer = co_await with_.dialogs.askReplace(name);
        if (!alive || indexOf(tab) < 0 || answer == ReplaceAnswer::cancel) co_return false;
        if (answer == ReplaceAnswer::saveAs) co_return co_await saveDocumentAs(tab, options);
        // The stamp that the user was asked about goes along, and the same save is tried again. If
        // that ends in another FileChangedError, the question comes again with the new stamp.
        options.agreed = changed;
        co_return co_await saveToPath(tab, path, options);
    }
    if (!error.isEmpty()) {
        tellNotSaved(error);
        co_return false;
    }
    for (const DocumentTabPtr& open : tabs_) recordRecent(*open);
    notifyListeners();
    co_return true;
}

// ---- Runtime models ----

Task<> TabManager::exportRuntime() {
    with_.takeTypedText();
    const DocumentTabPtr tab = front();
    const QString label = accountMessages().buildingRuntime();
    const bool isReady = co_await untilReady(tab, label);
    if (!isReady) co_return;
    const WeakGuard alive = tab->editor.watch();
    const SaveFileSuggestion suggestion =
        suggestionFor(*tab, documentMessages().exportRuntimeTitle(), runtimeFileNameFor, QStringLiteral("qilruntime"));
    const QString path = co_await with_.dialogs.pickSaveFile(suggestion);
    if (!alive || path.isEmpty()) co_return;

    const BusyTask busy(with_.tasks, label);
    // Made after the dialog, so cancelling there is no failure. From here each return before
    // isDone is set counts as a failed model and stops a close that waits in finishModels().
    RuntimeModelJob job(tab);
    std::optional<QByteArray> model;
    // Two texts for two ways of telling: a refused build goes to the notices, a failed write to
    // the status line.
    QString refusal, error;
    tab->editor.context().commands.commitOpenEdits();
    try {
        model = co_await tab->editor.models().buildExport();
    } catch (...) {
        refusal = currentErrorText();
    }
    if (!alive) co_return;
    if (!refusal.isEmpty()) co_return reportLoadRefused(&with_.notices, refusal);
    if (!model) co_return;  // another document was opened meanwhile
    try {
        // Asked first, since the write would hang on a drive that doesn't answer.
        const bool isThere = co_await isAnswering(path);
        if (!isThere) throw noAnswerError(QStringLiteral("write"), path);
        co_await runInBackground(writeFileReplacing, path, *model);
    } catch (...) {
        error = currentErrorText();
    }
    if (!alive) co_return;
    if (!error.isEmpty()) co_return tellNotSaved(error);
    // Set after the write, as a model that isn't in its file is no finished one.
    job.isDone = true;
    const Notice notice{.message = documentMessages().runtimeExportedPath(path),
                        .key = QStringLiteral("runtime-export")};
    with_.notices.showNotice(notice);
}

}  // namespace quillo
