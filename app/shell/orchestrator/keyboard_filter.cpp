#include "app/shell/orchestrator/keyboard_filter.h"

#include <utility>

#include <QApplication>
#include <QContextMenuEvent>

#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/shell/orchestrator/app_orchestrator.h"

namespace quillo {

KeyboardFilter::KeyboardFilter(AppOrchestrator& orchestrator, QObject* parent)
    : QObject(parent),
      orchestrator_(orchestrator),
      letGo_("KeyboardFilter", std::chrono::milliseconds(20), [this] { orchestrator_.handleKey(*release_); }) {
    qApp->installEventFilter(this);
    logLine("AppOrchestrator", "Global keyboard handler registered");
    // Keys let go of in another program are never seen to be released.
    connect(qApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state != Qt::ApplicationActive) orchestrator_.releaseKeys();
    });
}

bool KeyboardFilter::eventFilter(QObject* watched, QEvent* event) {
    // Nor is the key that opened a dialog: the window behind it gets no more events.
    if (event->type() == QEvent::WindowBlocked) orchestrator_.releaseKeys();
    // A key comes to the window first, then to its widgets.
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    if (!isKey || !watched->isWindowType()) return false;
    bool isHandled = false;
    const auto& key = static_cast<QKeyEvent&>(*event);
    runGuarded("KeyboardFilter", [&] { isHandled = handleKey(key); });
    if (isHandled || key.type() != QEvent::KeyPress || key.key() != Qt::Key_F10 || key.modifiers() != Qt::ShiftModifier)
        return isHandled;
    // What the menu key does by itself, for keyboards without one.
    QContextMenuEvent menu(QContextMenuEvent::Keyboard, QPoint(), QPoint());
    QCoreApplication::sendEvent(watched, &menu);
    return true;
}

/// The system says of a held key that it was let go and pressed again at the very same time. On a busy machine the toolkit
/// takes that for two presses: a release only counts when no such press follows.
bool KeyboardFilter::handleKey(const QKeyEvent& event) {
    const quint32 key = event.nativeScanCode();
    const quint32 released = std::exchange(justReleased_, event.type() == QEvent::KeyRelease ? key : 0);
    // When another program takes the keyboard from a held key, the toolkit marks the key's next press as a repetition too.
    if (key != 0 && event.type() == QEvent::KeyPress && event.isAutoRepeat() && released != key) {
        letGo_.flush();
        return orchestrator_.handleKey(QKeyEvent(event.type(), event.key(), event.modifiers(), key,
                                                 event.nativeVirtualKey(), event.nativeModifiers(), event.text()));
    }
    const bool isReal = event.nativeScanCode() != 0 && !event.isAutoRepeat();
    if (isReal && event.type() == QEvent::KeyRelease) {
        letGo_.flush();
        release_.reset(event.clone());
        letGo_.request();
        return false;
    }
    const bool isStillHeld = isReal && release_ && release_->nativeScanCode() == event.nativeScanCode() &&
                             release_->timestamp() == event.timestamp();
    if (!isStillHeld) {
        letGo_.flush();
        return orchestrator_.handleKey(event);
    }
    letGo_.cancel();
    return orchestrator_.handleKey(QKeyEvent(event.type(), event.key(), event.modifiers(), event.text(), true));
}

}  // namespace quillo
