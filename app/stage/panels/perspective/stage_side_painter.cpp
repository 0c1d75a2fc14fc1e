/*
 * Paints the stage from a camera that goes around it and notes where handles, items and lights
 * landed, so that pointer tests use the same pixels as the picture. The scale is fitted first and
 * the back plane found next, since the later steps project with one and draw onto the other.
 * Footprints lie undermost, then items, then lights, with the selected light and its handles on
 * top. Lights that are off are left out unless selected.
 */
#include "app/stage/panels/perspective/stage_side_painter.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <QPainter>
#include <QtMath>

#include "app/canvas/lighting_uniforms.h"
#include "app/document/model/layer_tree.h"
#include "app/engine/context/layer_view_source.h"
#include "app/l10n/stage_messages.h"
#include "app/settings/theme/theme_tokens.h"
#include "app/stage/service/light_name.h"
#include "app/ui/kit/text_block.h"

namespace quillo {

namespace {

// The share of half the view that the farthest point may take up.
constexpr double kRoomUsed = 0.84;
// The same number as the projection's own distance; lengthOf() gives wrong pixel sizes if the two
// drift apart.
constexpr double kCameraDistance = 3.2;
constexpr double kAxisLength = 44;  // pixels
constexpr double kRingRadius = 30;
constexpr int kRingParts = 48;
constexpr double kHalo = 10;
constexpr double kFullLight = 0.72;  // the share of the cone that has the light's full strength
constexpr int kFootRows = 96, kFootColumns = 160;

QVector3D at(double x, double y, double z) { return {float(x), float(y), float(z)}; }

// Multiplies the alpha that is already there, so fading twice adds up: 0.5 and then 0.3 leaves
// 0.15.
QColor faded(QColor color, double opacity) {
    color.setAlphaF(float(color.alphaF() * opacity));
    return color;
}

/// One paint, with what it notes for the pointer.
class SidePicture {
public:
    SidePicture(const StageSidePainter& with, QPainter& painter)
        : with_(with), theme_(with.theme), painter_(painter), camera_(with.camera) {}

    StageHitGeometry run() {
        painter_.setRenderHint(QPainter::Antialiasing);
        fit();
        // Noted after fit(), so that the camera handed out has the scale of this picture.
        hits_.camera = camera_;
        // Starts at 0, the plane of the stage, and goes back to the deepest item: depths of 0.2
        // and 0.5 give -0.5. Items in front of the stage do not move it.
        for (const StageSideItem& item : with_.items) back_ = std::min(back_, -item.depth);
        drawFrame();
        for (const LightRole role : shownLights()) drawFootprint(role);
        for (const StageSideItem& item : with_.items) drawItem(item);
        for (const LightRole role : shownLights())
            if (role != with_.selected) drawLight(role);
        drawLight(with_.selected);
        // The notes are moved out, so a SidePicture is good for one run.
        return std::move(hits_);
    }

private:
    const StageLight& light(LightRole role) const { return lightOf(with_.lighting, role); }
    double aspect() const { return camera_.aspect; }
    QPointF project(const QVector3D& point) const { return camera_.project(point); }

    std::vector<LightRole> shownLights() const {
        std::vector<LightRole> shown;
        // The selected light is kept even when off, so that its handles can still be reached.
        for (const LightRole role : enumMembers<LightRole>())
            if (light(role).on || role == with_.selected) shown.push_back(role);
        return shown;
    }

    /// Where a light's marker stands.
    QVector3D placeOf(const StageLight& light) const {
        // x and y run from -1 to 1 across the stage and are mapped to 0 to 1, with y shortened by
        // the aspect. At 0, 0 the marker stands over the middle.
        if (light.pointLight) return at((light.x + 1) / 2, (light.y + 1) / 2 * aspect(), light.lightZ);
        // A light without a place of its own gets a marker 0.9 times its direction away from the
        // middle of the stage.
        const QVector3D towards = lightDirection(light, aspect()) * 0.9f;
        return at(0.5 + towards.x(), aspect() / 2 + towards.y(), towards.z());
    }

    /// As large as everything can be seen.
    void fit() {
        camera_.scale = 1;
        // Starts just above 0 so that the division at the end is always possible. The sizes are
        // half extents, since flat() measures from the middle of the view.
        double width = 0.001, height = 0.001;
        const auto look = [&](const QVector3D& point) {
            const QPointF flat = camera_.flat(point);
            width = std::max(width, std::abs(flat.x()));
            height = std::max(height, std::abs(flat.y()));
        };
        for (const double x : {0.0, 1.0})
            for (const double y : {0.0, aspect()}) look(at(x, y, 0));
        for (const LightRole role : shownLights()) {
            const QVector3D place = placeOf(light(role));
            look(place);
            if (light(role).pointLight) look(at(place.x(), place.y(), 0));
        }
        // Outlines count too, so an item that reaches beyond the frame makes the whole picture
        // smaller.
        for (const StageSideItem& item : with_.items)
            for (const QPolygonF& outline : item.outlines)
                for (const QPointF& point : outline) look(at(point.x(), point.y(), -item.depth));
        // The tighter side decides. In a view of 400 by 200 with extents 0.2 and 0.125 the sides
        // allow 1000 and 800, so the scale is 672 and the farthest point lies 84 of 100 pixels
        // from the middle.
        camera_.scale = kRoomUsed * std::min(camera_.view.width() / 2 / width, camera_.view.height() / 2 / height);
    }

    // ---- Texts ----

    void write(QPointF place, const QString& text, QColor color = {}, bool isCentred = true) {
        TextStyle style = TextStyleSet(theme_).smallMuted();
        if (color.isValid()) style.color = color;
        const QSizeF size(textWidth(text, style), textHeight(style));
        if (isCentred) place -= QPointF(size.width(), size.height()) / 2;
        // The upper bound is kept at 1 or more, because std::clamp needs its bounds in order. A
        // text wider than the view therefore starts at the left edge.
        place.setX(std::clamp(place.x(), 1.0, std::max(camera_.view.width() - size.width() - 1, 1.0)));
        place.setY(std::clamp(place.y(), 1.0, std::max(camera_.view.height() - size.height() - 1, 1.0)));
        paintText(painter_, {place, size + QSizeF(1, 0)}, text, style);
    }

    // ---- The frame ----

    void drawFrame() {
        // The corners go around the stage in order; the winding test below depends on it.
        const QPolygonF corners({project(at(0, 0, 0)), project(at(1, 0, 0)), project(at(1, aspect(), 0)), project(at(0, aspect(), 0))});
        painter_.setBrush(Qt::NoBrush);
        painter_.setPen(QPen(theme_.colors.textMuted, theme_.graph.lineWidthDim));
        painter_.drawPolygon(corners);
        const QPointF middle = project(at(0.5, aspect() / 2, 0));
        const auto label = [&](const QVector3D& place, const QString& text) {
            QPointF point = project(place);
            const QPointF outward = point - middle;
            // Moves the label 11 pixels away from the middle. When the stage is seen edge-on, the
            // two points can coincide and there is no direction to move in.
            if (const double length = std::hypot(outward.x(), outward.y()); length >= 0.001) point += outward / length * 11;
            write(point, text);
        };
        label(at(0.5, 0, 0), QStringLiteral("TOP"));
        label(at(0.5, aspect(), 0), QStringLiteral("BOTTOM"));
        label(at(0, aspect() / 2, 0), QStringLiteral("L"));
        label(at(1, aspect() / 2, 0), QStringLiteral("R"));
        // Sums twice the signed area of the projected frame. With y pointing down, these corners
        // give a positive sum from the front, and turning the stage around reverses their order
        // and the sign.
        double winding = 0;
        for (int i = 0; i < 4; ++i) {
            const QPointF a = corners[i], b = corners[(i + 1) % 4];
            winding += a.x() * b.y() - b.x() * a.y();
        }
        write({4, 4}, winding > 0 ? stageMessages().front() : stageMessages().back(), {}, false);
    }

    // ---- Where light falls ----

    void drawFootprint(LightRole role) {
        const StageLight& light = this->light(role);
        // Only a point light in front of the back plane leaves a patch on it.
        if (!light.on || !light.pointLight || light.lightZ <= back_) return;
        // lightDirection() points towards the light, so the cone's axis is its opposite.
        const QVector3D place = placeOf(light), axis = -lightDirection(light, aspect());
        // The aperture is used as the angle between the axis and the edge, which is half the
        // opening of the cone.
        const double aperture = qDegreesToRadians(std::clamp(light.aperture, 2.0, 90.0));
        // The full cone is painted first and its inner part over it, so the middle looks brighter.
        // An aperture of 60 degrees gives an inner edge at 43.2.
        for (const double angle : {aperture, aperture * kFullLight}) {
            const double least = std::cos(angle);
            QPainterPath lit;
            for (int row = 0; row < kFootRows; ++row) {
                const double top = aspect() * row / kFootRows, bottom = aspect() * (row + 1) / kFootRows;
                const auto isLit = [&](int column) {
                    // A cell is lit when the direction to its middle is within the angle, tested
                    // by comparing cosines. A cell right at the light has no direction and counts
                    // as lit.
                    const QVector3D to = at((column + 0.5) / kFootColumns, (top + bottom) / 2, back_) - place;
                    const double length = to.length();
                    return length < 1e-6 || QVector3D::dotProduct(to, axis) / length >= least;
                };
                for (int column = 0; column < kFootColumns; ++column) {
                    if (!isLit(column)) continue;
                    // Joins neighbouring lit cells into one stripe: columns 10 to 12 give a quad
                    // from 10/160 to 13/160. The inner loop stops on an unlit cell or at the end,
                    // so the outer loop's own step skips nothing that is lit.
                    const int first = column;
                    while (column < kFootColumns && isLit(column)) ++column;
                    const double left = double(first) / kFootColumns, right = double(column) / kFootColumns;
                    lit.addPolygon(QPolygonF({project(at(left, top, back_)), project(at(right, top, back_)),
                                              project(at(right, bottom, back_)), project(at(left, bottom, back_))}));
                    lit.closeSubpath();
                }
            }
            lit.setFillRule(Qt::WindingFill);
            painter_.setRenderHint(QPainter::Antialiasing, false);  // the stripes touch
            painter_.fillPath(lit, faded(light.color, 0.12));
            painter_.setRenderHint(QPainter::Antialiasing);
        }
    }

    // ---- Items ----

    void drawItem(const StageSideItem& item) {
        QPainterPath path;
        for (const QPolygonF& outline : item.outlines) {
            // Fewer than three points enclose no area.
            if (outline.size() < 3) continue;
            QPolygonF projected;
            // A positive depth lies behind the stage, hence the minus.
            for (const QPointF& point : outline) projected << project(at(point.x(), point.y(), -item.depth));
            path.addPolygon(projected);
            path.closeSubpath();
        }
        // The path is only stroked here, but the fill rule also decides what contains() accepts
        // later. With it, overlapping outlines wound the same way do not cancel into holes.
        path.setFillRule(Qt::WindingFill);
        const QColor color = item.isSelected ? theme_.colors.textPrimary : faded(theme_.colors.textMuted, 0.75);
        const double width = item.isSelected ? theme_.graph.lineWidth : theme_.graph.lineWidthDim;
        painter_.strokePath(path, QPen(color, width, Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin));
        // Keeps the paint order, which itemUnderPoint() reads backwards to find the topmost item.
        hits_.items.push_back({path, item.id});
        if (item.isSelected)
            drawAxes(at(item.centre.x(), item.centre.y(), -item.depth), {.mode = StageDragMode::instanceAxis, .item = item.id});
    }

    // ---- Lights ----

    void drawLight(LightRole role) {
        const StageLight& light = this->light(role);
        const bool isSelected = role == with_.selected;
        const double opacity = light.on ? 1 : 0.5;
        const QColor color = faded(isSelected ? theme_.colors.textPrimary : theme_.colors.textMuted, opacity);
        // A point light is behind when it is beyond the plane of the stage, any other when it is
        // turned more than 90 degrees to either side.
        const bool isBehind = light.pointLight ? light.lightZ < 0 : std::abs(light.yaw) > 90;
        const QVector3D place = placeOf(light);
        const QPointF marker = project(place);
        const auto pen = [&](QColor lineColor, double width, bool isDashed) {
            QPen line(lineColor, width);
            // Qt counts dashes in pen widths, so dividing by the width keeps them 4 pixels long:
            // at width 2 the pattern is 2 and 2.
            if (isDashed) line.setDashPattern({4 / width, 4 / width});
            return line;
        };
        if (light.pointLight) {
            painter_.setPen(pen(faded(theme_.colors.textMuted, 0.5), theme_.graph.gridWidth, isBehind));
            // Drops straight back from the light, which shows where it stands over the back plane.
            painter_.drawLine(marker, project(at(place.x(), place.y(), back_)));
            const QVector3D towards = lightDirection(light, aspect());
            if (std::abs(towards.z()) > 0.001f) {
                // The number of steps against the direction until z reaches the back plane. From z
                // 0.5 to a plane at -0.25 with a direction z of 0.5 that is 1.5. A direction
                // nearly parallel to the plane has no usable meeting point and was ruled out
                // above.
                const double way = (place.z() - back_) / towards.z();
                painter_.setPen(pen(faded(color, 0.6), theme_.graph.lineWidthDim, true));
                painter_.drawLine(marker, project(at(place.x() - towards.x() * way, place.y() - towards.y() * way, back_)));
            }
        } else {
            // Without a place, the light is drawn as an arrow from its marker to the middle of the
            // back plane.
            const QPointF end = project(at(0.5, aspect() / 2, back_));
            painter_.setPen(pen(color, isSelected ? theme_.graph.lineWidth : theme_.graph.lineWidthDim, isBehind));
            painter_.drawLine(marker, end);
            drawArrowhead(marker, end, color);
        }
        painter_.setPen(Qt::NoPen);
        if (with_.hoveredLight == role) {
            painter_.setBrush(faded(color, 0.3));
            painter_.drawEllipse(marker, kHalo, kHalo);
        }
        painter_.setBrush(color);
        if (light.pointLight) painter_.drawEllipse(marker, 5, 5);
        // Noted for each light drawn, selected or not, so that another light can be found by its
        // marker.
        hits_.lights.push_back({marker, role});
        const StageMessages say = stageMessages();
        write(marker - QPointF(0, 14), lightName(role), color);
        if (isBehind) write(marker + QPointF(0, 14), say.behind(), color);
        if (!isSelected) return;
        // Only a point light can be moved along axes; the marker of any other follows from its
        // angles, so it gets just the two rings.
        if (light.pointLight) drawAxes(place, {.mode = StageDragMode::lightAxis, .light = role});
        drawRing(place, {.mode = StageDragMode::yaw, .light = role}, theme_.colors.success);
        drawRing(place, {.mode = StageDragMode::pitch, .light = role}, theme_.colors.error);
    }

    // ---- Handles ----

    /// In stage widths, at the depth of the stage.
    double lengthOf(double pixels) const { return kCameraDistance / std::max(camera_.scale, 1e-6) * pixels; }

    void drawAxes(const QVector3D& place, StageDragTarget target) {
        // Turned from pixels into stage widths so that handles keep their size whatever fit()
        // chose. At scale 640, 44 pixels are 3.2 / 640 * 44 = 0.22. Perspective still makes them
        // larger nearer to the camera.
        const double length = lengthOf(kAxisLength), width = theme_.graph.lineWidth;
        const QPointF tail = project(place);
        const std::pair<QVector3D, QColor> axes[] = {{{float(length), 0, 0}, theme_.colors.error},
                                                     {{0, float(length), 0}, theme_.colors.success},
                                                     {{0, 0, float(length)}, theme_.colors.textPrimary}};
        for (const WorldAxis axis : enumMembers<WorldAxis>()) {
            // The table is indexed by the enum's value, so its order has to follow WorldAxis.
            const auto& [way, color] = axes[std::size_t(axis)];
            const QPointF tip = project(place + way);
            // Set before the comparison, which takes in the axis as well as the item or light.
            target.axis = axis;
            const bool isHovered = with_.hovered == target;
            if (isHovered) {
                painter_.setPen(QPen(faded(color, 0.3), 5 * width, Qt::SolidLine, Qt::RoundCap));
                painter_.drawLine(tail, tip);
            }
            painter_.setPen(QPen(color, isHovered ? 2 * width : width));
            painter_.drawLine(tail, tip);
            drawArrowhead(tail, tip, color);
            // Only the tip is noted, so the shaft of an arrow cannot be grabbed.
            hits_.points.push_back({tip, target});
        }
    }

    void drawArrowhead(QPointF tail, QPointF tip, const QColor& color) {
        const QPointF way = tip - tail;
        const double length = std::hypot(way.x(), way.y());
        // An axis that points at the viewer shrinks to a dot and has no direction for a head.
        if (length < 0.001) return;
        const QPointF along = way / length, across(-along.y(), along.x());
        // The head is 9 pixels long and 8 wide at its base, whatever the scale.
        const QPointF base = tip - 9 * along;
        painter_.setPen(Qt::NoPen);
        painter_.setBrush(color);
        painter_.drawPolygon(QPolygonF({tip, base + 4 * across, base - 4 * across}));
    }

    void drawRing(const QVector3D& place, const StageDragTarget& target, const QColor& color) {
        const double radius = lengthOf(kRingRadius), width = theme_.graph.lineWidth;
        std::vector<QPointF> points;
        // Runs one step past the last part, so the 49th point meets the first and closes the ring.
        for (int i = 0; i <= kRingParts; ++i) {
            const double angle = 2 * std::numbers::pi * i / kRingParts;
            const double first = radius * std::cos(angle), second = radius * std::sin(angle);
            // The yaw ring lies in the x-z plane, around the vertical axis, and the pitch ring in
            // the y-z plane, around x. Neighbouring points are about 2 * pi * 30 / 48 = 3.9 pixels
            // apart or less at the stage's depth, close enough for a hit test that measures points
            // alone.
            points.push_back(project(place + (target.mode == StageDragMode::yaw ? at(first, 0, second) : at(0, first, second))));
        }
        const bool isHovered = with_.hovered == target;
        painter_.setBrush(Qt::NoBrush);
        if (isHovered) {
            painter_.setPen(QPen(faded(color, 0.3), 5 * width, Qt::SolidLine, Qt::RoundCap));
            painter_.drawPolyline(points.data(), int(points.size()));
        }
        painter_.setPen(QPen(faded(color, isHovered ? 1 : 0.85), isHovered ? 2 * width : width));
        painter_.drawPolyline(points.data(), int(points.size()));
        // Moves the points away, so this has to come after the last drawing of them.
        hits_.lines.push_back({std::move(points), target});
    }

    // Held by reference like the theme and the painter, so all three must outlive the picture.
    const StageSidePainter& with_;
    const ThemeTokens& theme_;
    QPainter& painter_;
    // A copy, because fit() changes the scale and the caller's camera must stay as it is.
    StageProjection camera_;
    double back_ = 0;  // the plane behind everything
    StageHitGeometry hits_;
};

}  // namespace

std::vector<QPainterPath> collectVisibleLayerOutlines(LayerViewSource& source) {
    std::vector<QPainterPath> outlines;
    // The lambda receives itself as an argument, since it has no name of its own to call for
    // nested groups.
    const auto add = [&](const auto& self, const LayerList& layers) -> void {
        for (const auto& layer : layers) {
            // The source has the last word on visibility, with the layer's own flag passed in. A
            // hidden group is skipped along with everything in it.
            if (!source.layerFlag(layer->id, layer->isVisible).value()) continue;
            // A group adds the outlines of its children but none of its own.
            if (const auto* const group = layerAs<GroupLayer>(layer.get())) self(self, group->children);
            else if (const QPainterPath* const outline = layer->outline()) outlines.push_back(*outline);
        }
    };
    // A source without a layer tree gives an empty list.
    if (const LayerDocument* const tree = source.layerTree()) add(add, tree->rootLayers);
    return outlines;
}

// Each paint gets a fresh SidePicture, so no handles of an earlier picture stay behind.
StageHitGeometry StageSidePainter::paint(QPainter& painter) { return SidePicture(*this, painter).run(); }

}  // namespace quillo
