/*
 * Lays out, draws and hit-tests concentric rings of labelled items. New props are measured into a
 * RingGeometry, which then serves the painting, the hit test and the slots alike, so the three
 * agree on where an item lies. Angles start at the top and run clockwise, with item 0 centred on
 * the top. Pointer events go through point(), which remembers the position and reports a changed
 * hit; a release then selects the hit or cancels.
 */
#include "app/shell/quick_menu/radial_tool_picker.h"

#include <cmath>
#include <numbers>

#include <QFontMetricsF>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QPointer>
#include <QTextBoundaryFinder>

#include "app/ui/kit/text_block.h"

namespace quillo {

namespace {

constexpr double kTurn = 2 * std::numbers::pi;

/// The area of one item around (0, 0). The gap beside it is as wide near the middle as far out.
QPainterPath sector(double inner, double outer, int index, int count, double gap) {
    // Each ring gives up half the gap on both sides, so two neighbours lie one whole gap apart.
    inner += gap / 2;
    outer -= gap / 2;
    QPainterPath path;
    const auto box = [](double radius) { return QRectF(-radius, -radius, 2 * radius, 2 * radius); };
    if (count == 1) {
        path.addEllipse(box(outer));
        path.addEllipse(box(inner));
        return path;  // the inner circle stays open: odd and even
    }
    const double sweep = kTurn / count;
    const double from = index * sweep - sweep / 2;  // clockwise from the top
    // Qt counts degrees anticlockwise from three o'clock, so the top is 90 and clockwise angles
    // are subtracted.
    const auto degrees = [](double angle) { return 90 - angle * 180 / std::numbers::pi; };
    // A gap of fixed width takes a larger angle near the middle: 2 wide, it is about 2.7 degrees
    // at radius 42 and 1.6 at radius 70. The limit of 0 keeps a very narrow item from turning
    // inside out.
    const auto span = [&](double radius) { return std::max(0.0, sweep - gap / radius); };
    const auto start = [&](double radius) { return from + (sweep - span(radius)) / 2; };
    path.arcMoveTo(box(outer), degrees(start(outer)));
    path.arcTo(box(outer), degrees(start(outer)), -span(outer) * 180 / std::numbers::pi);
    // Runs back anticlockwise from the far end of the inner arc. arcTo() draws the straight side
    // that leads there, and closeSubpath() the other one.
    path.arcTo(box(inner), degrees(start(inner) + span(inner)), span(inner) * 180 / std::numbers::pi);
    path.closeSubpath();
    return path;
}

/// One item for assistive technology; the pointer goes through it.
class Slot final : public KControl {
public:
    explicit Slot(QWidget* parent) : KControl(parent) {
        // The picker below gets the mouse and finds the item by direction, over the whole sector
        // and not just this small square.
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setTappable(true);
        setFocusPolicy(Qt::NoFocus);
    }
    // Slots are used again for other items, so both the item and its action are replaced each
    // time.
    void show(const PickerItem& item, std::function<void()> choose) {
        item_ = item;
        choose_ = std::move(choose);
        refresh();
        QWidget::show();
    }
    ControlInfo info() const override {
        return {.role = QAccessible::MenuItem, .label = item_.label, .selected = item_.active};
    }

protected:
    // The picker draws the items itself.
    void paint(QPainter&) override {}
    void tapped() override { choose_(); }

private:
    PickerItem item_;
    std::function<void()> choose_;
};

}  // namespace

RingGeometry::RingGeometry(double ringWidth, double labelGap,
                           const std::vector<std::vector<std::vector<double>>>& widths)
    : first_(1.5 * ringWidth), width_(ringWidth) {
    for (const auto& menu : widths) {
        for (std::size_t ring = 0; ring < menu.size(); ++ring) {
            const std::vector<double>& labels = menu[ring];
            if (labels.empty()) continue;
            const double widest = *std::max_element(labels.begin(), labels.end());
            const double around = double(labels.size()) * (widest + labelGap);
            // Items of a ring share it equally, so the widest label sets the room for each,
            // measured along the middle of the ring. Eight labels of 100 with a gap of 24 need 992
            // around, a middle radius of 157.9; for ring 0 of width 28 the hole then grows to
            // 143.9. The largest need of any ring in any menu wins.
            first_ = std::max(first_, around / kTurn - (double(ring) + 0.5) * ringWidth);
        }
    }
}

std::optional<PickerHit> RingGeometry::hitTest(const QPointF& fromCentre, const PickerRings& rings) const {
    const double distance = std::hypot(fromCentre.x(), fromCentre.y());
    if (rings.empty() || distance < inner(0)) return std::nullopt;
    // Stops at the last ring, however far out the pointer is.
    int ring = 0;
    while (ring + 1 < int(rings.size()) && distance >= outer(ring)) ++ring;
    const int count = int(rings[std::size_t(ring)].size());
    if (count == 0) return std::nullopt;
    const double sweep = kTurn / count;
    // Swapped arguments and the minus sign put 0 at the top and make the angle grow clockwise, as
    // y points down.
    double angle = std::atan2(fromCentre.x(), -fromCentre.y());
    if (angle < 0) angle += kTurn;
    // Half a sweep is added because items are centred on their direction. With four items, 350
    // degrees gives (350 + 45) / 90, rounded down to 4, which the remainder turns into item 0.
    return PickerHit{ring, int(std::floor((angle + sweep / 2) / sweep)) % count};
}

RadialToolPicker::RadialToolPicker(QWidget* parent) : KControl(parent) { setMouseTracking(true); }

void RadialToolPicker::setProps(Props next) {
    const bool differs = replace(props_, std::move(next));
    if (!differs) return;
    measure();
    placeSlots();
    refresh();
    if (!pointer_) return;
    hit_.reset();  // what lies under the pointer now may be something else
    // Queued, so that onHover does not call back into the code that is setting the props. It reads
    // the props and the pointer when it runs, and is dropped if the picker is gone by then.
    QMetaObject::invokeMethod(
        this,
        [this] {
            hit_ = geometry_.hitTest(*pointer_ - props_.centre, props_.rings);
            update();
            props_.onHover(hit_);
        },
        Qt::QueuedConnection);
}

TextStyle RadialToolPicker::labelStyle(bool active) const {
    TextStyle style = text().titleBold();
    style.color = active ? theme().colors.textPrimary : theme().colors.textSecondary;
    return style;
}

void RadialToolPicker::measure() {
    // One style will do for measuring, since labelStyle() varies only the colour.
    const TextStyle style = labelStyle(true);
    std::vector<std::vector<std::vector<double>>> widths;
    const auto add = [&](const PickerRings& rings) {
        auto& menu = widths.emplace_back();
        for (const auto& ring : rings) {
            auto& labels = menu.emplace_back();
            for (const PickerItem& item : ring) labels.push_back(textWidth(item.label, style));
        }
    };
    add(props_.rings);
    for (const PickerRings& rings : props_.sizedFor) add(rings);
    geometry_ = RingGeometry(theme().sizes.row, 2 * theme().spacing.md, widths);
}

void RadialToolPicker::placeSlots() {
    // Counts the slots in use across all rings. Missing ones are added, and those left over from a
    // longer menu are hidden and kept.
    std::size_t used = 0;
    const double side = theme().sizes.row;
    for (int ring = 0; ring < int(props_.rings.size()); ++ring) {
        const auto& items = props_.rings[std::size_t(ring)];
        for (int i = 0; i < int(items.size()); ++i) {
            if (used == slots_.size()) slots_.push_back(new Slot(this));
            const double angle = kTurn * i / double(items.size());
            const QPointF at = props_.centre + geometry_.middle(ring) * QPointF(std::sin(angle), -std::cos(angle)) -
                               QPointF(side, side) / 2;
            auto* slot = static_cast<Slot*>(slots_[used++]);
            slot->setGeometry(QRectF(at, QSizeF(side, side)).toRect());
            slot->show(items[std::size_t(i)], [this, hit = PickerHit{ring, i}] { props_.onSelect(hit); });
        }
    }
    for (; used < slots_.size(); ++used) slots_[used]->hide();
}

void RadialToolPicker::point(const QPointF& position) {
    // Kept even when the hit stays the same, for setProps() to test again against new rings.
    pointer_ = position;
    const auto hit = geometry_.hitTest(position - props_.centre, props_.rings);
    if (std::exchange(hit_, hit) == hit) return;
    update();
    props_.onHover(hit);
}

void RadialToolPicker::enterEvent(QEnterEvent* event) { point(event->position()); }
void RadialToolPicker::mouseMoveEvent(QMouseEvent* event) { point(event->position()); }
// Accepted, so that the release comes here too and the press does not go on to the parent.
void RadialToolPicker::mousePressEvent(QMouseEvent* event) { event->accept(); }

void RadialToolPicker::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    // point() calls onHover, and its receiver may delete the picker.
    const QPointer<RadialToolPicker> alive(this);
    // The release decides by its own position, so a click counts even if no move came before it.
    point(event->position());
    if (!alive) return;
    if (hit_) props_.onSelect(*hit_);
    else props_.onCancel();
}

void RadialToolPicker::changeEvent(QEvent* event) {
    if (event->type() == QEvent::StyleChange || event->type() == QEvent::LanguageChange) measure();
    KControl::changeEvent(event);
}

void RadialToolPicker::paint(QPainter& painter) {
    const ThemeColors& colors = theme().colors;
    const double gap = theme().spacing.xs / 2;
    painter.translate(props_.centre);
    painter.setPen(Qt::NoPen);
    painter.setBrush(withOpacity(colors.bgPanel, 0.85));  // so that no art shines through the gaps
    const int last = int(props_.rings.size()) - 1;
    // A single item from the hole to the outermost edge, without a gap, makes one plain ring
    // behind everything.
    if (last >= 0) painter.drawPath(sector(geometry_.inner(0), geometry_.outer(last), 0, 1, 0));
    for (int ring = 0; ring < int(props_.rings.size()); ++ring) {
        const auto& items = props_.rings[std::size_t(ring)];
        for (int i = 0; i < int(items.size()); ++i) {
            const PickerItem& item = items[std::size_t(i)];
            const bool hovered = hit_ == PickerHit{ring, i};
            const QColor idle = hovered ? mixColors(colors.bgHover, colors.textPrimary, 0.12) : colors.bgElevated;
            // Mixed over the idle colour, so that an active item still shows whether it is pointed
            // at.
            const QColor fill = item.active ? mixColors(idle, colors.tick, hovered ? 0.6 : 0.45) : idle;
            painter.setPen(Qt::NoPen);
            painter.setBrush(fill);
            painter.drawPath(sector(geometry_.inner(ring), geometry_.outer(ring), i, int(items.size()), gap));
            paintLabel(painter, item.label, labelStyle(item.active || hovered), kTurn * i / double(items.size()),
                       geometry_.middle(ring));
        }
    }
}

/// Along the ring, each character turned with it. On the lower half it runs the other way, to read upright.
void RadialToolPicker::paintLabel(QPainter& painter, const QString& label, const TextStyle& style, double angle,
                                  double radius) const {
    const QFont font = style.font();
    const QFontMetricsF metrics(font);
    const double whole = metrics.horizontalAdvance(label);
    // The small tolerance is for labels exactly at the side: rounding can put the cosine of three
    // quarters of a turn just below 0, which would turn that label round.
    const bool below = std::cos(angle) < -1e-9;
    const double sign = below ? -1 : 1;
    // Puts the middle of the line on the radius: an ascent of 12 and a descent of 4 give a
    // baseline 4 below it, with 8 on either side.
    const double baseline = (metrics.ascent() - metrics.descent()) / 2;
    painter.setFont(font);
    painter.setPen(style.color);
    // By grapheme, so that a combining mark stays with its letter.
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, label);
    for (qsizetype from = 0, to = finder.toNextBoundary(); to > 0; from = to, to = finder.toNextBoundary()) {
        // Widths are differences between measured beginnings of the label, so kerning is counted
        // in.
        const double left = metrics.horizontalAdvance(label.left(from));
        const double width = metrics.horizontalAdvance(label.left(to)) - left;
        // Length along the ring divided by the radius is an angle. In a label 40 wide, a first
        // character of 10 has its middle 15 before the label's middle: at radius 50 that is 0.3
        // radians anticlockwise, or clockwise on the lower half.
        const double at = angle + sign * (left + width / 2 - whole / 2) / radius;
        painter.save();
        painter.rotate(at * 180 / std::numbers::pi);
        painter.translate(0, -radius);
        // Turned on the spot after moving out to the ring, which leaves the character in place but
        // upright.
        if (below) painter.rotate(180);
        painter.drawText(QPointF(-width / 2, baseline), label.mid(from, to - from));
        painter.restore();
    }
}

}  // namespace quillo
