// Threads with the makers of the studio, and their polls.

#include <algorithm>

#include "app/cloud/state/qil_cloud_service.h"

namespace quillo {

Task<> QilCloudService::fetchThread(QString id) {
    SupportThreadOut thread;
    // Starting at -1 makes the first fetch happen. If doMarkRead() raises the counter during the
    // wait, the answer may predate the reading and is fetched again: begun at 3 and now at 4, the
    // loop runs once more and ends when 4 is still 4.
    for (int read = -1; read != threadsRead_;) {
        read = threadsRead_;
        thread = co_await fetch<SupportThreadOut>("GET", apiPath("/support/threads/{}", id));
    }
    state_.openThreads[id] = std::move(thread);
}

Task<> QilCloudService::loadSupportThread(QString id) { co_await runBusy(fetchThread(id), CloudCall::silent); }

Task<> QilCloudService::markSupportThreadRead(QString id) { co_await runBusy(doMarkRead(id), CloudCall::silent); }

Task<> QilCloudService::doMarkRead(QString id) {
    state_.openThreads[id] = co_await fetch<SupportThreadOut>("POST", apiPath("/support/threads/{}/read", id));
    // Makes a fetchThread() that is under way ask again, so it does not put back an older copy.
    ++threadsRead_;
    // The summary is corrected in place, which keeps unreadSupportCount() in step without another
    // request.
    for (SupportThreadSummaryOut& thread : state_.supportThreads)
        if (thread.id == id) thread.unread = 0;
}

Task<std::optional<SupportThreadOut>> QilCloudService::createSupportThread(QString subject, QString body) {
    return runTask(doCreateThread(subject.trimmed(), body.trimmed()));
}

Task<SupportThreadOut> QilCloudService::doCreateThread(QString subject, QString body) {
    const Json wish = writeApiRecord(SupportThreadIn{subject, body});
    const SupportThreadOut thread = co_await fetch<SupportThreadOut>("POST", QStringLiteral("/support/threads"), wish);
    state_.openThreads[thread.id] = thread;
    // The summaries are a separate list, so they are fetched again for the new thread to appear
    // there.
    co_await fetchSupportThreads();
    co_return thread;
}

Task<bool> QilCloudService::sendSupportReply(QString threadId, QString body) {
    return runBusy(doReply(threadId, body.trimmed()));
}

Task<> QilCloudService::doReply(QString threadId, QString body) {
    const Json reply = writeApiRecord(SupportMessageIn{body});
    co_await call("POST", apiPath("/support/threads/{}/messages", threadId), reply);
    // The answer to the post is not used; the thread is read again, and then the summaries.
    co_await fetchThread(threadId);
    co_await fetchSupportThreads();
}

Task<bool> QilCloudService::sendPollVote(QString pollId, std::vector<QString> options, QString otherText) {
    // An empty id among the options stands for the free answer and is taken out before the rest is
    // sent. {"a", ""} with " maybe " sends {"a"} and "maybe"; {"a"} alone sends no text, whatever
    // was typed.
    const bool hasOther = std::erase(options, QString()) > 0;
    const PollVoteIn vote{.optionIds = std::move(options),
                          .otherText = hasOther ? otherText.trimmed() : QString(),
                          .product = with_.product,
                          .clientVersion = with_.version};
    return runBusy(doVote(pollId, writeApiRecord(vote)));
}

Task<> QilCloudService::doVote(QString pollId, Json vote) {
    const PollOut answered = co_await fetch<PollOut>("POST", apiPath("/support/polls/{}/vote", pollId), vote);
    // The answered poll takes the old one's place, so openPollCount() then goes by the vote that
    // the service returned.
    std::replace_if(
        state_.polls.begin(), state_.polls.end(), [&](const PollOut& poll) { return poll.id == answered.id; },
        answered);
}

int QilCloudService::unreadSupportCount() const {
    qint64 count = 0;
    for (const SupportThreadSummaryOut& thread : state_.supportThreads) count += thread.unread;
    return int(count);
}

int QilCloudService::openPollCount() const {
    // One moment serves for the whole count. A poll that ends exactly then is no longer open.
    const QDateTime now = QDateTime::currentDateTimeUtc();
    return int(std::count_if(state_.polls.begin(), state_.polls.end(),
                             [&](const PollOut& poll) { return !poll.myVote && poll.endsAt > now; }));
}

}  // namespace quillo
