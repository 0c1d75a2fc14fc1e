/*
 * Lays out a title and a child inside a card and paints the card's fill, heading band and border
 * behind them. setProps chooses the layout from the variant and the title, and keeps only the
 * variant and the margin, which paint needs to find the box within the widget. Where the content
 * has to follow the round corners, it is wrapped in a widget with a mask.
 */
#include "app/ui/kit/card.h"

#include <QPainter>
#include <QPainterPath>

#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

/// Cuts its child at round corners.
class ClipBox final : public QWidget {
public:
    struct Props {
        double radius = 0;
        bool squareTop = false;
        View child = {};
    };

    explicit ClipBox(QWidget* parent)
        : QWidget(parent), layout_(new FlexLayout(this, {.direction = Direction::Stack})) {}

    // The mask is cut here as well as on resize, because a new radius or a new top alone brings no
    // resize event.
    void setProps(Props next) {
        Views children;
        children.add(std::move(next.child));
        layout_->setChildren(std::move(children));
        radius_ = next.radius;
        squareTop_ = next.squareTop;
        cut();
    }

protected:
    void resizeEvent(QResizeEvent*) override { cut(); }

private:
    void cut() {
        // A mask left from an earlier radius has to go, or the child would stay cut.
        if (radius_ <= 0) return clearMask();
        QPainterPath path;
        // For a square top the shape starts one radius above the widget, so its upper arcs fall
        // outside. With a radius of 8 it begins at y = -8 and its sides are straight from y = 0
        // on.
        path.addRoundedRect(QRectF(rect()).adjusted(0, squareTop_ ? -radius_ : 0, 0, 0), radius_, radius_);
        setMask(QRegion(path.toFillPolygon().toPolygon()));
    }

    FlexLayout* layout_;
    double radius_ = 0;
    bool squareTop_ = false;
};

}  // namespace

void KCard::setProps(Props next) {
    const ThemeTokens& theme = this->theme();
    const ThemeCard& card = theme.card;
    variant_ = next.variant;
    const bool headed = variant_ == KCardVariant::headed;
    const Padding padding = next.padding.value_or(Padding(card.padding));
    // Kept in a member because paint must take off the same margins that the layout leaves free.
    margin_ =
        next.margin.value_or(variant_ == KCardVariant::standalone ? Padding(card.margin) : Padding(0, card.margin / 2))
            .margins();

    // The heading is filled only for a headed card and stays outside the clipped part. In other
    // cards the title belongs to the content and is clipped with it.
    View content;
    View heading;
    if (headed) {
        heading = row({.padding = {card.padding, 0}}, {std::move(next.title), spring()}).height(card.headingHeight);
        content = column({.padding = padding}, {std::move(next.child).expand()});
    } else if (next.title) {
        content = column({.gap = theme.spacing.sm, .padding = padding},
                         {row({std::move(next.title), spring()}), std::move(next.child).expand()});
    } else {
        content = column({.padding = padding}, {std::move(next.child).expand()});
    }
    if (next.clip || headed) {
        // The content lies inside the border, so its radius is smaller by the border's width: 8
        // with a border of 1 gives 7. Under a heading the top is square, as the round corners
        // there belong to the heading.
        content =
            view<ClipBox>({.radius = card.radius - card.borderWidth, .squareTop = headed, .child = std::move(content)});
    }
    // The border's width is added to the margin in whole pixels, so that the children don't cover
    // the line that paint draws.
    const int line = qRound(card.borderWidth);
    arrange({.padding =
                 Padding(margin_.left() + line, margin_.top() + line, margin_.right() + line, margin_.bottom() + line)},
            {std::move(heading), std::move(content).expand()});
    // The variant or the margin can change what paint draws even if the children stay the same.
    update();
}

void KCard::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const ThemeCard& card = theme.card;
    const QRectF box = rect().marginsRemoved(margin_);
    const QColor fill = variant_ == KCardVariant::headed       ? theme.colors.bgElevated
                        : variant_ == KCardVariant::standalone ? theme.colors.bgSurface
                                                               : QColor();
    paintBox(painter, box, fill, {}, 0, card.radius);
    // The whole round box is painted again in the heading's colour but clipped to the heading's
    // height, which gives the band round upper corners and a straight lower edge. Restoring the
    // painter drops the clip before the border is drawn over both fills.
    if (variant_ == KCardVariant::headed) {
        painter.save();
        painter.setClipRect(QRectF(box.left(), box.top(), box.width(), card.headingHeight + card.borderWidth));
        paintBox(painter, box, card.headingColor, {}, 0, card.radius);
        painter.restore();
    }
    paintBox(painter, box, {}, theme.colors.borderSubtle, card.borderWidth, card.radius);
}

// Without padding the child would lie over the card's round corners, hence the clip.
View plainCard(const ThemeTokens& theme, View child) {
    return view<KCard>(
        {.padding = Padding(0), .margin = Padding(theme.card.margin / 2), .clip = true, .child = std::move(child)});
}

}  // namespace quillo
