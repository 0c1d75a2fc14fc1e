#include "app/ui/kit/busy.h"

#include <QElapsedTimer>
#include <QPainter>
#include <QTimer>

#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"

namespace quillo {

void paintBusy(QPainter& painter, const QRectF& rect, double stroke, const QColor& color, QWidget* control) {
    static const QElapsedTimer clock = [] {
        QElapsedTimer started;
        started.start();
        return started;
    }();
    const double turns = double(clock.elapsed() % 1100) / 1100;
    const QRectF ring = rect.adjusted(stroke / 2, stroke / 2, -stroke / 2, -stroke / 2);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(withOpacity(color, 0.25), stroke));
    painter.drawEllipse(ring);
    painter.setPen(QPen(color, stroke, Qt::SolidLine, Qt::RoundCap));
    painter.drawArc(ring, int(-turns * 360 * 16), 100 * 16);
    QTimer::singleShot(33, control, qOverload<>(&QWidget::update));
}

void KBusyIndicator::setProps(Props next) {
    if (replace(props_, std::move(next))) refresh();
}

QSize KBusyIndicator::sizeHint() const {
    const ThemeTokens& theme = this->theme();
    const double side =
        props_.large ? 2 * theme.sizes.iconLarge + 2 * theme.spacing.lg + 2 * theme.card.margin : theme.sizes.icon;
    return {qRound(side), qRound(side)};
}

void KBusyIndicator::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const double side = props_.large ? 2 * theme.sizes.iconLarge : theme.sizes.icon;
    QRectF ring(0, 0, side, side);
    ring.moveCenter(QRectF(rect()).center());
    if (props_.large) {
        const double pad = theme.spacing.lg;
        paintBox(painter, ring.adjusted(-pad, -pad, pad, pad), theme.colors.bgSurface, theme.colors.borderSubtle,
                 theme.card.borderWidth, theme.card.radius);
    }
    paintBusy(painter, ring, props_.large ? 3 : 2, theme.colors.textMuted, this);
}

KEmptyState::KEmptyState(QWidget* parent) : KControl(parent) {
    QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Preferred);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
}

void KEmptyState::setProps(Props next) {
    if (replace(props_, std::move(next))) refresh();
}

namespace {

/// The narrowest room in which a text needs no more lines: they come out about equally long.
double balancedRoom(const TextBlock& text, double room) {
    const int height = text.heightFor(int(room));
    double balanced = room;
    for (double step = room / 4; step > 2; step /= 2)
        if (text.heightFor(int(balanced - step)) <= height) balanced -= step;
    return balanced;
}

}  // namespace

QSize KEmptyState::sizeHint() const { return {260, heightForWidth(260)}; }

int KEmptyState::heightForWidth(int width) const {
    const ThemeTokens& theme = this->theme();
    const double pad = 2 * theme.spacing.lg;
    const TextBlock message(props_.message, text().bodySecondary(), 0);
    return qRound(2 * pad + theme.sizes.rowSpacious + theme.spacing.md) + message.heightFor(width - qRound(2 * pad));
}

void KEmptyState::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const double pad = 2 * theme.spacing.lg;
    const double icon = theme.sizes.rowSpacious;
    const TextBlock message(props_.message, text().bodySecondary(), 0);
    const double room = balancedRoom(message, width() - 2 * pad);
    const double lines = message.heightFor(int(room));
    const double top = std::max(0.0, (height() - icon - theme.spacing.md - lines) / 2);
    paintIcon(painter, QRectF(0, top, width(), icon), props_.icon, icon, withOpacity(theme.colors.textMuted, 0.65));
    message.paint(painter, QRectF((width() - room) / 2, top + icon + theme.spacing.md, room, lines), theme.colors.textMuted,
                  Qt::AlignHCenter | Qt::AlignTop);
}

KProgressStrip::KProgressStrip(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

void KProgressStrip::setProps(Props next) {
    const bool moved = fraction_.set(std::move(next.fraction));
    if (!moved && color_ == next.color && label_ == next.label) return;
    color_ = next.color;
    label_ = next.label;
    refresh();
}

ControlInfo KProgressStrip::info() const {
    return {.role = QAccessible::ProgressBar, .label = label_, .fraction = filled()};
}

QSize KProgressStrip::sizeHint() const { return {120, qRound(theme().spacing.sm)}; }

void KProgressStrip::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const QColor color = color_.isValid() ? color_ : theme.colors.tick;
    const double line = theme.card.borderWidth;
    if (height() <= 4 * line) {  // too thin for a frame
        painter.fillRect(rect(), theme.colors.borderSubtle);
        painter.fillRect(QRectF(0, 0, width() * filled(), height()), color);
        return;
    }
    paintBox(painter, rect(), theme.colors.bgSurface, theme.colors.border, line, 0);
    const QRectF inside = QRectF(rect()).adjusted(line, line, -line, -line);
    painter.fillRect(QRectF(inside.left(), inside.top(), inside.width() * filled(), inside.height()), color);
}

}  // namespace quillo
