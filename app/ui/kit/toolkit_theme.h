#pragma once

#include <QFont>
#include <QPalette>
#include <QProxyStyle>

#include "app/settings/theme/theme_tokens.h"

namespace quillo {

/// What the toolkit's own elements take from the theme beyond what ToolkitStyle paints.
struct ToolkitTheme {
    QPalette palette;
    QFont font;
};
ToolkitTheme buildDarkToolkitTheme(const ThemeTokens& theme);

/// The fill of a tinted button in a colour, and what lies over it while it is touched.
struct TintedFill {
    QColor rest;
    QColor hovered;
    QColor pressed;
};
TintedFill tintedFill(const QColor& color);

/// Paints the toolkit's stock elements (scroll bars, inputs, buttons, checks, menus, tips) as the kit
/// paints its own, and makes every stock label show its text as plain text.
class ToolkitStyle final : public QProxyStyle {
    Q_OBJECT

public:
    ToolkitStyle();

    void polish(QWidget* widget) override;
    using QProxyStyle::polish;
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;
    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size,
                           const QWidget* widget) const override;
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override;
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override;
    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override;
    QIcon standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const override;
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                         const QWidget* widget) const override;
};

}  // namespace quillo
