// What the tracked faces of a new model's file teach it: cage deltas through the kernel model, looks
// through the appearance model.
#include <algorithm>
#include <limits>
#include <stdexcept>

#include "native/core/engine/live_engine.h"
#include "native/core/runtime/list_data.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {
namespace {

// -1, which nothing accepts as a count, for what is no count in the solvers' terms.
std::int32_t countOf(std::size_t size) {
    // The solvers count in 32 bits: a size of 2,147,483,647 passes unchanged and one more gives
    // -1.
    return size <= std::numeric_limits<std::int32_t>::max() ? static_cast<std::int32_t>(size) : -1;
}

// Four floats are two points, the fewest that count as a curve here.
bool isCurve(const PointList& points) { return points.size() >= 4; }

UnitCurve curveOf(const PointList& points) {
    return {points.data(), static_cast<std::int32_t>(points.size() / 2)};
}

}  // namespace

// Feeds the kernel in a fixed order: samples, region partition, overrides, then the stored fit,
// which has to match the samples and partition before it. A false return comes with a reason in
// error; samples accepted up to then have already gone to the engine's model. A model without a
// kernel passes.
bool RuntimeModel::checkKernel(std::string& error) {
    // Cleared first, so that a missing or refused kernel leaves an empty id, which carryKernelOver
    // takes as nothing to go on with.
    kernelSchemaId_.clear();
    kernelOutput_.clear();
    if (!data_.hasKernel) return true;

    const KernelRecord& kernel = data_.kernel;
    KernelExpressionModel& model = engine_->kernelModel;
    // Summed in 64 bits, since two entries of 0xffffffff floats already make 8,589,934,590.
    std::uint64_t deltaFloats = 0;
    for (const KernelLayoutEntry& entry : kernel.layout) deltaFloats += entry.floatCount;

    // The sizes are compared before addKeyframe is called, so a sample that contradicts the record
    // never reaches the model. With 2 cloud points a cloud must have 6 floats. The first sample
    // that fails ends the check.
    for (const KernelSampleRecord& sample : kernel.samples)
        if (sample.cloud.size() != 3 * std::uint64_t{kernel.cloudPoints} ||
            sample.features.size() != kernel.features.size() || sample.deltas.size() != deltaFloats ||
            model.addKeyframe(dataOf(sample.cloud), countOf(sample.cloud.size()), dataOf(sample.features),
                              countOf(sample.features.size()), dataOf(sample.deltas),
                              countOf(sample.deltas.size())) < 0) {
            error = "kernel sample '" + sample.name + "' does not match the fit's layout";
            return false;
        }
    // Without samples the counts in the record are mere claims that no data backs, so nothing is
    // sized by them. Once a sample has passed, deltaFloats equals the length of a list that was
    // really read, and kernelOutput_ can take that size.
    if (!kernel.samples.empty()) {
        if (!model.setRegions(dataOf(kernel.nodeRegion), countOf(kernel.nodeRegion.size()),
                              countOf(kernel.regionCount), countOf(kernel.localPointsPerRegion))) {
            error = "kernel region partition does not match its samples";
            return false;
        }
        // An override that is refused was refused too when the fit was trained: the region keeps its own choice.
        for (const KernelOverride& entry : kernel.overrides)
            model.setRegionLocalPoints(entry.region, entry.points.data(), countOf(entry.points.size()));
        // An empty fit is accepted and simply not imported; one that is present but refused fails
        // the load.
        if (!kernel.fit.empty() && !model.importFit(kernel.fit.data(), countOf(kernel.fit.size()))) {
            error = "kernel fit does not match its samples and partition";
            return false;
        }
        model.setTransitionEnabled(kernel.transitions);
        buildKernelWarps();
        kernelOutput_.assign(deltaFloats, 0);
    }
    // Names what a tracked sample must look like: source "tracker" with 2 features and 2 cloud
    // points gives "tracker-2/2". It is set even when there are no samples.
    kernelSchemaId_ = kernel.source + "-" + std::to_string(kernel.features.size()) + "/" +
                      std::to_string(kernel.cloudPoints);
    return true;
}

// The curves of an expression hold for each of its samples, towards each sample of the other expression.
void RuntimeModel::buildKernelWarps() {
    KernelExpressionModel& model = engine_->kernelModel;
    const std::vector<KernelSampleRecord>& samples = data_.kernel.samples;
    // The keys are views of the ids in the sample records, so those records must stay put while
    // the map is used. Samples without an expression id are left out.
    std::map<std::string_view, std::vector<std::int32_t>> samplesOf;  // by expression
    for (std::size_t i = 0; i < samples.size(); ++i)
        if (!samples[i].exprId.empty()) samplesOf[samples[i].exprId].push_back(static_cast<std::int32_t>(i));

    // A curve that the model refuses ends the build with an exception, not with an error text as
    // in checkKernel.
    const auto set = [](bool accepted) {
        if (!accepted) throw std::length_error("the kernel's transition curves take unreasonably much memory");
    };
    for (const auto& [id, targets] : samplesOf) {
        const std::int32_t index = expressionIndex(id);
        if (index < 0) continue;
        const ExpressionRecord& expression = data_.expressions[index];
        // The expression's general curve is set on each of its samples with no source named; the
        // curves for single sources follow below.
        if (isCurve(expression.weightCurve))
            for (std::int32_t target : targets)
                set(model.setKeyframeWarp(target, expression.weightCurve.data(),
                                          countOf(expression.weightCurve.size() / 2)));

        // Sources are settled by id first and spread over their samples afterwards, so a pair of
        // samples is set once even when a source is listed twice. If source A has samples 0 and 3
        // and the target is sample 1, the calls are for (1, 0) and (1, 3).
        std::map<std::int32_t, const PointList*> curves;  // by sample; the last one for a source counts
        std::map<std::string_view, const PointList*> curveOfSource;
        for (const PairCurve& pair : expression.pairWeight)
            if (isCurve(pair.curve)) curveOfSource[pair.source] = &pair.curve;
        for (const auto& [source, curve] : curveOfSource)
            if (const auto found = samplesOf.find(source); found != samplesOf.end())
                for (std::int32_t sample : found->second) curves[sample] = curve;
        // An expression may name itself as a source. Its samples then get curves towards one
        // another, but none towards itself.
        for (std::int32_t target : targets)
            for (const auto& [source, curve] : curves)
                if (source != target)
                    set(model.setPairWarp(target, source, curve->data(), countOf(curve->size() / 2)));
    }
}

// Turns each kernel sample into the looks its expression asks for, trains on them, then adds the
// transitions. Without samples the appearance model is left untouched.
void RuntimeModel::buildAppearanceModel(AppearanceMemory* memory) {
    const KernelRecord& kernel = data_.kernel;
    if (!data_.hasKernel || kernel.samples.empty()) return;

    std::vector<AppearanceSample> samples;
    for (const KernelSampleRecord& record : kernel.samples) {
        AppearanceSample& sample = samples.emplace_back();
        sample.features = record.features;
        const std::int32_t index = expressionIndex(record.exprId);
        // The sample has been added already, so one without a known expression still counts, with
        // its features alone, and the list stays in step with the kernel's samples.
        if (index < 0) continue;
        const ExpressionRecord& expression = data_.expressions[index];
        // The same number under which setTransition stores this expression's curves below.
        sample.transitionId = index;
        for (const LayerValue& entry : expression.opacity) sample.opacityEntries.push_back({entry.layer, entry.value});
        // The model takes numbers for all looks, so a flag becomes 1 or 0 and a blend mode its
        // value as a float.
        for (const LayerFlag& entry : expression.visible)
            sample.visibilityEntries.push_back({entry.layer, entry.value ? 1.0f : 0.0f});
        for (const LayerFlag& entry : expression.blend)
            sample.blendEntries.push_back({entry.layer, static_cast<float>(entry.value)});
    }
    appearanceModel_.setSamples(countOf(kernel.features.size()), std::move(samples));
    // With a memory the training is left to it; otherwise the model is fitted here with the fixed
    // iterations and rate.
    if (memory)
        memory->train(appearanceModel_);
    else
        appearanceModel_.fit(kTrainingIterations, kTrainingRate, nullptr);
    appearanceModel_.settleVisibility();

    // Sources are keyed by expression index instead of id. An unknown source is dropped, and of
    // two curves for one source the later stays. Unlike in buildKernelWarps, short curves are
    // passed on too.
    const auto pairCurves = [this](const std::vector<PairCurve>& pairs) {
        std::map<std::int32_t, UnitCurve> curves;
        for (const PairCurve& pair : pairs)
            if (const std::int32_t source = expressionIndex(pair.source); source >= 0)
                curves[source] = curveOf(pair.curve);
        return curves;
    };
    for (std::size_t i = 0; i < data_.expressions.size(); ++i) {
        const ExpressionRecord& expression = data_.expressions[i];
        appearanceModel_.setTransition(
            static_cast<std::int32_t>(i),
            {curveOf(expression.weightCurve), curveOf(expression.opacityCurve), expression.visibilityThreshold,
             expression.blendThreshold, expression.clipThreshold, pairCurves(expression.pairWeight),
             pairCurves(expression.pairOpacity)});
    }
}

}  // namespace Vantor::Core
