/*
 * Bends a layer's cage with a round brush, and paints the brush under the pointer. A press opens a
 * stroke on the first selected layer, and each step turns the pointer into a Tip in the layer's
 * own coordinates. Modes that work on the drawing set targets for the mesh vertices and fit the
 * cage's deltas to them, which needs a basis from the cache; push and pull move the handles
 * directly. The deltas gather in the stroke's CageGesture until the edit is committed or
 * cancelled.
 */
#include "app/tools/brush/ffd_brush_tool.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <QLinearGradient>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/viewport.h"
#include "app/rig/ffd/ffd_basis_cache.h"
#include "app/rig/geometry/layer_geometry.h"
#include "app/rig/geometry/pick_points.h"
#include "app/rig/model/mesh_store.h"
#include "app/tools/gizmos/gizmo_painter.h"

namespace quillo {

namespace {

constexpr double kNothing = 1e-9;
constexpr double kAtCentre = 1e-6;  // from there no direction leads outwards
// The strength at which the spokes reach their full colour; the slider ends there, too.
constexpr double kMostStrength = 0.25;

double length(QPointF vector) { return std::hypot(vector.x(), vector.y()); }

/// From blue over green to red.
QColor jetColor(double share) {
    // Three equal humps, one step apart. A share of 0 gives (0, 0, 128), 0.5 gives (128, 255, 128)
    // and 1 gives (128, 0, 0).
    const double a = 4 * std::clamp(share, 0.0, 1.0);
    const auto channel = [](double v) { return int(std::lround(255 * std::clamp(1.5 - std::abs(v), 0.0, 1.0))); };
    return QColor(channel(a - 3), channel(a - 2), channel(a - 1));
}

}  // namespace

// These modes need a basis and use the damping; push and pull do neither.
bool worksOnDrawing(BrushMode mode) { return mode != BrushMode::push && mode != BrushMode::pull; }

double FfdBrushTool::Tip::weightAt(double distance) const {
    const double share = distance / radius;
    // Falls smoothly from 1 at the centre to 0 at the rim: halfway out it is 0.75 * 0.75 = 0.5625.
    // Beyond the rim the product would grow again, hence the cut.
    return share >= 1 ? 0 : (1 - share * share) * (1 - share * share);
}

FfdBrushTool::FfdBrushTool(EditorContext& context) : context_(context) {
    listeners_.listen(context.document.selection, [this] {
        if (!isActive()) return;
        prepareSelectedLayer(context_);
        fetchBasis();
        notifyListeners();
    });
    listeners_.listen(context.part<FfdBasisCache>().revision(), [this] {
        // During a stroke the basis stays the one that press fetched; resetting it here could stop
        // sculpt halfway.
        if (!isActive() || stroke_) return;
        fetchBasis();
        notifyListeners();
    });
}

void FfdBrushTool::setSettings(const Settings& settings) {
    settings_ = settings;
    notifyListeners();
}

void FfdBrushTool::activated() {
    prepareSelectedLayer(context_);
    fetchBasis();
    notifyListeners();
}

/// Only one that is there: it is being made in the background.
void FfdBrushTool::fetchBasis() {
    basis_.reset();
    const std::optional<int> layer = context_.document.selection.firstId();
    const Cage* const cage = layer ? context_.document.part<MeshStore>().firstCageOfLayer(*layer) : nullptr;
    auto& bases = context_.part<FfdBasisCache>();
    // Without a current basis basis_ stays empty, and the listener to the cache's revision tries
    // again later.
    if (cage && bases.isCurrent(*layer)) basis_ = bases.basisFor(*layer, *cage);
}

void FfdBrushTool::recalibrate() {
    const std::optional<int> layer = context_.document.selection.firstId();
    if (!layer) return;
    // Must come before the fetch, which would otherwise pick up the old basis again.
    context_.part<FfdBasisCache>().forgetLayer(*layer);
    prepareSelectedLayer(context_);
    fetchBasis();
    notifyListeners();
}

// ---- Strokes ----

void FfdBrushTool::pointerLeft() {
    pointer_.reset();
    notifyListeners();
}

void FfdBrushTool::hover(const CanvasPointer& pointer) {
    pointer_ = documentPointUnder(context_.viewport, pointer.position);
    notifyListeners();
}

void FfdBrushTool::press(const CanvasPointer& pointer) {
    // An edit still open is finished first, because its callbacks work on stroke_, which is filled
    // anew below.
    edit().commit();
    hover(pointer);
    const std::optional<int> layer = context_.document.selection.firstId();
    const Cage* const cage = layer ? context_.document.part<MeshStore>().firstCageOfLayer(*layer) : nullptr;
    if (!cage || !pointer_) return;
    if (worksOnDrawing(settings_.mode)) {
        // Unlike fetchBasis, this asks the cache without checking that the basis is current. If
        // there is none, no stroke begins.
        basis_ = context_.part<FfdBasisCache>().basisFor(*layer, *cage);
        if (!basis_) return;
    }
    // The stroke remembers its layer, so later steps don't depend on the selection.
    stroke_.emplace(Stroke{*layer, CageGesture(context_, *cage)});
    // Either callback ends the gesture before it resets stroke_, which owns it.
    edit().begin(
        [this] {
            stroke_->cage.commit();
            stroke_.reset();
            notifyListeners();
        },
        [this] {
            stroke_->cage.cancel();
            stroke_.reset();
            notifyListeners();
        });
    // The press counts as a step, so a click alone already expands, shrinks, pushes or pulls. Grab
    // has no way to go yet and only notes its start.
    step(*pointer_);
}

void FfdBrushTool::move(const CanvasPointer& pointer) {
    hover(pointer);
    if (stroke_ && pointer_) step(*pointer_);
}

FfdBrushTool::Tip FfdBrushTool::tipOn(int layer, QPointF point) const {
    const LayerPlacement placement = LayerGeometry(context_.document.layers).placementOf(layer);
    const QPointF centre = placement.toLayer(point);
    // The radius is set in screen pixels. At a viewport scale of 2, 60 pixels are 30 units of the
    // document; in a layer shown at half its size these are 60 of its own. It is measured along
    // the document's horizontal.
    return {centre, length(placement.toLayer(point + QPointF(settings_.radius / context_.viewport.scale(), 0)) - centre)};
}

void FfdBrushTool::step(QPointF point) {
    const Tip tip = tipOn(stroke_->layer, point);
    // Written as a negation so that a radius that is not a number ends here, too.
    if (!stroke_->cage.cage() || !(tip.radius > 0)) return;
    worksOnDrawing(settings_.mode) ? sculpt(tip) : moveHandles(tip);
}

void FfdBrushTool::sculpt(const Tip& tip) {
    const Cage& cage = *stroke_->cage.cage();
    const auto mesh = context_.document.meshes.of(stroke_->layer);
    // The basis must have been made for as many control points as the cage has now.
    if (!basis_ || !mesh || basis_->controlCount != cage.pointCount()) return;
    const bool grabs = settings_.mode == BrushMode::grab;
    // Stores the new centre and takes the old one. On the first step there is none, so the way
    // dragged is zero.
    const QPointF before = std::exchange(stroke_->last, tip.centre).value_or(tip.centre);
    const QPointF dragged = tip.centre - before;
    if (grabs && dragged.isNull()) return;

    // How far a vertex of full weight should go: a strength of 0.1 and a radius of 50 make 5 units
    // outwards, or inwards for shrink.
    const double along = settings_.strength * tip.radius * (settings_.mode == BrushMode::shrink ? -1 : 1);
    targets_.clear();
    const std::vector<float>& vertices = mesh->vertices();
    for (std::size_t i = 0; i + 1 < vertices.size(); i += 2) {
        const QPointF away = QPointF(vertices[i], vertices[i + 1]) - tip.centre;
        const double squared = QPointF::dotProduct(away, away);
        if (squared >= tip.radius * tip.radius) continue;
        const double distance = std::sqrt(squared);
        // Directly at the centre no direction leads away, and the division below would fail. Grab
        // doesn't divide; it moves every vertex the same way.
        if (!grabs && distance < kAtCentre) continue;
        const double weight = tip.weightAt(distance);
        // Vertices lie as x, y, x, y, so half the offset is the vertex's number.
        if (weight > 0) targets_.push_back({int(i / 2), grabs ? dragged : away / distance * along, weight});
    }
    // Finds the changes of the control points that bring the vertices near their targets; the
    // result may be empty.
    const auto fitted =
        fitCageDeltas(context_.engine, stroke_->layer, cage.pointCount(), targets_, settings_.damping);
    const auto isSomething = [](QPointF delta) { return std::abs(delta.x()) > kNothing || std::abs(delta.y()) > kNothing; };
    if (!fitted || std::none_of(fitted->begin(), fitted->end(), isSomething)) return;
    std::vector<QPointF> deltas = stroke_->cage.now();
    // The fit gives only this step's change, so it is added to what the stroke has gathered.
    for (std::size_t i = 0; i < std::min(deltas.size(), fitted->size()); ++i) deltas[i] += (*fitted)[i];
    stroke_->cage.setDeltas(std::move(deltas));
}

void FfdBrushTool::moveHandles(const Tip& tip) {
    const Cage& cage = *stroke_->cage.cage();
    std::vector<QPointF> deltas = stroke_->cage.now();
    bool hasMoved = false;
    for (int i = 0; i < cage.pointCount(); ++i) {
        // Measured from where the handle stands now, its rest position plus its delta, so each
        // step goes on from the one before.
        const QPointF away = cage.controlPoints()[std::size_t(i)] + deltas[std::size_t(i)] - tip.centre;
        const double distance = length(away);
        if (distance >= tip.radius || distance < kAtCentre) continue;
        const double step = tip.weightAt(distance) * settings_.strength * tip.radius;
        // For pull, a handle 2 units away with a step of 5 moves by 2 and lands on the centre
        // instead of crossing it.
        const double moved = settings_.mode == BrushMode::push ? step : -std::min(step, distance);  // never past the centre
        deltas[std::size_t(i)] += away / distance * moved;
        hasMoved = true;
    }
    if (hasMoved) stroke_->cage.setDeltas(std::move(deltas));
}

// ---- Painting ----

void FfdBrushTool::paint(QPainter& painter) {
    if (!pointer_ || !context_.document.selection.firstId()) return;
    GizmoPainter gizmos(painter);
    const double radius = gizmos.onScreen(settings_.radius);
    QPainterPath rim;
    rim.addEllipse(*pointer_, radius, radius);
    gizmos.stroke(rim, {.color = gizmos.tokens().handleColor, .width = gizmos.tokens().regular});

    // Spokes that show how strong the brush is, and how it fades towards its rim.
    constexpr int kSpokes = 5, kStops = 8;
    constexpr double kSpokeLength = 0.85;
    // Grab ignores the strength setting and so counts as full.
    double strength = settings_.mode == BrushMode::grab ? 1 : std::clamp(settings_.strength / kMostStrength, 0.0, 1.0);
    // A higher damping holds the cage back, so the spokes look weaker: a strength of 0.125 counts
    // as 0.5, and a damping of 1 halves it to 0.25.
    if (worksOnDrawing(settings_.mode)) strength /= settings_.damping + 1;
    // With a radius of 1, distances are shares of the radius, and weightAt gives the same fall-off
    // as in a stroke.
    const Tip tip{.radius = 1};
    const auto quiet = gizmos.faint(0.7);
    for (int spoke = 0; spoke < kSpokes; ++spoke) {
        // Five spokes, 72 degrees apart; the quarter turn taken off points the first one upwards.
        const double angle = 2 * std::numbers::pi * spoke / kSpokes - std::numbers::pi / 2;
        const QPointF end = *pointer_ + QPointF(std::cos(angle), std::sin(angle)) * radius * kSpokeLength;
        QLinearGradient fade(*pointer_, end);
        for (int stop = 0; stop < kStops; ++stop) {
            const double at = double(stop) / (kStops - 1);
            // The root lifts weak brushes, so 0.25 still colours like 0.5. The spoke ends at 0.85
            // of the radius, where the weight is about 0.08.
            fade.setColorAt(at, jetColor(tip.weightAt(kSpokeLength * at) * std::sqrt(strength)));
        }
        QPainterPath line(*pointer_);
        line.lineTo(end);
        painter.strokePath(line, QPen(QBrush(fade), gizmos.onScreen(gizmos.tokens().regular)));
    }
}

}  // namespace quillo
