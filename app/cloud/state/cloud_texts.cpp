/*
 * Turns raw cloud values (sizes, times, people, kinds) into text for the user; the functions keep
 * no state and don't depend on one another.
 */
#include "app/cloud/state/cloud_texts.h"

#include "app/base/capitalise.h"
#include "app/cloud/model/account_records.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/tracker_messages.h"

namespace quillo {

// Each division by 1024 moves up one unit: 1572864 bytes are 1536 KB, which isn't below 1024, so
// they become "1.5 MB".
QString formatByteSize(qint64 bytes) {
    if (bytes < 1024) return commonMessages().bytesB(bytes);
    const double kilobytes = double(bytes) / 1024;
    if (kilobytes < 1024) return commonMessages().sizeKb(QString::number(kilobytes, 'f', 0));
    const double megabytes = kilobytes / 1024;
    if (megabytes < 1024) return commonMessages().sizeMb(QString::number(megabytes, 'f', 1));
    return commonMessages().sizeGb(QString::number(megabytes / 1024, 'f', 2));
}

QString formatDateTime(const QDateTime& time) {
    return time.toLocalTime().toString(QStringLiteral("yyyy-MM-dd HH:mm"));
}

QString personText(const PublicUserOut& person) {
    // A missing name and an empty one are treated alike.
    const QString name = person.displayName.value_or(QString());
    const QString handle = QLatin1Char('@') + person.handle;
    return name.isEmpty() ? handle : commonMessages().firstSecondText(name, handle);
}

QString kindText(const QString& kind) {
    if (kind == u"open") return hubMessages().open();
    if (kind == u"runtime") return hubMessages().runtime();
    if (kind == u"mocap") return trackerMessages().mocap();
    if (kind == u"project") return hubMessages().project();
    // A kind without a message of its own still shows up, as its raw name capitalised.
    return capitalise(kind);
}

}  // namespace quillo
