#pragma once

#include <optional>
#include <set>

#include "app/animation/model/clips/animation_clip.h"
#include "app/animation/model/clips/clip_timing.h"
#include "app/ui/view/panel.h"

namespace quillo {

class ClipEditor;
class ClipTriggerEngine;
struct EditorContext;
struct PlotPoint;

/// When the selected clip shows what: the timeline with its keys, below it the curve that bends the clip's time, as a
/// strip and as a graph. All three have one axis.
class ClipTimingView final : public Panel {
public:
    explicit ClipTimingView(EditorContext& session);

protected:
    View build() override;

private:
    View timeline(const AnimationClip& clip, double inset);
    View strip(const AnimationClip& clip);
    View curve(const AnimationClip& clip);
    View actions(const AnimationClip& clip);
    View preset(const AnimationClip& clip, AnimEasing easing, QString label);

    double playhead() const;
    void startStretch();
    void startRetime(int key);

    // Gestures on the curve. A stop is known by its index in the curve.
    using Near = std::function<double(QPointF stop)>;  // how far a stop is, 1 being just out of reach
    std::optional<int> stopAt(const Near& near) const;
    void dragStop(QPointF to, bool keepsHeight);
    void stepStop(int stop, QPointF way);
    void addStop(QPointF at);
    void removeStop(std::optional<int> stop);
    void endDrag(bool keep);

    std::set<int> validSegments(const AnimationClip& clip) const;
    void change(const std::function<void(AnimationClip&)>& edit);

    EditorContext& session_;
    ClipEditor& editor_;
    ClipTriggerEngine& player_;

    std::set<int> segments_;  // chosen between keys, for the presets
    QString segmentsOf_;
    std::optional<int> stop_;  // that is dragged, or was touched last
    std::optional<KeyRetime> retime_;
    double stretchedFrom_ = 0;
};

}  // namespace quillo
