/*
 * Shows pop-up menus over a window and paints the single lines of a menu. A pop-up is an overlay
 * that holds one KMenuBox: the overlay places the box, hands it the keys and dismisses itself on a
 * choice or a press beside it. The box decides which line is current, while KMenuRow measures and
 * paints its line and reports taps and hovering through callbacks in its props. Anchors come in as
 * screen coordinates and are turned into window coordinates before anything is placed.
 */
#include "app/ui/kit/menu.h"

#include <algorithm>
#include <cmath>

#include <QKeyEvent>
#include <QPainter>

#include "app/ui/kit/last_input.h"
#include "app/ui/kit/menu_box.h"
#include "app/ui/kit/overlay.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"

namespace quillo {

// With toLeft the anchor is the menu's right edge, otherwise its left. The corner is then pushed
// back inside: in a window 800 wide, a menu 200 wide anchored at 700 starts at 600. The inner max
// keeps the upper bound from going below 0 when the menu is larger than the window, since
// std::clamp needs ordered bounds; such a menu starts at 0 and is cut to the window's size.
QRect placeMenu(const QSize& window, QPoint anchor, const QSize& menu, bool toLeft) {
    const int left = toLeft ? anchor.x() - menu.width() : anchor.x();
    return {QPoint(std::clamp(left, 0, std::max(0, window.width() - menu.width())),
                   std::clamp(anchor.y(), 0, std::max(0, window.height() - menu.height()))),
            menu.boundedTo(window)};
}

namespace {

/// A menu over a window; a press beside it closes it.
class PopupMenu final : public KOverlay {
public:
    PopupMenu(QWidget* owner, std::vector<KMenuItem> items, QPoint anchor, bool toLeft)
        : KOverlay(owner), box_(new KMenuBox(this)), anchor_(anchor), toLeft_(toLeft) {
        box_->setItems(std::move(items));
        if (lastInputWasKey()) box_->chooseFirst();
        // The box calls this before it runs the chosen action, so an action that opens something
        // else starts after the menu was told to go.
        box_->onChosen = [this] { dismiss(); };
    }

protected:
    void arrange() override { box_->setGeometry(placeMenu(size(), anchor_, box_->sizeHint(), toLeft_)); }
    void keyPressEvent(QKeyEvent* event) override {
        if (!box_->handleKey(*event)) KOverlay::keyPressEvent(event);
        // Accepted even if neither the box nor the overlay had a use for the key, so that it
        // doesn't travel on to the parent widget.
        event->accept();
    }
    void mousePressEvent(QMouseEvent* event) override {
        // A press on the box finds a child here and leaves the menu open.
        if (!childAt(event->position().toPoint())) dismiss();
    }

private:
    KMenuBox* box_;
    QPoint anchor_;
    bool toLeft_;
};

}  // namespace

void pushThemedPopupRoute(QWidget* context, std::vector<KMenuItem> items, QPoint anchor, bool toLeft) {
    // An empty list would otherwise put an overlay over the window with nothing in it to choose.
    if (items.empty()) return;
    auto* menu = new PopupMenu(context, std::move(items), context->window()->mapFromGlobal(anchor), toLeft);
    menu->open();
}

void showMenuBelow(QWidget* control, std::vector<KMenuItem> items) {
    pushThemedPopupRoute(control, std::move(items), control->mapToGlobal(QPoint(0, control->height())));
}

KMenuRow::KMenuRow(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed); }

void KMenuRow::setProps(Props next) {
    setTappable(next.item.enabled());
    setFocusPolicy(Qt::NoFocus);  // the keys belong to the menu
    if (!replace(props_, std::move(next))) return;
    if (toolTip() != props_.item.reason) setToolTip(props_.item.reason);
    refresh();
}

ControlInfo KMenuRow::info() const {
    const KMenuItem& item = props_.item;
    return {.role = item.separator ? QAccessible::Separator : QAccessible::MenuItem,
            .label = item.label,
            .checked = item.marked,
            .selected = props_.current,
            .disabled = !item.enabled()};
}

namespace {

double iconRoom(const ThemeTokens& theme) { return theme.sizes.iconSmall + theme.spacing.sm; }

}  // namespace

QSize KMenuRow::sizeHint() const {
    const ThemeTokens& theme = this->theme();
    const KMenuItem& item = props_.item;
    // Asks for no width, so the separator leaves the menu's width to the other lines.
    if (item.separator) return {0, qRound(theme.spacing.xs + theme.card.borderWidth)};
    // What is added here has to match what paint takes away from the room, or labels get too
    // little space: the icon column, the shortcut and the arrow of a submenu.
    double width = 3 * theme.spacing.sm + textWidth(item.label, text().bodyPrimary());
    if (props_.iconColumn) width += iconRoom(theme);
    if (!item.shortcut.isEmpty()) width += theme.spacing.lg + textWidth(item.shortcut, text().smallMuted());
    if (!item.items.empty()) width += iconRoom(theme);
    return {int(std::ceil(width)), qRound(theme.sizes.row)};
}

void KMenuRow::hoverChanged() {
    update();
    // Reports the pointer's coming but not its leaving, so the current line stays current when the
    // pointer moves off the menu.
    if (underMouse()) props_.onHover();
}

void KMenuRow::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const ThemeColors& colors = theme.colors;
    const KMenuItem& item = props_.item;
    if (item.separator) {
        const double line = theme.card.borderWidth;
        painter.fillRect(QRectF(0, (height() - line) / 2, width(), line), colors.borderSubtle);
        return;
    }
    // The pointer can make a disabled line current as well; it then gets no highlight.
    if (props_.current && item.enabled())
        paintBox(painter, rect(), colors.bgElevated, {}, 0, theme.sizes.controlRadius);

    const QColor ink = !item.enabled()                       ? withOpacity(colors.textMuted, kDisabledOpacity)
                       : item.tone == KRowActionTone::danger ? colors.error
                                                             : colors.textPrimary;
    QRectF room = QRectF(rect()).adjusted(theme.spacing.sm, 0, -theme.spacing.sm, 0);
    if (props_.iconColumn) {
        const QRectF place(room.left(), 0, theme.sizes.iconSmall, height());
        // A mark takes precedence over the icon. With marked set to false the place stays empty,
        // but its room is still taken, so labels stay in line with the checked ones.
        const Icon icon = item.marked ? (*item.marked ? Icon("check") : Icon()) : item.icon;
        if (icon) paintIcon(painter, place, icon, theme.sizes.iconSmall, ink);
        room.setLeft(room.left() + iconRoom(theme));
    }
    // The right end is filled from the outside in: the arrow, then the shortcut, each shrinking
    // the room, and the label gets what is left.
    if (!item.items.empty()) {
        const QRectF place(room.right() - theme.sizes.iconSmall, 0, theme.sizes.iconSmall, height());
        paintIcon(painter, place, "chevron-right", theme.sizes.iconSmall, colors.textMuted);
        room.setRight(room.right() - iconRoom(theme));
    }
    if (!item.shortcut.isEmpty()) {
        const TextStyle style = text().smallMuted();
        paintText(painter, room, item.shortcut, style, Qt::AlignRight | Qt::AlignVCenter);
        room.setRight(room.right() - textWidth(item.shortcut, style) - theme.spacing.sm);
    }
    TextStyle style = text().bodyPrimary();
    style.color = ink;
    paintText(painter, room, item.label, style);
}

}  // namespace quillo
