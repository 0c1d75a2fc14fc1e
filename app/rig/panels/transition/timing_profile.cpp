/*
 * Shows and edits the timing of one expression transition: a play bar, a strip with lanes, a
 * graph, and columns for channels and ready shapes. The curves live in the TransitionEditor; the
 * panel itself keeps just the grip of a running drag and the selected spans. A press becomes a
 * Grip, beginDrag() opens an edit, drag() or moveStop() changes the curve or a threshold, and
 * endDrag() or cancelDrag() closes it. Spans tapped on the play bar limit where applyShape() puts
 * a shape.
 */
#include "app/rig/panels/transition/timing_profile.h"

#include <algorithm>
#include <cmath>

#include "app/engine/bindings/engine_bindings.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/model/expressions/expression_keyframe.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/rig/transitions/transition_editor.h"
#include "app/tracker/drive/tracker_drive_settings.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/charts/timing_curve_painters.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/slider.h"
#include "app/ui/kit/state_box.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

constexpr double kReach = 0.06;       // on the graph, as a share of its size
constexpr double kStripReach = 8;     // pixels
// It also keeps stops off the ends: a new one lands between 0.01 and 0.99.
constexpr double kLeastGap = 0.01;    // between two stops
constexpr double kWheelStep = 0.02;
constexpr double kFineWheelStep = 0.005;
constexpr double kEdge = 10;  // of the play bar's track, so that strip and graph begin where it does

// The order settles ties. On the graph the first switch within reach is taken, and on the strip
// the first of several equally near ones.
constexpr TransitionChannel kSwitches[] = {TransitionChannel::visSwitch, TransitionChannel::blendSwitch,
                                           TransitionChannel::clipSwitch};

/// On the curves' own plane: time to the right, the value upwards.
QPointF placeOf(const PlotPoint& point) { return {point.share().x(), 1 - point.share().y()}; }

// Both axes run from 0 to 1, so a reach is an ellipse on a plot that is not square. On 300 by 100
// pixels, 0.06 is 18 pixels across but 6 upwards.
double distance(QPointF a, QPointF b) { return std::hypot(a.x() - b.x(), a.y() - b.y()); }

}  // namespace

TimingProfile::TimingProfile(EditorContext& session)
    : session_(session),
      editor_(session.part<TransitionEditor>()),
      trainer_(session.part<KernelTrainer>()),
      mocap_(session.part<MocapController>()) {
    // Live capture and a preview would both want to set the expression, so going live ends the
    // preview. The rebuild brings the playhead up to date and is skipped until the trainer is
    // ready.
    listeners_.listen(mocap_, [this] {
        if (mocap_.mode() == MocapSourceMode::live) editor_.endPreview();
        if (trainer_.isReady()) requestRebuild();
    });
}

void TimingProfile::hideEvent(QHideEvent* event) {
    editor_.endPreview();
    Panel::hideEvent(event);
}

View TimingProfile::build() {
    // The controller for the performer is not watched here, because the constructor already
    // listens to it and decides there whether a rebuild is due.
    watch(editor_);
    watch(trainer_);
    watch(session_.part<TrackerDriveSettings>());
    const ThemeTokens& theme = appThemeTokensOf(this);
    if (!editor_.target())
        return view<KEmptyState>({.icon = "smile", .message = poseMessages().saveAnExpressionKeyframeFirst()});
    const Padding edges{kEdge, 0};
    return row({
        column({playBar(), row({.padding = edges}, {strip().expand()}), space(theme.spacing.xs),
                row({.padding = {kEdge, 0, kEdge, theme.spacing.sm}}, {graph().expand()}).expand()})
            .expand(),
        scrolling(controls()).width(120),
        scrolling(shapes()).width(120),
    });
}

// ---- Time ----

std::vector<TimingProfile::Marker> TimingProfile::markers() const {
    // The two ends carry no stop, and the inner stops carry their index in the curve. curveTime()
    // is used in both directions, from curve to bar here and from bar to curve in playBar(), so it
    // has to be its own inverse.
    const TimingCurve curve = editor_.curve();
    std::vector<Marker> markers{{0, {}}, {1, {}}};
    for (int i = 1; i + 1 < int(curve.stops.size()); ++i)
        markers.push_back({editor_.curveTime(curve.stops[std::size_t(i)].x()), i});
    // Spans and ticks count markers from left to right, while a reversed transition lists the
    // stops the other way round. If times are mirrored, stops 1 and 2 at 0.2 and 0.6 stand at 0.8
    // and 0.4, and the order becomes beginning, stop 2, stop 1, end.
    std::ranges::stable_sort(markers, {}, &Marker::time);
    return markers;
}

/// Where the transition stands on the curves: by the preview, else by what the performer's face asks for.
double TimingProfile::playhead() const {
    // A preview goes before the performer. Without one, a weight is shown only if the frame has
    // points, expressions are driven and a target exists; otherwise kNoPlayhead stands for none.
    if (editor_.isPreviewing()) return editor_.curveTime(editor_.progress());
    const bool isPerformed =
        !mocap_.currentFrame()->points.empty() && session_.part<TrackerDriveSettings>().drivesExpressions();
    const ExpressionKeyframe* const target = editor_.target();
    const auto weight = isPerformed && target ? trainer_.lastWeightOf(target->id) : std::nullopt;
    return weight.value_or(kNoPlayhead);
}

View TimingProfile::playBar() {
    const std::vector<Marker> marks = markers();
    std::vector<double> ticks;
    for (const Marker& marker : marks) ticks.push_back(marker.time);
    // Span n lies between markers n and n + 1, so three markers allow spans 0 and 1. A selection
    // made before stops were removed may reach further and is trimmed here.
    std::erase_if(spans_, [&](int span) { return span + 1 >= int(marks.size()); });
    // Reads the markers afresh, since a callback can run after the curve has changed. The ends and
    // ticks out of range give no stop.
    const auto stopAt = [this](int tick) {
        const std::vector<Marker> now = markers();
        return tick >= 0 && tick < int(now.size()) ? now[std::size_t(tick)].stop : std::nullopt;
    };
    KSlider::Props props{
        .tooltip = editor_.hasPair() ? poseMessages().dragBetweenTheBeginningAndTheEnd()
                                     : poseMessages().pickAPairInTheTransitionGraph(),
        .name = motionMessages().timeline(),
        .value = editor_.progress(),
        .onChanged =
            [this](double progress) {
                // Playback is stopped first, so that it does not go on moving the position being
                // dragged.
                editor_.stop();
                editor_.previewAt(progress);
            },
        .ticks = std::move(ticks),
        .tickFilter = [this, stopAt](int tick) { return editor_.isCurveChannel() && stopAt(tick).has_value(); },
        .selectedSpans = spans_,
        .trackInset = kEdge,
        .onTickTap =
            [this](int tick) {
                const std::vector<Marker> now = markers();
                if (tick < 0 || tick >= int(now.size())) return;
                // A marker without a stop is one of the ends, and the first tick is the beginning.
                if (!now[std::size_t(tick)].stop) return editor_.jumpToEnd(tick == 0 ? 0 : 1);
                editor_.stop();
                editor_.previewAt(now[std::size_t(tick)].time);
            },
        .onTickDragStart =
            [this, stopAt](int tick) {
                editor_.stop();
                // The stop is looked up once, at the start. The grip then follows its index in the
                // curve, whatever its tick. An end yields no stop, and then no edit is opened.
                beginDrag({.stop = stopAt(tick)});
            },
        .onTickDrag =
            [this](int, double time) {
                // The bar gives time as played, so it is turned back into curve time. No value is
                // passed, and the stop keeps its height.
                if (grip_.stop) moveStop(*grip_.stop, editor_.curveTime(time), std::nullopt);
            },
        .onTickDragEnd = [this] { endDrag(); },
        .onTickDragCancel = [this] { cancelDrag(); },
        .onEndTap = [this](double end) { editor_.jumpToEnd(end > 0.5 ? 1 : 0); },
    };
    // Switch channels have no curve to shape, so their spans cannot be selected.
    if (editor_.isCurveChannel())
        props.onSpanTap = [this](int span, bool extends) {
            // A plain tap selects one span alone, or clears it if it already was the only one.
            // With spans 0 and 1 selected, a tap on 1 leaves 1, and a second tap leaves none. An
            // extending tap toggles the span and keeps the others.
            const bool isAlone = spans_ == std::set<int>{span};
            if (extends) {
                if (spans_.erase(span) == 0) spans_.insert(span);
            } else {
                spans_ = isAlone ? std::set<int>() : std::set<int>{span};
            }
            // The selection belongs to the panel and changes nothing in the editor, so the rebuild
            // has to be asked for.
            requestRebuild();
        };
    return view<KSlider>(std::move(props));
}

// ---- Strip and graph ----

View TimingProfile::strip() {
    TransitionStripPainter painter{.cage = editor_.weightCurve().value_or(TimingCurve()),
                                   .opacity = editor_.opacityCurve(),
                                   .active = editor_.channel(),
                                   .playhead = playhead()};
    for (const TransitionChannel channel : kSwitches) painter.markers.push_back({channel, editor_.switchTime(channel)});
    return view<KPlot>({
                           .label = motionMessages().timingProfile(),
                           .painting = Painting(std::move(painter)),
                           .cursorAt =
                               [](const PlotPoint& point) {
                                   return point.at.y() < 2 * kLaneHeight ? Qt::SplitHCursor : Qt::ArrowCursor;
                               },
                           .onDragStart = [this](const PlotPoint& point) { beginDrag(gripOnStrip(point)); },
                           .onDrag = [this](const PlotPoint& point) { drag(point, false); },
                           .onDragEnd = [this] { endDrag(); },
                           .onDragCancel = [this] { cancelDrag(); },
                           .onTap = [this](const PlotPoint& point) { gripOnStrip(point); },
                           .onSecondaryTap = [this](const PlotPoint& point) { removeStop(point, false); },
                           .onWheel =
                               [this](const PlotPoint& point, int notches) {
                                   // Shift makes a notch a quarter as large, 0.005 instead of
                                   // 0.02. The nudge goes to the time under the pointer.
                                   const double step = point.modifiers & Qt::ShiftModifier ? kFineWheelStep : kWheelStep;
                                   editor_.nudge(point.share().x(), -notches * step);
                               },
                       })
        .height(kTransitionStripHeight);
}

View TimingProfile::graph() {
    const auto threshold = [this](TransitionChannel channel) { return editor_.threshold(channel); };
    return view<KPlot>({
        .label = motionMessages().timingProfile(),
        .painting = Painting(ChannelCurveGraphPainter{.cage = editor_.weightCurve().value_or(TimingCurve()),
                                                      .opacity = editor_.opacityCurve(),
                                                      .active = editor_.channel(),
                                                      .visSwitch = threshold(TransitionChannel::visSwitch),
                                                      .blendSwitch = threshold(TransitionChannel::blendSwitch),
                                                      .clipSwitch = threshold(TransitionChannel::clipSwitch),
                                                      .playhead = playhead()}),
        .onDragStart = [this](const PlotPoint& point) { beginDrag(gripOnGraph(point)); },
        .onDrag = [this](const PlotPoint& point) { drag(point, true); },
        .onDragEnd = [this] { endDrag(); },
        .onDragCancel = [this] { cancelDrag(); },
        .onDoubleTap = [this](const PlotPoint& point) { addStop(point); },
        .onSecondaryTap = [this](const PlotPoint& point) { removeStop(point, true); },
        .onWheel =
            [this](const PlotPoint& point, int notches) {
                const double step = point.modifiers & Qt::ShiftModifier ? kFineWheelStep : kWheelStep;
                editor_.nudge(point.share().x(), -notches * step);
            },
    });
}

// Finds what a press on the graph takes hold of, and may change the active channel on the way.
// Switches are tried first, as they sit on the weight curve and a stop could lie in the same
// place. While a switch channel is active, a press elsewhere takes its threshold from any
// distance. On a curve channel the nearest stop counts, the ends included, because their value can
// be moved.
TimingProfile::Grip TimingProfile::gripOnGraph(const PlotPoint& point) {
    const QPointF at = placeOf(point);
    const TimingCurve weight = editor_.weightCurve().value_or(TimingCurve());
    for (const TransitionChannel channel : kSwitches) {
        const double time = editor_.switchTime(channel);
        // A switch at time 0.5 and weight 0.5 is taken by a press at 0.53 and 0.54, which is 0.05
        // away.
        if (distance({time, weight.valueAt(time)}, at) >= kReach) continue;
        chooseChannel(channel);
        return {.threshold = channel};
    }
    if (!editor_.isCurveChannel()) return {.threshold = editor_.channel()};
    const TimingCurve curve = editor_.curve();
    const auto nearest =
        std::ranges::min_element(curve.stops, {}, [&](const QPointF& stop) { return distance(stop, at); });
    if (nearest == curve.stops.end() || distance(*nearest, at) >= kReach) return {};
    return {.stop = int(nearest - curve.stops.begin())};
}

// The strip has the cage lane on top, opacity below it and the switches under both. A press
// activates the channel of its lane, which is why a plain tap calls this and ignores the result.
// In the switch lane the nearest switch is taken at any distance.
TimingProfile::Grip TimingProfile::gripOnStrip(const PlotPoint& point) {
    if (point.at.y() >= 2 * kLaneHeight) {
        const TransitionChannel nearest = *std::ranges::min_element(kSwitches, {}, [&](TransitionChannel channel) {
            return std::abs(editor_.switchTime(channel) - point.share().x());
        });
        chooseChannel(nearest);
        return {.threshold = nearest};
    }
    // The channel has to be chosen before the curve is read, since curve() returns that of the
    // active channel.
    chooseChannel(point.at.y() < kLaneHeight ? TransitionChannel::cage : TransitionChannel::opacity);
    const TimingCurve curve = editor_.curve();
    // Only inner stops can be taken, and only the horizontal distance counts. On a strip 400
    // pixels wide, a stop at 0.25 stands at pixel 100: a press at 107 takes it, while one at 108
    // asks for a new stop.
    for (int i = 1; i + 1 < int(curve.stops.size()); ++i)
        if (std::abs(curve.stops[std::size_t(i)].x() * point.size.width() - point.at.x()) < kStripReach) return {.stop = i};
    return {.stop = -1};  // a new one, where the drag begins
}

// An empty grip opens no edit, but a stop of -1 does, so a stop added during the drag belongs to
// the same edit. endDrag() and cancelDrag() close the edit without looking at the grip, so the
// editor has to accept that when none is open.
void TimingProfile::beginDrag(Grip grip) {
    grip_ = grip;
    if (grip_.stop || grip_.threshold) editor_.beginEdit();
}

void TimingProfile::drag(const PlotPoint& point, bool isOnGraph) {
    const QPointF at = placeOf(point);
    // A threshold is a weight, not a time, so the pointer's time is read off the weight curve. On
    // a straight curve from 0 to 1, time 0.3 sets 0.3. The pointer's height plays no part.
    if (grip_.threshold)
        return editor_.setThreshold(*grip_.threshold,
                                    editor_.weightCurve().value_or(TimingCurve()).valueAt(at.x()));
    if (!grip_.stop) return;
    // The first move of a drag that began on a free place adds the stop, at the value the curve
    // has there. Its index replaces the -1, so the following moves shift this stop and add no
    // others.
    if (*grip_.stop < 0)
        editor_.editCurve([&](TimingCurve& curve) {
            const double x = std::clamp(at.x(), kLeastGap, 1 - kLeastGap);
            grip_.stop = curve.addStop({x, curve.valueAt(x)});
        });
    // The lanes of the strip show time alone, so the value changes only on the graph.
    moveStop(*grip_.stop, at.x(), isOnGraph ? std::optional(at.y()) : std::nullopt);
}

/// The ends keep their time, and no stop passes its neighbours.
void TimingProfile::moveStop(int stop, double x, std::optional<double> y) {
    editor_.editCurve([&](TimingCurve& curve) {
        // The index comes from the start of the drag, and the curve may have fewer stops by now.
        if (stop < 0 || stop >= int(curve.stops.size())) return;
        QPointF& moved = curve.stops[std::size_t(stop)];
        // The value is set before the ends return below, so an end can still move up and down.
        if (y) moved.setY(std::clamp(*y, 0.0, 1.0));
        if (stop == 0 || stop + 1 == int(curve.stops.size())) return;
        // Between neighbours at 0.4 and 0.6, a stop can be moved from 0.41 to 0.59.
        const double from = curve.stops[std::size_t(stop - 1)].x() + kLeastGap;
        const double to = curve.stops[std::size_t(stop + 1)].x() - kLeastGap;
        // Neighbours less than two gaps apart leave no room, and std::clamp must not be given a
        // lower bound above the upper. At 0.50 and 0.51 the bounds would be 0.51 and 0.50, so the
        // stop keeps its time.
        if (from <= to) moved.setX(std::clamp(x, from, to));
    });
}

void TimingProfile::endDrag() {
    grip_ = {};
    editor_.commitEdit();
}

void TimingProfile::cancelDrag() {
    grip_ = {};
    editor_.revertEdit();
}

void TimingProfile::addStop(const PlotPoint& point) {
    const QPointF at = placeOf(point);
    // The stop goes where the pointer is, even off the curve, unlike one that a drag on the strip
    // adds. A double tap at the very left lands at 0.01, which leaves the end outermost.
    editor_.editCurve([&](TimingCurve& curve) { curve.addStop({std::clamp(at.x(), kLeastGap, 1 - kLeastGap), at.y()}); });
}

// On the graph it searches the active curve and takes the first inner stop within reach. On the
// strip it goes through gripOnStrip(), which first activates the lane under the pointer, so the
// stop is erased from that lane's curve.
void TimingProfile::removeStop(const PlotPoint& point, bool isOnGraph) {
    std::optional<int> stop;
    if (isOnGraph) {
        if (!editor_.isCurveChannel()) return;
        const TimingCurve curve = editor_.curve();
        for (int i = 1; !stop && i + 1 < int(curve.stops.size()); ++i)
            if (distance(curve.stops[std::size_t(i)], placeOf(point)) < kReach) stop = i;
    } else {
        stop = gripOnStrip(point).stop;
    }
    // No stop and the -1 for a new one both fail this test, as does index 0. The last stop does
    // not get here, because both searches end before it.
    if (stop.value_or(-1) > 0) editor_.editCurve([&](TimingCurve& curve) { curve.stops.erase(curve.stops.begin() + *stop); });
}

// ---- Channels and shapes ----

void TimingProfile::chooseChannel(TransitionChannel channel) {
    if (channel == editor_.channel()) return;
    // Spans are counted along the stops of the old channel and mean nothing on another curve.
    // Choosing the active channel again returns earlier and keeps them.
    spans_.clear();
    editor_.setChannel(channel);
}

View TimingProfile::channelRow(TransitionChannel channel, QString label) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    return view<KRow>({.title = std::move(label),
                       .leading = {row({.fill = colorOf(channel, theme), .radius = 1}, {}).width(8).height(8)},
                       .selected = editor_.channel() == channel,
                       .onTap = [this, channel] { chooseChannel(channel); }});
}

View TimingProfile::controls() {
    constexpr int kLines = 4;  // of the longest explanation
    const PoseMessages say = poseMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const bool isOn = trainer_.transitionsEnabled();
    const bool hasPair = editor_.hasPair();
    return column({
        view<KSegmentedToggles<int>>({.segments = {{.value = 0,
                                                    .icon = editor_.isPlaying() ? Icon("square") : Icon("play"),
                                                    .tooltip = hasPair ? say.runTheBlendFromTheBeginningTo()
                                                                       : say.pickAPairInTheTransitionGraph(),
                                                    .enabled = hasPair},
                                                   {.value = 1,
                                                    .label = motionMessages().reverse(),
                                                    .tooltip = say.swapTheBeginningAndTheEndTravel(),
                                                    .enabled = hasPair}},
                                      .selected = editor_.isReversed() ? std::vector{1} : std::vector<int>(),
                                      .onToggle =
                                          [this](int which) {
                                              // Segment 0 plays or stops and shows its state by
                                              // the icon. Segment 1 reverses, and is the one that
                                              // can appear as selected.
                                              if (which == 0) return editor_.togglePlay();
                                              // Reversing changes the order of the markers, so the
                                              // same span numbers would point at other parts of
                                              // the curve.
                                              spans_.clear();
                                              editor_.setReversed(!editor_.isReversed());
                                          }}),
        row({.padding = {theme.spacing.sm, 0}},
            {view<KCheckLabel>({.label = isOn ? commonMessages().on() : commonMessages().off(),
                                .checked = isOn,
                                .onChanged = [this](bool on) { trainer_.setTransitionsEnabled(on); }})})
            .height(theme.sizes.row),
        // As many lines in both states: the channels below keep their places.
        row({.padding = {theme.spacing.sm, 0, theme.spacing.sm, theme.spacing.sm}, .align = Align::Start},
            {view<KText>({.text = isOn ? say.kernelTransitionOnTheAuthoredCurvesShape() : say.kernelTransitionOffRawKernelWeights(),
                          .style = &TextStyleSet::smallMuted,
                          .maxLines = kLines})
                 .expand()})
            .height(kLines * textHeight(TextStyleSet(theme).smallMuted()) + theme.spacing.sm),
        channelRow(TransitionChannel::cage, canvasMessages().cage()),
        channelRow(TransitionChannel::opacity, documentMessages().opacity()),
        channelRow(TransitionChannel::visSwitch, documentMessages().visibility()),
        channelRow(TransitionChannel::blendSwitch, documentMessages().blend()),
        channelRow(TransitionChannel::clipSwitch, documentMessages().clip()),
    });
}

// Turns the selected spans into ranges of curve time, joining neighbours so that the shape runs
// once across them and does not start again in each. With markers at 0, 0.25, 0.5 and 1, spans 0
// and 1 give one range from 0 to 0.5, while spans 0 and 2 stay two ranges. With no selection the
// list is empty, and the editor decides where the shape goes.
void TimingProfile::applyShape(const std::vector<QPointF>& shape) {
    const std::vector<Marker> marks = markers();
    std::vector<std::pair<double, double>> ranges;
    for (const int span : spans_) {
        if (span + 1 >= int(marks.size())) continue;
        double from = editor_.curveTime(marks[std::size_t(span)].time), to = editor_.curveTime(marks[std::size_t(span + 1)].time);
        // In a reversed transition the later marker has the earlier curve time.
        if (from > to) std::swap(from, to);
        // Exact comparison works, as neighbouring spans compute the shared edge from the same
        // marker. The set hands out spans in ascending order, so a span can touch only the run
        // before it, and one join is enough.
        const auto touches = [&](const auto& range) { return range.second == from || range.first == to; };
        if (const auto run = std::ranges::find_if(ranges, touches); run != ranges.end()) {
            // Taking both minimum and maximum lets a run grow either way, since in a reversed
            // transition each next span lies earlier on the curve.
            run->first = std::min(run->first, from);
            run->second = std::max(run->second, to);
        } else {
            ranges.emplace_back(from, to);
        }
    }
    // A new shape can change the number of stops, so the old span numbers are dropped.
    spans_.clear();
    editor_.applyShape(shape, ranges);
}

View TimingProfile::shapeRow(QString label, std::vector<QPointF> shape) {
    const bool isCurve = editor_.isCurveChannel();
    // On a switch channel the row is faint and has an empty callback, and its tooltip says to pick
    // a curve first. The callback holds its own copy of the points, as it outlives this call.
    return view<KRow>({.title = std::move(label),
                       .leading = {view<KPlot>({.painting = Painting(PolylineGraphPainter{.points = shape})})
                                       .width(22)
                                       .height(16)},
                       .faint = !isCurve,
                       .tooltip = isCurve ? poseMessages().sampleThisProfileOntoTheActiveCurve()
                                          : poseMessages().pickTheCageOrOpacityCurveFirst(),
                       .onTap = isCurve ? TapCallback([this, shape] { applyShape(shape); }) : TapCallback()});
}

View TimingProfile::shapes() {
    const MotionMessages say = motionMessages();
    const EngineBindings& engine = session_.engine.bindings();
    const auto shapeOf = [&](AnimEasing easing) {
        return easingPreviewPoints([&](double t) {
            // The engine takes the easing as a plain number, so the values of AnimEasing have to
            // agree with its own. Results beyond 0 to 1 are cut off, which is the range moveStop()
            // allows a stop's value.
            return std::clamp(double(engine.Anim_Easing(int(easing), float(t))), 0.0, 1.0);
        });
    };
    return column({
        view<KActionStrip>({.actions = {{.label = commonMessages().reset(),
                                         .tooltip = poseMessages().returnTheActiveChannelToItsDefault(),
                                         .onTap = [this] { editor_.resetChannel(); }}}}),
        shapeRow(say.linear(), shapeOf(AnimEasing::linear)),
        shapeRow(say.in(), shapeOf(AnimEasing::easeIn)),
        shapeRow(say.out(), shapeOf(AnimEasing::easeOut)),
        shapeRow(say.s(), shapeOf(AnimEasing::easeInOut)),
        shapeRow(say.expIn(), shapeOf(AnimEasing::expIn)),
        shapeRow(say.expOut(), shapeOf(AnimEasing::expOut)),
    });
}

}  // namespace quillo
