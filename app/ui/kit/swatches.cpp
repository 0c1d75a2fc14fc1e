/*
 * Paints square swatches for choosing a colour: one shows a given colour or a checkerboard, the
 * other a wheel of hues. Both store their props in setProps, take the same side length from the
 * theme and finish with the same edge, which carries the selected, hovered and pressed looks. The
 * colour swatch also works out its tooltip from its props, and its accessible name is built on
 * that tooltip.
 */
#include "app/ui/kit/swatches.h"

#include <cmath>

#include <QConicalGradient>
#include <QPainter>

#include "app/l10n/common_messages.h"
#include "app/l10n/stage_messages.h"

namespace quillo {

namespace {

// Sixteen cells, four by four, sized by the width, so the rect is expected to be square.
// Antialiasing is turned off to keep seams from showing between cells at fractional positions.
void paintChecker(QPainter& painter, const QRectF& rect, const ThemeCanvas& canvas) {
    const double cell = rect.width() / 4;
    painter.setRenderHint(QPainter::Antialiasing, false);
    painter.fillRect(rect, canvas.checkerLight);
    for (int i = 0; i < 16; ++i) {
        // Column plus row decides: cell 1 is (1, 0) with sum 1 and is dark, cell 5 is (1, 1) with
        // sum 2 and stays light.
        if ((i % 4 + i / 4) % 2 == 0) continue;
        const QPointF from = rect.topLeft() + QPointF(i % 4, i / 4) * cell;
        painter.fillRect(QRectF(from, QSizeF(cell, cell)), canvas.checkerDark);
    }
}

void paintSwatchEdge(QPainter& painter, const QRectF& rect, const ThemeTokens& theme, bool selected, bool hovered,
                     bool pressed) {
    const double line = theme.card.borderWidth * (selected ? 2 : 1);
    // The wash goes over the colour but under the edge, so the edge keeps its full strength.
    // Pressing wins over hovering.
    if (hovered || pressed) painter.fillRect(rect, withOpacity(theme.colors.textPrimary, pressed ? 0.25 : 0.12));
    paintBox(painter, rect, {}, selected || hovered ? theme.colors.textPrimary : theme.colors.border, line, 0);
}

QSize swatchSize(const ThemeTokens& theme) {
    const int side = qRound(theme.sizes.iconButtonHit);
    return {side, side};
}

}  // namespace

KColorSwatch::KColorSwatch(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void KColorSwatch::setProps(Props next) {
    setTappable(bool(next.onTap));
    if (!replace(props_, std::move(next))) return;
    showTooltip();
    refresh();
}

// Reads props_ and must run after they are replaced. A tooltip given by the owner wins over the
// usual one.
void KColorSwatch::showTooltip() {
    const QString usual = props_.color.alpha() == 0 ? stageMessages().transparent() : commonMessages().color();
    const QString tooltip = props_.tooltip.isEmpty() ? usual : props_.tooltip;
    if (toolTip() != tooltip) setToolTip(tooltip);
}

void KColorSwatch::changeEvent(QEvent* event) {
    if (event->type() == QEvent::StyleChange) showTooltip();  // the language may be another one
    KControl::changeEvent(event);
}

ControlInfo KColorSwatch::info() const {
    // Added to the usual name so that swatches without a tooltip of their own can be told apart,
    // with #ff8000 read as "#FF8000". The form leaves out the opacity.
    const QString name = props_.color.name(QColor::HexRgb).toUpper();
    return {
        .role = QAccessible::RadioButton,
        .label = props_.tooltip.isEmpty() && props_.color.alpha() > 0 ? toolTip() + QLatin1Char(' ') + name : toolTip(),
        .checked = props_.selected,
        .selected = props_.selected,
        .disabled = !isTappable()};
}

QSize KColorSwatch::sizeHint() const { return swatchSize(theme()); }

void KColorSwatch::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    // Opacity 0 exactly: what is nearly transparent is still a colour.
    if (props_.color.alphaF() == 0) paintChecker(painter, rect(), theme.canvas);
    else painter.fillRect(rect(), props_.color);
    paintSwatchEdge(painter, rect(), theme, props_.selected, isTappable() && hovered(), pressed());
}

KHueSwatch::KHueSwatch(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed); }

void KHueSwatch::setProps(Props next) {
    // Read before the move, which takes the callback along.
    setTappable(bool(next.onTap));
    if (!replace(props_, std::move(next))) return;
    if (toolTip() != props_.tooltip) setToolTip(props_.tooltip);
    refresh();
}

ControlInfo KHueSwatch::info() const {
    return {
        .role = QAccessible::Button, .label = props_.tooltip, .selected = props_.selected, .disabled = !isTappable()};
}

QSize KHueSwatch::sizeHint() const { return swatchSize(theme()); }

void KHueSwatch::paint(QPainter& painter) {
    QConicalGradient wheel(QRectF(rect()).center(), 0);
    // Hues go round clockwise, the gradient the other way.
    for (int i = 0; i <= 6; ++i) wheel.setColorAt(1 - i / 6.0, QColor::fromHsv(60 * i % 360, 255, 255));
    painter.fillRect(rect(), wheel);
    paintSwatchEdge(painter, rect(), theme(), props_.selected, isTappable() && hovered(), pressed());
}

View swatchRow(const ThemeTokens& theme, Views swatches) {
    return row({.gap = theme.spacing.xs, .padding = {theme.spacing.sm, theme.spacing.xs}}, std::move(swatches));
}

}  // namespace quillo
