/*
 * Builds strips of segments as rows of child cells: the strip decides which cells there are and
 * where they lie, and each cell measures and paints its own segment. New props go through
 * describe(), which updates the cells, and then place(), which splits them into rows and shares
 * out the width. The strip's height hint follows from its present width and cells, so new props,
 * resizes and layout requests may all lead to updateGeometry(). A tap goes from the cell to
 * onSelect with the segment's int value, while the strip handles the arrow keys and moves the
 * focus.
 */
#include "app/ui/kit/segmented.h"

#include <cmath>
#include <numeric>
#include <span>

#include <QKeyEvent>
#include <QPainter>
#include <QPainterPath>

#include "app/ui/kit/text_block.h"
#include "app/ui/kit/tooltip.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr double kAccentLine = 2;  // at the foot of what is chosen

bool movesAlongStrip(const QKeyEvent& event) {
    const int key = event.key();
    const bool moves = key == Qt::Key_Left || key == Qt::Key_Right || key == Qt::Key_Home || key == Qt::Key_End;
    // The keypad modifier is let through because keypad arrows carry it, and on macOS the ordinary
    // arrow keys do too. With Shift, Ctrl or Alt the key is left to others.
    return moves && !(event.modifiers() & ~Qt::KeypadModifier);
}

/// One segment of a strip. It paints the lines beside it too.
class SegmentCell final : public KControl {
public:
    struct Props {
        KSegment<int> segment = {};
        KSegmentedVariant variant = KSegmentedVariant::panelRow;
        QAccessible::Role role = QAccessible::Button;
        bool selected = false;
        bool lineBefore = false;
        bool lineAfter = false;
        bool hairline = false;  // along the foot
        // With `last`, tells paintFill() which corners of an outlined strip the cell has to
        // follow.
        bool first = false;
        bool last = false;
        Callback<void(int)> onSelect = {};

        bool operator==(const Props&) const = default;
    };

    explicit SegmentCell(QWidget* parent) : KControl(parent), leading_(this) {
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
    }

    void setProps(Props next) {
        // What is needed from `next` is read before it is moved into props_ further down.
        setTappable(next.segment.enabled && next.onSelect);
        Views leading;
        if (next.segment.leading) leading.add(next.segment.leading());
        // Updated at each call, since segments compare equal as soon as both have a leading
        // builder, whatever the builders make. `changed` reports what that comparison can't see.
        const bool changed = leading_.update(std::move(leading));
        FocusGroup::setCurrent(this, next.selected);
        if (!replace(props_, std::move(next)) && !changed) return;
        refresh();
        // Comes after props_ is replaced, because parts() measures the new label and hint.
        placeLeading();
    }

    ControlInfo info() const override {
        const KSegment<int>& segment = props_.segment;
        ControlInfo info{.role = props_.role,
                         .label = segment.label.isEmpty() ? segment.tooltip : segment.label,
                         .selected = props_.selected,
                         .disabled = !isTappable()};
        // Choices and toggles say whether they are on; a plain button leaves this at its default.
        if (props_.role != QAccessible::Button) info.checked = props_.selected;
        return info;
    }

    QSize sizeHint() const override {
        // Rounded up, as a fraction of a pixel lost here would already cut into the padding or the
        // label.
        return {int(std::ceil(contentWidth() + 2 * padding())), qRound(theme().sizes.row)};
    }
    QSize minimumSizeHint() const override { return {24, 0}; }
    /// From here on its label is cut.
    int narrowestWidth() const { return int(std::ceil(contentWidth() + 2 * theme().spacing.xs)); }

protected:
    // Calls without a check: setProps() makes a cell tappable only when it has an onSelect.
    void tapped() override { props_.onSelect(props_.segment.value); }
    double focusRadius() const override {
        return props_.variant == KSegmentedVariant::panelRow ? 0 : theme().sizes.controlRadius;
    }
    void resizeEvent(QResizeEvent*) override { placeLeading(); }
    bool needsKey(const QKeyEvent& key) const override {
        // The same test decides in KSegmentedStrip::keyPressEvent() which keys move the focus, so
        // the cell claims just what the strip acts on.
        return KControl::needsKey(key) || (reachedByKeyboard() && movesAlongStrip(key));
    }

    void paint(QPainter& painter) override {
        const ThemeTokens& theme = this->theme();
        const KSegment<int>& segment = props_.segment;
        paintFill(painter);
        paintLines(painter);

        const Parts parts = this->parts();
        const QColor color = contentColor();
        if (segment.icon) paintIcon(painter, parts.leading, segment.icon, theme.sizes.iconSmall, color);
        TextStyle style = labelStyle();
        style.color = color;
        paintText(painter, parts.label.adjusted(0, 0, 1, 0), segment.label, style);
        TextStyle small = hintStyle();
        small.color = withOpacity(theme.colors.textMuted, 0.6);
        paintText(painter, parts.hint.adjusted(0, 0, 1, 0), segment.hint, small);
        // Done while painting, because the width left for the label changes with the cell's size
        // as well as with its props.
        setLabelTooltip(this, segment.tooltip, segment.label, style, parts.label.width());
    }

private:
    struct Parts {
        QRectF leading;
        QRectF label;
        QRectF hint;
    };

    bool isBar() const { return props_.variant == KSegmentedVariant::bar; }
    bool reacts() const { return isTappable() && hovered(); }
    double padding() const { return props_.segment.label.isEmpty() ? theme().spacing.sm : theme().spacing.md; }
    TextStyle labelStyle() const { return text().bodySecondary(); }
    TextStyle hintStyle() const {
        TextStyle style = text().labelMutedStrong();
        style.letterSpacing = 0;
        return style;
    }

    QSizeF leadingSize() const {
        // A leading control sets the size even when there is an icon too. With neither, the size
        // is zero and the gap before the label goes as well.
        if (!leading_.items().empty()) return leading_.items().front().widget->sizeHint();
        const double icon = props_.segment.icon ? theme().sizes.iconSmall : 0;
        return {icon, icon};
    }
    double contentWidth() const {
        const KSegment<int>& segment = props_.segment;
        const double gap = theme().spacing.xs;
        const double leading = leadingSize().width();
        const double label = segment.label.isEmpty() ? 0 : textWidth(segment.label, labelStyle());
        const double hint = segment.hint.isEmpty() ? 0 : gap + textWidth(segment.hint, hintStyle());
        // With a gap of 4, an icon of 14, a label of 50 and a hint of 10 this is 14 + 4 + 50 + 4 +
        // 10 = 82. Without the label the first gap drops out, but the hint keeps its own.
        return leading + (leading > 0 && label > 0 ? gap : 0) + label + hint;
    }

    // Where room lacks, first the padding gives way, then the label.
    Parts parts() const {
        const ThemeTokens& theme = this->theme();
        const double wished = contentWidth();
        // Say xs is 4, the padding 12 and the cell 100 wide. Content of 84 gets an inset of 8;
        // content of 98 gets the least, 4, which leaves 92, so the label loses 6. The inner max
        // keeps the upper bound from falling below the lower one, which std::clamp requires.
        const double inset =
            std::clamp((width() - wished) / 2, theme.spacing.xs, std::max(padding(), theme.spacing.xs));
        const double room = std::max(0.0, width() - 2 * inset);
        const double content = std::min(wished, room);
        // In a bar the content starts at the inset, so in a wide cell it stays at the left; in the
        // other variants it is centred.
        double x = isBar() ? inset : std::round((width() - content) / 2);

        Parts parts;
        const QSizeF leading = leadingSize();
        parts.leading = {x, std::round((height() - leading.height()) / 2), leading.width(), leading.height()};
        if (leading.width() > 0) x += leading.width() + (props_.segment.label.isEmpty() ? 0 : theme.spacing.xs);
        const double hint = props_.segment.hint.isEmpty() ? 0 : textWidth(props_.segment.hint, hintStyle());
        // The hint's room is taken off first, so it keeps its full width and only the label
        // shrinks, down to nothing if need be.
        const double end = width() - inset - (hint > 0 ? hint + theme.spacing.xs : 0);
        const double label =
            props_.segment.label.isEmpty()
                ? 0
                : std::max(0.0, std::min<double>(textWidth(props_.segment.label, labelStyle()), end - x));
        parts.label = {x, 0, label, double(height())};
        parts.hint = {x + label + theme.spacing.xs, theme.spacing.xs / 2, hint, double(height())};
        return parts;
    }

    void placeLeading() {
        if (leading_.items().empty()) return;
        QWidget* widget = leading_.items().front().widget;
        // Lets clicks and hovering through to the cell, which would otherwise miss them over its
        // leading control.
        widget->setAttribute(Qt::WA_TransparentForMouseEvents);
        widget->setGeometry(parts().leading.toRect());
    }

    QColor contentColor() const {
        const ThemeColors& colors = theme().colors;
        // The order matters: a disabled segment looks disabled even if it has a colour of its own,
        // and that colour in turn outranks selection and hover.
        if (!isTappable()) return withOpacity(colors.textMuted, kDisabledOpacity);
        if (props_.segment.color.isValid()) return props_.segment.color;
        if (props_.selected || reacts()) return colors.textPrimary;
        const bool isChoice = !isBar() && props_.role != QAccessible::Button;
        return isChoice ? colors.textMuted : colors.textSecondary;  // what is off recedes, what can be done doesn't
    }

    void paintFill(QPainter& painter) {
        const ThemeTokens& theme = this->theme();
        const ThemeColors& colors = theme.colors;
        const QColor rest = props_.selected ? (isBar() ? colors.bgElevated : colors.bgSurface)
                            : reacts()      ? colors.bgHover
                            : isBar()       ? QColor()
                                            : colors.bgPanel;
        // Pressing tints the resting colour slightly towards the text. A selected cell shows no
        // press.
        const QColor fill =
            fill_.next(pressed() && !props_.selected ? mixColors(rest, colors.textPrimary, 0.06) : rest);
        const double gap = theme.card.borderWidth;  // between two that are both on
        // The gap is taken off both sides of each cell, so two neighbours lie two border widths
        // apart.
        if (isBar()) return paintBox(painter, QRectF(rect()).adjusted(gap, 0, -gap, 0), fill, {}, 0, theme.sizes.controlRadius);
        if (props_.variant == KSegmentedVariant::panelRow) return painter.fillRect(rect(), fill);

        // The strip's outline is round at its corners; so are the cells that lie in them.
        const double radius = std::max(0.0, theme.sizes.controlRadius - theme.card.borderWidth);
        QRectF round = rect();
        // Pushes the rounded corners that this cell shouldn't show out of its area, and the
        // intersection below cuts them off. With a radius of 5 and a width of 60, a middle cell's
        // shape runs from -10 to 70; its curves end at -5 and 65, so the cell itself is filled
        // square.
        if (!props_.first) round.setLeft(-2 * radius);
        if (!props_.last) round.setRight(width() + 2 * radius);
        QPainterPath shape;
        shape.addRoundedRect(round, radius, radius);
        QPainterPath cell;
        cell.addRect(rect());
        painter.fillPath(shape.intersected(cell), fill);
    }

    void paintLines(QPainter& painter) {
        if (isBar()) return;
        const ThemeTokens& theme = this->theme();
        const double line = theme.card.borderWidth;
        const QColor subtle = theme.colors.borderSubtle;
        // In a strip without an inset, a cell at x 0 that isn't the first one opens a further row
        // and needs no divider at the strip's edge. The first cell keeps its line, which is the
        // leading divider.
        const bool lineBefore = props_.lineBefore && (x() > 0 || props_.first);
        if (lineBefore) painter.fillRect(QRectF(0, 0, line, height()), subtle);
        if (props_.lineAfter) painter.fillRect(QRectF(width() - line, 0, line, height()), subtle);
        if (props_.hairline) painter.fillRect(QRectF(0, height() - line, width(), line), subtle);
        if (!props_.selected) return;
        // Starts beside the divider so as not to cover it. At the foot it is painted over the
        // hairline.
        const double left = lineBefore ? line : 0;
        painter.fillRect(QRectF(left, height() - kAccentLine, width() - left, kAccentLine), theme.colors.tick);
    }

    Props props_;
    ChildViews leading_;
    FadingColor fill_{this};
};

/// Shares `room` among segments that wish these widths: equally, but none gets less than it wishes while another has
/// more; where they don't all fit, the widest give way.
std::vector<int> shareRoom(const std::vector<int>& wished, int room) {
    std::vector<int> widths = wished;
    std::vector<std::size_t> order(wished.size());
    for (std::size_t i = 0; i < order.size(); ++i) order[i] = i;
    int sum = 0;
    for (const int width : wished) sum += width;
    // If there is plenty, wishes of 50, 20 and 20 in a room of 120 become 50, 35 and 35: the first
    // exceeds its share of 40, and the others split the remaining 70. If there isn't, wishes of
    // 80, 30 and 20 in 100 become 50, 30 and 20: the small ones are settled first and the widest
    // takes what is left.
    const bool plenty = sum <= room;
    // Those that are settled first are the ones for whom an equal share is too little, or too much.
    std::stable_sort(order.begin(), order.end(), [&](std::size_t a, std::size_t b) {
        return plenty ? wished[a] > wished[b] : wished[a] < wished[b];
    });
    int left = room;
    for (std::size_t i = 0; i < order.size(); ++i) {
        const int others = int(order.size() - i);
        // Rounded up, so odd pixels go to those settled first: 100 among three equal wishes gives
        // 34, 33 and 33. The last one's share is all that is left, so the widths add up to `room`.
        const int share = (left + others - 1) / others;
        int& width = widths[order[i]];
        width = plenty ? std::max(wished[order[i]], share) : std::min(wished[order[i]], share);
        left -= width;
    }
    return widths;
}

using Cells = std::vector<ChildViews::Item>;

// The cast holds because describe() puts nothing but SegmentCells into a strip.
int narrowestWidth(const ChildViews::Item& cell) { return static_cast<const SegmentCell*>(cell.widget)->narrowestWidth(); }

/// The cells that stand in one of `rows` rows: as many in each, those left over in the first ones.
std::span<const ChildViews::Item> cellsOfRow(const Cells& cells, int row, int rows) {
    const std::size_t share = cells.size() / std::size_t(rows), more = cells.size() % std::size_t(rows), at = std::size_t(row);
    // Seven cells in three rows give a share of 2 with 1 left over: row 0 takes three from index
    // 0, row 1 two from index 3, row 2 two from index 5. `rows` must be at least 1. The span
    // points into `cells` and ends with the next change to them.
    return std::span(cells).subspan(at * share + std::min(at, more), share + (at < more ? 1 : 0));
}

/// How many rows show every label whole, where that can be had.
int rowsFor(const Cells& cells, int room) {
    const auto fits = [&](int rows) {
        for (int row = 0; row < rows; ++row) {
            int sum = 0;
            // A label wider than the whole room counts as just filling a row, since more rows
            // can't help it. With a room of 100 and widths of 30, 30 and 140, two rows are enough;
            // uncapped, the count would climb to three for nothing.
            for (const ChildViews::Item& cell : cellsOfRow(cells, row, rows)) sum += std::min(narrowestWidth(cell), room);
            if (sum > room) return false;
        }
        return true;
    };
    // One cell per row is the limit, and a strip without cells still counts as one row.
    int rows = 1;
    while (rows < int(cells.size()) && !fits(rows)) ++rows;
    return rows;
}

}  // namespace

bool insideRowGroup(const QWidget* context) { return isInside<KRowGroupScope>(context); }

KSegmentedStrip::KSegmentedStrip(QWidget* parent) : KControl(parent), cells_(this), focusGroup_(this) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
}

void KSegmentedStrip::setProps(Props next) {
    // Compared before the old props are overwritten.
    const bool resizes = next.stretch != props_.stretch || next.height != props_.height;
    props_ = std::move(next);
    setSizePolicy(props_.stretch ? QSizePolicy::Preferred : QSizePolicy::Maximum, QSizePolicy::Maximum);
    describe();
    // Has to follow describe(), as the hint is measured from the updated cells: a longer label may
    // need another row though neither `stretch` nor `height` changed.
    if (resizes || sizeHint().height() != height()) updateGeometry();
}

void KSegmentedStrip::describe() {
    const bool bar = props_.variant == KSegmentedVariant::bar;
    // Within a row group the box around it draws the lines, so neither the cells nor the strip add
    // one at the foot.
    const bool hairline = props_.variant == KSegmentedVariant::panelRow && !insideRowGroup(this);
    const std::size_t count = props_.segments.size();
    Views cells;
    for (std::size_t i = 0; i < count; ++i) {
        const KSegment<int>& segment = props_.segments[i];
        cells.add(view<SegmentCell>({
                                        .segment = segment,
                                        .variant = props_.variant,
                                        .role = props_.role,
                                        .selected = props_.isSelected && props_.isSelected(segment.value),
                                        .lineBefore = !bar && (i > 0 || props_.leadingDivider),
                                        .lineAfter = !bar && i + 1 == count && props_.trailingDivider,
                                        .hairline = hairline,
                                        .first = i == 0,
                                        .last = i + 1 == count,
                                        .onSelect = props_.onSelect,
                                    })
                      .key(segment.value));
    }
    cells_.update(std::move(cells));
    // Called directly, because new labels change the cells' widths even when the strip keeps its
    // size and gets no resize event.
    place();
    update();
}

ControlInfo KSegmentedStrip::info() const { return {.role = QAccessible::Grouping}; }

double KSegmentedStrip::inset() const {
    return props_.variant == KSegmentedVariant::outlined ? theme().card.borderWidth : 0;
}

// Labels that don't fit beside each other get further rows. So the height follows from the width that the strip has.
QSize KSegmentedStrip::sizeHint() const {
    const ThemeTokens& theme = this->theme();
    // Rounded as in place(), so that cells at their hinted widths fill the hinted strip exactly.
    int width = 2 * qRound(inset());
    for (const ChildViews::Item& item : cells_.items()) width += item.widget->sizeHint().width();
    const double usual = props_.variant == KSegmentedVariant::panelRow ? theme.panel.rowSmall : theme.sizes.row;
    // Only these strips ask for the height of further rows; the others hint at a single one
    // however narrow they are.
    const bool takesRows = props_.stretch && props_.variant == KSegmentedVariant::panelRow && !props_.leadingDivider &&
                           !insideRowGroup(this);
    return {width, qRound(props_.height.value_or(usual)) * (takesRows ? rowsFor(cells_.items(), this->width()) : 1)};
}

// A group of rows may have a little less room between its lines.
QSize KSegmentedStrip::minimumSizeHint() const {
    // Each segment counts with the least width that SegmentCell::minimumSizeHint() gives. Outside
    // a row group the full hinted height is kept, or further rows would be squeezed.
    return {24 * int(props_.segments.size()), insideRowGroup(this) ? 0 : sizeHint().height()};
}

void KSegmentedStrip::place() {
    const int inset = qRound(this->inset());
    const int room = width() - 2 * inset;
    // Rows are limited to what the present height can hold, to the nearest whole row: with rows of
    // 24, a height of 30 holds one and 36 holds two. Until the layout has granted the height that
    // sizeHint() asks for, the cells share fewer rows.
    const int most = std::max(1, qRound((height() - 2 * inset) / theme().panel.rowSmall));
    const int rows = std::min(rowsFor(cells_.items(), room), most);
    for (int row = 0; row < rows; ++row) {
        const std::span<const ChildViews::Item> cells = cellsOfRow(cells_.items(), row, rows);
        std::vector<int> widths;
        int sum = 0;
        for (const ChildViews::Item& cell : cells) {
            widths.push_back(cell.widget->sizeHint().width());
            sum += widths.back();
        }
        // What each cell must give up, rounded up: 310 wished in a room of 300 is 4 for each of
        // three cells. It is used only where the sum exceeds the room.
        const int lacking = (sum - room + int(cells.size()) - 1) / std::max(1, int(cells.size()));
        // A cell with a label can lose this much, from the usual padding down to the smallest on
        // both sides, before its label is cut. With 12 and 4 that is 16.
        const bool fitsCloser = props_.variant == KSegmentedVariant::bar && lacking <= 2 * (theme().spacing.md - theme().spacing.xs);
        if (sum > room && fitsCloser) {
            for (int& width : widths) width -= lacking;  // beside their labels
        } else if (props_.stretch || sum > room) {
            if (sum > room) {
                // Starts again from the narrowest widths, so that spare room becomes padding
                // around every label. In a room of 200, cells that need 60 and 100 have 40 to
                // spare and become 80 and 120. If even these widths don't fit, nothing is added.
                std::transform(cells.begin(), cells.end(), widths.begin(), narrowestWidth);
                const int spare = room - std::accumulate(widths.begin(), widths.end(), 0);
                for (int& width : widths) width += std::max(0, spare / int(widths.size()));  // beside each label alike
            }
            // Hands out the pixels that the division above left over, or cuts the widest cells
            // where room is still lacking. A strip that doesn't stretch and has room enough skips
            // this and keeps its hinted widths.
            widths = shareRoom(widths, room);
        }
        // Both edges come from the same formula, so one row's bottom is the next one's top even if
        // the height doesn't divide: two rows in 45 run from 0 to 22 and from 22 to 45.
        const int top = inset + (height() - 2 * inset) * row / rows, bottom = inset + (height() - 2 * inset) * (row + 1) / rows;
        int x = inset;
        for (std::size_t i = 0; i < widths.size(); ++i) {
            cells[i].widget->setGeometry(x, top, widths[i], bottom - top);
            x += widths[i];
        }
    }
}

void KSegmentedStrip::resizeEvent(QResizeEvent* event) {
    place();
    // Only a new width can change the number of rows. Without that test, a layout that gives the
    // strip another height than it hints at would be asked anew after every change of height.
    if (event->size().width() != event->oldSize().width() && sizeHint().height() != height()) updateGeometry();
}

bool KSegmentedStrip::event(QEvent* event) {
    // Qt posts this to a parent without a layout when a child's size hint changes. The strip
    // places its cells itself, so it has to pass the news upwards and move them here.
    if (event->type() == QEvent::LayoutRequest) {
        updateGeometry();
        place();
    }
    return KControl::event(event);
}

void KSegmentedStrip::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const double line = theme.card.borderWidth;
    if (props_.variant == KSegmentedVariant::outlined) {
        paintBox(painter, rect(), {}, theme.colors.border, line, theme.sizes.controlRadius);
    } else if (props_.variant == KSegmentedVariant::panelRow && !insideRowGroup(this)) {
        painter.fillRect(QRectF(0, height() - line, width(), line), theme.colors.borderSubtle);
    }
}

// From the segments, which leave the arrow keys to their strip.
void KSegmentedStrip::keyPressEvent(QKeyEvent* event) {
    const int key = event->key();
    const auto& items = cells_.items();
    // The cells hold the focus, not the strip, so the starting point is looked up among them.
    const auto focused =
        std::find_if(items.begin(), items.end(), [](const auto& item) { return item.widget->hasFocus(); });
    if (focused == items.end() || !movesAlongStrip(*event)) return KControl::keyPressEvent(event);
    const int count = int(items.size());
    const int step = key == Qt::Key_Left || key == Qt::Key_End ? -1 : 1;
    // Home and End start just outside the strip and step inwards, so the loop below finds the
    // first or last segment that can be tapped.
    int at = key == Qt::Key_Home ? -1 : key == Qt::Key_End ? count : int(focused - items.begin());
    for (at += step; at >= 0 && at < count; at += step) {
        auto* cell = static_cast<SegmentCell*>(items[std::size_t(at)].widget);
        // With four segments, the focus on index 1 and index 2 disabled, Right passes 2 and lands
        // on 3. Past either end the loop stops without wrapping round and the focus stays. Moving
        // it selects nothing.
        if (!cell->isTappable()) continue;
        cell->setFocus(step > 0 ? Qt::TabFocusReason : Qt::BacktabFocusReason);
        return;
    }
}

void KActionStrip::setProps(Props next) {
    KSegmentedStrip::Props strip{.height = theme().panel.rowSmall, .leadingDivider = next.leadingDivider};
    std::vector<Callback<void()>> actions;
    for (KStripAction& action : next.actions) {
        // The value is the index that the action's callback gets in `actions`, taken before it is
        // appended. `enabled` likewise reads onTap before it is moved away.
        strip.segments.push_back({.value = int(actions.size()),
                                  .label = std::move(action.label),
                                  .icon = action.icon,
                                  .leading = std::move(action.leading),
                                  .color = action.color,
                                  .tooltip = std::move(action.tooltip),
                                  .enabled = action.enabled && action.onTap});
        actions.push_back(std::move(action.onTap));
    }
    // Captures a copy of the callbacks, because `actions` ends with this call. An index whose
    // callback is empty belongs to a disabled segment. isSelected stays unset, so no action
    // appears chosen.
    strip.onSelect = [actions](int index) { actions[std::size_t(index)](); };
    KSegmentedStrip::setProps(std::move(strip));
}

}  // namespace quillo
