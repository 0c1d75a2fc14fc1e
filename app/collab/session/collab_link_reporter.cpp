/*
 * Remembers which way each invite's link takes and, at each notice of the link service after
 * start(), posts the differences to the cloud as start, path or end.
 */
#include "app/collab/session/collab_link_reporter.h"

#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/cloud/client/api_path.h"
#include "app/cloud/model/collab_records.h"

namespace quillo {

namespace {

// The invite is taken by value because the coroutine can outlive the caller's string. A failed
// post is logged and not repeated.
Task<> sendReport(QilApiClient* api, QString invite, const char* event, CollabPath path) {
    const CollabLinkIn report{.event = QLatin1String(event), .path = enumName(path)};
    try {
        co_await api->post(apiPath("/collab/invites/{}/link", invite), writeApiRecord(report));
    } catch (...) {
        logLine("QilCloudService", QStringLiteral("collab link report failed (%1)").arg(currentErrorText()));
    }
}

}  // namespace

void CollabLinkReporter::start() {
    changes_ = link_.listen([this] { report(); });
    report();
}

std::map<QString, CollabPath> CollabLinkReporter::paths() const {
    std::map<QString, CollabPath> paths;
    for (const CollabPeer& peer : link_.peers()) paths[peer.invite] = link_.pathTo(peer.address);
    // A guest has one link, to its host, and host() is read only once it was welcomed.
    if (link_.isWelcomed() && !link_.guestInvite().isEmpty()) paths[link_.guestInvite()] = link_.pathTo(*link_.host());
    return paths;
}

void CollabLinkReporter::report() {
    // The new state is kept before anything is sent, so the next notice compares with it even if a
    // post fails.
    const std::map<QString, CollabPath> before = std::exchange(reported_, paths());
    const auto tell = [this](const QString& invite, const char* event, CollabPath path) {
        spawn(sendReport(&api_, invite, event, path), "CollabLinkReporter");
    };
    for (const auto& [invite, path] : std::map(reported_)) {
        const auto known = before.find(invite);
        if (known == before.end()) tell(invite, "start", path);
        else if (known->second != path) tell(invite, "path", path);
    }
    // The link is gone by now, so its last known way is told.
    for (const auto& [invite, path] : before)
        if (!reported_.contains(invite)) tell(invite, "end", path);
}

}  // namespace quillo
