/*
 * Carries one drive request over to the engine's model, driver by driver: head and gaze, then
 * kernel input, expressions, parameters and at last clips. Kernel input passes only if it was made
 * for the session's schema. The file also answers whether clips are playing.
 */
#include <algorithm>
#include <stdexcept>

#include "app/engine/session/live_drive_request.h"
#include "app/engine/session/live_model_session.h"

namespace quillo {

namespace {

// Lays the regions one after another: {{0, 1}, {0, 1}} becomes 0, 1, 0, 1 with the counts 2 and 2.
// The engine gets only a pointer and these counts, so rows of unequal length must be refused
// before the call.
void pushWeights(const CoreBindings& core, CoreModel* model, const KernelWeightsRequest& request) {
    const std::size_t keyframes = request.regionWeights.empty() ? 0 : request.regionWeights.front().size();
    std::vector<float> weights;
    weights.reserve(request.regionWeights.size() * keyframes);
    for (const std::vector<float>& region : request.regionWeights) {
        if (region.size() != keyframes) throw std::invalid_argument("Kernel weights of unequal length");
        weights.insert(weights.end(), region.begin(), region.end());
    }
    core.Core_PushKernelWeights(model, request.schemaId.toUtf8(), request.features.data(), int(request.features.size()),
                                weights.data(), int(request.regionWeights.size()), int(keyframes));
}

// Whether a clip loops is asked of the model, not of the request. Seeking comes after the start,
// since it concerns the clip that was just started, and is skipped when no later position is
// wanted.
void request(const CoreBindings& core, CoreModel* model, const ClipRequest& clip) {
    const QByteArray id = clip.clipId.toUtf8();
    if (clip.kind == ClipEventKind::stop) {
        core.Core_StopClip(model, id);
    } else {
        core.Core_PlayClip(model, id, 1, 0, 0, core.Core_ClipLoops(model, id) != 0, nullptr, 0);
        if (clip.fromMs > 0) core.Core_SeekClip(model, id, float(clip.fromMs));
    }
}

}  // namespace

// What the model refuses, such as a clip that it doesn't know, leaves the rest in force.
void LiveModelSession::applyDriveRequest(const LiveDriveRequest& drive) {
    CoreModel* const model = this->model();
    if (drive.headDirection)
        core_.Core_SetHeadDirection(model, float(drive.headDirection->x()), float(drive.headDirection->y()),
                                    float(drive.headRoll));
    if (drive.gaze) core_.Core_SetGaze(model, float(drive.gaze->x()), float(drive.gaze->y()));

    const QString schemaId = kernelSchema_ ? kernelSchema_->idText() : QString();
    // A sample has to match the whole schema; without a schema in the session, none does.
    if (const auto& sample = drive.kernelSample; sample && kernelSchema_ == sample->schema)
        core_.Core_PushKernelSample(model, schemaId.toUtf8(), sample->features.data(), int(sample->features.size()),
                                    sample->cloudPoints.data(), int(sample->cloudPoints.size()));
    // Weights carry only the id of their schema. The separate test for a schema is needed because
    // the id is empty without one, and an equally empty id would match. Unequal rows throw here,
    // after head and gaze are set and before expressions, parameters and clips.
    if (const auto& weights = drive.kernelWeights; weights && kernelSchema_ && weights->schemaId == schemaId)
        pushWeights(core_, model, *weights);

    for (const auto& [id, value] : drive.expressions) {
        if (drive.isWholeFace) core_.Core_SetExpressionWhole(model, id.toUtf8(), float(value));
        else core_.Core_SetExpression(model, id.toUtf8(), float(value), nullptr, 0);
    }
    for (const auto& [id, value] : drive.parameters) core_.Core_SetParameter(model, id.toUtf8(), float(value), 1);
    for (const auto& [id, direction] : drive.parameterDirections)
        core_.Core_SetParameterDirection(model, id.toUtf8(), float(direction.x()), float(direction.y()));
    // In the order given, so a stop after a play of the same clip has the last word.
    for (const ClipRequest& clip : drive.clips) request(core_, model, clip);
}

bool LiveModelSession::isPlaying() const {
    // Asks the model about each clip in the catalogue until one is playing; an empty catalogue
    // gives false.
    return std::ranges::any_of(catalogue_.clips, [this](const auto& clip) { return isPlaying(clip.id); });
}

bool LiveModelSession::isPlaying(const QString& clip) const {
    return core_.Core_ClipIsPlaying(model(), clip.toUtf8()) != 0;
}

}  // namespace quillo
