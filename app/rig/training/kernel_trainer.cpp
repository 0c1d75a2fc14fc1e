/*
 * Learns a kernel from the document's faces, keeps the trainings made so far and decides which one
 * is in use. train() builds regions where needed, fits on a worker and hands the result to
 * install(), which fills both the engine and the project's SavedKernelFit. Changes to pairs, the
 * mocap library and regions run followDocument(), which looks for the newest training that still
 * belongs to the document, so undo can bring older ones back. restore() makes a training from
 * saved numbers. guard_ stops coroutines that outlast a reset() or dispose(), and live faces are
 * answered from the training in use.
 */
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
#include "app/rig/training/fit_values.h"
#include "app/rig/training/kernel_fit.h"
#include "app/rig/training/training_set.h"
#include "app/rig/training/weight_smoothing_settings.h"
#include "app/tracker/drive/live_drive.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

namespace {

using Regions = std::vector<KernelRegion>;

/// What building regions changes.
struct Discovery {
    KernelSchema schema{};
    Regions regions{};
    int number = 0;

    static Discovery of(DocumentState& document) {
        const auto& regions = document.part<KernelRegionSet>();
        return {document.part<SavedKernelFit>().schema, regions.regions(), regions.discovery()};
    }
    void put(DocumentState& document) const {
        // The schema goes first, so that whoever hears of the new regions finds the one that
        // belongs to them.
        document.part<SavedKernelFit>().schema = schema;
        document.part<KernelRegionSet>().replaceAll(regions, number);
    }
    /// Its regions may have followed their cages since.
    bool isIn(DocumentState& document) const {
        return document.part<KernelRegionSet>().discovery() == number &&
               document.part<SavedKernelFit>().schema == schema;
    }
    friend bool operator==(const Discovery&, const Discovery&) = default;
};

/// For the tracker that everybody has, or else for the one that the project was made with.
TrainedKernel collectForAnyTracker(DocumentState& document) {
    const KernelSchema& schema = document.part<SavedKernelFit>().schema;
    try {
        return collectTrainingSet(document, defaultKernelSchema());
    } catch (const TrainingError&) {
        // With the default schema a second try would only repeat the first, so the error goes out.
        if (schema == defaultKernelSchema()) throw;
    }
    return collectTrainingSet(document, schema);
}

std::map<int, std::vector<int>> pointsChosenByHand(const KernelRegionSet& regions) {
    std::map<int, std::vector<int>> points;
    for (const KernelRegion& region : regions.regions())
        if (region.cloudPointsManual && !region.cloudPoints.empty())
            points[region.id].assign(region.cloudPoints.begin(), region.cloudPoints.end());
    return points;
}

/// In older projects, points that were trained on their own have no region.
void completeRegions(KernelRegionSet& regions, TrainedKernel set, std::size_t count) {
    const auto isComplete = [&] {
        const std::vector<int> regionOf = regions.regionsOf(nodesOf(set));
        // With 3 regions and 2 points outside them, a fit of 5 regions is complete: each lone
        // point stands for a region of its own.
        return regions.regions().size() + std::size_t(std::ranges::count(regionOf, -1)) == count;
    };
    if (regions.regions().size() >= count) return;
    // Cuts only this copy of the set. If the numbers still don't add up, the regions stay as they
    // are.
    if (!isComplete())  // some layers may have got their cage since
        std::erase_if(set.layout, [&](const auto& entry) { return regions.nodesOfLayer(entry.layer).empty(); });
    if (isComplete()) regions.completeFor(nodesOf(set));
}

/// What only its writer could say in another language.
auto asItIs(QString text) {
    // A status is a function, so that its text can follow the language of the moment; this one has
    // just the one text.
    return [text = std::move(text)] { return text; };
}

}  // namespace

KernelTrainer::KernelTrainer(EditorContext& session, const EngineWorkerService* workers,
                             const WeightSmoothingSettings* smoothing)
    : session_(session),
      document_(session.document),
      answers_(session.engine),
      workers_(workers),
      smoothing_(smoothing),
      tellProgress_("KernelTrainer: progress", [this] { notifyListeners(); }),
      uploadLater_("KernelTrainer: transitions", std::chrono::milliseconds(350), [this] { uploadTransitions(); }) {
    if (smoothing) listeners_.listen(*smoothing, [this] { sendSmoothing(); });
    listeners_.listen(document_.part<ExpressionList>(), [this] {
        // Delayed, since editing a curve can change the list many times in a row.
        if (training_) uploadLater_.request();
    });
    listeners_.listen(document_.part<PairList>(), [this] { followDocument(); });
    listeners_.listen(document_.part<MocapLibrary>(), [this] { followDocument(); });
    listeners_.listen(document_.part<KernelRegionSet>(), [this] { followDocument(); });
    sendSmoothing();
    auto& takers = session.part<LiveDriveTakers>();
    // Both functions capture this, so they may be called only while the trainer lives.
    takers.kernelSchema = [this] { return schema(); };
    takers.predict = [this](const KernelSample& face) { return predictLiveWeights(face); };
}

void KernelTrainer::reset() {
    // Renewed first: a learn() that is still waiting then returns without touching a member, so
    // progress_ and the timer have to be cleared here. cancel() needs progress_ and so comes
    // before it is dropped.
    guard_.renew();
    cancel();
    progress_.reset();
    tellProgress_.stop();
    training_.reset();
    trainings_.clear();
    forgetAnswer();
    inputMismatch_.clear();
    // A new number, so that nothing made with the former training passes for current.
    revision_ = ++numbers_;
    if (LiveEngine* engine = session_.engine.engine()) session_.engine.bindings().KernelExprClearKeyframes(engine);
    report({});
}

void KernelTrainer::dispose() {
    guard_.renew();
    cancel();
}

bool KernelTrainer::fail(Status status) {
    status_ = std::move(status);
    hasFailed_ = true;
    notifyListeners();
    return false;
}

void KernelTrainer::report(Status status) {
    status_ = std::move(status);
    hasFailed_ = false;
    notifyListeners();
}

// ---- Training ----

bool KernelTrainer::buildRegions() {
    if (isTraining()) return false;
    Discovery before = Discovery::of(document_);
    try {
        const TrainedKernel set = collectForAnyTracker(document_);
        document_.part<SavedKernelFit>().schema = set.schema;
        rebuildKernelRegions(document_, set);
        // Settles at once whether a known training suits the new regions. If none does, the saved
        // values end up empty, which is what the test below looks at.
        followDocument();
        const auto found = [regions = qint64(document_.part<KernelRegionSet>().regions().size()),
                            nodes = qint64(nodesOf(set).size())] {
            return poseMessages().discoveredRegionsOverNodes(regions, nodes);
        };
        if (training_ && document_.part<SavedKernelFit>().values.empty())
            fail([found] { return found() + u' ' + poseMessages().savedModelNoLongerMatchesRefit(); });
        else report(found);
    } catch (const TrainingError& error) {
        return fail(asItIs(QString::fromUtf8(error.what())));
    }
    // The document already has the new state; the step serves undo and redo. It holds no fit, as
    // followDocument() finds the training that goes with the regions.
    if (Discovery after = Discovery::of(document_); after != before)
        session_.commands.push(std::make_unique<ValueChangeCommand<Discovery>>(ValueChange<Discovery>{
            .before = std::move(before),
            .after = std::move(after),
            .setValue = [&document = document_](const Discovery& discovery) { discovery.put(document); }}));
    return true;
}

double KernelTrainer::progress() const { return progress_ ? double(progress_->share) : 0; }

void KernelTrainer::cancel() {
    // Only raises the flag; learn() drops progress_ when the fit comes back.
    if (progress_) progress_->isCancelled = true;
}

// Faces that are already learned are learned again with the regions as they stand; otherwise the
// regions are built anew first.
Task<bool> KernelTrainer::train() { return hasLearnedPresentFaces() ? learn() : trainAnew(); }

Task<bool> KernelTrainer::trainAnew() {
    const auto lastStep = [&steps = session_.commands.undoList()] {
        return steps.empty() ? nullptr : steps.back().get();
    };
    const Discovery before = Discovery::of(document_);
    if (!buildRegions()) co_return false;
    const Discovery found = Discovery::of(document_);
    // Remembered by its address, to tell later whether another step has come on top.
    const DocumentCommand* const discovery = lastStep();
    const WeakGuard alive = guard_.watch();
    Task<bool> learning = learn();
    if (co_await std::move(learning)) co_return true;
    // Goes on only if the regions were replaced, are still the new ones, and there is a former
    // training that could want the old ones back. A reset() during the wait ends it too.
    if (!alive || !training_ || before.isIn(document_) || !found.isIn(document_)) co_return false;
    // The training in use belongs to the regions that were there before.
    Status reason = status().isEmpty() ? Status() : status_;
    // Open edits become steps first, so that the comparison below sees them. If something was done
    // since, undoing would take back that instead of the discovery; the regions then stay, and the
    // status says that the model doesn't match.
    session_.commands.commitOpenEdits();
    if (lastStep() == discovery) session_.commands.undo();
    else if (!reason) reason = [] { return poseMessages().savedModelNoLongerMatchesRefit(); };
    if (reason) fail(std::move(reason));
    co_return false;
}

bool KernelTrainer::hasLearnedPresentFaces() const {
    if (!training_ || !training_->belongsTo(document_)) return false;
    try {
        return training_->isOf(collectTrainingSet(document_, document_.part<SavedKernelFit>().schema));
    } catch (const TrainingError&) {
        // A set that can't be collected counts as not learned, so train() goes on to
        // buildRegions(), which reports the error.
        return false;
    }
}

/// With the present regions.
Task<bool> KernelTrainer::learn() {
    if (isTraining()) co_return false;
    std::shared_ptr<Training> training;
    try {
        training = std::make_shared<Training>(collectWithRegions());
        training->number = ++numbers_;
    } catch (const TrainingError& error) {
        co_return fail(asItIs(QString::fromUtf8(error.what())));
    }
    training->selfWeight = selfWeight_;

    const WeakGuard alive = guard_.watch();
    // The member serves cancel() and progress(); the local one outlasts a reset() that drops the
    // member.
    const auto progress = progress_ = std::make_shared<FitProgress>();
    report({});
    tellProgress_.start(std::chrono::milliseconds(100));
    KernelFit fit;
    QString error;
    try {
        if (workers_) {
            Task<KernelFit> fitting =
                workers_->runWithEngineInWorker(fitKernel, training->kernel, *training->selfWeight, progress);
            fit = co_await std::move(fitting);
        } else {
            fit = fitKernel(session_.engine.bindings(), training->kernel, *training->selfWeight, progress);
        }
    } catch (const std::exception& failure) {
        error = QString::fromUtf8(failure.what());
    }
    // Comes before any use of a member: after a reset() during the wait, progress_ may already
    // belong to another training.
    if (!alive) co_return false;
    tellProgress_.stop();
    progress_.reset();
    if (progress->isCancelled) {
        report({});
        co_return false;
    }
    if (!error.isEmpty()) co_return fail(asItIs(error));
    // The kernel's copy goes to the engine, the other one to the project. Here they are equal; in
    // restore() they can differ.
    training->kernel.fit = training->values = std::move(fit.values);
    training->kernel.cloudPoints = training->cloudPoints = std::move(fit.cloudPoints);
    training->trainedAt = QDateTime::currentDateTime();
    if (!install(training)) co_return fail([] { return poseMessages().regionAssignmentRejectedByNativeModel(); });

    std::erase_if(trainings_, [&](const auto& older) { return training->replaces(*older); });
    // Goes to the end, as followDocument() searches from there for the newest.
    trainings_.push_back(training);
    // Learning pushes no undo step, so the project has to be marked as changed here.
    document_.part<DocumentFileState>().markModified();
    report([faces = qint64(training->kernel.keyframes.size()), regions = training->kernel.regionCount, error = fit.error] {
        const PoseMessages say = poseMessages();
        const QString suffix = error > 0 ? say.looValuePx(QString::number(double(error), 'f', 2)) : QString();
        return say.fitSummary(faces, regions, suffix);
    });
    // The document may have changed during the fit, so that this training no longer belongs to it.
    followDocument();
    co_return true;
}

/// Every point gets a region that the project keeps: it tells what was trained.
Training KernelTrainer::collectWithRegions() {
    TrainedKernel kernel = collectTrainingSet(document_, document_.part<SavedKernelFit>().schema);
    auto& regions = document_.part<KernelRegionSet>();
    regions.completeFor(nodesOf(kernel));
    kernel.nodeRegion = regions.regionsOf(nodesOf(kernel));
    kernel.regionCount = int(regions.regions().size());
    kernel.cloudPoints = pointsChosenByHand(regions);
    return {std::move(kernel), document_};
}

/// The newest training that belongs to the document is in use, and in the project. Undo and redo bring others back.
void KernelTrainer::followDocument() {
    if (!training_) return;
    auto& saved = document_.part<SavedKernelFit>();
    const auto belongs = [this](const auto& training) { return training->belongsTo(document_); };
    const auto newest = std::find_if(trainings_.rbegin(), trainings_.rend(), belongs);
    if (newest == trainings_.rend()) {
        const auto putRegionsBack = [this](const auto& training) { return training->putRegionsBack(document_); };
        if (std::any_of(trainings_.rbegin(), trainings_.rend(), putRegionsBack)) return;  // it was followed then
        if (saved.values.empty()) return;
        // Only the project loses the numbers: training_ goes on answering and trainings_ is kept,
        // so a later undo can install one again. The empty values also keep this failure from
        // being told at each further change.
        saved.values.clear();
        fail([] { return poseMessages().savedModelNoLongerMatchesRefit(); });
    } else if (*newest != training_ || saved.values.empty()) {
        if (install(*newest)) report({});
    }
}

/// False when the engine refuses it; then nothing changes.
bool KernelTrainer::install(const std::shared_ptr<const Training>& training) {
    if (training != training_) {
        if (!answers_.load(training->kernel)) {
            // The refused load may have cleared the engine's keyframes, so the former kernel goes
            // in again.
            if (training_) answers_.load(training_->kernel);
            return false;
        }
        training_ = training;
        forgetAnswer();
        inputMismatch_.clear();
        // The training's own number, so going back to an older one brings back its former
        // revision.
        revision_ = training->number;
        uploadTransitions();
        session_.liveRig.scheduleRebuild();
        renewTrackedFace(session_);
    }
    const TrainedKernel& kernel = training->kernel;
    auto& saved = document_.part<SavedKernelFit>();
    // Also reached for the training already in use, when only the project has lost its values.
    saved.values = training->values;
    saved.cloudPoints = training->cloudPoints;
    saved.faces.clear();
    for (const TrainedKernel::Keyframe& keyframe : kernel.keyframes) saved.faces.push_back(keyframe.faceId);
    saved.trainedAt =
        training->trainedAt ? std::optional(training->trainedAt->toString(Qt::ISODateWithMs)) : std::nullopt;
    return true;
}

void KernelTrainer::restore() {
    const auto& saved = document_.part<SavedKernelFit>();
    if (training_ || saved.values.empty() || isTraining()) return;
    const auto learned = FitValues::read(saved.values);
    TrainedKernel kernel;
    try {
        const std::size_t count = learned ? std::size_t(learned->faceCount) : 0;
        kernel = collectTrainingSet(document_, saved.schema, count, saved.faces);
    } catch (const TrainingError& error) {
        fail(asItIs(QString::fromUtf8(error.what())));
        return;
    }
    auto& regions = document_.part<KernelRegionSet>();
    if (learned) completeRegions(regions, kernel, learned->regions.size());
    kernel.nodeRegion = regions.regionsOf(nodesOf(kernel));
    kernel.regionCount = learned ? int(learned->regions.size()) : 0;
    kernel.cloudPoints = saved.cloudPoints;
    // merge() doesn't overwrite: for a region in both, the points saved with the fit win over
    // those chosen by hand.
    kernel.cloudPoints.merge(pointsChosenByHand(regions));
    Training all(std::move(kernel), document_);
    all.values = saved.values;
    all.cloudPoints = all.kernel.cloudPoints;
    // The kernel is fitted to the cages that are present, while the values and cloudPoints set
    // below stay whole. So the project keeps what was learned for a cage that is gone.
    const auto training = std::make_shared<Training>(all.forPresentCages(document_), document_);
    training->values = std::move(all.values);
    training->cloudPoints = std::move(all.cloudPoints);
    training->selfWeight = selfWeight_;
    training->number = ++numbers_;
    if (saved.trainedAt) training->trainedAt = QDateTime::fromString(*saved.trainedAt, Qt::ISODateWithMs);
    if (!install(training)) {
        fail([] { return poseMessages().savedModelNoLongerMatchesTheKeyframes(); });
        return;
    }
    trainings_.push_back(training);
    report([faces = qint64(training->kernel.keyframes.size()), regions = training->kernel.regionCount] {
        return poseMessages().restoredTrainedModel(faces, regions);
    });
}

void KernelTrainer::setSelfWeight(double weight) {
    // Kept within 0 and 2, so 3 becomes 2. It counts from the next training on; the one in use
    // keeps its own.
    weight = std::clamp(weight, 0.0, 2.0);
    if (weight == selfWeight_ || isTraining()) return;
    selfWeight_ = weight;
    notifyListeners();
}

// ---- What it has learned ----

std::optional<TrainedKernel> KernelTrainer::forModels() const {
    if (!training_) return std::nullopt;
    TrainedKernel kernel = training_->forPresentCages(document_);
    kernel.transitions = transitionsEnabled_;
    kernel.training = revision_;
    // An empty layout, with no layer left to move, also gives none.
    return kernel.layout.empty() ? std::nullopt : std::optional(std::move(kernel));
}

std::optional<KernelSchema> KernelTrainer::schema() const {
    return training_ ? std::optional(training_->kernel.schema) : std::nullopt;
}

bool KernelTrainer::fits(const KernelSample& face) {
    if (!training_) return false;
    const QString mismatch = kernelMismatchText(training_->kernel.schema, face.schema).value_or(QString());
    // Faces arrive in a stream, so listeners are told only when the text changes.
    if (std::exchange(inputMismatch_, mismatch) != mismatch) notifyListeners();
    return mismatch.isEmpty();
}

std::optional<KernelWeightsRequest> KernelTrainer::predictLiveWeights(const KernelSample& face) {
    // Comes first, so that a face that is refused leaves no older weights behind.
    forgetAnswer();
    if (!fits(face)) return std::nullopt;
    answer_ = answers_.weightsFor(training_->kernel, face);
    if (!answer_) return std::nullopt;
    answer_->training = revision_;
    // Read at once, before similaritiesOf() can ask the same engine about another face.
    similarities_ = predictedSimilarities();
    return answer_;
}

void KernelTrainer::forgetAnswer() {
    answer_.reset();
    similarities_.clear();
}

// Leaves answer_ and similarities_ alone, but replaces the last answer in the engine.
std::vector<double> KernelTrainer::similaritiesOf(const KernelSample& face) {
    return fits(face) && answers_.predict(training_->kernel, face) ? predictedSimilarities() : std::vector<double>();
}

std::vector<double> KernelTrainer::predictedSimilarities() const {
    std::vector<float> similarities(training_->kernel.keyframes.size());
    const int written = session_.engine.bindings().KernelExprGetLastSims(session_.engine.engine(), similarities.data(),
                                                                         int(similarities.size()));
    return {similarities.begin(), similarities.begin() + std::clamp(written, 0, int(similarities.size()))};
}

// The highest weight over all regions and all keyframes of the expression: 0.2 and 0.7 give 0.7.
// Negative weights count as 0, and none means that there is no answer or no such keyframe.
std::optional<double> KernelTrainer::lastWeightOf(const QString& expressionId) const {
    if (!training_ || !answer_) return std::nullopt;
    const auto& keyframes = training_->kernel.keyframes;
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
    if (smoothing_) answers_.smooth(smooths_, *smoothing_);
}

// ---- Transitions ----

void KernelTrainer::setTransitionsEnabled(bool enabled) {
    if (enabled == transitionsEnabled_) return;
    transitionsEnabled_ = enabled;
    // Models get the switch through forModels(), so they have to be built again.
    if (training_) session_.liveRig.scheduleRebuild();
    uploadTransitions();
    notifyListeners();
}

void KernelTrainer::uploadTransitions() {
    // Before there is a training this does nothing; install() uploads later what was set
    // meanwhile.
    if (training_) answers_.loadTransitions(training_->kernel, document_.part<ExpressionList>(), transitionsEnabled_);
}

}  // namespace quillo
