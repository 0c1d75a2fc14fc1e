/*
 * Paints list and tree rows and turns mouse and keyboard input into their callbacks, including
 * renaming and dragging. setProps lays out the leading and trailing views with a spring between
 * them; the spring's geometry tells where the title is painted and where the name field goes. A
 * drag lasts from the first move that is far enough until release or Escape. It looks up the row
 * under the pointer and writes the insertion mark into that row, which paints it. The heading row
 * at the end uses the same spring and the same way of remembering modifier keys.
 */
#include "app/ui/kit/row.h"

#include <cmath>

#include <QApplication>
#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QPointer>
#include <QScrollBar>
#include <QTimer>

#include "app/ui/kit/commit_on_leave_field.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/kit/tooltip.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {

namespace {

constexpr double kMarkWidth = 2;  // of the insertion mark

double rowHeight(const ThemeSizes& sizes, KRowDensity density) {
    return density == KRowDensity::compact    ? sizes.rowCompact
           : density == KRowDensity::spacious ? sizes.rowSpacious
                                              : sizes.row;
}

/// The title of the dragged row, beside the pointer.
class DragLabel final : public QWidget {
public:
    // A child of the window and not of the list, so that the list's edges do not cut it off.
    DragLabel(QWidget* owner, const QString& title) : QWidget(owner->window()), scope_(this, owner), title_(title) {
        // childAt() passes over widgets with this attribute, so the label does not hide the row
        // below it from rowUnder().
        setAttribute(Qt::WA_TransparentForMouseEvents);
        const TextStyle style = TextStyleSet(appThemeTokensOf(this)).bodyPrimary();
        // Eight pixels of padding on both sides and one to spare: a text 100 wide gives a label of
        // 117. A text of 300 would need 317 and is held to 220, which leaves 204 for it.
        resize(std::min(220, textWidth(title, style) + 17), textHeight(style) + 8);
    }

protected:
    void paintEvent(QPaintEvent*) override {
        const ThemeTokens& theme = appThemeTokensOf(this);
        QPainter painter(this);
        paintBox(painter, rect(), theme.colors.bgElevated, theme.colors.border, 1, theme.sizes.controlRadius);
        paintText(painter, QRectF(rect()).adjusted(8, 0, -8, 0), title_, TextStyleSet(theme).bodyPrimary());
    }

private:
    KOverlayOwnerScope scope_;
    QString title_;
};

}  // namespace

/// A row on its way to another place.
class KRow::Drag {
public:
    explicit Drag(KRow* row) : row_(row), label_(new DragLabel(row, row->props_.title)) {
        label_->show();
        // A pointer held still at the end of a list sends no moves, so a timer keeps the list
        // scrolling.
        scroll_.setInterval(30);
        QObject::connect(&scroll_, &QTimer::timeout, row, [this] { scrollAtEnds(); });
        scroll_.start();
        // Escape has to reach the row wherever the focus is. The destructor gives the keyboard
        // back, however the drag ends.
        row->grabKeyboard();
    }

    ~Drag() {
        row_->releaseKeyboard();
        mark(nullptr, {});
        delete label_;
    }

    void moveTo(const QPoint& global) {
        // Kept for scrollAtEnds(), which repeats the move at this place. The first move follows
        // the constructor within the same mouse event, so it is set before the timer can fire.
        at_ = global;
        QWidget* window = row_->window();
        const QPoint inWindow = window->mapFromGlobal(global);
        label_->move(inWindow + QPoint(12, 8));
        label_->raise();

        KRow* target = rowUnder(window, inWindow);
        // The kinds are compared as text, not as pointers, so equal literals from different places
        // match.
        if (!target || target == row_ || std::strcmp(target->props_.dragging.kind, row_->props_.dragging.kind) != 0)
            return mark(nullptr, {});
        // The target judges the place in its own coordinates, by its own rules for what it
        // accepts.
        mark(target, target->dropPlaceAt(target->mapFromGlobal(QPointF(global)).y(), *row_->props_.dragging.id));
    }

    // Without a marked place nothing happens, so a release over a row that refused the drop is
    // harmless. The callback, the place and the id are copied first, because clearing the mark
    // wipes the place and the callback may change the rows.
    void drop() {
        if (!target_ || !target_->mark_) return;
        const auto dropped = target_->props_.dragging.onDrop;
        const KRowDrop place = *target_->mark_;
        const std::int64_t id = *row_->props_.dragging.id;
        mark(nullptr, {});
        dropped(id, place);
    }

private:
    static KRow* rowUnder(QWidget* window, const QPoint& at) {
        // The deepest widget at the point may be a button or icon within a row, so the search
        // climbs until it meets the row.
        for (QWidget* widget = window->childAt(at); widget; widget = widget->parentWidget()) {
            if (auto* row = qobject_cast<KRow*>(widget)) return row;
        }
        return nullptr;
    }

    // At most one row carries the mark: the former target loses its own before the new one gets
    // it. An unchanged place causes no repaint, which matters since this runs with each move and
    // tick.
    void mark(KRow* target, std::optional<KRowDrop> place) {
        if (target_ && target_ != target) {
            target_->mark_.reset();
            target_->update();
        }
        target_ = target;
        if (!target || target->mark_ == place) return;
        target->mark_ = place;
        target->update();
    }

    // Scrolls the nearest scroll area around the dragged row, faster the closer the pointer is to
    // the edge. At y = 10, past is 10 - 24 = -14 and the step is -7; in the middle it is 0 and
    // nothing moves. Beyond the edge the clamp holds the step at 12.
    void scrollAtEnds() {
        constexpr int reach = 24;
        for (QWidget* widget = row_->parentWidget(); widget; widget = widget->parentWidget()) {
            auto* list = qobject_cast<QAbstractScrollArea*>(widget);
            if (!list) continue;
            const int y = list->viewport()->mapFromGlobal(at_).y();
            const int past = y < reach ? y - reach : std::max(0, y - (list->viewport()->height() - reach));
            if (past == 0) return;
            list->verticalScrollBar()->setValue(list->verticalScrollBar()->value() +
                                                std::clamp(past, -reach, reach) / 2);
            // The rows have moved under a still pointer, so the target has to be found again.
            return moveTo(at_);
        }
    }

    KRow* row_;
    DragLabel* label_;
    // A row can be deleted while the drag hangs over it, for example when its list is rebuilt.
    QPointer<KRow> target_;
    QPoint at_;
    QTimer scroll_;
};

KRow::KRow(QWidget* parent) : KContainer(parent) { setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed); }
KRow::~KRow() = default;

void KRow::setProps(Props next) {
    const ThemeTokens& theme = this->theme();
    const double left = contentLeft(next) + (next.icon ? theme.sizes.iconSmall + theme.spacing.sm : 0);
    Views leading = std::exchange(next.leading, {});
    // The spring follows the leading views, so their number is its index: with two of them, child
    // 2 is the room for the title.
    titleChild_ = leading.size();
    arrange({.direction = Direction::Row, .gap = theme.spacing.xs, .padding = {left, 0, theme.spacing.sm, 0}},
            {std::move(leading), spring(), std::exchange(next.trailing, {})});
    setTappable(next.onTap || next.onDoubleTap || next.onContextMenu || next.onToggle);
    FocusGroup::setCurrent(this, next.selected);
    // The scope is made or dropped when the selection changes and otherwise left alone.
    if (next.selected != selected_.has_value()) next.selected ? void(selected_.emplace(this)) : selected_.reset();
    if (replace(props_, std::move(next))) refresh();
    // Comes after the new props are stored, since the field reads its value and callback from
    // them.
    showNameField();
}

void KRow::showNameField() {
    if (!props_.renaming) {
        if (!nameField_) return;
        // The row takes the focus before the field is hidden. Otherwise Qt would pass it on to
        // some other widget and the arrow keys would lose their place in the list.
        if (nameField_->edit()->hasFocus()) setFocus(Qt::OtherFocusReason);
        nameField_->hide();
        nameField_->deleteLater();  // it may be what asked for this
        nameField_.clear();
        return;
    }
    // setProps may run again while the user is typing. Focus and selection are therefore set just
    // when the field is new, so a later call does not select the text under the cursor.
    const bool starts = !nameField_;
    if (starts) nameField_ = new CommitOnLeaveField(this);
    nameField_->setProps({.value = props_.title, .onDone = props_.onRenamed, .label = props_.title, .framed = true});
    // The field is placed by the spring's geometry, which is out of date until the layout has run.
    layout()->activate();
    placeNameField();
    if (!starts) return;
    nameField_->show();
    nameField_->edit()->setFocus(Qt::OtherFocusReason);
    nameField_->edit()->selectAll();
}

// The text stays where the title was.
void KRow::placeNameField() {
    constexpr int inset = 4;
    if (nameField_) nameField_->setGeometry(titleRect().toRect().adjusted(-inset, 0, 0, 0));
}

void KRow::resizeEvent(QResizeEvent*) { placeNameField(); }

// A leaf counts as a tree item but reports no expanded state, since it has nothing to unfold.
ControlInfo KRow::info() const {
    return {.role = props_.fold == KRowFold::none ? QAccessible::ListItem : QAccessible::TreeItem,
            .label = props_.title,
            .selected = props_.selected,
            .expanded = props_.fold == KRowFold::folded || props_.fold == KRowFold::open
                            ? std::optional(props_.fold == KRowFold::open)
                            : std::nullopt};
}

QSize KRow::sizeHint() const {
    int height = qRound(rowHeight(theme().sizes, props_.density));
    // Two lines of text may need more than the density's height; the larger of the two wins.
    if (hasTwoLines()) height = std::max(height, textHeight(text().bodySecondary()) + textHeight(text().smallMuted()));
    return {std::max(160, KContainer::sizeHint().width()), height};
}

// A tree goes one icon further in with each level, a list a little more.
double KRow::contentLeft(const Props& props) const {
    const ThemeTokens& theme = this->theme();
    if (props.fold == KRowFold::none) return theme.spacing.sm + props.level * theme.sizes.iconLarge;
    // The added level is the chevron's room, which a leaf keeps empty. With xs at 4 and icons of
    // 16, a row at level 2 starts at 4 + 48 + 4 = 56. Props come as an argument because setProps
    // asks before it stores them.
    return theme.spacing.xs + (props.level + 1) * theme.sizes.icon + theme.spacing.xs;
}

// Empty for a row that can't fold. An empty rectangle contains no point, so the mouse handlers
// need no test of their own.
QRectF KRow::chevronRect() const {
    if (props_.fold != KRowFold::folded && props_.fold != KRowFold::open) return {};
    const ThemeTokens& theme = this->theme();
    return {theme.spacing.xs + props_.level * theme.sizes.icon, 0, theme.sizes.icon, double(height())};
}

QRectF KRow::titleRect() const {
    const QWidget* room = child(titleChild_);
    return {double(room->x()), 0, double(room->width()), double(height())};
}

bool KRow::reacts() const { return isTappable() && hovered(); }

void KRow::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const ThemeColors& colors = theme.colors;
    painter.fillRect(rect(), fill_.next(props_.selected ? colors.bgSelection : reacts() ? colors.bgHover : QColor()));

    if (const QRectF chevron = chevronRect(); !chevron.isEmpty()) {
        paintIcon(painter, chevron, props_.fold == KRowFold::open ? Icon("chevron-down") : Icon("chevron-right"),
                  theme.sizes.iconSmall, colors.textSecondary);
    }
    if (props_.icon) {
        const QColor usual = props_.selected ? colors.textPrimary : colors.textMuted;
        paintIcon(painter, QRectF(contentLeft(props_), 0, theme.sizes.iconSmall, height()), props_.icon,
                  theme.sizes.iconSmall, props_.iconColor.isValid() ? props_.iconColor : usual);
    }
    if (!props_.renaming) paintTitle(painter);

    if (!mark_) return;
    if (*mark_ == KRowDrop::into) {
        painter.setPen(QPen(colors.tick, kMarkWidth));
        // The pen is two wide and centred on the outline, so an inset of one keeps the whole
        // stroke inside the row.
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(QRectF(rect()).adjusted(1, 1, -1, -1));
    } else {
        // In a row 28 high the mark lies at 0 for before and at 26 for after, which keeps it
        // within the row's own area.
        const double y = *mark_ == KRowDrop::before ? 0 : height() - kMarkWidth;
        const double left = contentLeft(props_);
        painter.fillRect(QRectF(left, y, width() - left, kMarkWidth), colors.tick);
    }
}

void KRow::paintTitle(QPainter& painter) {
    const ThemeColors& colors = theme().colors;
    TextStyle style = props_.density == KRowDensity::compact && props_.fold == KRowFold::none ? text().smallSecondary()
                                                                                              : text().bodySecondary();
    // Faint outweighs the others: a selected row that is faint keeps the muted title.
    style.color = props_.faint                        ? colors.textMuted
                  : props_.selected || props_.heading ? colors.textPrimary
                                                      : colors.textSecondary;
    const QRectF room = titleRect();
    if (!hasTwoLines()) {
        paintText(painter, room.adjusted(0, 0, 1, 0), props_.title, style);
    } else {
        const TextStyle small = text().smallMuted();
        const double upper = textHeight(style);
        const double lower = textHeight(small);
        // Centres both lines as one block. With a height of 44 and lines of 18 and 14, the title
        // starts at 6 and the subtitle at 24.
        const double top = std::round((height() - upper - lower) / 2);
        paintText(painter, {room.x(), top, room.width() + 1, upper}, props_.title, style);
        paintText(painter, {room.x(), top + upper, room.width() + 1, lower}, props_.subtitle, small);
    }
    setLabelTooltip(this, props_.tooltip, props_.title, style, room.width());
}

// The middle of a row means "into" where that is possible, its edges the gaps above and below it.
std::optional<KRowDrop> KRow::dropPlaceAt(double y, std::int64_t dragged) const {
    // A row without onDrop takes nothing; one with onDrop but no accepts takes everything of its
    // kind.
    const auto takes = [&](KRowDrop place) {
        return props_.dragging.onDrop && (!props_.dragging.accepts || props_.dragging.accepts(dragged, place));
    };
    // In a row 28 high, y = 10 gives 0.36 and means into, or before if into is refused. y = 3
    // gives 0.11 and means before, or into if before is refused. A row without height counts as
    // its upper edge.
    const double fraction = height() > 0 ? y / height() : 0;
    if (fraction > 0.25 && fraction < 0.75 && takes(KRowDrop::into)) return KRowDrop::into;
    const KRowDrop near = fraction < 0.5 ? KRowDrop::before : KRowDrop::after;
    if (takes(near)) return near;
    if (takes(KRowDrop::into)) return KRowDrop::into;
    return {};
}

void KRow::tapped() {
    // Both notes of the last press are used up here, so a later tap that does not come from the
    // mouse starts without modifiers and without the chevron.
    const auto held = std::exchange(held_, {});
    if (std::exchange(pressedChevron_, false) && props_.onToggle) props_.onToggle();
    else props_.onTap(held);
}

void KRow::mousePressEvent(QMouseEvent* event) {
    pressedChevron_ = event->button() == Qt::LeftButton && chevronRect().contains(event->position());
    pressedAt_ = event->position().toPoint();
    // A new press ends the time after Escape in which moves are ignored.
    dragEnded_ = false;
    KContainer::mousePressEvent(event);
}

void KRow::mouseMoveEvent(QMouseEvent* event) {
    // The button is still down and the pointer still far from where it was pressed, so without
    // this test the next move would start the drag again.
    if (dragEnded_) return;
    // The distance is the sum of both axes: with a threshold of 10, a move by 6 and 5 counts as 11
    // and is enough.
    const bool far = (event->position().toPoint() - pressedAt_).manhattanLength() >= QApplication::startDragDistance();
    if (!drag_ && far && event->buttons() & Qt::LeftButton && props_.dragging.id && !pressedChevron_) {
        drag_ = std::make_unique<Drag>(this);
    }
    if (drag_) return drag_->moveTo(event->globalPosition().toPoint());
    KContainer::mouseMoveEvent(event);
}

void KRow::mouseReleaseEvent(QMouseEvent* event) {
    // drag_ is emptied before onDrop runs, so the row no longer counts as dragging if the callback
    // leads back to it. The press is cancelled so that the release does not also tap the row. The
    // drag itself is destroyed on return, after the drop.
    if (const auto drag = std::exchange(drag_, nullptr)) {
        cancelPress();
        return drag->drop();
    }
    if (std::exchange(dragEnded_, false)) return;
    // Noted before the base class handles the release, so that tapped() can pass the modifiers on.
    held_ = event->modifiers();
    // A press on the chevron that is let go outside the row must not leave the flag for a later
    // tap.
    if (!rect().contains(event->position().toPoint())) pressedChevron_ = false;
    KContainer::mouseReleaseEvent(event);
}

// The first click of the two has already tapped the row.
void KRow::mouseDoubleClickEvent(QMouseEvent* event) {
    // On the chevron the second click counts as another press, so two quick clicks fold and
    // unfold.
    if (event->button() != Qt::LeftButton || chevronRect().contains(event->position())) return mousePressEvent(event);
    if (props_.onDoubleTap) props_.onDoubleTap();
    else if (props_.onRenameStart) props_.onRenameStart();
    else mousePressEvent(event);
}

void KRow::contextMenuEvent(QContextMenuEvent* event) {
    if (!props_.onContextMenu) return event->ignore();
    // The keyboard offers no useful pointer position, so the menu goes below the row, where its
    // content starts.
    const bool byKey = event->reason() == QContextMenuEvent::Keyboard;
    props_.onContextMenu(byKey ? mapToGlobal(QPoint(qRound(contentLeft(props_)), height())) : event->globalPos());
}

bool KRow::needsKey(const QKeyEvent& key) const {
    // keyPressEvent swallows what is typed during a drag, so the row claims all keys and none runs
    // as a shortcut.
    if (drag_) return true;
    // Keys on the number pad carry this modifier by themselves, so it does not count as one that
    // the user holds.
    if (key.modifiers() & ~Qt::KeypadModifier) return KContainer::needsKey(key);
    // Also after a click: the name that is typed next must not run as shortcuts.
    if (key.key() == Qt::Key_F2 && props_.onRenameStart)
        return props_.keepsF2 && hasFocus() && (props_.selected || reachedByKeyboard());
    const bool ours = key.key() == Qt::Key_Up || key.key() == Qt::Key_Down || foldsWith(key);
    return KContainer::needsKey(key) || (reachedByKeyboard() && ours);
}

// Right unfolds a folded row and Left folds an open one. In the opposite cases the key is not used
// for folding and goes on to the other handling.
bool KRow::foldsWith(const QKeyEvent& key) const {
    return props_.onToggle && ((key.key() == Qt::Key_Right && props_.fold == KRowFold::folded) ||
                               (key.key() == Qt::Key_Left && props_.fold == KRowFold::open));
}

void KRow::keyPressEvent(QKeyEvent* event) {
    const int key = event->key();
    if (drag_) {
        if (key == Qt::Key_Escape) {
            // Destroying the drag clears the mark, removes the label and releases the keyboard
            // without a drop. The button is still down, so dragEnded_ then makes the row ignore
            // moves and the coming release.
            drag_.reset();
            cancelPress();
            dragEnded_ = true;
        }
        return;
    }
    const auto held = event->modifiers() & ~Qt::KeypadModifier;
    if (foldsWith(*event) && !held) return props_.onToggle();
    if (key == Qt::Key_F2 && !held && props_.onRenameStart) return props_.onRenameStart();
    if ((key == Qt::Key_Up || key == Qt::Key_Down) && !held) {
        // At the end of the list there is no row to go to, and the key falls through to the base
        // class.
        if (moveFocusToRow(key == Qt::Key_Down ? 1 : -1)) return;
    }
    // Called directly and not through tapped(), because the modifiers come from this key event. A
    // key held down taps once.
    if ((key == Qt::Key_Space || key == Qt::Key_Return || key == Qt::Key_Enter) && props_.onTap &&
        !event->isAutoRepeat())
        return props_.onTap(held);
    KContainer::keyPressEvent(event);
}

bool KRow::moveFocusToRow(int step) {
    for (QWidget* widget = parentWidget(); widget; widget = widget->parentWidget()) {
        // A lazy list around the row finds the neighbour itself; the search through the window
        // below serves rows outside such a list.
        if (auto* list = dynamic_cast<LazyList*>(widget)) return list->focusRowBeside(this, step);
    }
    const QList<KRow*> rows = window()->findChildren<KRow*>();
    const qsizetype next = rows.indexOf(this) + step;
    // The window may hold several lists. The shared parent keeps the focus from leaping out of
    // this one into the next.
    if (next < 0 || next >= rows.size() || rows[next]->parentWidget() != parentWidget()) return false;
    // A Tab reason marks this as a move by keyboard, and needsKey() claims the arrow keys just for
    // a row reached that way.
    rows[next]->setFocus(step > 0 ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    return true;
}

KHeaderRow::KHeaderRow(QWidget* parent) : KContainer(parent) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

void KHeaderRow::setProps(Props next) {
    const ThemeTokens& theme = this->theme();
    // The spring comes first, so child 0 is the room that paint() gives to the title. The trailing
    // views leave the props before these are compared and stored.
    arrange({.direction = Direction::Row,
             .gap = theme.spacing.xs,
             .padding = {theme.panel.paddingH, theme.spacing.xs, theme.spacing.sm, theme.spacing.xs}},
            {spring(), std::exchange(next.trailing, {})});
    setTappable(next.onTap || next.onContextMenu);
    if (replace(props_, std::move(next))) refresh();
}

ControlInfo KHeaderRow::info() const {
    return {.role = QAccessible::Button, .label = props_.title, .selected = props_.expanded};
}

QSize KHeaderRow::sizeHint() const {
    // A title 18 high with xs at 4 gives 26; taller trailing views raise the row further.
    const int title = textHeight(text().titleBold()) + 2 * qRound(theme().spacing.xs);
    return {160, std::max(title, KContainer::sizeHint().height())};
}

void KHeaderRow::paint(QPainter& painter) {
    const ThemeColors& colors = theme().colors;
    const bool lit = isTappable() && hovered();
    // An expanded heading keeps its colour under the pointer; hovering shows on a closed one that
    // can be tapped.
    painter.fillRect(rect(), fill_.next(props_.expanded ? colors.bgSelection : lit ? colors.bgHover : QColor()));
    const QRectF room(child(0)->x(), 0, child(0)->width(), height());
    paintText(painter, room.adjusted(0, 0, 1, 0), props_.title, text().titleBold());
    setLabelTooltip(this, {}, props_.title, text().titleBold(), room.width());
}

void KHeaderRow::mouseReleaseEvent(QMouseEvent* event) {
    // Stored before the base class runs, since tapped() reads the modifiers and clears them for
    // the next tap.
    held_ = event->modifiers();
    KContainer::mouseReleaseEvent(event);
}

void KHeaderRow::contextMenuEvent(QContextMenuEvent* event) {
    // Without a callback the event is ignored and so goes on to the parent widget.
    if (props_.onContextMenu) props_.onContextMenu(event->globalPos());
    else event->ignore();
}

}  // namespace quillo
