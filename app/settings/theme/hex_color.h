#pragma once

#include <optional>

#include <QColor>
#include <QString>

namespace quillo {

/// The colour that a user typed: RGB, RRGGBB or AARRGGBB in hexadecimal digits, with or without "#".
std::optional<QColor> parseHexColor(const QString& text);

/// "#RRGGBB", or "#AARRGGBB" for a translucent colour.
QString colorToHex(const QColor& color);

/// Six or eight digits without "#", as theme files hold them.
std::optional<QColor> colorOfHexDigits(QStringView digits);

}  // namespace quillo
