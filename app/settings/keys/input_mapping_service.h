#pragma once

#include "app/base/change_notifier.h"
#include "app/settings/keys/key_bindings.h"

namespace quillo {

/// What became of a wish to bind a key.
struct KeyAssignment {
    enum class Outcome {
        assigned,
        unsupportedKey,
        fixed,  // a key that the studio has for good
        taken,  // by `takenBy`
    };

    Outcome outcome = Outcome::assigned;
    AppAction takenBy = AppAction::none;
};

/// The keys and mouse gestures that are in force: the user's keybindings.yaml, or the default ones
/// while there is none. Listeners hear of every file that was read.
class InputMappingService : public ChangeNotifier {
public:
    /// No action can be given the fixed keys. What a user's file has already stays.
    explicit InputMappingService(std::vector<KeyChord> fixed = {}) : fixed_(std::move(fixed)) {}

    /// keybindings.yaml in the app's data folder.
    static QString userFile();

    /// Reads the bindings anew. When they can't be read, that is logged, the ones in force stay (at
    /// first the default ones are taken) and the answer is false.
    bool load();

    const ChordTable& globalBindings() const { return bindings_.global; }
    /// A workspace's own bindings, which come before the global ones.
    const ChordTable& bindingsFor(const QString& mode) const;
    const OrderedMap<QString, ChordTable>& modeBindings() const { return bindings_.modes; }
    const std::vector<PointerBinding>& pointerBindings() const { return bindings_.pointer; }

    /// Whether the user can give an action of a table another key; an empty mode is the global table.
    bool canAssign(const QString& mode, AppAction action) const;

    /// Another action that has the chord where this one would have it too. An action's default chord may also mean
    /// something outside of its table, as it does in the default bindings.
    std::optional<AppAction> findConflict(const QString& mode, AppAction action, const KeyChord& chord) const;

    /// Gives an action another chord, in the user's file too. Throws when that can't be changed.
    KeyAssignment assign(const QString& mode, AppAction action, const KeyChord& chord);

    /// Deletes the user's file. Throws FileError.
    void resetToDefaults();

private:
    void take(KeyBindings bindings);
    void takeDefaults();
    static bool isDefault(const QString& mode, AppAction action, const KeyChord& chord);

    const std::vector<KeyChord> fixed_;
    KeyBindings bindings_;
};

}  // namespace quillo
