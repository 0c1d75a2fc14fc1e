#include "app/engine/session/eye_shape.h"

#include <algorithm>
#include <cmath>

#include "app/document/model/document_state.h"
#include "app/engine/bindings/engine_bindings.h"
#include "app/rig/model/live/eye_queries.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/own_shape.h"

namespace quillo {

std::vector<QPointF> eyeShape(const EngineBindings& engine, const std::vector<EyeKeyframe>& keyframes, int pointCount,
                              const EyeQuery& query) {
    std::vector<const EyeKeyframe*> fitting;
    std::vector<float> heads, gazes;
    for (const EyeKeyframe& keyframe : keyframes) {
        if (int(keyframe.deltas.size()) != pointCount) continue;
        fitting.push_back(&keyframe);
        heads.insert(heads.end(), {float(keyframe.head.x()), float(keyframe.head.y())});
        gazes.insert(gazes.end(), {float(keyframe.gaze.x()), float(keyframe.gaze.y())});
    }
    std::vector<float> weights(fitting.size());
    const int count = int(fitting.size());
    if (count == 0 || engine.Core_EyePoseWeights(heads.data(), gazes.data(), count, float(query.head.x()),
                                                 float(query.head.y()), float(query.gaze.x()), float(query.gaze.y()),
                                                 weights.data()) != count)
        return {};
    auto shape = std::vector<QPointF>(std::size_t(pointCount));
    for (std::size_t k = 0; k < fitting.size(); ++k)
        for (std::size_t i = 0; i < shape.size(); ++i) shape[i] += fitting[k]->deltas[i] * weights[k];
    return shape;
}

bool followsEyeKeyframes(const EngineBindings& engine, DocumentState& document, int layer) {
    constexpr double kShaped = 0.01;  // pixels
    const auto& queries = document.part<EyeQueries>();
    const std::optional<std::vector<QPointF>> shape = shapeOf(document, layer);
    const auto& keyframes = document.part<EyeKeyframeStore>().keyframesOf(layer);
    if (!shape || !anyFits(keyframes, int(shape->size()))) return false;
    const EyeGaze* const gaze = queries.gazeOf(layer);
    if (gaze && gaze->isFollowed) return true;
    const auto isSame = [](QPointF a, QPointF b) { return std::hypot(a.x() - b.x(), a.y() - b.y()) < kShaped; };
    const auto isFor = [&](const EyeQuery& query) {
        return std::ranges::equal(*shape, eyeShape(engine, keyframes, int(shape->size()), query), isSame);
    };
    // An expression may look like a gaze, but is none.
    const bool isGaze = !gaze || !gaze->shift.empty() || isFor({});
    return isGaze && isFor(queries.shownQueryOf(layer));
}

bool putEyesAside(const EngineBindings& engine, DocumentState& document, int layer) {
    std::optional<std::vector<QPointF>> shape = ownShapeOf(document, layer);
    if (!shape || followsEyeKeyframes(engine, document, layer)) return false;
    document.part<EyeQueries>().putAside(layer, std::move(*shape));
    return true;
}

}  // namespace quillo
