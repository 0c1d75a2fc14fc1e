/*
 * Records at intervals that the studio runs and sends these beats to the cloud. Each beat is
 * stored first and deleted only after the cloud has answered, so beats made offline or signed out
 * wait in the table. A beat and a new sign-in both lead to flush, which lets one sender run at a
 * time.
 */
#include "app/cloud/support/heartbeat_service.h"

#include "app/base/guarded.h"
#include "app/base/json_record.h"
#include "app/cloud/model/api_record.h"
#include "app/settings/database/app_database.h"

namespace quillo {

namespace {

constexpr int kBatch = 500;

Json beatOf(const DatabaseRow& row) {
    Json beat{{"at", apiTimeText(QDateTime::fromMSecsSinceEpoch(row["at"].toLongLong(), Qt::UTC))},
              {"client_version", row["client_version"].toString()}};
    // Left out when the row holds no offset.
    if (row["utc_offset_min"].isValid()) beat["utc_offset_min"] = row["utc_offset_min"].toLongLong();
    return beat;
}

}  // namespace

HeartbeatService::HeartbeatService(const Inputs& inputs)
    : with_(inputs),
      wasSignedIn_(inputs.account.isSignedIn()),
      timer_("HeartbeatService", [this] { spawn(recordBeat(), "HeartbeatService"); }) {
    scope_.listen(with_.account, [this] {
        const bool isSignedIn = with_.account.isSignedIn();
        // Goes on only when nobody was signed in before and somebody is now; other changes of the
        // account send nothing. Before start nothing is sent either.
        if (std::exchange(wasSignedIn_, isSignedIn) || !isSignedIn || !timer_.running()) return;
        spawn([](HeartbeatService* service) -> Task<> { co_await service->flush(); }(this), "HeartbeatService");
    });
}

void HeartbeatService::start() {
    if (timer_.running()) return;
    timer_.start(std::chrono::minutes(15));
    spawn(recordBeat(), "HeartbeatService");
}

Task<> HeartbeatService::recordBeat() {
    if (runGuarded("HeartbeatService: could not record beat", [this] { storeBeat(); })) co_await flush();
}

void HeartbeatService::storeBeat() {
    constexpr qint64 kMonth = 30LL * 24 * 60 * 60 * 1000;
    const QDateTime now = QDateTime::currentDateTime();
    // The offset comes in seconds and is stored in minutes: 19,800 becomes 330.
    with_.database.execute("insert into heartbeats(at, client_version, utc_offset_min) values(?, ?, ?)",
                           {now.toMSecsSinceEpoch(), QStringLiteral(""), now.offsetFromUtc() / 60});
    with_.database.execute("delete from heartbeats where at < ?", {now.toMSecsSinceEpoch() - kMonth});
    // At 96 beats a day, 2000 rows last almost 21 days, so a studio that runs all the time meets
    // this limit before the month.
    with_.database.execute(
        "delete from heartbeats where id not in (select id from heartbeats order by at desc limit ?)", {2000});
}

Task<std::optional<int>> HeartbeatService::flush() {
    // Two flushes at once would read and send the same rows.
    if (isFlushing_ || !with_.account.isSignedIn()) co_return std::nullopt;
    const WeakGuard alive = guard_.watch();
    isFlushing_ = true;
    std::optional<int> recorded;
    try {
        recorded = co_await sendAll();
    } catch (...) {
        logCurrentError("HeartbeatService: flush failed");
    }
    if (alive) isFlushing_ = false;
    co_return recorded;
}

/// The oldest first, in batches.
Task<int> HeartbeatService::sendAll() {
    const WeakGuard alive = guard_.watch();
    int recorded = 0;
    while (true) {
        // With 1200 beats the rounds send 500, 500 and 200, and the fourth finds no rows and ends
        // the loop.
        const QList<DatabaseRow> rows =
            with_.database.select("select * from heartbeats order by at asc limit ?", {kBatch});
        if (rows.isEmpty()) co_return recorded;
        Json beats = Json::array();
        QVariantList ids;
        QByteArray places;
        for (const DatabaseRow& row : rows) {
            beats.push_back(beatOf(row));
            ids << row["id"];
            places += places.isEmpty() ? "?" : ",?";
        }
        const Json body{{"beats", beats}};
        const QString path = QStringLiteral("/devices/heartbeat");
        const Json answer = co_await with_.account.api().post(path, body);
        // The members may be gone after the await. The throw ends in the catch of flush, which
        // touches none of them.
        if (!alive) throw SignInEndedError();
        recorded += int(JsonRecord(answer).get<double>("recorded"));
        // Deletes exactly the rows that were sent; beats stored during the call stay for the next
        // round.
        with_.database.execute("delete from heartbeats where id in (" + places + ")", ids);
    }
}

}  // namespace quillo
