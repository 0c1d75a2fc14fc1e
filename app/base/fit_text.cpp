/*
 * Writes the numbers with exactly three decimals, so 0.12345 reads 0.123, and leaves out `wanted`
 * together with the uncovered count when that is 0 or less.
 */
#include "app/base/fit_text.h"

namespace quillo {

QString fitText(double rms, double max, int uncovered, double wanted) {
    const auto decimals = [](double number) { return QString::number(number, 'f', 3); };
    QString text = QStringLiteral("rms=") + decimals(rms) + QStringLiteral(" max=") + decimals(max);
    if (uncovered >= 1)
        text += QStringLiteral(" uncovered=") + QString::number(uncovered) + QStringLiteral("(wanted<=") +
                decimals(wanted) + QLatin1Char(')');
    return text;
}

}  // namespace quillo
