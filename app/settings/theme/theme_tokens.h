#pragma once

#include <functional>
#include <optional>

#include <QColor>
#include <QString>

#include "app/base/enum_names.h"
#include "app/base/ordered_map.h"
#include "app/base/subscription.h"

namespace quillo {

// Every colour, size and text setting of the app, one record for each section of the theme file and
// one field for each of its keys. Lengths are logical pixels, alphas and fractions lie in [0, 1].
// The values given here hold until a theme file has been read.

struct ThemeColors {
    QColor bgCanvas{0x191919u};
    QColor bgPanel{0x191919u};
    QColor bgSurface{0x222222u};
    QColor bgInput{0x111111u};
    QColor bgElevated{0x2A2A2Au};
    QColor bgHover{0x313131u};
    QColor bgBar{0x111111u};
    QColor border{0x484848u};
    QColor borderSubtle{0x3A3A3Au};
    QColor textPrimary{0xB4B4B4u};
    QColor textSecondary{0xB4B4B4u};
    QColor textMuted{0xB4B4B4u};
    QColor textHeading{0xB4B4B4u};  // a theme that leaves it out gives textPrimary
    QColor tick{0xB4B4B4u};         // likewise
    QColor bgDeep{0x191919u};       // a theme that leaves it out gives bgCanvas
    QColor bgViewport{0x191919u};   // likewise
    QColor throttleAccent{0xF76B15u};
    QColor success{0x30A46Cu};
    QColor warning{0xFFC53Du};
    QColor error{0xE5484Du};
    QColor canvasCage{0x00A2C7u};
    QColor canvasCageSelected{0x23AFD0u};
    QColor canvasCageHighlight{0x4CCCE6u};
    QColor canvasSelection{0x3E63DDu};
    QColor layerPose{0x5472E4u};
    QColor layerUnified{0x3B9EFFu};
    QColor layerImage{0x75C7F0u};
    QColor layerMesh{0xFFE629u};
    QColor layerClip{0xAB4ABAu};
    QColor layerFolder{0x2A2A2Au};
    QColor bgSelection{0x3A3A3Au};
    QColor busyWash = QColor::fromRgba(0x8CFF4D1Cu);
    QColor badgeKey{0xF76B15u};
    QColor badgeMocap{0x12A594u};
    QColor badgeAnimation{0x30A46Cu};
    QColor stageFrame{0xF76B15u};

    bool operator==(const ThemeColors&) const = default;
};

struct ThemeCanvas {
    QColor paperColor{0x2A2A2Au};
    QColor paperDotColor{0x606060u};
    double paperCell = 32;
    double paperDot = 3;
    QColor checkerLight{0xCCCCCCu};
    QColor checkerDark{0xAAAAAAu};

    bool operator==(const ThemeCanvas&) const = default;
};

struct ThemeWireframe {
    QColor lineColor = QColor::fromRgba(0x80607D8Bu);
    double lineWidth = 0.3;

    bool operator==(const ThemeWireframe&) const = default;
};

struct ThemePhysicsTool {
    QColor nodeColor{0x7FD4FFu};
    QColor fixedColor{0xFFB74Du};
    QColor edgeColor{0x7FD4FFu};
    double edgeWidth = 1.6;
    QColor handleColor{0xFFB74Du};
    double handleRadius = 2.5;
    double handleAlpha = 0.28;
    double handleBindingAlpha = 0.75;
    double hitRadius = 14;

    bool operator==(const ThemePhysicsTool&) const = default;
};

struct ThemeGizmo {
    QColor lineColor{0x4DD0E1u};
    QColor handleColor{0x12A594u};
    QColor activeColor{0xF76B15u};
    QColor hitColor{0x00E5FFu};
    QColor outlineColor = QColor::fromRgba(0xCC000000u);
    QColor dimColor = QColor::fromRgba(0x99FFFFFFu);
    double fillAlpha = 0.15;
    double hairline = 0.75;
    double regular = 1.5;
    double heavy = 2.5;
    double handleRadius = 5;
    double ringRadius = 6;
    double squareSize = 9;
    double tangentRadius = 3.5;
    double activeGrow = 1.5;
    double hitRadius = 10;

    bool operator==(const ThemeGizmo&) const = default;
};

struct ThemePanel {
    double paddingH = 12;
    double headingHeight = 22;
    QColor headingColorLeft = QColor::fromRgba(0);
    QColor headingColorRight = QColor::fromRgba(0);
    QColor headingColorEditor = QColor::fromRgba(0);
    QColor headingColorMocap = QColor::fromRgba(0);
    std::optional<QColor> editorTabSelected;
    std::optional<QColor> headingText;
    double rowSmall = 28;

    bool operator==(const ThemePanel&) const = default;
};

struct ThemeModal {
    double cornerRadius = 8;

    bool operator==(const ThemeModal&) const = default;
};

struct ThemeTypography {
    double labelSize = 9;
    double smallSize = 10;
    double bodySize = 11;
    double titleSize = 12;
    QString fontFamily = QStringLiteral("Geist");
    double normalWeight = 500;

    bool operator==(const ThemeTypography&) const = default;
};

struct ThemeSpacing {
    double xs = 4;
    double sm = 8;
    double md = 12;
    double lg = 16;

    bool operator==(const ThemeSpacing&) const = default;
};

struct ThemeSizes {
    double iconSmall = 14;
    double icon = 16;
    double iconLarge = 20;
    double rowCompact = 22;
    double row = 28;
    double rowSpacious = 36;
    double buttonHeight = 26;
    double iconButtonHit = 24;
    double controlRadius = 6;
    double rackCompact = 120;
    double rackNarrow = 150;
    double rackRegular = 260;
    double rackWide = 420;
    double rackPad = 340;
    double rackFlex = 720;

    bool operator==(const ThemeSizes&) const = default;
};

/// The fill of a card's heading band and the text on it.
struct HeadingStyle {
    QColor fill{0x2A2A2Au};
    QColor text{0xB4B4B4u};

    bool operator==(const HeadingStyle&) const = default;
};

QUILLO_ENUM(HeadingOrientation, vertical, horizontal)

/// The look of one tool's cards.
struct KeyedStyle {
    HeadingOrientation heading = HeadingOrientation::vertical;
    HeadingStyle vertical;
    HeadingStyle horizontal;
    QColor borderColor{0x3A3A3Au};
    QColor endColor{0x2A2A2Au};

    bool operator==(const KeyedStyle&) const = default;
};

struct ThemeDynamicCard {
    KeyedStyle style;
    OrderedMap<QString, KeyedStyle> tools;
    double horizontalHeight = 20;
    double borderWidth = 1;

    /// The style of a tool's cards; `style` for a tool that the theme does not list.
    const KeyedStyle& styleFor(const QString& toolKey) const;

    bool operator==(const ThemeDynamicCard&) const = default;
};

struct ThemeCard {
    double radius = 8;
    double padding = 10;
    double margin = 6;
    double borderWidth = 1;
    QColor headingColor{0x2A2A2Au};
    double headingHeight = 20;

    bool operator==(const ThemeCard&) const = default;
};

struct ThemeGraph {
    double lineWidth = 1.2;
    double lineWidthDim = 0.9;
    double gridWidth = 0.5;
    double gridAlpha = 0.3;
    double pointSize = 6;
    double markerWidth = 1;
    double tickWidth = 1.2;
    double tickSpacing = 14;

    bool operator==(const ThemeGraph&) const = default;
};

struct ThemeGlass {
    QColor fill = QColor::fromRgba(0xBF161618u);
    QColor rule = QColor::fromRgba(0x1AFFFFFFu);
    QColor edge = QColor::fromRgba(0);
    double blur = 20;
    QColor shadow = QColor::fromRgba(0x47000000u);
    double shadowY = 8;
    double shadowBlur = 28;
    double backdropHue = 345;  // degrees, like the two harmonies
    double backdropHarmonyA = 38;
    double backdropHarmonyB = 230;
    double backdropSaturation = 0.5;
    double backdropLightness = 0.4;
    double backdropStrength = 0.35;
    QColor backdropTop{0x11131Au};
    QColor backdropFoot{0x24262Fu};
    double fillTint = 0;
    std::optional<QColor> heading;
    double barAlpha = 0.55;
    double sheetAlpha = 0.75;

    bool operator==(const ThemeGlass&) const = default;
};

struct ThemeTokens {
    ThemeColors colors;
    ThemeCanvas canvas;
    ThemeWireframe wireframe;
    ThemePhysicsTool physics;
    ThemeGizmo gizmo;
    ThemePanel panel;
    ThemeModal modal;
    ThemeTypography typography;
    ThemeSpacing spacing;
    ThemeSizes sizes;
    ThemeDynamicCard dynamicCard;
    ThemeCard card;
    ThemeGraph graph;
    ThemeGlass glass;

    bool operator==(const ThemeTokens&) const = default;
};

/// The look in force now. Read it anew for each painting: the reference ends with the next change.
const ThemeTokens& appThemeTokens();

/// Calls `changed` after every change of the look, for as long as the subscription lives.
Subscription listenToAppTheme(std::function<void()> changed);

/// Replaces the look and tells the listeners. The theme service does this in the app.
void setAppThemeTokens(ThemeTokens tokens);

}  // namespace quillo
