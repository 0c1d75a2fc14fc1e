/*
 * Fetches the announcements and keeps the notices on screen in step with them. The timer, the
 * event and a new stream connection all lead through fetchSoon to fetch, which removes the notices
 * of announcements that are gone and shows the new ones. shown_ holds the ids whose notice is up,
 * and dismissed_ remembers in the database those not to show again.
 */
#include "app/cloud/support/announcement_service.h"

#include "app/base/guarded.h"
#include "app/cloud/client/api_path.h"
#include "app/l10n/common_messages.h"
#include "app/notices/notice_centre.h"

namespace quillo {

namespace {
QString announcementNotice(const QString& id) { return QStringLiteral("announcement:") + id; }
}  // namespace

void AnnouncementService::start() {
    // A second start would add the listeners twice.
    if (std::exchange(isStarted_, true)) return;
    dismissed_.forgetOld();
    timer_.start(std::chrono::hours(6));
    scope_.add(
        with_.events.on(QStringLiteral("announcement"), [this](const QString&, const QString&) { fetchSoon(); }));
    scope_.add(with_.events.onStreamConnected([this] { fetchSoon(); }));
    fetchSoon();
}

void AnnouncementService::fetchSoon() {
    // The lambda takes the service as a parameter, since a coroutine keeps its parameters but not
    // the captures of a temporary lambda.
    spawn([](AnnouncementService* service) -> Task<> { co_await service->fetch(); }(this), "AnnouncementService");
}

Task<bool> AnnouncementService::fetch() {
    const WeakGuard alive = guard_.watch();
    const QString path = QStringLiteral("/support/announcements?product=%1&version=%2")
                             .arg(apiQueryText(with_.facts.product), apiQueryText(with_.facts.version));
    std::vector<AnnouncementOut> fetched;
    try {
        const Json answer = co_await with_.api.get(path, ApiCaller::anyone);
        if (!answer.is_array()) throw JsonError(QStringLiteral("the announcements are no list"));
        fetched = readApiList<AnnouncementOut>(answer);
    } catch (...) {
        logCurrentError("AnnouncementService");
        co_return false;
    }
    // The service may be gone after the await, so no member is touched before this check.
    if (!alive) co_return false;
    announcements_ = std::move(fetched);
    std::set<QString> listed;
    for (const AnnouncementOut& announcement : announcements_) listed.insert(announcement.id);
    // Walks a copy, because the loop erases from shown_.
    for (const QString& id : std::set<QString>(shown_)) {
        if (listed.contains(id)) continue;
        shown_.erase(id);
        with_.notices.removeNotice(announcementNotice(id));
    }
    for (const AnnouncementOut& announcement : announcements_)
        if (!shown_.contains(announcement.id) && !dismissed_.contains(announcementNotice(announcement.id)))
            show(announcement);
    notifyListeners();
    co_return true;
}

void AnnouncementService::show(const AnnouncementOut& announcement) {
    const QString id = announcement.id;
    shown_.insert(id);
    Notice notice{.message = announcement.body, .key = announcementNotice(id)};
    if (announcement.level == QLatin1String("warning")) notice.level = AppNoticeKind::warning;
    notice.onDismissed = [this, id] {
        // No longer shown, but the stored key keeps the next fetch from showing it again.
        shown_.erase(id);
        dismissed_.add(announcementNotice(id));
    };
    const QUrl link(announcement.linkUrl);
    if (!announcement.linkUrl.isEmpty() && link.isValid())
        notice.action = NoticeAction{commonMessages().learnMore(), [this, link] { with_.openUrl(link); }};
    with_.notices.showNotice(notice);
}

}  // namespace quillo
