#include "app/ui/kit/binary_toggle.h"

#include <cmath>

#include <QEasingCurve>
#include <QPainter>
#include <QTimer>

#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr int kSlideTime = 120;  // ms

QEasingCurve slideCurve() {
    QEasingCurve curve(QEasingCurve::BezierSpline);
    curve.addCubicBezierSegment({0, 0}, {0.58, 1}, {1, 1});
    return curve;
}

}  // namespace

double toggleTrackWidth(const ThemeTokens& theme) { return 2 * theme.sizes.icon; }

KToggleSwitch::KToggleSwitch(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
    setCursor(Qt::PointingHandCursor);
}

void KToggleSwitch::setProps(Props next) {
    setTappable(bool(next.onFlip));
    if (next.firstChosen != props_.firstChosen && isVisible()) slide_.start();
    if (!replace(props_, std::move(next))) return;
    if (toolTip() != props_.tooltip) setToolTip(props_.tooltip);
    refresh();
}

ControlInfo KToggleSwitch::info() const {
    const QString names = props_.first + QStringLiteral(" / ") + props_.second;
    return {.role = QAccessible::CheckBox,
            .label = props_.first.isEmpty() && props_.second.isEmpty() ? props_.tooltip : names,
            .checked = !props_.firstChosen,
            .disabled = !isTappable()};
}

QSize KToggleSwitch::sizeHint() const {
    const ThemeTokens& theme = this->theme();
    const TextStyle style = text().smallSecondary();
    return {textWidth(props_.first, style) + textWidth(props_.second, style) +
                qRound(toggleTrackWidth(theme) + 2 * theme.spacing.xs),
            std::max(textHeight(style), qRound(theme.sizes.icon)) + qRound(theme.spacing.xs)};
}

QSize KToggleSwitch::minimumSizeHint() const {
    const ThemeTokens& theme = this->theme();
    return {qRound(toggleTrackWidth(theme) + 2 * theme.spacing.xs) + 32, sizeHint().height()};
}

double KToggleSwitch::knobAt() {
    const double target = props_.firstChosen ? 0 : 1;
    const double done = slide_.isValid() ? double(slide_.elapsed()) / kSlideTime : 1;
    if (done >= 1) return target;
    QTimer::singleShot(15, this, qOverload<>(&QWidget::update));
    const double moved = slideCurve().valueForProgress(done);
    return props_.firstChosen ? 1 - moved : moved;
}

void KToggleSwitch::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const ThemeColors& colors = theme.colors;
    const double line = theme.card.borderWidth;
    const double gap = theme.spacing.xs;
    const double track = toggleTrackWidth(theme);
    const double side = theme.sizes.icon;

    TextStyle first = text().smallSecondary();
    TextStyle second = first;
    first.color = props_.firstChosen ? colors.textPrimary : colors.textMuted;
    second.color = props_.firstChosen ? colors.textMuted : colors.textPrimary;
    // Where room lacks, both labels give way alike.
    const double room = std::max(0.0, width() - track - 2 * gap);
    const double firstWish = textWidth(props_.first, first);
    const double secondWish = textWidth(props_.second, second);
    const double scale = firstWish + secondWish > room ? room / (firstWish + secondWish) : 1;
    const double firstWidth = std::floor(firstWish * scale);
    paintText(painter, QRectF(0, 0, firstWidth + 1, height()), props_.first, first);

    const QRectF box(firstWidth + gap, std::round((height() - side) / 2), track, side);
    paintBox(painter, box, isTappable() && hovered() ? colors.bgHover : colors.bgSurface, colors.border, line,
             2 * line);
    const double knob = side - 2 * line;
    const double left = box.left() + line + (track - 2 * line - knob) * knobAt();
    paintBox(painter, QRectF(left, box.top() + line, knob, knob), colors.textPrimary, {}, 0, 2 * line);

    paintText(painter, QRectF(box.right() + gap, 0, width() - box.right() - gap + 1, height()), props_.second, second);
}

}  // namespace quillo
