/*
 * Moves whole projects between the open documents and the cloud, as coroutines that wait for
 * dialogs, saves and requests in turn. Both ways of saving meet in pushLinked, which makes sure of
 * a linked cloud project, arms the sync service, saves the file and then collects the outcome of
 * the push. Opening a version goes the other way, from the cloud into a file that the artist
 * picks. This object or a session can go away during a wait, so the functions watch both and check
 * before they touch them again.
 */
#include "app/cloud/documents/cloud_transfers.h"

#include <algorithm>

#include <QCoroTimer>
#include <QFileInfo>
#include <QScopeGuard>

#include "app/base/files.h"
#include "app/base/when_done.h"
#include "app/cloud/client/cloud_error_text.h"
#include "app/cloud/sync/project_sync_service.h"
#include "app/document/model/document_state.h"
#include "app/document/project/document_file_state.h"
#include "app/document/project/file_names.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/editor_session.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/notices/background_task_tracker.h"
#include "app/notices/notice_centre.h"

namespace quillo {

namespace {

DocumentFileState& projectFilesOf(EditorSession& session) {
    return session.context().document.part<DocumentFileState>();
}

}  // namespace

// Takes the part after the last separator, of either kind: "C:\work\Face.qilproject" gives "Face".
QString projectTitleFromPath(const QString& path) {
    if (path.isEmpty()) return commonMessages().untitled();
    QString name = QString(path).replace(QLatin1Char('\\'), QLatin1Char('/')).section(QLatin1Char('/'), -1);
    // 11 is the length of ".qilproject". The comparison minds case, so a name with another ending
    // or another spelling of it stays whole.
    if (name.endsWith(QLatin1String(".qilproject"))) name.chop(11);
    return name;
}

QString projectTitle(const DocumentFileState& files) {
    // A saved project keeps its own name even if it began as imported artwork; the artwork's name
    // serves only while there is no project path.
    const bool isImported = files.path().isEmpty() && !files.artworkPath.isEmpty();
    return isImported ? displayNameOf(files.artworkPath) : projectTitleFromPath(files.path());
}

// The service's own message is the more exact one; `text` steps in only when the service has none.
QString CloudTransfers::lastErrorOr(const QString& text) const {
    return with_.cloud.lastError().isEmpty() ? text : with_.cloud.lastError();
}

void CloudTransfers::tell(const QString& key, const QString& text, bool isWarning) {
    with_.notices.showNotice(
        {.message = text, .level = isWarning ? AppNoticeKind::warning : AppNoticeKind::info, .key = key});
}

std::function<void(const QString& text)> CloudTransfers::failureTeller() {
    // The function may be kept longer than this object, so it carries its own watch and reaches
    // for `this` only while that holds.
    return [this, alive = guard_.watch()](const QString& text) {
        if (alive) tell(QStringLiteral("cloud-transfer"), text, true);
    };
}

/// What came from the cloud lies there now: a file, or a folder with several.
void CloudTransfers::tellSaved(const QString& path) {
    tell(QStringLiteral("cloud-download"),
         commonMessages().firstSecondText(commonMessages().saved(), QFileInfo(path).fileName()));
}

// ---- Projects ----

Task<> CloudTransfers::saveToCloud() {
    const WeakGuard alive = guard_.watch();
    EditorSession* const session = with_.documents.front();
    if (!session) co_return;
    // The session is a plain pointer that closing the document leaves dangling. Each wait below is
    // therefore followed by a check of both watches before the pointer is used.
    const WeakGuard isOpen = session->watch();
    if (!with_.cloud.account().isSignedIn()) {
        const bool isSignedIn = co_await with_.documents.signIn();
        if (!alive || !isOpen || !isSignedIn) co_return;
    }
    const std::optional<BundleSaveOptions> options = co_await with_.documents.askSaveOptions();
    if (!alive || !isOpen || !options) co_return;
    // A document without a path is saved first, since linking takes the cloud project's title from
    // the path. pushLinked then saves again, and it is that save which is pushed.
    if (projectFilesOf(*session).path().isEmpty()) {
        const bool isSaved = co_await with_.documents.save(*session, *options);
        if (!alive || !isOpen || !isSaved) co_return;
    }
    const QString error = co_await pushLinked(*session, *options);
    // An empty text also stands for a failed save, of which the artist knows already, so no second
    // notice follows.
    if (alive && !error.isEmpty())
        tell(QStringLiteral("save-to-cloud"), accountMessages().couldntSaveToTheCloudError(error), true);
}

Task<QString> CloudTransfers::pushOpenProject() {
    EditorSession* const session = with_.documents.front();
    if (!session || projectFilesOf(*session).path().isEmpty()) co_return documentMessages().saveTheProjectFirst();
    const BundleSaveOptions options;
    co_return co_await pushLinked(*session, options);
}

Task<> CloudTransfers::finishSaves() {
    // Looks every 10 milliseconds until the count of saves is back at zero. The watch is tested
    // first, because isSaving() reads a member that is gone once this object is.
    const WeakGuard alive = guard_.watch();
    while (alive && isSaving()) co_await QCoro::sleepFor(std::chrono::milliseconds(10));
}

/// Links the document when it has no project in this account's cloud, saves it and waits until it is there.
Task<QString> CloudTransfers::pushLinked(EditorSession& session, BundleSaveOptions options) {
    const WeakGuard alive = guard_.watch();
    const WeakGuard isOpen = session.watch();
    const BusyTask busy(with_.tasks, accountMessages().savingToTheCloud());
    ++saves_;
    // Lowers the count on every way out, early returns included; otherwise finishSaves would wait
    // forever. The coroutine can outlast this object, hence the check.
    const auto end = qScopeGuard([&] {
        if (alive) --saves_;
    });
    const QString refusal = co_await linkToCloud(session);
    // With the session closed, `refusal` carries the text for that from linkToCloud; with this
    // object gone it is empty.
    if (!alive || !isOpen) co_return refusal;
    if (!refusal.isEmpty()) {
        co_await with_.documents.save(session, options);  // the work is safe in its file, whatever became of the cloud
        co_return refusal;
    }

    // Read after linking, which may have just given the document its project.
    const QString id = projectFilesOf(session).cloudProjectId.value().value_or(QString());
    // The order matters: arm the push, save, wait until the sync service is idle, then take the
    // outcome. Armed after the save, the push would have missed it.
    with_.sync.armPushOnSave(id);
    const bool isSaved = co_await with_.documents.save(session, options);
    if (!alive) co_return QString();
    if (isSaved) co_await with_.sync.waitIdle();
    if (!alive) co_return QString();
    const std::optional<PushOutcome> outcome = with_.sync.takeOutcome(id);
    if (!isSaved) co_return QString();  // which was told
    // No outcome at all gets a general text; an outcome without a result brings its own error.
    if (!outcome) co_return commonMessages().thatDidNotWorkSentence();
    if (!outcome->result) co_return outcome->error;
    tell(QStringLiteral("save-to-cloud"), accountMessages().savedToTheCloudAsVersionVersion(outcome->result->seq));
    // The save still counts as under way during this refresh, as the count falls only when the
    // coroutine ends.
    co_await with_.cloud.refreshLibrary(CloudCall::silent);
    co_return QString();
}

Task<QString> CloudTransfers::linkToCloud(EditorSession& session) {
    const WeakGuard alive = guard_.watch();
    const WeakGuard isOpen = session.watch();
    // The decision below rests on the list of projects, so it must be fresh. If it can't be
    // fetched, linking stops here, since a stale list could lead to a second cloud project for a
    // document that has one.
    const bool isKnown = co_await with_.cloud.refreshLibrary(CloudCall::silent);
    if (!alive) co_return QString();
    if (!isOpen) co_return accountMessages().theProjectWasClosedBeforeItReached();
    if (!isKnown) co_return lastErrorOr(commonMessages().thatDidNotWorkSentence());
    DocumentFileState& files = projectFilesOf(session);
    const std::vector<ProjectOut>& projects = with_.cloud.state().projects;
    const QString linked = files.cloudProjectId.value().value_or(QString());
    if (std::any_of(projects.begin(), projects.end(), [&](const ProjectOut& project) { return project.id == linked; }))
        co_return QString();
    // Never linked; or the project was deleted, or belongs to another account.
    QString error;
    try {
        co_await with_.sync.createCloudProject(files, projectTitleFromPath(files.path()));
        // It tells whether a linked project still exists. The link is saved at once: it is all that leads there.
        if (alive) whenDone(guard_, with_.cloud.refreshLibrary(CloudCall::silent), "CloudTransfers", [](bool) {});
    } catch (...) {
        // Takes no argument and so has to be called inside the handler, while the exception is at
        // hand.
        error = cloudErrorText();
    }
    co_return error;
}

bool CloudTransfers::isOpenHere(const QString& projectId) const {
    const std::vector<EditorSession*> sessions = with_.documents.sessions();
    return std::any_of(sessions.begin(), sessions.end(), [&](EditorSession* session) {
        // An unlinked document holds no id, and an empty optional equals no string, so it never
        // matches.
        return projectFilesOf(*session).cloudProjectId.value() == projectId;
    });
}

Task<QString> CloudTransfers::openCloudVersion(ProjectOut project, std::optional<qint64> seq, bool opensAfterwards) {
    const WeakGuard alive = guard_.watch();
    // A name that doesn't suggest to replace the file on which the artist is working.
    const bool isBesideAnother = seq || isOpenHere(project.id);
    if (!seq) seq = project.headSeq;
    if (!seq) co_return accountMessages().noVersionsToLoad();
    const QString name =
        isBesideAnother ? project.name + QLatin1Char(' ') + hubMessages().versionNumber(*seq) : project.name;
    const SaveFileSuggestion suggestion{.title = accountMessages().saveCloudProjectAs(),
                                        .name = fileNameFromTitle(name) + QStringLiteral(".qilproject"),
                                        .extension = QStringLiteral("qilproject")};
    const QString path = co_await with_.documents.pickProjectPath(suggestion);
    if (!alive || path.isEmpty()) co_return QString();
    QString error;
    {
        const BusyTask busy(with_.tasks, accountMessages().loadingVersionVersionOfName(*seq, project.name));
        try {
            // The project's time of change belongs to its latest version alone. With version 7 as
            // the latest, asking for 7 passes the time on, whether by number or by default; asking
            // for 5 passes none.
            const std::optional<QDateTime> newestSince =
                seq == project.headSeq ? std::optional(project.updatedAt) : std::nullopt;
            co_await with_.sync.restoreToFile(project.id, path, *seq, newestSince);
        } catch (const FileError& failure) {
            error = commonMessages().couldNotSaveError(QString::fromUtf8(failure.what()));
        } catch (...) {
            error = cloudErrorText();
        }
    }
    if (!alive || !error.isEmpty()) co_return error;
    // An opened project shows by itself that it has arrived; only a file that stays closed gets
    // the notice.
    if (opensAfterwards) co_await with_.documents.openProject(path);
    else tellSaved(path);
    co_return QString();
}

Task<QString> CloudTransfers::deleteCloudProject(QString id) {
    const WeakGuard alive = guard_.watch();
    const bool isDeleted = co_await with_.cloud.deleteProject(id);
    if (!alive) co_return QString();
    if (!isDeleted) co_return lastErrorOr(commonMessages().deletingFailed());
    // Links are cut only after the deletion has succeeded. The sessions are asked for after the
    // wait, so documents opened or closed meanwhile are accounted for.
    for (EditorSession* session : with_.documents.sessions())
        if (DocumentFileState& files = projectFilesOf(*session); files.cloudProjectId.value() == id)
            ProjectSyncService::unlinkCloudProject(files);
    co_return QString();
}

}  // namespace quillo
