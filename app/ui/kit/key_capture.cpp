/*
 * Takes key presses through event filters on the application. KeyCapture hands each press to its
 * callback and leaves a TakenKey behind, which swallows the repeats of that key even after the
 * capture has ended.
 */
#include "app/ui/kit/key_capture.h"

#include <QApplication>
#include <QKeyEvent>

#include "app/base/guarded.h"

namespace quillo {

namespace {

/// A key that stays down after it was taken repeats itself: nobody else is to see that.
class TakenKey final : public QObject {
public:
    // Belongs to the application and not to the capture, which its own callback may destroy while
    // the key is still down.
    explicit TakenKey(int key) : QObject(qApp), key_(key) { qApp->installEventFilter(this); }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease) return false;
        const auto& key = static_cast<QKeyEvent&>(*event);
        if (key.isAutoRepeat() && key.key() == key_) return true;
        // The first key event that is not such a repeat, usually the release, ends the watch and
        // is passed on.
        deleteLater();
        return false;
    }

    int key_;
};

}  // namespace

KeyCapture::KeyCapture(std::function<void(const QKeyEvent&)> pressed) : pressed_(std::move(pressed)) {
    qApp->installEventFilter(this);
}

bool KeyCapture::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::ShortcutOverride) {
        // An accepted override makes Qt skip its shortcuts and send the key as a KeyPress, which
        // is taken below.
        event->accept();
        return true;
    }
    if (event->type() != QEvent::KeyPress) return false;
    new TakenKey(static_cast<QKeyEvent&>(*event).key());
    const auto pressed = pressed_;  // lives on when it ends the capture
    runGuarded("KeyCapture", [&] { pressed(static_cast<QKeyEvent&>(*event)); });
    return true;
}

bool isModifierKey(const QKeyEvent& press) {
    switch (press.key()) {
        case Qt::Key_Control:
        case Qt::Key_Shift:
        case Qt::Key_Alt:
        case Qt::Key_AltGr:
        case Qt::Key_Meta:
        case Qt::Key_Super_L:
        case Qt::Key_Super_R:
            return true;
        default:
            return false;
    }
}

}  // namespace quillo
