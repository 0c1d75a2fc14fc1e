/*
 * Turns numbers into text for display, and typed text back into a number within a range.
 */
#include "app/ui/kit/number_format.h"

#include <algorithm>
#include <cmath>

#include <QRegularExpression>

namespace quillo {

// Negative decimals round before the point: with -1, 24 becomes 20.
double NumberFormat::rounded(double value) const {
    const double scale = std::pow(10.0, decimals);
    return std::round(value * scale) / scale;
}

QString NumberFormat::text(double value) const {
    const double shown = rounded(value) + 0.0;  // no "-0.00"
    // Tested after rounding, so with two decimals 0.004 also counts as zero.
    if (shown == 0 && !zero.isEmpty()) return zero;
    return QString::number(shown, 'f', std::max(0, decimals)).replace(QLatin1Char('-'), QChar(0x2212)) + unit;
}

std::optional<double> parseNumberInput(const QString& text, double min, double max) {
    static const QRegularExpression number(QStringLiteral("[-\u2212]?\\d+(?:[.,]\\d+)?"));
    // Text around the number is skipped: "12,5 px" gives 12.5, and "1.000,5" gives 1, since the
    // match ends before the second separator.
    const QRegularExpressionMatch match = number.match(text);
    if (!match.hasMatch()) return std::nullopt;
    bool read = false;
    const double value = match.captured()
                             .replace(QLatin1Char(','), QLatin1Char('.'))
                             .replace(QChar(0x2212), QLatin1Char('-'))
                             .toDouble(&read);
    if (!read) return std::nullopt;
    return std::max(min, std::min(value, max));
}

}  // namespace quillo
