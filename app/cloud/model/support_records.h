/*
 * Records for error reports, feedback, announcements, support threads and polls, read and written
 * through the lists in QUILLO_API_RECORD. They hold data only; checks such as how many poll
 * options may be chosen are left to the code that uses them. The structs are aggregates that the
 * tests fill by position or by designated initialisers, so the order of the fields is part of
 * their interface: PollOptionOut{"a", "A"} means id first, then label.
 */
#pragma once

// What the user tells the makers of the studio, and what they answer and ask.

#include "app/cloud/model/api_record.h"

namespace quillo {

struct ErrorReportIn {
    QString product{};
    QString clientVersion{};
    QString os{};
    QString error{};
    QString stack{};
    QString logTail{};
    QString note{};
    QDateTime occurredAt{};
    // Left empty when there is no dump to send; the key is then written as null.
    std::optional<QString> minidump{};  // base64

    QUILLO_API_RECORD(ErrorReportIn, product, clientVersion, os, error, stack, logTail, note, occurredAt, minidump)
};

struct ErrorReportOut {
    QString id{};
    qint64 count = 0;

    QUILLO_API_RECORD(ErrorReportOut, id, count)
};

struct FeedbackIn {
    QString product{};
    QString clientVersion{};
    QString os{};
    QString kind{};  // "bug", "idea" or "question"
    QString message{};
    std::optional<QString> screenshotPng{};  // base64

    QUILLO_API_RECORD(FeedbackIn, product, clientVersion, os, kind, message, screenshotPng)
};

struct FeedbackOut {
    QString id{};

    QUILLO_API_RECORD(FeedbackOut, id)
};

struct AnnouncementOut {
    QString id{};
    QString body{};
    QString linkUrl{};
    QString level{};
    QDateTime startsAt{};
    // Empty when no end is given, so compare it with the current time only after testing it.
    std::optional<QDateTime> endsAt{};

    QUILLO_API_RECORD(AnnouncementOut, id, body, linkUrl, level, startsAt, endsAt)
};

// ---- Threads ----

struct SupportThreadIn {
    QString subject{};
    QString body{};

    QUILLO_API_RECORD(SupportThreadIn, subject, body)
};

struct SupportMessageIn {
    QString body{};

    QUILLO_API_RECORD(SupportMessageIn, body)
};

struct SupportMessageOut {
    QString id{};
    QString body{};
    bool fromStaff = false;
    QDateTime createdAt{};
    // Empty when no reading time was sent for the message.
    std::optional<QDateTime> readAt{};

    QUILLO_API_RECORD(SupportMessageOut, id, body, fromStaff, createdAt, readAt)
};

// The short form of a thread, for lists: it has a preview and who wrote last, but no messages.
// SupportThreadOut has the messages and lacks these two, so one cannot stand in for the other.
struct SupportThreadSummaryOut {
    QString id{};
    QString kind{};  // "feedback", "error" or another
    QString subject{};
    QDateTime lastMessageAt{};
    qint64 unread = 0;
    QString preview{};
    bool lastFromStaff = false;

    QUILLO_API_RECORD(SupportThreadSummaryOut, id, kind, subject, lastMessageAt, unread, preview, lastFromStaff)
};

struct SupportThreadOut {
    QString id{};
    QString kind{};
    QString subject{};
    QDateTime lastMessageAt{};
    std::vector<SupportMessageOut> messages{};
    qint64 unread = 0;

    QUILLO_API_RECORD(SupportThreadOut, id, kind, subject, lastMessageAt, messages, unread)
};

// ---- Polls ----

struct PollOptionOut {
    QString id{};
    QString label{};

    QUILLO_API_RECORD(PollOptionOut, id, label)
};

struct PollVoteIn {
    // Holds values of PollOptionOut::id, not the labels shown to the user. A vector, since a poll
    // can allow several choices.
    std::vector<QString> optionIds{};
    QString otherText{};  // the free answer; empty without one
    QString product{};
    QString clientVersion{};

    QUILLO_API_RECORD(PollVoteIn, optionIds, otherText, product, clientVersion)
};

// The vote as it was stored. Unlike PollVoteIn it has a time and no product or version, so it
// cannot be sent back as it is.
struct PollVoteOut {
    std::vector<QString> optionIds{};
    QString otherText{};
    QDateTime updatedAt{};

    QUILLO_API_RECORD(PollVoteOut, optionIds, otherText, updatedAt)
};

struct PollOut {
    QString id{};
    QString question{};
    QString kind{};
    // The 0 is only the value before reading; the key is required in an answer.
    qint64 maxChoices = 0;
    bool allowOther = false;
    std::vector<PollOptionOut> options{};
    QDateTime startsAt{};
    QDateTime endsAt{};
    std::optional<PollVoteOut> myVote{};  // none before the user has voted

    QUILLO_API_RECORD(PollOut, id, question, kind, maxChoices, allowOther, options, startsAt, endsAt, myVote)
};

}  // namespace quillo
