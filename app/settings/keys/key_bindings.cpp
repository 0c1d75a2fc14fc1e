/*
 * Turns the YAML text of a binding file into chord tables, one global and one for each workspace,
 * and a list of mouse gestures. Beside each chord it records the path of its entry in the file,
 * which is what later lets a single binding be rewritten in place. Unknown actions and keys are
 * tolerated; only broken YAML or a missing "actions" map makes it throw.
 */
#include "app/settings/keys/key_bindings.h"

#include "app/base/log.h"
#include "app/settings/keys/key_names.h"
#include "app/settings/yaml/yaml_node.h"

namespace quillo {

namespace {

OrderedSet<QString> modifiersOf(const YamlNode& entry) {
    OrderedSet<QString> modifiers;
    // An entry without a list is a key pressed alone.
    if (const YamlNode* list = entry.find(u"modifiers"))
        for (const YamlRef& item : list->items) modifiers.insert(item->toText());
    return modifiers;
}

KeyChord chordOf(const YamlNode& entry) {
    const YamlNode* key = entry.find(u"key");
    const QString label = key ? key->toText() : QString();
    const auto known = keyOfBindingLabel(label);
    if (!known) logLine("InputMappingService", QStringLiteral("Warning - Unknown key label '%1'").arg(label));
    const OrderedSet<QString> modifiers = modifiersOf(entry);
    // An unknown label still gives a chord, so the action keeps its place in the table and its
    // source, and can be given another key. The order is ctrl, shift, alt.
    return {known.value_or(Qt::Key_unknown), modifiers.contains("ctrl"), modifiers.contains("shift"),
            modifiers.contains("alt")};
}

/// Reads the entries of one map. Mouse gestures go to `pointer`, if given.
void readEntries(const YamlNode& map, const QStringList& path, ChordTable& chords,
                 OrderedMap<AppAction, QStringList>& sources, std::vector<PointerBinding>* pointer) {
    for (const YamlEntry& entry : map.entries) {
        const AppAction action = actionOfCommandId(entry.name);
        const YamlNode* input = entry.value->find(u"input");
        // Names that are no action and entries without an input are passed over, so they don't
        // spoil the rest of the file.
        if (action == AppAction::none || !input) continue;
        if (input->text == u"key_down") {
            // Source and chord are set together, and for key presses only: whoever finds a source
            // knows that there is a key to change.
            sources.set(action, path + QStringList(entry.name));
            chords.set(action, chordOf(*entry.value));
        } else if (pointer && (input->text == u"drag" || input->text == u"click")) {
            const YamlNode* button = entry.value->find(u"button");
            // Any other button, or none, means the left one.
            const bool right = button && button->text == u"right";
            pointer->push_back({action, modifiersOf(*entry.value), right ? Qt::RightButton : Qt::LeftButton});
        }
    }
}

/// A map that several workspaces share stands where the file's top level names it.
QStringList pathOfMap(const YamlNode& root, const YamlNode& map, const QStringList& path) {
    for (const YamlEntry& entry : root.entries)
        if (entry.value.get() == &map) return {entry.name};
    return path;
}

}  // namespace

KeyBindings parseKeyBindings(QByteArrayView text) {
    const YamlRef root = parseYamlRootMap(text);
    const YamlNode* actions = root->find(u"actions");
    if (!actions || !actions->isMap()) throw YamlError(QStringLiteral("\"actions\" is not a map"));

    KeyBindings bindings;
    // The empty name stands for the global table among the sources.
    readEntries(*actions, {"actions"}, bindings.global, bindings.sources[{}], &bindings.pointer);

    const YamlNode* modes = root->find(u"modes");
    // A file without workspaces is complete.
    if (!modes) return bindings;
    for (const YamlEntry& mode : modes->entries) {
        const QStringList path{"modes", mode.name};
        ChordTable chords;
        OrderedMap<AppAction, QStringList> sources;
        const auto read = [&](const YamlNode& map, const QStringList& place) {
            // No list for gestures is passed, so those inside a workspace are ignored.
            readEntries(map, pathOfMap(*root, map, place), chords, sources, nullptr);
        };
        // A workspace can be one map or a list of maps, so both its entries and its items are
        // read. Items have their index in the path, as in {"modes", "Stage", "0"}. When two maps
        // bind the same action, the later one gives both chord and source.
        read(*mode.value, path);
        for (std::size_t i = 0; i < mode.value->items.size(); ++i)
            read(*mode.value->items[i], path + QStringList(QString::number(i)));
        // A workspace without key presses gets no table at all.
        if (chords.empty()) continue;
        bindings.modes.set(mode.name, std::move(chords));
        bindings.sources.set(mode.name, std::move(sources));
    }
    return bindings;
}

std::optional<QStringList> KeyBindings::sourceOf(const QString& mode, AppAction action) const {
    // Either lookup can fail: the workspace may have no table, or the table no key press for the
    // action.
    const auto* table = sources.get(mode);
    const QStringList* path = table ? table->get(action) : nullptr;
    return path ? std::optional(*path) : std::nullopt;
}

}  // namespace quillo
