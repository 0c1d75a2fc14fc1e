#include "app/shell/orchestrator/keyboard_filter.h"

#include <QApplication>
#include <QKeyEvent>

#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/shell/orchestrator/app_orchestrator.h"

namespace quillo {

KeyboardFilter::KeyboardFilter(AppOrchestrator& orchestrator, QObject* parent)
    : QObject(parent), orchestrator_(orchestrator) {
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
    runGuarded("KeyboardFilter", [&] { isHandled = orchestrator_.handleKey(static_cast<QKeyEvent&>(*event)); });
    return isHandled;
}

}  // namespace quillo
