/*
 * Tries out the selected body with a chosen test motion and shows how the node under test answers,
 * as a response curve, a looping picture of the motion and a column of figures. Each build passes
 * the model, the node and the motion to the tuner, and the views draw from the result the tuner
 * holds. Choosing a signal, direction, length or speed stores the choice and requests a rebuild,
 * which starts that path again. A timer moves the playhead of the loop, and runs only while the
 * view is visible.
 */
#include "app/animation/panels/physics/physics_tune_view.h"

#include <algorithm>
#include <cmath>

#include "app/animation/physics/physics_editor.h"
#include "app/animation/physics/physics_solver.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/ui/charts/motion_charts.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/kit/plot.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

// About 30 pictures a second.
constexpr std::chrono::milliseconds kFrame{33};

QColor bandColor(const ThemeTokens& theme) { return theme.dynamicCard.styleFor("physics").vertical.text; }

}  // namespace

QString formatPreviewMs(double seconds) {
    // A time that is infinite or not a number has no meaningful rounding, so it gets a dash.
    // Otherwise seconds become whole milliseconds: 0.1234 reads as 123.
    return std::isfinite(seconds) ? commonMessages().milliseconds(std::lround(seconds * 1000)) : QStringLiteral("—");
}

PhysicsTuneView::PhysicsTuneView(EditorContext& session)
    : editor_(session.part<PhysicsEditor>()),
      tuner_(session.engine.bindings(), &session.part<EngineWorkerService>()),
      play_("PhysicsTuneView", [this] {
          // The playhead is a fraction of the loop. A tick of 0.033 s is first turned into physics
          // steps and then into a share of the frames, so the loop plays in real time if a frame
          // is one step: with steps of 1/60 s and 198 frames, a tick adds 0.01. Past 1 it wraps to
          // the start. Without frames the division would spoil the playhead for good, so it is
          // left alone.
          const double frames = double(tuner_.result()->frames.size());
          if (frames > 0) playhead_.set(std::fmod(playhead_.value() + kFrame.count() / 1000.0 / kPhysicsStep / frames, 1.0));
      }) {}

void PhysicsTuneView::showEvent(QShowEvent* event) {
    Panel::showEvent(event);
    // Started here and stopped in hideEvent(), so a hidden view does no work. The playhead is
    // kept, and the loop goes on from where it was.
    play_.start(kFrame);
}

void PhysicsTuneView::hideEvent(QHideEvent* event) {
    Panel::hideEvent(event);
    play_.stop();
}

// With no node in focus the first one is tested, which relies on the body having at least one.
int PhysicsTuneView::testedNode() const { return editor_.focusedNodeIndex().value_or(0); }

// Needs a model, so callers check for one first. A length or speed not chosen yet takes the value
// suggested for this body and node. A chosen one is clamped only in the result and stays stored as
// it was, so after a visit to a node with a smaller range the old choice counts again.
TuneMotion PhysicsTuneView::motion() const {
    const TuneRanges ranges = tuneRanges(*editor_.model(), testedNode());
    return {.signal = signal_,
            .direction = direction_,
            .amplitude = std::clamp(amplitude_.value_or(ranges.amplitude), 0.0, ranges.maxAmplitude),
            .speed = std::clamp(speed_.value_or(ranges.speed), ranges.minSpeed, ranges.maxSpeed)};
}

View PhysicsTuneView::build() {
    watch(editor_);
    // Brings the build back when the tuner has news, so that the charts and figures follow its
    // result.
    watch(tuner_);
    // Everything below dereferences the model, directly or through motion(), so this must come
    // first.
    if (!editor_.model()) return {};
    // Comes before the charts and figures are built, since both read the tuner's result.
    tuner_.show(*editor_.model(), testedNode(), motion());
    return row({column({charts().expand(), signals_(), sliders()}).expand(), figures()});
}

View PhysicsTuneView::charts() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QColor color = bandColor(theme);
    const std::shared_ptr<const PhysicsTuneResult> result = tuner_.result();
    const double side = theme.spacing.sm;
    // Holds the result by shared ownership, because the closure is called for paintings long after
    // this build, when the tuner may have moved on to another result.
    const auto picture = [this, result, color] {
        // The frames are passed as a pointer to a member that shares ownership of the whole
        // result, so they stay alive without being copied.
        return Painting(MotionTrailChartPainter{.frames = {result, &result->frames},
                                                .edges = result->links,
                                                .marked = result->driven,
                                                .playhead = playhead_.value(),
                                                .edgeColor = color,
                                                .pointColor = color});
    };
    return row({.gap = side, .padding = side},
               {view<KPlot>({.label = commonMessages().response(),
                             .painting = Painting(ResponseChartPainter{result->input, result->response, color})})
                    .expand(5),
                when(result->frames.size() >= 4, [&] {
                    // Shown only from four frames on, and then given two parts of the width
                    // against five for the response curve. It is drawn live with the playhead,
                    // while the curve is painted once for each build.
                    return view<KPlot>({.label = motionMessages().testMotion(), .painting = live(playhead_, picture)})
                        .expand(2);
                })});
}

View PhysicsTuneView::signals_() {
    const MotionMessages say = motionMessages();
    return row({view<KSegmentedChoice<PreviewInput>>({.segments = {{.value = PreviewInput::step, .label = say.turn()},
                                                                   {.value = PreviewInput::impulse, .label = say.shake()},
                                                                   {.value = PreviewInput::sine, .label = say.swing()},
                                                                   {.value = PreviewInput::gravity, .label = say.drop()}},
                                                      .value = signal_,
                                                      .onChanged =
                                                          [this](PreviewInput signal) {
                                                              // Stored before the rebuild is requested, since
                                                              // motion() reads it from there.
                                                              signal_ = signal;
                                                              requestRebuild();
                                                          }})
                    .expand(2),
                view<KSegmentedChoice<PreviewDirection>>(
                    {.segments = {{.value = PreviewDirection::across, .label = commonMessages().across()},
                                  {.value = PreviewDirection::down, .label = canvasMessages().down()}},
                     .value = direction_,
                     .onChanged =
                         [this](PreviewDirection direction) {
                             direction_ = direction;
                             requestRebuild();
                         }})
                    .expand()});
}

View PhysicsTuneView::sliders() {
    // The same ranges as in motion(), so the values shown are within the limits of their sliders.
    const TuneRanges ranges = tuneRanges(*editor_.model(), testedNode());
    const TuneMotion now = motion();
    // Makes a callback that writes to the given member. It keeps a reference and runs after this
    // method has returned, so it must be handed fields of this view and not local variables.
    const auto set = [this](std::optional<double>& value) {
        return [this, &value](double chosen) {
            value = chosen;
            requestRebuild();
        };
    };
    // The sliders show the clamped values that are really tested, not the stored choices. For the
    // gravity signal both are disabled.
    return row({view<KNumberSlider>({.label = commonMessages().length(),
                                     .value = now.amplitude,
                                     .max = ranges.maxAmplitude,
                                     .format = {.decimals = 0, .unit = QStringLiteral(" px")},
                                     .onChanged = set(amplitude_)})
                    .expand(),
                view<KNumberSlider>({.label = commonMessages().speed(),
                                     .value = now.speed,
                                     .min = ranges.minSpeed,
                                     .max = ranges.maxSpeed,
                                     .format = {.decimals = 0, .unit = QStringLiteral(" px/s")},
                                     .onChanged = set(speed_)})
                    .expand()})
        .enabled(signal_ != PreviewInput::gravity);
}

View PhysicsTuneView::figures() {
    constexpr double kWidth = 76;
    constexpr double kCloser = -3;  // than lines of a text: all figures are seen in a dock of usual height
    const MotionMessages say = motionMessages();
    // Overshoot is held as a ratio and shown as what exceeds 1: a ratio of 1.25 reads 25%, and
    // exactly 1 reads 0%. Lag and settling time go through formatPreviewMs(), so they may show a
    // dash.
    const PhysicsTuneResult& result = *tuner_.result();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const auto tile = [](QString value, QString label) {
        return column({.gap = kCloser},
                      {view<KText>({.text = std::move(value), .align = Qt::AlignRight | Qt::AlignVCenter}),
                       view<KText>({.text = std::move(label),
                                    .style = &TextStyleSet::smallMuted,
                                    .align = Qt::AlignRight | Qt::AlignVCenter})});
    };
    // In a low dock they scroll, so that the rows beside them keep their place.
    return scrolling(column(
                         {.padding = {0, 0, theme.spacing.sm, 0}},
                         {spring(), tile(formatPreviewMs(result.lag), say.lag()), spring(),
                          tile(QStringLiteral("%1%").arg(std::lround(result.overshoot * 100 - 100)), say.overshoot()),
                          spring(), tile(formatPreviewMs(result.settle), say.settle()), spring(),
                          tile(QString::number(result.oscillations), say.bounce()), spring(),
                          tile(QString::number(result.nodes), canvasMessages().nodes()), spring()}))
        .width(kWidth);
}

}  // namespace quillo
