/*
 * Edits binding files as text, so that comments and layout survive. Merging walks through the
 * sections of the default file and inserts missing entries into the user's, leaving out those
 * whose chord is in use; rewriting changes the key and modifiers of one entry. Merging falls back
 * on the user's text when YAML fails, while rewriting throws.
 */
#include "app/settings/keys/key_binding_text.h"

#include <algorithm>
#include <set>

#include "app/settings/yaml/yaml_text.h"

namespace quillo {

namespace {

/// The key and modifiers of an entry in one text; empty for one that is no key press.
QString signatureOf(const YamlNode& entry) {
    const YamlNode* input = entry.find(u"input");
    const YamlNode* key = entry.find(u"key");
    if (!input || input->text != u"key_down" || !key) return {};
    QStringList modifiers;
    if (const YamlNode* list = entry.find(u"modifiers"))
        for (const YamlRef& item : list->items) modifiers << item->toText();
    // Sorted, so that [shift, ctrl] and [ctrl, shift] count as the same chord: "v+ctrl+shift" for
    // V. Without modifiers it is "v+".
    modifiers.sort();
    return key->toText().toLower() + u'+' + modifiers.join(u'+');
}

void addSignatures(const YamlNode* section, std::set<QString>& used) {
    if (section)
        for (const YamlEntry& entry : section->entries) used.insert(signatureOf(*entry.value));
}

bool holdsBindings(const YamlNode& section) {
    // True for an empty section too.
    return std::all_of(section.entries.begin(), section.entries.end(),
                       [](const YamlEntry& entry) { return entry.value->find(u"input"); });
}

void mergeSection(YamlText& user, const YamlText& defaults, const YamlEntry& section) {
    std::set<QString> used;
    // Global chords count as taken in every section, beside the section's own.
    addSignatures(user.root().find(u"actions"), used);
    addSignatures(user.root().find(section.name), used);
    // The empty text stands for gestures and for whole workspaces. Left in, a single gesture of
    // the user's would keep out all of those that are new.
    used.erase(QString());

    // Each goes to the top of the user's section; the last one first keeps their order.
    const auto& entries = section.value->entries;
    for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry) {
        // An entry that the user has is skipped whatever its chord is, so a rebound action keeps
        // its key.
        if (user.find({section.name, entry->name}) || used.count(signatureOf(*entry->value))) continue;
        try {
            user.insertFirst({section.name}, defaults.entryLines({section.name, entry->name}));
        } catch (const YamlError&) {
            // Leaves the user's file without this default.
        }
    }
}

}  // namespace

QByteArray mergeNewDefaults(const QByteArray& userText, const QByteArray& defaultText) {
    try {
        YamlText user(userText);
        const YamlText defaults(defaultText);
        for (const YamlEntry& section : defaults.root().entries) {
            const YamlNode* mine = user.root().find(section.name);
            // A section that the user's file lacks is not added. "modes" is named because its
            // entries are workspaces without an input of their own; a workspace that is missing
            // there is added whole.
            if (mine && mine->isMap() && section.value->isMap() &&
                (section.name == u"modes" || holdsBindings(*section.value)))
                mergeSection(user, defaults, section);
        }
        return user.text();
    } catch (const YamlError&) {
        // The text goes back as it came, so the caller's own parsing meets the error and can
        // report it.
        return userText;
    }
}

QByteArray rewriteBinding(const QByteArray& text, const QStringList& path, const QString& key,
                          const QStringList& modifiers) {
    YamlText file(text);
    const YamlNode* entry = file.find(path);
    // Checked before the first edit. An entry without a key, such as a gesture, is no binding to
    // rewrite.
    if (!entry || !entry->find(u"key")) throw YamlError(QStringLiteral("no binding at ") + path.join(u'/'));
    const bool hasModifiers = entry->find(u"modifiers");

    bool isNumber = false;
    key.toInt(&isNumber);  // would be read back as a number
    // The key 5 is written as "5" in quotes, f12 without them.
    file.setValue(path + QStringList("key"), isNumber ? '"' + key.toUtf8() + '"' : key.toUtf8());

    const QStringList modifiersPath = path + QStringList("modifiers");
    // A list is written over the old one or added to the entry. With no modifiers an old list is
    // removed, as it would otherwise still belong to the new key; with no old list there is
    // nothing to do.
    if (!modifiers.isEmpty())
        file.setValue(modifiersPath, '[' + modifiers.join(QLatin1String(", ")).toUtf8() + ']', QStringLiteral("key"));
    else if (hasModifiers)
        file.removeEntry(modifiersPath);
    return file.text();
}

}  // namespace quillo
