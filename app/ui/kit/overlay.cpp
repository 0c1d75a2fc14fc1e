#include "app/ui/kit/overlay.h"

#include <QApplication>
#include <QKeyEvent>

#include "app/ui/view/focus.h"

namespace quillo {

namespace {

QList<KOverlay*>& openOverlays() {
    static QList<KOverlay*> overlays;
    return overlays;
}

constexpr char kHoldsKeys[] = "quilloHoldsKeys";
constexpr char kForAudience[] = "quilloForAudience";

bool isForAudience(const QWidget* window) { return window->property(kForAudience).toBool(); }

/// A right click beside a menu closes it and opens the one of what lies there.
void askBelow(const QWidget* window, const QContextMenuEvent& event) {
    QWidget* below = window->childAt(window->mapFromGlobal(event.globalPos()));
    if (!below) return;
    QContextMenuEvent again(event.reason(), below->mapFromGlobal(event.globalPos()), event.globalPos(),
                            event.modifiers());
    QCoreApplication::sendEvent(below, &again);
}

}  // namespace

void holdKeys(QWidget* control, bool hold) { control->setProperty(kHoldsKeys, hold); }

void keepForAudience(QWidget* window) { window->setProperty(kForAudience, true); }

QWidget* windowInUse() {
    QWidget* active = QApplication::activeWindow();
    while (active && active->parentWidget()) active = active->parentWidget()->window();  // a file dialog is about to end
    if (active && !isForAudience(active)) return active;
    const auto roomIn = [](const QWidget* window) { return window->width() * window->height(); };
    QWidget* largest = nullptr;  // docks may have windows of their own, too small for a dialog
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->windowType() == Qt::Window && !isForAudience(window) &&
            (!largest || roomIn(window) > roomIn(largest)))
            largest = window;
    return largest;
}

KOverlay::KOverlay(QWidget* owner)
    : QWidget(owner ? owner->window() : windowInUse()), scope_(this, owner ? owner : parentWidget()) {
    hide();
    setFocusPolicy(Qt::StrongFocus);
    keepFocusInside(this);
    if (owner && owner != parentWidget()) connect(owner, &QObject::destroyed, this, &KOverlay::endWithOwner);
    if (parentWidget()) parentWidget()->installEventFilter(this);
}

KOverlay::~KOverlay() {
    openOverlays().removeOne(this);
    if (open_) onEnded();
}

void KOverlay::open() {
    if (open_) return;
    open_ = true;
    openOverlays().append(this);
    focusBefore_ = QApplication::focusWidget();
    if (parentWidget()) resize(parentWidget()->size());
    arrange();
    show();
    raise();
    if (const QWidget* active = QApplication::activeWindow(); active && active != window() && isForAudience(active)) {
        window()->setWindowState(window()->windowState() & ~Qt::WindowMinimized);  // unseen it would keep all keys
        activateWindow();
    }
    if (!isAncestorOf(QApplication::focusWidget())) setFocus(Qt::PopupFocusReason);
}

void KOverlay::dismiss() {
    if (!open_) return;
    open_ = false;
    openOverlays().removeOne(this);
    const QWidget* focus = QApplication::focusWidget();
    const bool hasFocus = focus && (focus == this || isAncestorOf(focus));
    if (focusBefore_ && (!focus || hasFocus)) focusBefore_->setFocus(Qt::PopupFocusReason);
    if (focusBefore_ && hasFocus) focusBefore_->activateWindow();
    hide();
    deleteLater();
    onEnded();
}

/// The owner is half gone, and maybe what it lies in too. None of them may get the focus now: their window would go on
/// naming them as its focus when they are no more.
void KOverlay::endWithOwner() {
    focusBefore_.clear();
    if (QWidget* const focus = QApplication::focusWidget(); focus && (focus == this || isAncestorOf(focus)))
        focus->clearFocus();  // hiding would pass it on
    dismiss();
}

bool KOverlay::hasKeys() {
    const QWidget* focus = QApplication::focusWidget();
    return !openOverlays().isEmpty() || (focus && focus->property(kHoldsKeys).toBool());
}

bool KOverlay::event(QEvent* event) {
    switch (event->type()) {
        case QEvent::LayoutRequest:
        case QEvent::StyleChange: arrange(); break;
        // Nothing behind it hears of the pointer.
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
        case QEvent::Wheel:
            QWidget::event(event);
            event->accept();
            return true;
        case QEvent::ContextMenu:
            if (!open_) askBelow(window(), *static_cast<QContextMenuEvent*>(event));
            event->accept();
            return true;
        default: break;
    }
    return QWidget::event(event);
}

bool KOverlay::eventFilter(QObject* watched, QEvent* event) {
    if (watched == parentWidget() && event->type() == QEvent::Resize && open_) {
        resize(parentWidget()->size());
        arrange();
    }
    // Unseen it would keep all keys. A minimised window is hidden by the system, and comes back with it.
    if (watched == parentWidget() && event->type() == QEvent::Hide && !event->spontaneous()) dismiss();
    return false;
}

void KOverlay::keyPressEvent(QKeyEvent* event) {
    event->accept();
    if (event->key() == Qt::Key_Escape) dismiss();
}

bool KOverlay::focusNextPrevChild(bool next) { return moveFocusInOrder(this, next); }

}  // namespace quillo
