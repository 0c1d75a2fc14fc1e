/*
 * Defines plain structs for accounts, profile changes, storage quota and connections, whose
 * reading, writing and printing all come from the member list in QUILLO_API_RECORD. A member left
 * out of that list still counts in ==, but is neither read, written nor printed. Texts with a
 * fixed set of values, such as a status, are taken as they come and not checked.
 */
#pragma once

// The signed-in user, other people and the connections between them.

#include "app/cloud/model/api_record.h"

namespace quillo {

/// A user as others see them.
struct PublicUserOut {
    QString name{};
    std::optional<QString> id{};
    QString handle{};
    std::optional<QString> displayName{};
    // Stays "other" when the key is missing, null or no text, because role is named in the
    // defaults.
    QString role = QStringLiteral("other");
    std::optional<QString> bio{};
    bool isVerified = false;

    QUILLO_API_RECORD(PublicUserOut, name, id, handle, displayName, role, bio, isVerified)
    QUILLO_API_DEFAULTS(role, isVerified)
};

struct MeOut {
    QString name{};
    // Not among the defaults, so this false is only a starting value: reading throws when the key
    // is missing.
    bool isEmailVerified = false;
    std::optional<QString> id{};
    QString email{};
    QString handle{};
    std::optional<QString> displayName{};
    QString role = QStringLiteral("other");
    std::optional<QString> bio{};
    std::optional<QString> connectCode{};
    bool directoryListed = false;
    QString acceptsDeliveriesFrom = QStringLiteral("anyone");  // or "connections" or "nobody"
    bool isVerified = false;
    std::optional<QDateTime> dateJoined{};

    QUILLO_API_RECORD(MeOut, name, isEmailVerified, id, email, handle, displayName, role, bio, connectCode,
                      directoryListed, acceptsDeliveriesFrom, isVerified, dateJoined)
    QUILLO_API_DEFAULTS(role, directoryListed, acceptsDeliveriesFrom, isVerified)
};

/// What is none stays as it is.
struct ProfileIn {
    // None is written as null, not left out; an empty text is written as "" and so stays distinct
    // from it.
    std::optional<QString> displayName{};
    std::optional<QString> bio{};
    std::optional<QString> role{};
    std::optional<bool> directoryListed{};
    std::optional<QString> acceptsDeliveriesFrom{};

    QUILLO_API_RECORD(ProfileIn, displayName, bio, role, directoryListed, acceptsDeliveriesFrom)
};

/// The user's own handle, typed again.
struct DeleteAccountIn {
    QString handle{};

    QUILLO_API_RECORD(DeleteAccountIn, handle)
};

struct HandleIn {
    QString handle{};

    QUILLO_API_RECORD(HandleIn, handle)
};

struct QuotaOut {
    qint64 bytesLimit = 0;
    qint64 bytesUsed = 0;
    // Read like the other two and not worked out from them, so nothing here ensures that limit,
    // used and available add up.
    qint64 bytesAvailable = 0;

    QUILLO_API_RECORD(QuotaOut, bytesLimit, bytesUsed, bytesAvailable)
};

struct ConnectIn {
    QString handle{};
    std::optional<QString> connectCode{};
    std::optional<QString> note{};

    QUILLO_API_RECORD(ConnectIn, handle, connectCode, note)
};

struct ConnectionOut {
    QString id{};
    QString status{};  // "pending" or "accepted"
    QString note{};
    QDateTime createdAt{};
    // Required and read as a record of its own: a peer without a handle makes reading the whole
    // connection throw.
    PublicUserOut peer{};
    QString direction{};  // "incoming" or "outgoing"

    QUILLO_API_RECORD(ConnectionOut, id, status, note, createdAt, peer, direction)
};

}  // namespace quillo
