#pragma once

#include "app/base/change_notifier.h"
#include "app/document/commands/document_command.h"
#include "app/engine/context/editor_part.h"

namespace quillo {

struct EditorContext;

/// The captured keyframe that the artist looks at, and what its pose does to the rig meanwhile:
/// `session.part<ShownMocapKeyframe>()`. It outlives the list.
class ShownMocapKeyframe final : public EditorPart {
public:
    explicit ShownMocapKeyframe(EditorContext& session) : session_(session) {}

    ValueNotifier<QString> id;  // empty for none

    /// Shapes these layers in place of those of the pose before, as one undo step.
    void setPose(const CageShifts& pose);
    /// The rig is as it was authored, with what the artist changed since: an undo step, too.
    void end();
    void reset() override;

private:
    bool isPosed() const;

    EditorContext& session_;
    CageShifts pose_;
    CageShifts authored_;  // the same layers without it
    const DocumentCommand* step_ = nullptr;  // that posed them
};

}  // namespace quillo
