/*
 * Blends a layer's eye keyframes into one cage shape and keeps the stored shapes in step with
 * them. eyeShape does the blending with weights from the engine, and the other functions build on
 * it: gazeOn takes the difference between two blends, followEyeKeyframes writes the blend for a
 * default query back into the document, and recogniseEyes compares that same blend with what the
 * document holds.
 */
#include "app/engine/session/eye_shape.h"

#include <algorithm>
#include <cmath>

#include "app/document/model/document_state.h"
#include "app/engine/bindings/engine_bindings.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/point_deltas.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/own_shape.h"

namespace quillo {

std::vector<QPointF> eyeShape(const EngineBindings& engine, const std::vector<EyeKeyframe>& keyframes, int pointCount,
                              const EyeQuery& query) {
    std::vector<const EyeKeyframe*> fitting;
    std::vector<float> heads, gazes;
    for (const EyeKeyframe& keyframe : keyframes) {
        // Keyframes made for another number of points are left out before weighing, so the weights
        // are shared out among the usable ones only. All lists filled here run in the order of
        // `fitting`.
        if (int(keyframe.deltas.size()) != pointCount) continue;
        fitting.push_back(&keyframe);
        heads.insert(heads.end(), {float(keyframe.head.x()), float(keyframe.head.y())});
        gazes.insert(gazes.end(), {float(keyframe.gaze.x()), float(keyframe.gaze.y())});
    }
    std::vector<float> weights(fitting.size());
    const int count = int(fitting.size());
    // The engine has to report a weight for each keyframe passed in; any other count gives an
    // empty shape instead of a partial blend.
    if (count == 0 || engine.Core_EyePoseWeights(heads.data(), gazes.data(), count, float(query.head.x()),
                                                 float(query.head.y()), float(query.gaze.x()), float(query.gaze.y()),
                                                 weights.data()) != count)
        return {};
    auto shape = std::vector<QPointF>(std::size_t(pointCount));
    for (std::size_t k = 0; k < fitting.size(); ++k)
        for (std::size_t i = 0; i < shape.size(); ++i) shape[i] += fitting[k]->deltas[i] * weights[k];
    return shape;
}

std::vector<QPointF> gazeOn(const EngineBindings& engine, DocumentState& document, const Cage& cage,
                            const EyeQuery& query) {
    const auto& keyframes = document.part<EyeKeyframeStore>().keyframesOf(cage.layerId());
    // The factor -1 subtracts the blend for a default query, which the layer's own shape already
    // contains when its keyframes pose it.
    return sumOf(eyeShape(engine, keyframes, cage.pointCount(), query),
                 eyeShape(engine, keyframes, cage.pointCount(), {}), -1);
}

void followEyeKeyframes(const EngineBindings& engine, DocumentState& document) {
    const auto& keyframes = document.part<EyeKeyframeStore>();
    for (const int layer : keyframes.eyeKeyframeLayerIds()) {
        std::optional<KeptShape> shape = keptShapeOf(document, layer);
        // Shapes with another stance don't come from the keyframes, so a change of those must not
        // overwrite them.
        if (!shape || shape->eyes != EyeStance::posed) continue;
        shape->own = eyeShape(engine, keyframes.keyframesOf(layer), int(shape->own.size()), {});
        setKeptShape(document, layer, std::move(*shape));
    }
}

void recogniseEyes(const EngineBindings& engine, DocumentState& document) {
    constexpr double kShaped = 0.01;  // pixels
    // Compares the distance, not each axis: a point off by 0.006 in x and y is 0.0085 away and
    // counts as the same, one off by 0.008 in both is 0.0113 away and doesn't.
    const auto isSame = [](QPointF a, QPointF b) { return std::hypot(a.x() - b.x(), a.y() - b.y()) < kShaped; };
    const auto& keyframes = document.part<EyeKeyframeStore>();
    for (const int layer : keyframes.eyeKeyframeLayerIds()) {
        const std::optional<KeptShape> shape = keptShapeOf(document, layer);
        if (!shape) continue;
        // The keyframes are asked first, so a shape that fits both them and an expression becomes
        // posed. One that fits neither keeps the stance it had.
        if (std::ranges::equal(shape->own, eyeShape(engine, keyframes.keyframesOf(layer), int(shape->own.size()), {}),
                               isSame))
            document.part<EyeQueries>().setStance(layer, EyeStance::posed);
        else if (document.part<ExpressionList>().hasShape(layer, shape->own))
            document.part<EyeQueries>().setStance(layer, EyeStance::worn);
    }
}

}  // namespace quillo
