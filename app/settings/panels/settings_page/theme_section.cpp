/*
 * Builds the settings section where a user applies a bundled theme, edits single colours or opens
 * the theme file. Taps and typed values end in `run`, which has `editor_` do the work, keeps the
 * text of a failure in `failure_` and asks for a rebuild; the next `build` shows that text through
 * `message`. The rows take their colours from the app-wide theme tokens, not from the file. A
 * colour popup writes to those tokens while the user is still choosing, and the editor is called
 * when the choice is kept.
 */
#include "app/settings/panels/settings_page/theme_section.h"

#include "app/base/guarded.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/settings/panels/settings_page/failure_line.h"
#include "app/settings/theme/hex_color.h"
#include "app/settings/theme/theme_service.h"
#include "app/settings/theme/theme_tokens.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/color_picker.h"
#include "app/ui/kit/commit_on_leave_field.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/swatches.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

constexpr double kSwatchSide = 18;
constexpr double kHexWidth = 110;
constexpr double kRowGap = 6;

// Falls through to the dark coloured name, so a preset that is added to the list without a branch
// here would appear under that name.
QString presetName(const QString& preset) {
    if (preset == u"light") return settingsMessages().lightColored();
    if (preset == u"dark_mono") return settingsMessages().darkMono();
    if (preset == u"light_mono") return settingsMessages().lightMono();
    return settingsMessages().darkColored();
}

}  // namespace

// One editable colour, described by pointers to members: `label` picks the message function that
// names it and `value` the field of ThemeColors that holds it. The same code can so read, show and
// store whichever colour a row stands for.
struct ThemeSection::Color {
    QString key;  // in the theme file's "colors"
    QString (SettingsMessages::*label)() const;
    QColor ThemeColors::*value;
};

// The order of the table is the order of the rows on the screen. Each key has to match the one
// that the theme reader looks up in "colors", or a saved colour would be written under a name that
// is never read back. The table is static and does not change after its first use, so references
// to its entries stay valid in callbacks that run long after `build` has returned.
const std::vector<ThemeSection::Color>& ThemeSection::colors() {
    static const std::vector<Color> kColors{
        {"throttle-accent", &SettingsMessages::colorThrottleAccent, &ThemeColors::throttleAccent},
        {"bg-canvas", &SettingsMessages::colorBgCanvas, &ThemeColors::bgCanvas},
        {"bg-panel", &SettingsMessages::colorBgPanel, &ThemeColors::bgPanel},
        {"bg-surface", &SettingsMessages::colorBgSurface, &ThemeColors::bgSurface},
        {"bg-elevated", &SettingsMessages::colorBgElevated, &ThemeColors::bgElevated},
        {"bg-input", &SettingsMessages::colorBgInput, &ThemeColors::bgInput},
        {"bg-bar", &SettingsMessages::colorBgBar, &ThemeColors::bgBar},
        {"bg-hover", &SettingsMessages::colorBgHover, &ThemeColors::bgHover},
        {"border", &SettingsMessages::colorBorder, &ThemeColors::border},
        {"border-subtle", &SettingsMessages::colorBorderSubtle, &ThemeColors::borderSubtle},
        {"text-primary", &SettingsMessages::colorTextPrimary, &ThemeColors::textPrimary},
        {"text-secondary", &SettingsMessages::colorTextSecondary, &ThemeColors::textSecondary},
        {"text-muted", &SettingsMessages::colorTextMuted, &ThemeColors::textMuted},
        {"text-heading", &SettingsMessages::colorTextHeading, &ThemeColors::textHeading},
        {"tick", &SettingsMessages::colorTick, &ThemeColors::tick},
        {"bg-deep", &SettingsMessages::colorBgDeep, &ThemeColors::bgDeep},
        {"bg-viewport", &SettingsMessages::colorBgViewport, &ThemeColors::bgViewport},
        {"success", &SettingsMessages::colorSuccess, &ThemeColors::success},
        {"warning", &SettingsMessages::colorWarning, &ThemeColors::warning},
        {"error", &SettingsMessages::colorError, &ThemeColors::error},
        {"canvas-cage", &SettingsMessages::colorCanvasCage, &ThemeColors::canvasCage},
        {"canvas-cage-selected", &SettingsMessages::colorCanvasCageSelected, &ThemeColors::canvasCageSelected},
        {"canvas-cage-highlight", &SettingsMessages::colorCanvasCageHighlight, &ThemeColors::canvasCageHighlight},
        {"canvas-selection", &SettingsMessages::colorCanvasSelection, &ThemeColors::canvasSelection},
        {"stage-frame", &SettingsMessages::colorStageFrame, &ThemeColors::stageFrame},
        {"layer-pose", &SettingsMessages::colorLayerPose, &ThemeColors::layerPose},
        {"layer-unified", &SettingsMessages::colorLayerUnified, &ThemeColors::layerUnified},
        {"layer-image", &SettingsMessages::colorLayerImage, &ThemeColors::layerImage},
        {"layer-mesh", &SettingsMessages::colorLayerMesh, &ThemeColors::layerMesh},
        {"layer-clip", &SettingsMessages::colorLayerClip, &ThemeColors::layerClip},
        {"layer-folder", &SettingsMessages::colorLayerFolder, &ThemeColors::layerFolder},
        {"badge-key", &SettingsMessages::colorBadgeKey, &ThemeColors::badgeKey},
        {"badge-mocap", &SettingsMessages::colorBadgeMocap, &ThemeColors::badgeMocap},
        {"badge-animation", &SettingsMessages::colorBadgeAnimation, &ThemeColors::badgeAnimation}};
    return kColors;
}

View ThemeSection::build() {
    watch(service_);
    const ThemeTokens& theme = appThemeTokensOf(this);
    // Makes a tap handler for one preset. The name is captured by value because the tap comes
    // after `build` has ended; the inner lambda may capture by reference because `run` calls it
    // before returning.
    const auto applyPreset = [this](const QString& preset) {
        return [this, preset] { run([&] { editor_.applyPreset(preset); }); };
    };
    std::vector<KStripAction> presets[2];  // their names are long in some languages
    for (const QString& preset : themePresets())
        presets[presets[0].size() == 2].push_back({.label = presetName(preset), .onTap = applyPreset(preset)});

    // Only the colour rows are inside the scroll box. The preset strips above them, and the
    // failure line and the two buttons below, stay outside it. Resetting is the same operation as
    // applying the first preset.
    return column({
        row({.padding = {theme.spacing.sm, 0}},
            {view<KText>({.text = motionMessages().preset(), .style = &TextStyleSet::smallMuted})}),
        column({.padding = {theme.spacing.sm, 0}},
               {row({.fill = theme.colors.borderSubtle}, {}).height(theme.card.borderWidth),
                view<KActionStrip>({.actions = std::move(presets[0])}), view<KActionStrip>({.actions = std::move(presets[1])})}),
        space(kRowGap),
        scrolling(column({.gap = kRowGap, .padding = {theme.spacing.sm, 0}},
                         {each(colors(), [this](const Color& color) { return colorRow(color); })}))
            .expand(),
        failureLine(this, message()),
        row({.padding = {0, kRowGap, 0, 0}}, {view<KButton>({.label = settingsMessages().openThemeYaml(),
                                                             .variant = KButtonVariant::subtle,
                                                             .onTap = [this] { run([&] { editor_.openFile(); }); }}),
                                              spring(),
                                              view<KButton>({.label = settingsMessages().resetToDefaultTheme(),
                                                             .variant = KButtonVariant::subtle,
                                                             .onTap = applyPreset(themePresets().first())})}),
    });
}

// Offers two ways to change one colour: the swatch opens the popup, and the field takes typed
// digits. Both start from the same current value, and the key also identifies the row.
View ThemeSection::colorRow(const Color& color) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QString label = (settingsMessages().*color.label)();
    // Read from the app-wide tokens because `pickColor` puts its previews there; a rebuild during
    // a choice then shows the previewed colour in the swatch and the field.
    const QColor current = appThemeTokens().colors.*color.value;
    return row({.gap = theme.spacing.sm},
               {
                   view<KColorSwatch>(
                       {.color = current, .onTap = [this, &color] { pickColor(color); }, .tooltip = label})
                       .width(kSwatchSide)
                       .height(kSwatchSide),
                   view<KText>({.text = label}).expand(),
                   view<CommitOnLeaveField>(
                       {.value = colorToHex(current),
                        .onCommit = [this, key = color.key](const QString& typed) { setColor(key, typed); },
                        .label = label,
                        .framed = true,
                        .monospace = true})
                       .width(kHexWidth),
               })
        .key(color.key);
}

// The studio shows each colour that is passed on the way; the file takes the last one.
void ThemeSection::pickColor(const Color& color) {
    // Tokens are replaced as a whole, so one field is changed in a copy and the copy is installed.
    // Other colours stay as they are during the preview, and the file is not touched.
    const auto show = [&color](const QColor& picked) {
        ThemeTokens theme = appThemeTokens();
        theme.colors.*color.value = picked;
        setAppThemeTokens(std::move(theme));
    };
    // Reads the colour back from the app-wide tokens instead of receiving it, so what is saved is
    // the colour that `show` installed last.
    const auto keep = [this, &color] {
        run([&] { editor_.setColor(color.key, appThemeTokens().colors.*color.value); });
    };
    // The popup opens below the widget that has the focus inside this section, or below the
    // section itself if there is none, since a null pointer could not be asked for its position.
    const QWidget* swatch = focusWidget() ? focusWidget() : this;
    showColorPopup(this, swatch->mapToGlobal(swatch->rect().bottomLeft()), appThemeTokens().colors.*color.value, show,
                    keep);
}

// Text that is no colour never reaches the editor, so the file stays unchanged. This path bypasses
// `run`, and therefore sets the failure text and asks for the rebuild itself.
void ThemeSection::setColor(const QString& key, const QString& typed) {
    if (const auto color = parseHexColor(typed)) return run([&] { editor_.setColor(key, *color); });
    failure_ = commonMessages().valueIsNotAColorUseRrggbb(typed);
    requestRebuild();
}

// Calls `change` at once, which is why callers can capture their locals by reference. The old
// failure is cleared first, so a success removes the message of an earlier attempt. Catching
// everything keeps exceptions out of the event handlers that call this, and the rebuild is
// requested on both outcomes.
void ThemeSection::run(const std::function<void()>& change) {
    failure_.clear();
    try {
        change();
    } catch (...) {
        failure_ = currentErrorText();
    }
    requestRebuild();
}

// A failure of the user's last action comes before problems found in the file. With no failure and
// three problems, the text gives the count 3 and the first problem; with neither, the result is
// empty.
QString ThemeSection::message() const {
    const QStringList& problems = service_.problems();
    if (!failure_.isEmpty() || problems.isEmpty()) return failure_;
    return settingsMessages().countValueSInThemeYamlFell(problems.size(), problems.first());
}

}  // namespace quillo
