#pragma once

#include "app/animation/model/clips/animation_clip.h"
#include "app/base/task.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/view/panel.h"

namespace quillo {

class ClipEditor;
class ClipTriggerEngine;
struct EditorContext;

/// Of all rows that tell about a clip, whatever its trigger.
double clipLabelWidth(const QWidget* context);

/// What makes the selected clip play by itself.
class TriggerSettings final : public Panel {
public:
    explicit TriggerSettings(EditorContext& session);

protected:
    View build() override;

private:
    View kinds(const AnimationClip& clip, std::initializer_list<AnimTrigger> shown);
    View parameters(const AnimationClip& clip);
    View directionPad(const AnimationClip& clip);
    KNumberSlider::Props slider(const AnimationClip& clip, QString label, QString tooltip, double shown, double min,
                                double max, std::function<void(ClipTriggerSettings&, double)> set);
    void choose(const QString& clipId, AnimTrigger kind);
    Task<> askForHotkey(QString clipId);

    EditorContext& session_;
    ClipEditor& editor_;
    ClipTriggerEngine& player_;
};

}  // namespace quillo
