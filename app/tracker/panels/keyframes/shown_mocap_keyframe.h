#pragma once

#include "app/base/change_notifier.h"
#include "app/base/subscription.h"
#include "app/engine/context/editor_part.h"

namespace quillo {

class ShownMoment;
struct EditorContext;
struct TrackedKeyframe;

/// The captured keyframe that the artist looks at, whose pose the rig has meanwhile:
/// `session.part<ShownMocapKeyframe>()`. It outlives the list.
class ShownMocapKeyframe final : public EditorPart {
public:
    explicit ShownMocapKeyframe(EditorContext& session);

    ValueNotifier<QString> id;  // empty for none

    void show(const TrackedKeyframe& keyframe);
    void reset() override { id.set({}); }

private:
    EditorContext& session_;
    ShownMoment& moment_;
    Subscription ended_, deleted_;
};

}  // namespace quillo
