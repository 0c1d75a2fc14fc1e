#include "app/ui/gallery/samples.h"
#include "app/ui/gallery/sections.h"
#include "app/ui/kit/color_painters.h"
#include "app/ui/kit/knob.h"
#include "app/ui/kit/number_field.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/kit/plot.h"
#include "app/ui/kit/slider.h"
#include "app/ui/kit/stick_pads.h"

namespace quillo {

View sliderSamples(GalleryState& state, const ThemeTokens& theme) {
    const auto row = [&](QString label, double min, double max, NumberFormat format) {
        return KNumberSlider::Props{
            .label = std::move(label),
            .value = live(state.number, [&, min, max] { return min + state.number.value() * (max - min); }),
            .min = min,
            .max = max,
            .format = std::move(format),
            .onChanged = [&, min, max](double value) { state.number.set((value - min) / (max - min)); }};
    };
    const auto slider = [&] {
        return KSlider::Props{
            .name = "Strength", .value = state.number, .onChanged = [&](double value) { state.number.set(value); }};
    };
    KSlider::Props timeline = slider();
    timeline.ticks = {0, 0.25, 0.6, 1};
    timeline.selectedSpans = {1};
    timeline.onTickTap = [&](int tick) { state.number.set(std::vector{0.0, 0.25, 0.6, 1.0}[std::size_t(tick)]); };
    timeline.onSpanTap = [](int, bool) {};
    timeline.onTickDrag = [](int, double) {};
    timeline.onStretch = [](double) {};
    return column({
        view<KNumberSlider>(row("Disabled", 0, 1, {})).enabled(false),
        column({alignedSliders(
            nullptr,
            {row("Padding", 0, 40, {.decimals = 0}), row("Yaw", -60, 60, {.decimals = 0, .unit = QStringLiteral("°")}),
             row("Response", 0.1, 10, {.unit = " Hz"}), row("Opacity", 0, 100, {.decimals = 0, .unit = "%"})})}),
        sample(theme, "states",
               {view<KSlider>(slider()).expand(), held(view<KSlider>(slider()), {.hovered = true}),
                held(view<KSlider>(slider()), {.focused = true})}),
        view<KSlider>(std::move(timeline)),
    });
}

View numberSamples(GalleryState& state, const ThemeTokens& theme) {
    const auto field = [&](bool plain) {
        return KNumberField::Props{.label = "Duration",
                                   .value = live(state.number, [&] { return 60 * state.number.value(); }),
                                   .min = 0.1,
                                   .max = 60,
                                   .format = {.unit = "s"},
                                   .plain = plain,
                                   .onChanged = [&](double value) { state.number.set(value / 60); }};
    };
    return column(
        {sample(theme, "number",
                {view<KNumberField>(field(false)), view<KNumberField>(field(false)).enabled(false),
                 view<KNumberField>(field(true)), held(view<KNumberField>(field(true)), {.hovered = true})})});
}

View padSamples(GalleryState& state, const ThemeTokens& theme) {
    const auto knob = [&] {
        return KKnob::Props{.accent = theme.dynamicCard.styleFor("pose").vertical.text,
                            .label = "Yaw",
                            .value = live(state.number, [&] { return 2 * state.number.value() - 1; }),
                            .min = -1,
                            .max = 1,
                            .onChanged = [&](double value) { state.number.set((value + 1) / 2); }};
    };
    return column(
        {.gap = theme.spacing.sm},
        {sample(theme, "knobs", {inAllStates<KKnob>(knob), view<KKnob>(knob()).enabled(false)}),
         sample(theme, "sticks",
                {view<KVectorPad>({.label = "Position"}), view<KAxisPad>({.label = "In"}),
                 held(view<KVectorPad>({.label = "Ray"}), {.hovered = true}),
                 held(view<KVectorPad>({.label = "Ray"}), {.focused = true})}),
         sample(
             theme, "plots",
             {view<KPlot>(
                  {.painting = SatValSquarePainter{.hue = 360 * state.number.value(), .saturation = 0.7, .value = 0.8},
                   .size = {120, 80}}),
              view<KPlot>({.painting = HueStripPainter{.hue = 120}, .size = {120, 16}})})});
}

}  // namespace quillo
