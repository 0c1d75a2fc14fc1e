#pragma once

#include <QColor>
#include <QLatin1StringView>
#include <QPixmap>

#include "app/base/kit_enums.h"
#include "app/settings/theme/theme_tokens.h"

class QPainter;

namespace quillo {

/// The name of an icon. Every name in use stands in assets/icons.txt, which is what the app ships.
class Icon {
public:
    constexpr Icon() = default;
    template <std::size_t N>
    constexpr Icon(const char (&name)[N]) : name_(name, qsizetype(N - 1)) {}

    constexpr explicit operator bool() const { return !name_.isEmpty(); }
    constexpr QLatin1StringView name() const { return name_; }
    friend bool operator==(const Icon& a, const Icon& b) { return a.name_ == b.name_; }

private:
    QLatin1StringView name_;
};

double iconSizeFor(const ThemeTokens& theme, KIconSize size);

/// The icon in a colour; kept for the next time.
QPixmap iconPixmap(Icon icon, double size, const QColor& color, double devicePixelRatio);

/// Paints it centred in a rectangle, on whole pixels.
void paintIcon(QPainter& painter, const QRectF& rect, Icon icon, double size, const QColor& color);

}  // namespace quillo
