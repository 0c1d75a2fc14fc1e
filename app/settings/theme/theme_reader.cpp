/*
 * Turns a parsed theme file into a full set of theme tokens, and merges one theme map over
 * another. The palette is read first, because colours elsewhere may refer to it; then each section
 * is read into its own record through a ThemeYamlReader. A record's present values serve as the
 * defaults, so a missing or bad entry leaves a usable value. The readers share one list of
 * problems, to which bad entries are added while reading goes on.
 */
#include "app/settings/theme/theme_reader.h"

#include <algorithm>
#include <cmath>

#include "app/settings/theme/hex_color.h"

namespace quillo {

namespace {

using Palette = OrderedMap<QString, QColor>;

constexpr double kLargest = 10'000;  // pixels; what is laid out by more leaves the range of whole numbers

double unit(double value) { return std::clamp(value, 0.0, 1.0); }

QColor withAlpha(QColor color, double alpha) {
    color.setAlphaF(float(alpha));
    return color;
}

// Moves each channel the given part of its way to 1: with a lift of 0.5, a channel of 0.2 becomes
// 0.6. A lift of 1 gives white, the alpha is kept, and with no lift the colour comes back exactly
// as it was.
QColor liftTowardWhite(const QColor& color, double lift) {
    if (lift <= 0) return color;
    const auto mix = [lift](float channel) { return float(channel + (1 - channel) * lift); };
    return QColor::fromRgbF(mix(color.redF()), mix(color.greenF()), mix(color.blueF()), color.alphaF());
}

/// A colour as theme files write it: "#RRGGBB", "#AARRGGBB" or "@" and a name of the palette.
std::optional<QColor> parseThemeColorValue(QString text, const Palette& palette) {
    // A name that the palette lacks gives no colour, and is not tried as digits. Digits are
    // stricter here than for typed text: there is no trimming and no three-digit form, so "#abc"
    // is refused.
    if (text.startsWith(u'@')) {
        const QColor* color = palette.get(text.mid(1));
        return color ? std::optional(*color) : std::nullopt;
    }
    if (const qsizetype hash = text.indexOf(u'#'); hash >= 0) text.remove(hash, 1);
    return colorOfHexDigits(text);
}

/// Reads one section of a theme file. Each reading function gives its default for a missing value, and
/// for a bad one, which it reports.
class ThemeYamlReader {
public:
    // The node, the palette and the problem list are held by reference and must outlive the
    // reader. The path is a copy, since `child` builds a new one for each section.
    ThemeYamlReader(const YamlNode& section, QString path, const Palette& palette, QStringList& problems)
        : section_(section), path_(std::move(path)), palette_(palette), problems_(problems) {}

    // A missing section becomes an empty one, so callers need no check: every key in it is simply
    // missing and the defaults stand. The empty node is static because the new reader keeps a
    // reference to it. Paths are joined by dots, "tool" and "gizmo" giving "tool.gizmo"; at the
    // root, where the path is empty, the key stands alone without a leading dot.
    ThemeYamlReader child(const QString& key) const {
        static const YamlNode kEmpty;
        const YamlNode* section = section_.find(key);
        return {section ? *section : kEmpty, path_.isEmpty() ? key : path_ + u'.' + key, palette_, problems_};
    }

    // True also for a value that turns out to be bad; a key with a null value counts as missing.
    bool has(const char* key) const { return find(key) != nullptr; }

    // A number outside the range is drawn to its nearest end without a report: 25000 gives 10000.
    // Text that is no number, and text that parses as infinity or NaN, is reported and gives the
    // fallback.
    double number(const char* key, double fallback) const {
        const YamlNode* value = find(key);
        if (!value) return fallback;
        const QString text = value->toText();
        bool good = false;
        const double number = text.trimmed().toDouble(&good);
        if (good && std::isfinite(number)) return std::clamp(number, -kLargest, kLargest);
        return report(key, text, "a number"), fallback;
    }

    // Limits the result to 0 through 1 after the number has been read, so 1.5 gives 1 without a
    // report. The fallback passes through the same limits.
    double fraction(const char* key, double fallback) const { return unit(number(key, fallback)); }

    QColor color(const char* key, const QColor& fallback) const { return goodColor(key).value_or(fallback); }

    /// A given colour is lifted; the fallback is taken as it is.
    QColor lifted(const char* key, double lift, const QColor& fallback) const {
        // Empty for a missing and for a bad colour alike, so both give the fallback unlifted.
        // Callers whose fallback needs the lift must apply it beforehand.
        const std::optional<QColor> given = goodColor(key);
        return given ? liftTowardWhite(*given, lift) : fallback;
    }

    /// A colour whose alpha stands under a key of its own.
    QColor colorAndAlpha(const char* key, const char* alphaKey, const QColor& fallback) const {
        const QColor given = color(key, fallback);
        // The alpha is always set anew, even if the colour was written with eight digits. Without
        // the alpha key it is the fallback's alpha, not the one in the colour.
        return withAlpha(given, fraction(alphaKey, fallback.alphaF()));
    }

    // Refuses maps, lists, blank text and anything that parses as a number, such as 12, because
    // none of these is meant as a family name. The name is returned without surrounding spaces.
    QString fontFamily(const QString& fallback) const {
        const YamlNode* value = find("font-family");
        if (!value) return fallback;
        const QString name = value->toText().trimmed();
        bool isNumber = false;
        name.toDouble(&isNumber);
        if (value->kind == YamlNode::Kind::Scalar && !name.isEmpty() && !isNumber) return name;
        return report("font-family", value->toText(), "a name"), fallback;
    }

    HeadingOrientation orientation(HeadingOrientation fallback) const {
        const YamlNode* value = find("heading");
        if (!value) return fallback;
        if (const auto heading = enumFromName<HeadingOrientation>(value->toText())) return *heading;
        return report("heading", value->toText(), "vertical or horizontal"), fallback;
    }

    const std::vector<YamlEntry>& entries() const { return section_.entries; }

private:
    // Treats a null value as missing, so a key with nothing after its colon gives the default and
    // is not reported.
    const YamlNode* find(const char* key) const {
        const YamlNode* value = section_.find(QString::fromLatin1(key));
        return value && value->kind != YamlNode::Kind::Null ? value : nullptr;
    }

    // Returns nothing in two cases that differ in the report: a missing key is silent, a bad
    // colour is added to the problems.
    std::optional<QColor> goodColor(const char* key) const {
        const YamlNode* value = find(key);
        if (!value) return std::nullopt;
        const std::optional<QColor> color = parseThemeColorValue(value->toText(), palette_);
        if (!color) report(key, value->toText(), "a color or known palette ref");
        return color;
    }

    // Gives lines such as: sizes.row: "wide" is not a number. It can be const because the list
    // belongs to the caller and is only referred to.
    void report(const char* key, const QString& text, const char* wanted) const {
        problems_ << path_ + u'.' + QLatin1String(key) + QLatin1String(": \"") + text + QLatin1String("\" is not ") +
                         QLatin1String(wanted);
    }

    const YamlNode& section_;
    QString path_;
    const Palette& palette_;
    QStringList& problems_;
};

Palette readPalette(const YamlNode* section, QStringList& problems) {
    Palette palette;
    if (!section) return palette;
    for (const YamlEntry& entry : section->entries) {
        // Entries are parsed against an empty palette, so one palette colour cannot refer to
        // another by "@". A bad entry is left out, and each later reference to it is then reported
        // as well.
        if (const auto color = parseThemeColorValue(entry.value->toText(), {}))
            palette.set(entry.name, *color);
        else
            problems << QStringLiteral("palette.") + entry.name + QLatin1String(": \"") + entry.value->toText() +
                            QLatin1String("\" is not a color");
    }
    return palette;
}

// Every reader below starts from the defaults that its record holds.

void read(const ThemeYamlReader& in, ThemeColors& out) {
    // Passes the field's present value as the fallback and stores the result in the same field, so
    // a missing or bad key changes nothing.
    const auto color = [&in](const char* key, QColor& value) { value = in.color(key, value); };
    color("bg-canvas", out.bgCanvas);
    color("bg-panel", out.bgPanel);
    color("bg-surface", out.bgSurface);
    color("bg-input", out.bgInput);
    color("bg-elevated", out.bgElevated);
    color("bg-hover", out.bgHover);
    color("bg-bar", out.bgBar);
    color("border", out.border);
    color("border-subtle", out.borderSubtle);
    color("text-primary", out.textPrimary);
    color("text-secondary", out.textSecondary);
    color("text-muted", out.textMuted);
    // These four have no default of their own but follow a colour read above, so "text-primary"
    // and "bg-canvas" must come first. A file that sets only "bg-canvas" to "#101010" gets the
    // same colour for "bg-deep" and "bg-viewport".
    out.textHeading = in.color("text-heading", out.textPrimary);
    out.tick = in.color("tick", out.textPrimary);
    out.bgDeep = in.color("bg-deep", out.bgCanvas);
    out.bgViewport = in.color("bg-viewport", out.bgCanvas);
    color("throttle-accent", out.throttleAccent);
    color("success", out.success);
    color("warning", out.warning);
    color("error", out.error);
    color("canvas-cage", out.canvasCage);
    color("canvas-cage-selected", out.canvasCageSelected);
    color("canvas-cage-highlight", out.canvasCageHighlight);
    color("canvas-selection", out.canvasSelection);
    color("layer-pose", out.layerPose);
    color("layer-unified", out.layerUnified);
    color("layer-image", out.layerImage);
    color("layer-mesh", out.layerMesh);
    color("layer-clip", out.layerClip);
    color("layer-folder", out.layerFolder);
    color("bg-selection", out.bgSelection);
    color("busy-wash", out.busyWash);
    color("badge-key", out.badgeKey);
    color("badge-mocap", out.badgeMocap);
    color("badge-animation", out.badgeAnimation);
    color("stage-frame", out.stageFrame);
}

void read(const ThemeYamlReader& in, ThemeSizes& out) {
    const auto number = [&in](const char* key, double& value) { value = in.number(key, value); };
    number("icon-small", out.iconSmall);
    number("icon", out.icon);
    number("icon-large", out.iconLarge);
    number("row-compact", out.rowCompact);
    number("row", out.row);
    number("row-spacious", out.rowSpacious);
    number("button-height", out.buttonHeight);
    number("icon-button-hit", out.iconButtonHit);
    number("control-radius", out.controlRadius);
    number("rack-compact", out.rackCompact);
    number("rack-narrow", out.rackNarrow);
    number("rack-regular", out.rackRegular);
    number("rack-wide", out.rackWide);
    number("rack-pad", out.rackPad);
    number("rack-flex", out.rackFlex);
}

void read(const ThemeYamlReader& in, ThemeCanvas& out) {
    out.paperColor = in.color("paper-color", out.paperColor);
    out.paperDotColor = in.color("paper-dot-color", out.paperDotColor);
    out.paperCell = in.number("paper-cell", out.paperCell);
    out.paperDot = in.number("paper-dot", out.paperDot);
    out.checkerLight = in.color("checker-light", out.checkerLight);
    out.checkerDark = in.color("checker-dark", out.checkerDark);
    // The result is dropped; the call is made for its report, so that a bad value in the file
    // still shows up among the problems. Other readers below do the same with some of their keys.
    in.number("checker-cell", 96);
}

void read(const ThemeYamlReader& in, ThemeWireframe& out) {
    out.lineColor = in.color("line-color", out.lineColor);
    out.lineWidth = in.number("line-width", out.lineWidth);
}

// No record receives these values, so the fallback of 0 has no effect; the loop only reports those
// that are not numbers.
void checkOutline(const ThemeYamlReader& in) {
    for (const char* key : {"width", "opacity", "dash-length", "gap-length"}) in.number(key, 0);
}

void read(const ThemeYamlReader& in, ThemePhysicsTool& out) {
    out.nodeColor = in.color("node-color", out.nodeColor);
    out.fixedColor = in.color("fixed-color", out.fixedColor);
    out.edgeColor = in.color("edge-color", out.edgeColor);
    out.edgeWidth = in.number("edge-width", out.edgeWidth);
    in.number("node-radius", 4.5);
    out.handleColor = in.color("handle-color", out.handleColor);
    out.handleRadius = in.number("handle-radius", out.handleRadius);
    out.handleAlpha = in.number("handle-alpha", out.handleAlpha);
    out.handleBindingAlpha = in.number("handle-binding-alpha", out.handleBindingAlpha);
    in.color("selected-color", Qt::white);
    in.number("select-ring-radius", 8.5);
    in.number("handle-ring-radius", 7);
    out.hitRadius = in.number("hit-radius", out.hitRadius);
    in.number("passive-alpha", 0.35);
}

void read(const ThemeYamlReader& in, ThemeGizmo& out) {
    out.lineColor = in.color("line-color", out.lineColor);
    out.handleColor = in.color("handle-color", out.handleColor);
    out.activeColor = in.color("active-color", out.activeColor);
    // Two keys feed one field. The result of the first is the fallback of the second, so
    // "hit-color" wins, then "highlight-color", then the default; swapping the lines would reverse
    // that.
    out.hitColor = in.color("highlight-color", out.hitColor);
    out.hitColor = in.color("hit-color", out.hitColor);
    out.outlineColor = in.color("outline-color", out.outlineColor);
    out.dimColor = in.color("dim-color", out.dimColor);
    out.fillAlpha = in.fraction("fill-alpha", out.fillAlpha);
    out.hairline = in.number("hairline", out.hairline);
    out.regular = in.number("regular", out.regular);
    out.heavy = in.number("heavy", out.heavy);
    out.handleRadius = in.number("handle-radius", out.handleRadius);
    out.ringRadius = in.number("ring-radius", out.ringRadius);
    out.squareSize = in.number("square-size", out.squareSize);
    out.tangentRadius = in.number("tangent-radius", out.tangentRadius);
    out.activeGrow = in.number("active-grow", out.activeGrow);
    out.hitRadius = in.number("hit-radius", out.hitRadius);
}

void read(const ThemeYamlReader& in, double lift, ThemePanel& out) {
    // The common heading colour, transparent if the file gives none, is lifted once and serves the
    // four headings below as their fallback. With "#000000" and a lift of 0.2, each heading
    // without a colour of its own becomes "#333333". The unlifted colour must not be passed on,
    // because `lifted` leaves fallbacks as they are.
    const QColor heading = in.color("heading-color", QColor::fromRgba(0));
    const QColor side = liftTowardWhite(heading, lift);
    out.paddingH = in.number("padding-h", out.paddingH);
    in.number("padding-v", 8);
    out.headingHeight = in.number("heading-height", out.headingHeight);
    out.headingColorLeft = in.lifted("heading-color-left", lift, side);
    out.headingColorRight = in.lifted("heading-color-right", lift, side);
    out.headingColorEditor = in.lifted("heading-color-editor", lift, side);
    out.headingColorMocap = in.lifted("heading-color-mocap", lift, side);
    // Assigned only if the key is there, so that otherwise the field keeps the value it started
    // with. The transparent fallback therefore applies only to a bad value.
    if (in.has("editor-tab-selected")) out.editorTabSelected = in.color("editor-tab-selected", QColor::fromRgba(0));
    if (in.has("heading-text")) out.headingText = in.color("heading-text", QColor::fromRgba(0));
    out.rowSmall = in.number("row-small", out.rowSmall);
}

void read(const ThemeYamlReader& in, ThemeTypography& out) {
    out.labelSize = in.number("label-size", out.labelSize);
    out.smallSize = in.number("small-size", out.smallSize);
    out.bodySize = in.number("body-size", out.bodySize);
    out.titleSize = in.number("title-size", out.titleSize);
    out.fontFamily = in.fontFamily(out.fontFamily);
    out.normalWeight = in.number("normal-weight", out.normalWeight);
}

void read(const ThemeYamlReader& in, ThemeSpacing& out) {
    out.xs = in.number("xs", out.xs);
    out.sm = in.number("sm", out.sm);
    out.md = in.number("md", out.md);
    out.lg = in.number("lg", out.lg);
}

/// The entries that a card has in common with each of its tools; `out` holds the defaults.
void read(const ThemeYamlReader& in, double lift, KeyedStyle& out) {
    out.heading = in.orientation(out.heading);
    // The fills in `out` must arrive already lifted, since only a colour from the file is lifted
    // here. Lifting the fallback too would brighten an inherited colour twice.
    out.vertical.fill = in.lifted("vertical-color", lift, out.vertical.fill);
    out.vertical.text = in.color("vertical-text", out.vertical.text);
    out.horizontal.fill = in.lifted("horizontal-color", lift, out.horizontal.fill);
    out.horizontal.text = in.color("horizontal-text", out.horizontal.text);
    out.borderColor = in.color("border-color", out.borderColor);
}

void read(const ThemeYamlReader& in, double lift, ThemeDynamicCard& out) {
    KeyedStyle& card = out.style;
    // The built-in fills are lifted once before reading, because they serve as fallbacks and
    // `lifted` would leave them as they are. Everything that a tool later inherits from the card
    // is then in its final form.
    card.vertical.fill = liftTowardWhite(card.vertical.fill, lift);
    card.horizontal.fill = liftTowardWhite(card.horizontal.fill, lift);
    read(in, lift, card);
    // Without a colour of its own, the end takes the horizontal fill, which must therefore have
    // been read by now.
    card.endColor = in.lifted("end-color", lift, card.horizontal.fill);

    const ThemeYamlReader tools = in.child(QStringLiteral("tools"));
    for (const YamlEntry& entry : tools.entries()) {
        const ThemeYamlReader tool = tools.child(entry.name);
        // Each tool starts from the finished card style, so it needs to name only what differs.
        // This is why the card's common entries are read before the tools.
        KeyedStyle style = card;
        read(tool, lift, style);
        // With "end-color" in neither the tool nor the card, the end follows the tool's own
        // horizontal fill, not the card's. If only the card has the key, the tool takes the card's
        // end colour. If the tool has it, its lifted colour is used, or the card's horizontal fill
        // when the value is bad.
        const bool ownBand = !tool.has("end-color") && !in.has("end-color");
        style.endColor =
            ownBand ? style.horizontal.fill
                    : tool.lifted("end-color", lift, tool.has("end-color") ? card.horizontal.fill : card.endColor);
        out.tools.set(entry.name, style);
    }
    out.horizontalHeight = in.number("horizontal-height", out.horizontalHeight);
    out.borderWidth = in.number("border-width", out.borderWidth);
}

void read(const ThemeYamlReader& in, double lift, ThemeCard& out) {
    out.radius = in.number("radius", out.radius);
    out.padding = in.number("padding", out.padding);
    out.margin = in.number("margin", out.margin);
    out.borderWidth = in.number("border-width", out.borderWidth);
    // The default is lifted by hand, as `lifted` does that only for a colour from the file; a card
    // with and without the key thus gets the same treatment.
    out.headingColor = in.lifted("heading-color", lift, liftTowardWhite(out.headingColor, lift));
    out.headingHeight = in.number("heading-height", out.headingHeight);
}

void read(const ThemeYamlReader& in, ThemeGraph& out) {
    out.lineWidth = in.number("line-width", out.lineWidth);
    out.lineWidthDim = in.number("line-width-dim", out.lineWidthDim);
    out.gridWidth = in.number("grid-width", out.gridWidth);
    out.gridAlpha = in.fraction("grid-alpha", out.gridAlpha);
    in.number("minor-tick", 5);
    out.pointSize = in.number("point-size", out.pointSize);
    out.markerWidth = in.number("marker-width", out.markerWidth);
    out.tickWidth = in.number("tick-width", out.tickWidth);
    out.tickSpacing = in.number("tick-spacing", out.tickSpacing);
}

void read(const ThemeYamlReader& in, ThemeGlass& out) {
    out.fill = in.colorAndAlpha("fill", "fill-alpha", out.fill);
    out.rule = in.colorAndAlpha("rule", "rule-alpha", out.rule);
    out.edge = in.colorAndAlpha("edge", "edge-alpha", out.edge);
    out.blur = in.number("blur", out.blur);
    out.shadow = in.colorAndAlpha("shadow", "shadow-alpha", out.shadow);
    out.shadowY = in.number("shadow-y", out.shadowY);
    out.shadowBlur = in.number("shadow-blur", out.shadowBlur);
    out.backdropHue = in.number("backdrop-hue", out.backdropHue);
    out.backdropHarmonyA = in.number("backdrop-harmony-a", out.backdropHarmonyA);
    out.backdropHarmonyB = in.number("backdrop-harmony-b", out.backdropHarmonyB);
    out.backdropSaturation = in.number("backdrop-saturation", out.backdropSaturation);
    out.backdropLightness = in.number("backdrop-lightness", out.backdropLightness);
    out.backdropStrength = in.number("backdrop-strength", out.backdropStrength);
    out.backdropTop = in.color("backdrop-top", out.backdropTop);
    out.backdropFoot = in.color("backdrop-foot", out.backdropFoot);
    out.fillTint = in.number("fill-tint", out.fillTint);
    // Black is opaque, so a heading colour without "heading-alpha" gets an alpha of 1. Without
    // "heading" the field stays as it was, and "heading-alpha" is not looked at.
    if (in.has("heading")) out.heading = in.colorAndAlpha("heading", "heading-alpha", Qt::black);
    out.barAlpha = in.fraction("bar-alpha", out.barAlpha);
    out.sheetAlpha = in.fraction("sheet-alpha", out.sheetAlpha);
}

/// Nothing reads these yet; a bad value is reported all the same.
void checkPhone(const ThemeYamlReader& in, ThemeSizes sizes) {
    // Everything is read into a local record and a copy of the sizes, so the phone section cannot
    // change the tokens. Only the problems remain, with paths such as "phone.sizes.row".
    ThemeTypography typography;
    read(in.child(QStringLiteral("typography")), typography);
    read(in.child(QStringLiteral("sizes")), sizes);
}

}  // namespace

// Returns a complete set of tokens even if sections are missing or values are bad; the caller
// learns of bad values from `problems`, which is added to and not cleared.
ThemeTokens readThemeTokens(const YamlNode& root, QStringList& problems) {
    const Palette palette = readPalette(root.find(u"palette"), problems);
    // The empty path makes the top sections appear in reports under their bare names. Each section
    // reader made from this one shares the palette and the problem list.
    const ThemeYamlReader document(root, {}, palette, problems);
    const auto section = [&document](const char* key) { return document.child(QString::fromLatin1(key)); };
    const ThemeYamlReader tool = section("tool");

    // The values set below must be in place before the sections are read, because the readers use
    // what the fields hold as their fallbacks.
    ThemeTokens tokens;
    // A file that leaves these out gets other values than the app has before any file is read.
    tokens.sizes.controlRadius = 4;
    tokens.modal.cornerRadius = 6;
    tokens.card.radius = 6;
    tokens.card.headingColor = QColor(0x1C333Bu);

    read(section("colors"), tokens.colors);
    read(section("sizes"), tokens.sizes);
    // One lift, taken from "panel" and limited to 0 through 1, brightens the headings of the
    // panel, the dynamic card and the card alike. It has to be known before any of these three is
    // read.
    const double lift = section("panel").fraction("heading-lift", 0);
    read(section("canvas"), tokens.canvas);
    read(tool.child(QStringLiteral("wireframe")), tokens.wireframe);
    checkOutline(tool.child(QStringLiteral("outline")));
    read(tool.child(QStringLiteral("physics")), tokens.physics);
    read(tool.child(QStringLiteral("gizmo")), tokens.gizmo);
    read(section("panel"), lift, tokens.panel);
    tokens.modal.cornerRadius = section("modal").number("corner-radius", tokens.modal.cornerRadius);
    read(section("typography"), tokens.typography);
    read(section("spacing"), tokens.spacing);
    read(section("dynamic-card"), lift, tokens.dynamicCard);
    read(section("card"), lift, tokens.card);
    read(section("graph"), tokens.graph);
    read(section("glass"), tokens.glass);
    // Comes after "sizes", so the copy it gets already holds the values from the file.
    checkPhone(section("phone"), tokens.sizes);
    return tokens;
}

// Lays `overlay` over `base`, neither of which may be null. Where both hold a map under the same
// name, the maps are merged in turn; otherwise the overlay's value replaces the base's, even a map
// by a plain value. A base of {a: 1, b: 2} and an overlay of {b: 3, c: 4} give {a: 1, b: 3, c: 4}:
// the base's order stays and new names go to the end.
YamlRef mergeThemeMaps(const YamlRef& base, const YamlRef& overlay) {
    // Copies the node but shares the values below it. That is enough to leave `base` unchanged,
    // because the loop only puts other values into the copy's entries and never alters a shared
    // node.
    auto merged = std::make_shared<YamlNode>(*base);
    for (const YamlEntry& entry : overlay->entries) {
        const auto present = std::find_if(merged->entries.begin(), merged->entries.end(),
                                          [&entry](const YamlEntry& other) { return other.name == entry.name; });
        if (present == merged->entries.end())
            merged->entries.push_back(entry);
        else if (present->value->isMap() && entry.value->isMap())
            present->value = mergeThemeMaps(present->value, entry.value);
        else
            present->value = entry.value;
    }
    return merged;
}

}  // namespace quillo
