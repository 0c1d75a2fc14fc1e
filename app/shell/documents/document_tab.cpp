/*
 * Derives a tab's name, source and draft from the editor's live document, while heading() reads
 * the stored title.
 */
#include "app/shell/documents/document_tab.h"

#include "app/document/project/document_file_state.h"
#include "app/document/project/file_names.h"
#include "app/l10n/common_messages.h"

namespace quillo {

DocumentFileState& DocumentTab::files() { return editor.context().document.part<DocumentFileState>(); }

bool DocumentTab::isEmpty() { return !editor.context().document.layers.document(); }

// The project's path wins, so an artwork names the document until there is a project path.
QString DocumentTab::sourcePath() { return files().path().isEmpty() ? files().artworkPath : files().path(); }

QString DocumentTab::name() {
    const QString source = sourcePath();
    return source.isEmpty() ? commonMessages().untitled() : displayNameOf(source);
}

QString DocumentTab::heading() const { return title.isEmpty() ? commonMessages().untitled() : title; }

CanvasTool* DocumentTab::draftingTool() {
    CanvasTool* const tool = editor.tools().active();
    // A tool without a draft counts as none.
    return tool && tool->hasDraft() ? tool : nullptr;
}

}  // namespace quillo
