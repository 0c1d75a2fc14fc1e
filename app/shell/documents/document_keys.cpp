/*
 * Ties the file and tab commands to their keys in one table, from which the list of keys, the
 * reserved keys and the shortcut texts are derived, so a new row reaches them all.
 */
#include "app/shell/documents/document_keys.h"

#include <algorithm>

namespace quillo {

namespace {

constexpr DocumentKey kDocumentKeys[] = {
    {{.key = Qt::Key_N, .ctrl = true}, &DocumentActions::newProject},
    {{.key = Qt::Key_S, .ctrl = true}, &DocumentActions::save},
    {{.key = Qt::Key_S, .ctrl = true, .shift = true}, &DocumentActions::saveAs},
    {{.key = Qt::Key_E, .ctrl = true}, &DocumentActions::exportRuntime},
    {{.key = Qt::Key_O, .ctrl = true}, &DocumentActions::openProjects},
    {{.key = Qt::Key_I, .ctrl = true}, &DocumentActions::importArtwork},
    {{.key = Qt::Key_W, .ctrl = true}, &DocumentActions::closeCurrent},
    {{.key = Qt::Key_Tab, .ctrl = true}, &DocumentActions::showNext},
    {{.key = Qt::Key_Tab, .ctrl = true, .shift = true}, &DocumentActions::showPrevious},
};

}  // namespace

// The span points into the static table, so it stays valid.
std::span<const DocumentKey> documentKeys() { return kDocumentKeys; }

std::vector<KeyChord> fixedKeys() {
    std::vector<KeyChord> keys{kFitKey};
    for (const DocumentKey& key : kDocumentKeys) keys.push_back(key.chord);
    return keys;
}

QString shortcutOf(DocumentAction action) {
    // The first row wins: a second key for the same action would not be named here.
    const auto* const key = std::ranges::find(kDocumentKeys, action, &DocumentKey::run);
    return key == std::end(kDocumentKeys) ? QString() : key->chord.label();
}

}  // namespace quillo
