/*
 * Sizes and paints a push button made of a label with an optional icon or busy sign before it.
 * setProps decides whether the button can be tapped and stores the props, which info, the size
 * hints and paint then read. The width in front of the label comes from one helper, so the size
 * asked for and the painted layout agree. Colours are picked anew at each paint from the variant
 * and the state of the pointer.
 */
#include "app/ui/kit/button.h"

#include <QPainter>

#include "app/ui/kit/busy.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/kit/toolkit_theme.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr double kBusySize = 12;
constexpr double kGap = 6;

}  // namespace

KButton::KButton(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed); }

void KButton::setProps(Props next) {
    // Has to come before next is moved from. tapped() calls onTap without testing it, which is why
    // an empty callback makes the button untappable here.
    setTappable(next.onTap && !next.busy);
    if (replace(props_, std::move(next))) refresh();
}

ControlInfo KButton::info() const {
    return {.role = QAccessible::Button, .label = props_.label, .disabled = !isTappable()};
}

double KButton::leadingWidth() const {
    // Busy wins over the icon. The gap is added only if a label follows: a busy button leads with
    // 12 + 6 = 18 before a label, and with 12 alone.
    const double size = props_.busy ? kBusySize : props_.icon ? theme().sizes.iconSmall : 0;
    return size > 0 && !props_.label.isEmpty() ? size + kGap : size;
}

QSize KButton::sizeHint() const {
    return {qRound(2 * padding() + leadingWidth()) + textWidth(props_.label, text().bodyPrimary()),
            qRound(theme().sizes.buttonHeight)};
}

QSize KButton::minimumSizeHint() const {
    // Leaves 16 pixels for the label, but a label narrower than that keeps the minimum at the full
    // hint.
    return {std::min(sizeHint().width(), qRound(2 * padding() + leadingWidth()) + 16), sizeHint().height()};
}

void KButton::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const ThemeColors& colors = theme.colors;
    const bool subtle = props_.variant == KButtonVariant::subtle;
    const QColor color = props_.variant == KButtonVariant::danger    ? colors.error
                         : props_.variant == KButtonVariant::warning ? colors.warning
                                                                     : colors.textPrimary;
    const TintedFill tint = tintedFill(color);
    // Tappable is tested first, so hover and press don't change the fill of a disabled button.
    const QColor fill = !isTappable() ? (subtle ? QColor() : colors.bgElevated)
                        : subtle      ? withOpacity(color, pressed()   ? 0.18
                                                           : hovered() ? 0.08
                                                                       : 0)
                        : pressed()   ? tint.pressed
                        : hovered()   ? tint.hovered
                                      : tint.rest;
    paintBox(painter, rect(), fill_.next(fill), {}, 0, theme.modal.cornerRadius);

    const QColor ink = isTappable() ? color : colors.textMuted;
    TextStyle style = text().bodyPrimary();
    style.color = ink;
    const double lead = leadingWidth();
    // The label gets at most what padding and lead leave over, then the group is centred. At width
    // 100, padding 12 and lead 18, a label of 80 is cut to 58 and left is 12; a label of 30 starts
    // the group at 26.
    const double label = std::min(double(textWidth(props_.label, style)), width() - 2 * padding() - lead);
    const double left = (width() - lead - label) / 2;
    if (props_.busy) {
        paintBusy(painter, QRectF(left, (height() - kBusySize) / 2, kBusySize, kBusySize), 2, ink, this);
    } else if (props_.icon) {
        const double size = theme.sizes.iconSmall;
        paintIcon(painter, QRectF(left, 0, size, height()), props_.icon, size, ink);
    }
    paintText(painter, QRectF(left + lead, 0, label + 1, height()), props_.label, style);
}

}  // namespace quillo
