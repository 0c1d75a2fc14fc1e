#include "app/collab/session/hosted_invites.h"

#include "app/base/json.h"

namespace quillo {

namespace {

const QString kPrefix = QStringLiteral("hostedInvites.");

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

}  // namespace quillo
