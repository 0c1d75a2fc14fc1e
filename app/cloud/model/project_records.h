/*
 * Plain value records for the JSON exchanged with the cloud. Each struct lists its fields again in
 * QUILLO_API_RECORD, and readApiRecord, writeApiRecord and apiRecordText work on records declared
 * this way. JSON keys are the field names in snake case, so headSeq travels as head_seq. When
 * reading, an optional field may be absent or null and stays empty, a field named in
 * QUILLO_API_DEFAULTS keeps its initial value, and other fields are required. A new field
 * therefore needs its place in the list and a decision on which of these three cases it falls
 * under.
 */
#pragma once

// Cloud projects with their versions, mocap sets and deliveries.

#include "app/cloud/model/account_records.h"

namespace quillo {

struct ProjectOut {
    QString id{};
    QString name{};
    QString description{};
    std::optional<qint64> headSeq{};  // of the latest version; none without versions
    QDateTime updatedAt{};
    std::optional<QString> thumbnailUrl{};
    PublicUserOut owner{};
    // An answer without is_mine leaves this true. MocapSetOut starts from false and has no
    // defaults entry for the same field, so the two must not be treated alike.
    bool isMine = true;

    QUILLO_API_RECORD(ProjectOut, id, name, description, headSeq, updatedAt, thumbnailUrl, owner, isMine)
    QUILLO_API_DEFAULTS(isMine)
};

/// One version of a project.
struct SnapshotOut {
    QString id{};
    qint64 seq = 0;
    QString message{};
    QString label{};
    qint64 totalBytes = 0;
    QString manifestSha256{};
    QDateTime createdAt{};

    QUILLO_API_RECORD(SnapshotOut, id, seq, message, label, totalBytes, manifestSha256, createdAt)
};

struct ProjectShareIn {
    QString handle{};

    QUILLO_API_RECORD(ProjectShareIn, handle)
};

struct ProjectMemberOut {
    PublicUserOut user{};
    QString role{};
    QDateTime createdAt{};

    QUILLO_API_RECORD(ProjectMemberOut, user, role, createdAt)
};

// ---- Mocap sets ----

struct MocapSetIn {
    QString name{};
    QString description{};

    QUILLO_API_RECORD(MocapSetIn, name, description)
};

struct MocapSetOut {
    QString id{};
    QString name{};
    QString description{};
    QString visibility{};
    PublicUserOut owner{};
    qint64 clipCount = 0;
    qint64 totalBytes = 0;
    qint64 downloadCount = 0;
    std::optional<QString> shareUrl{};  // none while the link is off
    bool isMine = false;
    QDateTime createdAt{};
    QDateTime updatedAt{};

    QUILLO_API_RECORD(MocapSetOut, id, name, description, visibility, owner, clipCount, totalBytes, downloadCount,
                      shareUrl, isMine, createdAt, updatedAt)
};

// Describes a clip by its hash and carries no size; the byte count appears in ClipOut.
struct ClipIn {
    QString sha256{};
    QString name{};
    qint64 formatVersion = 0;
    qint64 durationMs = 0;
    qint64 fps = 0;
    QString notes{};

    QUILLO_API_RECORD(ClipIn, sha256, name, formatVersion, durationMs, fps, notes)
};

struct ClipOut {
    QString id{};
    QString name{};
    qint64 formatVersion = 0;
    qint64 durationMs = 0;
    // A whole number, so a rate such as 29.97 cannot be held here. The length is whole
    // milliseconds in the same way: 1.5 seconds is 1500.
    qint64 fps = 0;
    QString notes{};
    qint64 sizeBytes = 0;
    QString sha256{};

    QUILLO_API_RECORD(ClipOut, id, name, formatVersion, durationMs, fps, notes, sizeBytes, sha256)
};

/// Gives a person access to a mocap set.
struct GrantIn {
    QString handle{};
    std::optional<QString> connectCode{};
    QString note{};

    QUILLO_API_RECORD(GrantIn, handle, connectCode, note)
};

struct GrantOut {
    PublicUserOut grantee{};
    QString note{};
    QDateTime createdAt{};

    QUILLO_API_RECORD(GrantOut, grantee, note, createdAt)
};

// ---- Deliveries: runtime models sent from one account to another ----

struct DeliveryCreateIn {
    // A default-constructed request has kind "open" and ownership "share", so a caller sets these
    // two only for another case.
    QString kind = QStringLiteral("open");  // "collab" for what is lent to a live session
    QString title{};
    QString manifestSha256{};
    std::vector<QString> partHashes{};
    QString recipientHandle{};
    // An unset optional is still written, as null, and its key is not left out.
    std::optional<QString> recipientEmail{};
    QString message{};
    QString ownership = QStringLiteral("share");
    std::optional<QString> coverSha256{};

    QUILLO_API_RECORD(DeliveryCreateIn, kind, title, manifestSha256, partHashes, recipientHandle, recipientEmail,
                      message, ownership, coverSha256)
};

struct DeliveryOut {
    QString id{};
    QString kind{};
    QString state{};
    QString title{};
    QString message{};
    qint64 totalBytes = 0;
    // Empty means that no time was given. A time of 0 is a real value, the start of 1970, so test
    // the optional and not the time.
    std::optional<QDateTime> downloadExpiresAt{};
    std::optional<QDateTime> declinedAt{};
    QString status{};  // the name of a DeliveryStatus
    QString ownership{};
    std::optional<QDateTime> acceptedAt{};
    qint64 downloadCount = 0;
    QDateTime createdAt{};
    PublicUserOut sender{};
    // A delivery can come without a recipient account, so check this before reading a handle from
    // it.
    std::optional<PublicUserOut> recipient{};
    std::optional<QString> thumbnailUrl{};

    QUILLO_API_RECORD(DeliveryOut, id, kind, state, title, message, totalBytes, downloadExpiresAt, declinedAt, status,
                      ownership, acceptedAt, downloadCount, createdAt, sender, recipient, thumbnailUrl)
};

struct DeliveryCreatedOut {
    DeliveryOut delivery{};
    // Printing the record masks a SecretText, while writeApiRecord puts the real text into the
    // JSON. Log the record with apiRecordText and not through its JSON.
    std::optional<SecretText> claimToken{};

    QUILLO_API_RECORD(DeliveryCreatedOut, delivery, claimToken)
};

}  // namespace quillo
