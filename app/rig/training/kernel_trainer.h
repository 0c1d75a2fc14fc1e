#pragma once

#include <functional>
#include <memory>
#include <optional>

#include <QDateTime>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/base/task.h"
#include "app/base/timers.h"
#include "app/engine/context/editor_part.h"
#include "app/engine/session/live_drive_request.h"
#include "app/rig/training/kernel_answers.h"
#include "app/rig/training/training.h"

namespace quillo {

class DocumentState;
class EngineWorkerService;
class WeightSmoothingSettings;
struct EditorContext;
struct FitProgress;

/// Teaches a session's rig which expressions a performer's face asks for: `session.part<KernelTrainer>()`. The newest
/// training that belongs to the document is in use and in the project, also after undo and redo. Without one, the last
/// stays in use; the project only keeps it together with the faces that it was trained on.
class KernelTrainer final : public ChangeNotifier, public EditorPart {
public:
    /// All must outlive the trainer. Without workers it trains on the calling thread, without settings no face is calmed.
    KernelTrainer(EditorContext& session, const EngineWorkerService* workers, const WeightSmoothingSettings* smoothing);
    explicit KernelTrainer(EditorContext& session) : KernelTrainer(session, nullptr, nullptr) {}

    // ---- Training ----

    /// Finds out which cage points move together, anew; can be undone. False when there is nothing to learn from.
    bool buildRegions();
    /// Trains; builds the regions before, unless faces and expressions are those of the last training. False when there is
    /// nothing to learn from, when it failed or was cancelled.
    Task<bool> train();
    /// The same, with regions that are built anew in any case.
    Task<bool> trainAnew();
    void cancel();

    bool isTraining() const { return progress_ != nullptr; }
    double progress() const;  // 0 to 1
    /// What became of the last step, for the artist; empty when there is nothing to tell.
    QString status() const { return status_ ? status_() : QString(); }
    bool hasFailed() const { return hasFailed_; }

    /// How much a keyframe counts for its own face: 0 blends freely between them, 2 brings each back exactly.
    double selfWeight() const { return selfWeight_; }
    void setSelfWeight(double weight);

    // ---- What it has learned ----

    bool isReady() const { return training_ != nullptr; }
    /// As it was trained; the same one until another training is in use. Null until it is ready.
    std::shared_ptr<const TrainedKernel> fit() const {
        return training_ ? std::shared_ptr<const TrainedKernel>(training_, &training_->kernel) : nullptr;
    }
    /// For models of the document as it is now; none until it is ready, and when no layer follows any more.
    std::optional<TrainedKernel> forModels() const;
    std::optional<double> fittedSelfWeight() const { return training_ ? training_->selfWeight : std::nullopt; }
    std::optional<QDateTime> trainedAt() const { return training_ ? training_->trainedAt : std::nullopt; }
    /// Another one with everything that changes what faces are answered with.
    int revision() const { return revision_; }

    /// The input that faces are to have. None until it is ready.
    std::optional<KernelSchema> schema() const;
    /// None for a face that doesn't fit; inputMismatch() tells why.
    std::optional<KernelWeightsRequest> predictLiveWeights(const KernelSample& face);
    const QString& inputMismatch() const { return inputMismatch_; }
    /// What it gave last; none before the first face.
    const std::optional<KernelWeightsRequest>& lastAnswer() const { return answer_; }
    /// How much the face is like each trained keyframe, 1 being alike; empty when it doesn't fit.
    std::vector<double> similaritiesOf(const KernelSample& face);
    /// The same of the face that was answered last.
    const std::vector<double>& lastSimilarities() const { return similarities_; }
    /// How much an expression counts in that answer, in the region where it counts most; none before the first one.
    std::optional<double> lastWeightOf(const QString& expressionId) const;

    // ---- Transitions ----

    /// Whether the authored curves shape the way between trained expressions. Edits of them take effect a moment later.
    bool transitionsEnabled() const { return transitionsEnabled_; }
    void setTransitionsEnabled(bool enabled);

    /// Takes up what the project holds; for a document just loaded.
    void restore();
    /// For who classifies faces one by one: no face has an influence on the next one until this is on again.
    void setSmoothing(bool on);

    void reset() override;
    void dispose() override;

private:
    using Status = std::function<QString()>;  // gives it in the language of the moment
    bool fail(Status status);
    void report(Status status);
    Task<bool> learn();
    bool hasLearnedPresentFaces() const;
    Training collectWithRegions();
    bool install(const std::shared_ptr<const Training>& training);
    void followDocument();
    bool fits(const KernelSample& face);
    std::vector<double> predictedSimilarities() const;
    void forgetAnswer();
    void sendSmoothing();
    void uploadTransitions();

    EditorContext& session_;
    DocumentState& document_;
    KernelAnswers answers_;
    const EngineWorkerService* const workers_;
    const WeightSmoothingSettings* const smoothing_;
    bool smooths_ = true;

    std::shared_ptr<FitProgress> progress_;  // while it trains
    Status status_;
    bool hasFailed_ = false;
    double selfWeight_ = 1;

    std::shared_ptr<const Training> training_;                // in use
    std::vector<std::shared_ptr<const Training>> trainings_;  // oldest first
    int revision_ = 0;  // number of the training in use
    int numbers_ = 0;   // given so far
    bool transitionsEnabled_ = false;
    QString inputMismatch_;
    std::optional<KernelWeightsRequest> answer_;
    std::vector<double> similarities_;  // of the face that was answered

    LifetimeGuard guard_;
    IntervalTimer tellProgress_;
    Debouncer uploadLater_;
    ListenerScope listeners_;
};

}  // namespace quillo
