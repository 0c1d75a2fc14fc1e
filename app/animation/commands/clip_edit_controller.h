#pragma once

#include "app/animation/model/clips/clip_store.h"
#include "app/document/commands/list_edit_controller.h"

namespace quillo {

class DocumentState;
struct EditorContext;

/// Edits the clips of a document, each time as one undo step. A drag works on the ClipStore itself, between
/// beginEdit() and commitEdit().
class ClipEditController final : public ListEditController<ClipStore::ClipsByLayer> {
public:
    ClipEditController(DocumentState& document, CommandStack& commands);
    explicit ClipEditController(EditorContext& session);

    /// False when the clip is gone.
    bool runClipEdit(const QString& clipId, const std::function<void(AnimationClip&)>& edit);

    /// Told the id of a clip that runClipEdit() has edited.
    const Signal<QString>& clipEdited() const { return clipEdited_; }

private:
    ClipStore::ClipsByLayer snapshot() const override { return clips_.clipsByLayer(); }
    void restore(const ClipStore::ClipsByLayer& clips) override { clips_.restore(clips); }

    ClipStore& clips_;
    Signal<QString> clipEdited_;
};

}  // namespace quillo
