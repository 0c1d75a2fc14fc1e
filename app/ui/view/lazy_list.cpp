#include "app/ui/view/lazy_list.h"

#include <algorithm>

#include <QApplication>
#include <QEvent>
#include <QScrollBar>

namespace quillo {

LazyList::LazyList(QWidget* parent) : ScrollBase(parent), rows_(viewport()) {
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
}

void LazyList::setProps(Props next) {
    const bool reveals = next.reveal && next.reveal != props_.reveal;
    const int before = top(props_.count);
    props_ = std::move(next);
    tops_.clear();
    if (props_.heightOf) {
        tops_.reserve(std::size_t(props_.count) + 1);
        double sum = 0;
        for (int i = 0; i < props_.count; ++i) {
            tops_.push_back(qRound(sum));
            sum += props_.heightOf(i);
        }
        tops_.push_back(qRound(sum));
    }
    if (top(props_.count) != before) updateGeometry();
    arrange();
    if (reveals && *props_.reveal >= 0 && *props_.reveal < props_.count) {
        const int begin = top(*props_.reveal);
        reveal(QRect(0, begin - verticalScrollBar()->value(), 1, top(*props_.reveal + 1) - begin));
    }
}

QSize LazyList::sizeHint() const { return {160, std::min(top(props_.count), 4000)}; }

int LazyList::top(int index) const {
    return tops_.empty() ? qRound(index * props_.rowHeight) : tops_[std::size_t(index)];
}

int LazyList::rowAt(int y) const {
    if (tops_.empty()) return props_.rowHeight > 0 ? int(y / props_.rowHeight) : 0;
    return int(std::upper_bound(tops_.begin(), tops_.end(), y) - tops_.begin()) - 1;
}

void LazyList::arrange() {
    QScrollBar* bar = verticalScrollBar();
    bar->setPageStep(viewport()->height());
    bar->setRange(0, std::max(0, top(props_.count) - viewport()->height()));
    showRows();
}

bool LazyList::viewportEvent(QEvent* event) {
    if (event->type() == QEvent::LayoutRequest) return true;  // rows have the height that they are given
    return ScrollBase::viewportEvent(event);
}

void LazyList::showRows() {
    if (showing_ || !props_.row) return;
    showing_ = true;
    const int offset = verticalScrollBar()->value();
    const int first = std::clamp(rowAt(offset), 0, props_.count);
    const int last = std::clamp(rowAt(offset + viewport()->height()) + 1, first, props_.count);

    // The row being typed into, and all while a button is down, stay wherever they scroll.
    const bool pressed = QApplication::mouseButtons() != Qt::NoButton;
    const QWidget* focus = QApplication::focusWidget();
    std::vector<int> indices;
    for (const ChildViews::Item& item : rows_.items()) {
        const int index = int(item.place);
        const bool held = pressed || (focus && (item.widget == focus || item.widget->isAncestorOf(focus)));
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
