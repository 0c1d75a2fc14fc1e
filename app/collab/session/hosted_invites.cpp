#include "app/collab/session/hosted_invites.h"

#include "app/base/json.h"

namespace quillo {

namespace {

const QString kPrefix = QStringLiteral("hostedInvites.");
const QString kJoined = QStringLiteral("joinedInvite");

}  // namespace

std::set<QString> HostedInvites::of(const QString& host) const {
    std::set<QString> invites;
    for (const auto& [key, value] : table_.loadPreferenceRows())
        if (key.startsWith(kPrefix) && value == Json(host.toLower())) invites.insert(key.mid(kPrefix.size()));
    return invites;
}

void HostedInvites::add(const QString& invite, const QString& host) {
    table_.upsertPreferenceRow(kPrefix + invite, Json(host.toLower()));
}

void HostedInvites::remove(const QString& invite) { table_.deletePreferenceRows({kPrefix + invite}); }

QString HostedInvites::joined() const {
    for (const auto& [key, value] : table_.loadPreferenceRows())
        if (key == kJoined && value.is_string()) return value.get<QString>();
    return {};
}

void HostedInvites::setJoined(const QString& invite) { table_.upsertPreferenceRow(kJoined, Json(invite)); }

}  // namespace quillo
