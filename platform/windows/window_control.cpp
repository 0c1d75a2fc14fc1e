/*
 * Wraps a QWindow so that its state can be set and watched in simple terms. Setters go straight to
 * the window, while two paths come back from it: state changes become maximized() or
 * unmaximized(), and close events pass through the event filter, which can hold them back.
 * wasMaximized_ and preventClose_ are what these two paths remember between events.
 */
#include "platform/windows/window_control.h"

#include <QEvent>
#include <QWindow>

#include "platform/windows/edge_resizer.h"

namespace quillo::platform {

namespace {

// Narrow, since the main window's own controls reach up to its edges.
constexpr int kEdgeBand = 5;

}  // namespace

WindowControl::WindowControl(QWindow& window) : window_(window) {
    window_.create();
    window_.installEventFilter(this);
    wasMaximized_ = isMaximized();
    connect(&window_, &QWindow::windowStateChanged, this, [this] {
        // A minimised window reports nothing, and wasMaximized_ keeps the value from before.
        // Maximised, minimised and restored to maximised thus emits no signal at all.
        if (isMinimized() || isMaximized() == wasMaximized_) return;
        wasMaximized_ = !wasMaximized_;
        wasMaximized_ ? Q_EMIT maximized() : Q_EMIT unmaximized();
    });
}

// Stands here because deleting edges_ needs the complete EdgeResizer, which the header only
// declares.
WindowControl::~WindowControl() = default;

QString WindowControl::title() const { return window_.title(); }
void WindowControl::setTitle(const QString& title) { window_.setTitle(title); }

void WindowControl::setTitleBarHidden(bool hidden) {
    window_.setFlag(Qt::FramelessWindowHint, hidden);
    edges_ = hidden ? std::make_unique<EdgeResizer>(window_, kEdgeBand) : nullptr;
}

void WindowControl::show() { window_.setVisible(true); }
void WindowControl::hide() { window_.setVisible(false); }
bool WindowControl::isVisible() const { return window_.isVisible(); }

void WindowControl::focus() {
    window_.raise();
    window_.requestActivate();
}

QRect WindowControl::bounds() const { return window_.geometry(); }
void WindowControl::setBounds(const QRect& bounds) { window_.setGeometry(bounds); }

bool WindowControl::isMaximized() const { return window_.windowStates() & Qt::WindowMaximized; }
bool WindowControl::isMinimized() const { return window_.windowStates() & Qt::WindowMinimized; }
bool WindowControl::isFullScreen() const { return window_.windowStates() & Qt::WindowFullScreen; }
void WindowControl::maximize() { setState(Qt::WindowMaximized, true); }
void WindowControl::unmaximize() { setState(Qt::WindowMaximized, false); }
void WindowControl::minimize() { setState(Qt::WindowMinimized, true); }
void WindowControl::restore() { setState(Qt::WindowMinimized, false); }
void WindowControl::setFullScreen(bool fullScreen) { setState(Qt::WindowFullScreen, fullScreen); }

void WindowControl::setState(Qt::WindowState state, bool on) {
    Qt::WindowStates states = window_.windowStates();
    // Changes one flag and leaves the others, so minimising a maximised window keeps its maximised
    // flag for restore().
    states.setFlag(state, on);
    if (states != window_.windowStates()) window_.setWindowStates(states);
}

void WindowControl::startDragging() { window_.startSystemMove(); }
void WindowControl::startResizing(Qt::Edges edges) { window_.startSystemResize(edges); }

void WindowControl::setPreventClose(bool prevent) { preventClose_ = prevent; }
void WindowControl::close() { window_.close(); }

void WindowControl::destroy() {
    // Must be cleared before the queued close() runs, or the filter would hold that one back too.
    // It stays off until setPreventClose(true).
    preventClose_ = false;
    // Queued: a window that is just asked to close ignores a second call.
    QMetaObject::invokeMethod(this, &WindowControl::close, Qt::QueuedConnection);
}

bool WindowControl::eventFilter(QObject* watched, QEvent* event) {
    if (watched != &window_ || event->type() != QEvent::Close || !preventClose_) return false;
    // A close event starts out accepted, so swallowing it is not enough: without ignore() the
    // close would still go ahead.
    event->ignore();
    Q_EMIT closeRequested();
    return true;
}

}  // namespace quillo::platform
