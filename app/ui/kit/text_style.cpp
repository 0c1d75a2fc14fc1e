/*
 * Turns the theme's typography and the language's fonts into text styles, fonts and label colours.
 * The named styles all go through styleFor, which brings in the language's scale and families;
 * TextStyle::font then makes a QFont of the result. The language's fonts are one object for the
 * whole process, which applyLanguage replaces before it refreshes the windows. A style made
 * earlier keeps its old size and families, so styles are to be made anew after that. The last
 * functions choose colours by their luminance.
 */
#include "app/ui/kit/text_style.h"

#include <algorithm>
#include <cmath>

#include <QGuiApplication>
#include <QHash>
#include <QScreen>

#include "app/ui/kit/prepare.h"

namespace quillo {

namespace {

// Made at first use and holding its defaults until applyLanguage is called. The object stays in
// place, so a reference to it sees the new contents afterwards.
LocaleFonts& localeFonts() {
    static LocaleFonts fonts;
    return fonts;
}

// Fonts take whole pixels only, but any number of points.
double pointsOf(double pixels) {
    const QScreen* screen = QGuiApplication::primaryScreen();
    // At 96 dots per inch 11 pixels are 8.25 points. The same 96 is taken when there is no screen.
    return pixels * 72 / (screen ? screen->logicalDotsPerInchY() : 96);
}

// Relative luminance as WCAG defines it, from 0 for black to 1 for white. Alpha plays no part.
double luminance(const QColor& color) {
    const auto linear = [](double channel) {
        return channel <= 0.03928 ? channel / 12.92 : std::pow((channel + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) + 0.0722 * linear(color.blueF());
}

}  // namespace

const LocaleFonts& currentLocaleFonts() { return localeFonts(); }

void applyLanguage(LocaleFonts fonts) {
    localeFonts() = std::move(fonts);
    refreshWindows();
}

int fontWeightAxis(const ThemeTypography& typography) {
    // Rounds to a whole hundred and keeps it in range: 1000 becomes 900 and 0 becomes 100.
    return std::clamp(qRound(typography.normalWeight / 100) * 100, 100, 900);
}

QFont TextStyle::font() const {
    QFont font;
    font.setFamilies(families);
    // A font can't have a size of zero or less, so it is at least one pixel.
    font.setPointSizeF(pointsOf(std::max(1.0, size)));
    font.setWeight(QFont::Weight(weightAxis));
    font.setHintingPreference(QFont::PreferVerticalHinting);
    if (letterSpacing) font.setLetterSpacing(QFont::AbsoluteSpacing, *letterSpacing);
    return font;
}

TextStyle TextStyleSet::styleFor(const QColor& color, double size, std::optional<int> weight,
                                 std::optional<double> letterSpacing) const {
    const LocaleFonts& locale = currentLocaleFonts();
    return {color,
            size * locale.scale,
            weight,
            letterSpacing,
            QStringList(theme_.typography.fontFamily) + locale.families,
            fontWeightAxis(theme_.typography)};
}

TextStyle TextStyleSet::titleBold() const {
    return styleFor(theme_.colors.textHeading, theme_.typography.titleSize, 700);
}
TextStyle TextStyleSet::dialogTitle() const {
    return styleFor(theme_.colors.textHeading, theme_.typography.titleSize * 1.5, 700);
}
TextStyle TextStyleSet::largeTitle() const {
    return styleFor(theme_.colors.textHeading, theme_.typography.titleSize * 2, 700);
}
TextStyle TextStyleSet::bodyPrimary() const { return styleFor(theme_.colors.textPrimary, theme_.typography.bodySize); }
TextStyle TextStyleSet::bodySecondary() const {
    return styleFor(theme_.colors.textSecondary, theme_.typography.bodySize);
}
TextStyle TextStyleSet::smallMuted() const { return styleFor(theme_.colors.textMuted, theme_.typography.smallSize); }
TextStyle TextStyleSet::smallSecondary() const {
    return styleFor(theme_.colors.textSecondary, theme_.typography.smallSize);
}
TextStyle TextStyleSet::labelMutedStrong() const {
    return styleFor(theme_.colors.textMuted, theme_.typography.labelSize, 600,
                    currentLocaleFonts().spacedLabels ? 0.5 : 0.0);
}

// A colour that is fully transparent is never light; any other counts as if it were opaque. A
// middle grey of 128 has a luminance of about 0.22 and is not light.
bool isLightVisible(const QColor& color) { return color.alpha() > 0 && luminance(color) > 0.3; }

QColor readableOn(const QColor& background, const QColor& color) {
    constexpr double kLeastContrast = 3;
    const auto contrast = [ground = luminance(background)](const QColor& other) {
        const auto [dark, light] = std::minmax({ground, luminance(other)});
        // From 1 for equal luminances to 21 for black on white.
        return (light + 0.05) / (dark + 0.05);
    };
    // What shows through a translucent background isn't known here, so the colour is kept.
    if (background.alpha() < 255 || contrast(color) >= kLeastContrast) return color;
    // On a grey of 128 black reaches about 5.3 and white about 3.9, so black is taken.
    return contrast(Qt::black) > contrast(Qt::white) ? Qt::black : Qt::white;
}

QColor labelForeground(const ThemeTokens& theme, const QColor& background) {
    // The heading colour is optional, and the first condition makes sure that it is there before
    // it is read.
    return theme.panel.headingText && isLightVisible(background) ? *theme.panel.headingText : theme.colors.textMuted;
}

}  // namespace quillo
