/*
 * Turns pointer input into a bend of the selected layer's cage. Without a grid, press and move
 * gather a lasso in the layer's pixels, and release checks it, builds the grid and opens an edit.
 * From then on a press grips a handle, a move reshapes the grid, and the cage's deltas are
 * computed anew from the state before the grid and written through show(). Committing or
 * cancelling the edit leads to end(), which drops the grid; a cancel during a drag only undoes
 * that drag.
 */
#include "app/tools/lattice/lattice_warp_tool.h"

#include <algorithm>
#include <cmath>

#include <QPainterPath>

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/document/project/document_file_state.h"
#include "app/engine/context/canvas_gesture.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/viewport.h"
#include "app/rig/ffd/ffd_basis_cache.h"
#include "app/rig/geometry/layer_geometry.h"
#include "app/rig/geometry/pick_points.h"
#include "app/rig/model/mesh_store.h"
#include "app/tools/gizmos/gizmo_painter.h"

namespace quillo {

namespace {

// Pixels of the screen.
constexpr double kTangentRadius = 8;
// Larger than for tangents, which are tried first and would otherwise leave little of a node to
// grip.
constexpr double kNodeRadius = 11;
// Compared with the area divided by the diagonal of the bounds, at the present zoom.
constexpr double kLeastWidth = 2;  // of what is lassoed
constexpr std::size_t kLeastLasso = 4;
constexpr double kRegularisation = 1;

// The points must not be empty, as the iterators are dereferenced unchecked; release() sees to
// that by counting them first.
QRectF boundsOf(const std::vector<QPointF>& points) {
    const auto [left, right] = std::minmax_element(points.begin(), points.end(), [](auto a, auto b) { return a.x() < b.x(); });
    const auto [top, bottom] = std::minmax_element(points.begin(), points.end(), [](auto a, auto b) { return a.y() < b.y(); });
    return QRectF(QPointF(left->x(), top->y()), QPointF(right->x(), bottom->y()));
}

/// Of all its loops: those of an eight run opposite ways round.
double areaIn(const std::vector<QPointF>& lasso) {
    QPainterPath path;
    path.addPolygon(QPolygonF(QList<QPointF>(lasso.begin(), lasso.end())));
    double area = 0;
    // simplified() splits a line that crosses itself into separate loops. An eight through the
    // corners of a 100 pixel square gives two triangles of 2500 each; their signed areas could
    // cancel out, the absolute ones add up to 5000.
    for (const QPolygonF& loop : path.simplified().toSubpathPolygons()) area += std::abs(signedArea(loop));
    return area;
}

}  // namespace

LatticeWarpTool::LatticeWarpTool(EditorContext& context) : context_(context) {
    listeners_.listen(context.document.selection, [this] {
        if (!isActive()) return;
        // A grid holds vertices and cage points of one layer only, so it can't follow the
        // selection to another one. As long as the first selected layer stays the same, the grid
        // stays open.
        if (warp_ && context_.document.selection.firstId() != warp_->layer) edit().commit();
        prepareSelectedLayer(context_);
    });
    // Whoever needs open edits to end gets the bend committed, not thrown away.
    listeners_.listen(context.commands.openEditsMustEnd(), [this] {
        if (warp_) edit().commit();
    });
}

// ---- Settings ----

void LatticeWarpTool::setSize(int rows, int columns) {
    rows_ = std::clamp(rows, WarpGrid::kFewest, WarpGrid::kMost);
    columns_ = std::clamp(columns, WarpGrid::kFewest, WarpGrid::kMost);
    if (warp_) {
        // The new grid starts at rest over the same box, so the cage must go back too, or it would
        // keep a bend that no grid shows.
        show(warp_->cage.before());
        warp_->grid = WarpGrid(warp_->box, rows_, columns_);
        // The grip names a handle by row and column, which the new grid may not have.
        grip_.reset();
    }
    notifyListeners();
}

void LatticeWarpTool::setApplyMode(LatticeApplyMode mode) {
    if (mode == applyMode_) return;
    applyMode_ = mode;
    // The grid keeps its shape; only the way it is carried over to the cage changes, and apply()
    // starts from the unbent state anyway.
    if (warp_) apply();
    notifyListeners();
}

// ---- The lasso ----

void LatticeWarpTool::press(const CanvasPointer& pointer) {
    const std::optional<int> layer = context_.document.selection.firstId();
    const auto point = documentPointUnder(context_.viewport, pointer.position);
    if (!layer || !point) return;
    // While a grid is open a press never starts a lasso; one that misses the handles just leaves
    // nothing gripped.
    if (warp_) {
        pick(*point);
    } else {
        // The lasso is kept in the layer's pixels, where the mesh, the cage points and the grid's
        // box are measured too.
        beginOutline(lasso_, {LayerGeometry(context_.document.layers).documentToLayer(*layer, *point)});
    }
    notifyListeners();
}

void LatticeWarpTool::move(const CanvasPointer& pointer) {
    const std::optional<int> layer = context_.document.selection.firstId();
    const auto point = documentPointUnder(context_.viewport, pointer.position);
    if (!layer || !point) return;
    const QPointF inLayer = LayerGeometry(context_.document.layers).documentToLayer(*layer, *point);
    if (!lasso_.empty()) {
        lasso_.push_back(inLayer);
    } else if (grip_) {
        // The offset keeps the handle from jumping to the pointer when it was gripped off its
        // centre.
        warp_->grid.moveTo(grip_->handle, inLayer + grip_->offset);
        apply();
    }
    notifyListeners();
}

void LatticeWarpTool::release(const CanvasPointer&) {
    // Letting go ends the drag but not the edit, so more handles can be dragged within the same
    // undo step.
    grip_.reset();
    if (!warp_) {
        edit().commit();
        // The order matters: the count guards boundsOf() against an empty lasso, and setUp() comes
        // last because it creates the grid that openEdit() relies on.
        if (lasso_.size() >= kLeastLasso && enclosesSomething() && setUp()) openEdit();
        lasso_.clear();
    }
    notifyListeners();
}

void LatticeWarpTool::openEdit() {
    const auto commit = [this] {
        // Must come before end(), which destroys the cage gesture along with the grid.
        warp_->cage.commit();
        end();
    };
    const auto cancel = [this] {
        // Taking the grip out also turns the remaining moves of the drag into no-ops.
        if (const std::optional<Grip> drag = std::exchange(grip_, std::nullopt)) {
            warp_->grid = drag->gridBefore;
            show(drag->shapeBefore);
            openEdit();  // what was bent before goes on
        } else {
            // With no drag under way, everything since the grid was opened is taken back.
            show(warp_->cage.before());
            end();
        }
    };
    edit().begin(commit, cancel);
}

std::vector<QPointF> LatticeWarpTool::lassoInDocument(int layer) const {
    const LayerPlacement placement = LayerGeometry(context_.document.layers).placementOf(layer);
    std::vector<QPointF> lasso = lasso_;
    for (QPointF& point : lasso) point = placement.toDocument(point);
    return lasso;
}

/// A straight drag doesn't.
bool LatticeWarpTool::enclosesSomething() const {
    const std::optional<int> layer = context_.document.selection.firstId();
    if (!layer) return false;
    const std::vector<QPointF> lasso = lassoInDocument(*layer);
    const QRectF box = boundsOf(lasso);
    // The mean width of the lassoed shape, in document units. A square of 100 gives 10000 / 141.4
    // = 70.7, a nearly straight stroke with an area of 50 only 0.35. If all points coincide this
    // is 0 / 0, and the comparison below is false for NaN.
    const double width = areaIn(lasso) / std::hypot(box.width(), box.height());
    return width * context_.viewport.scale() >= kLeastWidth;
}

/// Finds what lies in the lasso. False when there is nothing to bend.
bool LatticeWarpTool::setUp() {
    const std::optional<int> layer = context_.document.selection.firstId();
    const Cage* const cage = layer ? context_.document.part<MeshStore>().firstCageOfLayer(*layer) : nullptr;
    const auto mesh = layer ? context_.document.meshes.of(*layer) : nullptr;
    if (!cage || !mesh) return false;
    const auto basis = context_.part<FfdBasisCache>().basisFor(*layer, *cage);
    const QRectF box = boundsOf(lasso_);
    // The fit needs a basis made for this number of cage points, and placeIn() divides by the
    // width and height of the box.
    if (!basis || basis->controlCount != cage->pointCount() || box.width() <= 0 || box.height() <= 0) return false;

    // In a box that starts at 10 and is 40 wide, a place at x = 30 gets u = 0.5.
    const auto placeIn = [&](int index, QPointF place, QPointF rest) {
        return Moved{index, rest, (place.x() - box.left()) / box.width(), (place.y() - box.top()) / box.height()};
    };
    std::vector<Moved> vertices, cagePoints;
    const std::vector<float>& places = mesh->vertices();
    // Coordinates lie in one flat list, x before y, so the vertex index is half the position of
    // its x.
    for (std::size_t i = 0; i + 1 < places.size(); i += 2)
        if (const QPointF place(places[i], places[i + 1]); isInLasso(lasso_, place))
            vertices.push_back(placeIn(int(i / 2), place, place));
    // A point is caught where it stands now, but its rest is the undeformed control point, because
    // a delta counts from there. With rest 10 and place 14, a grid that takes it to 20 gives a
    // delta of 10, not 6.
    for (int i = 0; i < cage->pointCount(); ++i)
        if (const QPointF place = cage->deformedPoint(i); isInLasso(lasso_, place))
            cagePoints.push_back(placeIn(i, place, cage->controlPoints()[std::size_t(i)]));
    if (vertices.empty() && cagePoints.empty()) return false;
    warp_.emplace(Warp{*layer, box, WarpGrid(box, rows_, columns_), CageGesture(context_, *cage), basis, std::move(vertices),
                       std::move(cagePoints)});
    // Stays set for as long as the grid exists; end() clears it.
    context_.document.part<CanvasGesture>().openLayer.set(layer);
    return true;
}

// ---- The grid ----

void LatticeWarpTool::pick(QPointF point) {
    grip_.reset();
    const double zoom = context_.viewport.scale();
    const LayerPlacement placement = LayerGeometry(context_.document.layers).placementOf(warp_->layer);
    // The first handle in reach wins, not the nearest, so the order of handles() decides where
    // they overlap.
    for (const WarpGrid::Handle& handle : warp_->grid.handles()) {
        const QPointF away = placement.toDocument(warp_->grid.placeOf(handle)) - point;
        // Distances are in document units, so the reach shrinks as the view is enlarged: 11 pixels
        // at a zoom of 2 are 5.5 units.
        const double reach = (handle.kind == WarpGrid::Handle::Kind::Node ? kNodeRadius : kTangentRadius) / zoom;
        if (std::hypot(away.x(), away.y()) >= reach) continue;
        // Copies of the grid and the deltas go into the grip, so that a cancel can restore the
        // moment of the press.
        grip_ = {handle, warp_->grid.placeOf(handle) - placement.toLayer(point), warp_->grid, warp_->cage.now()};
        return;
    }
}

/// Always from how the cage stood before, so that only the grid's present shape counts.
void LatticeWarpTool::apply() {
    const Cage* const cage = warp_->cage.cage();
    // If the cage is gone or has another number of points, the stored indices no longer fit and
    // the cage is left as it is.
    if (!cage || cage->pointCount() != int(warp_->cage.before().size())) return;
    // Points that the grid doesn't move keep the deltas they had.
    std::vector<QPointF> deltas = warp_->cage.before();
    if (applyMode_ == LatticeApplyMode::direct) {
        for (const Moved& point : warp_->cagePoints)
            deltas[std::size_t(point.index)] = warp_->grid.evaluatePoint(point.u, point.v) - point.rest;
    } else {
        if (warp_->basis->controlCount != cage->pointCount()) return;
        targets_.clear();
        // A vertex's rest already includes the earlier deltas, so these targets are further
        // movement, and the fitted result is added to the old deltas instead of replacing them.
        for (const Moved& vertex : warp_->vertices)
            targets_.push_back({vertex.index, warp_->grid.evaluatePoint(vertex.u, vertex.v) - vertex.rest});
        const auto fitted = fitCageDeltas(context_.engine, warp_->layer, cage->pointCount(), targets_, kRegularisation);
        // Without a fit the cage keeps the shape of the last successful step.
        if (!fitted) return;
        for (std::size_t i = 0; i < std::min(deltas.size(), fitted->size()); ++i) deltas[i] += (*fitted)[i];
    }
    show(std::move(deltas));
}

/// The document has changed, though its undo step comes only when the grid is done.
void LatticeWarpTool::show(std::vector<QPointF> deltas) {
    // Skipping equal deltas keeps a mere click on a handle from marking the document as modified.
    if (warp_->cage.now() == deltas) return;
    warp_->cage.setDeltas(std::move(deltas));
    context_.document.part<DocumentFileState>().markModified();
}

bool LatticeWarpTool::undo() {
    // False passes the undo on to the document, where a bent grid becomes an ordinary step.
    if (!warp_ || warp_->cage.now() != warp_->cage.before()) return false;
    edit().cancel();
    return true;
}

// Only clears the tool's state; the cage must have been committed or put back by then.
void LatticeWarpTool::end() {
    warp_.reset();
    grip_.reset();
    lasso_.clear();
    context_.document.part<CanvasGesture>().openLayer.set(std::nullopt);
    notifyListeners();
}

// ---- Painting ----

void LatticeWarpTool::paint(QPainter& painter) {
    GizmoPainter gizmos(painter);
    const LayerGeometry geometry(context_.document.layers);
    if (!warp_) {
        const std::optional<int> layer = context_.document.selection.firstId();
        if (!layer || lasso_.empty()) return;
        return gizmos.lassoPolygon(lassoInDocument(*layer));
    }
    using Handle = WarpGrid::Handle;
    using enum Handle::Kind;
    const LayerPlacement placement = geometry.placementOf(warp_->layer);
    const WarpGrid& grid = warp_->grid;
    const auto at = [&](Handle handle) { return placement.toDocument(grid.placeOf(handle)); };
    QPainterPath curves;
    // Each node draws the curve to its right and the one below it, so every curve is drawn once
    // and the last row and column draw fewer.
    for (int row = 0; row < grid.rows(); ++row)
        for (int column = 0; column < grid.columns(); ++column) {
            const QPointF from = placement.toDocument(grid.node(row, column));
            if (column + 1 < grid.columns()) {
                curves.moveTo(from);
                // Handles lie a third of a tangent from their nodes, which makes them the Bézier
                // control points of the same cubic that the grid evaluates.
                curves.cubicTo(at({RowTangent, row, column, 0}), at({RowTangent, row, column, 1}),
                               placement.toDocument(grid.node(row, column + 1)));
            }
            if (row + 1 < grid.rows()) {
                curves.moveTo(from);
                curves.cubicTo(at({ColumnTangent, row, column, 0}), at({ColumnTangent, row, column, 1}),
                               placement.toDocument(grid.node(row + 1, column)));
            }
        }
    gizmos.stroke(curves);

    std::vector<QPointF> tips, nodes;
    // The gripped handle is left out here and drawn highlighted at the end, on top of the others.
    for (const Handle& handle : grid.handles())
        if (!grip_ || !(grip_->handle == handle)) (handle.kind == Node ? nodes : tips).push_back(at(handle));
    {
        const auto quiet = gizmos.faint(0.6);  // the nodes are what is mostly dragged
        gizmos.roundHandles(tips, {.color = gizmos.tokens().lineColor, .radius = gizmos.tokens().tangentRadius * 0.7});
    }
    gizmos.roundHandles(nodes, {});
    if (!grip_) return;
    if (grip_->handle.kind == Node) gizmos.roundHandle(at(grip_->handle), {.selected = true});
    else gizmos.tangentHandle(placement.toDocument(grid.anchorOf(grip_->handle)), at(grip_->handle), true);
}

}  // namespace quillo
