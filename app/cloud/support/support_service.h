#pragma once

#include <functional>
#include <set>

#include <QObject>

#include "app/base/cloud_enums.h"
#include "app/cloud/state/qil_cloud_service.h"
#include "app/cloud/support/client_facts.h"
#include "app/cloud/support/dismissed_notices.h"
#include "app/cloud/support/error_report_store.h"

namespace quillo {

class NoticeCentre;

/// Turns failures into error reports, which leave the machine only when the user agrees; sends feedback; and tells by
/// notices when support has answered or asks something.
class SupportService {
public:
    struct Inputs {
        QilCloudService& cloud;
        AppDatabase& database;
        NoticeCentre& notices;
        ClientFacts facts{};
        QString crashFolder{};  // where the crash handler leaves its files
        std::function<QString()> logTail{};
        /// Shows the dialog that asks for the user's consent.
        std::function<void()> openErrorReportDialog{};
        /// Opens the support page at a thread (its id) or a poll ("poll:" and its id).
        std::function<void(const QString& selection)> openSupportPage{};
    };
    explicit SupportService(const Inputs& inputs);
    ~SupportService();

    /// Collects what earlier runs left, and from now on every failure that nothing else handled.
    void start();

    void captureError(const QString& error, const QString& stack);
    std::vector<ErrorReport> pendingReports() const { return reports_.pending(); }
    /// Takes what the user was doing. Without a sign-in the reports wait for the next one.
    void consentAndSend(const QString& note);
    void discardPending();
    /// The number of reports sent; none when something kept them, or a flush runs already.
    Task<std::optional<int>> flushReports();

    /// Throws ApiError. `screenshot` is a PNG or empty.
    Task<> sendFeedback(FeedbackInKindEnum kind, QString message, QByteArray screenshot);

private:
    void collectCrashes();
    bool collectCrash(const QString& textFile);
    void deleteOrphanDumps();
    void showReportNotice();
    Task<> sendReport(ErrorReport report);
    void onAccountChanged();
    void refreshNotices();
    void refreshReplyNotice();
    void refreshPollNotices();

    const Inputs with_;
    ErrorReportStore reports_;
    DismissedNotices dismissed_;
    bool isCapturing_ = false;
    bool isFlushing_ = false;
    bool wasSignedIn_ = false;
    int unreadReplies_ = 0;
    std::set<QString> announcedPolls_;
    QObject uiThread_;  // errors may come from any thread
    LifetimeGuard guard_;
    ListenerScope scope_;
};

}  // namespace quillo
