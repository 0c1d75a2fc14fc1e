/*
 * Fills two gallery views with charts on made-up data. The helpers compute an easing, a swinging
 * chain of points and the profile of a take from plain formulas, so the samples look the same each
 * time. In curveSamples the playheads follow state.number through live(); chartSamples hands over
 * finished paintings and reads that number once, while it builds the trail.
 */
#include <cmath>

#include "app/ui/charts/direction_pad_painters.h"
#include "app/ui/charts/motion_charts.h"
#include "app/ui/charts/profile_strips.h"
#include "app/ui/charts/timing_curve_painters.h"
#include "app/ui/gallery/samples.h"
#include "app/ui/gallery/sections.h"
#include "app/ui/kit/chart_style.h"
#include "app/ui/kit/plot.h"

namespace quillo {

namespace {

// A cubic ease in and out, given as seven stops at the eighths between 0 and 1. The halves mirror
// each other: x = 0.25 gives 4 * 0.25³ = 0.0625, and x = 0.75 gives 1 - 0.5³ / 2 = 0.9375.
TimingCurve easing() {
    TimingCurve curve;
    for (int i = 1; i < 8; ++i) {
        const double x = i / 8.0;
        curve.addStop({x, x < 0.5 ? 4 * x * x * x : 1 - std::pow(2 - 2 * x, 3) / 2});
    }
    return curve;
}

std::shared_ptr<const PointFrames> swing() {
    auto frames = std::make_shared<PointFrames>();
    for (int frame = 0; frame < 40; ++frame) {
        std::vector<QPointF> points;
        // The swing grows with the square of the index, so the chain bends: point 0 stays still,
        // while point 7 reaches up to 0.8 * 49 = 39.2 to either side. The 40 frames cover a little
        // less than one full period of the sine.
        for (int i = 0; i < 8; ++i) points.emplace_back(0.8 * i * i * std::sin(frame / 8.0), 12 * i);
        frames->push_back(points);
    }
    return frames;
}

std::shared_ptr<const TakeProfile> take() {
    auto profile = std::make_shared<TakeProfile>();
    for (int frame = 0; frame < 600; ++frame) {
        const float wave = float(std::abs(std::sin(frame / 30.0)));
        profile->energy.push_back(wave * 0.6F);
        // Integer division changes the feeling every 100 frames, from 1 for frame 0 to 6 for frame
        // 599, so another length needs another divisor to stay within the enum. Frames with a weak
        // wave turn neutral, which shows the low bars between the peaks.
        profile->emotions.push_back(wave > 0.5F ? EmotionId(1 + frame / 100) : EmotionId::neutral);
        profile->intensities.push_back(wave);
    }
    return profile;
}

}  // namespace

View curveSamples(GalleryState& state, const ThemeTokens& theme) {
    const QColor green = theme.dynamicCard.styleFor("animation").vertical.text;
    // Takes any painter with a playhead. The lambda keeps its own copy, and is mutable because it
    // writes the current number into that copy before it wraps it as a Painting.
    const auto plot = [&](auto painter, QSize size) {
        return view<KPlot>({.painting = live(state.number,
                                             [&state, painter]() mutable {
                                                 painter.playhead = state.number.value();
                                                 return Painting(painter);
                                             }),
                            .size = size});
    };
    const TimingCurve curve = easing();
    // The strip and the graph get a cage that differs from the opacity curve, so that both can be
    // told apart. Neither sets an active channel, so the cage stands out and the strip's three
    // markers are dim.
    return column({.gap = theme.spacing.xs},
                  {plot(KeyStripPainter{.lane = {.color = green, .ticks = curve, .keys = {0.25, 0.75}}}, {300, 18}),
                   plot(TimingCurveEditorPainter{.curve = curve, .color = green}, {300, 120}),
                   plot(TransitionStripPainter{.cage = {{{0, 0}, {0.35, 0.2}, {0.7, 0.8}, {1, 1}}},
                                               .opacity = curve,
                                               .markers = {{TransitionChannel::visSwitch, 0.4},
                                                           {TransitionChannel::blendSwitch, 0.5},
                                                           {TransitionChannel::clipSwitch, 0.6}}},
                        {300, int(kTransitionStripHeight)}),
                   plot(ChannelCurveGraphPainter{.cage = {{{0, 0}, {0.35, 0.2}, {0.7, 0.8}, {1, 1}}}, .opacity = curve},
                        {300, 120})});
}

View chartSamples(GalleryState& state, const ThemeTokens& theme) {
    const QColor accent = theme.dynamicCard.styleFor("pose").vertical.text;
    const QColor clay = theme.dynamicCard.styleFor("physics").vertical.text;
    std::vector<double> step(120, 1), answer;
    // A damped oscillation around the step of 1: it starts at 0, overshoots to about 1.41 near i =
    // 22, then settles.
    for (int i = 0; i < 120; ++i) answer.push_back(1 - std::exp(-i / 25.0) * std::cos(i / 7.0));
    const auto plot = [](Painting painting, QSize size) {
        return view<KPlot>({.painting = std::move(painting), .size = size}).width(size.width()).height(size.height());
    };
    // The second response chart has no samples on purpose, to show the empty grid. The trail's
    // edges join its eight points into one chain, and its anchor is point 0, the one that doesn't
    // move. Each strip at the end gets a profile of its own, with equal contents.
    return column(
        {.gap = theme.spacing.sm},
        {row({.gap = theme.spacing.sm},
             {plot(PoseDirectionPadPainter{.keyframes = {{{0, 0}}, {{0.6, 0}, 0.3}, {{0, -0.5}, 0, true}, {{-0.6, 0}}},
                                           .current = QPointF(0.35, -0.2),
                                           .accent = accent},
                   {150, 150}),
              plot(EyeKeyPadPainter{.keyframes = {{{0, 0}}, {{0, -0.6}, false}, {{0.7, 0}}},
                                    .current = QPointF(-0.2, 0.1),
                                    .accent = accent},
                   {150, 150}),
              plot(TargetPadPainter{.target = {0.4, 0.3}, .radius = 0.3, .live = QPointF(-0.2, 0), .accent = accent},
                   {150, 150})}),
         row({.gap = theme.spacing.sm},
             {plot(ResponseChartPainter{.input = step, .output = answer, .color = clay}, {260, 90}),
              plot(ResponseChartPainter{}, {60, 90}),
              plot(MotionTrailChartPainter{.frames = swing(),
                                           .edges = {{0, 1}, {1, 2}, {2, 3}, {3, 4}, {4, 5}, {5, 6}, {6, 7}},
                                           .marked = {0},
                                           .playhead = state.number.value(),
                                           .edgeColor = clay,
                                           .pointColor = clay},
                   {120, 90})}),
         row({.gap = theme.spacing.sm},
             {plot(PlotBackgroundPainter{.band = 0.1, .right = "Speed", .top = "Bounce", .bandText = "Off"},
                   {220, 130}),
              plot(
                  ChartPointMarkersPainter{
                      .points = {{"Anchor", {0.3, 0.7}}, {"Link", {1, 0.1}}}, .selected = 0, .color = clay},
                  {150, 130})}),
         plot(EmotionStripPainter{take()}, {420, 60}), plot(EnergyStripPainter{take()}, {420, 40})});
}

}  // namespace quillo
