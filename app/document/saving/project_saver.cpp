#include "app/document/saving/project_saver.h"

#include <algorithm>
#include <cmath>

#include <QCoroFuture>
#include <QFileInfo>
#include <QScopeGuard>

#include "app/base/background.h"
#include "app/base/guarded.h"
#include "app/base/ids.h"
#include "app/base/log.h"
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
    const double scale = double(kCoverSize) / std::max(document->width, document->height);
    const auto side = [scale](int length) { return std::clamp(int(std::ceil(length * scale)), 1, kCoverSize); };
    return {side(document->width), side(document->height)};
}

DocumentFileState& filesOf(EditorSession& session) { return session.context().document.part<DocumentFileState>(); }

/// A document's own file may have been saved by another studio since; about any other the artist was asked.
ReplacedFile replacedBy(const DocumentFileState& files, const QString& path, const BundleSaveOptions& options) {
    if (path != files.path() && QFileInfo(path) != QFileInfo(files.path())) return {};
    ReplacedFile replaced{.isKnown = true, .stamp = options.agreed ? options.agreed : files.fileStamp};
    if (files.isFileDamaged) replaced.keptAt = freeDamagedPathFor(path);
    return replaced;
}

void removeLeftAutosaves(const QString& projectPath) {
    for (AutosaveFile& autosave : takeLeftAutosaves(projectPath)) autosave.remove();
}

[[noreturn]] void throwSessionEnded() { throw std::runtime_error("the document was closed"); }

}  // namespace

// ---- What the app saves ----

Task<> ProjectSaver::saveDocumentToPath(EditorSession& session, QString path, BundleSaveOptions options) {
    const WeakGuard alive = session.watch();
    const std::function<Task<>()> save = [&]() -> Task<> {
        if (!alive) throwSessionEnded();
        const QString before = filesOf(session).path();
        const ReplacedFile replaced = replacedBy(filesOf(session), path, options);
        ProjectContent content = co_await collectInSteps(session, options, true);
        const WrittenFile written =
            co_await runInBackground(writeProjectBundle, path, std::move(content.bundle), replaced);
        if (!replaced.isKnown) removeLeftAutosaves(path);  // of a project that was replaced
        // An autosave under way would else come back after its removal.
        co_await waitForWrites(autosavePathOf(before));
        if (!alive) co_return;

        DocumentFileState& files = filesOf(session);
        files.setPath(path);
        files.fileStamp = written.stamp;
        files.isFileDamaged = false;
        files.rememberSavedMocap(options.includeMocap ? std::optional(content.edits) : std::nullopt);
        files.rememberSavedPixels(content.pixels);
        files.autosave.remove();
        files.markAutosaved(content.edits);  // later edits were only in the file just removed
        files.markSaved(content.edits);
        notifyBundleWritten(files, path, true);
    };
    co_await inTurn(path, save);
}

Task<> ProjectSaver::saveAndWaitForSync(EditorSession& session, QString path, BundleSaveOptions options) {
    co_await saveDocumentToPath(session, path, options);
    if (waitForUploads) co_await waitForUploads();
}

Task<> ProjectSaver::saveEmptyProject(EditorSession& session, QString path) {
    DocumentState& document = session.context().document;
    if (document.layers.document()) throw std::logic_error("a new project begins in an empty session");
    const WeakGuard alive = session.watch();
    const LoadingScope loading(session);  // nothing else is opened here meanwhile
    const QString projectId = makeUuidV4();
    WrittenFile written;
    const std::function<Task<>()> write = [&]() -> Task<> {
        if (!alive) throwSessionEnded();
        ProjectBundle bundle{.projectId = projectId,
                             .cloudProjectId = filesOf(session).cloudProjectId.value(),
                             .sections = sections_.write(document)};
        const ReplacedFile any;  // the artist was asked
        written = co_await runInBackground(writeProjectBundle, path, std::move(bundle), any);
    };
    co_await inTurn(path, write);
    removeLeftAutosaves(path);  // of the project that was replaced
    if (!alive) co_return;

    DocumentFileState& files = filesOf(session);
    files.projectId = projectId;
    files.fileStamp = written.stamp;
    files.rememberSavedPixels({});
    files.setPath(path);
    files.markSaved();
}

Task<bool> ProjectSaver::autosaveDocument(EditorSession& session) {
    const QString project = filesOf(session).path();
    if (project.isEmpty() || !session.context().document.layers.document()) co_return false;
    const WeakGuard alive = session.watch();
    AutosaveFile written;
    const std::function<Task<>()> write = [&]() -> Task<> {
        if (!alive) throwSessionEnded();
        const BundleSaveOptions options{.includeTextures = !filesOf(session).isFileAsKnown(),
                                        .changedTexturesOnly = true,
                                        .recoveryOf = filesOf(session).fileStamp};
        ProjectContent content = co_await collectInSteps(session, options, false);
        const AutosaveFile own = filesOf(session).autosave;
        written = co_await runInBackground(writeAutosave, project, own, std::move(content.bundle));
        if (!alive) co_return;
        filesOf(session).autosave = written;
        filesOf(session).autosaveNeedsFile = !options.includeTextures;
        filesOf(session).markAutosaved(content.edits);
    };
    co_await inTurn(autosavePathOf(project), write);
    if (alive) notifyBundleWritten(filesOf(session), written.path, false);
    co_return true;
}

Task<QByteArray> ProjectSaver::renderCover(EditorSession& session) {
    const WeakGuard alive = session.watch();
    co_await prepareCover(session);
    if (!alive) co_return QByteArray();
    const QImage cover = [&] {
        const SessionRestorer restorer = session.putAtRest();
        return renderProjectCover(session);
    }();
    co_return co_await runInBackground(pngOf, cover);
}

// ---- Writing ----

Task<> ProjectSaver::finishWrites() {
    while (!pending_.empty()) {
        const QFuture<void> write = pending_.begin()->second->future();
        co_await write;
    }
}

Task<> ProjectSaver::waitForWrites(QString path) {
    for (auto found = pending_.find(path); found != pending_.end(); found = pending_.find(path)) {
        const QFuture<void> write = found->second->future();
        co_await write;
    }
}

/// Begins when the writes before are done.
Task<> ProjectSaver::inTurn(QString path, std::function<Task<>()> write) {
    const auto turn = std::make_shared<QPromise<void>>();
    turn->start();
    const std::shared_ptr<QPromise<void>> earlier = std::exchange(pending_[path], turn);
    const auto finish = qScopeGuard([&] {
        if (const auto latest = pending_.find(path); latest != pending_.end() && latest->second == turn)
            pending_.erase(latest);
        turn->finish();
    });
    if (earlier) {
        const QFuture<void> done = earlier->future();
        co_await done;
    }
    co_await write();
}

Task<ProjectContent> ProjectSaver::collectInSteps(EditorSession& session, BundleSaveOptions options, bool endsEdits) {
    const WeakGuard alive = session.watch();
    co_await prepareCover(session);
    if (!alive) throwSessionEnded();
    if (endsEdits) session.context().commands.commitOpenEdits();
    QImage cover;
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
    runGuarded("IOUtils: onBundleWritten failed", [&] { onBundleWritten(files, path, isManual); });
}

}  // namespace quillo
