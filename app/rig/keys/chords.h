#pragma once

#include <algorithm>
#include <set>
#include <vector>

#include <QString>

namespace quillo {

class ClipStore;

/// Of all whose chord is wholly held those that have no longer chord around them: with A and B held, "A + B" answers
/// and "A" alone doesn't. Empty chords never answer. `chordOf(item)` gives the keys of an item.
template <class Items, class ChordOf>
std::vector<typename Items::value_type> heldChords(const Items& items, const std::set<QString>& held, ChordOf chordOf) {
    const auto includes = [](const std::set<QString>& all, const std::set<QString>& some) {
        return std::includes(all.begin(), all.end(), some.begin(), some.end());
    };
    std::vector<typename Items::value_type> matching;
    for (const auto& item : items)
        if (const std::set<QString> chord = chordOf(item); !chord.empty() && includes(held, chord))
            matching.push_back(item);
    std::vector<typename Items::value_type> longest;
    for (const auto& item : matching) {
        const std::set<QString> chord = chordOf(item);
        const bool isPart = std::ranges::any_of(matching, [&](const auto& other) {
            const std::set<QString> around = chordOf(other);
            return around.size() > chord.size() && includes(around, chord);
        });
        if (!isPart) longest.push_back(item);
    }
    return longest;
}

/// The clips that a key starts, or stops, while these other keys are held: their ids, in the order of the clips.
std::vector<QString> clipsForHotkey(const ClipStore& clips, const QString& pressed, const std::set<QString>& heldKeys);

}  // namespace quillo
