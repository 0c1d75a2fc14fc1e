#pragma once

#include <optional>

#include <QColor>
#include <QFont>
#include <QStringList>

#include "app/l10n/service/locale_fonts.h"
#include "app/settings/theme/theme_tokens.h"

namespace quillo {

/// What the language in force asks of every text.
const LocaleFonts& currentLocaleFonts();
/// Shows every window anew with the fonts and texts of another language. AppRoot does this in the app.
void applyLanguage(LocaleFonts fonts);

/// The weight of every text, headings too: the nearest one to the theme's normal weight that a static
/// font can have.
int fontWeightAxis(const ThemeTypography& typography);

/// How one text is drawn. What is left open comes from the surroundings.
struct TextStyle {
    QColor color;
    double size = 11;  // logical pixels, scaled for the language
    std::optional<int> weight = {};
    std::optional<double> letterSpacing = {};
    QStringList families = {};
    int weightAxis = 500;  // wins over `weight`

    QFont font() const;
    bool operator==(const TextStyle&) const = default;
};

/// The named text styles of one theme. Made where it is needed and never kept.
class TextStyleSet {
public:
    explicit TextStyleSet(const ThemeTokens& theme) : theme_(theme) {}

    TextStyle styleFor(const QColor& color, double size, std::optional<int> weight = {},
                       std::optional<double> letterSpacing = {}) const;

    TextStyle titleBold() const;
    TextStyle dialogTitle() const;  // and the title of a page
    TextStyle largeTitle() const;   // the one thing that a dialog shows
    TextStyle bodyPrimary() const;
    TextStyle bodySecondary() const;
    TextStyle smallMuted() const;
    TextStyle smallSecondary() const;
    TextStyle labelMutedStrong() const;

private:
    const ThemeTokens& theme_;
};

/// The colour itself, or black or white where it could hardly be made out on the background.
QColor readableOn(const QColor& background, const QColor& color);

/// The colour of a label on a background: muted text, or the theme's heading text on a light one.
QColor labelForeground(const ThemeTokens& theme, const QColor& background);
bool isLightVisible(const QColor& color);

}  // namespace quillo
