#pragma once

#include <span>
#include <vector>

#include "app/settings/keys/key_chord.h"
#include "app/shell/documents/document_actions.h"

namespace quillo {

using DocumentAction = Task<> (DocumentActions::*)();

struct DocumentKey {
    KeyChord chord;
    DocumentAction run;
};

/// The keys of the file menu and the tabs, as in other programs. The user's own bindings come first.
std::span<const DocumentKey> documentKeys();

/// Shows the whole document.
constexpr KeyChord kFitKey{.key = Qt::Key_0, .ctrl = true};

/// All of these: no other action can be given them.
std::vector<KeyChord> fixedKeys();

/// "Ctrl+Shift+S"; empty for an action without a key.
QString shortcutOf(DocumentAction action);

}  // namespace quillo
