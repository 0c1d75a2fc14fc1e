/*
 * Models groups, the files shared in them and organisations as plain structs that
 * QUILLO_API_RECORD ties to JSON. People appear as nested PublicUserOut records, and the detail
 * records add lists of members and invites to the fields of the short ones. No struct here names
 * defaults, so each field that is neither an optional nor a list must be present with the right
 * type, or reading throws.
 */
#pragma once

// Groups that share files, and organisations.

#include "app/cloud/model/account_records.h"

namespace quillo {

struct GroupIn {
    QString name{};
    QString description{};

    QUILLO_API_RECORD(GroupIn, name, description)
};

/// What is none stays as it is.
struct GroupPatch {
    // A patch with only the name "Faces" is written with description as null, since writing puts
    // out every key. An empty text is written as "" and so differs from none.
    std::optional<QString> name{};
    std::optional<QString> description{};

    QUILLO_API_RECORD(GroupPatch, name, description)
};

struct GroupOut {
    QString id{};
    QString name{};
    QString description{};
    PublicUserOut owner{};
    // Reading accepts any text, so code that compares levels has to cope with an unknown one.
    QString myLevel{};  // "read", "write" or "admin", as all levels
    qint64 memberCount = 0;
    qint64 fileCount = 0;
    qint64 totalBytes = 0;
    QDateTime createdAt{};
    QDateTime updatedAt{};

    QUILLO_API_RECORD(GroupOut, id, name, description, owner, myLevel, memberCount, fileCount, totalBytes, createdAt,
                      updatedAt)
};

// A member that lacks a required field is left out of the list instead of failing the whole group.
// As memberCount is read on its own, it can be larger than the list.
struct MemberOut {
    PublicUserOut user{};
    QString level{};
    QDateTime joinedAt{};

    QUILLO_API_RECORD(MemberOut, user, level, joinedAt)
    static constexpr bool isSkippedWhenUnreadable = true;
};

struct GroupInviteOut {
    QString id{};
    QString groupId{};
    QString groupName{};
    PublicUserOut invitee{};
    // None when null or missing, but an object without a name or handle still throws, even though
    // the field is optional.
    std::optional<PublicUserOut> invitedBy{};
    QString level{};
    QString status{};
    QDateTime createdAt{};

    QUILLO_API_RECORD(GroupInviteOut, id, groupId, groupName, invitee, invitedBy, level, status, createdAt)
};

// Repeats the fields of GroupOut instead of sharing them, so a field added to one has to be added
// to the other by hand.
struct GroupDetailOut {
    QString id{};
    QString name{};
    QString description{};
    PublicUserOut owner{};
    QString myLevel{};
    qint64 memberCount = 0;
    qint64 fileCount = 0;
    qint64 totalBytes = 0;
    QDateTime createdAt{};
    QDateTime updatedAt{};
    // A missing key gives an empty list, which can't be told apart from a group without members.
    std::vector<MemberOut> members{};
    // Invites aren't skipped when unreadable: one without a status makes reading the whole detail
    // record throw.
    std::vector<GroupInviteOut> invites{};

    QUILLO_API_RECORD(GroupDetailOut, id, name, description, owner, myLevel, memberCount, fileCount, totalBytes,
                      createdAt, updatedAt, members, invites)
};

struct InviteIn {
    QString handle{};
    QString level{};

    QUILLO_API_RECORD(InviteIn, handle, level)
};

struct LevelIn {
    QString level{};

    QUILLO_API_RECORD(LevelIn, level)
};

// ---- The files of a group ----

struct FileIn {
    QString title{};
    QString kind{};  // "runtime", "mocap" or "project"
    QString manifestSha256{};
    // Written as an empty array when there are none, whereas a missing cover is written as null.
    std::vector<QString> partHashes{};
    std::optional<QString> coverSha256{};
    QString defaultAccess{};  // "inherit": members at their level; "none": hidden until granted

    QUILLO_API_RECORD(FileIn, title, kind, manifestSha256, partHashes, coverSha256, defaultAccess)
};

struct FileGrantIn {
    QString handle{};
    QString level{};

    QUILLO_API_RECORD(FileGrantIn, handle, level)
};

struct FileGrantOut {
    PublicUserOut user{};
    QString level{};

    QUILLO_API_RECORD(FileGrantOut, user, level)
};

struct FileAccessIn {
    QString defaultAccess{};

    QUILLO_API_RECORD(FileAccessIn, defaultAccess)
};

struct GroupFileOut {
    QString id{};
    QString groupId{};
    QString title{};
    QString kind{};
    QString manifestSha256{};
    qint64 totalBytes = 0;
    std::optional<PublicUserOut> addedBy{};
    QString defaultAccess{};
    QString myAccess{};
    qint64 downloadCount = 0;
    std::optional<QString> thumbnailUrl{};
    // One grant that lacks its level fails this file, and with it any list of files being read.
    std::vector<FileGrantOut> grants{};
    QDateTime createdAt{};
    QDateTime updatedAt{};

    QUILLO_API_RECORD(GroupFileOut, id, groupId, title, kind, manifestSha256, totalBytes, addedBy, defaultAccess,
                      myAccess, downloadCount, thumbnailUrl, grants, createdAt, updatedAt)
};

// ---- Organisations ----

struct OrganisationIn {
    QString name{};

    QUILLO_API_RECORD(OrganisationIn, name)
};

struct OrganisationPatch {
    // Unlike the name in GroupPatch this is no optional: left unset, it is written as an empty
    // text and not as null, so fill it in before writing.
    QString name{};

    QUILLO_API_RECORD(OrganisationPatch, name)
};

struct OrganisationOut {
    QString id{};
    QString name{};
    QString myRole{};  // "owner", "admin" or "member", as all roles
    qint64 memberCount = 0;
    QDateTime createdAt{};

    QUILLO_API_RECORD(OrganisationOut, id, name, myRole, memberCount, createdAt)
};

// Has no skip mark, so unlike in a group one unreadable member fails the whole organisation.
struct OrgMemberOut {
    PublicUserOut user{};
    QString role{};
    QDateTime joinedAt{};

    QUILLO_API_RECORD(OrgMemberOut, user, role, joinedAt)
};

struct OrgInviteIn {
    QString handle{};
    QString role{};

    QUILLO_API_RECORD(OrgInviteIn, handle, role)
};

struct RoleIn {
    QString role{};

    QUILLO_API_RECORD(RoleIn, role)
};

struct OrgInviteOut {
    QString id{};
    QString organisationId{};
    QString organisationName{};
    PublicUserOut invitee{};
    std::optional<PublicUserOut> invitedBy{};
    QString role{};
    QString status{};
    QDateTime createdAt{};

    QUILLO_API_RECORD(OrgInviteOut, id, organisationId, organisationName, invitee, invitedBy, role, status, createdAt)
};

// An error deep inside passes up through the lists and names the innermost record: a member whose
// user has no handle gives PublicUserOut: "handle" is missing.
struct OrganisationDetailOut {
    QString id{};
    QString name{};
    QString myRole{};
    qint64 memberCount = 0;
    QDateTime createdAt{};
    std::vector<OrgMemberOut> members{};
    std::vector<OrgInviteOut> invites{};

    QUILLO_API_RECORD(OrganisationDetailOut, id, name, myRole, memberCount, createdAt, members, invites)
};

}  // namespace quillo
