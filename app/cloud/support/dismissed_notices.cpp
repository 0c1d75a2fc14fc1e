/*
 * Keeps the keys of dismissed notices in a database table, each with the time of its dismissal.
 */
#include "app/cloud/support/dismissed_notices.h"

#include <QDateTime>

#include "app/settings/database/app_database.h"

namespace quillo {

void DismissedNotices::add(const QString& key) {
    database_.execute("insert or replace into dismissed_notices(id, at) values(?, ?)",
                      {key, QDateTime::currentMSecsSinceEpoch()});
}

bool DismissedNotices::contains(const QString& key) const {
    return !database_.select("select 1 from dismissed_notices where id = ?", {key}).isEmpty();
}

void DismissedNotices::forgetOld() {
    // 31,536,000,000 ms, too much for 32 bits, hence the LL on the first factor.
    constexpr qint64 kYear = 365LL * 24 * 60 * 60 * 1000;
    database_.execute("delete from dismissed_notices where at < ?", {QDateTime::currentMSecsSinceEpoch() - kYear});
}

}  // namespace quillo
