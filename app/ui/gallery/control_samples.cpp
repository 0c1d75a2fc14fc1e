/*
 * Builds the gallery sections for text, buttons, icon buttons, fields and check controls. The
 * functions keep nothing themselves: they read the GalleryState they are given, lay out labelled
 * rows with sample, and hand controls callbacks that write back through state.change. Looks that
 * normally need a pointer or focus are pinned with held or spread out with inAllStates. Callbacks
 * keep a reference to the state, so it has to outlive the views made here.
 */
#include <cmath>

#include "app/l10n/document_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/ui/gallery/samples.h"
#include "app/ui/gallery/sections.h"
#include "app/ui/kit/badges.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/hover_cell.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/state_box.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field.h"

namespace quillo {

// Nothing here depends on state, so the parameter is left unnamed. The third row holds tags and an
// ampersand, which makes any markup handling visible at once. The last row sets maxLines to 0 for
// a long message and lets it expand across the row.
View textSamples(GalleryState&, const ThemeTokens& theme) {
    const auto text = [](QString text, NamedStyle style) {
        return view<KText>({.text = std::move(text), .style = style});
    };
    const MotionMessages say = motionMessages();
    return column(
        {.gap = theme.spacing.xs},
        {
            sample(theme, "title, body",
                   {text(poseMessages().keyframes(), &TextStyleSet::titleBold),
                    text(say.clipNumber(4), &TextStyleSet::bodyPrimary),
                    text(say.aNewClipOnTheSelectedLayer(), &TextStyleSet::bodySecondary)}),
            sample(theme, "small, label",
                   {text(trackerMessages().countClips(21), &TextStyleSet::smallSecondary),
                    text(say.nodesNodesEdgesEdges(12, 30), &TextStyleSet::smallMuted), upperLabel(say.warpTiming())}),
            sample(theme, "plain, cut",
                   {text("<b>Salt & pepper</b> stays as it was typed", &TextStyleSet::bodyPrimary).expand()}),
            sample(theme, "wrapped",
                   {view<KText>({.text = documentMessages().thisProjectWasSavedByANewer(),
                                 .style = &TextStyleSet::bodySecondary,
                                 .maxLines = 0})
                        .expand()}),
        });
}

// The primary and subtle rows end with a button that has no onTap, next to the same look with one.
// The shared tap total appears in a label of the last row.
View buttonSamples(GalleryState& state, const ThemeTokens& theme) {
    const auto tap = [&state] {
        // Wraps below 1 so the progress strip that reads this value starts over: 0.95 becomes 1.05
        // and then about 0.05.
        state.progress.set(std::fmod(state.progress.value() + 0.1, 1.0));
        state.change([&] { ++state.taps; });
    };
    const auto variant = [&](QString label, KButtonVariant variant) {
        // inAllStates takes a function that makes props, not finished props. It copies label,
        // variant and tap, so it does not depend on the parameters of this lambda once the call
        // has returned.
        return inAllStates<KButton>([=] { return KButton::Props{.label = label, .variant = variant, .onTap = tap}; });
    };
    // The busy and the disabled button keep their onTap, so a tap that got through would raise the
    // number in the label beside them.
    return column(
        {.gap = theme.spacing.xs},
        {
            sample(theme, "primary",
                   {variant(motionMessages().newClip(), KButtonVariant::primary),
                    view<KButton>({.label = motionMessages().newClip()})}),
            sample(theme, "subtle",
                   {variant(editorMessages().rig(), KButtonVariant::subtle),
                    view<KButton>({.label = editorMessages().rig(), .variant = KButtonVariant::subtle})}),
            sample(theme, "danger", {variant(poseMessages().deleteRig(), KButtonVariant::danger)}),
            sample(theme, "warning", {variant(hubMessages().sendRuntime(), KButtonVariant::warning)}),
            sample(theme, "icon, busy",
                   {view<KButton>(
                        {.label = QStringLiteral("Tapped %1 times").arg(state.taps), .icon = "plus", .onTap = tap}),
                    view<KButton>({.label = poseMessages().trainingKernel(), .busy = true, .onTap = tap}),
                    view<KButton>({.label = "Disabled", .icon = "plus", .onTap = tap}).enabled(false)}),
        });
}

View iconButtonSamples(GalleryState& state, const ThemeTokens& theme) {
    // Unlike the tap in buttonSamples, this one leaves progress alone and only raises the shared
    // count.
    const auto tap = [&state] { state.change([&] { ++state.taps; }); };
    const auto button = [&](Icon icon, KIconSize size) {
        return inAllStates<KIconButton>(
            [=] { return KIconButton::Props{.icon = icon, .tooltip = "Play clip", .size = size, .onTap = tap}; });
    };
    const ThemeColors& colors = theme.colors;
    // Two caption buttons are held hovered, since their hover colours would otherwise stay out of
    // sight until a pointer came over them. The close button differs by its error fill and its own
    // icon colour.
    return column(
        {.gap = theme.spacing.xs},
        {
            sample(theme, "regular",
                   {button("play", KIconSize::regular), view<KIconButton>({.icon = "play", .tooltip = "Play clip"}),
                    view<KIconButton>({.icon = "play", .tooltip = "Play clip", .active = true, .onTap = tap})}),
            sample(theme, "large", {button("eye", KIconSize::large)}),
            sample(theme, "small", {button("x", KIconSize::small)}),
            sample(theme, "tab, menu",
                   {inAllStates<KTabIconButton>(
                        [=] { return KTabIconButton::Props{.icon = "x", .tooltip = "Close tab", .onTap = tap}; }),
                    inAllStates<KMenuIconButton>(
                        [=] { return KMenuIconButton::Props{.label = "Main menu", .onTap = tap}; })}),
            sample(theme, "caption",
                   {view<KCaptionButton>(
                        {.icon = "minus", .label = "Minimise", .hoverFill = colors.bgHover, .onTap = tap}),
                    held(view<KCaptionButton>(
                             {.icon = "maximize", .label = "Maximise", .hoverFill = colors.bgHover, .onTap = tap}),
                         {.hovered = true}),
                    held(view<KCaptionButton>({.icon = "x",
                                               .label = "Close",
                                               .hoverFill = colors.error,
                                               .hoverIconColor = colors.textPrimary,
                                               .onTap = tap}),
                         {.hovered = true})}),
        });
}

// Two ways of holding text stand side by side. The framed field gets state.name and must write
// edits back in onChanged, or the next build would pass it the old name; the search field is
// handed state.search, which a panel can watch, and needs no callback.
View fieldSamples(GalleryState& state, const ThemeTokens& theme) {
    return column(
        {.gap = theme.spacing.xs},
        {
            sample(
                theme, "framed",
                {view<KTextField>({.text = state.name,
                                   .hint = "Name",
                                   .framed = true,
                                   .onChanged = [&state](QString text) { state.change([&] { state.name = text; }); }})
                     .expand()}),
            sample(theme, "hint", {view<KTextField>({.hint = "New expression", .framed = true}).expand()}),
            sample(theme, "search",
                   {view<KSearchField>({.text = state.search, .hint = documentMessages().searchLayers()}).expand()}),
            sample(theme, "with parts",
                   {view<KTextField>({.hint = "Tag",
                                      .hairline = true,
                                      .leading = {view<KSizedIcon>({.icon = "plus", .size = KIconSize::small})},
                                      .trailing = {view<KCountBadge>({.count = 7})}})
                        .expand()}),
            sample(theme, "disabled",
                   {view<KTextField>({.text = QStringLiteral("Locked"), .framed = true}).expand().enabled(false)}),
        });
}

View checkSamples(GalleryState& state, const ThemeTokens& theme) {
    // The inner lambda refers to the parameter checked, so change has to run it before returning.
    const auto toggle = [&state](bool checked) { state.change([&] { state.checked = checked; }); };
    // KStateBox reports a tap without a value, so the new one is worked out from the current
    // state.
    const auto flip = [&state] { state.change([&] { state.checked = !state.checked; }); };
    // Mirror and the first state box both show state.checked, so a tap on one moves the other.
    // Snap is given no checked value, yet its toggle still writes the shared one. The last two
    // boxes hold hover and focus for comparison.
    return column(
        {.gap = theme.spacing.xs},
        {
            sample(theme, "check label",
                   {view<KCheckLabel>({.label = "Mirror", .checked = state.checked, .onChanged = toggle}),
                    inAllStates<KCheckLabel>([=] { return KCheckLabel::Props{.label = "Snap", .onChanged = toggle}; }),
                    view<KCheckLabel>({.label = "Off", .onChanged = toggle}).enabled(false)}),
            sample(theme, "state box",
                   {view<KStateBox>({.on = state.checked, .tooltip = "Visible", .onTap = flip}),
                    view<KStateBox>({.on = true, .mixed = true, .tooltip = "Some visible", .onTap = flip}),
                    view<KStateBox>({.on = true, .color = theme.colors.layerMesh, .size = KIconSize::regular}),
                    view<KStateBox>({.size = KIconSize::large, .tooltip = "Locked", .onTap = flip}),
                    held(view<KStateBox>({.size = KIconSize::large, .onTap = flip}), {.hovered = true}),
                    held(view<KStateBox>({.size = KIconSize::large, .onTap = flip}), {.focused = true})}),
        });
}

}  // namespace quillo
