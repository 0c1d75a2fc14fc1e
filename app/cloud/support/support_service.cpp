/*
 * Collects errors and crashes as reports, sends them once the user agrees, and shows notices for
 * support replies and polls. Unhandled errors and the crash files of earlier runs become pending
 * reports; the notice leads either to consentAndSend or to discardPending. flushReports sends
 * those agreed to, at the start, after consent and after a sign-in. Dump files stay on disk for as
 * long as a report names them.
 */
#include "app/cloud/support/support_service.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>

#include "app/base/files.h"
#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/notices/notice_centre.h"

namespace quillo {

namespace {

constexpr int kLongestError = 4000;
// Also the limit for the log tail.
constexpr int kLongestStack = 32000;
constexpr int kLongestNote = 2000;
// In bytes of the file; as Base64 this grows by a third, to 2,400,000 characters.
constexpr qint64 kLargestDump = 1'800'000;

const QString kReportNotice = QStringLiteral("error-report");
const QString kReplyNotice = QStringLiteral("support-reply");
// The same text serves as the key of the notice, as the key of its dismissal and as the place to
// open on the support page.
QString pollNotice(const QString& id) { return QStringLiteral("poll:") + id; }

/// Those that hold something.
QStringList linesOf(const QString& text) {
    static const QRegularExpression kLineEnd(QStringLiteral("\r\n|\r|\n"));
    QStringList lines;
    for (const QString& line : text.split(kLineEnd))
        if (!line.trimmed().isEmpty()) lines << line;
    return lines;
}

/// The service won't take it tomorrow either.
bool isRefusedForGood(qint64 status) {
    // A new sign-in, more time or fewer calls can cure 401, 408 and 429, and failures of the
    // server such as 503 may pass, so those reports are kept. A 422 is final.
    return status >= 400 && status <= 499 && status != 401 && status != 408 && status != 429;
}

QByteArray dumpOf(const ErrorReport& report) {
    // A dump that is missing or too large is left out, and the report goes without it.
    const QFileInfo dump(report.dumpPath);
    return report.dumpPath.isEmpty() || !dump.isFile() || dump.size() > kLargestDump ? QByteArray()
                                                                                     : readFile(report.dumpPath);
}

/// The cloud's own failures are no faults of the studio.
bool isWorthReporting(const std::exception_ptr& error) {
    try {
        // Only throwing it again reveals the type of the error that the pointer holds.
        std::rethrow_exception(error);
    } catch (const ApiError&) {
        return false;
    } catch (...) {
        return true;
    }
}

}  // namespace

SupportService::SupportService(const Inputs& inputs)
    : with_(inputs),
      reports_(inputs.database),
      dismissed_(inputs.database),
      wasSignedIn_(inputs.cloud.account().isSignedIn()) {
    scope_.listen(with_.cloud.account(), [this] { onAccountChanged(); });
    scope_.listen(with_.cloud, [this] { refreshNotices(); });
}

// The sink captures this, so it must not outlive the service.
SupportService::~SupportService() { setUnhandledErrorSink({}); }

void SupportService::start() {
    setUnhandledErrorSink([this](const std::exception_ptr& error, const QByteArray& what) {
        if (!isWorthReporting(error)) return;
        const QString text = QString::fromUtf8(what) + QStringLiteral(": ") + errorText(error);
        // Queued, so that the report is recorded later by the event loop of the thread that
        // uiThread_ lives in, not inside the failing code. The text is made beforehand and copied
        // into the call.
        QMetaObject::invokeMethod(&uiThread_, [this, text] { captureError(text, {}); }, Qt::QueuedConnection);
    });
    collectCrashes();
    // Sends what was agreed to in an earlier run but didn't get through.
    spawn([](SupportService* service) -> Task<> { co_await service->flushReports(); }(this), "SupportService");
    if (!reports_.pending().empty()) showReportNotice();
}

// ---- Collecting ----

void SupportService::captureError(const QString& error, const QString& stack) {
    if (std::exchange(isCapturing_, true)) return;  // a failure while recording one
    try {
        logLine("Unhandled error", error);
        const ErrorReport report{.at = QDateTime::currentDateTimeUtc(),
                                 .error = error.left(kLongestError),
                                 .stack = stack.left(kLongestStack),
                                 .logTail = with_.logTail ? with_.logTail().right(kLongestStack) : QString()};
        const bool isNew = reports_.add(report);
        reports_.keepNewest();
        // The same error again, while the first is pending, brings no second notice.
        if (isNew) showReportNotice();
    } catch (...) {
        // It is in the log.
    }
    isCapturing_ = false;
}

void SupportService::collectCrashes() {
    runGuarded("SupportService: could not collect crashes", [this] {
        const QDir folder(with_.crashFolder);
        if (!folder.exists()) return;
        bool foundNew = false;
        // The operator |= evaluates its right side every time, so each file is collected even
        // after a new one was found.
        for (const QString& name : folder.entryList({QStringLiteral("crash-*.txt")}, QDir::Files))
            foundNew |= collectCrash(folder.filePath(name));
        // Trimming comes first, because the dumps of the reports it drops then count as orphans
        // and go at once.
        reports_.keepNewest();
        deleteOrphanDumps();
        if (foundNew) showReportNotice();
    });
}

bool SupportService::collectCrash(const QString& textFile) {
    const QStringList lines = linesOf(QString::fromUtf8(readFile(textFile)));
    bool isNew = false;
    if (!lines.isEmpty()) {
        // Dropping the four characters of ".txt" gives the name of the dump: crash-1.txt belongs
        // to crash-1.dmp.
        const QString dump = textFile.chopped(4) + QStringLiteral(".dmp");
        isNew = reports_.add({.at = QFileInfo(textFile).lastModified().toUTC(),
                              .error = lines.first().left(kLongestError),
                              .stack = lines.mid(1).join(QLatin1Char('\n')).left(kLongestStack),
                              .dumpPath = QFile::exists(dump) ? dump : QString()});
    }
    // Comes after the report is stored: if storing throws, the file stays and is read again at the
    // next start. Files that are blank or repeat a pending error go too.
    QFile::remove(textFile);
    return isNew;
}

void SupportService::deleteOrphanDumps() {
    const QDir folder(with_.crashFolder);
    if (!folder.exists()) return;
    // Paths are compared as text. This works because collectCrash builds the stored ones from
    // filePath of the same folder.
    const std::set<QString> needed = reports_.dumpPaths();
    for (const QString& name : folder.entryList({QStringLiteral("*.dmp")}, QDir::Files))
        if (const QString path = folder.filePath(name); !needed.contains(path)) QFile::remove(path);
}

void SupportService::showReportNotice() {
    with_.notices.showNotice({.message = accountMessages().somethingWentWrongSendAReport(),
                              .level = AppNoticeKind::warning,
                              .key = kReportNotice,
                              .onDismissed = [this] { discardPending(); },
                              .action = NoticeAction{accountMessages().sendReport(), [this] {
                                                         if (with_.openErrorReportDialog) with_.openErrorReportDialog();
                                                     }}});
}

// ---- Sending ----

void SupportService::discardPending() {
    reports_.discardPending();
    with_.notices.removeNotice(kReportNotice);
    deleteOrphanDumps();
}

void SupportService::consentAndSend(const QString& note) {
    // Must come before the flush, which reads only reports that were agreed to.
    reports_.consentAll(note.trimmed().left(kLongestNote));
    with_.notices.removeNotice(kReportNotice);
    spawn([](SupportService* service) -> Task<> { co_await service->flushReports(); }(this), "SupportService");
}

Task<std::optional<int>> SupportService::flushReports() {
    // An empty result means that nothing could be sent now or that the flush broke off; 0 means
    // that it went through without sending any.
    if (isFlushing_ || !with_.cloud.account().isSignedIn()) co_return std::nullopt;
    const WeakGuard alive = guard_.watch();
    isFlushing_ = true;
    int sentCount = 0;
    bool hasFailed = false;
    try {
        const std::vector<ErrorReport> waiting = reports_.consented();
        for (const ErrorReport& report : waiting) {
            qint64 refusal = 0;
            try {
                co_await sendReport(report);
            } catch (const ApiError& error) {
                // Failures that may pass end the whole flush. This report and those after it stay
                // stored for the next one.
                if (!isRefusedForGood(error.status())) throw;
                refusal = error.status();
            }
            // The service may have been destroyed during the call; from here on its members are
            // used again.
            if (!alive) co_return std::nullopt;
            if (refusal != 0) {
                logLine("SupportService", QStringLiteral("report refused (%1)").arg(refusal));
                // Takes a refused report out of the queue, so that it can't hold up the others
                // each time.
                reports_.setAside(report.id);
            } else {
                reports_.remove(report.id);
                ++sentCount;
            }
        }
        if (sentCount > 0) deleteOrphanDumps();
    } catch (...) {
        if (!alive) co_return std::nullopt;
        logCurrentError("SupportService: flush failed");
        hasFailed = true;
    }
    isFlushing_ = false;
    if (hasFailed) co_return std::nullopt;
    co_return sentCount;
}

// The report is taken by value, so the coroutine has its own copy while it waits for the answer.
Task<> SupportService::sendReport(ErrorReport report) {
    const QByteArray dump = dumpOf(report);
    ErrorReportIn message{.product = with_.facts.product,
                          .clientVersion = with_.facts.version,
                          .os = with_.facts.operatingSystem,
                          .error = report.error,
                          .stack = report.stack,
                          .logTail = report.logTail,
                          .note = report.note,
                          .occurredAt = report.at};
    // JSON text can't carry raw bytes.
    if (!dump.isEmpty()) message.minidump = QString::fromLatin1(dump.toBase64());
    const Json body = writeApiRecord(message);
    const Json answer = co_await with_.cloud.api().post(QStringLiteral("/support/reports"), body);
    readApiRecord<ErrorReportOut>(answer);
}

// Unlike a report, feedback isn't stored: a failed call reaches the caller as an exception, and
// the message has to be sent again from there.
Task<> SupportService::sendFeedback(FeedbackInKindEnum kind, QString message, QByteArray screenshot) {
    FeedbackIn feedback{.product = with_.facts.product,
                        .clientVersion = with_.facts.version,
                        .os = with_.facts.operatingSystem,
                        .kind = enumName(kind),
                        .message = message.trimmed()};
    if (!screenshot.isEmpty()) feedback.screenshotPng = QString::fromLatin1(screenshot.toBase64());
    const Json body = writeApiRecord(feedback);
    const Json answer = co_await with_.cloud.api().post(QStringLiteral("/support/feedback"), body);
    readApiRecord<FeedbackOut>(answer);
}

void SupportService::onAccountChanged() {
    const bool isSignedIn = with_.cloud.account().isSignedIn();
    // Only the step from signed out to signed in starts a flush, not every change of the account.
    if (std::exchange(wasSignedIn_, isSignedIn) || !isSignedIn) return;
    spawn([](SupportService* service) -> Task<> { co_await service->flushReports(); }(this), "SupportService");
}

// ---- Answers and polls ----

void SupportService::refreshNotices() {
    refreshReplyNotice();
    refreshPollNotices();
}

void SupportService::refreshReplyNotice() {
    const int unread = with_.cloud.unreadSupportCount();
    // Compares with the count of the last call: from 0 to 2 shows the notice, from 2 to 1 leaves
    // it, and from 1 to 0 removes it.
    const int before = std::exchange(unreadReplies_, unread);
    if (unread > before) {
        const auto open = [this] {
            // Looked up when the user clicks, not when the notice appears, so it opens the first
            // thread that is unread by then.
            for (const SupportThreadSummaryOut& thread : with_.cloud.state().supportThreads)
                if (thread.unread > 0 && with_.openSupportPage) return with_.openSupportPage(thread.id);
        };
        with_.notices.showNotice({.message = hubMessages().quilloSupportReplied(),
                                  .key = kReplyNotice,
                                  .action = NoticeAction{commonMessages().open(), open}});
    } else if (unread == 0 && before > 0) {
        with_.notices.removeNotice(kReplyNotice);
    }
}

void SupportService::refreshPollNotices() {
    std::set<QString> listed;
    // A poll that was answered counts as gone, so its notice is removed just like that of a closed
    // one.
    for (const PollOut& poll : with_.cloud.state().polls)
        if (!poll.myVote) listed.insert(poll.id);
    // A copy, as the loop erases from the set itself.
    for (const QString& id : std::set<QString>(announcedPolls_)) {
        if (listed.contains(id)) continue;
        announcedPolls_.erase(id);
        with_.notices.removeNotice(pollNotice(id));
    }
    // Also a copy, so the loop stays valid should showing a notice lead to a change of the state.
    for (const PollOut& poll : std::vector<PollOut>(with_.cloud.state().polls)) {
        const QString id = poll.id;
        // This runs at every change of the cloud state; the two sets keep a poll from being
        // announced again while its notice is up or after it was dismissed.
        if (poll.myVote || announcedPolls_.contains(id) || dismissed_.contains(pollNotice(id))) continue;
        announcedPolls_.insert(id);
        const auto dismiss = [this, id] {
            announcedPolls_.erase(id);
            // Stored in the database, so the poll stays quiet after a restart too.
            dismissed_.add(pollNotice(id));
        };
        const auto open = [this, id] {
            if (with_.openSupportPage) with_.openSupportPage(pollNotice(id));
        };
        with_.notices.showNotice({.message = hubMessages().quilloWouldLikeYourOpinionTitle(poll.question),
                                  .key = pollNotice(id),
                                  .onDismissed = dismiss,
                                  .action = NoticeAction{hubMessages().answer(), open}});
    }
}

}  // namespace quillo
