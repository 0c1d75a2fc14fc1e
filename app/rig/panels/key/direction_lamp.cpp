/*
 * Draws one direction as a framed square, with an arrow or a circle above a small label. The props
 * setter compares the new look with the stored one and asks for a refresh when something visible
 * differs; painting then works from the stored slot, label, colour and lit state. The same label
 * and lit state are reported to accessibility.
 */
#include "app/rig/panels/key/direction_lamp.h"

#include <QPainter>

#include "app/ui/kit/shape_painters.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

// An empty result stands for the centre, and paint draws a circle for it.
std::optional<KArrowDirection> arrowOf(DirectionSlot slot) {
    switch (slot) {
        case DirectionSlot::centre: return std::nullopt;
        case DirectionSlot::up: return KArrowDirection::up;
        case DirectionSlot::left: return KArrowDirection::left;
        case DirectionSlot::down: return KArrowDirection::down;
        case DirectionSlot::right: return KArrowDirection::right;
    }
    return std::nullopt;
}

}  // namespace

void DirectionLamp::setProps(Props next) {
    // The comparison has to come before the assignments, which overwrite the old look.
    const bool looksAlike = slot_ == next.slot && label_ == next.label && color_ == next.color;
    slot_ = next.slot;
    label_ = std::move(next.label);
    color_ = next.color;
    // The live value is set first in the condition, because a short circuit on a changed look
    // would otherwise leave the lamp bound to its old source.
    if (lit_.set(std::move(next.lit)) || !looksAlike) refresh();
}

ControlInfo DirectionLamp::info() const {
    return {.role = QAccessible::Indicator, .label = label_, .selected = lit_.get()};
}

QSize DirectionLamp::sizeHint() const {
    const int side = qRound(1.6 * theme().sizes.row);
    return {side, side};
}

void DirectionLamp::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const bool lit = lit_.get();
    paintBox(painter, rect(), lit ? withOpacity(color_, 0.14) : theme.colors.bgSurface,
             lit ? color_ : theme.colors.borderSubtle, theme.card.borderWidth, 5);

    // The shape is centred in the room above the label. With a height of 50 and a text height of
    // 14, its side is 16 and its top lies at (50 - 14 - 16) / 2 = 10.
    const double textHeight = theme.sizes.iconSmall;
    const double side = 0.32 * height();
    const QRectF shape((width() - side) / 2, (height() - textHeight - side) / 2, side, side);
    // The arrow moves the origin and the circle changes pen and brush, so the state is restored
    // before the label is placed in widget coordinates.
    painter.save();
    if (const auto arrow = arrowOf(slot_)) {
        painter.translate(shape.topLeft());
        ArrowTrianglePainter{.direction = *arrow, .color = color_, .filled = lit}.paint(painter, shape.size(), theme);
    } else {
        painter.setPen(QPen(color_, 1.5));
        painter.setBrush(lit ? QBrush(color_) : QBrush());
        painter.drawEllipse(shape);
    }
    painter.restore();

    TextStyle style = text().smallMuted();
    if (lit) style.color = theme.colors.textPrimary;
    paintText(painter, QRectF(2, height() - textHeight - 3, width() - 4, textHeight), label_, style, Qt::AlignCenter);
}

}  // namespace quillo
