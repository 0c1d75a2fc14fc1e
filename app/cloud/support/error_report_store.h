#pragma once

#include <set>
#include <vector>

#include <QDateTime>
#include <QString>

namespace quillo {

class AppDatabase;

struct ErrorReport {
    qint64 id = 0;
    QDateTime at{};
    QString error{};  // one line, at most 4,000 characters
    QString stack{};  // at most 32,000, as the log
    QString logTail{};
    QString note{};      // what the user was doing
    QString dumpPath{};  // of the crash dump that belongs to it; may be empty
};

/// Error reports until they are sent: pending until the user agrees, then consented. The newest 20 are kept.
class ErrorReportStore {
public:
    explicit ErrorReportStore(AppDatabase& database) : database_(database) {}

    /// False when the same error is pending already.
    bool add(const ErrorReport& report);
    void keepNewest();

    std::vector<ErrorReport> pending() const { return withState(0); }
    std::vector<ErrorReport> consented() const { return withState(1); }
    void consentAll(const QString& note);
    void discardPending();

    void remove(qint64 id);
    /// One that the service will never take: it isn't sent again.
    void setAside(qint64 id);

    std::set<QString> dumpPaths() const;

private:
    std::vector<ErrorReport> withState(int state) const;

    AppDatabase& database_;
};

}  // namespace quillo
