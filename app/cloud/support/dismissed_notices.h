#pragma once

#include <QString>

namespace quillo {

class AppDatabase;

/// Notices that the user doesn't want to see again, by their keys; kept for a year.
class DismissedNotices {
public:
    explicit DismissedNotices(AppDatabase& database) : database_(database) {}

    void add(const QString& key);
    bool contains(const QString& key) const;
    void forgetOld();

private:
    AppDatabase& database_;
};

}  // namespace quillo
