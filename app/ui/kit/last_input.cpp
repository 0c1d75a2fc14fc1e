/*
 * Keeps one flag that tells whether the latest press the application saw was a key or the mouse,
 * updated by an event filter on the application object and read through a plain function.
 */
#include "app/ui/kit/last_input.h"

#include <QApplication>
#include <QContextMenuEvent>

namespace quillo {

namespace {

bool wasKey = false;

class LastInput final : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject*, QEvent* event) override {
        switch (event->type()) {
            // Qt sends this ahead of KeyPress, so a key that is then taken by a shortcut counts
            // too.
            case QEvent::ShortcutOverride:
            case QEvent::KeyPress: wasKey = true; break;
            case QEvent::MouseButtonPress: wasKey = false; break;
            case QEvent::ContextMenu:
                wasKey = static_cast<QContextMenuEvent*>(event)->reason() == QContextMenuEvent::Keyboard;
                break;
            default: break;
        }
        return false;
    }
};

}  // namespace

bool lastInputWasKey() { return wasKey; }

void installLastInput() { qApp->installEventFilter(new LastInput(qApp)); }

}  // namespace quillo
