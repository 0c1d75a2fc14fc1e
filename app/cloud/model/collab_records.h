#pragma once

// Invites to live sessions.

#include "app/cloud/model/account_records.h"

namespace quillo {

struct CollabInviteIn {
    QString handle{};
    QString hostAddress{};
    qint64 hostPort = 0;
    QString note{};

    QUILLO_API_RECORD(CollabInviteIn, handle, hostAddress, hostPort, note)
};

/// The deliveries that hold a lent model and its props.
struct CollabAcceptIn {
    QString deliveryId{};
    std::vector<QString> propDeliveryIds{};

    QUILLO_API_RECORD(CollabAcceptIn, deliveryId, propDeliveryIds)
};

/// Where one side can be reached: addresses with their ports, or empty texts.
struct CollabCandidatesIn {
    QString relayed{};
    QString reflexive{};

    QUILLO_API_RECORD(CollabCandidatesIn, relayed, reflexive)
};

struct CollabCandidatesOut {
    QString relayed{};
    QString reflexive{};

    QUILLO_API_RECORD(CollabCandidatesOut, relayed, reflexive)
    QUILLO_API_DEFAULTS(relayed, reflexive)
};

/// A model that a co-host is to show.
struct CollabCohostModelOut {
    std::optional<QString> sourceInviteId{};  // of the guest whose model it is; none for the host's own
    std::optional<QString> sourceHandle{};
    QString deliveryId{};
    std::vector<QString> propDeliveryIds{};

    QUILLO_API_RECORD(CollabCohostModelOut, sourceInviteId, sourceHandle, deliveryId, propDeliveryIds)
    static constexpr bool isSkippedWhenUnreadable = true;
};

struct CollabInviteOut {
    QString id{};      // a UUID
    QString status{};  // live while "pending" or "accepted"
    PublicUserOut host{};
    PublicUserOut guest{};
    QString hostAddress{};
    qint64 hostPort = 0;
    QString note{};
    std::optional<QString> deliveryId{};
    std::vector<QString> propDeliveryIds{};
    QDateTime createdAt{};
    std::optional<QDateTime> respondedAt{};
    std::optional<QDateTime> endedAt{};
    std::optional<QString> turnHost{};
    std::optional<qint64> turnPort{};
    std::optional<QString> turnUsername{};
    std::optional<SecretText> turnCredential{};
    std::optional<CollabCandidatesOut> peerCandidates{};  // of the other side
    bool isCohost = false;
    std::vector<CollabCohostModelOut> cohostModels{};

    QUILLO_API_RECORD(CollabInviteOut, id, status, host, guest, hostAddress, hostPort, note, deliveryId,
                      propDeliveryIds, createdAt, respondedAt, endedAt, turnHost, turnPort, turnUsername,
                      turnCredential, peerCandidates, isCohost, cohostModels)
    QUILLO_API_DEFAULTS(isCohost)
};

struct CollabLinkIn {
    QString event{};  // "start", "path" or "end"
    QString path{};   // "lan", "direct" or "relay"

    QUILLO_API_RECORD(CollabLinkIn, event, path)
};

}  // namespace quillo
