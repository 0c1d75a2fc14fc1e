/*
 * Measures the children of a widget and places them in a row, a column or a stack. Hints, limits
 * and size policy of a child become a Span for each axis; distribute() turns the spans along the
 * direction into sizes, and placeIn() fits a child across it. Widths are settled before heights,
 * since a height may depend on the width. The height asked for in advance and the final placing
 * use the same helpers, so that they agree. Measured sizes are kept until invalidate().
 */
#include "app/ui/view/flex_layout.h"

#include <algorithm>
#include <cmath>

#include <QAbstractScrollArea>
#include <QVarLengthArray>

namespace quillo {

namespace {

constexpr int kNoLimit = QWIDGETSIZE_MAX;

/// What one child wants along one axis.
struct Span {
    int hint = 0;
    int minimum = 0;
    int maximum = kNoLimit;
    int expand = 0;
    int size = 0;
};

using Spans = QVarLengthArray<Span, 32>;

// Joins what the widget wants with what its description asks for, where a negative number means
// not given. A fixed size overrules the hint and the widget's own limits. Fixed 100 with atLeast
// 60 prefers 100 and may shrink to 60; without atLeast it can't shrink.
Span spanOf(int hint, int minimum, int maximum, int fixed, int atLeast, int atMost) {
    if (fixed >= 0) return {fixed, atLeast >= 0 ? std::min(fixed, atLeast) : fixed, fixed};
    // Replaces the widget's own minimum, even by a smaller one, whereas atMost can only lower the
    // maximum.
    if (atLeast >= 0) minimum = atLeast;
    if (atMost >= 0) maximum = std::min(maximum, atMost);
    // The minimum wins over a smaller maximum. Without this the bounds of the clamp could be the
    // wrong way round, which std::clamp doesn't allow.
    maximum = std::max(maximum, minimum);
    return {std::clamp(hint, minimum, maximum), minimum, maximum};
}

Span widthOf(const ChildViews::Item& item) {
    const QWidget& widget = *item.widget;
    const ItemLayout& layout = item.layout;
    const int hint = widget.sizeHint().width();
    const bool shrinks = widget.sizePolicy().horizontalPolicy() & QSizePolicy::ShrinkFlag;
    // A widget whose policy doesn't let it shrink has its hint as minimum.
    const int minimum = std::max(widget.minimumWidth(), shrinks ? widget.minimumSizeHint().width() : hint);
    return spanOf(hint, minimum, widget.maximumWidth(), layout.width, layout.minWidth, layout.maxWidth);
}

Span heightOf(const ChildViews::Item& item, int width) {
    const QWidget& widget = *item.widget;
    const ItemLayout& layout = item.layout;
    int hint = widget.sizeHint().height();
    int minimum = 0;
    // A negative width means that it isn't known yet; then the plain hints have to do.
    if (width >= 0 && widget.hasHeightForWidth()) {
        minimum = hint = std::max(0, widget.heightForWidth(width));
        // Text that wraps needs its whole height, so the minimum is normally the hint. A nested
        // FlexLayout can tell how far its own children shrink, and a scroll area can do with any
        // height.
        if (const auto* const content = dynamic_cast<const FlexLayout*>(widget.layout()))
            minimum = std::min(hint, content->minimumHeightForWidth(width));
        else if (qobject_cast<const QAbstractScrollArea*>(&widget))
            minimum = 0;
    } else {
        const bool shrinks = widget.sizePolicy().verticalPolicy() & QSizePolicy::ShrinkFlag;
        minimum = shrinks ? widget.minimumSizeHint().height() : hint;
    }
    minimum = std::max(minimum, widget.minimumHeight());
    return spanOf(hint, minimum, widget.maximumHeight(), layout.height, layout.minHeight, layout.maxHeight);
}

/// Parts a length by weights, in whole pixels that sum up exactly.
template <class Weight, class Give>
void share(Spans& spans, double length, Weight weight, Give give) {
    double total = 0;
    for (const Span& span : spans) total += weight(span);
    if (total <= 0) return;
    double exact = 0;
    double given = 0;
    for (Span& span : spans) {
        // Rounds the running sum, not each part, so that no pixel is lost or added. A length of 10
        // by three equal weights has the sums 3.33, 6.67 and 10, rounded 3, 7 and 10, which gives
        // the parts 3, 4 and 3.
        exact += length * weight(span) / total;
        const double part = std::round(exact) - given;
        given += part;
        if (weight(span) > 0) give(span, int(part));
    }
}

void shrink(Spans& spans, int missing) {
    const auto spare = [](const Span& span) { return double(span.size - span.minimum); };
    double most = 0;
    for (const Span& span : spans) most += spare(span);
    // Each gives in proportion to what it has above its minimum. Sizes 100 and 60 with minimums of
    // 40 that miss 40 in all give 30 and 10. No more is taken than there is to spare, so if even
    // the minimums don't fit, the children run over.
    share(spans, std::min(double(missing), most), spare, [](Span& span, int part) { span.size -= part; });
}

/// Those whose share breaks one of their limits take the limit, and the others share what is then left:
/// first the limits that weigh more, since they may put the others right.
void expand(Spans& spans, int room) {
    const auto open = [](const Span& span) { return double(span.expand); };
    while (true) {
        double left = room;
        for (const Span& span : spans) left -= span.expand > 0 ? 0 : span.size;
        share(spans, left, open, [](Span& span, int part) { span.size = part; });
        // The sum by which the limits would change the shares. Take a room of 300 and two equal
        // weights, one with a maximum of 50, the other with a minimum of 200. The shares are 150
        // each and the sum is -100 + 50 = -50, so only the maximum is fixed now. The other then
        // gets 250; fixing both at once would have left 50 unused.
        int broken = 0;
        for (const Span& span : spans) {
            if (span.expand > 0) broken += std::clamp(span.size, span.minimum, span.maximum) - span.size;
        }
        bool settled = true;
        for (Span& span : spans) {
            const int size = std::clamp(span.size, span.minimum, span.maximum);
            if (span.expand <= 0 || size == span.size || (broken > 0 && size < span.size) ||
                (broken < 0 && size > span.size))
                continue;
            span.size = size;
            // No longer shares from here on. Each round that doesn't settle fixes at least one
            // span, so the loop ends.
            span.expand = 0;
            settled = false;
        }
        if (settled) return;
    }
}

void distribute(Spans& spans, int room) {
    int wished = 0;
    bool expands = false;
    for (Span& span : spans) {
        // An expanding child counts with its minimum, so its hint doesn't force the others to
        // shrink.
        span.size = span.expand > 0 ? span.minimum : span.hint;
        wished += span.size;
        expands = expands || span.expand > 0;
    }
    if (wished > room) shrink(spans, wished - room);
    else if (expands) expand(spans, room);
}

struct Place {
    int offset = 0;
    int size = 0;
};

Place placeIn(int room, const Span& span, Align align) {
    // The minimum wins over the room, so a child may stick out; it then starts at offset 0 unless
    // something is left over.
    const int size = std::max(span.minimum, std::min(room, align == Align::Stretch ? span.maximum : span.hint));
    const int left = std::max(0, room - size);
    // Whatever is neither Start nor End is centred, also a stretched child that its maximum stops:
    // 100 wide in a room of 300 it stands at 100.
    return {align == Align::Start ? 0 : align == Align::End ? left : left / 2, size};
}

Align across(const ChildViews::Item& item, const Arrangement& arrangement) {
    const Align align = item.layout.align == Align::Auto ? arrangement.align : item.layout.align;
    if (align != Align::Auto) return align;
    // Nobody gave an alignment, so the size policy decides: a child that can grow across the
    // direction is stretched. A stack looks at the horizontal policy, like a column.
    const QSizePolicy policy = item.widget->sizePolicy();
    const bool row = arrangement.direction == Direction::Row;
    const bool grows = (row ? policy.verticalPolicy() : policy.horizontalPolicy()) & QSizePolicy::GrowFlag;
    return grows ? Align::Stretch : row ? Align::Center : Align::Start;
}

}  // namespace

FlexLayout::FlexLayout(QWidget* parent, Arrangement arrangement)
    : QLayout(parent), arrangement_(arrangement), children_(parent) {
    setContentsMargins(0, 0, 0, 0);
}

void FlexLayout::setArrangement(const Arrangement& arrangement) {
    if (arrangement_ == arrangement) return;
    arrangement_ = arrangement;
    invalidate();
}

void FlexLayout::setChildren(Views children) {
    // New props alone don't count as a change here. A child that wants another size because of
    // them has to call updateGeometry(), as Space does.
    if (children_.update(std::move(children))) invalidate();
}

void FlexLayout::invalidate() {
    // Both caches rest on the children's hints and on the arrangement, so they go together.
    measures_.reset();
    heights_ = {};
    QLayout::invalidate();
}

QSize FlexLayout::paddingSize() const {
    const QMargins margins = arrangement_.padding.margins();
    return {margins.left() + margins.right(), margins.top() + margins.bottom()};
}

const FlexLayout::Measures& FlexLayout::measures() const {
    if (measures_) return *measures_;
    Measures all{{0, 0}, {0, 0}, false};
    const auto join = [&](QSize& sum, int width, int height) {
        switch (arrangement_.direction) {
            case Direction::Row: sum = {sum.width() + width, std::max(sum.height(), height)}; break;
            case Direction::Column: sum = {std::max(sum.width(), width), sum.height() + height}; break;
            case Direction::Stack: sum = sum.expandedTo({width, height}); break;
        }
    };
    for (const ChildViews::Item& item : children_.items()) {
        const Span width = widthOf(item);
        const Span height = heightOf(item, -1);
        // A child with a fixed height doesn't depend on its width, whatever the widget says.
        all.heightForWidth = all.heightForWidth || (item.layout.height < 0 && item.widget->hasHeightForWidth());
        join(all.hint, width.hint, height.hint);
        join(all.minimum, width.minimum, height.minimum);
    }
    // One gap fewer than there are children, and none for an empty box. The gap is rounded before
    // it is multiplied, as in setGeometry(): 7.5 between four children makes 3 * 8 = 24.
    const int gaps = std::max(0, int(children_.items().size()) - 1) * qRound(arrangement_.gap);
    QSize extra = paddingSize();
    if (arrangement_.direction == Direction::Row) extra.rwidth() += gaps;
    if (arrangement_.direction == Direction::Column) extra.rheight() += gaps;
    all.hint += extra;
    all.minimum += extra;
    return measures_.emplace(all);
}

QSize FlexLayout::sizeHint() const { return measures().hint; }
QSize FlexLayout::minimumSize() const { return measures().minimum; }
bool FlexLayout::hasHeightForWidth() const { return measures().heightForWidth; }

namespace {

Spans widthsFor(const std::vector<ChildViews::Item>& items, int room) {
    Spans widths;
    for (const ChildViews::Item& item : items) {
        Span& span = widths.emplace_back(widthOf(item));
        // A fixed width takes no share of the room that is left.
        span.expand = item.layout.width >= 0 ? 0 : item.layout.expand;
    }
    distribute(widths, room);
    return widths;
}

}  // namespace

const FlexLayout::Heights& FlexLayout::heightsFor(int width) const {
    // Keeps the answer for one width at a time; another width replaces it.
    if (heights_.width == width) return heights_;
    const auto& items = children_.items();
    const QSize padding = paddingSize();
    const int room = std::max(0, width - padding.width());
    const int gaps = qRound(arrangement_.gap) * std::max(0, int(items.size()) - 1);
    const bool isRow = arrangement_.direction == Direction::Row, isColumn = arrangement_.direction == Direction::Column;
    const Spans widths = isRow ? widthsFor(items, room - gaps) : Spans();
    Heights heights{.width = width};
    for (std::size_t i = 0; i < items.size(); ++i) {
        // In a row the width of a child depends on its neighbours, so all are shared out
        // beforehand. In a column or stack each child gets its width by itself.
        const int own = isRow ? widths[qsizetype(i)].size : placeIn(room, widthOf(items[i]), across(items[i], arrangement_)).size;
        const Span part = heightOf(items[i], own);
        // Heights add up in a column; elsewhere the tallest child counts.
        heights.hint = isColumn ? heights.hint + part.hint : std::max(heights.hint, part.hint);
        heights.minimum = isColumn ? heights.minimum + part.minimum : std::max(heights.minimum, part.minimum);
    }
    const int around = padding.height() + (isColumn ? gaps : 0);
    heights.hint += around;
    heights.minimum += around;
    return heights_ = heights;
}

void FlexLayout::setGeometry(const QRect& rect) {
    QLayout::setGeometry(rect);
    const auto& items = children_.items();
    const QRect room = rect.marginsRemoved(arrangement_.padding.margins());
    const int gap = qRound(arrangement_.gap);
    const int gaps = gap * std::max(0, int(items.size()) - 1);

    if (arrangement_.direction == Direction::Stack) {
        for (const ChildViews::Item& item : items) {
            const Align align = across(item, arrangement_);
            const Place x = placeIn(room.width(), widthOf(item), align);
            // Uses the width just found, since the height may follow from it. One alignment serves
            // both axes.
            const Place y = placeIn(room.height(), heightOf(item, x.size), align);
            item.widget->setGeometry(room.x() + x.offset, room.y() + y.offset, x.size, y.size);
        }
        return;
    }

    const bool row = arrangement_.direction == Direction::Row;
    Spans spans;
    if (row) {
        spans = widthsFor(items, room.width() - gaps);
    } else {
        for (const ChildViews::Item& item : items) {
            // The width across the column comes first, because the height to distribute is
            // measured for it.
            const int width = placeIn(room.width(), widthOf(item), across(item, arrangement_)).size;
            Span& span = spans.emplace_back(heightOf(item, width));
            span.expand = item.layout.height >= 0 ? 0 : item.layout.expand;
        }
        distribute(spans, room.height() - gaps);
    }

    int used = gaps;
    for (const Span& span : spans) used += span.size;
    // Room is left when no child expands or when limits stop those that do. Of 300 with 180 used,
    // End starts at 120 and Center at 60. When the children don't fit this is 0, and they run over
    // the far end.
    const int left = std::max(0, (row ? room.width() : room.height()) - used);
    int at = (row ? room.x() : room.y()) + (arrangement_.pack == Align::End      ? left
                                            : arrangement_.pack == Align::Center ? left / 2
                                                                                 : 0);
    for (std::size_t i = 0; i < items.size(); ++i) {
        const ChildViews::Item& item = items[i];
        const int size = spans[qsizetype(i)].size;
        const Align align = across(item, arrangement_);
        if (row) {
            // Measured again for the final width, which may differ from the hint after shrinking
            // or expanding.
            const Place y = placeIn(room.height(), heightOf(item, size), align);
            item.widget->setGeometry(at, room.y() + y.offset, size, y.size);
        } else {
            const Place x = placeIn(room.width(), widthOf(item), align);
            item.widget->setGeometry(room.x() + x.offset, at, x.size, size);
        }
        at += size + gap;
    }
}

}  // namespace quillo
