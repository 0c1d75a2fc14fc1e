// A tracked face moves the rig: it is kept when it fits the file's kernel fit, and the next frame predicts cage
// deltas and looks from it.
#include <cmath>
#include <utility>

#include "native/core/engine/live_engine.h"
#include "native/core/runtime/list_data.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {
namespace {

// Names the fit's count before the sample's: with "features", 12 and 10 it gives "the fit takes 12
// features, the sample has 10".
std::string tooMany(std::string_view what, std::size_t taken, std::size_t given) {
    return "the fit takes " + std::to_string(taken) + " " + std::string(what) + ", the sample has " +
           std::to_string(given);
}

}  // namespace

// --- What is pushed -------------------------------------------------------------------------------

KernelPush RuntimeModel::checkKernelPush(const char* schema, std::span<const float> features,
                                         std::string& error) const {
    // Asked first, since without a schema id there is nothing to compare the sample with.
    if (kernelSchemaId_.empty()) {
        error = "the file carries no kernel fit";
        return KernelPush::noFit;
    }
    // A null schema counts as a mismatch. It has to be tested before the comparison, as a
    // std::string can't be compared with a null pointer; the message below guards against the
    // same.
    if (!schema || kernelSchemaId_ != schema) {
        error = "the fit is " + kernelSchemaId_ + ", the sample is " + (schema ? schema : "(null)");
        return KernelPush::mismatch;
    }
    if (features.size() != data_.kernel.features.size()) {
        error = tooMany("features", data_.kernel.features.size(), features.size());
        return KernelPush::mismatch;
    }
    // Nothing has been written yet: here `stored` means that schema and feature count fit. The two
    // push methods go on to check their own arrays and then keep them.
    return KernelPush::stored;
}

// Checks before it writes, so a refused sample leaves the one before it in force, flags included.
// The model doesn't run here but in predictKernel.
KernelPush RuntimeModel::pushKernelSample(const char* schema, std::span<const float> features,
                                          std::span<const float> cloud, std::string& error) {
    const KernelPush fault = checkKernelPush(schema, features, error);
    if (fault != KernelPush::stored) return fault;
    // A point is three floats, so a fit of 100 points wants 300. The count is widened before it is
    // used as a factor.
    if (cloud.size() != 3 * std::size_t{data_.kernel.cloudPoints}) {
        error = tooMany("cloud points", data_.kernel.cloudPoints, cloud.size() / 3);
        return KernelPush::mismatch;
    }
    kernelCloud_.assign(cloud.begin(), cloud.end());
    kernelFeatures_.assign(features.begin(), features.end());
    // Decides which way predictKernelDeltas goes and what kernelLastWeights answers. Weights from
    // an earlier push stay in their list but are not read while this is false.
    kernelWeightsGiven_ = false;
    // predictKernel takes down the fresh mark alone; the pending one stays up until
    // clearKernelSample.
    kernelSamplePending_ = kernelSampleFresh_ = true;
    return KernelPush::stored;
}

// The other way in, for a face that has already been turned into blend weights. The cloud of an
// earlier sample is left as it is, since predictFromWeights doesn't take it.
KernelPush RuntimeModel::pushKernelWeights(const char* schema, std::span<const float> features,
                                           std::span<const float> weights, std::int32_t regionCount,
                                           std::int32_t sampleCount, std::string& error) {
    const KernelPush fault = checkKernelPush(schema, features, error);
    if (fault != KernelPush::stored) return fault;
    const KernelRecord& kernel = data_.kernel;
    // The casts turn a negative count into a huge one, which matches no real fit.
    if (std::size_t(regionCount) != kernel.regionCount || std::size_t(sampleCount) != kernel.samples.size()) {
        error = "the fit blends " + std::to_string(kernel.samples.size()) + " samples over " +
                std::to_string(kernel.regionCount) + " regions, the weights are " + std::to_string(sampleCount) +
                " over " + std::to_string(regionCount);
        return KernelPush::mismatch;
    }
    kernelWeights_.assign(weights.begin(), weights.end());
    // Needed on this path too: the looks are predicted from the features, wherever the cage deltas
    // come from.
    kernelFeatures_.assign(features.begin(), features.end());
    kernelWeightsGiven_ = true;
    kernelSamplePending_ = kernelSampleFresh_ = true;
    return KernelPush::stored;
}

// trainedEyesWait_ can stay as it is, because turnTrainedEyes asks for kernelRan_ first.
void RuntimeModel::clearKernelSample() {
    kernelSamplePending_ = kernelSampleFresh_ = kernelWeightsGiven_ = kernelRan_ = false;
    kernelLooks_.clear();
    if (engine_) engine_->mixer.removeContributor(kKernelContributor);
}

// The weights lie region by region, one for each sample: with 4 samples, region 2 starts at 8. The
// span looks into a list of the model, so it holds no longer than until the next push or call.
std::span<const float> RuntimeModel::kernelLastWeights() {
    const std::size_t regions = data_.kernel.regionCount, samples = data_.kernel.samples.size();
    if (!kernelRan_ || !engine_ || regions == 0 || samples == 0) return {};
    if (kernelWeightsGiven_) return kernelWeights_;

    kernelLastWeights_.resize(regions * samples);
    const auto rowLength = static_cast<std::int32_t>(samples);
    for (std::size_t region = 0; region < regions; ++region) {
        float* const row = kernelLastWeights_.data() + region * samples;
        // One row of another length makes the whole answer empty, or the caller would get rows
        // left over from an earlier call.
        if (engine_->kernelModel.lastRegionWeights(static_cast<std::int32_t>(region), row, rowLength) != rowLength)
            return {};
    }
    return kernelLastWeights_;
}

// --- What the next frame makes of it --------------------------------------------------------------

void RuntimeModel::predictKernel() {
    if (!kernelSamplePending_ || !kernelSampleFresh_) return;
    // Taken down before the model runs, so a sample that the model turns away isn't tried again in
    // each frame.
    kernelSampleFresh_ = false;
    predictKernelDeltas();
    predictKernelLooks();
}

// The model writes the deltas of all layers into one list, in the order of the layout, and each
// layer's piece then goes to the mixer.
void RuntimeModel::predictKernelDeltas() {
    const auto countOf = [](const auto& list) { return static_cast<std::int32_t>(list.size()); };
    KernelExpressionModel& model = engine_->kernelModel;
    float* const deltas = kernelOutput_.data();
    const std::int32_t size = countOf(kernelOutput_);
    if (size == 0) return;
    std::int32_t written = -1;
    if (kernelWeightsGiven_)
        written = model.predictFromWeights(dataOf(kernelWeights_), static_cast<std::int32_t>(data_.kernel.regionCount),
                                           countOf(data_.kernel.samples), deltas, size);
    else
        written = model.predict(dataOf(kernelCloud_), countOf(kernelCloud_), dataOf(kernelFeatures_),
                                countOf(kernelFeatures_), deltas, size);
    // Anything but a full list is dropped: the mixer isn't told, and kernelRan_ keeps its value.
    if (written != size) return;

    kernelRan_ = trainedEyesWait_ = true;
    std::size_t offset = 0;
    for (const KernelLayoutEntry& entry : data_.kernel.layout) {
        const LayerState* const layer = findLayer(entry.layer);
        if (layer && layer->nodeCount() > 0 && std::uint32_t(layer->nodeCount()) == entry.floatCount / 2)
            engine_->mixer.setContributor(kKernelContributor, entry.layer, kernelOutput_.data() + offset,
                                          layer->nodeCount(), 1, nullptr, 0, true);
        // Counts for skipped layers too. With entries of 12, 8 and 20 floats the third starts at
        // 20, even if the second names a layer that is not there.
        offset += entry.floatCount;
    }
}

// What a tracked face makes of a cage takes the place of its eye keyframes. The gaze comes on top, or the eyes would
// stare.
void RuntimeModel::turnTrainedEyes() {
    // The exchange takes the mark down, so each time it is raised the gaze is added once. While
    // kernelRan_ is false the mark isn't touched.
    if (!kernelRan_ || !std::exchange(trainedEyesWait_, false)) return;
    std::size_t offset = 0;
    for (const KernelLayoutEntry& entry : data_.kernel.layout) {
        for (const EyePoseState& eyes : eyePoseStates_) {
            // The gaze must be as long as the layer's piece, as both are added float by float.
            // Eyes that are passed over here keep what predictKernelDeltas has set.
            if (eyes.layer != entry.layer || eyes.gaze.size() != entry.floatCount || !hasGaze(eyes)) continue;
            scratchDeltas_ = eyes.gaze;
            // The sum is made in the scratch list; kernelOutput_ stays free of the gaze and can be
            // added to again.
            for (std::size_t i = 0; i < scratchDeltas_.size(); ++i) scratchDeltas_[i] += kernelOutput_[offset + i];
            engine_->mixer.setContributor(kKernelContributor, entry.layer, scratchDeltas_.data(),
                                          static_cast<std::int32_t>(entry.floatCount / 2), 1, nullptr, 0, true);
        }
        offset += entry.floatCount;
    }
}

void RuntimeModel::predictKernelLooks() {
    const bool latches = data_.kernel.transitions;
    // A reference to the very object that the next line fills, so it shows the new prediction.
    const AppearancePrediction& seen = kernelPrediction_;
    if (!appearanceModel_.predict(dataOf(kernelFeatures_), latches, kernelPrediction_)) return;

    // With latches, visibility, blend and clip targets last until a prediction names them again,
    // and just the opacity is forgotten. Layers stay in the map even when emptied, so that the
    // last loop tells the mixer about them too.
    for (auto& [layer, looks] : kernelLooks_) {
        if (latches)
            looks.opacity.reset();
        else
            looks = {};
    }
    for (const AppearanceEntry& entry : seen.opacity) kernelLooks_[entry.layer].opacity = entry.value;
    // The prediction is a number: 0.5 shows the layer, 0.49 hides it.
    for (const AppearanceEntry& entry : seen.visibility) kernelLooks_[entry.layer].visible = entry.value >= 0.5f;
    for (const AppearanceEntry& entry : seen.blend)
        kernelLooks_[entry.layer].blend = static_cast<std::int32_t>(std::lround(entry.value));
    // kNoTransition has to be ruled out before the id is used as an index into the expressions.
    if (seen.settled && seen.transitionId != kNoTransition)
        for (const ClipTargets& entry : data_.expressions[seen.transitionId].clips)
            kernelLooks_[entry.layer].clipTargets = entry.targets;

    for (const auto& [layer, looks] : kernelLooks_)
        if (findLayer(layer)) engine_->mixer.setContributorAppearance(kKernelContributor, layer, 1, looks, true);
}

}  // namespace Vantor::Core
