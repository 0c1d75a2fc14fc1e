// What the cage builder paints: the cages of the selected layer, what is being drawn, and three views of how the layer
// follows its cage.

#include <algorithm>
#include <cmath>

#include "app/base/tool_enums.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/rig/ffd/ffd_basis_cache.h"
#include "app/rig/geometry/cage_points.h"
#include "app/rig/geometry/layer_geometry.h"
#include "app/rig/model/mesh_store.h"
#include "app/tools/cage/cage_builder_tool.h"
#include "app/tools/cage/cage_curves.h"
#include "app/tools/gizmos/gizmo_painter.h"

namespace quillo {

namespace {

constexpr double kMeshAlpha = 0.35;

// Mixes each channel on its own, alpha included. Callers keep t from 0 to 1, as a channel outside
// 0 to 255 makes an invalid QColor.
QColor blend(QColor a, QColor b, double t) {
    const auto mix = [t](int from, int to) { return int(std::lround(from + (to - from) * t)); };
    return QColor(mix(a.red(), b.red()), mix(a.green(), b.green()), mix(a.blue(), b.blue()), mix(a.alpha(), b.alpha()));
}

/// From green over yellow to red.
QColor weightHeatColor(double t) {
    const QColor least = QColor::fromRgba(0x3300E676u), middle = QColor::fromRgba(0xCCFFEB3Bu),
                 most = QColor::fromRgba(0xEEFF1744u);
    // Each half of the range is stretched to a full blend: t = 0.25 lies midway between least and
    // middle, so alpha goes from 51 and 204 to 127.5, rounded to 128.
    return t < 0.5 ? blend(least, middle, 2 * t) : blend(middle, most, 2 * (t - 0.5));
}

// The thresholds lie halfway between whole numbers, so field values near 0, 1 and 2 fall into
// separate bands.
QColor bandColor(double field) {
    if (field >= 1.5) return QColor::fromRgba(0x2200E5FFu);
    return QColor::fromRgba(field >= 0.5 ? 0x88FF9100u : 0x88FF1744u);
}

QColor roleColor(FfdBindRole role) {
    switch (role) {
        case FfdBindRole::interior: return QColor::fromRgba(0xFF43A047u);
        case FfdBindRole::cageAnchor: return QColor::fromRgba(0xFFFDD835u);
        default: return QColor::fromRgba(0xFFE24B4Au);
    }
}

std::vector<QPointF> inDocument(const std::vector<float>& vertices, const LayerPlacement& placement) {
    // Vertices are x, y pairs, so 10 floats give 5 places; an odd float at the end is ignored.
    std::vector<QPointF> places(vertices.size() / 2);
    for (std::size_t i = 0; i < places.size(); ++i) places[i] = placement.toDocument({vertices[2 * i], vertices[2 * i + 1]});
    return places;
}

/// `colorOf(a, b, c)` gives none for a triangle that isn't shown.
template <class ColorOf>
void fillTriangles(QPainter& painter, const LiveMeshRecord& mesh, const std::vector<QPointF>& places, std::size_t valueCount,
                   ColorOf colorOf) {
    painter.setPen(Qt::NoPen);
    painter.setRenderHint(QPainter::Antialiasing, false);  // else the seams would show
    const auto& indices = mesh.indices();
    // A triangle needs both a place and a value at each corner. Since this is checked before
    // colorOf is called, the callbacks can index their values without a check of their own, and an
    // empty list of values paints nothing.
    const std::size_t count = std::min(places.size(), valueCount);
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3) {
        const std::size_t a = indices[i], b = indices[i + 1], c = indices[i + 2];
        if (a >= count || b >= count || c >= count) continue;
        const std::optional<QColor> color = colorOf(a, b, c);
        if (!color) continue;
        painter.setBrush(*color);
        const QPointF corners[] = {places[a], places[b], places[c]};
        painter.drawConvexPolygon(corners, 3);
    }
    // The round handles of the bind overlay may follow with the same painter and need smooth
    // edges.
    painter.setRenderHint(QPainter::Antialiasing);
}

void paintSelectedPoint(GizmoPainter& gizmos, QPointF place, bool isBreakpoint) {
    const GizmoPainter::Handle handle{.selected = true, .active = appThemeTokens().colors.canvasCageSelected};
    isBreakpoint ? gizmos.squareHandle(place, handle) : gizmos.roundHandle(place, handle);
}

}  // namespace

/// Points and lines as they are painted, in the document.
struct CageBuilderTool::Net {
    // The indices in edges, breakpoints and selected all refer to this list.
    std::vector<QPointF> points;
    // Edges and breakpoints are only referred to, so the cage or build they come from must outlive
    // the net.
    std::span<const CageEdge> edges;
    const std::set<int>& breakpoints;
    std::set<int> selected;
};

// The order sets what covers what: curves lie lowest, then the plain handles, and the selected
// ones come last so that a neighbour close by can't hide them. Unselected points are gathered by
// shape first, so each shape is painted in one call.
void CageBuilderTool::paintNet(GizmoPainter& gizmos, const Net& net) const {
    const ThemeColors& colors = appThemeTokens().colors;
    gizmos.stroke(cageCurves(net.points, net.edges, net.breakpoints), {.color = colors.canvasCage});
    gizmos.makeRoom(net.points);
    std::vector<QPointF> corners, others;
    for (std::size_t i = 0; i < net.points.size(); ++i)
        if (!net.selected.contains(int(i))) (net.breakpoints.contains(int(i)) ? corners : others).push_back(net.points[i]);
    gizmos.squareHandles(corners, {.color = colors.canvasCageHighlight});
    gizmos.roundHandles(others, {.color = colors.canvasCageHighlight});
    // The document's selection is passed on unchecked, so an index that the cage doesn't have is
    // dropped here.
    for (const int i : net.selected)
        if (i >= 0 && i < int(net.points.size())) paintSelectedPoint(gizmos, net.points[std::size_t(i)], net.breakpoints.contains(i));
}

// Paints from the bottom up: overlays, cages or the build in progress, then the marquee. Overlays
// and marquee need the active tool, while cages and a build are also shown when it rests.
void CageBuilderTool::paint(QPainter& painter) {
    const std::optional<int> layer = this->layer();
    if (!layer) return;
    GizmoPainter gizmos(painter);
    const LayerGeometry geometry(context_.document.layers);
    if (isActive()) paintOverlays(gizmos, *layer);

    if (!isBuilding_) {
        // Lasts to the end of this branch, so all cages of a resting tool are dimmed together and
        // paintSelectedPoints, called later, isn't.
        std::optional<GizmoPainter::Faint> faint;
        if (!isActive()) faint.emplace(painter, gizmos.tokens().dimColor.alphaF());
        for (const Cage* cage : cages().cagesOfLayer(*layer)) {
            const LayerPlacement placement = geometry.placementOf(cage->layerId());
            Net net{cagePointPositions(context_.liveRig, *cage), cage->edges(), cage->breakpoints(), {}};
            // Positions come in the layer's own space and are moved once here; the triangle sides
            // below are built from the moved points.
            for (QPointF& point : net.points) point = placement.toDocument(point);
            std::vector<QLineF> sides;
            for (const auto& [a, b, c] : cage->cdtTriangles()) {
                const int count = cage->pointCount();
                // The bound is the cage's point count, so at() relies on one position for each
                // point.
                if (std::min({a, b, c}) < 0 || std::max({a, b, c}) >= count) continue;
                const auto at = [&](int i) { return net.points[std::size_t(i)]; };
                sides.insert(sides.end(), {{at(a), at(b)}, {at(b), at(c)}, {at(c), at(a)}});
            }
            {
                // Ends with this block, so that only the triangle sides are faint and paintNet
                // draws at the strength set outside.
                const auto thin = gizmos.faint(kMeshAlpha);
                gizmos.lines(sides, {.width = gizmos.tokens().hairline, .hasEdge = false});
            }
            // For a resting tool the set stays empty: its selected points are painted at the end,
            // over the dimmed cage.
            for (const CageNodeRef& ref : context_.document.selection.cagePoints())
                if (ref.layerId == cage->layerId() && isActive()) net.selected.insert(ref.pointIndex);
            paintNet(gizmos, net);
        }
    } else {
        if (preview_) {
            const auto thin = gizmos.faint(kMeshAlpha);
            std::vector<QLineF> sides;
            const auto at = [&](std::size_t i) {
                return QPointF(preview_->vertices[2 * i], preview_->vertices[2 * i + 1]) + preview_->topLeft;
            };
            for (std::size_t i = 0; i + 2 < preview_->indices.size(); i += 3) {
                const std::size_t a = preview_->indices[i], b = preview_->indices[i + 1], c = preview_->indices[i + 2];
                // The y of the highest corner must exist: with 10 floats, index 4 reads up to 9
                // and passes, while index 5 would read 11 and is skipped.
                if (2 * std::max({a, b, c}) + 1 >= preview_->vertices.size()) continue;
                sides.insert(sides.end(), {{at(a), at(b)}, {at(b), at(c)}, {at(c), at(a)}});
            }
            gizmos.lines(sides, {.width = gizmos.tokens().hairline, .hasEdge = false});
        }
        const LayerPlacement placement = geometry.placementOf(*layer);
        // The nodes are copied, so moving them into the document leaves the build itself in layer
        // space.
        Net net{build_.nodes, build_.edges, build_.breakpoints, {}};
        for (QPointF& point : net.points) point = placement.toDocument(point);
        // A build has at most one current node, unlike the selection of a finished cage.
        if (build_.current) net.selected = {*build_.current};
        paintNet(gizmos, net);
    }
    if (marquee_ && isActive()) gizmos.marqueeRect(marquee_->area());
    if (!isActive() && !isBuilding_) paintSelectedPoints(gizmos);
}

/// At full strength over the faint cage of a resting tool.
void CageBuilderTool::paintSelectedPoints(GizmoPainter& gizmos) const {
    // Reads the layer without a check; paint has already returned when there is none.
    for (const Cage* cage : cages().cagesOfLayer(*layer())) {
        const LayerPlacement placement = LayerGeometry(context_.document.layers).placementOf(cage->layerId());
        for (const CageNodeRef& ref : context_.document.selection.cagePoints()) {
            // The selection can hold points of other layers, or indices past this cage's points,
            // and neither may reach the lookup of the position.
            if (ref.layerId != cage->layerId() || ref.pointIndex < 0 || ref.pointIndex >= cage->pointCount()) continue;
            const QPointF place = placement.toDocument(cagePointPosition(context_.liveRig, *cage, ref.pointIndex));
            paintSelectedPoint(gizmos, place, cage->breakpoints().contains(ref.pointIndex));
        }
    }
}

// Displacement compares the mesh with its rest shape; the other two views read the basis field,
// one value for each vertex. They are painted in a fixed order, so with several switched on the
// bind handles lie on top.
void CageBuilderTool::paintOverlays(GizmoPainter& gizmos, int layer) const {
    const auto mesh = context_.document.meshes.of(layer);
    if (!mesh || !(shows(Overlay::Displacement) || shows(Overlay::Classify) || shows(Overlay::Bind))) return;
    const std::vector<float>& rest = mesh->restVertices();
    // While a cage is built, both lists are the same, so nothing has moved and the displacement
    // view stays empty.
    const std::vector<float>& now = isBuilding_ ? rest : mesh->vertices();  // as the canvas shows it
    const std::vector<QPointF> places = inDocument(now, LayerGeometry(context_.document.layers).placementOf(layer));

    if (shows(Overlay::Displacement)) {
        // Distances are measured in the mesh's own space, before placement, and only for vertices
        // that both lists have.
        std::vector<double> moved(std::min(now.size(), rest.size()) / 2);
        for (std::size_t i = 0; i < moved.size(); ++i)
            moved[i] = std::hypot(now[2 * i] - rest[2 * i], now[2 * i + 1] - rest[2 * i + 1]);
        const double most = moved.empty() ? 0 : *std::max_element(moved.begin(), moved.end());
        // With nothing moved there is no scale to divide by, and rounding noise would otherwise be
        // stretched over the whole range of colours.
        if (most > 1e-12)
            fillTriangles(gizmos.painter(), *mesh, places, moved.size(), [&](auto a, auto b, auto c) -> std::optional<QColor> {
                // The mean of the corners relative to the largest move: with 2, 4 and 6 where the
                // most is 8, the share is 0.5, the middle colour.
                const double share = std::clamp((moved[a] + moved[b] + moved[c]) / 3 / most, 0.0, 1.0);
                // Triangles at rest stay unpainted instead of getting the lowest colour.
                if (share <= 0) return std::nullopt;
                return weightHeatColor(share);
            });
    }
    // Leaves before the field is asked for when only displacement is shown.
    if (!shows(Overlay::Classify) && !shows(Overlay::Bind)) return;
    const std::vector<float> field = context_.part<FfdBasisCache>().fieldOfLayer(layer);
    if (shows(Overlay::Classify))
        fillTriangles(gizmos.painter(), *mesh, places, field.size(), [&](auto a, auto b, auto c) -> std::optional<QColor> {
            // The lowest corner decides, so values of 2, 2 and 0 put the whole triangle in the
            // lowest band.
            return bandColor(std::min({field[a], field[b], field[c]}));
        });
    if (shows(Overlay::Bind) && cage()) {
        // Grouped by role, so each colour takes one call, and the order of the enum decides which
        // group lies on top.
        std::map<FfdBindRole, std::vector<QPointF>> byRole;
        for (std::size_t i = 0; i < places.size(); ++i) byRole[ffdBindRole(field, i)].push_back(places[i]);
        for (const auto& [role, points] : byRole) gizmos.roundHandles(points, {.color = roleColor(role), .radius = 4});
    }
}

}  // namespace quillo
