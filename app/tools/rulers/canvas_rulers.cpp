/*
 * Draws two rulers, guides and a mirror axis on a canvas widget, and lets the pointer create, move
 * and remove guides and shift or turn the axis. The lines live in the document, in CanvasGuides
 * and MirrorSwitch, and changes to them call repaint; drag_ holds just the running drag. press()
 * picks what is grabbed, move() turns pointer places into document positions and writes them back,
 * and release() decides whether a guide stays. Pointer places include the rulers, so conversions
 * allow for their thickness.
 */
#include "app/tools/rulers/canvas_rulers.h"

#include <algorithm>
#include <cmath>

#include <QPainter>
#include <QWidget>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/mirror_switch.h"
#include "app/engine/context/viewport.h"
#include "app/settings/theme/theme_tokens.h"
#include "app/tools/common/mirroring.h"
#include "app/tools/rulers/ruler_ticks.h"
#include "app/ui/kit/icon.h"
#include "app/ui/kit/text_style.h"

namespace quillo {

namespace {

constexpr double kGuideHandle = 8;  // how thick a guide is to the pointer
constexpr double kMirrorHandle = 22;
constexpr double kLabelRoom = 80;

// A horizontal line is placed by its y and a vertical one by its x, so this picks the one
// coordinate that matters for a line.
double along(Qt::Orientation guide, QPointF at) { return guide == Qt::Horizontal ? at.y() : at.x(); }

}  // namespace

CanvasRulers::CanvasRulers(EditorContext& context, const QWidget& canvas, std::function<void()> repaint)
    : context_(context), canvas_(canvas) {
    const auto& mirror = context.document.part<MirrorSwitch>();
    listeners_.listen(mirror.on, repaint);
    listeners_.listen(mirror.axis, repaint);
    listeners_.listen(mirror.centre, repaint);
    listeners_.listen(context.document.part<CanvasGuides>().lines, repaint);
}

// ---- Places ----

QSizeF CanvasRulers::size() const { return canvas_.size(); }
double CanvasRulers::thickness() const { return context_.viewport.inset; }

// Qt applies the left factor first: the viewport's transform, then the shift past the rulers. At
// scale 2 with rulers of 28, document x 50 lands at 50 * 2 + 28 = 128.
QTransform CanvasRulers::view() const {
    return context_.viewport.transform() * QTransform::fromTranslate(thickness(), thickness());
}

// The position fills both coordinates because one of them is dropped afterwards. That holds as
// long as the view scales and shifts without turning, so that x does not depend on y.
double CanvasRulers::toCanvas(Qt::Orientation guide, double position) const {
    return along(guide, view().map(QPointF(position, position)));
}

double CanvasRulers::toDocument(Qt::Orientation guide, double at) const {
    QPointF document;
    context_.viewport.toDocument(QPointF(at, at) - QPointF(thickness(), thickness()), document);
    return along(guide, document);
}

Qt::Orientation CanvasRulers::mirrorLine() const {
    return context_.document.part<MirrorSwitch>().axis.value() == MirrorAxis::vertical ? Qt::Vertical : Qt::Horizontal;
}

double CanvasRulers::mirrorPosition() const { return toCanvas(mirrorLine(), along(mirrorLine(), mirrorCentre(context_.document))); }

/// In the middle of the axis.
QRectF CanvasRulers::mirrorHandle() const {
    const double across = mirrorPosition();
    // The handle sits near the ruler its line starts from: with rulers of 28 it spans 39 to 61
    // along the axis, and 11 pixels to either side of it.
    const QPointF centre = mirrorLine() == Qt::Vertical ? QPointF(across, thickness() + kMirrorHandle)
                                                        : QPointF(thickness() + kMirrorHandle, across);
    return QRectF(centre - QPointF(kMirrorHandle, kMirrorHandle) / 2, QSizeF(kMirrorHandle, kMirrorHandle));
}

std::optional<std::size_t> CanvasRulers::guideAt(QPointF at) const {
    const auto& guides = context_.document.part<CanvasGuides>().lines.value();
    // Over the rulers no guide is found, so a press there makes a new one even where an old line
    // would pass.
    if (at.x() < thickness() || at.y() < thickness()) return std::nullopt;
    // Of two guides within 4 pixels of the pointer, the earlier one in the list is taken.
    for (std::size_t i = 0; i < guides.size(); ++i)
        if (std::abs(toCanvas(guides[i].orientation, guides[i].position) - along(guides[i].orientation, at)) <= kGuideHandle / 2)
            return i;
    return std::nullopt;
}

// Asks in the same order as press(), handle before guide before ruler, so that the cursor
// announces what a press would take.
std::optional<Qt::CursorShape> CanvasRulers::cursorAt(QPointF at) const {
    const auto across = [](Qt::Orientation line) { return line == Qt::Vertical ? Qt::SplitHCursor : Qt::SplitVCursor; };
    if (context_.document.part<MirrorSwitch>().on.value() && mirrorHandle().contains(at)) return across(mirrorLine());
    if (const auto guide = guideAt(at)) return across(context_.document.part<CanvasGuides>().lines.value()[*guide].orientation);
    if (at.x() < thickness() || at.y() < thickness()) return Qt::ArrowCursor;
    return std::nullopt;
}

// ---- The pointer ----

bool CanvasRulers::press(QPointF at) {
    if (context_.document.part<MirrorSwitch>().on.value() && mirrorHandle().contains(at)) {
        grab(at, mirrorLine(), along(mirrorLine(), mirrorCentre(context_.document)), std::nullopt);
        return true;
    }
    auto& lines = context_.document.part<CanvasGuides>().lines;
    if (const auto guide = guideAt(at)) {
        grab(at, lines.value()[*guide].orientation, lines.value()[*guide].position, guide);
        return true;
    }
    const bool onTop = at.y() < thickness(), onLeft = at.x() < thickness();
    if (!onTop && !onLeft) return false;
    if (onTop && onLeft) return true;  // the corner
    const Qt::Orientation line = onTop ? Qt::Horizontal : Qt::Vertical;
    std::vector<CanvasGuide> guides = lines.value();
    // The guide is created under the pointer, still inside the ruler, where paint() does not draw
    // it; move() brings it to the inner edge or beyond. Since it starts exactly at the pointer,
    // grip stays 0.
    guides.push_back({line, toDocument(line, along(line, at))});
    // The index has to be read before the list is moved away below.
    drag_ = Drag{.guide = guides.size() - 1, .press = PointerPress(at, view(), PointerPress::Kind::outline)};
    lines.set(std::move(guides));
    return true;
}

// The grip is the offset between line and pointer, kept so that the line does not jump to the
// pointer. A guide at 150 pressed where the document reads 149 gets a grip of 1.
void CanvasRulers::grab(QPointF at, Qt::Orientation line, double position, std::optional<std::size_t> guide) {
    drag_ = Drag{.guide = guide, .press = PointerPress(at, view()), .grip = position - toDocument(line, along(line, at))};
}

void CanvasRulers::move(QPointF at) {
    // Until moveTo() reports true nothing is moved, which lets release() treat a small jitter as a
    // click.
    if (!drag_ || !drag_->press.moveTo(at, view())) return;
    const auto positionOf = [&](Qt::Orientation line) {
        return toDocument(line, along(line, drag_->press.position(view()))) + drag_->grip;
    };
    if (!drag_->guide) return moveMirror(positionOf(mirrorLine()));
    auto& lines = context_.document.part<CanvasGuides>().lines;
    std::vector<CanvasGuide> guides = lines.value();
    // The list may have become shorter during the drag, and then the index no longer names a
    // guide.
    if (*drag_->guide >= guides.size()) return;
    CanvasGuide& guide = guides[*drag_->guide];
    const Qt::Orientation line = guide.orientation;
    const double end = line == Qt::Horizontal ? size().height() : size().width();
    // The guide stops at the ruler's inner edge and at the far edge of the canvas. Its position
    // therefore cannot tell that it was pulled onto the ruler, which is why release() looks at the
    // pointer.
    guide.position = std::clamp(positionOf(line), toDocument(line, thickness()), toDocument(line, end));
    lines.set(std::move(guides));
}

/// Dragged onto its ruler, the axis turns to the other direction.
void CanvasRulers::moveMirror(double position) {
    auto& mirror = context_.document.part<MirrorSwitch>();
    const Qt::Orientation line = mirrorLine();
    const double end = line == Qt::Horizontal ? size().height() : size().width();
    QPointF centre = mirrorCentre(context_.document);
    if (position >= toDocument(line, thickness())) {
        position = std::min(position, toDocument(line, end));
        line == Qt::Vertical ? centre.setX(position) : centre.setY(position);
        mirror.centre.set(centre);
        return;
    }
    const Qt::Orientation other = line == Qt::Vertical ? Qt::Horizontal : Qt::Vertical;
    // The turned axis goes to the middle of the canvas behind the ruler. With a height of 328 and
    // rulers of 28 that is 28 + 300 / 2 = 178.
    const double middle = toDocument(other, thickness() + ((other == Qt::Horizontal ? size().height() : size().width()) - thickness()) / 2);
    other == Qt::Vertical ? centre.setX(middle) : centre.setY(middle);
    mirror.axis.set(other == Qt::Vertical ? MirrorAxis::vertical : MirrorAxis::horizontal);
    mirror.centre.set(centre);
    // The drag ends with the turn: its grip belongs to the former direction, and further moves
    // would be read against the new one.
    drag_.reset();
}

/// A click takes a guide away, and so does leaving it on its ruler.
void CanvasRulers::release(QPointF at) {
    // The last place counts too. This may end the drag by turning the axis, so drag_ is read
    // afterwards.
    move(at);
    const std::optional<Drag> drag = std::exchange(drag_, std::nullopt);
    if (!drag || !drag->guide) return;
    auto& lines = context_.document.part<CanvasGuides>().lines;
    std::vector<CanvasGuide> guides = lines.value();
    if (*drag->guide >= guides.size()) return;
    const bool isOnRuler = along(guides[*drag->guide].orientation, at) <= thickness();
    // A guide survives when it was really dragged and let go off its ruler. A press on the ruler
    // without a drag therefore leaves no guide behind.
    if (drag->press.isDrag() && !isOnRuler) return;
    guides.erase(guides.begin() + std::ptrdiff_t(*drag->guide));
    lines.set(std::move(guides));
}

// ---- Painting ----

void CanvasRulers::paint(QPainter& painter) const {
    const ThemeTokens& theme = appThemeTokens();
    const double edge = thickness();
    painter.save();
    painter.resetTransform();
    painter.setRenderHint(QPainter::Antialiasing, false);

    const auto line = [&](Qt::Orientation direction, double at) {
        return direction == Qt::Horizontal ? QLineF(edge, at, size().width(), at) : QLineF(at, edge, at, size().height());
    };
    const auto isShown = [&](Qt::Orientation direction, double at) {
        return at >= edge && at <= (direction == Qt::Horizontal ? size().height() : size().width());
    };
    QColor ink = theme.colors.textPrimary;
    ink.setAlphaF(0.7f);
    painter.setPen(QPen(ink, 1));
    for (const CanvasGuide& guide : context_.document.part<CanvasGuides>().lines.value())
        if (const double at = std::round(toCanvas(guide.orientation, guide.position)); isShown(guide.orientation, at))
            painter.drawLine(line(guide.orientation, at));

    if (const double at = std::round(mirrorPosition());
        context_.document.part<MirrorSwitch>().on.value() && isShown(mirrorLine(), at)) {
        painter.setPen(QPen(theme.gizmo.lineColor, 1, Qt::DashLine));
        painter.drawLine(line(mirrorLine(), at));
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(theme.colors.borderSubtle, 1));
        painter.setBrush(theme.colors.bgElevated);
        const QRectF handle = mirrorHandle().adjusted(0.5, 0.5, -0.5, -0.5);
        painter.drawRoundedRect(handle, 4, 4);
        paintIcon(painter, handle, mirrorLine() == Qt::Vertical ? Icon("flip-horizontal") : Icon("flip-vertical"),
                  theme.sizes.iconSmall, theme.colors.textPrimary);
        painter.setRenderHint(QPainter::Antialiasing, false);
    }
    // The rulers go over guides, axis and handle. Both begin past the corner, so the corner is
    // filled separately.
    paintRuler(painter, Qt::Horizontal);
    paintRuler(painter, Qt::Vertical);
    painter.fillRect(QRectF(0, 0, edge, edge), theme.colors.bgPanel);
    painter.restore();
}

void CanvasRulers::paintRuler(QPainter& painter, Qt::Orientation direction) const {
    const ThemeTokens& theme = appThemeTokens();
    const bool isLevel = direction == Qt::Horizontal;
    const double edge = thickness(), length = (isLevel ? size().width() : size().height()) - edge;
    painter.save();
    // Both are painted as the upper one; the left one is that turned about its lower edge.
    if (isLevel) painter.translate(edge, 0);
    else painter.translate(0, edge);
    painter.fillRect(isLevel ? QRectF(0, 0, length, edge) : QRectF(0, 0, edge, length), theme.colors.bgPanel);

    const QTransform& view = context_.viewport.transform();
    // The ruler starts where the viewport starts, so the viewport's shift is the place of document
    // 0 on it, without adding the thickness.
    const std::vector<RulerTick> ticks = rulerTicks(context_.viewport.scale(), isLevel ? view.dx() : view.dy(), length);
    TextStyle style = TextStyleSet(theme).styleFor(theme.colors.textMuted, 9);
    const QFont font = style.font();
    painter.setFont(font);
    const QFontMetricsF metrics(font);
    const double text = metrics.height();
    std::vector<QLineF> minor, major;
    for (const RulerTick& tick : ticks) {
        const double at = std::round(tick.position);
        // Labelled ticks are longer. With an edge of 28 a plain tick starts at 20.16, and a
        // labelled one just below its text but no later than 16.8.
        const double from = tick.label.isEmpty() ? 0.72 * edge : std::min(text + 4, 0.6 * edge);
        (tick.label.isEmpty() ? minor : major).push_back(isLevel ? QLineF(at, from, at, edge) : QLineF(from, at, edge, at));
        const double half = metrics.horizontalAdvance(tick.label) / 2;
        if (tick.label.isEmpty() || at < half || at > length - half) continue;
        painter.setPen(style.color);
        const QRectF room(-kLabelRoom / 2, 0, kLabelRoom, text);
        painter.save();
        painter.translate(isLevel ? QPointF(at, 2) : QPointF(2, at));
        if (!isLevel) painter.rotate(-90);
        painter.drawText(room, Qt::AlignHCenter | Qt::AlignTop, tick.label);
        painter.restore();
    }
    painter.setPen(QPen(theme.colors.border, 1));
    painter.drawLines(minor.data(), int(minor.size()));
    painter.setPen(QPen(theme.colors.textMuted, 1));
    painter.drawLines(major.data(), int(major.size()));
    painter.setPen(QPen(theme.colors.borderSubtle, 1));
    painter.drawLine(isLevel ? QLineF(0, edge - 1, length, edge - 1) : QLineF(edge - 1, 0, edge - 1, length));
    painter.restore();
}

}  // namespace quillo
