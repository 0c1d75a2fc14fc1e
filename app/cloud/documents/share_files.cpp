// Runtime models and mocap on their way to other people and back.

#include <QFileInfo>
#include <QRegularExpression>

#include "app/base/background.h"
#include "app/base/files.h"
#include "app/base/guarded.h"
#include "app/cloud/client/cloud_error_text.h"
#include "app/cloud/documents/cloud_transfers.h"
#include "app/document/model/document_state.h"
#include "app/document/project/document_file_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/editor_session.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/notices/background_task_tracker.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

namespace {

// A reference into the document, good only while the session is open. Whoever needs the data
// across a wait copies it.
const TrackerDataSet& mocapOf(EditorSession& session) { return session.context().document.part<MocapLibrary>().data(); }

const QString kRuntimeEnding = QStringLiteral(".qilruntime");

/// "Face.qilruntime", or "Face (2).qilruntime" when that is taken.
QString freeRuntimePath(const QString& folder, const QString& title) {
    const QString name = folder + QLatin1Char('/') + fileNameFromTitle(title);
    QString path = name + kRuntimeEnding;
    // Counting starts at 2, as the plain name is the first: with "Face.qilruntime" and "Face
    // (2).qilruntime" there, the result is "Face (3).qilruntime".
    for (int number = 2; QFileInfo::exists(path); ++number)
        path = name + QStringLiteral(" (%1)").arg(number) + kRuntimeEnding;
    return path;
}

/// Empty when it is written.
Task<QString> writeReceivedFile(QString path, QByteArray bytes) {
    QString error;
    // The parameters are taken by value and live in the coroutine, so they outlast the caller's
    // own while the background thread writes. An exception from there arrives at this wait and
    // becomes a text.
    try {
        co_await runInBackground(writeFileReplacing, path, bytes);
    } catch (...) {
        error = commonMessages().couldNotSaveError(currentErrorText());
    }
    co_return error;
}

}  // namespace

QString fileNameFromTitle(const QString& title) {
    static const QRegularExpression kRefused(QStringLiteral("[\\\\/:*?\"<>|\\x00-\\x1f]"));
    const QString name = QString(title).replace(kRefused, QStringLiteral("_")).trimmed();
    return name.isEmpty() ? commonMessages().untitled() : name;
}

// ---- Runtime models ----

Task<QString> CloudTransfers::sendOpenRuntime(QString recipientHandle, Message message) {
    const WeakGuard alive = guard_.watch();
    EditorSession* const session = with_.documents.front();
    if (!session) co_return hubMessages().openAProjectToSendItsRuntime();
    // Tested before the costly build, and trimmed as it will be sent, so a title of spaces counts
    // as none.
    if (message.title.trimmed().isEmpty()) co_return hubMessages().giveTheRuntimeATitle();
    const WeakGuard isOpen = session->watch();
    QilCloudService::Delivery delivery{
        .recipientHandle = recipientHandle, .title = message.title.trimmed(), .message = message.text.trimmed()};
    QString refusal;
    try {
        // Lives only as long as this block, so the building task is no longer shown while the
        // delivery is sent.
        const BusyTask busy(with_.tasks, accountMessages().buildingRuntime());
        delivery.runtime = co_await with_.documents.buildRuntime(*session);
        // The session must still be open to be drawn. If it was closed after the build, the
        // delivery goes out without a cover, as the runtime is complete by then.
        if (alive && isOpen) delivery.cover = co_await with_.documents.renderCover(*session);
    } catch (...) {
        // Covers both steps: a cover that throws stops the sending just as a failed build does.
        refusal = currentErrorText();
    }
    if (!alive || !refusal.isEmpty()) co_return refusal;
    // Handles are compared without regard to case, so "Ana" and "ana" are the same person. It only
    // chooses the wording of the notice; the delivery is sent the same way.
    const bool isToSelf = recipientHandle.compare(with_.cloud.account().handle(), Qt::CaseInsensitive) == 0;
    const std::optional<DeliveryOut> sent = co_await with_.cloud.sendDelivery(delivery);
    if (!alive) co_return QString();
    if (!sent) co_return lastErrorOr(hubMessages().sendingFailed());
    tell(QStringLiteral("runtime-send"), isToSelf
                                             ? accountMessages().runtimeNameUploadedToYourAccount(delivery.title)
                                             : hubMessages().runtimeNameSentToHandle(delivery.title, recipientHandle));
    co_return QString();
}

/// Asks where one file shall lie, fetches it and writes it there.
Task<QString> CloudTransfers::saveRuntimeFile(QString title,
                                              std::function<Task<std::optional<QByteArray>>()> download) {
    const WeakGuard alive = guard_.watch();
    const SaveFileSuggestion suggestion{.title = documentMessages().saveRuntimeAs(),
                                        .name = fileNameFromTitle(title) + kRuntimeEnding,
                                        .extension = QStringLiteral("qilruntime")};
    // The question comes before the download, so cancelling costs no transfer. A cancelled dialog
    // gives an empty path and is no error.
    const QString path = co_await with_.documents.pickSaveFile(suggestion);
    if (!alive || path.isEmpty()) co_return QString();
    const BusyTask busy(with_.tasks, stageMessages().downloadingModel(title));
    // Called only after the check of the watch above, which is what lets the callers' functions
    // hold a plain `this`.
    const std::optional<QByteArray> bytes = co_await download();
    if (!alive) co_return QString();
    // An empty optional means that the download failed; a file of zero bytes would still be
    // written.
    if (!bytes) co_return lastErrorOr(commonMessages().downloadFailed());
    const QString error = co_await writeReceivedFile(path, *bytes);
    if (alive && error.isEmpty()) tellSaved(path);
    co_return QString(error);
}

Task<QString> CloudTransfers::saveDeliveredRuntimes(std::vector<DeliveryOut> deliveries) {
    const WeakGuard alive = guard_.watch();
    if (deliveries.empty()) co_return QString();
    // A single file gets a save dialog with a proposed name; from two on, a folder is asked for
    // and the names are made here.
    if (deliveries.size() == 1) {
        // The id is copied into the function, which runs only after the artist has answered the
        // dialog.
        const std::function<Task<std::optional<QByteArray>>()> download = [this, id = deliveries.front().id] {
            return with_.cloud.downloadDeliveredRuntime(id);
        };
        co_return co_await saveRuntimeFile(deliveries.front().title, download);
    }
    const QString folder = co_await with_.documents.pickFolder(documentMessages().saveRuntimesTo());
    // The watch needs no test here: at least two deliveries are left, and the loop tests it before
    // it touches a member.
    if (folder.isEmpty()) co_return QString();
    // One after the other, and the first failure ends it: with three files and a failure at the
    // second, the first stays in the folder, the third is not fetched and no notice of success
    // appears.
    for (const DeliveryOut& delivery : deliveries) {
        if (!alive) co_return QString();
        const BusyTask busy(with_.tasks, stageMessages().downloadingModel(delivery.title));
        const std::optional<QByteArray> bytes = co_await with_.cloud.downloadDeliveredRuntime(delivery.id);
        if (!alive) co_return QString();
        if (!bytes) co_return lastErrorOr(commonMessages().downloadFailed());
        // The name is chosen just before writing, when the earlier files already lie in the
        // folder. Two deliveries called "Face" therefore become "Face" and "Face (2)" and don't
        // overwrite each other.
        const QString error = co_await writeReceivedFile(freeRuntimePath(folder, delivery.title), *bytes);
        if (!alive || !error.isEmpty()) co_return QString(error);
    }
    tellSaved(folder);
    co_return QString();
}

// ---- Mocap ----

Task<QString> CloudTransfers::uploadOpenMocap() {
    const WeakGuard alive = guard_.watch();
    EditorSession* const session = with_.documents.front();
    // No open document and a document without mocap get the same answer.
    if (!session || mocapOf(*session).isEmpty()) co_return hubMessages().noMocapInTheOpenProject();
    const QString name = projectTitle(session->context().document.part<DocumentFileState>());
    // A copy, because the encoding runs in the background while the artist may change or close the
    // document. The session isn't touched after this, so it needs no watch.
    const TrackerDataSet set = mocapOf(*session);
    qint64 duration = 0;
    // The upload states the length of all recordings together: two of 1200 and 800 make 2000.
    for (const Recording& recording : set.recordings) duration += recording.duration();
    const BusyTask busy(with_.tasks, accountMessages().uploadingMocap());
    QByteArray file;
    QString refusal;
    try {
        file = co_await runInBackground(encodeMocapFile, set);
    } catch (...) {
        refusal = currentErrorText();
    }
    if (!alive || !refusal.isEmpty()) co_return refusal;
    const std::optional<MocapSetOut> uploaded = co_await with_.cloud.uploadMocap(name, file, duration);
    // Both cases leave with an empty text, but the first must be tested in any case, since
    // lastErrorOr reads a member.
    if (!alive || uploaded) co_return QString();
    co_return lastErrorOr(hubMessages().uploadingMocapFailed());
}

Task<QString> CloudTransfers::importMocapSet(MocapSetOut set, QString shareToken) {
    const WeakGuard alive = guard_.watch();
    EditorSession* const session = with_.documents.front();
    if (!session) co_return accountMessages().openAProjectToPutTheMocapIn();
    const WeakGuard isOpen = session->watch();
    // Declared outside the block so that the files outlive it, while the download task ends with
    // it and the loading task can take over.
    std::optional<std::vector<QByteArray>> files;
    {
        const BusyTask busy(with_.tasks, accountMessages().downloadingMocap());
        files = co_await with_.cloud.downloadMocapSet(set.id, shareToken);
    }
    // A project closed during the download leaves nowhere to put the mocap; that counts as given
    // up, not as a failure.
    if (!alive || !isOpen) co_return QString();
    if (!files) co_return lastErrorOr(accountMessages().downloadingMocapFailed());

    const BusyTask busy(with_.tasks, accountMessages().loadingMocap());
    int count = 0;
    // Each file is decoded and imported before the next. If the third can't be read, the first two
    // stay in the document, and as each import is an undo step of its own, they are undone one by
    // one.
    for (const QByteArray& file : *files) {
        TrackerDataSet mocap;
        QString refusal;
        try {
            mocap = co_await runInBackground(decodeMocapFile, file);
        } catch (...) {
            refusal = commonMessages().couldNotLoadNameError(set.name, currentErrorText());
        }
        // Tested after every decoding, because the import below uses the session's plain pointer.
        if (!alive || !isOpen) co_return QString();
        if (!refusal.isEmpty()) co_return refusal;
        // Files without mocap are passed over and not counted: of three files with one empty, the
        // notice speaks of two.
        if (mocap.isEmpty()) continue;
        with_.documents.importMocap(*session, std::move(mocap));
        ++count;
    }
    // Reached with zero both when the set had no files and when each of them was empty.
    if (count == 0) co_return accountMessages().theMocapSetHoldsNothing();
    tell(QStringLiteral("mocap-import"), trackerMessages().mocapLoadedNameFiles(set.name, count));
    co_return QString();
}

// ---- Groups ----

Task<QString> CloudTransfers::addToGroup(GroupOut group, GroupFileChoice choice) {
    const WeakGuard alive = guard_.watch();
    EditorSession* const session = with_.documents.front();
    if (!session) co_return accountMessages().openTheProjectWhoseFileYouWantTo();
    const WeakGuard isOpen = session->watch();
    QilCloudService::GroupUpload upload{
        .kind = choice.kind, .title = choice.title, .defaultAccess = choice.defaultAccess};
    QString refusal;
    try {
        // Any kind but "runtime" is handled as mocap, so a new kind needs a branch of its own
        // here.
        if (choice.kind == QLatin1String("runtime")) {
            const BusyTask busy(with_.tasks, accountMessages().buildingRuntime());
            upload.file = co_await with_.documents.buildRuntime(*session);
            // As when sending to a person, a project closed after the build only costs the upload
            // its cover.
            if (alive && isOpen) upload.cover = co_await with_.documents.renderCover(*session);
        } else if (mocapOf(*session).isEmpty()) {
            refusal = accountMessages().theOpenProjectHasNoMocap();
        } else {
            // Copied for the background thread, which must not read the document while it can be
            // edited.
            const TrackerDataSet set = mocapOf(*session);
            upload.file = co_await runInBackground(encodeMocapFile, set);
        }
    } catch (...) {
        refusal = currentErrorText();
    }
    // Collects the outcomes of all three branches, so nothing is uploaded without a finished file.
    if (!alive || !refusal.isEmpty()) co_return refusal;
    const BusyTask busy(with_.tasks, accountMessages().addingToGroup(group.name));
    const std::optional<GroupFileOut> added = co_await with_.cloud.uploadGroupFile(group.id, upload);
    if (!alive) co_return QString();
    if (!added) co_return lastErrorOr(accountMessages().addingTheFileFailed());
    tell(QStringLiteral("group-file"), accountMessages().titleAddedToGroup(choice.title, group.name));
    co_return QString();
}

Task<QString> CloudTransfers::openGroupFile(QString groupId, GroupFileOut file) {
    const WeakGuard alive = guard_.watch();
    // Everything that isn't mocap is saved as a file and needs no open document. It goes through
    // saveRuntimeFile and so is offered with the runtime ending.
    if (file.kind != QLatin1String("mocap")) {
        const std::function<Task<std::optional<QByteArray>>()> download = [this, groupId, id = file.id] {
            return with_.cloud.downloadGroupFile(groupId, id);
        };
        co_return co_await saveRuntimeFile(file.title, download);
    }
    EditorSession* const session = with_.documents.front();
    if (!session) co_return accountMessages().openAProjectToPutTheMocapIn();
    const WeakGuard isOpen = session->watch();
    const BusyTask busy(with_.tasks, stageMessages().downloadingModel(file.title));
    const std::optional<QByteArray> bytes = co_await with_.cloud.downloadGroupFile(groupId, file.id);
    if (!alive || !isOpen) co_return QString();
    if (!bytes) co_return lastErrorOr(commonMessages().downloadFailed());
    TrackerDataSet mocap;
    QString refusal;
    try {
        mocap = co_await runInBackground(decodeMocapFile, *bytes);
    } catch (...) {
        refusal = commonMessages().couldNotLoadNameError(file.title, currentErrorText());
    }
    // If the project was closed during the decoding, `refusal` is empty unless the file couldn't
    // be read, so the closing itself passes silently.
    if (!alive || !isOpen || !refusal.isEmpty()) co_return refusal;
    // A file can be read without fault and still hold nothing; importing it would announce mocap
    // that isn't there.
    if (mocap.isEmpty()) co_return accountMessages().theFileHoldsNoMocap();
    with_.documents.importMocap(*session, std::move(mocap));
    tell(QStringLiteral("mocap-import"), accountMessages().mocapLoadedTitle(file.title));
    co_return QString();
}

}  // namespace quillo
