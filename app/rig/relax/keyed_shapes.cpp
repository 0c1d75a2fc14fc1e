#include "app/rig/relax/keyed_shapes.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <utility>

#include "app/document/commands/command_stack.h"
#include "app/document/commands/compound_command.h"
#include "app/document/commands/value_change_command.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/rig/model/live/eye_queries.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/authored_offsets.h"
#include "app/rig/model/poses/own_shape.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

namespace {

struct KeyedShape {
    int layer = 0;
    std::optional<std::vector<QPointF>> kept{};  // of a layer that rides on others
    PoseLayerRegistry::Departure departure{};
    std::optional<EyeGaze> gaze{};
};
using KeyedShapes = std::vector<KeyedShape>;

KeyedShapes shapesOf(DocumentState& document, const std::vector<int>& layers) {
    KeyedShapes shapes;
    for (const int layer : layers) {
        const auto& queries = document.part<EyeQueries>();
        const std::vector<QPointF>* kept = document.part<AuthoredOffsets>().find(layer);
        const EyeGaze ahead, *gaze = queries.gazeOf(layer);
        if (queries.asideOf(layer) && document.part<PoseBindings>().isBound(layer)) {  // a tracker poses the eyes just now
            kept = queries.asideOf(layer);
            gaze = &ahead;
        }
        shapes.push_back({.layer = layer,
                          .kept = kept ? std::optional(*kept) : std::nullopt,
                          .departure = document.part<PoseLayerRegistry>().departureOf(layer),
                          .gaze = gaze ? std::optional(*gaze) : std::nullopt});
    }
    return shapes;
}

void setShapes(DocumentState& document, const KeyedShapes& shapes) {
    for (const KeyedShape& shape : shapes) {
        if (document.part<PoseBindings>().isBound(shape.layer)) document.part<EyeQueries>().forgetAside(shape.layer);
        if (shape.kept) document.part<AuthoredOffsets>().set(shape.layer, *shape.kept);
        else document.part<AuthoredOffsets>().remove(shape.layer);
        document.part<PoseLayerRegistry>().setDeparture(shape.layer, shape.departure);
        if (shape.gaze) document.part<EyeQueries>().setGaze(shape.layer, *shape.gaze);
        else document.part<EyeQueries>().forgetGaze(shape.layer);
    }
}

}  // namespace

std::vector<QPointF> takeDeparture(EditorContext& session, int layer) {
    DocumentState& document = session.document;
    session.liveRig.pushEditNow();
    std::vector<QPointF> shape = *shapeOf(document, layer);
    auto& registry = document.part<PoseLayerRegistry>();
    const std::vector<QPointF>* const departure = registry.residualOf(layer);
    if (!departure || departure->size() != shape.size()) return shape;

    // The head turns and bends the layer's own shape, so that it takes a few steps to find what looks the same.
    constexpr int kSteps = 10;
    constexpr double kNearEnough = 0.01;  // pixels
    const std::vector<QPointF> shown = document.part<MeshStore>().firstCageOfLayer(layer)->controlDeltas();
    std::vector<QPointF> missing = *departure;
    registry.markChanged(layer);
    double farthest = std::numeric_limits<double>::infinity();
    for (int step = 0; step < kSteps; ++step) {
        double away = 0;
        for (const QPointF offset : missing) away = std::max(away, std::hypot(offset.x(), offset.y()));
        if (away < kNearEnough || away > 0.9 * farthest) break;
        farthest = away;
        for (std::size_t i = 0; i < shape.size(); ++i) shape[i] += missing[i];
        document.part<AuthoredOffsets>().set(layer, shape);
        session.liveRig.pushEditNow();
        const auto ridden = session.liveRig.childComposition(layer, true);
        if (!ridden || ridden->size() != shape.size()) break;
        for (std::size_t i = 0; i < shape.size(); ++i) missing[i] = shown[i] - (*ridden)[i];
    }
    return shape;
}

std::unique_ptr<DocumentCommand> keyShapes(EditorContext& session, const std::vector<int>& layers, const KeyEdit& key) {
    session.commands.commitOpenEdits();
    KeyedShapes before = shapesOf(session.document, layers);
    std::unique_ptr<DocumentCommand> edit = key();
    if (!edit) {
        setShapes(session.document, before);
        return nullptr;
    }
    // Undo brings back the shapes last: eyes are compared with the keyframes that there are.
    std::vector<std::unique_ptr<DocumentCommand>> step;
    step.push_back(std::make_unique<ValueChangeCommand<KeyedShapes>>(
        ValueChange<KeyedShapes>{.before = std::move(before),
                                 .after = shapesOf(session.document, layers),
                                 .setValue = [&document = session.document](const KeyedShapes& shapes) { setShapes(document, shapes); },
                                 .onChanged = [&session] { session.liveRig.pushEditNow(); }}));
    step.push_back(std::move(edit));
    return std::make_unique<CompoundCommand>(std::move(step));
}

std::unique_ptr<DocumentCommand> keyRig(EditorContext& session, const KeyEdit& key) {
    session.commands.commitOpenEdits();
    std::vector<int> departed;
    for (const auto& [layer, poses] : session.document.part<PoseBindings>().posesByChild())
        if (session.document.part<PoseLayerRegistry>().residualOf(layer) && shapeOf(session.document, layer))
            departed.push_back(layer);
    return keyShapes(session, departed, [&] {
        for (const int layer : departed) takeDeparture(session, layer);
        return key();
    });
}

std::unique_ptr<DocumentCommand> withDepartures(DocumentState& document, const KeyEdit& key) {
    using Departures = PoseLayerRegistry::Departures;
    auto& registry = document.part<PoseLayerRegistry>();
    Departures before = registry.departures();
    std::unique_ptr<DocumentCommand> edit = key();
    if (!edit || registry.departures() == before) return edit;
    std::vector<std::unique_ptr<DocumentCommand>> step;
    step.push_back(std::move(edit));
    step.push_back(std::make_unique<ValueChangeCommand<Departures>>(ValueChange<Departures>{
        .before = std::move(before), .after = registry.departures(), .setValue = [&registry](const Departures& departures) {
            registry.replaceAll(departures);
        }}));
    return std::make_unique<CompoundCommand>(std::move(step));
}

}  // namespace quillo
