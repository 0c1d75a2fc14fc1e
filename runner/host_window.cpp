/*
 * Builds the main window, its root view and the channels that serve the app, which talks to them
 * over the other end of line_. The native handle has to exist before the window is dressed and
 * file drops are attached, since both work on the QWindow. run() then passes this object to the
 * app, which answers with setRootWidget() or fail(). From then on failed_ decides whether the
 * window may still appear and whether closing it counts as success.
 */
#include "runner/host_window.h"

#include <cstdio>

#include <QCloseEvent>
#include <QCoreApplication>
#include <QGuiApplication>
#include <QScreen>
#include <QWindow>

#include "platform/host/hosted_app.h"
#include "platform/windows/dark_title_bar.h"
#include "platform/windows/window_background.h"
#include "runner/file_drop.h"
#include "runner/layer_texture_channels.h"
#include "runner/multi_view_manager.h"
#include "runner/view_widget.h"

namespace quillo {

QRect mainWindowBounds(const QRect& screen) {
    // Fractions are cut off: a screen of 1366 by 767 at x = 1920 gives 1092 by 613, moved in by
    // 137 and 77, so the corner is at (2057, 77).
    const QSize size(int(screen.width() * 0.8), int(screen.height() * 0.8));
    return {screen.topLeft() + QPoint((screen.width() - size.width()) / 2, (screen.height() - size.height()) / 2), size};
}

HostWindow::HostWindow(QStringList arguments, std::chrono::steady_clock::time_point startTime)
    : arguments_(std::move(arguments)), startTime_(startTime) {
    setWindowTitle(QStringLiteral("Quillo Studio"));
    setMinimumSize(kSmallestWindow);
    setGeometry(mainWindowBounds(QGuiApplication::primaryScreen()->geometry()));
    view_ = std::make_unique<ViewWidget>(this);
    winId();  // makes the window handle
    dressWindow();

    fileDrop_ = std::make_unique<FileDrop>(line_.host());
    fileDrop_->attach(*windowHandle());
    panels_ = std::make_unique<MultiViewManager>(line_.host(), kEngineId, fileDrop_.get());
    textures_ = std::make_unique<LayerTextureChannels>(line_.host());
}

HostWindow::~HostWindow() { clear(); }

// Also called by the destructor, so a second call finds null pointers and does nothing. fileDrop_
// stays, because the panels were given a pointer to it.
void HostWindow::clear() {
    textures_.reset();
    panels_.reset();
    view_.reset();
}

void HostWindow::run(platform::HostedApp& app) { app.start(*this); }

bool HostWindow::setRootWidget(qint64 viewId, QWidget* root) {
    ViewWidget* view = viewId == kMainView ? view_.get() : panels_->view(viewId);
    if (!view) return false;
    view->setRoot(root);
    // The app shows the window itself, with its own title bar; this is for one that does not.
    if (viewId == kMainView) {
        // failed_ is read when the queued call runs, so a fail() that comes after the root widget
        // still keeps the window hidden.
        QMetaObject::invokeMethod(this, [this] { if (!failed_) show(); }, Qt::QueuedConnection);
    }
    return true;
}

void HostWindow::fail(const QString& reason) {
    // simplified() folds line breaks in the reason into spaces, which keeps the message on one
    // line.
    std::fprintf(stderr, "quillo-studio: %s\n", qUtf8Printable(reason.simplified()));
    failed_ = true;
    // Queued, because the event loop may not run yet.
    QMetaObject::invokeMethod(qApp, [] { QCoreApplication::exit(1); }, Qt::QueuedConnection);
}

void HostWindow::dressWindow() {
    platform::applyDarkTitleBar(*windowHandle());
    platform::setWindowBackground(*windowHandle(), palette().color(QPalette::Window));
}

void HostWindow::changeEvent(QEvent* event) {
    // The palette can change before the handle exists; the constructor dresses the window once it
    // does.
    if (event->type() == QEvent::PaletteChange && windowHandle()) dressWindow();
    QWidget::changeEvent(event);
}

void HostWindow::resizeEvent(QResizeEvent*) {
    if (view_) view_->setGeometry(rect());
}

void HostWindow::closeEvent(QCloseEvent* event) {
    event->accept();
    // After fail() an exit with 1 is already queued, and leaving with 0 here would hide the
    // failure.
    if (!failed_) QCoreApplication::exit(0);
}

}  // namespace quillo
