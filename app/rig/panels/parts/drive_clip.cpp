/*
 * Makes an expression the trigger of a clip, creating the clip first if none is usable. Adding and
 * changing it happen inside one undoable list edit, and the selection follows once that edit is
 * over.
 */
#include "app/rig/panels/parts/drive_clip.h"

#include "app/animation/commands/clip_edit_controller.h"
#include "app/animation/commands/selected_clip.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/workspace_port.h"
#include "app/l10n/motion_messages.h"
#include "app/rig/model/common/numbered_name.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

namespace {

/// Adds a clip to the list; null for a layer that can't have one.
std::optional<QString> addClip(DocumentState& document) {
    // Looks only at the first selected layer, and needs a cage on it.
    const std::optional<int> layer = document.selection.firstId();
    if (!layer || !document.part<MeshStore>().firstCageOfLayer(*layer)) return std::nullopt;
    auto& clips = document.part<ClipStore>();
    // The names in use are collected so that the new clip gets a number that suits them.
    std::vector<QString> names;
    for (const AnimationClip* clip : clips.allClips()) names.push_back(clip->name);
    const AnimationClip clip{
        .name = nextNumberedName(names, QStringLiteral("Clip"),
                                 [](qint64 number) { return motionMessages().clipNumber(number); }),
        .autoNamed = true,
        .layerId = *layer};
    clips.add(clip);
    return clip.id;
}

}  // namespace

void driveClipWithExpression(EditorContext& session, const QString& expressionId) {
    session.workspace.openRigPanel(RigPanel::animation);
    auto& clips = session.document.part<ClipStore>();
    auto& selected = session.part<SelectedClip>().id;
    // A working copy: it may be replaced by a new clip's id during the edit, while the selection
    // itself is set after it.
    std::optional<QString> id = selected.value();
    session.part<ClipEditController>().runUndoableListEdit([&] {
        // The selection can name a clip that no longer exists, which counts as none. If no clip
        // can be added either, the edit returns false and the selection stays as it was.
        if (!id || !clips.findById(*id)) id = addClip(session.document);
        return id && clips.update(*id, [&](AnimationClip& clip) {
            clip.triggerSettings.type = AnimTrigger::expression;
            clip.triggerSettings.exprId = expressionId;
            clip.enabled = true;
        });
    });
    if (id) selected.set(id);
}

}  // namespace quillo
