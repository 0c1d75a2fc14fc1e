/*
 * Turns calls such as row() and spring() into view descriptions, and paints the background of a
 * box. Rows, columns and stacks share one widget, Box, which hands spacing and children to its
 * FlexLayout and keeps the style for painting. Fixed and stretching gaps share Space, which paints
 * nothing.
 */
#include "app/ui/view/boxes.h"

#include <QPainter>

namespace quillo {

namespace {

class Box final : public QWidget {
public:
    struct Props {
        Direction direction = Direction::Column;
        BoxStyle style;
        Views children;
    };

    explicit Box(QWidget* parent) : QWidget(parent), layout_(new FlexLayout(this)) {}

    void setProps(Props next) {
        const BoxStyle& style = next.style;
        layout_->setArrangement({next.direction, style.gap, style.padding, style.pack, style.align});
        layout_->setChildren(std::move(next.children));
        // The children are passed on before this return, since they can differ while the style is
        // the same.
        if (style_ == style) return;
        style_ = style;
        update();
    }

protected:
    void paintEvent(QPaintEvent*) override {
        if (!style_.fill.isValid() && !style_.border.isValid()) return;
        QPainter painter(this);
        paintBox(painter, rect(), style_.fill, style_.border, style_.borderWidth, style_.radius);
    }

private:
    FlexLayout* layout_;
    BoxStyle style_;
};

class Space final : public QWidget {
public:
    struct Props {
        int size = 0;
    };
    explicit Space(QWidget* parent) : QWidget(parent) {}
    void setProps(Props next) {
        // The layout has to measure again only when the size really differs.
        if (std::exchange(size_, next.size) != next.size) updateGeometry();
    }
    QSize sizeHint() const override { return {size_, size_}; }
    // A gap may shrink to nothing when room is short, before its neighbours have to go below their
    // minimum.
    QSize minimumSizeHint() const override { return {0, 0}; }

private:
    int size_ = 0;
};

View box(Direction direction, BoxStyle style, Views children) {
    return view<Box>({direction, style, std::move(children)});
}

}  // namespace

View row(BoxStyle style, Views children) { return box(Direction::Row, style, std::move(children)); }
View row(Views children) { return row({}, std::move(children)); }
View column(BoxStyle style, Views children) { return box(Direction::Column, style, std::move(children)); }
View column(Views children) { return column({}, std::move(children)); }
View stack(BoxStyle style, Views children) { return box(Direction::Stack, style, std::move(children)); }
View stack(Views children) { return stack({}, std::move(children)); }
View space(double pixels) { return view<Space>({qRound(pixels)}); }
// Size 0 and a share in the expansion: it takes part only in room that is left.
View spring() { return view<Space>().expand(); }

void paintBox(QPainter& painter, const QRectF& rect, const QColor& fill, const QColor& border, double borderWidth,
              double radius) {
    const bool outlined = border.isValid() && border.alpha() > 0 && borderWidth > 0;
    const bool filled = fill.isValid() && fill.alpha() > 0;
    if (!outlined && !filled) return;
    // A plain rectangle needs neither pen nor path.
    if (!outlined && radius <= 0) {
        painter.fillRect(rect, fill);
        return;
    }
    // A pen paints half its width to each side of the path. With a border of 2 the path moves in
    // by 1, so the outline covers 0 to 2 and stays inside. A radius of 8 becomes 7 on the path,
    // which keeps the outer edge at 8.
    const double inset = outlined ? borderWidth / 2 : 0;
    painter.setRenderHint(QPainter::Antialiasing, radius > 0);
    painter.setPen(outlined ? QPen(border, borderWidth, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin) : Qt::NoPen);
    painter.setBrush(filled ? QBrush(fill) : Qt::NoBrush);
    const double corner = std::max(0.0, radius - inset);
    painter.drawRoundedRect(rect.adjusted(inset, inset, -inset, -inset), corner, corner);
}

}  // namespace quillo
