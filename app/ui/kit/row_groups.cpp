#include "app/ui/kit/row_groups.h"

#include <QPainter>

#include "app/ui/kit/container.h"

namespace quillo {

namespace {

/// A row whose lines are drawn here, so that strips in it draw none.
class RowGroup final : public KContainer {
public:
    struct Props {
        GroupEdges edges;
        Views children;
    };

    explicit RowGroup(QWidget* parent) : KContainer(parent), scope_(this) {
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    }

    void setProps(Props next) {
        edges_ = next.edges;
        const double line = theme().card.borderWidth;
        const auto room = [&](bool edge) { return edge ? line : 0; };
        arrange({.direction = Direction::Row,
                 .padding = {room(edges_.sides), room(edges_.top), room(edges_.sides), room(edges_.bottom)},
                 .align = Align::Stretch},
                std::move(next.children));
        update();
    }

    ControlInfo info() const override { return {.role = QAccessible::Grouping}; }
    QSize sizeHint() const override { return {KContainer::sizeHint().width(), qRound(theme().panel.rowSmall)}; }
    QSize minimumSizeHint() const override { return {KContainer::minimumSizeHint().width(), sizeHint().height()}; }

protected:
    void paint(QPainter& painter) override {
        const double line = theme().card.borderWidth;
        const QColor color = theme().colors.borderSubtle;
        if (edges_.top) painter.fillRect(QRectF(0, 0, width(), line), color);
        if (edges_.bottom) painter.fillRect(QRectF(0, height() - line, width(), line), color);
        if (!edges_.sides) return;
        painter.fillRect(QRectF(0, 0, line, height()), color);
        painter.fillRect(QRectF(width() - line, 0, line, height()), color);
    }

private:
    KRowGroupScope scope_;
    GroupEdges edges_;
};

/// A line as tall as its row.
class Divider final : public KControl {
public:
    struct Props {};
    explicit Divider(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred); }
    void setProps(Props) {}
    ControlInfo info() const override { return {.role = QAccessible::Separator}; }
    QSize sizeHint() const override { return {qRound(theme().card.borderWidth), 0}; }

protected:
    void paint(QPainter& painter) override { painter.fillRect(rect(), theme().colors.borderSubtle); }
};

/// Padding and frame from the theme in force.
class ThemedBox final : public KContainer {
public:
    enum class Kind : std::uint8_t { inset, cell };
    struct Props {
        Kind kind = Kind::inset;
        bool centre = false;
        Views children;
    };

    using KContainer::KContainer;

    void setProps(Props next) {
        kind_ = next.kind;
        const ThemeSpacing& spacing = theme().spacing;
        switch (kind_) {
            case Kind::inset: arrange({.padding = {spacing.xs}}, std::move(next.children)); break;
            case Kind::cell:
                arrange({.direction = Direction::Row,
                         .gap = spacing.xs,
                         .padding = {spacing.sm, 0},
                         .pack = next.centre ? Align::Center : Align::Start},
                        std::move(next.children));
                break;
        }
        update();
    }

    ControlInfo info() const override { return {.role = QAccessible::Grouping}; }

protected:
    void paint(QPainter& painter) override {
        if (kind_ != Kind::inset) return;
        const ThemeTokens& theme = this->theme();
        paintBox(painter, rect(), theme.colors.bgPanel, theme.colors.border, theme.card.borderWidth, theme.card.radius);
    }

private:
    Kind kind_ = Kind::inset;
};

}  // namespace

View actionGroup(std::vector<KStripAction> actions, std::vector<View> others) {
    Views children;
    children.add(view<KActionStrip>({.actions = std::move(actions)}).expand());
    for (View& other : others) {
        children.add(view<Divider>());
        children.add(std::move(other).expand(2));
    }
    return view<RowGroup>({{.top = true}, std::move(children)});
}

View edgedGroup(GroupEdges edges, Views children) { return view<RowGroup>({edges, std::move(children)}); }

View groupCell(GroupCellStyle style, Views children) {
    View cell = view<ThemedBox>({ThemedBox::Kind::cell, style.centre, std::move(children)});
    if (style.width >= 0) cell = std::move(cell).width(style.width);
    else if (style.expand) cell = std::move(cell).expand();
    if (!style.divider) return cell;
    const bool expands = style.width < 0 && style.expand;
    View both = row({.align = Align::Stretch}, {std::move(cell), view<Divider>()});
    return expands ? std::move(both).expand() : std::move(both);
}

View insetBox(Views children) { return view<ThemedBox>({ThemedBox::Kind::inset, false, std::move(children)}); }

}  // namespace quillo
