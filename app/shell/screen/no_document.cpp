/*
 * Shows an icon with one line of text and lets the mouse through to what lies beneath.
 */
#include "app/shell/screen/no_document.h"

#include "app/l10n/app_localizations.h"
#include "app/ui/kit/busy.h"

namespace quillo {

NoDocument::NoDocument(QWidget* parent) : Panel(parent) { setAttribute(Qt::WA_TransparentForMouseEvents); }

View NoDocument::build() {
    return view<KEmptyState>({.icon = "layers", .message = currentMessages().noDocumentOpen()});
}

}  // namespace quillo
