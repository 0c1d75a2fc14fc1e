/*
 * Runs a bar of drop-down menus. The controller holds the shared state, which is whether the bar
 * is expanded and the key of the open menu, and notifies its listeners on a change. Each title
 * listens and, in showBox, creates or removes its own KMenuBox to match that state, so titles ask
 * the controller to open or close and don't touch each other's boxes. While expanded, the
 * controller also filters the application's events to close on presses elsewhere, on Escape and
 * when a window loses activation.
 */
#include "app/ui/kit/menu_bar.h"

#include <algorithm>

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>

#include "app/ui/kit/menu_box.h"
#include "app/ui/kit/overlay.h"
#include "app/ui/kit/text_block.h"

namespace quillo {

KMenuBarController::KMenuBarController() {
    closing_.setSingleShot(true);
    closing_.setInterval(250);
    connect(&closing_, &QTimer::timeout, this, [this] { closeAll(); });
}

void KMenuBarController::expand() {
    // Comes before the early return, so that reaching a title or opening a menu also cancels a
    // pending close when the bar is expanded already.
    closing_.stop();
    if (expanded_) return;
    expanded_ = true;
    // Taken once, on the way from folded to expanded; moving between titles later doesn't
    // overwrite it.
    focusBefore_ = QApplication::focusWidget();
    qApp->installEventFilter(this);
    notifyListeners();
}

void KMenuBarController::open(const QString& key) {
    expand();
    if (open_ == key) return;
    open_ = key;
    notifyListeners();
}

void KMenuBarController::pointerLeft() {
    if (expanded_) closing_.start();
}

void KMenuBarController::closeAll() {
    closing_.stop();
    if (!expanded_) return;
    // Cleared before the focus moves and listeners run, so a nested call to closeAll returns
    // early.
    expanded_ = false;
    open_.clear();
    // The titles may go now.
    if (focusBefore_ && includes(QApplication::focusWidget())) focusBefore_->setFocus(Qt::PopupFocusReason);
    qApp->removeEventFilter(this);
    notifyListeners();
}

void KMenuBarController::enterByKey() {
    // Titles and menu boxes share this list, in the order they were included. The cast skips the
    // boxes, and the first living title gets the keys.
    for (const QPointer<QWidget>& each : included_)
        if (auto* title = qobject_cast<KMenuBarButton*>(each.data())) return title->openByKey();
}

void KMenuBarController::include(QWidget* control) {
    // Menu boxes are created anew for each opening, so the pointers left by deleted ones are
    // dropped here before the list grows.
    std::erase_if(included_, [](const QPointer<QWidget>& each) { return !each; });
    if (std::find(included_.begin(), included_.end(), control) == included_.end()) included_.emplace_back(control);
}

bool KMenuBarController::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::WindowDeactivate) closeAll();
    // Menus opened by pointing leave the keys where they were; Escape still closes them.
    if ((event->type() == QEvent::ShortcutOverride || event->type() == QEvent::KeyPress) &&
        static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape && !KOverlay::hasKeys()) {
        // Accepting the ShortcutOverride makes Qt deliver Escape as a normal KeyPress instead of
        // trying it as a shortcut. The KeyPress then closes the bar, and both events stop here.
        event->accept();
        if (event->type() == QEvent::KeyPress) closeAll();
        return true;
    }
    // The filter also sees events for objects that aren't widgets, such as the native window, and
    // the cast below needs a widget.
    if (event->type() != QEvent::MouseButtonPress || !watched->isWidgetType()) return false;
    if (!includes(static_cast<QWidget*>(watched))) closeAll();
    // The press goes on to its target, so one click both closes the menu and does its work there.
    return false;
}

bool KMenuBarController::includes(const QWidget* widget) const {
    return widget && std::any_of(included_.begin(), included_.end(), [&](const QPointer<QWidget>& each) {
               return each && (each == widget || each->isAncestorOf(widget));
           });
}

KMenuBarButton::KMenuBarButton(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    setTappable(true);
    resize(0, 0);  // until it has its place in the bar, the pointer can't be over it
}

KMenuBarButton::~KMenuBarButton() {
    // The box is a child of the window, not of this button, so it wouldn't be deleted along with
    // it.
    if (box_) box_->deleteLater();
}

void KMenuBarButton::setProps(Props next) {
    // Compared before replace overwrites the old props, since listening and joining the bar are
    // needed just once per controller.
    if (props_.bar != next.bar) {
        subscription_ = next.bar->listen([this] { showBox(); });
        next.bar->include(this);
    }
    const bool differs = replace(props_, std::move(next));
    // True when the tooltip and the icon disagree: an icon without a tooltip gets the label, and a
    // tooltip without an icon is removed.
    if (toolTip().isEmpty() == bool(props_.icon)) setToolTip(props_.icon ? props_.label : QString());
    if (differs) refresh();
    if (differs && box_) box_->setItems(props_.items);
    showBox();
}

ControlInfo KMenuBarButton::info() const {
    return {.role = QAccessible::ButtonMenu, .label = props_.label, .selected = isOpen()};
}

QSize KMenuBarButton::sizeHint() const {
    const ThemeTokens& theme = this->theme();
    const double content = props_.icon ? theme.sizes.icon : textWidth(props_.label, text().bodyPrimary());
    return {qRound(content + 2 * theme.spacing.sm), qRound(theme.sizes.row)};
}

// The label is the key, so titles in one bar need different labels, and an empty one would match
// the state in which no menu is open.
bool KMenuBarButton::isOpen() const { return props_.bar && props_.bar->openKey() == props_.label; }

void KMenuBarButton::showBox() {
    update();
    if (!isOpen()) {
        holdKeys(this, false);
        if (!box_) return;
        box_->hide();
        // Deleted later because this can run inside the box's own onChosen, by way of closeAll and
        // the notification. Clearing the pointer lets the next opening build a new box.
        box_->deleteLater();
        box_.clear();
        return;
    }
    if (!box_) {
        box_ = new KMenuBox(window());
        box_->setLeastWidth(theme().sizes.rackRegular);
        box_->setItems(props_.items);
        box_->onChosen = [bar = props_.bar] { bar->closeAll(); };
        box_->onHover = [bar = props_.bar](bool here) { here ? bar->pointerCame() : bar->pointerLeft(); };
        // The box lies outside the button's widget tree, so without this a press on it would count
        // as a press elsewhere.
        props_.bar->include(box_);
    }
    const QSize size = box_->sizeHint();
    const QPoint below(props_.alignRight ? width() : 0, height() + qRound(theme().spacing.xs / 2));
    box_->setGeometry(placeMenu(window()->size(), mapTo(window(), below), size, props_.alignRight));
    box_->show();
    box_->raise();
}

void KMenuBarButton::tapped() { props_.bar->open(props_.label); }

void KMenuBarButton::hoverChanged() {
    update();
    if (!props_.bar) return;
    if (underMouse()) props_.bar->open(props_.label);
    else props_.bar->pointerLeft();
}

void KMenuBarButton::openByKey() {
    if (!hasFocus()) setFocus(Qt::TabFocusReason);
    // Opening notifies this title, whose showBox creates box_; the first line can be chosen only
    // after that.
    props_.bar->open(props_.label);
    holdKeys(this, true);
    if (box_) box_->chooseFirst();
}

void KMenuBarButton::goBeside(int step) {
    QList<KMenuBarButton*> bar;
    for (auto* button : window()->findChildren<KMenuBarButton*>()) {
        if (button->props_.bar == props_.bar && button->isVisible()) bar.append(button);
    }
    // Sorted by place on the screen, as findChildren follows the widget tree and not what the
    // artist sees.
    const auto place = [](const KMenuBarButton* button) { return button->mapToGlobal(QPoint()).x(); };
    std::sort(bar.begin(), bar.end(), [&](auto* a, auto* b) { return place(a) < place(b); });
    // Adding the size keeps the index from going negative: with three titles, -1 from the first
    // gives (0 - 1 + 3) % 3 = 2, the last.
    KMenuBarButton* next = bar[(bar.indexOf(this) + step + bar.size()) % bar.size()];
    next->openByKey();
}

void KMenuBarButton::keyPressEvent(QKeyEvent* event) {
    if (!isOpen() || !box_) {
        const int key = event->key();
        const bool opens = key == Qt::Key_Down || key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Space;
        return opens ? openByKey() : KControl::keyPressEvent(event);
    }
    holdKeys(this, true);
    // The box goes first, so Left closes an entered submenu before it moves to the next title, and
    // Right enters a submenu if the line has one.
    if (box_->handleKey(*event)) return;
    if (event->key() == Qt::Key_Escape) props_.bar->closeAll();
    else if (event->key() == Qt::Key_Left) goBeside(-1);
    else if (event->key() == Qt::Key_Right) goBeside(1);
}

void KMenuBarButton::focusOutEvent(QFocusEvent* event) {
    holdKeys(this, false);
    KControl::focusOutEvent(event);
}

// Its menu stays below it, also when the bar has only just got its place.
void KMenuBarButton::moveEvent(QMoveEvent* event) {
    KControl::moveEvent(event);
    if (box_) showBox();
}

void KMenuBarButton::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const QColor fill = isOpen() || hovered() ? theme.colors.bgHover : QColor();
    painter.fillRect(rect(), fill_.next(fill));
    if (props_.icon) {
        const QColor ink = isOpen() || hovered() ? theme.colors.textPrimary : theme.colors.textSecondary;
        return paintIcon(painter, rect(), props_.icon, theme.sizes.icon, ink);
    }
    paintText(painter, rect(), props_.label, text().bodyPrimary(), Qt::AlignCenter);
}

}  // namespace quillo
