/*
 * Moves what was sculpted as a departure into a layer's own shape, so that the layer still looks
 * the same when a key takes it. takeDeparture() corrects the own shape step by step, and measures
 * through the live rig after each step what is still missing. keyRig() does this for the bound
 * pose layers before it runs the key, all inside withShapes().
 */
#include "app/rig/relax/keyed_shapes.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/point_deltas.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

void takeDeparture(EditorContext& session, int layer) {
    DocumentState& document = session.document;
    session.liveRig.pushEditNow();
    // The layer must have a kept shape, as it is not checked here; keyRig() asks for one before it
    // calls.
    KeptShape shape = *keptShapeOf(document, layer);
    std::vector<QPointF> missing = shape.departure.residual;
    // Without a residual for each point of the own shape there is nothing to move, and the layer
    // stays as it is.
    if (missing.size() != shape.own.size()) return;
    shape.departure = {};
    const auto& cages = document.part<MeshStore>();
    if (const auto* const moment = document.part<ShownShifts>().find(layer, cages.firstCageOfLayer(layer)->id());
        moment && !moment->departure.empty()) {
        // The moment hides what had been sculpted before.
        missing = sumOf(std::move(missing), moment->departure);
        // What the moment hides stays as a residual that cancels it. With a residual of 5 and a
        // moment of -3, 2 goes into the own shape and 3 is left over.
        shape.departure.residual = sumOf(std::vector<QPointF>(missing.size()), moment->departure, -1);
    }

    // The head turns and bends the layer's own shape, so that it takes a few steps to find what looks the same.
    constexpr int kSteps = 10;
    constexpr double kNearEnough = 0.01;  // pixels
    // Read before the loop touches the own shape: each step is measured against this look.
    const std::vector<QPointF> shown = cages.firstCageOfLayer(layer)->controlDeltas();
    double farthest = std::numeric_limits<double>::infinity();
    for (int step = 0; step < kSteps; ++step) {
        double away = 0;
        for (const QPointF offset : missing) away = std::max(away, std::hypot(offset.x(), offset.y()));
        // Also stops when a step gained less than a tenth: after 10 pixels, 9 go on and 9.5 end
        // it. The infinite start lets the first step through.
        if (away < kNearEnough || away > 0.9 * farthest) break;
        farthest = away;
        shape.reshape(sumOf(shape.own, missing));
        setKeptShape(document, layer, shape);
        session.liveRig.pushEditNow();
        const auto ridden = session.liveRig.childComposition(layer, true);
        if (!ridden || ridden->size() != shape.own.size()) break;
        missing = sumOf(shown, *ridden, -1);
    }
}

std::unique_ptr<DocumentCommand> keyRig(EditorContext& session, const ShapingEdit& key) {
    session.commands.commitOpenEdits();
    DocumentState& document = session.document;
    return withShapes(document, [&] {
        for (const auto& [layer, poses] : document.part<PoseBindings>().posesByChild())
            if (document.part<PoseLayerRegistry>().residualOf(layer) && keptShapeOf(document, layer))
                takeDeparture(session, layer);
        return key();
    });
}

}  // namespace quillo
