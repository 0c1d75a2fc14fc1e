#pragma once

#include <set>

#include "app/settings/database/preferences_table.h"

namespace quillo {

/// The invites to sessions that this machine hosts, and the one that it joined. They outlast the studio: one that could
/// not end its sessions finds them at its next start.
class HostedInvites {
public:
    explicit HostedInvites(AppDatabase& database) : table_(database) {}

    /// Those of one user.
    std::set<QString> of(const QString& host) const;
    void add(const QString& invite, const QString& host);
    void remove(const QString& invite);

    /// The latest that this machine was a guest by; empty before the first.
    struct Joined {
        QString invite{};
        int port = 0;  // taken as long as the studio is there that joined
    };
    Joined joined() const;
    void setJoined(const Joined& joined);

private:
    PreferencesTable table_;
};

}  // namespace quillo
