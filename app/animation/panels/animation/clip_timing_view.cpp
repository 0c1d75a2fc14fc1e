/*
 * Edits the timing of the selected clip on three plots that share one time axis: a slider with the
 * keys, a strip with the stops of the timing curve, and the curve itself. A column of actions and
 * easing presets acts on the whole clip or on the chosen spans. Gestures open with begin(), send
 * their changes through change(), and close with end() or revert(), while single actions use
 * editTiming(). The chosen stop is shared by the strip and the curve, and the chosen spans by the
 * slider and the presets. Both are indices, so they are dropped when another clip is selected.
 */
#include "app/animation/panels/animation/clip_timing_view.h"

#include <algorithm>
#include <cmath>

#include "app/animation/clips/clip_editor.h"
#include "app/animation/clips/clip_trigger_engine.h"
#include "app/engine/bindings/engine_bindings.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/ui/charts/timing_curve_painters.h"
#include "app/ui/kit/plot.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/slider.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

constexpr double kStopReach = 0.08;       // on the curve, as a share of its sides
constexpr double kStopReachOnStrip = 8;   // pixels
// The least distance in time between a stop and its neighbours, which keeps stops from meeting or
// changing order.
constexpr double kStopGap = 0.01;

// The first and last stops are the ends of the curve and are not for dragging or removing. With
// three stops only index 1 passes; an index outside the list fails as well, so this also guards
// the lookups.
bool isInner(const TimingCurve& curve, int stop) { return stop > 0 && stop + 1 < int(curve.stops.size()); }

/// A place on a plot as one of the unit square, y upwards.
QPointF onCurve(const PlotPoint& point) {
    // Plots count downwards, so a point a quarter of the way down, (0.5, 0.25), becomes (0.5,
    // 0.75).
    const QPointF share = point.share();
    return {share.x(), 1 - share.y()};
}

}  // namespace

ClipTimingView::ClipTimingView(EditorContext& session)
    : session_(session), editor_(session.part<ClipEditor>()), player_(session.part<ClipTriggerEngine>()) {}

View ClipTimingView::build() {
    watch(player_);
    const AnimationClip* const clip = player_.selectedClip();
    if (!clip || clip->keys.empty()) return {};
    // exchange() stores the new id and returns the old one, so this is true only on the first
    // build for another clip. Spans and stops are plain indices and would point at unrelated
    // places there. The return above comes first, so a spell without a clip does not clear them by
    // itself.
    if (std::exchange(segmentsOf_, clip->id) != clip->id) {
        segments_.clear();
        stop_.reset();
    }
    const ThemeTokens& theme = appThemeTokensOf(this);
    // The slider gets thumb less padding than the plots below and insets its track by the same
    // amount. Both time axes thus start at side, and a key stands right above its time on the
    // curve.
    const double side = theme.spacing.sm, thumb = theme.sizes.iconSmall / 2;  // which reaches beyond the time axis
    return row({column({.padding = {0, 0, 0, side}},
                       {row({.padding = {side - thumb, 0}}, {timeline(*clip, thumb).expand()}),
                        column({.gap = theme.spacing.xs, .padding = {side, 0}}, {strip(*clip), curve(*clip).expand()})
                            .expand()})
                    .expand(),
                actions(*clip)});
}

// The player's time as a share of the clip, from 0 to 1: 500 ms into 2000 gives 0.25. A clip
// without length gives 0 rather than a division by zero. The plots read this through the player's
// clock, so it looks up the clip on each call.
double ClipTimingView::playhead() const {
    const AnimationClip* const clip = player_.selectedClip();
    return clip && clip->duration() > 0 ? std::clamp(player_.clipTime(clip->id) / clip->duration(), 0.0, 1.0) : 0;
}

// For the steps of a running gesture, between begin() and end() or revert(). Without a selected
// clip it does nothing. The id is copied first, so the editor is not handed a reference into the
// clip that it is about to edit.
void ClipTimingView::change(const std::function<void(AnimationClip&)>& edit) {
    if (const AnimationClip* const clip = player_.selectedClip())
        editor_.change(QString(clip->id), ClipEditor::Shows::timing, edit);
}

// ---- The timeline ----

View ClipTimingView::timeline(const AnimationClip& clip, double inset) {
    const QString id = clip.id;
    const double duration = clip.duration();
    const int count = int(clip.keys.size());
    KSlider::Props bar{.tooltip = motionMessages().dragTheSquareToScrubTapA(),
                       .name = motionMessages().timeline(),
                       .value = live(player_.clock(), [this] { return playhead(); }),
                       .onChanged = [this, id, duration](double share) { player_.seekTo(id, share * duration); },
                       .selectedSpans = segments_,
                       .trackInset = inset};
    // Without a length there are no shares to place keys at or to stretch, so the slider goes
    // without ticks, spans and their callbacks.
    if (duration <= 0) return view<KSlider>(std::move(bar));

    // One tick for each key, the ends included, so that a tick index is also a key index in the
    // callbacks below.
    for (int i = 0; i < count; ++i) bar.ticks.push_back(keyTimelinePosition(clip, i));
    // Lets through only keys between the ends: 1 and 2 out of four. Moving an end would change the
    // length of the clip, which is what stretching is for.
    bar.tickFilter = [count](int key) { return key > 0 && key < count - 1; };
    // Copies the ticks, so it has to stay after the loop that fills them and before the slider's
    // properties are moved away.
    bar.onTickTap = [this, id, duration, ticks = bar.ticks](int key) {
        player_.seekTo(id, ticks[std::size_t(key)] * duration);
    };
    bar.onTickDragStart = [this](int key) { startRetime(key); };
    // Each call passes the pointer's present share together with the state from startRetime(), not
    // the distance since the last call.
    bar.onTickDrag = [this](int, double share) {
        if (retime_) change([&](AnimationClip& edited) { moveKeyRetime(edited, *retime_, share); });
    };
    bar.onTickDragEnd = [this] { editor_.end(); };
    bar.onTickDragCancel = [this] { editor_.revert(); };
    bar.onSpanTap = [this](int span, bool adds) {
        if (adds) {
            // An adding tap toggles the span: erase() returns 0 if it was not chosen, and then it
            // is inserted.
            if (!segments_.erase(span)) segments_.insert(span);
        } else {
            // A plain tap leaves just this span, or none if it was the only one. From {1, 2}, a
            // tap on 1 gives {1}, and a second tap gives the empty set.
            segments_ = segments_ == std::set{span} ? std::set<int>{} : std::set{span};
        }
        // The spans belong to this view and are not watched, yet both the slider and the presets
        // take a copy of them at build time.
        requestRebuild();
    };
    bar.onStretchStart = [this] { startStretch(); };
    // The factor applies to the length at the start of the gesture. With 1.1 and then 1.2 from
    // 1000 ms, both are taken from 1000; using the present length would compound them.
    bar.onStretch = [this](double factor) {
        change([&](AnimationClip& edited) { setClipDuration(edited, stretchedDuration(stretchedFrom_, factor)); });
    };
    bar.onStretchEnd = [this] { editor_.end(); };
    bar.onStretchCancel = [this] { editor_.revert(); };
    return view<KSlider>(std::move(bar));
}

void ClipTimingView::startStretch() {
    const AnimationClip* const clip = player_.selectedClip();
    stretchedFrom_ = clip ? clip->duration() : 0;
    editor_.begin();
}

// Opens the gesture before the first change, since the preparation already has the clip open for
// editing. What it returns is kept for the drag calls that follow.
void ClipTimingView::startRetime(int key) {
    editor_.begin();
    change([&](AnimationClip& edited) { retime_ = beginKeyRetime(edited, key); });
}

// ---- The curve ----

std::optional<int> ClipTimingView::stopAt(const Near& near) const {
    // Finds the inner stop closest to a place, with the caller's measure of distance. That measure
    // is in units of reach, so one search serves pixels on the strip and shares on the curve.
    const AnimationClip* const clip = player_.selectedClip();
    if (!clip || !clip->timing) return std::nullopt;
    // Starting at 1 makes the reach the limit: a stop exactly at that distance is already missed.
    // Of two equally near, the earlier one is kept.
    double nearest = 1;
    std::optional<int> found;
    for (int i = 0; i < int(clip->timing->stops.size()); ++i) {
        if (!isInner(*clip->timing, i)) continue;
        const double away = near(clip->timing->stops[std::size_t(i)]);
        if (away >= nearest) continue;
        nearest = away;
        found = i;
    }
    return found;
}

// Moves the chosen stop, if there is one, within the room that its neighbours leave. The strip
// keeps the height because it shows time alone, which is also why it can pass a point that is not
// turned upwards.
void ClipTimingView::dragStop(QPointF to, bool keepsHeight) {
    if (!stop_) return;
    change([&](AnimationClip& clip) {
        if (!clip.timing || !isInner(*clip.timing, *stop_)) return;
        std::vector<QPointF>& stops = clip.timing->stops;
        QPointF& stop = stops[std::size_t(*stop_)];
        // Between neighbours at 0.3 and 0.6 the stop can go from 0.31 to 0.59.
        const double lowest = stops[std::size_t(*stop_) - 1].x() + kStopGap;
        const double highest = stops[std::size_t(*stop_) + 1].x() - kStopGap;
        // Neighbours less than two gaps apart leave no room. The stop then stays put, and clamp()
        // below is never given a lower bound above its upper one.
        if (lowest >= highest) return;
        stop = {std::clamp(to.x(), lowest, highest), keepsHeight ? stop.y() : std::clamp(to.y(), 0.0, 1.0)};
    });
}

// One step by wheel or arrow key. It makes the stop the chosen one, so later arrow keys go on with
// it, and leaves the limits to dragStop(). The plot's step callbacks open and close the gesture
// around it.
void ClipTimingView::stepStop(int index, QPointF way) {
    stop_ = index;
    const AnimationClip* const clip = player_.selectedClip();
    if (!clip || !clip->timing || !isInner(*clip->timing, index)) return;
    dragStop(clip->timing->stops[std::size_t(index)] + way, false);
}

void ClipTimingView::addStop(QPointF at) {
    const AnimationClip* const clip = player_.selectedClip();
    if (!clip || clip->duration() <= 0) return;
    editor_.editTiming(QString(clip->id), [&](AnimationClip& edited) {
        if (!edited.timing) edited.timing.emplace();
        // Kept off the ends by the gap, so a tap at the very edge lands at 0.01 or 0.99. The index
        // returned becomes the chosen stop, ready for arrow keys or deletion.
        stop_ = edited.timing->addStop({std::clamp(at.x(), kStopGap, 1 - kStopGap), at.y()});
    });
}

// Takes the stop by value, so the delete key can pass stop_ itself and the index survives the
// reset below. The checks here also let the edit use the timing without testing it again.
void ClipTimingView::removeStop(std::optional<int> stop) {
    const AnimationClip* const clip = player_.selectedClip();
    if (!clip || !stop || !clip->timing || !isInner(*clip->timing, *stop)) return;
    // Later stops move down by one after the erase, so the old index must not linger.
    stop_.reset();
    editor_.editTiming(QString(clip->id), [&](AnimationClip& edited) {
        std::vector<QPointF>& stops = edited.timing->stops;
        stops.erase(stops.begin() + *stop);
        // Two stops are just the ends, which bend nothing, so the curve goes: removing the middle
        // one of three leaves a clip without timing. Reset is then disabled too, as it asks
        // whether there is a curve.
        if (stops.size() <= 2) edited.timing.reset();
    });
}

void ClipTimingView::endDrag(bool keep) {
    if (keep) editor_.end();
    else editor_.revert();
}

View ClipTimingView::strip(const AnimationClip& clip) {
    const QColor color = appThemeTokensOf(this).dynamicCard.styleFor("animation").vertical.text;
    // A clip without timing is drawn with the default curve; nothing is written to the clip until
    // a stop or a preset is added.
    const TimingCurve timing = clip.timing.value_or(TimingCurve());
    KeyLane lane{.color = color, .keys = innerStops(timing)};
    if (clip.duration() > 0) lane.ticks = timing;
    // Measured along the time axis only. On a strip 400 pixels wide, a stop at 0.50 and a pointer
    // at 0.51 are 4 pixels apart, which is 0.5 of the reach and a hit; at 0.53 it is 1.5 and a
    // miss.
    const auto stopUnder = [this](const PlotPoint& point) {
        return stopAt([&](QPointF stop) {
            return std::abs(stop.x() - point.share().x()) * point.size.width() / kStopReachOnStrip;
        });
    };
    // A press on a stop takes hold of it; elsewhere it adds one and the same drag goes on to move
    // it. The gesture opens before either, so adding and moving belong together and cancelling
    // reverts both.
    const auto start = [this, stopUnder](const PlotPoint& point) {
        editor_.begin();
        stop_ = stopUnder(point);
        if (stop_) return;
        const double x = std::clamp(point.share().x(), 0.02, 0.98);
        change([&](AnimationClip& edited) {
            // stop_ is still empty here, so the drag calls that follow do nothing for a clip
            // without length.
            if (edited.duration() <= 0) return;
            if (!edited.timing) edited.timing.emplace();
            // The height is read from the curve before the stop goes in, so the new stop starts on
            // the curve at that time.
            stop_ = edited.timing->addStop({x, edited.timing->valueAt(x)});
        });
    };
    return view<KPlot>({.label = motionMessages().warpTiming(),
                        .painting = live(player_.clock(),
                                         [this, lane] { return Painting(KeyStripPainter{lane, playhead()}); }),
                        .size = {120, int(kLaneHeight)},
                        .cursorAt = [](const PlotPoint&) { return Qt::SplitHCursor; },
                        .onDragStart = start,
                        .onDrag = [this](const PlotPoint& point) { dragStop(point.share(), true); },
                        .onDragEnd = [this] { endDrag(true); },
                        .onDragCancel = [this] { endDrag(false); },
                        .onSecondaryTap = [this, stopUnder](const PlotPoint& point) { removeStop(stopUnder(point)); }});
}

View ClipTimingView::curve(const AnimationClip& clip) {
    const QColor color = appThemeTokensOf(this).dynamicCard.styleFor("animation").vertical.text;
    const TimingCurve timing = clip.timing.value_or(TimingCurve());
    const auto stopUnder = [this](const PlotPoint& point) {
        const QPointF at = onCurve(point);
        // Distance in both directions against the reach: a stop 0.03 across and 0.04 up is 0.05
        // away, or 0.625 of the reach, and counts as hit.
        return stopAt([&](QPointF stop) { return std::hypot(stop.x() - at.x(), stop.y() - at.y()) / kStopReach; });
    };
    // For the wheel, which needs no exact aim. Half the distance between two shares is at most
    // 0.5, always under the limit in stopAt(), so some inner stop is found wherever there is one.
    const auto nearestInTime = [this](const PlotPoint& point) {
        return stopAt([&](QPointF stop) { return std::abs(stop.x() - point.share().x()) / 2; });
    };
    const auto stepOf = [](Qt::KeyboardModifiers keys) { return keys.testFlag(Qt::ShiftModifier) ? 0.005 : 0.02; };
    return view<KPlot>(
        {.label = motionMessages().warpCurve(),
         .tooltip = motionMessages().tapTheCurveToBendIt(),
         .painting = live(player_.clock(),
                          [this, timing, color] { return Painting(TimingCurveEditorPainter{timing, color, playhead()}); }),
         .cursorAt = [stopUnder](const PlotPoint& point) { return stopUnder(point) ? Qt::SizeAllCursor : Qt::ArrowCursor; },
         .onDragStart =
             [this, stopUnder](const PlotPoint& point) {
                 stop_ = stopUnder(point);
                 if (stop_) editor_.begin();
             },
         .onDrag = [this](const PlotPoint& point) { dragStop(onCurve(point), false); },
         .onDragEnd = [this] { endDrag(true); },
         .onDragCancel = [this] { endDrag(false); },
         .onTap =
             [this, stopUnder](const PlotPoint& point) {
                 // A tap on a stop only chooses it for the arrow and delete keys; elsewhere it
                 // bends the curve there.
                 if (const auto stop = stopUnder(point)) stop_ = stop;
                 else addStop(onCurve(point));
             },
         .onSecondaryTap = [this, stopUnder](const PlotPoint& point) { removeStop(stopUnder(point)); },
         .onStepsStart = [this] { editor_.begin(); },
         .onWheel =
             [this, nearestInTime, stepOf](const PlotPoint& point, int notches) {
                 // The sign turns notches into curve height: with a step of 0.02, a count of -1
                 // raises the stop by 0.02 and leaves its time alone.
                 if (const auto stop = nearestInTime(point)) stepStop(*stop, {0, -notches * stepOf(point.modifiers)});
             },
         .onArrowKey =
             [this, stepOf](QPointF way, Qt::KeyboardModifiers keys) {
                 // Arrow directions count downwards like the plot, so the height is turned round:
                 // (0, -1) becomes a step up of 0.02, or 0.005 with Shift.
                 if (stop_) stepStop(*stop_, QPointF(way.x(), -way.y()) * stepOf(keys));
             },
         .onStepsEnd = [this] { endDrag(true); },
         .onStepsCancel = [this] { endDrag(false); },
         .onDelete = [this] { removeStop(stop_); }});
}

// ---- What is done to the whole clip ----

std::set<int> ClipTimingView::validSegments(const AnimationClip& clip) const {
    // Span i lies between keys i and i + 1, so three keys have spans 0 and 1. A choice made before
    // a key was removed may hold a higher one, which is left out here.
    std::set<int> valid;
    for (const int segment : segments_)
        if (segment + 1 < int(clip.keys.size())) valid.insert(segment);
    return valid;
}

View ClipTimingView::actions(const AnimationClip& clip) {
    enum Action { kPlay, kMirror };
    const MotionMessages say = motionMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QString id = clip.id;
    // Taken at build time and used for the icon, the highlight and the action alike. Watching the
    // player brings a new build when the clip starts or stops.
    const bool isRunning = player_.isRunning(id);
    const auto act = [this, id, isRunning](int action) {
        // Mirroring is a single action that shares a control with play, so it is never shown as
        // selected.
        if (action == kMirror) editor_.editTiming(id, [](AnimationClip& edited) { mirrorClip(edited); });
        else if (isRunning) player_.stopClip(id);
        else player_.playClip(id);
    };
    return column({
                      view<KSegmentedToggles<int>>(
                          {.segments = {{.value = kPlay,
                                         .icon = isRunning ? Icon("square") : Icon("play"),
                                         .tooltip = say.playTheClipThrough(),
                                         .enabled = clip.duration() > 0},
                                        {.value = kMirror,
                                         .label = canvasMessages().mirror(),
                                         .tooltip = say.appendTheClipPlayedBackSoIt(),
                                         .enabled = clip.keys.size() >= 2}},
                           .selected = isRunning ? std::vector<int>{kPlay} : std::vector<int>{},
                           .onToggle = act}),
                      view<KActionStrip>({.actions = {{.label = commonMessages().reset(),
                                                       .tooltip = say.clearTheTimingCurveTheClipAt(),
                                                       .enabled = clip.timing.has_value(),
                                                       .onTap =
                                                           [this, id] {
                                                               editor_.editTiming(id, [](AnimationClip& edited) {
                                                                   edited.timing.reset();
                                                               });
                                                           }}}}),
                      scrolling(column({
                                    preset(clip, AnimEasing::linear, say.linear()),
                                    preset(clip, AnimEasing::easeIn, say.in()),
                                    preset(clip, AnimEasing::easeOut, say.out()),
                                    preset(clip, AnimEasing::easeInOut, say.s()),
                                    preset(clip, AnimEasing::expIn, say.expIn()),
                                    preset(clip, AnimEasing::expOut, say.expOut()),
                                }))
                          .expand(),
                  })
        .width(*toolSectionWidth(theme, KToolWidth::compact));
}

View ClipTimingView::preset(const AnimationClip& clip, AnimEasing easing, QString label) {
    constexpr QSize kThumbnail{24, 14};
    const auto& ease = session_.engine.bindings().Anim_Easing;
    // The engine's own easing function is sampled once. The same points draw the thumbnail and are
    // applied on a tap, so the row shows the shape that the clip will get.
    const std::vector<QPointF> shape =
        easingPreviewPoints([&](double fraction) { return double(ease(int(easing), float(fraction))); });
    // Fixed for this build and copied into the tap below; choosing other spans asks for a rebuild,
    // which renews it. An empty set stands for the whole curve, and the tooltip says which of the
    // two applies.
    const std::set<int> segments = validSegments(clip);
    return view<KRow>({.title = std::move(label),
                       .leading = {view<KPlot>({.painting = Painting(PolylineGraphPainter{shape}), .size = kThumbnail})
                                       .width(kThumbnail.width())
                                       .height(kThumbnail.height())},
                       .tooltip = segments.empty() ? motionMessages().thisProfileOverTheWholeTimingCurve()
                                                   : motionMessages().thisProfileOverTheChosenSpansOf(int(segments.size())),
                       .onTap =
                           [this, id = clip.id, shape, segments] {
                               editor_.editTiming(
                                   id, [&](AnimationClip& edited) { applyEasingPreset(edited, shape, segments); });
                           }})
        .key(easing);
}

}  // namespace quillo
