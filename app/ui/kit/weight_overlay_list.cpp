/*
 * Lays lines of text along the right of a child view, over a shade that thins out to the left. The
 * entries come in as a live value; when they change, the lines are rebuilt, and a step from none
 * to some or back turns a fade one way or the other. Painting takes its opacity from the fade
 * while that runs, and from the entries once it rests.
 */
#include "app/ui/kit/weight_overlay_list.h"

#include <cmath>

#include <QPainter>
#include <QVariantAnimation>

#include "app/ui/kit/text_block.h"

namespace quillo {

namespace {

constexpr int kFade = 180;         // ms
constexpr double kShaded = 0.6;    // of the width, from the right
constexpr double kTextInset = 10;  // beside the frame's own
// The faces below are lights on black, whatever the theme is.
constexpr QColor kShade(0x1F, 0x20, 0x22, 0xD1);
constexpr QColor kText(0xC2, 0xC4, 0xC9);

QString textOf(const WeightEntry& entry) {
    // An entry without a weight shows its name alone. With one, the share is rounded to whole
    // percent: 0.256 gives 26%.
    if (!entry.weight) return entry.name;
    return QStringLiteral("%1  %2%").arg(entry.name).arg(std::lround(*entry.weight * 100));
}

/// The names. The last ones stay while they fade.
class Names final : public KControl {
public:
    struct Props {
        Live<std::vector<WeightEntry>> entries;
    };

    explicit Names(QWidget* parent) : KControl(parent) {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
        fade_.setDuration(kFade);
        fade_.setStartValue(0.0);
        fade_.setEndValue(1.0);
        connect(&fade_, &QVariantAnimation::valueChanged, this, [this] { update(); });
    }
    void setProps(Props next) {
        if (entries_.set(std::move(next.entries))) show();
    }
    ControlInfo info() const override { return {.role = QAccessible::StaticText, .label = lines_.join('\n')}; }
    // Asks for no room, so that a long list of names doesn't make the overlay larger.
    QSize sizeHint() const override { return {0, 0}; }

protected:
    void paint(QPainter& painter) override {
        // At rest the fade's value isn't used: before its first run it says nothing about whether
        // there are entries.
        const double opacity = fade_.state() == QAbstractAnimation::Running ? fade_.currentValue().toDouble()
                               : entries_.get().empty()                     ? 0
                                                                            : 1;
        if (opacity <= 0) return;
        painter.setOpacity(opacity);
        const ThemeTokens& theme = this->theme();
        const double inset = theme.card.margin;
        const QRectF box = QRectF(rect()).adjusted(inset, 0, -inset, 0);
        // The shade runs from the right edge towards the left. In a box 200 wide it is gone after
        // 120, and what lies further left stays clear.
        QLinearGradient shade(box.topRight(), box.topRight() - QPointF(kShaded * box.width(), 0));
        shade.setColorAt(0, kShade);
        shade.setColorAt(1, withOpacity(kShade, 0));
        painter.setPen(Qt::NoPen);
        painter.setBrush(shade);
        painter.drawRoundedRect(box, theme.card.radius, theme.card.radius);

        const TextStyle style = text().styleFor(kText, theme.typography.bodySize);
        const double line = textHeight(style);
        // Centres the lines from top to bottom. If they are taller than the widget they begin at
        // 0, so the first ones stay visible and the last run over the lower edge.
        double y = std::max(0.0, (height() - line * double(lines_.size())) / 2);
        for (const QString& text : lines_) {
            paintText(painter, QRectF(box.left(), y, box.width() - kTextInset, line), text, style,
                      Qt::AlignRight | Qt::AlignVCenter);
            y += line;
        }
    }

private:
    void show() {
        const bool any = !entries_.get().empty();
        if (any) {
            lines_.clear();
            for (const WeightEntry& entry : entries_.get()) lines_ << textOf(entry);
        }
        if (any != shown_) {
            shown_ = any;
            // A running fade turns round at its present value: a list that empties when half
            // visible fades out from there without a jump.
            fade_.setDirection(any ? QAbstractAnimation::Forward : QAbstractAnimation::Backward);
            if (fade_.state() != QAbstractAnimation::Running) fade_.start();
        }
        refresh();
    }

    LiveValue<std::vector<WeightEntry>> entries_{[this] { show(); }};
    QStringList lines_;
    bool shown_ = false;
    QVariantAnimation fade_;
};

}  // namespace

WeightOverlayList::WeightOverlayList(QWidget* parent) : KContainer(parent) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

void WeightOverlayList::setProps(Props next) {
    // The names come second because the last child of a stack lies on top.
    arrange({.direction = Direction::Stack}, {std::move(next.child), view<Names>({std::move(next.entries)})});
}

ControlInfo WeightOverlayList::info() const { return {.role = QAccessible::Grouping}; }

}  // namespace quillo
