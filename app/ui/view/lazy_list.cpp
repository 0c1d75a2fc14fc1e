/*
 * Keeps widgets only for the rows in sight and places them by hand in the viewport. setProps()
 * works out where the rows begin, and arrange() fits the scroll bar to their total height; both
 * end in showRows(), which asks for the views of the visible indices and hands them to the child
 * views. Scrolling and resizing lead there again, and so do moves of the widgets above when the
 * list is shown whole. Row positions count from the top of the list, and the scroll bar's value
 * turns them into viewport positions.
 */
#include "app/ui/view/lazy_list.h"

#include <algorithm>

#include <QApplication>
#include <QEvent>
#include <QScrollBar>

namespace quillo {

LazyList::LazyList(QWidget* parent) : ScrollBase(parent), rows_(viewport()), focusGroup_(viewport()) {
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
}

void LazyList::setProps(Props next) {
    // Until the first painting, a rebuild that names no row must not lose the one asked for
    // earlier, since resizeEvent() still scrolls to it.
    if (!isSeen_ && !next.reveal) next.reveal = props_.reveal;
    const bool reveals = next.reveal && next.reveal != props_.reveal;
    const int before = top(props_.count);
    props_ = std::move(next);
    tops_.clear();
    if (props_.heightOf) {
        // One entry more than there are rows: the last is the total height, so top(index + 1) also
        // holds for the last row.
        tops_.reserve(std::size_t(props_.count) + 1);
        double sum = 0;
        for (int i = 0; i < props_.count; ++i) {
            // The running sum is rounded, not each height, so errors don't add up: three rows of
            // 10.4 begin at 0, 10 and 21 and end at 31.
            tops_.push_back(qRound(sum));
            sum += props_.heightOf(i);
        }
        tops_.push_back(qRound(sum));
    }
    if (top(props_.count) != before) updateGeometry();
    arrange();
    // Only after arrange(), because the scroll bar can't go beyond its range, and the old range
    // may end before the new row.
    if (reveals) revealRow();
}

void LazyList::revealRow() {
    if (props_.reveal && *props_.reveal >= 0 && *props_.reveal < props_.count) revealRow(*props_.reveal);
}

void LazyList::revealRow(int index) {
    const int begin = top(index);
    reveal(QRect(0, begin - verticalScrollBar()->value(), 1, top(index + 1) - begin));
}

bool LazyList::focusRowBeside(const QWidget* control, int step) {
    const auto& items = rows_.items();
    const auto from = std::find_if(items.begin(), items.end(), [&](const ChildViews::Item& item) {
        return item.widget == control || item.widget->isAncestorOf(control);
    });
    if (from == items.end()) return false;
    for (int index = int(from->place) + step; index >= 0 && index < props_.count; index += step) {
        // Scrolling runs showRows(), which makes the row's widget. The items are therefore looked
        // up anew for each index, and a row that can't take the focus is passed over.
        revealRow(index);
        for (const ChildViews::Item& item : rows_.items()) {
            if (int(item.place) != index || !(item.widget->focusPolicy() & Qt::TabFocus)) continue;
            item.widget->setFocus(step > 0 ? Qt::TabFocusReason : Qt::BacktabFocusReason);
            return true;
        }
    }
    return false;
}

QSize LazyList::sizeHint() const {
    const int height = top(props_.count);
    return {160, props_.whole ? height : std::min(height, 4000)};
}

/// Where a page scrolls around the list, something above it moves.
void LazyList::showEvent(QShowEvent* event) {
    ScrollBase::showEvent(event);
    if (!props_.whole) return;
    // The filter also sits on the list itself, but not on the window. Showing the list again does
    // no harm, as Qt keeps a filter only once per object.
    for (QWidget* above = this; !above->isWindow(); above = above->parentWidget()) above->installEventFilter(this);
    showRows();
}

bool LazyList::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Move || event->type() == QEvent::Resize) showRows();
    return ScrollBase::eventFilter(watched, event);
}

QRect LazyList::seenPart() const {
    QRect part = viewport()->rect();
    if (!props_.whole) return part;
    QPoint offset;
    for (const QWidget* below = viewport(); !below->isWindow() && below->parentWidget(); below = below->parentWidget()) {
        offset += below->pos();
        // The offset grows on the way up, so each ancestor's rectangle is brought into viewport
        // coordinates before it cuts the part down.
        part &= below->parentWidget()->rect().translated(-offset);
    }
    return part;
}

int LazyList::top(int index) const {
    return tops_.empty() ? qRound(index * props_.rowHeight) : tops_[std::size_t(index)];
}

int LazyList::rowAt(int y) const {
    if (tops_.empty()) return props_.rowHeight > 0 ? int(y / props_.rowHeight) : 0;
    // The last row that begins at or above y: with tops 0, 10, 21, 31, a y of 10 gives row 1.
    return int(std::upper_bound(tops_.begin(), tops_.end(), y) - tops_.begin()) - 1;
}

void LazyList::arrange() {
    QScrollBar* bar = verticalScrollBar();
    bar->setPageStep(viewport()->height());
    bar->setRange(0, std::max(0, top(props_.count) - viewport()->height()));
    showRows();
}

/// A new list gets its size only after its rows: until it is seen, it begins anew at the top.
void LazyList::resizeEvent(QResizeEvent*) {
    arrange();
    if (isSeen_ || !props_.reveal) return;
    verticalScrollBar()->setValue(0);
    revealRow();
}

bool LazyList::viewportEvent(QEvent* event) {
    isSeen_ |= event->type() == QEvent::Paint;
    if (event->type() == QEvent::LayoutRequest) return true;  // rows have the height that they are given
    return ScrollBase::viewportEvent(event);
}

void LazyList::showRows() {
    // Placing or making rows can bring events that lead back here; the flag ends such nested
    // calls.
    if (showing_ || !props_.row) return;
    showing_ = true;
    const int offset = verticalScrollBar()->value();
    const QRect part = seenPart();
    const int first = std::clamp(rowAt(offset + part.top()), 0, props_.count);
    // One row past the lower edge is included: at offset 0, with rows of 20 in a height of 200,
    // rowAt(200) is 10 and last is 11, so rows 0 to 10 are made.
    const int last = part.isEmpty() ? first : std::clamp(rowAt(offset + part.bottom() + 1) + 1, first, props_.count);

    // The row being typed into, and all while a button is down, stay wherever they scroll.
    const bool pressed = QApplication::mouseButtons() != Qt::NoButton;
    const QWidget* focus = QApplication::focusWidget();
    std::vector<int> indices;
    for (const ChildViews::Item& item : rows_.items()) {
        const int index = int(item.place);
        const bool held = pressed || (focus && (item.widget == focus || item.widget->isAncestorOf(focus)));
        // Held rows inside the visible range are added by the loop below, so no index occurs
        // twice.
        if (held && index < props_.count && (index < first || index >= last)) indices.push_back(index);
    }
    for (int index = first; index < last; ++index) indices.push_back(index);
    std::sort(indices.begin(), indices.end());

    Views views;
    for (const int index : indices) views.addAt(std::uint32_t(index), props_.row(index));
    rows_.update(std::move(views));
    for (const ChildViews::Item& item : rows_.items()) {
        const int begin = top(int(item.place));
        const int end = top(int(item.place) + 1);
        item.widget->setGeometry(0, begin - offset, viewport()->width(), end - begin);
    }
    showing_ = false;
}

}  // namespace quillo
