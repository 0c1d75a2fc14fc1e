/*
 * Keeps a floating card in step with its control: the card exists while the props say open and the
 * control is visible. setProps and the show and hide events meet in showCard, which creates,
 * rebuilds or discards the card; place works out its geometry again when the control, the window
 * or the card's layout changes. While a card exists, a filter on the application watches for
 * Escape and for presses elsewhere. Both call onClose and leave the closing to whoever sets the
 * props.
 */
#include "app/ui/kit/popover.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QWindow>

#include "app/ui/kit/overlay.h"
#include "app/ui/kit/shadow.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/focus.h"
#include "app/ui/view/panel.h"

namespace quillo {

namespace {

constexpr double kPadding = 10;
constexpr double kRadius = 6;

}  // namespace

/// What floats: a child of the window, in the look of its owner.
class PopoverCard final : public Panel {
public:
    explicit PopoverCard(KPopover& owner) : Panel(owner.window()), owner_(owner), scope_(this, &owner) {
        // A click on the bare card may take the focus, but Tab does not stop at the card itself.
        setFocusPolicy(Qt::ClickFocus);
        setAccessibleName(owner.props_.label);
    }

protected:
    View build() override {
        return column({.padding = {kPadding}}, {owner_.props_.content ? owner_.props_.content() : View()});
    }

    // A rebuild can change the height that the content wishes for. The base class handles the
    // request first, so place() measures the new layout and not the old one.
    bool event(QEvent* event) override {
        const bool done = Panel::event(event);
        if (event->type() == QEvent::LayoutRequest) owner_.place();
        return done;
    }
    void paintEvent(QPaintEvent*) override {
        const ThemeTokens& theme = appThemeTokensOf(this);
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        paintBox(painter, rect(), theme.colors.bgPanel, theme.colors.border, theme.card.borderWidth, kRadius);
    }
    // What lies below the card is not meant.
    void mousePressEvent(QMouseEvent* event) override { event->accept(); }
    void wheelEvent(QWheelEvent* event) override { event->accept(); }

private:
    KPopover& owner_;
    KOverlayOwnerScope scope_;
};

KPopover::KPopover(QWidget* parent) : KContainer(parent) { setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed); }

// The card is a child of the window, so the window may have deleted it already. The QPointer is
// null then and the delete does nothing.
KPopover::~KPopover() { delete card_; }  // not later: it speaks to this one

// The child is taken out before the rest is stored, since it goes to the layout. showCard() comes
// last because the card reads its content and label from props_.
void KPopover::setProps(Props next) {
    View child = std::move(next.child);
    props_ = std::move(next);
    Views children;
    children.add(std::move(child));
    arrange({.direction = Direction::Stack}, std::move(children));
    showCard();
}

void KPopover::showCard() {
    // Qt has already switched isVisible() when it delivers a show or hide event, so this one test
    // serves all three callers.
    if (!props_.open || !isVisible()) {
        if (!card_) return;
        qApp->removeEventFilter(this);
        card_->hide();
        // The request to close may come from a control inside the card whose event is still being
        // handled, so the card has to outlive this call.
        card_->deleteLater();
        card_ = nullptr;
        return;
    }
    if (card_) return card_->requestRebuild();
    card_ = new PopoverCard(*this);
    // Placed before it is shown, so that it does not appear for a moment in the window's corner.
    place();
    card_->show();
    card_->raise();
    new KShadow(card_);
    qApp->installEventFilter(this);
}

/// Above the control or below it, wherever there is more room; its right edge under the control's.
void KPopover::place() {
    if (!card_) return;
    const QWidget* window = this->window();
    const int margin = qRound(theme().card.margin);
    const QRect control(mapTo(window, QPoint()), size());
    // Two margins part the card from the control and a third stays free at the window's top. With
    // a margin of 8 and a control at 500, 476 remain; a card 300 high then starts at 500 - 16 -
    // 300 = 184.
    const int above = control.top() - 3 * margin;
    const int below = window->height() - control.bottom() - 2 * margin;
    const int width = std::min(qRound(props_.width), window->width() - 2 * margin);
    const int wished = card_->hasHeightForWidth() ? card_->heightForWidth(width) : card_->sizeHint().height();
    const int height = std::max(0, std::min({wished, qRound(props_.maxHeight), std::max(above, below)}));
    // A control from 300 to 340 and a width of 260 give a left edge of 80. The inner max keeps the
    // upper bound from falling below the lower one in a very narrow window, which std::clamp does
    // not allow.
    const int left =
        std::clamp(control.right() + 1 - width, margin, std::max(margin, window->width() - margin - width));
    const int top = above >= below ? control.top() - 2 * margin - height : control.bottom() + 1 + margin;
    card_->setGeometry(left, top, width, height);
}

bool KPopover::eventFilter(QObject* watched, QEvent* event) {
    if (!card_) return false;
    // The filter sees the resize before the window does, so the control still has its old place.
    // With this popover as context, the queued call is dropped if the popover is destroyed first.
    if (watched == window() && event->type() == QEvent::Resize) {  // what is in it moves after this
        QMetaObject::invokeMethod(
            this, [this] { place(); }, Qt::QueuedConnection);
    }
    // Keys reach the native window before Qt passes them to the focused widget, so Escape is
    // caught here wherever the focus is. Returning true keeps that widget from acting on it too.
    if (event->type() == QEvent::KeyPress && watched == window()->windowHandle() &&
        closesWith(*static_cast<QKeyEvent*>(event))) {
        props_.onClose();
        return true;
    }
    // The same press also passes through the filter for the native window, which is no widget; the
    // cast below relies on this test.
    if (event->type() != QEvent::MouseButtonPress || props_.pinned || !watched->isWidgetType()) return false;
    const auto* pressed = static_cast<QWidget*>(watched);
    const auto holds = [&](const QWidget* widget) { return widget == pressed || widget->isAncestorOf(pressed); };
    // A press on the control is left to the control. Otherwise the press would ask to close the
    // card and the tap that follows could open it again.
    if (!holds(card_) && !holds(this)) props_.onClose();
    return false;
}

/// Wherever the focus is: the window works on below the card. A drag, a text that is typed and a dialog come first.
bool KPopover::closesWith(const QKeyEvent& key) const {
    const QWidget* const focus = QApplication::focusWidget();
    // Widgets that take text, such as QLineEdit, set this attribute, so no list of classes is
    // needed.
    const bool isTyping = focus && focus->testAttribute(Qt::WA_InputMethodEnabled);
    return key.key() == Qt::Key_Escape && !isTyping && !KOverlay::hasKeys() && !QApplication::mouseButtons();
}

void KPopover::moveEvent(QMoveEvent* event) {
    KContainer::moveEvent(event);
    place();
}

void KPopover::resizeEvent(QResizeEvent* event) {
    KContainer::resizeEvent(event);
    place();
}

void KPopover::showEvent(QShowEvent* event) {
    KContainer::showEvent(event);
    showCard();
}

void KPopover::hideEvent(QHideEvent* event) {
    KContainer::hideEvent(event);
    showCard();
}

}  // namespace quillo
