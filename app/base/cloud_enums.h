#pragma once

// The cloud account and live sessions.

#include "app/base/enum_names.h"

namespace quillo {

/// The sections of the cloud hub, in the order of its navigation.
QUILLO_ENUM(CloudView, account, files, connections, groups, company, support)

QUILLO_ENUM(CloudGroupPage, files, settings)
QUILLO_ENUM(CloudBusinessPage, info, members)

/// Where a cloud action applies: the cloud library or the open project.
QUILLO_ENUM(CloudTarget, cloud, thisProject)

QUILLO_ENUM(DeliveryPlace, received, sent, uploaded)
QUILLO_ENUM(DeliveryStatus, pending, delivered, declined, expired)

/// How the API client shows who calls.
QUILLO_ENUM(QilCredentials, bearer)

QUILLO_ENUM(FeedbackInKindEnum, bug, idea, question)

/// The app's part in a live session.
QUILLO_ENUM(CollabRole, idle, host, guest)

/// The way a peer's messages take.
QUILLO_ENUM(CollabPath, lan, direct, relay)

}  // namespace quillo
