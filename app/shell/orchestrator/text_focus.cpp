#include "app/shell/orchestrator/text_focus.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPointer>
#include <QWidget>
#include <QWindow>

namespace quillo {

namespace {

bool isTextInput(const QWidget* widget) {
    return widget && widget->testAttribute(Qt::WA_InputMethodEnabled) &&
           widget->inputMethodQuery(Qt::ImEnabled).toBool();
}

}  // namespace

bool primaryFocusIsTextInput() { return isTextInput(QApplication::focusWidget()); }

void takeTypedText(const QWindow* present) {
    const QWidgetList windows = QApplication::topLevelWidgets();
    for (const QPointer<QWidget>& window : QList<QPointer<QWidget>>(windows.begin(), windows.end())) {
        const QPointer<QWidget> field(window && window->windowHandle() != present ? window->focusWidget() : nullptr);
        if (!isTextInput(field)) continue;
        // The field keeps the focus. That of a window in the background would hear of no change.
        QFocusEvent left(QEvent::FocusOut, Qt::TabFocusReason), back(QEvent::FocusIn, Qt::OtherFocusReason);
        QApplication::sendEvent(field, &left);
        if (field) QApplication::sendEvent(field, &back);
    }
}

TypedTextKeeper::TypedTextKeeper(QWidget& bar) : QObject(&bar), bar_(bar) {
    qApp->installEventFilter(this);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &TypedTextKeeper::goOnIn);
}

/// Another program's window is null, and a menu belongs to the field that it was opened for.
void TypedTextKeeper::goOnIn(QWindow* window) {
    if (window && window->type() != Qt::Popup) takeTypedText(window);
}

bool TypedTextKeeper::eventFilter(QObject* watched, QEvent* event) {
    // A press comes to the window first, then its widget gets the focus.
    if (event->type() != QEvent::MouseButtonPress || !watched->isWindowType()) return false;
    if (watched != QGuiApplication::focusWindow()) goOnIn(static_cast<QWindow*>(watched));
    if (watched != bar_.window()->windowHandle()) return false;
    const QPointF place = bar_.mapFromGlobal(static_cast<QMouseEvent*>(event)->globalPosition());
    if (QRectF(bar_.rect()).contains(place)) takeTypedText();
    return false;
}

void unfocusTextInput() {
    if (primaryFocusIsTextInput()) QApplication::focusWidget()->clearFocus();
}

}  // namespace quillo
