/*
 * Builds two views: one of segmented controls, action strips and tags, the other of swatches,
 * toggles, selects and pads. Most of their handlers are small lambdas made at the top of each
 * builder, which store a value or count a tap through state.change. Several controls are bound to
 * the same field on purpose or by reuse, above all chosen and checked, so a click on one shows in
 * the others once the view is built again from the state.
 */
#include "app/ui/gallery/sections.h"

#include "app/l10n/canvas_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/ui/gallery/samples.h"
#include "app/ui/kit/binary_toggle.h"
#include "app/ui/kit/color_painters.h"
#include "app/ui/kit/pads.h"
#include "app/ui/kit/row_groups.h"
#include "app/ui/kit/select.h"
#include "app/ui/kit/swatches.h"
#include "app/ui/kit/tag_strip.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field.h"

namespace quillo {

namespace {

// Gives each label its position as value, counting from 0. Values therefore depend on the order of
// the labels, and inserting one in front shifts the ones after it.
std::vector<KSegment<int>> numbered(const QStringList& labels) {
    std::vector<KSegment<int>> segments;
    // The size is read before the element is added, so the first segment gets 0, the second 1 and
    // so on.
    for (const QString& label : labels) segments.push_back({.value = int(segments.size()), .label = label});
    return segments;
}

}  // namespace

// All the segmented choices and the tags go by state.chosen. With chosen at 2 the "Expression" and
// "Off" segments and the third tag are active together, while the strip with two segments, whose
// values are 0 and 1, has no match.
View stripSamples(GalleryState& state, const ThemeTokens& theme) {
    const auto choose = [&state](int value) { state.change([&] { state.chosen = value; }); };
    // Only counts the tap. The action strips and the tags' remove handlers use it too, so removing
    // a tag leaves the tag in place.
    const auto tap = [&state] { state.change([&] { ++state.taps; }); };
    // Kept in a variable, unlike the other segment lists, because single segments are adjusted
    // before use.
    std::vector<KSegment<int>> tools = numbered(
        {poseMessages().keyframes(), trackerMessages().mocap(), canvasMessages().lattice(), editorMessages().rig()});
    // Hints count from 1 while the values count from 0, so the segment with value 0 gets the hint
    // "1".
    for (std::size_t i = 0; i < tools.size(); ++i) tools[i].hint = QString::number(i + 1);
    // The fixed indexes 2 and 3 stand for the third and fourth labels above, the lattice and the
    // rig. They need at least four labels and have to follow if the order changes.
    tools[2].color = theme.colors.tick;
    tools[3].enabled = false;
    tools[3].tooltip = "Open a document first";
    // Takes the view by value and moves it on, so a freshly built column can be passed straight
    // in. Both columns get the same width of 300 this way.
    const auto strip = [&](View view) { return std::move(view).width(300); };
    // In the segmented toggles, value 0 is selected at all times and value 2 only while
    // state.checked is true. The handler ignores which segment was pressed and flips that flag, so
    // value 1 is never shown as selected. The tag handlers capture by copy because choose and tap
    // are locals that are gone when a tag is pressed; the copies still refer to the state.
    return column(
        {.gap = theme.spacing.sm},
        {
            view<KSegmentedChoice<int>>({.segments = tools,
                                         .value = state.chosen,
                                         .onChanged = choose,
                                         .stretch = false,
                                         .variant = KSegmentedVariant::bar}),
            row({.gap = theme.spacing.md},
                {strip(column({
                     view<KSegmentedChoice<int>>({.segments = numbered({"PSD Layers", "Editor Groups"}),
                                                  .value = state.chosen,
                                                  .onChanged = choose}),
                     view<KSegmentedChoice<int>>({.segments = numbered({"All", "Pose", "Expression", "Key"}),
                                                  .value = state.chosen,
                                                  .onChanged = choose}),
                     view<KSegmentedChoice<int>>(
                         {.segments = numbered({poseMessages().pairTheActiveExpressionWithTheArmed(), "On", "Off"}),
                          .value = state.chosen,
                          .onChanged = choose}),
                     view<KActionStrip>(
                         {.actions = {{.label = "Breakpoint", .onTap = tap},
                                      {.label = "Commit", .onTap = tap, .color = theme.colors.textPrimary},
                                      {.label = "Cancel", .tooltip = "Nothing to cancel"}}}),
                 })),
                 strip(column(
                     {.gap = theme.spacing.sm},
                     {
                         view<KSegmentedChoice<int>>({.segments = numbered({"Step", "Hold", "Toggle"}),
                                                      .value = state.chosen,
                                                      .onChanged = choose,
                                                      .variant = KSegmentedVariant::outlined}),
                         view<KSegmentedToggles<int>>(
                             {.segments = {{.value = 0, .icon = "eye", .tooltip = "Show"},
                                           {.value = 1, .icon = "layers", .tooltip = "Layers"},
                                           {.value = 2, .label = "Play", .icon = "play"}},
                              .selected = state.checked ? std::vector<int>{0, 2} : std::vector<int>{0},
                              .onToggle = [&state](int) { state.change([&] { state.checked = !state.checked; }); },
                              .trailingDivider = true}),
                         actionGroup({{.label = "Add", .onTap = tap}}, view<KTextField>({.hint = "New expression"})),
                         edgedGroup({.top = true, .bottom = true, .sides = true},
                                    {groupCell({.expand = true, .divider = true}, {view<KText>({.text = "Steps 4"})}),
                                     view<KActionStrip>(
                                         {.actions = {{.icon = "minus", .onTap = tap}, {.icon = "plus", .onTap = tap}}})
                                         .width(80)}),
                     }))}),
            view<KTagStrip>(
                {.tags = {{.label = "Smile", .active = state.chosen == 0, .onTap = [=] { choose(0); }},
                          {.label = "Blink", .active = state.chosen == 1, .onTap = [=] { choose(1); }, .onRemove = tap},
                          {.label = poseMessages().pairTheActiveExpressionWithTheArmed(),
                           .active = state.chosen == 2,
                           .onTap = [=] { choose(2); },
                           .onRemove = tap}},
                 .tagColor = theme.colors.bgSelection}),
        });
}

// Shows colour swatches, toggles, selects and three pads. The hue strip multiplies progress by
// 360, so the initial 0.4 gives a hue of 144. A touch on it divides x by the width, so 30 of 120
// stores 0.25, and it sets the progress notifier directly instead of going through state.change.
View swatchSamples(GalleryState& state, const ThemeTokens& theme) {
    const auto tap = [&state] { state.change([&] { ++state.taps; }); };
    // Stores the value it receives and does not invert the flag, so reporting the same value twice
    // changes nothing.
    const auto flip = [&state](bool value) { state.change([&] { state.checked = value; }); };
    // A swatch counts as selected when its colour equals state.color. The state starts with
    // 0x5472E4, so the second swatch is selected at first. The comparison includes alpha, which
    // keeps the fully transparent swatch distinct from opaque black.
    const auto swatch = [&](QColor color) {
        return view<KColorSwatch>({.color = color, .selected = state.color == color, .onTap = [&state, color] {
                                        // The colour was captured by copy, as the parameter no
                                        // longer exists when the swatch is tapped.
                                        state.change([&] { state.color = color; });
                                    }});
    };
    // The two swatches wrapped in held are there to show a pointer state: a tap on them is counted
    // but does not pick their colour. The stick pad is active while state.checked is true, so the
    // first toggle above also switches the pad.
    return column(
        {.gap = theme.spacing.sm},
        {
            sample(
                theme, "swatches",
                {swatchRow(theme, {swatch(QColor(0, 0, 0, 0)), swatch(QColor(0x5472E4)), swatch(QColor(0xF2C9A1)),
                                   view<KHueSwatch>({.onTap = tap, .tooltip = "Pick a colour"}),
                                   held(view<KColorSwatch>({.color = 0x30A46C, .onTap = tap}), {.hovered = true}),
                                   held(view<KColorSwatch>({.color = 0x30A46C, .onTap = tap}), {.focused = true})})}),
            sample(theme, "toggle",
                   {view<KBinaryToggle<bool>>({.first = {.value = false, .label = "Model"},
                                               .second = {.value = true, .label = "Stage"},
                                               .value = state.checked,
                                               .onChanged = flip}),
                    view<KBinaryToggle<bool>>(
                        {.first = {.value = false, .label = "Off"}, .second = {.value = true, .label = "On"}})
                        .enabled(false)}),
            sample(theme, "select",
                   {view<KSelect<int>>(
                        {.label = "Blend mode",
                         .options = {{0, "Normal"}, {1, "Multiply"}, {2, "Color Dodge"}},
                         .value = state.chosen,
                         .placeholder = "Mixed",
                         .onChanged = [&state](int value) { state.change([&] { state.chosen = value; }); }}),
                    view<KSelect<int>>({.options = {{0, "Normal"}}, .placeholder = "Mixed"})}),
            row({.gap = theme.spacing.md},
                {view<KStickPad>({.value = state.stick,
                                  .reach = 0.6,
                                  .ghost = QPointF(0.2, -0.4),
                                  .active = state.checked,
                                  .onChanged = [&state](QPointF at) { state.change([&] { state.stick = at; }); },
                                  .label = "Head"}),
                 view<KPointPad>(
                     {.points = {{state.point.x(), state.point.y(), "Hair"}, {0.3, 0.8, "Cloth"}, {0.9, 0.2, "Heavy"}},
                      .onMove =
                          [&state](int index, QPointF at) {
                              // Only the first point takes its position from the state. The other
                              // two are constants given anew at each build, so there is no field
                              // in which a move of theirs could be stored.
                              if (index == 0) state.change([&] { state.point = at; });
                          },
                      .xLabel = "Stiff",
                      .yLabel = "Damped",
                      .scaleStrip = 0.1,
                      .label = "Presets"})
                     .width(240)
                     .height(150),
                 view<KTouchPad>(
                     {.height = 24,
                      .painter = HueStripPainter{.hue = 360 * state.progress.value()},
                      .onPoint = [&state](QPointF at, QSizeF size) { state.progress.set(at.x() / size.width()); }})
                     .width(120)}),
        });
}

}  // namespace quillo
