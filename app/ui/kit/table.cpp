/*
 * Shows entries as a table or a list, with an optional heading and a line of text or a busy sign
 * when there are none. KTable holds the props, the focused index and the column layout; heading
 * and rows keep a pointer to it and read from there, so they agree on cells and selection.
 * setProps measures and then describes the children anew. Taps and keys go from a row to toggle()
 * or focusRow(). Selecting only calls the owner back, and the marks change when new props arrive.
 */
#include "app/ui/kit/table.h"

#include <algorithm>
#include <cmath>

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>

#include "app/l10n/common_messages.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/menu.h"
#include "app/ui/kit/overlay.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {

using RowActions = std::vector<KRowAction::Props>;

// A lone action is shown directly unless it is a dangerous one; otherwise only pinned and leading
// ones are, and the rest go to the menu. Two plain actions therefore both end up in `overflow`.
// That vector is added to, not cleared, so it should come in empty. Measuring in setProps and
// building in the row both use this split, which keeps the reserved width in line with what
// appears.
RowActions splitRowActions(const RowActions& actions, RowActions& overflow) {
    const bool single = actions.size() == 1 && actions.front().tone != KRowActionTone::danger;
    RowActions shown;
    for (const KRowAction::Props& action : actions) (single || action.pinned || action.leads ? shown : overflow).push_back(action);
    return shown;
}

namespace {

/// A list has one only while something is selected.
bool hasHeading(const KTable::Props& props) {
    return props.presentation == KTablePresentation::table || !props.selected.empty();
}

std::vector<KMenuItem> menuOf(const RowActions& actions) {
    std::vector<KMenuItem> items;
    for (const KRowAction::Props& action : actions) {
        // An action that can't be run stays in the menu without a callback, and its tooltip is
        // handed over as the reason.
        items.push_back({.label = action.label,
                         .tone = action.tone,
                         .reason = action.onTap ? QString() : action.tooltip,
                         .onTap = action.onTap});
    }
    return items;
}

/// Selects an entry, or all of them. Quiet until it is ticked.
class SelectBox final : public KControl {
public:
    struct Props {
        bool on = false;
        bool some = false;  // not all
        QString label = {};
        Callback<void()> onTap = {};

        bool operator==(const Props&) const = default;
    };

    explicit SelectBox(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed); }
    void setProps(Props next) {
        setTappable(bool(next.onTap));
        if (replace(props_, std::move(next))) refresh();
    }
    // A partial selection is painted filled with a minus but reported as not checked.
    ControlInfo info() const override {
        return {.role = QAccessible::CheckBox, .label = props_.label, .checked = props_.on && !props_.some};
    }
    QSize sizeHint() const override {
        const int side = qRound(theme().sizes.iconSmall);
        return {side, side};
    }

protected:
    void paint(QPainter& painter) override {
        const ThemeColors& colors = theme().colors;
        const QColor idle = hovered() ? colors.textPrimary : colors.border;
        paintBox(painter, rect(), props_.on ? colors.tick : QColor(), props_.on ? colors.tick : idle, 1, 2);
        const Icon mark = props_.some ? Icon("minus") : Icon("check");
        if (props_.on) paintIcon(painter, rect(), mark, width() - 3, colors.bgPanel);
    }
    void tapped() override { props_.onTap(); }

private:
    Props props_;
};

/// The title of a column; one that sorts can be pressed.
class ColumnTitle final : public KControl {
public:
    struct Props {
        KTableColumn column;
        NamedStyle style = &TextStyleSet::smallMuted;
    };

    explicit ColumnTitle(QWidget* parent) : KControl(parent) {}
    void setProps(Props next) {
        setTappable(bool(next.column.onSort));
        // Taken over without a comparison, so each call refreshes the title.
        props_ = std::move(next);
        refresh();
    }
    ControlInfo info() const override {
        return {.role = QAccessible::ColumnHeader,
                .label = props_.column.title,
                .selected = props_.column.sorted.has_value()};
    }

protected:
    void paint(QPainter& painter) override {
        const ThemeTokens& theme = this->theme();
        const KTableColumn& column = props_.column;
        // The style is a pointer to a member function of the style set and is looked up at each
        // paint, so it follows the set in use at that time.
        TextStyle style = (text().*props_.style)();
        if (hovered() && isTappable()) style.color = theme.colors.textPrimary;
        QRectF room = rect();
        const double side = column.sorted ? theme.sizes.iconSmall : 0;
        // The arrow's room is taken off first, so a long title is cut short rather than the arrow
        // pushed out. With 100 pixels and an arrow of 16, a title of 120 gets 84.
        const double width = std::min(room.width() - side, double(textWidth(column.title, style)));
        // Moves title and arrow together to the right edge, over numbers that are aligned right.
        if (column.numeric) room.setLeft(room.right() - width - side);
        paintText(painter, QRectF(room.left(), 0, width, height()), column.title, style);
        if (!column.sorted) return;
        const Icon arrow = *column.sorted == Qt::AscendingOrder ? Icon("chevron-up") : Icon("chevron-down");
        paintIcon(painter, QRectF(room.left() + width, 0, side, height()), arrow, theme.sizes.iconSmall - 2,
                  theme.colors.textMuted);
    }
    void tapped() override { props_.column.onSort(); }

private:
    Props props_;
};

}  // namespace

/// The line over the rows: titles or, while something is selected, what can be done with it.
class KTableHeading final : public KControl {
public:
    struct Props {
        KTable* table = nullptr;
    };

    explicit KTableHeading(QWidget* parent) : KControl(parent), children_(this) {}
    // Reads everything from the table, so it relies on the table having stored its new props
    // before it describes its children.
    void setProps(Props next) {
        table_ = next.table;
        const KTable::Props& props = table_->props_;
        Views views;
        if (props.selected.empty()) {
            for (std::size_t i = 0; i < props.columns.size(); ++i) {
                const bool leads = i == 0 && !props.title.isEmpty();
                ColumnTitle::Props title{.column = props.columns[i]};
                // The table's title takes the place of the first column's. The new column has no
                // onSort, so this title can't be pressed to sort.
                if (leads) title = {.column = {.title = props.title}, .style = &TextStyleSet::titleBold};
                views.add(view<ColumnTitle>(std::move(title)).key(int(i)));
            }
        } else {
            views.add(selectionBar());
        }
        children_.update(std::move(views));
        // The children may have changed without a change of size, in which case no resize event
        // would place them.
        place();
    }
    ControlInfo info() const override { return {.role = QAccessible::Row}; }
    QSize sizeHint() const override { return {100, qRound(theme().sizes.row)}; }

protected:
    void resizeEvent(QResizeEvent*) override { place(); }
    void paint(QPainter& painter) override {
        const double line = theme().card.borderWidth;
        painter.fillRect(QRectF(0, height() - line, width(), line), theme().colors.borderSubtle);
    }

private:
    View selectionBar() const {
        const ThemeTokens& theme = this->theme();
        const KTable::Props& props = table_->props_;
        // Fixed entries can't be selected and count as done: with 10 entries of which 2 are fixed,
        // 8 selected are all.
        const bool all = int(props.selected.size()) + props.fixedCount >= table_->count();
        // Holds the table and not the callback, so a tap calls whichever onSelectAll the table has
        // at that moment.
        const auto selectAll = [table = table_](bool on) { return [table, on] { table->props_.onSelectAll(on); }; };
        return row(
            {.gap = theme.spacing.sm, .padding = {theme.spacing.sm, 0}},
            {view<SelectBox>(
                 {.on = true, .some = !all, .label = commonMessages().selectAll(), .onTap = selectAll(!all)}),
             view<KText>({.text = commonMessages().countSelected(int(props.selected.size()))}),
             each(props.selectionActions, [](const KRowAction::Props& action) { return view<KRowAction>(action); }),
             spring(),
             view<KIconButton>({.icon = "x",
                                .tooltip = commonMessages().clearSelection(),
                                .size = KIconSize::small,
                                .onTap = selectAll(false)})});
    }

    void place() {
        const auto& items = children_.items();
        if (items.empty()) return;
        // Leaves the line painted at the bottom uncovered.
        const int height = this->height() - qRound(theme().card.borderWidth);
        // With a selection the bar is the only child and takes the full width; the columns don't
        // matter then.
        if (!table_->props_.selected.empty()) return items.front().widget->setGeometry(0, 0, width(), height);
        const auto cells = table_->cellsIn(width());
        for (std::size_t i = 0; i < items.size() && i < cells.size(); ++i) {
            // The title stands where the rows begin.
            const double left = i == 0 ? theme().spacing.sm : cells[i].left;
            // Only the left edge moves, the right one stays with the column. A cell at 60 that is
            // 100 wide, with a start of 8, gives a title 152 wide.
            const double width = cells[i].left + cells[i].width - left;
            items[i].widget->setGeometry(qRound(left), 0, qRound(width), height);
        }
    }

    KTable* table_ = nullptr;
    ChildViews children_;
};

/// One entry. Its texts are painted, whatever else it has lies in it.
class KTableRow final : public KContainer {
public:
    struct Props {
        KTable* table = nullptr;
        int index = 0;
    };

    explicit KTableRow(QWidget* parent) : KContainer(parent) {
        // It keeps the focus, and the button that was pressed, while a menu or dialog of its own is open.
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
            // An open overlay can only prolong the focus that the row already had, it never gives
            // it. Without this the row's actions would vanish as soon as their menu took the
            // focus.
            const bool holds = contains(now) || (holdsFocus_ && KOverlay::hasKeys());
            if (std::exchange(holdsFocus_, holds) != holds) describe();
        });
    }
    // A row with the focus loses it while it ends, when its table is gone.
    ~KTableRow() override { disconnect(qApp, nullptr, this, nullptr); }
    void setProps(Props next) {
        table_ = next.table;
        index_ = next.index;
        setTappable(true);
        // One row of the table is reached with Tab, the others with the arrow keys.
        setFocusPolicy(index_ == table_->focused_ ? Qt::StrongFocus : Qt::ClickFocus);
        describe();
    }
    ControlInfo info() const override {
        const KTableEntry& entry = this->entry();
        // Without a value the row is not offered as something to check, which is the case for
        // fixed entries and for tables that can't be selected from.
        return {.role = QAccessible::Row,
                .label = entry.texts.join(QStringLiteral(", ")),
                .checked = table_->props_.onToggle && !entry.fixed ? std::optional(isSelected()) : std::nullopt,
                .selected = entry.active};
    }

protected:
    void paint(QPainter& painter) override {
        const ThemeTokens& theme = this->theme();
        // In a table the ticked box alone shows the selection; a list fills the row as well.
        const bool filled = entry().active || (isList() && isSelected());
        const QColor fill = filled ? theme.colors.bgSelection : hovered() ? theme.colors.bgHover : QColor();
        painter.fillRect(rect(), fill_.next(fill));
        // Set after the background is filled, so only the texts fade and not the selection or
        // hover colour.
        if (entry().dimmed) painter.setOpacity(kDisabledOpacity);
        isList() ? paintList(painter) : paintCells(painter);
    }

    void hoverChanged() override {
        // The pointer decides whether the row's actions are there at all, so the children have to
        // be described again and not just repainted.
        describe();
        update();
    }
    void tapped() override {
        const KTable::Props& props = table_->props_;
        const bool held =
            QApplication::keyboardModifiers() & Qt::ControlModifier || (pressed_.isValid() && pressed_.hasExpired(500));
        // The timer is started by a mouse press. Were it left running, a later tap from the
        // keyboard would count as a long press.
        pressed_.invalidate();
        // Once something is selected in a list, a plain tap goes on selecting instead of opening
        // the entry. An entry without an action of its own is toggled in either presentation.
        const bool toggles = held || (isList() && !props.selected.empty());
        if (props.onToggle && (toggles || !entry().onTap)) table_->toggle(index_, false);
        else entry().onTap();
    }
    // focusRow() limits the index, so going up from the first row or down from the last stays
    // there. Without onToggle, Space and Select All fall through to the base class.
    void keyPressEvent(QKeyEvent* event) override {
        const bool selects = bool(table_->props_.onToggle);
        if (event->key() == Qt::Key_Up) table_->focusRow(index_ - 1);
        else if (event->key() == Qt::Key_Down) table_->focusRow(index_ + 1);
        else if (event->key() == Qt::Key_Home) table_->focusRow(0);
        else if (event->key() == Qt::Key_End) table_->focusRow(table_->count() - 1);
        else if (event->key() == Qt::Key_Space && selects)
            table_->toggle(index_, event->modifiers() & Qt::ShiftModifier);
        else if (event->matches(QKeySequence::SelectAll) && selects) table_->props_.onSelectAll(true);
        else KContainer::keyPressEvent(event);
    }
    void contextMenuEvent(QContextMenuEvent* event) override {
        // Ignored so that a parent can offer its own menu. When there are actions, this menu holds
        // all of them, including those shown as buttons.
        if (entry().actions.empty()) return event->ignore();
        pushThemedPopupRoute(this, menuOf(entry().actions), event->globalPos());
    }
    void mousePressEvent(QMouseEvent* event) override {
        pressed_.start();
        KContainer::mousePressEvent(event);
    }
    double focusRadius() const override { return 0; }

private:
    const KTableEntry& entry() const { return table_->entryAt(index_); }
    bool isList() const { return table_->props_.presentation == KTablePresentation::list; }
    bool isSelected() const { return table_->props_.selected.contains(index_); }
    bool contains(const QWidget* widget) const { return widget && (widget == this || isAncestorOf(widget)); }

    void describe() {
        const ThemeTokens& theme = this->theme();
        const KTable::Props& props = table_->props_;
        const KTableEntry& entry = this->entry();
        // A table has boxes as soon as it can be toggled, a list only once something is selected.
        const bool selecting = isList() ? !props.selected.empty() : bool(props.onToggle);
        // The actions are built only for a row that is active, under the pointer or holding the
        // focus, which saves widgets in the others.
        const bool attended = entry.active || underMouse() || holdsFocus_ || contains(QApplication::focusWidget());
        const double end = entry.actions.empty() ? theme.spacing.sm : 0;  // actions have room of their own
        // The space in front of the texts has to match what is painted: boxWidth() and cellsIn()
        // count on it in a table, paintList() in a list. A fixed entry therefore gets an empty
        // space as wide as the box, and a missing leading view still takes up leadingWidth.
        arrange({.direction = Direction::Row, .gap = theme.spacing.sm, .padding = {theme.spacing.sm, 0, end, 0}},
                {when(selecting && !entry.fixed, [&] { return box(); }),
                 when(selecting ? entry.fixed : props.boxRoom, [&] { return space(theme.sizes.iconSmall); }),
                 when(props.leadingWidth > 0,
                      [&] {
                          return row({.pack = Align::Center}, {entry.leading ? entry.leading() : View()})
                              .width(props.leadingWidth);
                      }),
                 spring(), when(bool(entry.trailing), [&] { return entry.trailing(); }), actions(attended)});
        refresh();
    }

    View box() const {
        return view<SelectBox>(
            {.on = isSelected(), .label = entry().texts.value(0), .onTap = [table = table_, index = index_] {
                 table->toggle(index, QApplication::keyboardModifiers() & Qt::ShiftModifier);
             }});
    }

    Views actions(bool attended) {
        RowActions overflow;
        RowActions shown = splitRowActions(entry().actions, overflow);
        const bool pinned = std::any_of(shown.begin(), shown.end(), [](const auto& action) { return action.pinned; });
        Views views;
        // One pinned action is enough to go on for a row without attention, and then the menu
        // button below appears as well.
        if (!attended && !pinned) return views;
        for (KRowAction::Props& action : shown) {
            if (attended || action.pinned) views.add(view<KRowAction>(std::move(action)));
        }
        if (overflow.empty()) return views;
        // Holds its own copy of the actions, as the local vector is gone by the time the button is
        // pressed.
        const auto opened = [this, overflow] {
            const QPoint corner(width() - qRound(theme().spacing.sm), height());
            pushThemedPopupRoute(table_, menuOf(overflow), mapToGlobal(corner), true);
        };
        views.add(view<KIconButton>({.icon = "ellipsis", .tooltip = commonMessages().actions(), .onTap = opened}));
        return views;
    }

    void paintCells(QPainter& painter) {
        const ThemeTokens& theme = this->theme();
        const KTableEntry& entry = this->entry();
        const auto cells = table_->cellsIn(width());
        for (std::size_t i = 0; i < cells.size(); ++i) {
            TextStyle style = text().bodySecondary();
            if (i > 0) style.color = entry.active ? theme.colors.textSecondary : theme.colors.textMuted;
            else if (entry.active) style.color = theme.colors.textPrimary;
            const bool right = table_->props_.columns[i].numeric;
            QRectF cell(cells[i].left, 0, cells[i].width, height());
            if (i == 0 && !entry.trailing)  // the name has the room of empty cells behind it
                for (std::size_t next = 1; next < cells.size() && entry.texts.value(int(next)).isEmpty(); ++next)
                    cell.setRight(cells[next].left + cells[next].width);
            paintText(painter, cell, entry.texts.value(int(i)), style,
                      (right ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
            // The note starts where the name's text ends, so it needs the width in the very style
            // the name was painted in.
            if (i == 0) paintNote(painter, cell, textWidth(entry.texts.value(0), style));
        }
    }

    void paintNote(QPainter& painter, const QRectF& cell, int before) {
        if (entry().note.isEmpty()) return;
        TextStyle style = text().bodySecondary();
        style.color = theme().colors.textMuted;
        paintText(painter, cell.adjusted(before, 0, 0, 0), QStringLiteral(" · ") + entry().note, style);
    }

    void paintList(QPainter& painter) {
        const KTable::Props& props = table_->props_;
        const ThemeSpacing& spacing = theme().spacing;
        QStringList below = entry().texts.mid(1);
        // Empty texts are removed before joining, or they would leave separators with nothing
        // between them: "Song", "", "3:20", "MP3" gives the second line "3:20 · MP3".
        below.removeAll(QString());
        double left = spacing.sm;
        // Repeats the widths that describe() gives to box and leading view; a change in one place
        // needs the same in the other, or the texts run under the widgets.
        if (!props.selected.empty() || props.boxRoom) left += theme().sizes.iconSmall + spacing.sm;
        if (props.leadingWidth > 0) left += props.leadingWidth + spacing.sm;
        // The actions' room is kept free even while they are hidden, so the texts don't shift when
        // the pointer comes in.
        const QRectF room(left, 0, width() - left - spacing.sm - table_->actionsWidth_, height());
        const TextStyle title = text().bodyPrimary();
        if (below.isEmpty()) return paintText(painter, room, entry().texts.value(0), title);
        const TextStyle small = text().smallSecondary();
        // Centres the two lines as one block: with a height of 48 and lines of 18 and 14, it
        // starts at 8.
        const double top = (height() - textHeight(title) - textHeight(small)) / 2.0;
        const QRectF first(room.left(), top, room.width(), textHeight(title));
        paintText(painter, first, entry().texts.value(0), title);
        paintText(painter, QRectF(room.left(), first.bottom(), room.width(), textHeight(small)),
                  below.join(QStringLiteral(" · ")), small);
    }

    KTable* table_ = nullptr;
    int index_ = 0;
    bool holdsFocus_ = false;
    QElapsedTimer pressed_;  // a long press selects, as Ctrl does
    FadingColor fill_{this};
};

KTable::KTable(QWidget* parent) : KContainer(parent) {}

double KTable::rowHeight() const {
    return props_.presentation == KTablePresentation::list ? theme().sizes.rowSpacious : theme().sizes.row;
}

double KTable::boxWidth() const {
    return props_.onToggle || props_.boxRoom ? theme().sizes.iconSmall + theme().spacing.sm : 0;
}

// Fixed columns get their width and the others share what is left by flex. With a gap of 10, a
// width of 500, no extras and the columns flex 1 and width 80, the room is 480 - 10 - 90 + 10 =
// 390. The cells are then 10 to 400 and 410 to 490, which leaves one gap at the end.
std::vector<KTable::Cell> KTable::cellsIn(int width) const {
    const double gap = theme().spacing.sm;
    double left = gap + boxWidth() + (props_.leadingWidth > 0 ? props_.leadingWidth + gap : 0);
    double room = width - left - gap - (actionsWidth_ > 0 ? actionsWidth_ + gap : 0);
    int shares = 0;
    for (const KTableColumn& column : props_.columns) {
        room -= column.width + gap;
        if (column.width <= 0) shares += column.flex;
    }
    // The loop took a gap for each column, but there is one fewer between them. In a narrow table
    // the flexible columns drop to 0, while fixed ones keep their width and may run out of it.
    room = std::max(0.0, room + gap);
    std::vector<Cell> cells;
    for (const KTableColumn& column : props_.columns) {
        // Avoids a division by zero when no column has a share.
        const double wide = column.width > 0 ? column.width : room * column.flex / std::max(1, shares);
        // Only the stored values are rounded. `left` stays exact, so the rounding errors don't add
        // up from column to column.
        cells.push_back({std::round(left), std::round(wide)});
        left += wide + gap;
    }
    return cells;
}

const KTableEntry& KTable::entryAt(int index) const {
    // A row whose entry has gone still hears of the focus that it loses, and shows nothing.
    static const KTableEntry kNone;
    if (index < 0 || index >= count()) return kNone;
    // With a callback, an entry is made when it is first asked for and then kept in made_.
    // setProps empties that store, so a reference from here must not be held across it.
    if (!props_.entry) return props_.entries[std::size_t(index)];
    const auto found = made_.find(index);
    return found != made_.end() ? found->second : made_.emplace(index, props_.entry(index)).first->second;
}

void KTable::setProps(Props next) {
    props_ = std::move(next);
    made_.clear();
    const int last = count() - 1;
    // With no entries `last` is -1: the focus then goes to 0, and toggled_ to -1, which means that
    // there is no start for a range.
    focused_ = std::clamp(focused_, 0, std::max(0, last));
    toggled_ = std::min(toggled_, last);

    actionsWidth_ = props_.actionsWidth;
    // Without a given width, the widest set of actions among the rows decides, so the columns end
    // at the same place in each row. Only props_.entries is measured; entries made by the callback
    // are not, and a table using it must pass the width to have room reserved.
    if (actionsWidth_ <= 0) {
        QHash<QString, int> widths;  // few labels, many rows
        const TextStyle style = text().smallMuted();
        for (const KTableEntry& entry : props_.entries) {
            RowActions overflow;
            double width = 0;
            for (const KRowAction::Props& action : splitRowActions(entry.actions, overflow)) {
                int& label = widths[action.label];
                // Zero stands for a label not measured yet. The reference is used up before the
                // next lookup, which could move the hash's contents.
                if (label == 0) label = textWidth(action.label, style);
                // Each button gets its label and three small spacings: 40 with a spacing of 8
                // makes 64.
                width += label + 3 * theme().spacing.sm;
            }
            if (!overflow.empty()) width += theme().sizes.iconButtonHit;
            actionsWidth_ = std::max(actionsWidth_, width);
        }
    }
    describe();
}

// The order of the children is fixed as heading, view below it, body; focusRow() finds the list by
// counting the first two.
void KTable::describe() {
    const ThemeTokens& theme = this->theme();
    View body;
    if (count() > 0) {
        body = view<LazyList>({.count = count(),
                               .rowHeight = rowHeight(),
                               .row =
                                   [this](int index) {
                                       View row = view<KTableRow>({.table = this, .index = index});
                                       // A key from the entry lets a row's widget follow its entry
                                       // when the order changes, instead of staying with the
                                       // index.
                                       const ViewKey& key = entryAt(index).key;
                                       if (key) row = std::move(row).key(key);
                                       return index == focused_ ? std::move(row).focus(focus_) : std::move(row);
                                   },
                               .whole = true});
    } else {
        View state = view<KText>({.text = props_.emptyText, .style = &TextStyleSet::smallMuted});
        // The busy sign appears only in an empty table; entries already there stay visible while
        // more are loading.
        if (props_.loading) state = view<KBusyIndicator>();
        body = row({.padding = {theme.spacing.sm, 0}}, {std::move(state)}).height(rowHeight());
    }
    arrange({}, {when(hasHeading(props_), [&] { return view<KTableHeading>({.table = this}); }),
                 when(bool(props_.belowHeading), [&] { return props_.belowHeading(); }), std::move(body)});
    refresh();
}

// The tapped row decides the direction for the whole range. With the last toggle at 2 and a range
// up to 5 on an unselected row, those of 2 to 5 that are not selected yet are switched on, fixed
// ones excepted. Each toggle becomes the start of the next range.
void KTable::toggle(int index, bool range) {
    const bool on = !props_.selected.contains(index);
    const int from = range && toggled_ >= 0 ? toggled_ : index;
    toggled_ = index;
    // Both are copied because the owner may set new props from within the callback, which would
    // replace the function being called and the set being compared.
    const Callback<void(int, bool)> onToggle = props_.onToggle;
    const std::set<int> selected = props_.selected;
    for (int i = std::min(from, index); i <= std::max(from, index); ++i) {
        if (selected.contains(i) != on && !entryAt(i).fixed) onToggle(i, on);
    }
}

// Needs at least one entry, or the upper limit would fall below the lower one. A new focus node is
// requested each time and reaches the row through describe() at the end.
void KTable::focusRow(int index) {
    focused_ = std::clamp(index, 0, count() - 1);
    focus_ = FocusNode();
    focus_.request(Qt::TabFocusReason);
    // Each of the two optional views in front moves the list by one: with both it is child 2, with
    // neither child 0.
    const QWidget* list = child(std::size_t(hasHeading(props_)) + std::size_t(bool(props_.belowHeading)));
    // Worked out from the index and not from a widget, so it also holds for a row that has not
    // been built.
    const QRect row(0, list->y() + qRound(focused_ * rowHeight()), width(), qRound(rowHeight()));
    // Goes through all ancestors, since the table may lie in a scroll area within another. The
    // rect is moved into the coordinates of each viewport in turn.
    for (QWidget* above = parentWidget(); above; above = above->parentWidget()) {
        if (auto* page = dynamic_cast<ScrollBase*>(above))
            page->reveal(row.translated(mapTo(page->viewport(), QPoint())));
    }
    describe();
}

}  // namespace quillo
