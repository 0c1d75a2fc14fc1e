/*
 * Puts a trained kernel into an engine and asks it about faces. load() comes first;
 * loadTransitions() and smooth() set how weights behave, and predict() leaves its answer in the
 * engine, from where weightsFor() reads it region by region. So another prediction in the same
 * engine replaces the last one. KeptKernel makes these calls on an engine of its own, which keeps
 * its answers apart from the session's.
 */
#include "app/rig/training/kernel_answers.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/session/model_catalogue.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/training/kernel_fit.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/rig/training/weight_smoothing_settings.h"

namespace quillo {

namespace {

// x and y in turn, so two stops give four numbers. The engine is told the count of stops, which is
// half the size.
std::vector<float> curvePoints(const TimingCurve& curve) {
    std::vector<float> points;
    for (const QPointF& stop : curve.stops) points.insert(points.end(), {float(stop.x()), float(stop.y())});
    return points;
}

}  // namespace

bool KernelAnswers::load(const TrainedKernel& kernel) {
    const EngineBindings& bindings = engine_.bindings();
    LiveEngine* const engine = engine_.engine();
    // uploadKernel() clears the keyframes and adds the new ones, and only then does the fit go in.
    // A refusal can leave part of this kernel in the engine, so a caller that had another one must
    // load that again.
    return engine && !kernel.fit.empty() && uploadKernel(bindings, engine, kernel) &&
           bindings.KernelExprImportFit(engine, kernel.fit.data(), int(kernel.fit.size()));
}

void KernelAnswers::loadTransitions(const TrainedKernel& kernel, const ExpressionList& expressions, bool enabled) {
    LiveEngine* const engine = engine_.engine();
    if (!engine) return;
    const EngineBindings& bindings = engine_.bindings();
    bindings.KernelExprSetTransitionEnabled(engine, enabled);
    bindings.KernelExprClearPairWarps(engine);
    const auto& keyframes = kernel.keyframes;
    for (int target = 0; target < int(keyframes.size()); ++target) {
        const ExpressionKeyframe* const expression = expressions.findById(keyframes[target].expressionId);
        const std::vector<float> curve =
            expression && expression->weightCurve ? curvePoints(*expression->weightCurve) : std::vector<float>();
        // Told for each keyframe, with null and 0 for one that has no curve or whose expression is
        // gone.
        bindings.KernelExprSetKeyframeWarp(engine, target, curve.empty() ? nullptr : curve.data(),
                                           int(curve.size() / 2));
        if (!expression) continue;
        for (const auto& [sourceId, pairCurve] : expression->pairWeightCurves) {
            const std::vector<float> points = curvePoints(pairCurve);
            // The search doesn't stop at a match: each other keyframe with that expression gets
            // the curve.
            for (int source = 0; source < int(keyframes.size()); ++source)
                if (source != target && keyframes[source].expressionId == sourceId)
                    bindings.KernelExprSetPairWarp(engine, target, source, points.data(), int(points.size() / 2));
        }
    }
}

void KernelAnswers::smooth(bool on, const WeightSmoothingSettings& settings) {
    if (LiveEngine* const engine = engine_.engine())
        engine_.bindings().KernelExprSetWeightSmoothing(engine, on && settings.isEnabled(), float(settings.minCutoff()),
                                                        float(settings.speedCoefficient()));
}

// Needs an engine that load() has filled. A node takes two numbers: for 30 nodes the engine must
// report 60 written, and another count is taken as a refusal.
bool KernelAnswers::predict(const TrainedKernel& kernel, const KernelSample& face) {
    prediction_.resize(2 * kernel.nodeRegion.size());
    return engine_.bindings().KernelExprPredict(engine_.engine(), face.cloudPoints.data(), int(face.cloudPoints.size()),
                                                face.features.data(), int(face.features.size()), prediction_.data(),
                                                int(prediction_.size())) == int(prediction_.size());
}

std::optional<KernelWeightsRequest> KernelAnswers::weightsFor(const TrainedKernel& kernel, const KernelSample& face) {
    if (!predict(kernel, face)) return std::nullopt;
    KernelWeightsRequest request{.schemaId = kernel.schema.idText(), .features = face.features};
    const int keyframes = int(kernel.keyframes.size());
    for (int region = 0; region < kernel.regionCount; ++region) {
        auto& weights = request.regionWeights.emplace_back(std::size_t(keyframes));  // zeros for a region without points
        // Reads what predict() has just left, so no other prediction may come between.
        engine_.bindings().KernelExprGetLastRegionWeights(engine_.engine(), region, weights.data(), keyframes);
    }
    return request;
}

// isLoaded_ is declared last, as load() needs the three members before it. Curves and smoothing
// are taken from the session once, here; later changes there don't reach this engine.
KeptKernel::KeptKernel(EditorContext& session, std::shared_ptr<const TrainedKernel> kernel)
    : kernel_(std::move(kernel)), engine_(session.engine.bindings()), isLoaded_(answers_.load(*kernel_)) {
    answers_.loadTransitions(*kernel_, session.document.part<ExpressionList>(),
                             session.part<KernelTrainer>().transitionsEnabled());
    answers_.smooth(true, session.part<WeightSmoothingSettings>());
}

std::optional<KernelWeightsRequest> KeptKernel::weightsFor(const KernelSample& face) {
    if (!isLoaded_ || kernelMismatchText(kernel_->schema, face.schema)) return std::nullopt;
    return answers_.weightsFor(*kernel_, face);
}

}  // namespace quillo
