/*
 * Works out opacity, visibility and blend mode for the layers bound to a pose layer, at a given
 * head direction. The keyframes' directions are flattened once, then each layer's values per
 * keyframe are gathered and handed to the engine, which blends them. Only looks that have keyframe
 * values enter the result.
 */
#include "app/rig/poses/looks_in_pose.h"

#include "app/document/commands/layer_look_command.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/model/poses/pose_looks.h"

namespace quillo {

LayerAppearance looksInPoseAt(EditorContext& session, int poseLayer, QPointF head) {
    DocumentState& document = session.document;
    const auto& keyframes = document.part<PoseKeyframeStore>().keyframesOf(poseLayer);
    // Pairs of x and y in keyframe order: three keyframes make six floats, while the engine call
    // is given the count 3.
    std::vector<float> directions;
    for (const PoseKeyframe& keyframe : keyframes)
        directions.insert(directions.end(), {float(keyframe.dir.x()), float(keyframe.dir.y())});
    LayerAppearance looks;
    for (const int child : document.part<PoseBindings>().ownersOf(poseLayer)) {
        const LayerLookValues own = lookOfLayer(document, child);
        // Tests whether a value is there, not what it is: a layer that is switched off still goes
        // on.
        if (!own.visible) continue;
        const auto opacities = looksInPoses(keyframes, &LayerAppearance::opacity, child, *own.opacity);
        const auto visibles = looksInPoses(keyframes, &LayerAppearance::visibility, child, *own.visible);
        const auto blendModes = looksInPoses(keyframes, &LayerAppearance::blendMode, child, *own.blendMode);
        const std::vector<float> opacityValues(opacities.begin(), opacities.end());
        const std::vector<std::int32_t> visibleValues(visibles.begin(), visibles.end());
        std::vector<std::int32_t> blendValues;
        for (const LayerBlendMode mode : blendModes) blendValues.push_back(int(mode));

        // An empty vector's data() need not be null, so a look without values is passed as an
        // explicit null pointer. The pointers lead into the local vectors, which have to live
        // until the call returns.
        const auto given = [](const auto& values) { return values.empty() ? nullptr : values.data(); };
        float opacity = 0;
        std::int32_t visible = 0, blend = 0;
        session.engine.bindings().Pose_InterpolateAppearance(directions.data(), int(keyframes.size()), given(opacityValues),
                                                              given(visibleValues), given(blendValues), float(head.x()),
                                                              float(head.y()), &opacity, &visible, &blend);
        // Without these tests, a look that has no values could be recorded from its starting zero,
        // as fully transparent or hidden.
        if (!opacities.empty()) looks.opacity.set(child, opacity);
        if (!visibles.empty()) looks.visibility.set(child, visible != 0);
        if (!blendModes.empty()) looks.blendMode.set(child, LayerBlendMode(blend));
    }
    return looks;
}

}  // namespace quillo
