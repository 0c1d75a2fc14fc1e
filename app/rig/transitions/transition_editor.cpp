/*
 * Keeps the choice of two expressions and a channel, edits the curves and thresholds in the
 * target's record, and shows the blend on the rig. Edits pass through edit(), which writes to the
 * ExpressionList, copies a chosen pair's curves to the source and wraps both in one undo step
 * unless one is already open. When the list notifies, the listener set up in the constructor
 * drives a running blend again, so the rig follows the new curve. Previews are registered with
 * LookedAt, whose end callback clears the playing and preview state. Both ends are stored as ids
 * and looked up anew.
 */
#include "app/rig/transitions/transition_editor.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/looked_at.h"
#include "app/engine/live/editor_ticker.h"
#include "app/rig/expressions/driven_expressions.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/model/expressions/expression_list.h"

namespace quillo {

namespace {

constexpr double kDurationMs = 1000;
const QString kBase = QStringLiteral("Base");

using Curves = OrderedMap<QString, TimingCurve> ExpressionKeyframe::*;

// Empty without a chosen source as well as without a curve for it, so callers can fall back to the
// curve for all sources.
std::optional<TimingCurve> find(const OrderedMap<QString, TimingCurve>& curves, const std::optional<QString>& source) {
    const TimingCurve* const curve = source ? curves.get(*source) : nullptr;
    return curve ? std::optional(*curve) : std::nullopt;
}

// A reference, so the same choice serves reading and writing. Channels other than the first two
// land on the clip threshold.
std::optional<double>& thresholdOf(ExpressionKeyframe& expression, TransitionChannel channel) {
    if (channel == TransitionChannel::visSwitch) return expression.visibilityThreshold;
    if (channel == TransitionChannel::blendSwitch) return expression.blendThreshold;
    return expression.clipThreshold;
}

}  // namespace

TransitionEditor::TransitionEditor(EditorContext& session)
    : session_(session),
      document_(session.document),
      expressions_(session.part<ExpressionController>()),
      lookedAt_(session.part<LookedAt>()),
      endNudge_("TransitionEditor: wheel", std::chrono::milliseconds(500), [this] { commitEdit(); }) {
    session.part<EditorTicker>().add([this](const EditorTicker::Beat& beat) { return advance(beat.stepMs); },
                                     [this] { return isPlaying_; });
    listeners_.listen(document_.part<ExpressionList>(), [this] {
        // With smile to wink chosen and wink removed, target() falls back to smile, which is also
        // the source; dropping the source makes it "Base" again.
        if (source_ && target() && target()->id == *source_) source_.reset();  // it took the place of one that is gone
        // This comes before the blend is shown again, because showPreview() dereferences both
        // ends. Ending the preview sets preview_ to none, which skips the next line.
        if (isPreviewing() && !hasPreviewedPair()) endPreview();
        if (preview_ == Preview::blend) showPreview();
        notifyListeners();
    });
    listeners_.listen(expressions_, [this] { followSelection(); });
    followSelection();
}

void TransitionEditor::reset() {
    // Cancelled, so that a waiting wheel burst doesn't commit after the reset.
    endNudge_.cancel();
    target_.reset();
    source_.reset();
    channel_ = TransitionChannel::cage;
    progress_ = 0;
    preview_ = Preview::none;
    isReversed_ = isPlaying_ = false;
    notifyListeners();
}

void TransitionEditor::dispose() {
    commitEdit();
    isPlaying_ = false;
    preview_ = Preview::none;
}

// ---- What is worked on ----

const ExpressionKeyframe* TransitionEditor::target() const {
    const auto& list = document_.part<ExpressionList>();
    // An id that is no longer in the list falls through to the default below. target_ keeps it, so
    // the expression is the target again if it comes back.
    if (const ExpressionKeyframe* chosen = target_ ? list.findById(*target_) : nullptr) return chosen;
    const auto& expressions = list.expressions();
    const auto first =
        std::ranges::find_if(expressions, [](const ExpressionKeyframe& other) { return other.name != kBase; });
    if (first != expressions.end()) return &*first;
    return expressions.empty() ? nullptr : &expressions.front();
}

const ExpressionKeyframe* TransitionEditor::source() const {
    const auto& list = document_.part<ExpressionList>();
    // Unlike the target, a chosen source that is gone has no substitute: the result is null, and
    // hasPair() is false.
    if (source_) return list.findById(*source_);
    const auto base = std::ranges::find(list.expressions(), kBase, &ExpressionKeyframe::name);
    return base == list.expressions().end() ? nullptr : &*base;
}

/// Into the expression that was selected, unless the transition already has it at one of its ends.
void TransitionEditor::followSelection() {
    const ExpressionKeyframe* const selected = expressions_.selected();
    const QString id = selected ? selected->id : QString();
    // The new id is stored even when the rest is skipped, so a later notification about the same
    // selection changes nothing. The check against both ends lets jumpToEnd() select one of them
    // without changing the pair.
    if (std::exchange(selected_, id) == id || !selected || selected == source() || selected == target()) return;
    selectPair(std::nullopt, id);
}

void TransitionEditor::selectPair(std::optional<QString> source, const QString& target) {
    // An open edit belongs to the old pair, so it is closed before the ids change.
    commitEdit();
    stop();
    target_ = target;
    // The same expression at both ends counts as no chosen source.
    source_ = source == target ? std::nullopt : std::move(source);
    notifyListeners();
}

void TransitionEditor::setChannel(TransitionChannel channel) {
    if (channel == channel_) return;
    commitEdit();
    channel_ = channel;
    notifyListeners();
}

std::optional<TimingCurve> TransitionEditor::weightCurve() const {
    const ExpressionKeyframe* const expression = target();
    if (!expression) return std::nullopt;
    // The pair's own curve wins over the one for all sources. Empty means that neither was set.
    const auto own = find(expression->pairWeightCurves, source_);
    return own ? own : expression->weightCurve;
}

std::optional<TimingCurve> TransitionEditor::opacityCurve() const {
    const ExpressionKeyframe* const expression = target();
    if (!expression) return std::nullopt;
    // The order matters: the pair's opacity curve, then the pair's weight curve, then the opacity
    // curve for all sources. A pair with its own weight curve therefore hides the general opacity
    // curve.
    if (const auto own = find(expression->pairOpacityCurves, source_)) return own;
    const auto weight = find(expression->pairWeightCurves, source_);
    return weight ? weight : expression->opacityCurve;
}

TimingCurve TransitionEditor::curve() const {
    const bool isOpacity = channel_ == TransitionChannel::opacity;
    return (isOpacity ? opacityCurve() : weightCurve()).value_or(TimingCurve());
}

std::optional<double> TransitionEditor::threshold(TransitionChannel channel) const {
    const ExpressionKeyframe* const expression = target();
    // The cast only lets thresholdOf() serve this const method; the value is copied out and
    // nothing is written.
    return expression ? thresholdOf(const_cast<ExpressionKeyframe&>(*expression), channel) : std::nullopt;
}

double TransitionEditor::switchTime(TransitionChannel channel) const {
    // The curve is read backwards, from weight to time. If it passes through weight 0.2 at time
    // 0.5, a threshold of 0.2 switches at 0.5. An unset threshold counts as 0.5.
    return weightCurve().value_or(TimingCurve()).inverse(threshold(channel).value_or(0.5));
}

// ---- Edits ----

void TransitionEditor::beginEdit() {
    // A wheel burst that still waits for its end is finished first, so it doesn't share an undo
    // step with what follows.
    endNudge_.flush();
    expressions_.beginEdit();
}

void TransitionEditor::commitEdit() {
    // Without this the timer of a finished burst could commit an edit that was opened later.
    endNudge_.cancel();
    expressions_.commitEdit();
}

void TransitionEditor::revertEdit() {
    endNudge_.cancel();
    expressions_.revertEdit();
}

void TransitionEditor::edit(const std::function<void(ExpressionKeyframe&)>& change) {
    const ExpressionKeyframe* const edited = target();
    if (!edited) return;
    // Inside a drag or a wheel burst the step stays open for whoever began it; a lone edit opens
    // and closes its own.
    const bool isOwnStep = !expressions_.isEditOpen();
    if (isOwnStep) expressions_.beginEdit();
    // Copied, because the update may invalidate the record, and a change to the list can also
    // alter what target() returns.
    const QString id = edited->id;
    document_.part<ExpressionList>().update(id, change);
    // Mirrored before the commit, so one undo takes back both directions.
    if (const ExpressionKeyframe* now = document_.part<ExpressionList>().findById(id)) mirrorPair(*now);
    if (isOwnStep) expressions_.commitEdit();
}

/// The way back has the same curves.
void TransitionEditor::mirrorPair(const ExpressionKeyframe& target) {
    // Without a chosen source the edit went to the curves for all sources, which have no way back
    // to mirror.
    const ExpressionKeyframe* const from = source_ ? source() : nullptr;
    if (!from) return;
    ExpressionKeyframe mirrored = *from;
    for (const Curves curves : {&ExpressionKeyframe::pairWeightCurves, &ExpressionKeyframe::pairOpacityCurves}) {
        // The target's curve for the source becomes the source's curve for the target. A missing
        // one is erased there too, which is how resetChannel() clears both directions.
        if (const TimingCurve* curve = (target.*curves).get(from->id)) {
            (mirrored.*curves).set(target.id, *curve);
        } else {
            (mirrored.*curves).erase(target.id);
        }
    }
    // The comparison spares the list an update, for instance after a threshold edit, which leaves
    // the pair curves alone.
    if (mirrored != *from)
        document_.part<ExpressionList>().update(mirrored.id, [&](ExpressionKeyframe& edited) { edited = mirrored; });
}

void TransitionEditor::editCurve(const std::function<void(TimingCurve&)>& change) {
    if (!isCurveChannel()) return;
    // This starts from the curve in effect, fallbacks included, and is stored whole. The first
    // edit of a pair thus begins with the general curve and leaves that one as it was.
    TimingCurve edited = curve();
    change(edited);
    edit([&](ExpressionKeyframe& expression) {
        const bool isOpacity = channel_ == TransitionChannel::opacity;
        if (source_) {
            (isOpacity ? expression.pairOpacityCurves : expression.pairWeightCurves).set(*source_, edited);
        } else {
            (isOpacity ? expression.opacityCurve : expression.weightCurve) = edited;
        }
    });
}

void TransitionEditor::setThreshold(TransitionChannel channel, std::optional<double> weight) {
    // An absent weight passes through unclamped and clears the threshold.
    if (weight) weight = std::clamp(*weight, 0.0, 1.0);
    edit([&](ExpressionKeyframe& expression) { thresholdOf(expression, channel) = weight; });
}

void TransitionEditor::resetChannel() {
    if (!isCurveChannel()) return setThreshold(channel_, std::nullopt);
    edit([&](ExpressionKeyframe& expression) {
        const bool isOpacity = channel_ == TransitionChannel::opacity;
        // Erasing brings the fallbacks back: a pair's opacity follows its weight curve again if it
        // has one.
        if (source_) {
            (isOpacity ? expression.pairOpacityCurves : expression.pairWeightCurves).erase(*source_);
        } else {
            (isOpacity ? expression.opacityCurve : expression.weightCurve).reset();
        }
    });
}

void TransitionEditor::applyShape(std::span<const QPointF> shape, std::span<const std::pair<double, double>> ranges) {
    editCurve([&](TimingCurve& curve) {
        // Without ranges the shape's points replace the stops outright; otherwise each range is
        // reshaped in turn on the result of the one before.
        if (ranges.empty()) curve.stops.assign(shape.begin(), shape.end());
        for (const auto& [from, to] : ranges) curve.shapeRange(from, to, shape);
    });
}

void TransitionEditor::nudge(double time, double delta) {
    if (!target()) return;
    // The first step of a burst opens the edit, and later ones find it open and join it. The
    // debouncer commits once the wheel has rested for 500 ms.
    if (!expressions_.isEditOpen()) beginEdit();
    if (!isCurveChannel()) {
        // An unset threshold starts from half, so a first step of 0.02 gives 0.52.
        setThreshold(channel_, threshold(channel_).value_or(0.5) + delta);
    } else if (curve().stops.size() > 2) {
        editCurve([&](TimingCurve& edited) {
            // The first and last stops are left out, hence the check for more than two: with two
            // the range would be empty and have no nearest stop. Of two equally near stops the
            // earlier one moves, and only in height.
            const auto nearest = std::min_element(
                edited.stops.begin() + 1, edited.stops.end() - 1,
                [&](QPointF a, QPointF b) { return std::abs(a.x() - time) < std::abs(b.x() - time); });
            nearest->setY(std::clamp(nearest->y() + delta, 0.0, 1.0));
        });
    }
    endNudge_.request();
}

void TransitionEditor::resetSwitches() {
    edit([](ExpressionKeyframe& expression) {
        expression.visibilityThreshold.reset();
        expression.blendThreshold.reset();
        expression.clipThreshold.reset();
    });
}

// ---- Preview ----

void TransitionEditor::previewAt(double progress) {
    if (!hasPair()) return;
    // advance() relies on this clamp: a last step to 1.01 shows exactly the end.
    progress_ = std::clamp(progress, 0.0, 1.0);
    preview_ = Preview::blend;
    showPreview();
    notifyListeners();
}

bool TransitionEditor::hasPreviewedPair() const {
    const auto isThere = [this](const QString& id) { return document_.part<ExpressionList>().findById(id) != nullptr; };
    // A pair alone isn't enough. After the shown target is removed, target() may return another
    // expression, so the ids that were shown are checked as well.
    return hasPair() && std::ranges::all_of(previewed_, isThere);
}

void TransitionEditor::showPreview() {
    previewed_ = {source()->id, target()->id};
    drivePreview();
    lookedAt_.begin(this, {.show = [this] { drivePreview(); },
                           .giveBack = [this] { session_.part<DrivenExpressions>().drive({}); },
                           .onEnd = [this] { onPreviewEnd(); }});
}

void TransitionEditor::onPreviewEnd() {
    // progress_ stays, so playing can go on from the same moment.
    isPlaying_ = false;
    preview_ = Preview::none;
    notifyListeners();
}

void TransitionEditor::drivePreview() {
    // With "Base" as the target and no chosen source both ends are the same, and one expression
    // would get two weights.
    if (!hasPair() || source()->id == target()->id) return;
    const double weight =
        std::clamp(weightCurve().value_or(TimingCurve()).valueAt(curveTime(progress_)), 0.0, 1.0);
    // The two weights add up to 1. On an even curve, progress 0.25 gives the target 0.25;
    // reversed, it is read at 0.75 and gives 0.75.
    session_.part<DrivenExpressions>().drive({{target()->id, weight}, {source()->id, 1 - weight}});
}

void TransitionEditor::endPreview() { lookedAt_.end(this); }

void TransitionEditor::setReversed(bool reversed) {
    if (reversed == isReversed_) return;
    isReversed_ = reversed;
    jumpToEnd(0);
}

void TransitionEditor::jumpToEnd(int end) {
    isPlaying_ = false;
    if (hasPair()) {
        // Played forwards, end 1 is the target; reversed, end 0 is. The id is copied because
        // selecting may touch the records.
        const QString shown = (end != 0) != isReversed_ ? target()->id : source()->id;
        previewed_ = {source()->id, target()->id};
        expressions_.selectWithFace(shown);
        progress_ = end;
        preview_ = Preview::end;
        // Nothing is driven at an end, so there is nothing to show again or give back; the
        // registration is there for its end callback.
        lookedAt_.begin(this, {.show = [] {}, .giveBack = [] {}, .onEnd = [this] { onPreviewEnd(); }});
    }
    notifyListeners();
}

void TransitionEditor::togglePlay() {
    if (isPlaying_) return stop();
    if (!hasPair()) return;
    // At the end it starts over; elsewhere it goes on from where it stopped.
    if (progress_ >= 1) progress_ = 0;
    isPlaying_ = true;
    session_.part<EditorTicker>().wake();
    previewAt(progress_);
}

void TransitionEditor::stop() {
    if (!isPlaying_) return;
    isPlaying_ = false;
    notifyListeners();
}

bool TransitionEditor::advance(double milliseconds) {
    if (!isPlaying_) return false;
    const double next = progress_ + milliseconds / kDurationMs;
    // Cleared before previewAt() notifies, so listeners see the last moment and the stop together.
    // A beat of 16 ms moves progress by 0.016.
    if (next >= 1) isPlaying_ = false;
    previewAt(next);
    return true;
}

}  // namespace quillo
