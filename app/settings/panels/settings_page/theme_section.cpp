#include "app/settings/panels/settings_page/theme_section.h"

#include "app/base/guarded.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/settings/theme/hex_colour.h"
#include "app/settings/theme/theme_service.h"
#include "app/settings/theme/theme_tokens.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/colour_picker.h"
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

QString presetName(const QString& preset) {
    if (preset == u"light") return settingsMessages().lightColoured();
    if (preset == u"dark_mono") return settingsMessages().darkMono();
    if (preset == u"light_mono") return settingsMessages().lightMono();
    return settingsMessages().darkColoured();
}

}  // namespace

struct ThemeSection::Colour {
    QString key;  // in the theme file's "colors"
    QString label;
    QColor ThemeColors::*value;
};

const std::vector<ThemeSection::Colour>& ThemeSection::colours() {
    static const std::vector<Colour> kColours{
        {"throttle-accent", "Knob accent", &ThemeColors::throttleAccent},
        {"bg-canvas", "Canvas background", &ThemeColors::bgCanvas},
        {"bg-panel", "Panel background", &ThemeColors::bgPanel},
        {"bg-surface", "Surface", &ThemeColors::bgSurface},
        {"bg-elevated", "Elevated surface", &ThemeColors::bgElevated},
        {"bg-input", "Input field", &ThemeColors::bgInput},
        {"bg-bar", "Bars", &ThemeColors::bgBar},
        {"bg-hover", "Hover", &ThemeColors::bgHover},
        {"border", "Border", &ThemeColors::border},
        {"border-subtle", "Border (subtle)", &ThemeColors::borderSubtle},
        {"text-primary", "Text", &ThemeColors::textPrimary},
        {"text-secondary", "Text (secondary)", &ThemeColors::textSecondary},
        {"text-muted", "Text (muted)", &ThemeColors::textMuted},
        {"text-heading", "Text (heading)", &ThemeColors::textHeading},
        {"tick", "Tickbox (ticked)", &ThemeColors::tick},
        {"bg-deep", "Background (deep)", &ThemeColors::bgDeep},
        {"bg-viewport", "Editor viewport", &ThemeColors::bgViewport},
        {"success", "Success", &ThemeColors::success},
        {"warning", "Warning", &ThemeColors::warning},
        {"error", "Error", &ThemeColors::error},
        {"canvas-cage", "Cage", &ThemeColors::canvasCage},
        {"canvas-cage-selected", "Cage (selected)", &ThemeColors::canvasCageSelected},
        {"canvas-cage-highlight", "Cage (highlight)", &ThemeColors::canvasCageHighlight},
        {"canvas-selection", "Selection", &ThemeColors::canvasSelection},
        {"stage-frame", "Stage capture frame", &ThemeColors::stageFrame},
        {"layer-pose", "Layer type: pose", &ThemeColors::layerPose},
        {"layer-unified", "Layer type: unified", &ThemeColors::layerUnified},
        {"layer-image", "Layer type: image", &ThemeColors::layerImage},
        {"layer-mesh", "Layer flag: mesh", &ThemeColors::layerMesh},
        {"layer-clip", "Layer flag: clip", &ThemeColors::layerClip},
        {"layer-folder", "Layer folder row", &ThemeColors::layerFolder},
        {"badge-key", "Keyframe flag: key", &ThemeColors::badgeKey},
        {"badge-mocap", "Keyframe flag: mocap", &ThemeColors::badgeMocap},
        {"badge-animation", "Keyframe flag: animation", &ThemeColors::badgeAnimation}};
    return kColours;
}

View ThemeSection::build() {
    watch(service_);
    const ThemeTokens& theme = appThemeTokensOf(this);
    const auto applyPreset = [this](const QString& preset) {
        return [this, preset] { run([&] { editor_.applyPreset(preset); }); };
    };
    std::vector<KStripAction> presets[2];  // their names are long in some languages
    for (const QString& preset : themePresets())
        presets[presets[0].size() == 2].push_back({.label = presetName(preset), .onTap = applyPreset(preset)});
    const QString shownMessage = message();

    return column({
        row({.padding = {theme.spacing.sm, 0}},
            {view<KText>({.text = motionMessages().preset(), .style = &TextStyleSet::smallMuted})}),
        view<KActionStrip>({.actions = std::move(presets[0])}),
        view<KActionStrip>({.actions = std::move(presets[1])}),
        space(kRowGap),
        scrolling(column({.gap = kRowGap, .padding = {theme.spacing.sm, 0}},
                         {each(colours(), [this](const Colour& colour) { return colourRow(colour); })}))
            .expand(),
        when(!shownMessage.isEmpty(),
             [&] {
                 return column({.padding = {theme.spacing.sm, kRowGap, theme.spacing.sm, 0}},
                               {view<KText>({.text = shownMessage,
                                             .style = &TextStyleSet::smallSecondary,
                                             .color = theme.colors.warning,
                                             .maxLines = 2})});
             }),
        row({.padding = {0, kRowGap, 0, 0}}, {view<KButton>({.label = settingsMessages().openThemeYaml(),
                                                             .variant = KButtonVariant::subtle,
                                                             .onTap = [this] { run([&] { editor_.openFile(); }); }}),
                                              spring(),
                                              view<KButton>({.label = settingsMessages().resetToDefaultTheme(),
                                                             .variant = KButtonVariant::subtle,
                                                             .onTap = applyPreset(themePresets().first())})}),
    });
}

View ThemeSection::colourRow(const Colour& colour) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QColor current = appThemeTokens().colors.*colour.value;
    return row({.gap = theme.spacing.sm},
               {
                   view<KColourSwatch>(
                       {.color = current, .onTap = [this, &colour] { pickColour(colour); }, .tooltip = colour.label})
                       .width(kSwatchSide)
                       .height(kSwatchSide),
                   view<KText>({.text = colour.label}).expand(),
                   view<CommitOnLeaveField>(
                       {.value = colorToHex(current),
                        .onCommit = [this, key = colour.key](const QString& typed) { setColour(key, typed); },
                        .label = colour.label,
                        .framed = true,
                        .monospace = true})
                       .width(kHexWidth),
               })
        .key(colour.key);
}

// The studio shows each colour that is passed on the way; the file takes the last one.
void ThemeSection::pickColour(const Colour& colour) {
    const auto show = [&colour](const QColor& picked) {
        ThemeTokens theme = appThemeTokens();
        theme.colors.*colour.value = picked;
        setAppThemeTokens(std::move(theme));
    };
    const auto keep = [this, &colour] {
        run([&] { editor_.setColour(colour.key, appThemeTokens().colors.*colour.value); });
    };
    const QWidget* swatch = focusWidget() ? focusWidget() : this;
    showColourPopup(this, swatch->mapToGlobal(swatch->rect().bottomLeft()), appThemeTokens().colors.*colour.value, show,
                    keep);
}

void ThemeSection::setColour(const QString& key, const QString& typed) {
    if (const auto colour = parseHexColour(typed)) return run([&] { editor_.setColour(key, *colour); });
    failure_ = commonMessages().valueIsNotAColourUseRrggbb(typed);
    requestRebuild();
}

void ThemeSection::run(const std::function<void()>& change) {
    failure_.clear();
    try {
        change();
    } catch (...) {
        failure_ = currentErrorText();
    }
    requestRebuild();
}

QString ThemeSection::message() const {
    const QStringList& problems = service_.problems();
    if (!failure_.isEmpty() || problems.isEmpty()) return failure_;
    return settingsMessages().countValueSInThemeYamlFell(problems.size(), problems.first());
}

}  // namespace quillo
