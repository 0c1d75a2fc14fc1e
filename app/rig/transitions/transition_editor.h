#pragma once

#include <array>
#include <functional>
#include <optional>
#include <span>

#include "app/animation/model/clips/timing_curve.h"
#include "app/base/change_notifier.h"
#include "app/base/rig_enums.h"
#include "app/base/timers.h"
#include "app/engine/context/editor_part.h"

namespace quillo {

class DocumentState;
class ExpressionController;
class LookedAt;
struct EditorContext;
struct ExpressionKeyframe;

/// The transition that the artist works on: `session.part<TransitionEditor>()`. Its curves belong to the expression that
/// it leads to, the target. Until a source is chosen they hold for coming from anywhere, and "Base" is shown as the source.
/// Both directions of a pair have the same curves. It follows the artist to another expression.
class TransitionEditor final : public ChangeNotifier, public EditorPart {
public:
    explicit TransitionEditor(EditorContext& session);

    // ---- What is worked on ----

    /// The first expression besides "Base" until one was chosen; null without any. Valid until the next edit, as all
    /// records here.
    const ExpressionKeyframe* target() const;
    /// The chosen source, else "Base"; null when there is neither.
    const ExpressionKeyframe* source() const;
    bool hasPair() const { return target() && source(); }
    void selectPair(std::optional<QString> source, const QString& target);

    TransitionChannel channel() const { return channel_; }
    void setChannel(TransitionChannel channel);
    bool isCurveChannel() const { return channel_ == TransitionChannel::cage || channel_ == TransitionChannel::opacity; }

    /// How much of the target's cage shape, and of its opacity, is there at each moment. Absent: evenly more.
    std::optional<TimingCurve> weightCurve() const;
    std::optional<TimingCurve> opacityCurve() const;
    /// Of the channel worked on; a switch follows the cage.
    TimingCurve curve() const;
    /// The weight at which what can't fade switches over; none for the usual half.
    std::optional<double> threshold(TransitionChannel channel) const;
    /// The moment at which it does.
    double switchTime(TransitionChannel channel) const;

    // ---- Edits ----
    // Between beginEdit() and commitEdit() all of them are one undo step; else each one is.

    void beginEdit();
    void commitEdit();
    void revertEdit();

    /// Nothing for a switch channel.
    void editCurve(const std::function<void(TimingCurve&)>& edit);
    void setThreshold(TransitionChannel channel, std::optional<double> weight);
    /// The channel worked on behaves as if it had never been edited.
    void resetChannel();
    /// Gives the curve the course of an easing: all of it, or each of these stretches of time.
    void applyShape(std::span<const QPointF> shape, std::span<const std::pair<double, double>> ranges = {});
    /// A step of the wheel over a moment: moves the nearest stop, or the switch, up by `delta`. A burst of them is one
    /// undo step.
    void nudge(double time, double delta);
    /// All three switches are back at half the way.
    void resetSwitches();

    // ---- Preview ----

    double progress() const { return progress_; }  // 0 to 1, in the direction in which it plays
    /// Whether the rig shows the transition at this moment.
    bool isPreviewing() const { return preview_ != Preview::none; }
    void endPreview();
    bool isReversed() const { return isReversed_; }
    /// The same transition the other way round, from its beginning.
    void setReversed(bool reversed);
    void previewAt(double progress);
    /// Puts the expression at the beginning (0) or the end (1) onto the rig.
    void jumpToEnd(int end);
    bool isPlaying() const { return isPlaying_; }
    void togglePlay();
    void stop();
    /// From the direction in which it plays to the curves' own, and back.
    double curveTime(double progress) const { return isReversed_ ? 1 - progress : progress; }

    void reset() override;
    void dispose() override;

private:
    /// At an end the rig wears the expression, which can be shaped there; in between it is driven.
    enum class Preview { none, end, blend };

    void followSelection();
    void edit(const std::function<void(ExpressionKeyframe&)>& change);
    void mirrorPair(const ExpressionKeyframe& target);
    bool advance(double milliseconds);
    void showPreview();
    bool hasPreviewedPair() const;
    void onPreviewEnd();
    void drivePreview();

    EditorContext& session_;
    DocumentState& document_;
    ExpressionController& expressions_;
    LookedAt& lookedAt_;
    std::optional<QString> target_;
    std::optional<QString> source_;
    QString selected_;  // the artist's expression at last
    TransitionChannel channel_ = TransitionChannel::cage;
    double progress_ = 0;
    Preview preview_ = Preview::none;
    std::array<QString, 2> previewed_;  // source and target
    bool isReversed_ = false;
    bool isPlaying_ = false;
    Debouncer endNudge_;
    ListenerScope listeners_;
};

}  // namespace quillo
