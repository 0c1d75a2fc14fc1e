#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "app/engine/session/engine_session_holder.h"
#include "app/engine/session/live_drive_request.h"
#include "app/rig/runtime_builder/kernel_record.h"

namespace quillo {

class ExpressionList;
class WeightSmoothingSettings;
struct EditorContext;

/// What a trained kernel makes of faces, in an engine that holds it. Nothing while there is no engine.
class KernelAnswers {
public:
    /// Borrows the engine.
    explicit KernelAnswers(const EngineSessionHolder& engine) : engine_(engine) {}

    /// False when the engine refuses the kernel.
    bool load(const TrainedKernel& kernel);
    /// A keyframe's weight follows the curve of its expression, and the curves for coming from others.
    void loadTransitions(const TrainedKernel& kernel, const ExpressionList& expressions, bool enabled);
    void smooth(bool on, const WeightSmoothingSettings& settings);

    /// Leaves the answer in the engine. False for a face that the kernel can't take.
    bool predict(const TrainedKernel& kernel, const KernelSample& face);
    /// The same with what it asks of a model.
    std::optional<KernelWeightsRequest> weightsFor(const TrainedKernel& kernel, const KernelSample& face);

private:
    const EngineSessionHolder& engine_;
    std::vector<float> prediction_;
};

/// Goes on answering as one training does, in an engine of its own, whatever the session's trainer learns meanwhile.
class KeptKernel {
public:
    KeptKernel(EditorContext& session, std::shared_ptr<const TrainedKernel> kernel);

    const TrainedKernel& kernel() const { return *kernel_; }
    /// None for a face that doesn't fit.
    std::optional<KernelWeightsRequest> weightsFor(const KernelSample& face);

private:
    const std::shared_ptr<const TrainedKernel> kernel_;
    EngineSessionHolder engine_;
    KernelAnswers answers_{engine_};
    bool isLoaded_;
};

}  // namespace quillo
