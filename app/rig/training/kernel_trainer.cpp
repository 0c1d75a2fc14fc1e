#include "app/rig/training/kernel_trainer.h"

#include <algorithm>

#include "app/document/commands/command_stack.h"
#include "app/document/commands/value_change_command.h"
#include "app/document/model/document_state.h"
#include "app/document/project/document_file_state.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/engine/session/model_catalogue.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/kernel/kernel_regions.h"
#include "app/rig/model/kernel/pair_list.h"
#include "app/rig/model/kernel/saved_kernel_fit.h"
#include "app/rig/training/kernel_fit.h"
#include "app/rig/training/training_set.h"
#include "app/rig/training/weight_smoothing_settings.h"
#include "app/tracker/drive/live_drive.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

namespace {

void assignRegions(TrainedKernel& kernel, const KernelRegionSet& regions) {
    KernelRegionSet::Partition partition = regions.partition(nodesOf(kernel));
    kernel.nodeRegion = std::move(partition.regionOfNode);
    kernel.regionCount = partition.regionCount;
}

ChosenCloudPoints chosenPointsOf(const KernelRegionSet& regions) {
    ChosenCloudPoints points;
    for (const KernelRegion& region : regions.regions())
        if (region.cloudPointsManual && !region.cloudPoints.empty())
            points[region.id].assign(region.cloudPoints.begin(), region.cloudPoints.end());
    return points;
}

std::vector<QString> facesOf(const TrainedKernel& kernel) {
    std::vector<QString> faces;
    for (const TrainedKernel::Keyframe& keyframe : kernel.keyframes) faces.push_back(keyframe.faceId);
    return faces;
}

/// The second number of a fit is how many regions it was made for, the fourth how many faces.
int countIn(const std::vector<float>& fit, std::size_t place) {
    return fit.size() > place && fit[place] > 0 && fit[place] < 1e6f ? int(fit[place]) : 0;
}

/// As they were for a fit of so many regions. Layers that got their cage since have none, and are left out.
void assignSavedRegions(TrainedKernel& kernel, const KernelRegionSet& regions, int count) {
    assignRegions(kernel, regions);
    if (kernel.regionCount <= count) return;
    std::erase_if(kernel.layout, [&](const auto& entry) { return regions.nodesOfLayer(entry.layer).empty(); });
    assignRegions(kernel, regions);
}

/// Whether the cage points would still get the regions that they had in the training.
bool hasItsRegions(const TrainedKernel& kernel, const KernelRegionSet& regions) {
    TrainedKernel again{.layout = kernel.layout};
    assignSavedRegions(again, regions, kernel.regionCount);
    const std::vector<CageNodeRef> before = nodesOf(kernel), now = nodesOf(again);
    for (std::size_t i = 0, place = 0; i < now.size(); ++i, ++place) {
        while (before[place] != now[i]) ++place;
        if (again.nodeRegion[i] != kernel.nodeRegion[place]) return false;
    }
    return again.regionCount == kernel.regionCount;
}

/// Whether the faces and regions that it was trained on are still there, and paired as they were.
bool isTrainedOn(const TrainedKernel& kernel, DocumentState& document) {
    const auto& pairs = document.part<PairList>().pairs();
    const auto& faces = document.part<MocapLibrary>().data().keyframes;
    const auto isThere = [&](const TrainedKernel::Keyframe& keyframe) {
        const auto isIt = [&](const MatchedPair& pair) {
            return pair.mocapId == keyframe.faceId && pair.exprId == keyframe.expressionId;
        };
        const bool isPaired = keyframe.expressionId.isEmpty() ? pairs.empty() : std::ranges::any_of(pairs, isIt);
        return isPaired && std::ranges::find(faces, keyframe.faceId, &TrackedKeyframe::id) != faces.end();
    };
    return std::ranges::all_of(kernel.keyframes, isThere) && hasItsRegions(kernel, document.part<KernelRegionSet>());
}

std::vector<float> curvePoints(const TimingCurve& curve) {
    std::vector<float> points;
    for (const QPointF& stop : curve.stops) points.insert(points.end(), {float(stop.x()), float(stop.y())});
    return points;
}

}  // namespace

KernelTrainer::KernelTrainer(EditorContext& session, const EngineWorkerService* workers,
                             const WeightSmoothingSettings* smoothing)
    : session_(session),
      document_(session.document),
      workers_(workers),
      smoothing_(smoothing),
      tellProgress_("KernelTrainer: progress", [this] { notifyListeners(); }),
      uploadLater_("KernelTrainer: transitions", std::chrono::milliseconds(350), [this] { uploadTransitions(); }) {
    if (smoothing) listeners_.listen(*smoothing, [this] { sendSmoothing(); });
    listeners_.listen(document_.part<ExpressionList>(), [this] {
        if (fit_) uploadLater_.request();
    });
    listeners_.listen(document_.part<PairList>(), [this] { checkSavedFit(); });
    listeners_.listen(document_.part<MocapLibrary>(), [this] { checkSavedFit(); });
    listeners_.listen(document_.part<KernelRegionSet>(), [this] { checkSavedFit(); });
    sendSmoothing();
    auto& takers = session.part<LiveDriveTakers>();
    takers.kernelSchema = [this] { return schema(); };
    takers.predict = [this](const KernelSample& face) { return predictLiveWeights(face); };
}

void KernelTrainer::reset() {
    guard_.renew();
    cancel();
    progress_.reset();
    tellProgress_.stop();
    fit_.reset();
    answer_.reset();
    similarities_.clear();
    fittedSelfWeight_.reset();
    trainedAt_.reset();
    inputMismatch_.clear();
    ++revision_;
    if (LiveEngine* engine = session_.engine.engine()) session_.engine.bindings().KernelExprClearKeyframes(engine);
    report({});
}

void KernelTrainer::dispose() {
    guard_.renew();
    cancel();
}

bool KernelTrainer::fail(const QString& text) {
    status_ = text;
    hasFailed_ = true;
    notifyListeners();
    return false;
}

void KernelTrainer::report(const QString& text) {
    status_ = text;
    hasFailed_ = false;
    notifyListeners();
}

// ---- Training ----

bool KernelTrainer::buildRegions() {
    if (isTraining()) return false;
    auto& regions = document_.part<KernelRegionSet>();
    std::vector<KernelRegion> before = regions.regions();
    try {
        const TrainedKernel set = collectTrainingSet(document_, document_.part<SavedKernelFit>().schema);
        rebuildKernelRegions(document_, set);
        const QString found = poseMessages().discoveredRegionsOverNodes(qint64(regions.regions().size()),
                                                                        qint64(nodesOf(set).size()));
        if (fit_ && document_.part<SavedKernelFit>().values.empty())
            fail(found + u' ' + poseMessages().savedModelNoLongerMatchesRefit());
        else report(found);
    } catch (const TrainingError& error) {
        return fail(QString::fromUtf8(error.what()));
    }
    using Regions = std::vector<KernelRegion>;
    if (before != regions.regions())
        session_.commands.push(std::make_unique<ValueChangeCommand<Regions>>(
            ValueChange<Regions>{.before = std::move(before),
                                 .after = regions.regions(),
                                 .setValue = [&regions](const Regions& list) { regions.replaceAll(list); }}));
    return true;
}

double KernelTrainer::progress() const { return progress_ ? double(progress_->share) : 0; }

void KernelTrainer::cancel() {
    if (progress_) progress_->isCancelled = true;
}

Task<bool> KernelTrainer::train() {
    if (isTraining()) co_return false;
    const auto& regions = document_.part<KernelRegionSet>();
    if (regions.regions().empty()) co_return fail(poseMessages().noRegionsToFitRunDiscoverRegions());
    TrainedKernel kernel;
    try {
        kernel = collectTrainingSet(document_, document_.part<SavedKernelFit>().schema);
    } catch (const TrainingError& error) {
        co_return fail(QString::fromUtf8(error.what()));
    }
    assignRegions(kernel, regions);
    const ChosenCloudPoints points = chosenPointsOf(regions);
    const double selfWeight = selfWeight_;

    const WeakGuard alive = guard_.watch();
    const auto progress = progress_ = std::make_shared<FitProgress>();
    report({});
    tellProgress_.start(std::chrono::milliseconds(100));
    KernelFit fit;
    QString error;
    try {
        if (workers_) {
            Task<KernelFit> fitting = workers_->runWithEngineInWorker(fitKernel, kernel, points, selfWeight, progress);
            fit = co_await std::move(fitting);
        } else {
            fit = fitKernel(session_.engine.bindings(), kernel, points, selfWeight, progress);
        }
    } catch (const std::exception& failure) {
        error = QString::fromUtf8(failure.what());
    }
    if (!alive) co_return false;
    tellProgress_.stop();
    progress_.reset();
    if (progress->isCancelled) {
        report({});
        co_return false;
    }
    if (!error.isEmpty()) co_return fail(error);
    kernel.fit = std::move(fit.values);
    const qint64 keyframes = qint64(kernel.keyframes.size()), regionCount = kernel.regionCount;
    if (!install(std::move(kernel))) co_return fail(poseMessages().regionAssignmentRejectedByNativeModel());

    fittedSelfWeight_ = selfWeight;
    trainedAt_ = QDateTime::currentDateTime();
    auto& saved = document_.part<SavedKernelFit>();
    saved.values = fit_->fit;
    saved.faces = facesOf(*fit_);
    saved.trainedAt = trainedAt_->toString(Qt::ISODateWithMs);
    document_.part<DocumentFileState>().markModified();
    const QString suffix =
        fit.error > 0 ? poseMessages().looValuePx(QString::number(double(fit.error), 'f', 2)) : QString();
    report(poseMessages().fitSummary(keyframes, regionCount, suffix));
    checkSavedFit();
    co_return true;
}

/// A project can only take up a fit again with the faces and regions that it was trained on. Undo brings all back.
void KernelTrainer::checkSavedFit() {
    auto& saved = document_.part<SavedKernelFit>();
    if (!fit_ || isTrainedOn(*fit_, document_) == !saved.values.empty()) return;
    if (saved.values.empty()) {
        saved.values = fit_->fit;
        report({});
    } else {
        saved.values.clear();
        fail(poseMessages().savedModelNoLongerMatchesRefit());
    }
}

/// Makes a trained kernel the one in use. False when the engine refuses it; then nothing changes.
bool KernelTrainer::install(TrainedKernel kernel) {
    const EngineBindings& bindings = session_.engine.bindings();
    LiveEngine* const engine = session_.engine.engine();
    if (!engine || kernel.fit.empty()) return false;
    const ChosenCloudPoints points = chosenPointsOf(document_.part<KernelRegionSet>());
    const bool isTaken = uploadKernel(bindings, engine, kernel, points) &&
                         bindings.KernelExprImportFit(engine, kernel.fit.data(), int(kernel.fit.size()));
    if (!isTaken) {
        if (fit_ && uploadKernel(bindings, engine, *fit_, {}))
            bindings.KernelExprImportFit(engine, fit_->fit.data(), int(fit_->fit.size()));
        return false;
    }
    kernel.transitions = transitionsEnabled_;
    fit_ = std::make_shared<const TrainedKernel>(std::move(kernel));
    answer_.reset();
    similarities_.clear();
    inputMismatch_.clear();
    ++revision_;
    uploadTransitions();
    session_.liveRig.scheduleRebuild();
    return true;
}

void KernelTrainer::restore() {
    auto& saved = document_.part<SavedKernelFit>();
    if (fit_ || saved.values.empty() || isTraining()) return;
    TrainedKernel kernel;
    try {
        kernel = collectTrainingSet(document_, saved.schema, std::size_t(countIn(saved.values, 3)));
    } catch (const TrainingError& error) {
        fail(QString::fromUtf8(error.what()));
        return;
    }
    assignSavedRegions(kernel, document_.part<KernelRegionSet>(), countIn(saved.values, 1));
    kernel.fit = saved.values;
    const qint64 keyframes = qint64(kernel.keyframes.size()), regions = kernel.regionCount;
    if (!install(std::move(kernel))) {
        fail(poseMessages().savedModelNoLongerMatchesTheKeyframes());
        return;
    }
    saved.faces = facesOf(*fit_);
    fittedSelfWeight_ = selfWeight_;
    if (saved.trainedAt) trainedAt_ = QDateTime::fromString(*saved.trainedAt, Qt::ISODateWithMs);
    report(poseMessages().restoredTrainedModel(keyframes, regions));
}

void KernelTrainer::setSelfWeight(double weight) {
    weight = std::clamp(weight, 0.0, 2.0);
    if (weight == selfWeight_ || isTraining()) return;
    selfWeight_ = weight;
    notifyListeners();
}

// ---- What it has learned ----

std::optional<KernelSchema> KernelTrainer::schema() const {
    return fit_ ? std::optional(fit_->schema) : std::nullopt;
}

/// Leaves the answer in the engine.
bool KernelTrainer::predict(const KernelSample& face) {
    if (!fit_) return false;
    const QString mismatch = kernelMismatchText(fit_->schema, face.schema).value_or(QString());
    if (std::exchange(inputMismatch_, mismatch) != mismatch) notifyListeners();
    if (!mismatch.isEmpty()) return false;
    prediction_.resize(2 * fit_->nodeRegion.size());
    return session_.engine.bindings().KernelExprPredict(
               session_.engine.engine(), face.cloudPoints.data(), int(face.cloudPoints.size()), face.features.data(),
               int(face.features.size()), prediction_.data(), int(prediction_.size())) == int(prediction_.size());
}

std::optional<KernelWeightsRequest> KernelTrainer::predictLiveWeights(const KernelSample& face) {
    if (!predict(face)) return std::nullopt;
    KernelWeightsRequest request{.schemaId = fit_->schema.idText(), .features = face.features};
    const int keyframes = int(fit_->keyframes.size());
    for (int region = 0; region < fit_->regionCount; ++region) {
        auto& weights = request.regionWeights.emplace_back(std::size_t(keyframes));  // zeros for a region without points
        session_.engine.bindings().KernelExprGetLastRegionWeights(session_.engine.engine(), region, weights.data(),
                                                                  keyframes);
    }
    answer_ = request;
    similarities_ = predictedSimilarities();
    return request;
}

std::vector<double> KernelTrainer::similaritiesOf(const KernelSample& face) {
    return predict(face) ? predictedSimilarities() : std::vector<double>();
}

std::vector<double> KernelTrainer::predictedSimilarities() const {
    std::vector<float> similarities(fit_->keyframes.size());
    const int written = session_.engine.bindings().KernelExprGetLastSims(session_.engine.engine(), similarities.data(),
                                                                         int(similarities.size()));
    return {similarities.begin(), similarities.begin() + std::clamp(written, 0, int(similarities.size()))};
}

std::optional<double> KernelTrainer::lastWeightOf(const QString& expressionId) const {
    if (!fit_ || !answer_) return std::nullopt;
    const auto& keyframes = fit_->keyframes;
    std::optional<double> most;
    for (const std::vector<float>& weights : answer_->regionWeights)
        for (std::size_t i = 0; i < std::min(weights.size(), keyframes.size()); ++i)
            if (keyframes[i].expressionId == expressionId) most = std::max(most.value_or(0), double(weights[i]));
    return most;
}

void KernelTrainer::setSmoothing(bool on) {
    smooths_ = on;
    sendSmoothing();
}

void KernelTrainer::sendSmoothing() {
    LiveEngine* const engine = session_.engine.engine();
    if (!engine || !smoothing_) return;
    session_.engine.bindings().KernelExprSetWeightSmoothing(engine, smooths_ && smoothing_->isEnabled(),
                                                            float(smoothing_->minCutoff()),
                                                            float(smoothing_->speedCoefficient()));
}

// ---- Transitions ----

void KernelTrainer::setTransitionsEnabled(bool enabled) {
    if (enabled == transitionsEnabled_) return;
    transitionsEnabled_ = enabled;
    if (fit_) {
        TrainedKernel kernel = *fit_;
        kernel.transitions = enabled;
        fit_ = std::make_shared<const TrainedKernel>(std::move(kernel));
        session_.liveRig.scheduleRebuild();
    }
    uploadTransitions();
    notifyListeners();
}

/// A keyframe's weight follows the curve of its expression, and the curves for coming from others.
void KernelTrainer::uploadTransitions() {
    LiveEngine* const engine = session_.engine.engine();
    if (!engine || !fit_) return;
    const EngineBindings& bindings = session_.engine.bindings();
    bindings.KernelExprSetTransitionEnabled(engine, transitionsEnabled_);
    bindings.KernelExprClearPairWarps(engine);
    const auto& expressions = document_.part<ExpressionList>();
    const auto& keyframes = fit_->keyframes;
    for (int target = 0; target < int(keyframes.size()); ++target) {
        const ExpressionKeyframe* const expression = expressions.findById(keyframes[target].expressionId);
        const std::vector<float> curve =
            expression && expression->weightCurve ? curvePoints(*expression->weightCurve) : std::vector<float>();
        bindings.KernelExprSetKeyframeWarp(engine, target, curve.empty() ? nullptr : curve.data(),
                                           int(curve.size() / 2));
        if (!expression) continue;
        for (const auto& [sourceId, pairCurve] : expression->pairWeightCurves) {
            const std::vector<float> points = curvePoints(pairCurve);
            for (int source = 0; source < int(keyframes.size()); ++source)
                if (source != target && keyframes[source].expressionId == sourceId)
                    bindings.KernelExprSetPairWarp(engine, target, source, points.data(), int(points.size() / 2));
        }
    }
}

}  // namespace quillo
