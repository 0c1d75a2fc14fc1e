/*
 * Compares, prints and hashes places in the cloud hub. Equality and hash must skip the same
 * fields, or equal places could land in different buckets; the text shows every field, so equal
 * places may print differently.
 */
#include "app/base/cloud_place.h"

#include <QHash>

namespace quillo {

bool operator==(const CloudPlace& a, const CloudPlace& b) {
    return a.view == b.view && a.group == b.group && (!a.group || a.page == b.page) &&
           (a.view != CloudView::company || a.business == b.business);
}

QString placeText(const CloudPlace& place) {
    return QStringLiteral("CloudPlace(") + enumText(place.view) + QStringLiteral(", group: ") +
           place.group.value_or(QStringLiteral("null")) + QStringLiteral(", page: ") + enumText(place.page) +
           QStringLiteral(", business: ") + enumText(place.business) + QLatin1Char(')');
}

std::size_t qHash(const CloudPlace& place, std::size_t seed) noexcept {
    // A page that doesn't count is hashed as -1, whatever it holds.
    return qHashMulti(seed, int(place.view), place.group.value_or(QString()), place.group ? int(place.page) : -1,
                      place.view == CloudView::company ? int(place.business) : -1);
}

}  // namespace quillo
