/*
 * Paints a bar with a line along its bottom, holding tags that scroll sideways and controls at the
 * end. The strip turns each tag it is given into a cell and moves the texts and callbacks into it.
 * A cell lays out a spring and, if it can be removed, a button; the label is no child but is
 * painted into the spring's room. Size and paint of a cell therefore both have to account for the
 * label themselves.
 */
#include "app/ui/kit/tag_strip.h"

#include <QPainter>

#include "app/l10n/common_messages.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/kit/tooltip.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

// Limits for the width of a cell, in sizeHint().
constexpr int kLeast = 80;
constexpr int kMost = 200;

class TagCell final : public KContainer {
public:
    struct Props {
        QString label = {};
        bool active = false;
        QColor color = {};
        Callback<void()> onTap = {};
        Callback<void()> onRemove = {};
        QString removeLabel = {};

        bool operator==(const Props&) const = default;
    };

    explicit TagCell(QWidget* parent) : KContainer(parent) {
        // Never wider than its hint; since the minimum is the hint as well, a cell has one fixed
        // width.
        setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred);
    }

    void setProps(Props next) {
        const ThemeTokens& theme = this->theme();
        // The spring has to stay first, as paint() takes child(0) for the label's room. All this
        // reads `next` before it is moved from below.
        arrange({.direction = Direction::Row, .gap = theme.spacing.xs, .padding = {theme.spacing.sm, 0}},
                {spring(), when(bool(next.onRemove), [&] {
                     return view<KIconButton>(
                         {.icon = "x",
                          .tooltip = next.removeLabel.isEmpty() ? commonMessages().remove() : next.removeLabel,
                          .size = KIconSize::small,
                          .color = theme.colors.textMuted,
                          .onTap = next.onRemove});
                 })});
        // Without a callback the cell can't be tapped, which matters because tapped() calls it
        // unchecked.
        setTappable(bool(next.onTap));
        FocusGroup::setCurrent(this, next.active);
        if (replace(props_, std::move(next))) refresh();
    }

    ControlInfo info() const override {
        return {.role = QAccessible::PageTab, .label = props_.label, .selected = props_.active};
    }
    QSize sizeHint() const override {
        // Padding, gap and button only; the label's width is added below. With 40 for the parts, a
        // label of 90 gives 130, one of 20 gives 80 instead of 60, and one of 300 gives 200.
        const QSize parts = KContainer::sizeHint();
        return {std::clamp(parts.width() + textWidth(props_.label, text().bodySecondary()), kLeast, kMost),
                parts.height()};
    }
    // As large as the hint, so that many tags overflow and scroll instead of being squeezed.
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void tapped() override { props_.onTap(); }
    double focusRadius() const override { return 0; }

    void paint(QPainter& painter) override {
        const ThemeColors& colors = theme().colors;
        const QColor lit = props_.color.isValid() ? props_.color : colors.textPrimary;
        const QColor rest = isTappable() && hovered() ? colors.bgHover : QColor();
        painter.fillRect(rect(), fill_.next(props_.active ? lit : rest));
        TextStyle style = text().bodySecondary();
        if (props_.active) {
            // Keeps the label readable on the fill. Without a colour of its own the fill is
            // textPrimary, so the two are alike and the text takes bgPanel; on a fill of the
            // opposite lightness it stays textPrimary.
            const bool alike = isLightVisible(lit) == isLightVisible(colors.textPrimary);
            style.color = alike ? colors.bgPanel : colors.textPrimary;
        }
        const QRectF room(child(0)->x(), 0, child(0)->width(), height());
        paintText(painter, room.adjusted(0, 0, 1, 0), props_.label, style);
        // Done while painting, when the width left by the layout is known.
        setLabelTooltip(this, {}, props_.label, style, room.width());
    }

private:
    Props props_;
    FadingColor fill_{this};
};

}  // namespace

KTagStrip::KTagStrip(QWidget* parent) : KContainer(parent) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

void KTagStrip::setProps(Props next) {
    const ThemeTokens& theme = this->theme();
    onTap_ = std::move(next.onTap);
    background_ = next.background;
    // tapped() calls onTap_ unchecked, so the strip is tappable only while there is one.
    setTappable(bool(onTap_));
    Views tags;
    for (KTag& tag : next.tags) {
        tags.add(view<TagCell>({.label = std::move(tag.label),
                                .active = tag.active,
                                .color = next.tagColor,
                                .onTap = std::move(tag.onTap),
                                .onRemove = std::move(tag.onRemove),
                                .removeLabel = std::move(tag.removeLabel)}));
    }
    // The bottom padding leaves the line drawn in paint() uncovered. The scroller expands and so
    // pushes the trailing controls to the end.
    arrange(
        {.direction = Direction::Row, .gap = theme.panel.headingHeight, .padding = {0, 0, 0, theme.card.borderWidth}},
        {scrolling(ScrollAxis::Horizontal, row({.align = Align::Stretch}, std::move(tags))).expand(),
         std::move(next.trailing)});
    update();
}

// The height comes from the theme, whatever the children ask for, and the fixed vertical policy
// holds the strip to it.
QSize KTagStrip::sizeHint() const { return {KContainer::sizeHint().width(), qRound(theme().panel.headingHeight)}; }

void KTagStrip::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const double line = theme.card.borderWidth;
    painter.fillRect(rect(), background_.isValid() ? background_ : theme.colors.bgBar);
    painter.fillRect(QRectF(0, height() - line, width(), line), theme.colors.border);
}

}  // namespace quillo
