#pragma once

#include <optional>
#include <span>

#include "app/animation/commands/clip_edit_controller.h"
#include "app/engine/context/editor_part.h"

namespace quillo {

class ClipTriggerEngine;
struct EditorContext;

/// What the artist does with clips: `session.part<ClipEditor>()`. Each edit is one undo step; one of a clip or a key that
/// is gone does nothing.
class ClipEditor final : public EditorPart {
public:
    explicit ClipEditor(EditorContext& session);

    /// Whether the selected layer has a cage: only such a layer can be recorded.
    bool canKey() const;

    // ---- Clips ----

    /// A clip on the selected layer. It is selected.
    void addClip();
    void removeClip(const QString& clipId);
    /// Blanks around the name don't count; nothing for an empty one.
    void renameClip(const QString& clipId, const QString& name);

    // ---- Keys ----

    /// Takes the rig's present state half a second after the last key.
    void addKey(const QString& clipId);
    void recaptureKey(const QString& clipId, const QString& keyId);
    void removeKey(const QString& clipId, const QString& keyId);

    // ---- The trigger ----

    /// `expression` takes the selected expression, and `motion` the head's present direction.
    void setTriggerKind(const QString& clipId, AnimTrigger kind);
    void setTriggerHotkey(const QString& clipId, const QString& chord);

    // ---- Edits that go on for a while ----

    /// One undo step for all that change() does until it ends.
    void begin() { edits_.beginEdit(); }
    enum class Shows { trigger, timing };  // what is edited
    /// After a change of its timing, the rig shows the clip where it stands.
    void change(const QString& clipId, Shows what, const std::function<void(AnimationClip&)>& edit);
    void end() { edits_.commitEdit(); }
    void revert(Shows what = Shows::timing);

    /// The same at once.
    void editTiming(const QString& clipId, const std::function<void(AnimationClip&)>& edit);

    /// Told of every edit, of undo and redo.
    ClipEditController& edits() { return edits_; }

private:
    void record(const QString& clipId, const std::function<ClipKey&(AnimationClip&)>& keyOf);
    void editTrigger(const QString& clipId, const std::function<void(ClipTriggerSettings&)>& edit);
    void renameIfAutoNamed(AnimationClip& clip) const;

    EditorContext& session_;
    ClipStore& clips_;
    ClipTriggerEngine& player_;
    ClipEditController& edits_;
    Subscription edited_;
};

/// The first name of this kind of trigger that is free: "Animation timed 2". `chord` is that of a hotkey.
QString autoClipName(AnimTrigger kind, std::span<const QString> names, const QString& chord = {});
/// A chord as people read it: "CONTROL+B".
QString hotkeyText(const QString& chord);

}  // namespace quillo
