#include "app/shell/orchestrator/text_focus.h"

#include <QApplication>
#include <QWidget>

namespace quillo {

bool primaryFocusIsTextInput() {
    const QWidget* focus = QApplication::focusWidget();
    return focus && focus->testAttribute(Qt::WA_InputMethodEnabled) && focus->inputMethodQuery(Qt::ImEnabled).toBool();
}

void unfocusTextInput() {
    if (primaryFocusIsTextInput()) QApplication::focusWidget()->clearFocus();
}

}  // namespace quillo
