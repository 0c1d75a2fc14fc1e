#include "app/shell/screen/status_message.h"

#include <QEvent>
#include <QPainter>

#include "app/notices/status_line.h"
#include "app/ui/kit/text_block.h"

namespace quillo {

namespace {

constexpr double kBorder = 1;

}  // namespace

StatusMessage::StatusMessage(const StatusLine& line, QWidget& parent)
    : KControl(&parent), line_(line), subscription_(line.listen([this] { show(); })) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    parent.installEventFilter(this);
    show();
}

ControlInfo StatusMessage::info() const { return {.role = QAccessible::StaticText, .label = line_.text()}; }

QSize StatusMessage::sizeHint() const {
    const ThemeSpacing& spacing = theme().spacing;
    const TextBlock block(line_.text(), text().bodyPrimary());
    return block.size() + QSize(int(2 * (spacing.md + kBorder)), int(2 * (spacing.xs + kBorder)));
}

void StatusMessage::show() {
    setVisible(!line_.text().isEmpty());
    place();
    raise();
    refresh();
}

void StatusMessage::place() {
    const int margin = int(theme().spacing.sm);
    const QSize size = sizeHint().boundedTo(parentWidget()->size() - QSize(2 * margin, 2 * margin));
    setGeometry(QRect(QPoint(margin, parentWidget()->height() - margin - size.height()), size));
}

bool StatusMessage::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Resize) place();
    return KControl::eventFilter(watched, event);
}

void StatusMessage::paint(QPainter& painter) {
    const ThemeTokens& tokens = theme();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(tokens.colors.borderSubtle, kBorder));
    painter.setBrush(tokens.colors.bgSurface);
    const QRectF box = QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5);
    painter.drawRoundedRect(box, tokens.sizes.controlRadius, tokens.sizes.controlRadius);
    const double inset = tokens.spacing.md + kBorder;
    paintText(painter, QRectF(rect()).adjusted(inset, 0, -inset, 0), line_.text(), text().bodyPrimary());
}

}  // namespace quillo
