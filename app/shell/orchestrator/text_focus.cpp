#include "app/shell/orchestrator/text_focus.h"

#include <QApplication>
#include <QPointer>
#include <QWidget>

namespace quillo {

bool primaryFocusIsTextInput() {
    const QWidget* focus = QApplication::focusWidget();
    return focus && focus->testAttribute(Qt::WA_InputMethodEnabled) && focus->inputMethodQuery(Qt::ImEnabled).toBool();
}

void takeTypedText() {
    const QPointer<QWidget> field(QApplication::focusWidget());
    field->window()->setFocus(Qt::TabFocusReason);  // only then numbers are taken too
    if (field) field->setFocus(Qt::OtherFocusReason);
}

void unfocusTextInput() {
    if (primaryFocusIsTextInput()) QApplication::focusWidget()->clearFocus();
}

}  // namespace quillo
