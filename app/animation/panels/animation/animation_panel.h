#pragma once

#include "app/animation/model/clips/animation_clip.h"
#include "app/ui/view/panel.h"

namespace quillo {

class ClipEditor;
class ClipTriggerEngine;
struct EditorContext;

/// The clip that the artist works on: made, named, recorded, timed and given a trigger. A card of the control dock.
class AnimationPanel final : public Panel {
public:
    explicit AnimationPanel(EditorContext& session);

protected:
    View build() override;
    void hideEvent(QHideEvent* event) override;

private:
    View clipSection(const AnimationClip* clip);
    View clipActions(const AnimationClip* clip);
    Views inspector(const AnimationClip& clip);
    QString keyTooltip(const QString& usual) const;
    View keysSection(const AnimationClip* clip);
    View keyRow(const AnimationClip& clip, int index);
    void goToKey(const QString& clipId, const QString& keyId);

    EditorContext& session_;
    ClipEditor& editor_;
    ClipTriggerEngine& player_;
};

}  // namespace quillo
