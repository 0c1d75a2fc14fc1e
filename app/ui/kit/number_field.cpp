/*
 * Edits one number by dragging sideways, by keys and by typing into a QLineEdit that fills the
 * field. At rest the line edit lets mouse events through, so presses and moves reach the field; a
 * press without a drag, Return or Tab gives it the focus, and eventFilter() switches typing_ on
 * and off with that focus. Typed text becomes a value on Return, Tab or a stepping key, and is
 * dropped on Escape or a click elsewhere. Callbacks may delete the field, so QPointer guards stand
 * around calls that can reach them.
 */
#include "app/ui/kit/number_field.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QPointer>

#include "app/ui/kit/overlay.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/kit/toolkit_theme.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr double kPixelsPerStep = 4;
constexpr int kInputMargin = 2;  // on both sides of every line edit

/// Keys that do something else than edit the text.
bool isOurs(int key) {
    switch (key) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
        case Qt::Key_Escape:
        case Qt::Key_Up:
        case Qt::Key_Down:
        case Qt::Key_PageUp:
        case Qt::Key_PageDown: return true;
        default: return false;
    }
}

}  // namespace

KNumberField::KNumberField(QWidget* parent) : KValueControl(parent), edit_(new QLineEdit(this)) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    setCursor(Qt::SplitHCursor);
    edit_->setFrame(false);
    edit_->setAttribute(Qt::WA_TransparentForMouseEvents);
    edit_->setInputMethodHints(Qt::ImhFormattedNumbersOnly);
    edit_->installEventFilter(this);
    applyTheme();
}

void KNumberField::setProps(Props next) {
    setCalls({next.onChangeStart, next.onChanged, next.onChangeEnd});
    if (toolTip() != next.tooltip) setToolTip(next.tooltip);
    if (edit_->accessibleName() != next.label) edit_->setAccessibleName(next.label);
    // These comparisons come before the move into props_, which overwrites the old look. After
    // that the value is read from value_, since props_.value has been moved from.
    const bool looksDiffer = props_.plain != next.plain || props_.align != next.align || props_.format != next.format;
    const bool valueDiffers = value_.set(std::move(next.value));
    props_ = std::move(next);
    if (looksDiffer) applyTheme();
    // An empty text still has to be filled, so the first call goes on even when it brings the
    // default value and look.
    if (!looksDiffer && !valueDiffers && !edit_->text().isEmpty()) return;
    showValue();
    refresh();
}

ControlInfo KNumberField::info() const {
    return {.role = QAccessible::SpinBox,
            .label = props_.label,
            .number = ControlNumber{.value = value_.get(),
                                    .minimum = props_.min,
                                    .maximum = props_.max,
                                    .step = stepFor({}),
                                    .text = props_.format.text(value_.get())}};
}

QSize KNumberField::sizeHint() const {
    const TextStyle style = text().bodySecondary();
    const int widest =
        std::max(textWidth(props_.format.text(props_.min), style), textWidth(props_.format.text(props_.max), style));
    const double room = 2 * (props_.plain ? theme().spacing.xs : theme().spacing.sm);
    return {widest + qRound(room), qRound(std::max(theme().panel.rowSmall, theme().sizes.rowCompact))};
}

double KNumberField::stepFor(Qt::KeyboardModifiers modifiers) const {
    // With two decimals and no step given, a step is 0.1, with Shift 0.01 and with Ctrl 1. Without
    // decimals it is 1, and Shift leaves it at 1: a tenth would be lost when the value is rounded.
    // Shift wins if both are held.
    const double least = std::pow(10.0, -props_.format.decimals);
    const double step = props_.step > 0 ? props_.step : props_.format.decimals > 0 ? 0.1 : 1;
    if (modifiers & Qt::ShiftModifier) return std::max(step / 10, least);
    return modifiers & Qt::ControlModifier ? step * 10 : step;
}

// What is being typed stays, whatever the value does meanwhile.
void KNumberField::showValue() {
    if (typing_ && edit_->isModified()) return;
    const QString text = props_.format.text(value());
    if (edit_->text() == text) return;
    edit_->setText(text);
    if (typing_) edit_->selectAll();
}

void KNumberField::type(Qt::FocusReason reason) {
    edit_->setFocus(reason);
    edit_->selectAll();
}

void KNumberField::submit() {
    // Read before stopTyping(), because the loss of focus puts the shown value back into the line
    // edit.
    const auto typed = edit_->isModified() ? parseNumberInput(edit_->text(), props_.min, props_.max) : std::nullopt;
    const QPointer<KNumberField> alive(this);
    stopTyping();
    if (alive && typed) chooseNumber(*typed);
}

void KNumberField::stopTyping() {
    // Cleared first: setFocus() below can make the line edit lose the focus with the Tab reason,
    // and eventFilter() would take text still marked as modified for input to keep, even after
    // Escape.
    edit_->setModified(false);
    if (byKeyboard_) setFocus(Qt::TabFocusReason);
    else if (KOverlay::hasKeys()) setFocus(Qt::OtherFocusReason);  // a dialog goes on hearing Escape and Tab
    else edit_->clearFocus();
}

bool KNumberField::keyTyped(QKeyEvent& event) {
    switch (event.key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter: submit(); return true;
        case Qt::Key_Escape: {
            const QPointer<KNumberField> alive(this);
            takeBack();
            if (alive) stopTyping();
            return true;
        }
        case Qt::Key_Up:
        case Qt::Key_Down:
        case Qt::Key_PageUp:
        case Qt::Key_PageDown: {
            const auto typed =
                edit_->isModified() ? parseNumberInput(edit_->text(), props_.min, props_.max) : std::nullopt;
            // The typed number is taken before the key steps, so that the step starts from it. The
            // text must no longer count as modified, or showValue() would leave it standing.
            edit_->setModified(false);
            const QPointer<KNumberField> alive(this);
            if (typed) step(chosen(*typed));
            if (!alive) return true;
            KValueControl::keyPressEvent(&event);
            if (alive) showValue();
            return true;
        }
        default: return false;
    }
}

bool KNumberField::eventFilter(QObject* object, QEvent* event) {
    if (object != edit_) return KValueControl::eventFilter(object, event);
    switch (event->type()) {
        case QEvent::FocusIn: {
            const auto reason = static_cast<QFocusEvent*>(event)->reason();
            // The focus comes back here after a popup or another window, which did not end typing;
            // starting afresh would forget what was typed.
            if (typing_) break;
            typing_ = true;
            byKeyboard_ = reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason;
            edit_->setAttribute(Qt::WA_TransparentForMouseEvents, false);
            edit_->setModified(false);
            applyTheme();
            update();
            break;
        }
        case QEvent::FocusOut: {
            const auto reason = static_cast<QFocusEvent*>(event)->reason();
            // The context menu of the line edit or a change of window takes the focus for a while;
            // typing goes on afterwards.
            if (reason == Qt::PopupFocusReason || reason == Qt::ActiveWindowFocusReason) break;
            // Tab keeps what was typed and goes on to the next field.
            const bool goesOn = reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason;
            // Taken before showValue() overwrites the text. After a click elsewhere it stays
            // empty, and the old value returns.
            const auto typed =
                goesOn && edit_->isModified() ? parseNumberInput(edit_->text(), props_.min, props_.max) : std::nullopt;
            typing_ = false;
            edit_->setAttribute(Qt::WA_TransparentForMouseEvents);
            edit_->setModified(false);
            edit_->deselect();
            showValue();
            applyTheme();
            update();
            const QPointer<KNumberField> alive(this);
            endChange();
            if (alive && typed) chooseNumber(*typed);
            // The line edit died with the field, so the event must not go on to it.
            if (!alive) return true;
            break;
        }
        case QEvent::ShortcutOverride:
            // Accepting the override makes Qt deliver the key to the line edit as a key press,
            // even if a shortcut uses it.
            if (isOurs(static_cast<QKeyEvent*>(event)->key())) event->accept();
            break;
        case QEvent::KeyPress:
            if (keyTyped(*static_cast<QKeyEvent*>(event))) return true;
            break;
        default: break;
    }
    return false;
}

void KNumberField::keyPressEvent(QKeyEvent* event) {
    const bool enters = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    // The Tab reason sets byKeyboard_, so the focus returns to the field when typing ends.
    if (enters && !isChanging()) return type(Qt::TabFocusReason);
    // Without a drag position further moves are ignored, and the release neither ends a change nor
    // begins typing.
    if (event->key() == Qt::Key_Escape) dragX_.reset();
    KValueControl::keyPressEvent(event);
}

// The field and its input are one stop for Tab.
void KNumberField::focusInEvent(QFocusEvent* event) {
    // While the field has the focus its input is left out of the Tab order, or the next Tab would
    // stop here again; focusOutEvent() lets it back in.
    edit_->setFocusPolicy(Qt::NoFocus);
    KValueControl::focusInEvent(event);
}

void KNumberField::focusOutEvent(QFocusEvent* event) {
    edit_->setFocusPolicy(Qt::StrongFocus);
    KValueControl::focusOutEvent(event);
}

void KNumberField::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return event->ignore();
    endChange();
    dragX_ = event->position().x();
    travelled_ = 0;
}

void KNumberField::mouseMoveEvent(QMouseEvent* event) {
    if (!(event->buttons() & Qt::LeftButton) || !dragX_) return event->ignore();
    const double x = event->position().x();
    travelled_ = std::max(travelled_, std::abs(x - *dragX_));
    // Only whole steps count and the rest stays for the next move: pressed at 100 and moved to
    // 110, 10 / 4 gives 2 steps and dragX_ becomes 108.
    const double steps = std::trunc((x - *dragX_) / kPixelsPerStep);
    if (steps == 0) return;
    *dragX_ += steps * kPixelsPerStep;
    if (!hasFocus()) setFocus(Qt::MouseFocusReason);  // for Escape
    change(chosen(value() + steps * stepFor(event->modifiers())));
}

void KNumberField::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return event->ignore();
    if (!std::exchange(dragX_, std::nullopt)) return;
    if (isChanging()) endChange();
    else if (travelled_ < kDragThreshold) type(Qt::MouseFocusReason);
}

void KNumberField::resizeEvent(QResizeEvent* event) {
    applyTheme();
    KValueControl::resizeEvent(event);
}

void KNumberField::changeEvent(QEvent* event) {
    if (event->type() == QEvent::StyleChange) applyTheme();
    KValueControl::changeEvent(event);
}

void KNumberField::applyTheme() {
    const ThemeTokens& theme = this->theme();
    const QFont font = text().bodySecondary().font();
    if (edit_->font() != font) edit_->setFont(font);
    QPalette palette = buildDarkToolkitTheme(theme).palette;
    palette.setColor(QPalette::Base, Qt::transparent);
    if (!typing_) {
        for (const auto group : {QPalette::Active, QPalette::Inactive})
            palette.setColor(group, QPalette::Text, text().bodySecondary().color);
    }
    if (edit_->palette() != palette) edit_->setPalette(palette);
    if (edit_->alignment() != (props_.align | Qt::AlignVCenter)) edit_->setAlignment(props_.align | Qt::AlignVCenter);
    // The line edit adds kInputMargin itself, so it is taken off here and the text starts at the
    // theme's spacing.
    const int inset = qRound(props_.plain ? theme.spacing.xs : theme.spacing.sm) - kInputMargin;
    edit_->setTextMargins(inset, 0, inset, 0);
    edit_->setGeometry(rect());
}

void KNumberField::paint(QPainter& painter) {
    const ThemeColors& colors = theme().colors;
    if (props_.plain && !typing_ && !hovered()) return;
    const QRectF box = QRectF(rect()).adjusted(0, 3, 0, -3);
    paintBox(painter, box, typing_ || !props_.plain ? colors.bgInput : colors.bgSurface,
             typing_ ? colors.tick : QColor(), theme().card.borderWidth, 4);
}

}  // namespace quillo
