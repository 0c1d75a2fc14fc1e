/*
 * Lists a menu's lines, tracks the current one and opens a submenu as a second KMenuBox beside it.
 * Pointer and keys both end in setCurrent, which describes the rows again with the new highlight,
 * and in choose, which opens a submenu or runs the line's action. Submenus pass their choices and
 * hovering up through onChosen and onHover, so the owner deals with the outermost box alone. Keys
 * take the opposite way, from the outer box down to the submenu that has a current line.
 */
#include "app/ui/kit/menu_box.h"

#include <algorithm>

#include <QKeyEvent>
#include <QPainter>

#include "app/ui/kit/shadow.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

KMenuBox::KMenuBox(QWidget* parent) : KContainer(parent) {
    new KShadow(this);
    pointing_.setSingleShot(true);
    pointing_.setInterval(200);
    connect(&pointing_, &QTimer::timeout, this, [this] {
        // Runs once the pointer has rested for 200 ms, as each newly entered row starts the timer
        // again. For a row without a submenu, openBeside just closes the one that was open.
        if (current_ != besideOf_) openBeside(current_);
    });
}

// The submenu is a sibling and not a child of this box, so it has to be taken down explicitly.
KMenuBox::~KMenuBox() { closeBeside(); }

void KMenuBox::setItems(std::vector<KMenuItem> items) {
    items_ = std::move(items);
    current_ = std::min(current_, int(items_.size()) - 1);
    describe();
}

void KMenuBox::describe() {
    const ThemeTokens& theme = this->theme();
    // One icon or mark is enough to give the column to every row, so that the labels line up.
    const bool iconColumn =
        std::any_of(items_.begin(), items_.end(), [](const KMenuItem& item) { return item.icon || item.marked; });
    Views rows = each(items_, [&](const KMenuItem& item, int index) {
        return view<KMenuRow>({.item = item,
                               .current = index == current_,
                               .iconColumn = iconColumn,
                               .onTap = [this, index] { choose(index); },
                               .onHover =
                                   [this, index] {
                                       setCurrent(index);
                                       pointing_.start();
                                   }});
    });
    arrange({.padding = Padding(theme.spacing.xs)}, {scrolling(column({std::move(rows)})).expand()});
    refresh();
}

QSize KMenuBox::sizeHint() const {
    const QSize content = KContainer::sizeHint();
    return {std::max(content.width(), qRound(leastWidth_.value_or(theme().sizes.rackNarrow))), content.height()};
}

void KMenuBox::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    paintBox(painter, rect(), theme.colors.bgPanel, theme.colors.border, theme.card.borderWidth, theme.card.radius);
}

void KMenuBox::resizeEvent(QResizeEvent* event) {
    KContainer::resizeEvent(event);
    // A submenu was placed by the old position of its row, so it doesn't outlast a change of size.
    closeBeside();
}

void KMenuBox::chooseFirst() {
    current_ = -1;
    move(1);
}

void KMenuBox::setCurrent(int index) {
    if (current_ == index) return;
    current_ = index;
    describe();
}

// Relies on one KMenuRow per item, separators included, in the items' order. An index past the end
// gives null.
QWidget* KMenuBox::rowAt(int index) const { return index < 0 ? nullptr : findChildren<KMenuRow*>().value(index); }

void KMenuBox::move(int step) {
    const int count = int(items_.size());
    // Going up with no current line has to reach the last one: from 0 with five items, (0 - 1 + 5)
    // % 5 = 4, while starting at -1 would give 3.
    int index = current_ < 0 && step < 0 ? 0 : current_;
    // Tries each line once at most, so a menu without an enabled line ends the loop and changes
    // nothing.
    for (int i = 0; i < count; ++i) {
        index = (index + step + count) % count;
        if (!items_[std::size_t(index)].enabled()) continue;
        setCurrent(index);
        closeBeside();
        QWidget* row = rowAt(index);
        for (QWidget* above = row->parentWidget(); above && above != this; above = above->parentWidget()) {
            auto* scroller = dynamic_cast<ScrollBase*>(above);
            if (scroller) scroller->reveal(QRect(row->mapTo(scroller->viewport(), QPoint()), row->size()));
        }
        return;
    }
}

void KMenuBox::moveToLetter(const QString& letter) {
    const int count = int(items_.size());
    // Starts after the current line and comes to it last, so typing the same letter again walks
    // through the matching lines.
    for (int i = 1; i <= count; ++i) {
        const int index = (current_ + i + count) % count;
        const KMenuItem& item = items_[std::size_t(index)];
        if (!item.enabled() || !item.label.startsWith(letter, Qt::CaseInsensitive)) continue;
        // Steps back by one so that move lands on this line, which is known to be enabled, and
        // also scrolls it into view.
        current_ = index - 1;
        return move(1);
    }
}

void KMenuBox::choose(int index) {
    if (index < 0 || !items_[std::size_t(index)].enabled()) return;
    if (!items_[std::size_t(index)].items.empty()) {
        if (besideOf_ != index) openBeside(index);
        return;
    }
    // Copied first, because onChosen closes the menu and the action must not depend on items_
    // after that.
    const Callback<void()> action = items_[std::size_t(index)].onTap;
    onChosen();
    action();
}

void KMenuBox::closeBeside() {
    pointing_.stop();
    besideOf_ = -1;
    if (!beside_) return;
    beside_->hide();
    beside_->deleteLater();
    beside_.clear();
}

void KMenuBox::openBeside(int index) {
    closeBeside();
    const QWidget* row = rowAt(index);
    if (!row || items_[std::size_t(index)].items.empty()) return;
    besideOf_ = index;
    // Shares this box's parent, since a child widget would be clipped to this box's bounds.
    beside_ = new KMenuBox(parentWidget());
    beside_->setItems(items_[std::size_t(index)].items);
    beside_->onChosen = [this] { onChosen(); };
    beside_->onHover = [this, index](bool here) {
        if (here) {
            // On its way into the submenu the pointer may cross other rows; this makes the owning
            // row current again and stops the timer that would replace the submenu.
            setCurrent(index);
            pointing_.stop();
        }
        onHover(here);
    };
    const int edge = qRound(theme().spacing.xs);
    // Raised by the box's padding, so that the submenu's first line is level with the row it
    // belongs to.
    const int top = row->mapTo(parentWidget(), QPoint()).y() - edge;
    const QSize size = beside_->sizeHint();
    // Flips when the right side lacks room: with this box ending at 650, a submenu 200 wide
    // doesn't fit into 800, so it goes to the left.
    const bool toLeft = geometry().right() + size.width() > parentWidget()->width();
    const QPoint corner(toLeft ? x() + edge : geometry().right() - edge, top);
    beside_->setGeometry(placeMenu(parentWidget()->size(), corner, size, toLeft));
    beside_->show();
    beside_->raise();
}

bool KMenuBox::handleKey(const QKeyEvent& event) {
    // A submenu opened by pointing has no current line, so the keys stay with this box until it is
    // entered.
    if (beside_ && beside_->current_ >= 0) {
        if (beside_->handleKey(event)) return true;
        if (event.key() != Qt::Key_Left && event.key() != Qt::Key_Escape) return false;
        // Left or Escape that the submenu had no use for closes one level and counts as handled,
        // so the outer menu stays open.
        closeBeside();
        return true;
    }
    switch (event.key()) {
        case Qt::Key_Up: move(-1); return true;
        case Qt::Key_Down: move(1); return true;
        case Qt::Key_Home: chooseFirst(); return true;
        case Qt::Key_End:
            // Moving up from the first line wraps to the last one that is enabled.
            current_ = 0;
            move(-1);
            return true;
        case Qt::Key_Right:
        case Qt::Key_Return:
        case Qt::Key_Enter:
        case Qt::Key_Space: {
            const bool opens = current_ >= 0 && !items_[std::size_t(current_)].items.empty();
            // Left unhandled so that a menu bar can use Right to go on to the next title.
            if (event.key() == Qt::Key_Right && !opens) return false;
            choose(current_);
            if (opens && beside_) beside_->chooseFirst();
            return true;
        }
        default:
            if (event.text().isEmpty() || !event.text().front().isPrint()) return false;
            moveToLetter(event.text());
            return true;
    }
}

}  // namespace quillo
