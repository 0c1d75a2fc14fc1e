/*
 * Keeps the bindings in force and replaces them only as a whole. The text of a file, the user's or
 * the default one, is parsed completely before it takes the place of the old bindings and the
 * listeners are called. A changed chord takes the same way: it is written into the user's file,
 * which is then loaded again, so file and memory can't drift apart.
 */
#include "app/settings/keys/input_mapping_service.h"

#include <algorithm>

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include "app/base/app_data.h"
#include "app/base/files.h"
#include "app/base/log.h"
#include "app/settings/assets/asset_path.h"
#include "app/settings/keys/key_binding_text.h"
#include "app/settings/keys/key_names.h"
#include "app/settings/yaml/yaml_node.h"

namespace quillo {

namespace {

void log(const QString& message) { logLine("InputMappingService", message); }

QByteArray loadAssetKeyBindings() { return readFile(assetPath(QStringLiteral("config/keybindings.yaml"))); }

/// The user's file, first brought up to date with new default bindings.
QByteArray loadUserKeyBindings(const QByteArray& defaultText) {
    const QString path = InputMappingService::userFile();
    const QByteArray text = readFile(path);
    const QByteArray merged = mergeNewDefaults(text, defaultText);
    // Without new defaults the file isn't written again.
    if (merged == text) return text;
    try {
        writeFileReplacing(path, merged);
    } catch (const FileError& error) {
        log(QStringLiteral("new default bindings not saved: ") + QString::fromUtf8(error.what()));
    }
    // A failed save costs nothing in this session: the merged text is used anyway, and the next
    // load tries again.
    return merged;
}

}  // namespace

QString InputMappingService::userFile() { return appDataFilePath(QStringLiteral("keybindings.yaml")); }

bool InputMappingService::load() {
    try {
        const QByteArray defaultText = loadAssetKeyBindings();
        const bool hasFile = QFileInfo::exists(userFile());
        // Parsing throws before take() is reached, so a bad file leaves the old bindings
        // untouched.
        take(parseKeyBindings(hasFile ? loadUserKeyBindings(defaultText) : defaultText));
        return true;
    } catch (const std::exception& error) {
        log(QStringLiteral("key bindings not read: ") + QString::fromUtf8(error.what()));
    }
    // An empty global table is taken to mean that nothing was read yet. The answer is false even
    // when the defaults step in.
    if (bindings_.global.empty()) takeDefaults();
    return false;
}

void InputMappingService::takeDefaults() {
    try {
        take(parseKeyBindings(loadAssetKeyBindings()));
    } catch (const std::exception& error) {
        log(QStringLiteral("default key bindings not read: ") + QString::fromUtf8(error.what()));
    }
}

void InputMappingService::take(KeyBindings bindings) {
    bindings_ = std::move(bindings);
    notifyListeners();
}

const ChordTable& InputMappingService::bindingsFor(const QString& mode) const {
    // Static, since the caller gets a reference that has to outlive this call.
    static const ChordTable kNone;
    const ChordTable* table = bindings_.modes.get(mode);
    return table ? *table : kNone;
}

bool InputMappingService::canAssign(const QString& mode, AppAction action) const {
    // Only key presses have a source, so an action with just a mouse gesture can't be assigned.
    return bindings_.sourceOf(mode, action).has_value();
}

// Looks in the action's own table first, where a clash counts even for its default chord. Beyond
// that, a workspace's action is checked against the global table and a global one against every
// workspace.
std::optional<AppAction> InputMappingService::findConflict(const QString& mode, AppAction action,
                                                           const KeyChord& chord) const {
    const auto otherIn = [&](const ChordTable& table) -> std::optional<AppAction> {
        for (const auto& [other, taken] : table)
            if (other != action && taken == chord) return other;
        return std::nullopt;
    };
    const auto own = otherIn(mode.isEmpty() ? bindings_.global : bindingsFor(mode));
    // The default chord is exempt from the search in other tables, or a key that the default file
    // uses in two of them could never be set back. The default file is read only when the own
    // table has no clash.
    if (own || isDefault(mode, action, chord)) return own;
    if (!mode.isEmpty()) return otherIn(bindings_.global);
    for (const auto& [name, table] : bindings_.modes)
        if (const auto other = otherIn(table)) return other;
    return std::nullopt;
}

bool InputMappingService::isDefault(const QString& mode, AppAction action, const KeyChord& chord) {
    const KeyBindings defaults = parseKeyBindings(loadAssetKeyBindings());
    const ChordTable* const table = mode.isEmpty() ? &defaults.global : defaults.modes.get(mode);
    const KeyChord* const own = table ? table->get(action) : nullptr;
    return own && *own == chord;
}

// The checks come first and change nothing; a refused chord leaves file, bindings and listeners
// alone.
KeyAssignment InputMappingService::assign(const QString& mode, AppAction action, const KeyChord& chord) {
    using Outcome = KeyAssignment::Outcome;
    const std::optional<QString> key = logicalKeyName(chord.key);
    if (!key) return {Outcome::unsupportedKey};
    if (std::ranges::find(fixed_, chord) != fixed_.end()) return {Outcome::fixed};
    if (const auto other = findConflict(mode, action, chord)) return {Outcome::taken, *other};

    const QString path = userFile();
    // The first change starts from the whole default file, so the new user's file holds all the
    // other bindings too.
    const QByteArray text = QFileInfo::exists(path) ? readFile(path) : loadAssetKeyBindings();
    QStringList modifiers;
    if (chord.ctrl) modifiers << QStringLiteral("ctrl");
    if (chord.alt) modifiers << QStringLiteral("alt");
    if (chord.shift) modifiers << QStringLiteral("shift");
    // An action without a source gives an empty path, for which rewriteBinding() throws before
    // anything is written.
    const QByteArray changed =
        rewriteBinding(text, bindings_.sourceOf(mode, action).value_or(QStringList()), *key, modifiers);
    QDir().mkpath(QFileInfo(path).path());
    writeFileReplacing(path, changed);
    // Reading anew also brings the chord to each workspace that shares the rewritten map.
    load();
    return {};
}

void InputMappingService::resetToDefaults() {
    QFile file(userFile());
    // A missing file is no error; the defaults are then simply loaded again.
    if (file.exists() && !file.remove()) throw FileError(QStringLiteral("delete"), file.fileName(), file.errorString());
    load();
}

}  // namespace quillo
