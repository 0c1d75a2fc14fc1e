/*
 * Runs each write to a file as a Turn in a queue kept by path. The public methods wrap their work
 * in a closure and give it to inTurn(), which puts it behind the latest Turn in pending_;
 * takeTurn() runs it once that one has ended and hands its outcome back through the Turn. A write
 * collects its content from the session, leaves packing and disk work to the background, and then
 * records the result in the session's DocumentFileState. The session may close during a co_await,
 * so a WeakGuard is asked before it is touched again.
 */
#include "app/document/saving/project_saver.h"

#include <algorithm>
#include <cmath>

#include <QCoroFuture>
#include <QPromise>

#include "app/base/background.h"
#include "app/base/guarded.h"
#include "app/base/ids.h"
#include "app/base/log.h"
#include "app/base/ordered_set.h"
#include "app/base/slow_drives.h"
#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/document/project/file_names.h"
#include "app/engine/context/cover_renderer.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/editor_session.h"

namespace quillo {

namespace {

constexpr int kCoverSize = 512;  // of the longer side, in pixels

/// Empty when there is nothing to paint.
QSize coverSizeOf(EditorSession& session) {
    const LayerDocument* document = session.context().document.layers.document();
    if (!document || document->width <= 0 || document->height <= 0) return {};
    // A small document is scaled up as well: 2000 x 1000 gives 0.256 and 512 x 256, while 256 x
    // 128 gives 2 and the same cover.
    const double scale = double(kCoverSize) / std::max(document->width, document->height);
    // The lower limit keeps a thin side paintable, the upper one catches a product that rounding
    // lifts just above 512 and ceil() would make 513.
    const auto side = [scale](int length) { return std::clamp(int(std::ceil(length * scale)), 1, kCoverSize); };
    return {side(document->width), side(document->height)};
}

DocumentFileState& filesOf(EditorSession& session) { return session.context().document.part<DocumentFileState>(); }

// Copied out of DocumentFileState, so that the background write never reads state that the session
// may change or drop meanwhile.
struct DocumentFile {
    QString path{};
    QString place{};
    std::optional<FileStamp> stamp{};
    bool isDamaged = false;
};

DocumentFile fileOf(const DocumentFileState& files, const BundleSaveOptions& options) {
    // An agreed stamp goes before the remembered one: the write is then checked against the file
    // that the artist agreed to replace.
    return {.path = files.path(),
            .place = files.place,
            .stamp = options.agreed ? options.agreed : files.fileStamp,
            .isDamaged = files.isFileDamaged};
}

/// A document's own file may have been saved by another studio since; about any other the artist was asked.
ReplacedFile replacedBy(const DocumentFile& own, const QString& path) {
    // Either match is enough: a path that is spelled otherwise but leads to the same place is
    // still the document's own file.
    if (path != own.path && filePlaceOf(path) != own.place) return {};
    ReplacedFile replaced{.isKnown = true, .stamp = own.stamp};
    if (own.isDamaged) replaced.keptAt = freeDamagedPathFor(path);
    return replaced;
}

struct WrittenProject {
    FileStamp stamp;
    QString place;
};

// Runs in the background, so it works on handed-over values alone and returns what the session's
// state has to learn.
WrittenProject writeProject(const QString& path, ProjectBundle bundle, const DocumentFile& own) {
    const ReplacedFile replaced = replacedBy(own, path);
    const WrittenFile written = writeProjectBundle(path, std::move(bundle), replaced);
    // Comes after the write, so that one that throws leaves the old project's autosaves alone.
    // Those beside the document's own file stay here; writeDocument() removes the one that the
    // session holds.
    if (!replaced.isKnown)  // they are of the project that was replaced
        for (AutosaveFile& autosave : takeLeftAutosaves(path)) autosave.remove();
    return {written.stamp, filePlaceOf(path)};
}

// For a session that closes before its file is written. Once the file is there, the writes return
// quietly instead.
[[noreturn]] void throwSessionEnded() { throw std::runtime_error("the document was closed"); }

}  // namespace

/// A write to a file, and whoever waits for it.
struct ProjectSaver::Turn {
    // Finishes after a failure too, without carrying it, so that a failed write doesn't stop the
    // one queued behind it.
    QPromise<void> done{};
    // Set before `done` finishes; inTurn() throws it to the one who asked for this write.
    std::exception_ptr failure{};
    bool isAwaited = true;  // false: it was told as failed, since the drive doesn't answer
};

// ---- What the app saves ----

Task<> ProjectSaver::saveDocumentToPath(EditorSession& session, QString path, BundleSaveOptions options) {
    // May run long after this call, so path and options are copied. The session is only referred
    // to, which is why `alive` travels along and is asked first.
    const Write write = [=, this, &session, alive = session.watch()](const Turn& turn) {
        return writeDocument(session, alive, path, options, turn);
    };
    co_await inTurn(path, write);
}

Task<> ProjectSaver::writeDocument(EditorSession& session, WeakGuard alive, QString path, BundleSaveOptions options,
                                   const Turn& turn) {
    if (!alive) throwSessionEnded();
    // Read when the turn has come, not when the save was asked for: of two queued saves, the
    // second must know the stamp that the first one left, or it would take that file for a
    // stranger's.
    const DocumentFile own = fileOf(filesOf(session), options);
    ProjectContent content = co_await collectInSteps(session, options, true);
    const WrittenProject written = co_await runInBackground(writeProject, path, std::move(content.bundle), own);
    // An autosave under way would else come back after its removal.
    if (alive) co_await waitForWrites(autosavePathOf(path));
    // The file is complete by now; only the state that would have learned of it is gone, so this
    // is no failure.
    if (!alive) co_return;

    DocumentFileState& files = filesOf(session);
    // A write that was told as failed may still end well. It then updates the state of a document
    // that lies at this path, but doesn't move one that lies elsewhere.
    if (!turn.isAwaited && path != files.path()) co_return;
    files.setPath(path);
    files.place = written.place;
    files.fileStamp = written.stamp;
    files.isFileDamaged = false;
    files.rememberSavedMocap(options.includeMocap ? std::optional(content.edits) : std::nullopt);
    files.rememberSavedPixels(content.pixels);
    // Taken out of the state before the co_await below, so that nobody finds an autosave there
    // that is being removed.
    AutosaveFile autosave = std::exchange(files.autosave, {});
    files.markAutosaved(content.edits);  // later edits were only in the file about to be removed
    // Counts the edits that were collected, not those of now: an edit made while the file was
    // being written still leaves the document modified.
    files.markSaved(content.edits);
    notifyBundleWritten(files, path, true);
    co_await removeAutosave(std::move(autosave));
}

Task<> ProjectSaver::saveAndWaitForSync(EditorSession& session, QString path, BundleSaveOptions options) {
    co_await saveDocumentToPath(session, path, options);
    if (waitForUploads) co_await waitForUploads();
}

Task<> ProjectSaver::saveEmptyProject(EditorSession& session, QString path) {
    // Writing an empty project over loaded layers would mark them as saved although no file holds
    // them.
    if (session.context().document.layers.document())
        throw std::logic_error("a new project begins in an empty session");
    const LoadingScope loading(session);  // nothing else is opened here meanwhile
    const Write write = [=, this, &session, alive = session.watch()](const Turn& turn) {
        return writeEmptyProject(session, alive, path, turn);
    };
    co_await inTurn(path, write);
}

Task<> ProjectSaver::writeEmptyProject(EditorSession& session, WeakGuard alive, QString path, const Turn& turn) {
    if (!alive) throwSessionEnded();
    // Kept aside until the write has succeeded, so that a failed start leaves the session without
    // an id or a path.
    const QString projectId = makeUuidV4();
    ProjectBundle bundle{.projectId = projectId,
                         .cloudProjectId = filesOf(session).cloudProjectId.value(),
                         .sections = sections_.write(session.context().document)};
    // Names no file of its own, so a project found at the path counts as another one, and the
    // autosaves left beside it are removed.
    const DocumentFile none;
    const WrittenProject written = co_await runInBackground(writeProject, path, std::move(bundle), none);
    // Stricter than writeDocument(): a late success isn't taken over, since the caller was told
    // that the project didn't begin.
    if (!alive || !turn.isAwaited) co_return;

    DocumentFileState& files = filesOf(session);
    files.projectId = projectId;
    files.place = written.place;
    files.fileStamp = written.stamp;
    files.rememberSavedPixels({});
    files.setPath(path);
    files.markSaved();
}

Task<bool> ProjectSaver::autosaveDocument(EditorSession& session) {
    const QString project = filesOf(session).path();
    if (project.isEmpty() || !session.context().document.layers.document()) co_return false;
    const Write write = [=, this, &session, alive = session.watch()](const Turn&) {
        return writeAutosaveOf(session, alive, project);
    };
    // Queued under the autosave's path, so it doesn't wait for a save of the project itself. That
    // is why writeDocument() waits for this path before it removes the autosave.
    co_await inTurn(autosavePathOf(project), write);
    co_return true;
}

Task<> ProjectSaver::writeAutosaveOf(EditorSession& session, WeakGuard alive, QString project) {
    if (!alive) throwSessionEnded();
    const bool hasPictures = co_await filesOf(session).isFileAsKnown();
    if (!alive) throwSessionEnded();
    // While the project file is the known one, it still has the unchanged pictures and only
    // changed ones are written. The stamp in recoveryOf lets findAutosaves() tell later whether
    // the project file is still that one.
    const BundleSaveOptions options{
        .includeTextures = !hasPictures, .changedTexturesOnly = true, .recoveryOf = filesOf(session).fileStamp};
    // Unlike a save, this leaves open edits open, so that an autosave doesn't cut off what the
    // artist is doing.
    ProjectContent content = co_await collectInSteps(session, options, false);
    if (!alive) throwSessionEnded();
    const AutosaveFile own = filesOf(session).autosave;
    AutosaveFile written = co_await runInBackground(writeAutosave, project, own, std::move(content.bundle));
    // A save to another path waits for the autosave beside that path, not for this one, so the
    // document may have moved while this was written.
    if (!alive || filesOf(session).path() != project) {  // nobody needs it any more
        co_await removeAutosave(std::move(written));
        co_return;
    }
    DocumentFileState& files = filesOf(session);
    files.autosave = written;
    // Without all pictures the autosave can only be restored together with the project file.
    files.autosaveNeedsFile = hasPictures;
    files.markAutosaved(content.edits);
    notifyBundleWritten(files, written.path, false);
}

Task<QByteArray> ProjectSaver::renderCover(EditorSession& session) {
    const WeakGuard alive = session.watch();
    co_await prepareCover(session);
    if (!alive) co_return QByteArray();
    const QImage cover = [&] {
        // Ends with this block, before the next co_await, so that the editor never goes on with a
        // session at rest.
        const SessionRestorer restorer = session.putAtRest();
        return renderProjectCover(session);
    }();
    co_return co_await runInBackground(pngOf, cover);
}

// ---- Writing ----

Task<> ProjectSaver::finishWrites() {
    OrderedSet<QString> stuck;
    // Searches from the start after each wait, as writes come and go meanwhile and an iterator
    // wouldn't outlive that. Paths in `stuck` are passed over, or the loop would never end.
    for (;;) {
        const auto next =
            std::ranges::find_if(pending_, [&](const auto& write) { return !stuck.contains(write.first); });
        if (next == pending_.end()) co_return;
        const QString path = next->first;
        const QFuture<void> write = next->second->done.future();
        const bool isDone = co_await isDoneWhileAnswering(write, path);
        if (!isDone) stuck.insert(path);
    }
}

Task<> ProjectSaver::waitForWrites(QString path) {
    // Looks the path up again after each wait, since another write may have been queued behind the
    // one that ended.
    for (auto found = pending_.find(path); found != pending_.end(); found = pending_.find(path)) {
        const QFuture<void> write = found->second->done.future();
        co_await write;
    }
}

/// Begins when the writes before are done.
Task<> ProjectSaver::inTurn(QString path, Write write) {
    // Shared by this call, the running write and the next turn, so it outlives a caller that gives
    // up.
    const auto turn = std::make_shared<Turn>();
    turn->done.start();
    // Null for a path without pending writes. Of three writes A, B and C, C waits for B alone,
    // which itself waits for A.
    const std::shared_ptr<Turn> earlier = std::exchange(pending_[path], turn);
    // Spawned rather than awaited, so that the write goes on when the wait below is given up.
    spawn(takeTurn(path, turn, earlier, write), "ProjectSaver");
    const QFuture<void> done = turn->done.future();
    const bool isDone = co_await isDoneWhileAnswering(done, path);
    // Set before the throw: a write that hasn't begun is then skipped, and one under way can see
    // that it was told as failed.
    turn->isAwaited = isDone;
    if (!isDone) throw noAnswerError(QStringLiteral("write"), path);
    if (turn->failure) std::rethrow_exception(turn->failure);
}

/// Whoever gave up waiting needs no write that hasn't begun.
Task<> ProjectSaver::takeTurn(QString path, std::shared_ptr<Turn> turn, std::shared_ptr<Turn> earlier, Write write) {
    // Watches the saver, not the session: pending_ below is gone when the saver is.
    const WeakGuard alive = guard_.watch();
    if (earlier) {
        const QFuture<void> done = earlier->done.future();
        co_await done;
    }
    try {
        if (turn->isAwaited) co_await write(*turn);
    } catch (...) {
        turn->failure = std::current_exception();
        // An awaited failure reaches the caller through inTurn(); this one would otherwise go
        // unheard.
        if (!turn->isAwaited) logCurrentError("ProjectSaver");
    }
    if (!alive) co_return;
    // Must come before finish(), or those who look up the path again would find this ended turn.
    // When a later write has already taken the entry, it stays.
    if (const auto latest = pending_.find(path); latest != pending_.end() && latest->second == turn)
        pending_.erase(latest);
    turn->done.finish();
}

Task<ProjectContent> ProjectSaver::collectInSteps(EditorSession& session, BundleSaveOptions options, bool endsEdits) {
    const WeakGuard alive = session.watch();
    co_await prepareCover(session);
    if (!alive) throwSessionEnded();
    // Follows the wait for the cover, so that edits begun during it are in the file too.
    if (endsEdits) session.context().commands.commitOpenEdits();
    QImage cover;
    // Nothing in this block suspends, so cover and content show the same moment.
    ProjectContent content = [&] {
        const SessionRestorer atRest = session.putAtRest();
        cover = renderProjectCover(session);
        return collectContent(session, options);
    }();
    const WeakGuard isOpen = filesOf(session).watch();
    content.bundle.cover = co_await runInBackground(pngOf, std::move(cover));
    if (isOpen) filesOf(session).cover.set(content.bundle.cover);
    co_return std::move(content);
}

ProjectContent ProjectSaver::collectContent(EditorSession& session, const BundleSaveOptions& options) {
    DocumentFileState& files = filesOf(session);
    // The first collection gives a document its id, and later ones keep it, so that autosaves and
    // saves share one.
    if (files.projectId.isEmpty()) files.projectId = makeUuidV4();
    return collectBundleContent(session.context().document, session.context().pixels, sections_, options);
}

Task<> ProjectSaver::prepareCover(EditorSession& session) {
    const QSize size = coverSizeOf(session);
    if (!covers_ || size.isEmpty()) co_return;
    const std::function<bool()> isOpen = [alive = session.watch()] { return bool(alive); };
    try {
        co_await covers_->prepareInSteps(session.view(), size, isOpen);
    } catch (...) {  // renderProjectCover() tells
    }
}

/// A document without a cover is saved all the same.
QImage ProjectSaver::renderProjectCover(EditorSession& session) {
    const QSize size = coverSizeOf(session);
    if (!covers_ || size.isEmpty()) return {};
    try {
        return covers_->render(session.view(), size);
    } catch (...) {
        logLine("renderProjectCover", QStringLiteral("failed (%1)").arg(currentErrorText()));
        return {};
    }
}

void ProjectSaver::notifyBundleWritten(DocumentFileState& files, const QString& path, bool isManual) {
    if (!onBundleWritten) return;
    // The file is already written and recorded here, so a listener that throws mustn't make the
    // save look failed.
    runGuarded("IOUtils: onBundleWritten failed", [&] { onBundleWritten(files, path, isManual); });
}

}  // namespace quillo
