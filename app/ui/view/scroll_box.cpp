/*
 * Shows one child in a viewport that scrolls along one axis, and scrolls controls into sight when
 * they take the focus. A rebuild passes through setProps() to the child; a change of size or a
 * layout request leads to arrange(), which sizes the child and sets the bar's range, then to
 * place(), which moves the child. The scroll bars hold the position, so reveal() and the wheel
 * just set a bar's value, and scrollContentsBy() moves the child after it.
 */
#include "app/ui/view/scroll_box.h"

#include <QEvent>
#include <QPainter>
#include <QScrollBar>
#include <QWheelEvent>

#include "app/ui/view/child_views.h"

namespace quillo {

ScrollBase::ScrollBase(QWidget* parent) : QAbstractScrollArea(parent) {
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::NoFocus);
    viewport()->setAutoFillBackground(false);
    verticalScrollBar()->setSingleStep(20);
    horizontalScrollBar()->setSingleStep(20);
}

bool ScrollBase::focusNextPrevChild(bool next) {
    if (!QWidget::focusNextPrevChild(next)) return false;
    const QWidget* focus = focusWidget();
    // focusWidget() remembers the last child that was given the focus even when the focus has
    // since gone elsewhere, hence hasFocus().
    if (focus && focus->hasFocus() && viewport()->isAncestorOf(focus)) {
        reveal(QRect(focus->mapTo(viewport(), QPoint()), focus->size()).adjusted(-8, -8, 8, 8));
    }
    return true;
}

// Moves each bar by the least that shows the area. With 100 pixels of room, an area from 90 to 130
// adds 30 to the value; one that starts at -20 takes 20 off. An area larger than the room is lined
// up by its start.
void ScrollBase::reveal(const QRect& area) {
    const auto move = [](QScrollBar* bar, int begin, int end, int room) {
        if (begin < 0 || end - begin > room) bar->setValue(bar->value() + begin);
        else if (end > room) bar->setValue(bar->value() + end - room);
    };
    // QRect::bottom() and right() name the last pixel inside, so 1 is added to get the end.
    move(verticalScrollBar(), area.top(), area.bottom() + 1, viewport()->height());
    move(horizontalScrollBar(), area.left(), area.right() + 1, viewport()->width());
}

// Goes from the innermost scroller outwards and maps the control anew for each, since the scroller
// before may have moved it.
void bringIntoSight(const QWidget* control) {
    for (QWidget* above = control->parentWidget(); above && !above->isWindow(); above = above->parentWidget()) {
        auto* const scroller = dynamic_cast<ScrollBase*>(above);
        if (!scroller || !scroller->viewport()->isAncestorOf(control)) continue;
        const QPoint corner = control->mapTo(scroller->viewport(), QPoint());
        scroller->reveal(QRect(corner, control->size()).adjusted(-8, -8, 8, 8));
    }
}

// The search starts at the focused widget itself, so a list that holds the focus is its own
// answer. It ends at the panel, which isAncestorOf() has shown to lie above.
QWidget* listWithFocus(QWidget* panel) {
    QWidget* const focus = panel->window()->focusWidget();
    if (!focus || !panel->isAncestorOf(focus)) return panel;
    for (QWidget* above = focus; above != panel; above = above->parentWidget())
        if (dynamic_cast<ScrollBase*>(above)) return above;
    return panel;
}

namespace {

/// Lies over a strip that is cut.
class FadingEdges final : public QWidget {
public:
    // Clicks must reach the buttons under the fade.
    explicit FadingEdges(QWidget* parent) : QWidget(parent) { setAttribute(Qt::WA_TransparentForMouseEvents); }

    void fadeInto(const QColor& ground, bool left, bool right) {
        setVisible(left || right);
        raise();
        ground_ = ground;
        left_ = left;
        right_ = right;
        update();
    }

protected:
    void paintEvent(QPaintEvent*) override {
        constexpr int kWidth = 16;
        QPainter painter(this);
        // Runs from solid at the edge to clear further in. At a width of 100 the right side goes
        // from 100 to 84, so the rectangle starts at the smaller number.
        const auto fade = [&](int from, int to) {
            QLinearGradient gradient(from, 0, to, 0);
            QColor clear = ground_;
            clear.setAlpha(0);
            gradient.setColorAt(0, ground_);
            gradient.setColorAt(1, clear);
            painter.fillRect(QRect(std::min(from, to), 0, kWidth, height()), gradient);
        };
        if (left_) fade(0, kWidth);
        if (right_) fade(width(), width() - kWidth);
    }

private:
    QColor ground_;
    bool left_ = false;
    bool right_ = false;
};

class ScrollBox final : public ScrollBase {
public:
    struct Props {
        ScrollAxis axis = ScrollAxis::Vertical;
        View child;
        QColor ground = {};
    };

    explicit ScrollBox(QWidget* parent) : ScrollBase(parent), child_(viewport()) {}

    void setProps(Props next) {
        // The first call may bring the axis that is already the default; the empty child list
        // makes it set the bar policies all the same.
        if (std::exchange(axis_, next.axis) != next.axis || child_.items().empty()) {
            const bool vertical = axis_ == ScrollAxis::Vertical;
            setVerticalScrollBarPolicy(vertical ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff);
            setHorizontalScrollBarPolicy(vertical ? Qt::ScrollBarAlwaysOff : Qt::ScrollBarAsNeeded);
        }
        ground_ = next.ground;
        Views children;
        children.add(std::move(next.child));
        if (child_.update(std::move(children))) {
            updateGeometry();
            arrange();
        }
    }

    QSize sizeHint() const override { return content() ? content()->sizeHint() : QSize(0, 0); }
    bool hasHeightForWidth() const override {
        return axis_ == ScrollAxis::Vertical && content() && content()->hasHeightForWidth();
    }
    // Needs content; hasHeightForWidth() is false without it.
    int heightForWidth(int width) const override { return content()->heightForWidth(width); }
    // Along the axis the box may shrink to nothing, because the rest can be scrolled to; across it
    // the child's own minimum holds.
    QSize minimumSizeHint() const override {
        if (!content()) return {0, 0};
        const QSize least = content()->minimumSizeHint();
        return axis_ == ScrollAxis::Vertical ? QSize(least.width(), 0) : QSize(0, least.height());
    }

protected:
    void resizeEvent(QResizeEvent*) override {
        // A bar would cover half of a strip of buttons; the wheel and the keyboard move that.
        constexpr int kStripHeight = 40;
        // height() is that of the whole area, bar included, so showing the bar doesn't alter the
        // choice. The policy comes first, as it decides the room that arrange() finds.
        if (axis_ == ScrollAxis::Horizontal)
            setHorizontalScrollBarPolicy(height() <= kStripHeight ? Qt::ScrollBarAlwaysOff : Qt::ScrollBarAsNeeded);
        arrange();
    }
    void showEvent(QShowEvent*) override { arrange(); }
    // The distances are not needed: place() reads the bars' values afresh.
    void scrollContentsBy(int, int) override { place(); }

    // The content asks for another size.
    bool viewportEvent(QEvent* event) override {
        if (event->type() == QEvent::LayoutRequest) {
            updateGeometry();
            arrange();
        }
        return ScrollBase::viewportEvent(event);
    }

    // A strip that only scrolls sideways takes the wheel's one direction.
    void wheelEvent(QWheelEvent* event) override {
        if (axis_ == ScrollAxis::Horizontal && event->angleDelta().x() == 0) {
            QScrollBar* bar = horizontalScrollBar();
            // With nothing to scroll, the event is left to the parent, so a list around the strip
            // can still move.
            if (bar->maximum() == 0) return event->ignore();
            // A wheel step of 120 moves the strip by 60 pixels.
            bar->setValue(bar->value() - event->angleDelta().y() * 60 / 120);
            return event->accept();
        }
        ScrollBase::wheelEvent(event);
    }

private:
    QWidget* content() const { return child_.items().empty() ? nullptr : child_.items().front().widget; }

    // Never smaller than the room. In a vertical room of 300 by 200, a child that wants a height
    // of 500 gets 300 by 500, and one that wants 120 gets 300 by 200. Needs content.
    QSize wishedSize(const QSize& room) const {
        const QWidget* widget = content();
        if (axis_ == ScrollAxis::Horizontal) return {std::max(room.width(), widget->sizeHint().width()), room.height()};
        const int height =
            widget->hasHeightForWidth() ? widget->heightForWidth(room.width()) : widget->sizeHint().height();
        return {room.width(), std::max(room.height(), height)};
    }

    void arrange() {
        if (!content()) return;
        const bool vertical = axis_ == ScrollAxis::Vertical;
        QScrollBar* bar = vertical ? verticalScrollBar() : horizontalScrollBar();
        // Showing the bar narrows the viewport, which calls this again.
        const QSize room = viewport()->size();
        const QSize size = wishedSize(room);
        content()->resize(size);
        bar->setPageStep(vertical ? room.height() : room.width());
        // A child 500 high in a room of 200 gives a range of 0 to 300. If it just fits, the
        // maximum is 0 and an as-needed bar stays hidden.
        bar->setRange(0, vertical ? size.height() - room.height() : size.width() - room.width());
        // A new range moves the child by itself only if it changes the bar's value, so this call
        // covers the rest.
        place();
    }

    void place() {
        if (!content()) return;
        const QScrollBar* const bar = horizontalScrollBar();
        content()->move(-bar->value(), -verticalScrollBar()->value());
        if (!ground_.isValid()) return;
        // A child of the box and not of the content, so it stays put while the content moves
        // beneath it.
        if (!edges_) edges_ = new FadingEdges(this);
        edges_->setGeometry(rect());
        edges_->fadeInto(ground_, bar->value() > 0, bar->value() < bar->maximum());
    }

    ScrollAxis axis_ = ScrollAxis::Vertical;
    ChildViews child_;
    QColor ground_;
    FadingEdges* edges_ = nullptr;
};

}  // namespace

View scrolling(ScrollAxis axis, View child, QColor ground) {
    return view<ScrollBox>({axis, std::move(child), std::move(ground)});
}
View scrolling(View child) { return scrolling(ScrollAxis::Vertical, std::move(child)); }

}  // namespace quillo
