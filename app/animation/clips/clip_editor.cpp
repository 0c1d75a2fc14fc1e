/*
 * Turns what the artist does with clips into undoable edits of the clip store and keeps the player
 * in step with them. Edits of the list and of one clip go through the edit controller. Recording a
 * key builds a compound command instead, because the key and what the player gives up for it
 * belong to one undo step. A longer edit runs from begin() through repeated change() calls to
 * end() or revert(), and change() itself writes straight to the store.
 */
#include "app/animation/clips/clip_editor.h"

#include <algorithm>

#include "app/animation/clips/capture_key.h"
#include "app/animation/clips/clip_trigger_engine.h"
#include "app/base/enum_names.h"
#include "app/document/commands/compound_command.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/motion_messages.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/model/expressions/expression_keyframe.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/take_shape.h"
#include "app/rig/relax/keyed_shapes.h"

namespace quillo {

// Empty parts between plus signs are dropped: "ctrl + b" gives "CTRL+B", and a chord of nothing
// but "+" gives an empty text.
QString hotkeyText(const QString& chord) {
    QStringList keys;
    for (const QString& key : chord.split(u'+'))
        if (const QString name = key.trimmed(); !name.isEmpty()) keys << name.toUpper();
    return keys.join(u'+');
}

// Counts up from 1 until a name is free, so gaps are filled: with numbers 1 and 3 taken, the
// result ends in 2. The chord is ignored for other kinds than a hotkey.
QString autoClipName(AnimTrigger kind, std::span<const QString> names, const QString& chord) {
    const MotionMessages say = motionMessages();
    const QString label = kind == AnimTrigger::motion ? say.headAngleLower() : enumName(kind);
    const QString keys = kind == AnimTrigger::hotkey ? hotkeyText(chord) : QString();
    const QString stem = say.animationLabelSuffix(label, keys.isEmpty() ? QString() : u' ' + keys);
    for (int number = 1;; ++number) {
        const QString name = QStringLiteral("%1 %2").arg(stem).arg(number);
        if (std::ranges::find(names, name) == names.end()) return name;
    }
}

ClipEditor::ClipEditor(EditorContext& session)
    : session_(session),
      clips_(session.document.part<ClipStore>()),
      player_(session.part<ClipTriggerEngine>()),
      edits_(session.part<ClipEditController>()) {
    edited_ = edits_.clipEdited().listen([this](const QString& clipId) { player_.clipEdited(clipId); });
}

bool ClipEditor::canKey() const {
    const auto layer = session_.document.selection.firstId();
    return layer && session_.document.part<MeshStore>().firstCageOfLayer(*layer);
}

// ---- Clips ----

void ClipEditor::addClip() {
    // This also guards the dereference of the first selected id below.
    if (!canKey()) return;
    AnimationClip clip{.autoNamed = true, .layerId = *session_.document.selection.firstId()};
    renameIfAutoNamed(clip);
    // The id is copied because the clip is moved into the store. Selecting waits until after the
    // edit, since the player clears a selection that it can't find among its clips.
    const QString id = clip.id;
    edits_.runUndoableListEdit([&] {
        clips_.add(std::move(clip));
        return true;
    });
    player_.selectClip(id);
}

void ClipEditor::removeClip(const QString& clipId) {
    // Stopping comes first: once the clip has left the player's list, stopClip() finds nothing and
    // sends no stop request.
    player_.stopClip(clipId);
    edits_.runUndoableListEdit([this, clipId] { return clips_.remove(clipId); });
}

void ClipEditor::renameClip(const QString& clipId, const QString& name) {
    const AnimationClip* const clip = clips_.findById(clipId);
    const QString trimmed = name.trimmed();
    // An unchanged name ends here too, so it leaves no undo step.
    if (!clip || trimmed.isEmpty() || trimmed == clip->name) return;
    edits_.runClipEdit(clipId, [&](AnimationClip& edited) {
        edited.name = trimmed;
        // From now on renameIfAutoNamed() leaves the name alone when the trigger changes.
        edited.autoNamed = false;
    });
}

// ---- Keys ----

void ClipEditor::addKey(const QString& clipId) {
    constexpr double kStep = 500;  // milliseconds
    const AnimationClip* const clip = clips_.findById(clipId);
    if (!clip || !canKey()) return;
    // A preview that still runs on the layer would go on moving the rig while its state is taken.
    player_.stopPreviewsOnLayer(clip->layerId);
    // A clip with a duration of 1000 gets its next key at 1500, an empty one at 0. The time is
    // worked out before record() changes the keys it depends on.
    const double time = clip->keys.empty() ? 0 : clip->duration() + kStep;
    record(clipId, [time](AnimationClip& edited) -> ClipKey& { return edited.keys.emplace_back(ClipKey{.t = time}); });
    player_.seekTo(clipId, time);
}

void ClipEditor::recaptureKey(const QString& clipId, const QString& keyId) {
    const AnimationClip* const clip = clips_.findById(clipId);
    if (!clip || !clip->indexOfKey(keyId)) return;
    player_.stopPreviewsOnLayer(clip->layerId);
    // The key is looked up again in the clip being edited; the check above is what allows the
    // dereference.
    record(clipId, [&](AnimationClip& edited) -> ClipKey& { return edited.keys[std::size_t(*edited.indexOfKey(keyId))]; });
}

/// The key takes the rig's present state, and what it has taken stays in no other place.
void ClipEditor::record(const QString& clipId, const std::function<ClipKey&(AnimationClip&)>& keyOf) {
    OrderedSet<int> taken;
    const auto take = [&] {
        auto edit = keyRig(session_, [&] {
            return edits_.snapshotListEdit([&] {
                return clips_.update(clipId, [&](AnimationClip& edited) {
                    ClipKey& key = keyOf(edited);
                    captureKeyState(session_.document, key, edited);
                    taken = key.touchedLayers();
                    // Sorting comes last, because it may move keys within the vector and `key`
                    // would then refer to another one.
                    edited.sortKeys();
                });
            });
        });
        // Without an edit nothing is pushed, and the player keeps what it shows.
        if (!edit) return;
        std::vector<std::unique_ptr<DocumentCommand>> step;
        step.push_back(std::move(edit));
        // Must come after the edit, which fills `taken` with the layers of the new key.
        step.push_back(player_.takeShown(std::move(taken)));
        session_.commands.push(std::make_unique<CompoundCommand>(std::move(step)));
    };
    takeShape(session_.document, take, &session_.part<ShownMoment>());
}

void ClipEditor::removeKey(const QString& clipId, const QString& keyId) {
    edits_.runUndoableListEdit([&] {
        // Clip and key are looked up inside the edit; returning false reports that nothing was
        // removed.
        const AnimationClip* const clip = clips_.findById(clipId);
        if (!clip || !clip->indexOfKey(keyId)) return false;
        return clips_.update(clipId, [&](AnimationClip& edited) {
            edited.keys.erase(edited.keys.begin() + *edited.indexOfKey(keyId));
        });
    });
}

// ---- The trigger ----

void ClipEditor::renameIfAutoNamed(AnimationClip& clip) const {
    if (!clip.autoNamed) return;
    std::vector<QString> names;
    // The clip's own name is left out. Otherwise a clip numbered 1 would find its number taken and
    // become 2 at the next trigger edit.
    for (const AnimationClip* other : clips_.allClips())
        if (other->id != clip.id) names.push_back(other->name);
    clip.name = autoClipName(clip.triggerSettings.type, names, clip.triggerSettings.hotkey);
}

// Enabled follows from the kind of trigger here, so callers don't set it. The name is renewed
// last, as it is built from the new kind and chord.
void ClipEditor::editTrigger(const QString& clipId, const std::function<void(ClipTriggerSettings&)>& edit) {
    edits_.runClipEdit(clipId, [&](AnimationClip& clip) {
        edit(clip.triggerSettings);
        clip.enabled = clip.triggerSettings.type != AnimTrigger::manual;
        renameIfAutoNamed(clip);
    });
}

void ClipEditor::setTriggerKind(const QString& clipId, AnimTrigger kind) {
    // Expression and head direction are read before the edit starts. Without a selected expression
    // the trigger stays as it was.
    const ExpressionKeyframe* const expression = session_.part<ExpressionController>().selected();
    if (kind == AnimTrigger::expression && !expression) return;
    const QString expressionId = expression ? expression->id : QString();
    const QPointF head = player_.headDirection();
    editTrigger(clipId, [&](ClipTriggerSettings& trigger) {
        trigger.type = kind;
        if (kind == AnimTrigger::expression) trigger.exprId = expressionId;
        // A head at 1.3 is stored as 1, so the direction stays within -1 to 1 on both axes.
        if (kind == AnimTrigger::motion) trigger.dir = {std::clamp(head.x(), -1.0, 1.0), std::clamp(head.y(), -1.0, 1.0)};
    });
}

void ClipEditor::setTriggerHotkey(const QString& clipId, const QString& chord) {
    if (chord.isEmpty()) return;
    editTrigger(clipId, [&](ClipTriggerSettings& trigger) {
        trigger.type = AnimTrigger::hotkey;
        trigger.hotkey = chord;
    });
}

// ---- Edits that go on for a while ----

void ClipEditor::change(const QString& clipId, Shows what, const std::function<void(AnimationClip&)>& edit) {
    // Makes no undo step of its own; begin() and end() enclose it. The player is told here
    // directly, and after a change of timing it also shows the clip again.
    if (!clips_.update(clipId, edit)) return;
    player_.clipEdited(clipId);
    if (what == Shows::timing) player_.refresh(clipId);
}

void ClipEditor::revert(Shows what) {
    edits_.revertEdit();
    // Fetched after the revert, which may have changed the clips. No clip id is passed in, so it
    // is the selected clip that is shown again.
    const AnimationClip* const clip = player_.selectedClip();
    if (clip && what == Shows::timing) player_.refresh(QString(clip->id));
}

void ClipEditor::editTiming(const QString& clipId, const std::function<void(AnimationClip&)>& edit) {
    if (edits_.runClipEdit(clipId, edit)) player_.refresh(clipId);
}

}  // namespace quillo
