/*
 * Moves, scales and turns the selected layers by dragging their box. A press stores a Grab with
 * the start transforms and a fixed anchor; each move computes the layers anew from that start, so
 * nothing adds up from one pointer event to the next. A release turns the difference into one
 * command, and a cancel puts the start transforms back. One layer scales along its own turned
 * axes, several along the axes of their common upright box.
 */
#include "app/tools/transform/transform_tool.h"

#include <cmath>

#include "app/animation/model/joint_rig.h"
#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/rig/geometry/layer_geometry.h"
#include "app/rig/geometry/pick_points.h"
#include "app/tools/common/carried_layers.h"
#include "app/tools/gizmos/gizmo_painter.h"
#include "app/tools/tool_manager.h"

namespace quillo {

namespace {

using enum TransformHandle;

constexpr double kSmallest = 0.01;  // of one drag
constexpr double kLargest = 20;

double angleTo(QPointF from, QPointF to) { return std::atan2(to.y() - from.y(), to.x() - from.x()); }

/// How much longer a side became; 1 for one without a length.
double ratio(double now, double before) {
    // A side that grew from 50 to 75 gives 1.5. Pulled past the anchor, -10 / 50 is clamped to
    // 0.01, so a layer is neither mirrored nor brought to nothing.
    return std::abs(before) > 1e-9 ? std::clamp(now / before, kSmallest, kLargest) : 1;
}

/// What a handle makes of the ratios along both axes: those in the middle of an edge scale across it, corners keep the
/// proportions.
QPointF ratiosFor(TransformHandle handle, double x, double y) {
    if (handle == midTop || handle == midBottom) return {1, y};
    if (handle == midLeft || handle == midRight) return {x, 1};
    // The larger ratio wins: 1.2 and 1.5 scale both axes by 1.5.
    return {std::max(x, y), std::max(x, y)};
}

QPointF times(QPointF a, QPointF b) { return {a.x() * b.x(), a.y() * b.y()}; }

QPointF handleOf(const TransformBox::Handles& handles, TransformHandle handle) { return handles[std::size_t(handle)]; }

}  // namespace

std::vector<int> TransformTool::selectedLayers() const {
    const OrderedSet<int> layers = selectedLayersOf(context_.document);
    return {layers.begin(), layers.end()};
}

// One layer has a box that turns with it; several share an upright one.
TransformBox::Handles TransformTool::handlesOf(const std::vector<int>& layers) {
    return layers.size() == 1 ? box_.layerHandles(layers.front()) : box_.handlePositions(box_.boundsOf(layers));
}

// ---- The gesture ----

void TransformTool::press(const CanvasPointer& pointer) {
    // An edit that is still open is taken back first, so the new grab starts from settled
    // transforms.
    edit().cancel();
    const auto point = documentPointUnder(context_.viewport, pointer.position);
    if (!point) return;
    const std::vector<int> layers = selectedLayers();
    TransformHandle handle = none;
    if (!layers.empty()) {
        const TransformBox::Handles handles = handlesOf(layers);
        handle = box_.hitHandle(*point, handles);
        // Tested after the handles, which also reach outside the box.
        if (handle == none && isWithin(handles, *point)) handle = TransformHandle::move;
    }
    if (handle == none) {
        // A press beside the box chooses layers instead of starting an edit.
        context_.part<ToolManager>().picker().selectAt(pointer.position, 1, pointer.keys.testFlag(Qt::ShiftModifier));
        return;
    }
    grab(handle, layers, *point);
    // Begins after grab(), since both callbacks take their layers from `grab_`.
    edit().begin([this] { commit(); }, [this] { cancel(); });
    notifyListeners();
}

void TransformTool::grab(TransformHandle handle, const std::vector<int>& layers, QPointF point) {
    DocumentState& document = context_.document;
    Grab grab{.handle = handle, .pressedAt = point};
    // The gap between the press and the handle's exact place. With the handle at 100 and the press
    // at 97 it is 3, so a pointer at 107 puts the handle at 110 and nothing jumps at the first
    // move. Turning needs none, as only angles count there.
    if (handle != rotate && handle != TransformHandle::move) grab.grip = handleOf(handlesOf(layers), handle) - point;
    // Holds more than the selection when layers are carried along, so that they follow, are
    // committed and are put back with the others.
    for (const int layer : withCarriedLayers(document, {layers.begin(), layers.end()}))
        if (document.layers.layerNodeById(layer)) grab.start.set(layer, transformOf(document, layer));

    if (layers.size() == 1) {
        grab.single = layers.front();
        const QRectF outline = box_.cachedLayerOutline(*grab.single);
        const TransformBox::Handles local = box_.handlePositions(outline);
        grab.localHandle = handleOf(local, handle);
        // Scaling keeps the opposite handle in place, turning keeps the centre. A plain move reads
        // no anchor.
        grab.localAnchor = handle == rotate ? outline.center() : handleOf(local, oppositeHandle(handle));
        // The anchor is kept in both spaces: layer pixels to measure sides, document pixels to pin
        // the layer down.
        grab.anchor = LayerGeometry(document.layers).layerToDocument(*grab.single, grab.localAnchor);
    } else {
        grab.box = box_.boundsOf(layers);
        grab.anchor = handle == rotate ? grab.box.center()
                                       : handleOf(box_.handlePositions(grab.box), oppositeHandle(handle));
    }
    // Turning adds the difference to this first angle, so the layer does not swing round to the
    // pointer.
    grab.angle = angleTo(grab.anchor, point);
    grab_ = std::move(grab);
}

void TransformTool::move(const CanvasPointer& pointer) {
    const auto point = documentPointUnder(context_.viewport, pointer.position);
    // Without a grab, or with no document point under the pointer, the layers stay as they are.
    if (!grab_ || !point) return;
    if (grab_->handle == TransformHandle::move) {
        for (const auto& [layer, start] : grab_->start) {
            LayerTransform moved = start;
            // Measured from the press, not from the last event.
            moved.offset += *point - grab_->pressedAt;
            setTransform(context_.document, layer, moved);
        }
    } else if (grab_->single) {
        transformSingle(*point + grab_->grip);
    } else {
        transformSeveral(*point + grab_->grip);
    }
    show(grab_->handle == TransformHandle::move);
}

/// Where a layer's own origin lies.
QPointF TransformTool::placeOf(int layer, const LayerTransform& transform) const {
    // The node must exist; callers check that before.
    const LayerNode& node = *context_.document.layers.layerNodeById(layer);
    return QPointF(node.x, node.y) + transform.offset;
}

void TransformTool::transformSeveral(QPointF point) {
    const Grab& grab = *grab_;
    const QPointF away = point - grab.anchor;
    const double angle = grab.handle == rotate ? angleTo(grab.anchor, point) - grab.angle : 0;
    // `away` is negative for handles left of or above the anchor, so its size is what is compared
    // with the box.
    const QPointF ratios = grab.handle == rotate ? QPointF(1, 1)
                                                 : ratiosFor(grab.handle, ratio(std::abs(away.x()), grab.box.width()),
                                                             ratio(std::abs(away.y()), grab.box.height()));
    for (const auto& [layer, start] : grab.start) {
        if (!context_.document.layers.layerNodeById(layer)) continue;
        const QPointF place = placeOf(layer, start);
        LayerTransform now = start.scaledBy(ratios.x(), ratios.y());
        now.rotation += angle;
        // The layer's origin is scaled and turned around the anchor, and the offset takes the
        // difference. With the anchor at 10, the origin at 30 and a ratio of 2, the origin goes to
        // 10 + 40 = 50, so the offset grows by 20.
        now.offset += grab.anchor + rotateVector(times(place - grab.anchor, ratios), angle) - place;
        setTransform(context_.document, layer, now);
    }
}

void TransformTool::transformSingle(QPointF point) {
    const Grab& grab = *grab_;
    const LayerTransform* const start = grab.start.get(*grab.single);
    if (!start || !context_.document.layers.layerNodeById(*grab.single)) return;
    const QPointF place = placeOf(*grab.single, *start);
    const double angle = grab.handle == rotate ? angleTo(grab.anchor, point) - grab.angle : 0;
    QPointF ratios(1, 1);
    if (grab.handle != rotate) {
        // Turned back by the start rotation, so that x and y run along the layer's own axes.
        const QPointF along = rotateVector(point - place, -start->rotation);
        const QPointF side = grab.localHandle - grab.localAnchor;
        // Dividing by the scale gives the pointer in layer pixels. For a side of 100 with its
        // anchor at 0 and a scale of 2, a pointer 300 along gives 150 and so a ratio of 1.5. A
        // scale of 0 cannot be divided by and keeps the ratio at 1.
        const auto ratioAlong = [](double pointer, double scale, double anchor, double side) {
            return scale == 0 ? 1 : ratio(pointer / scale - anchor, side);
        };
        ratios = ratiosFor(grab.handle, ratioAlong(along.x(), start->scale, grab.localAnchor.x(), side.x()),
                           ratioAlong(along.y(), start->verticalScale(), grab.localAnchor.y(), side.y()));
    }

    LayerTransform now = start->scaledBy(ratios.x(), ratios.y());
    now.rotation += angle;
    // Solved for the origin that leaves the anchor where it was. With a local anchor of 100, a
    // scale going from 2 to 3 and the anchor at 200 in the document, the origin goes from 0 to 200
    // - 300 = -100.
    const QPointF newPlace =
        grab.anchor - rotateVector(times(grab.localAnchor, {now.scale, now.verticalScale()}), now.rotation);
    now.offset += newPlace - place;
    setTransform(context_.document, *grab.single, now);

    for (const auto& [layer, other] : grab.start) {
        if (layer == *grab.single || !context_.document.layers.layerNodeById(layer)) continue;
        const QPointF otherPlace = placeOf(layer, other);
        // The carried layer's origin as seen along the dragged layer's axes, scaled there. It is
        // turned by the new rotation below, so both keep their arrangement.
        const QPointF relative = times(rotateVector(otherPlace - place, -start->rotation), ratios);
        LayerTransform follows = other.scaledBy(ratios.x(), ratios.y());
        follows.rotation += angle;
        follows.offset += newPlace + rotateVector(relative, now.rotation) - otherPlace;
        setTransform(context_.document, layer, follows);
    }
}

/// Who follows the layers' offsets knows of mere moves.
void TransformTool::show(bool isMove) {
    if (!isMove) context_.document.layers.notifyListeners();
    context_.liveRig.pushEditNow();
    notifyListeners();
}

// The work is done by commit(), which the edit was given at the press.
void TransformTool::release(const CanvasPointer&) { edit().commit(); }

void TransformTool::commit() {
    // Empties `grab_` before anything else; without a grab the map is empty and no command is
    // made.
    const LayerTransforms before = std::exchange(grab_, std::nullopt).value_or(Grab()).start;
    LayerTransforms after;
    for (const auto& [layer, start] : before) after.set(layer, transformOf(context_.document, layer));
    // A click that changed nothing leaves no step to undo.
    if (before != after)
        context_.commands.push(std::make_unique<TransformLayersCommand>(context_.document, before, after));
    notifyListeners();
}

void TransformTool::cancel() {
    const LayerTransforms before = std::exchange(grab_, std::nullopt).value_or(Grab()).start;
    for (const auto& [layer, start] : before) setTransform(context_.document, layer, start);
    // The grab may have scaled or turned layers, so the layer listeners are told in any case.
    show(false);
}

// ---- Painting ----

void TransformTool::paint(QPainter& painter) {
    const std::vector<int> layers = selectedLayers();
    // Several layers without a common area have no box to draw.
    if (layers.empty() || (layers.size() > 1 && box_.boundsOf(layers).isEmpty())) return;
    const TransformBox::Handles handles = handlesOf(layers);
    const auto at = [&](TransformHandle handle) { return handleOf(handles, handle); };

    GizmoPainter gizmos(painter);
    QPainterPath frame(at(topLeft));
    for (const TransformHandle corner : {topRight, bottomRight, bottomLeft}) frame.lineTo(at(corner));
    frame.closeSubpath();
    gizmos.stroke(frame);
    QLineF stem(at(midTop), at(rotate));
    // Shortened by the ring's radius, converted from screen size.
    stem.setLength(stem.length() - gizmos.onScreen(gizmos.tokens().ringRadius));  // the ring stays clear
    gizmos.lines({&stem, 1}, {.width = gizmos.tokens().hairline});

    const TransformHandle grabbed = grab_ ? grab_->handle : none;
    std::vector<QPointF> resting;
    for (const TransformHandle handle : {topLeft, topRight, bottomRight, bottomLeft, midTop, midBottom, midLeft, midRight})
        if (handle != grabbed) resting.push_back(at(handle));
    // The grabbed handle is left out here and painted after the others, so it lies on top.
    gizmos.squareHandles(resting, {});
    if (grabbed != none && grabbed != TransformHandle::move && grabbed != rotate)
        gizmos.squareHandle(at(grabbed), {.selected = true});
    gizmos.ringHandle(at(rotate), {.selected = grabbed == rotate});
}

}  // namespace quillo
