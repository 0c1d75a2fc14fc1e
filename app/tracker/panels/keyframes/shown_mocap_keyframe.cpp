/*
 * Shows a captured keyframe without editing the document: its face frame goes to MocapController
 * and its cage pose to ShownMoment, while id tells which keyframe it is. When the moment ends, id
 * is emptied. A keyframe that leaves the library ends the moment, and thereby empties id as well.
 */
#include "app/tracker/panels/keyframes/shown_mocap_keyframe.h"

#include "app/animation/clips/shown_moment.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/rig/expressions/driven_expressions.h"
#include "app/rig/expressions/mocap_keyframes.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/model/tracked_keyframe.h"
#include "app/tracker/playback/mocap_controller.h"

namespace quillo {

ShownMocapKeyframe::ShownMocapKeyframe(EditorContext& session)
    : session_(session), moment_(session.part<ShownMoment>()), ended_(moment_.ended.listen([this] { id.set({}); })) {
    const auto& library = session.document.part<MocapLibrary>();
    deleted_ = library.listen([this, &library] {
        if (!id.value().isEmpty() && !findMocapKeyframe(library, id.value())) moment_.end();
    });
}

void ShownMocapKeyframe::show(const TrackedKeyframe& keyframe) {
    session_.part<MocapController>().setManualFrame(keyframe.tracking.frame);
    if (keyframe.cagePose) session_.part<DrivenExpressions>().release();
    // Without a pose there are no shapes and hence no layers to move, but the face still shows the
    // frame.
    const LayerDeltas shapes = keyframe.cagePose ? keyframe.cagePose->layerCageDeltas : LayerDeltas();
    OrderedSet<int> layers;
    for (const auto& [layer, shape] : shapes) layers.insert(layer);
    moment_.show(layers, [&](int layer, LayerMoment& moment) {
        const std::vector<QPointF>& shape = *shapes.get(layer);
        if (shape.size() == moment.shape.size()) moment.shape = shape;  // else its cage has other points now
    });
    id.set(keyframe.id);
}

}  // namespace quillo
