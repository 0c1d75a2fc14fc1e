/*
 * Joins the decimal numbers with commas between square brackets; an empty span gives "[]".
 */
#include "app/base/listed.h"

#include <QStringList>

namespace quillo {

QString listed(std::span<const int> numbers) {
    QStringList texts;
    for (const int number : numbers) texts << QString::number(number);
    return u'[' + texts.join(QStringLiteral(", ")) + u']';
}

}  // namespace quillo
