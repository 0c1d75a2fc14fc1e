/*
 * Runs an edit on one stored clip as an undoable list edit and announces the clip's id once the
 * store has accepted it.
 */
#include "app/animation/commands/clip_edit_controller.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"

namespace quillo {

ClipEditController::ClipEditController(DocumentState& document, CommandStack& commands)
    : ListEditController(commands), clips_(document.part<ClipStore>()) {}

ClipEditController::ClipEditController(EditorContext& session)
    : ClipEditController(session.document, session.commands) {}

bool ClipEditController::runClipEdit(const QString& clipId, const std::function<void(AnimationClip&)>& edit) {
    return runUndoableListEdit([&] {
        // Returning false here skips the notification, so listeners hear only of edits that took
        // place.
        if (!clips_.update(clipId, edit)) return false;
        clipEdited_.notify(clipId);
        return true;
    });
}

}  // namespace quillo
