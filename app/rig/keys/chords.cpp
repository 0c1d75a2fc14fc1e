/*
 * Finds the clips that a pressed hotkey concerns. Pressed and held keys become hotkey names, a
 * clip's hotkey text is split into a chord, and heldChords picks among the chords.
 */
#include "app/rig/keys/chords.h"

#include "app/animation/model/clips/clip_store.h"
#include "app/settings/keys/hotkey_text.h"

namespace quillo {

namespace {

std::set<QString> chordOfText(const QString& text) {
    std::set<QString> chord;
    // Blank parts drop out, and in a set order and repeats don't matter: "B + A" equals "A+B".
    for (const QString& key : text.split(u'+'))
        if (const QString name = key.trimmed(); !name.isEmpty()) chord.insert(name);
    return chord;
}

}  // namespace

std::vector<QString> clipsForHotkey(const ClipStore& clips, const QString& pressed, const std::set<QString>& heldKeys) {
    const QString key = hotkeyName(pressed);
    // The pressed key counts as held even if `heldKeys` lacks it.
    std::set<QString> held{key};
    for (const QString& each : heldKeys) held.insert(hotkeyName(each));
    const auto chordOf = [&](const AnimationClip* clip) {
        if (!clip->enabled || clip->triggerSettings.type != AnimTrigger::hotkey || clip->keys.empty())
            return std::set<QString>();
        const std::set<QString> chord = chordOfText(clip->triggerSettings.hotkey);
        // With A held, a press of B mustn't answer for a clip on "A" again.
        return chord.contains(key) ? chord : std::set<QString>();
    };
    std::vector<QString> ids;
    for (const AnimationClip* clip : heldChords(clips.allClips(), held, chordOf)) ids.push_back(clip->id);
    return ids;
}

}  // namespace quillo
