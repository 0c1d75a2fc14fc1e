/*
 * Converts between colours and hexadecimal text; typed text is first brought to plain digits and
 * then goes through the same strict check as the digits in theme files.
 */
#include "app/settings/theme/hex_color.h"

#include <algorithm>

namespace quillo {

std::optional<QColor> parseHexColor(const QString& text) {
    QString digits = text.trimmed();
    if (digits.startsWith(u'#')) digits.remove(0, 1);
    // Doubles each digit from the back, so that an insertion does not shift the digits still to be
    // copied: "a1f" becomes "a1ff", "a11ff" and then "aa11ff".
    if (digits.size() == 3)
        for (const int i : {2, 1, 0}) digits.insert(i, digits[i]);
    return colorOfHexDigits(digits);
}

QString colorToHex(const QColor& color) {
    return color.name(color.alpha() == 255 ? QColor::HexRgb : QColor::HexArgb).toUpper();
}

std::optional<QColor> colorOfHexDigits(QStringView digits) {
    const bool hex = std::all_of(digits.begin(), digits.end(), [](QChar c) {
        return (c >= u'0' && c <= u'9') || (c >= u'a' && c <= u'f') || (c >= u'A' && c <= u'F');
    });
    // The digits are checked beforehand because toUInt alone would also take forms such as
    // "0x12ab". Six digits give an opaque colour; with eight, the first two are the alpha, so
    // "80FF0000" is red with alpha 128.
    if (!hex || (digits.size() != 6 && digits.size() != 8)) return std::nullopt;
    const QRgb value = digits.toUInt(nullptr, 16);
    return digits.size() == 6 ? QColor(value) : QColor::fromRgba(value);
}

}  // namespace quillo
