#pragma once

#include <set>

#include "app/base/timers.h"
#include "app/cloud/state/qil_events_service.h"
#include "app/cloud/model/support_records.h"
#include "app/cloud/support/client_facts.h"
#include "app/cloud/support/dismissed_notices.h"

namespace quillo {

class NoticeCentre;

/// News from the makers of the studio, shown as notices until the user dismisses them. Nobody needs to be signed in.
/// Listeners hear when the list changes.
class AnnouncementService : public ChangeNotifier {
public:
    struct Inputs {
        QilApiClient& api;
        QilEventsService& events;
        AppDatabase& database;
        NoticeCentre& notices;
        ClientFacts facts{};
        std::function<bool(const QUrl&)> openUrl{};
    };
    explicit AnnouncementService(const Inputs& inputs) : with_(inputs), dismissed_(inputs.database) {}

    /// Fetches them now, every six hours, and whenever the service tells of news.
    void start();
    /// False when they could not be fetched; the list is then as before.
    Task<bool> fetch();

    const std::vector<AnnouncementOut>& announcements() const { return announcements_; }

private:
    void fetchSoon();
    void show(const AnnouncementOut& announcement);

    const Inputs with_;
    DismissedNotices dismissed_;
    std::vector<AnnouncementOut> announcements_;
    std::set<QString> shown_;
    bool isStarted_ = false;
    IntervalTimer timer_{"AnnouncementService", [this] { fetchSoon(); }};
    LifetimeGuard guard_;
    ListenerScope scope_;
};

}  // namespace quillo
