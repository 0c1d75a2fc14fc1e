/*
 * Keeps error reports in a database table and moves them through states held in the consented
 * column: 0 is pending, 1 agreed to and waiting to be sent, 2 set aside. A report that was sent is
 * removed.
 */
#include "app/cloud/support/error_report_store.h"

#include "app/settings/database/app_database.h"

namespace quillo {

bool ErrorReportStore::add(const ErrorReport& report) {
    // Only pending reports count as the same. An error that was already agreed to or set aside can
    // be added anew.
    const QList<DatabaseRow> same =
        database_.select("select 1 from error_reports where consented = 0 and error = ? and stack = ? limit 1",
                         {report.error, report.stack});
    if (!same.isEmpty()) return false;
    database_.execute("insert into error_reports(at, error, stack, log_tail, dump_path) values(?, ?, ?, ?, ?)",
                      {report.at.toMSecsSinceEpoch(), report.error, report.stack, report.logTail, report.dumpPath});
    return true;
}

void ErrorReportStore::keepNewest() {
    // The limit covers all the states together, so newer reports can push out one that still waits
    // to be sent.
    database_.execute(
        "delete from error_reports where id not in (select id from error_reports order by at desc limit ?)", {20});
}

std::vector<ErrorReport> ErrorReportStore::withState(int state) const {
    std::vector<ErrorReport> reports;
    for (const DatabaseRow& row :
         database_.select("select * from error_reports where consented = ? order by at asc", {state}))
        reports.push_back({.id = row["id"].toLongLong(),
                           .at = QDateTime::fromMSecsSinceEpoch(row["at"].toLongLong(), Qt::UTC),
                           .error = row["error"].toString(),
                           .stack = row["stack"].toString(),
                           .logTail = row["log_tail"].toString(),
                           .note = row["note"].toString(),
                           .dumpPath = row["dump_path"].toString()});
    return reports;
}

void ErrorReportStore::consentAll(const QString& note) {
    database_.execute("update error_reports set consented = 1, note = ? where consented = 0", {note});
}

void ErrorReportStore::discardPending() { database_.execute("delete from error_reports where consented = 0"); }

void ErrorReportStore::remove(qint64 id) { database_.execute("delete from error_reports where id = ?", {id}); }

void ErrorReportStore::setAside(qint64 id) {
    database_.execute("update error_reports set consented = 2 where id = ?", {id});
}

std::set<QString> ErrorReportStore::dumpPaths() const {
    // Covers reports in every state, so the dump of one that was set aside counts as needed until
    // its row goes.
    std::set<QString> paths;
    for (const DatabaseRow& row : database_.select("select dump_path from error_reports where dump_path != ''"))
        paths.insert(row["dump_path"].toString());
    return paths;
}

}  // namespace quillo
