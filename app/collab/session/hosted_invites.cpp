/*
 * Keeps what a studio has to remember of its sessions as rows of the preferences table: one row
 * for each hosted invite, found by scanning for the key's prefix, and a single row for the joined
 * one.
 */
#include "app/collab/session/hosted_invites.h"

#include "app/base/json.h"
#include "app/base/json_record.h"

namespace quillo {

namespace {

const QString kPrefix = QStringLiteral("hostedInvites.");
const QString kJoined = QStringLiteral("joinedInvite");

}  // namespace

std::set<QString> HostedInvites::of(const QString& host) const {
    std::set<QString> invites;
    // Handles are lowered here and in add(), so rows added for "Mira" are found for "mira".
    for (const auto& [key, value] : table_.loadPreferenceRows())
        if (key.startsWith(kPrefix) && value == Json(host.toLower())) invites.insert(key.mid(kPrefix.size()));
    return invites;
}

void HostedInvites::add(const QString& invite, const QString& host) {
    table_.upsertPreferenceRow(kPrefix + invite, Json(host.toLower()));
}

void HostedInvites::remove(const QString& invite) { table_.deletePreferenceRows({kPrefix + invite}); }

// Without the row, or with one that isn't an object, this gives an empty invite and port 0.
HostedInvites::Joined HostedInvites::joined() const {
    for (const auto& [key, value] : table_.loadPreferenceRows())
        if (key == kJoined && value.is_object())
            return {JsonRecord(value).get<QString>("invite"), JsonRecord(value).get<int>("port")};
    return {};
}

void HostedInvites::setJoined(const Joined& joined) {
    // The key is fixed, so a new join replaces the one before.
    table_.upsertPreferenceRow(kJoined, Json{{"invite", joined.invite}, {"port", joined.port}});
}

}  // namespace quillo
