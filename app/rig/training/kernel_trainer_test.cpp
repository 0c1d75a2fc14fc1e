#include "app/rig/training/kernel_trainer.h"

#include <gmock/gmock.h>

#include <QCoroTask>

#include "app/base/task_testing.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/expressions/mocap_keyframes.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/kernel/kernel_regions.h"
#include "app/rig/model/kernel/saved_kernel_fit.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/training/weight_smoothing_settings.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

using testing::Each;
using testing::HasSubstr;
using testing::SizeIs;

namespace {

constexpr int kMouth = 1, kBrow = 2;

/// A rig with four expressions, each paired with two faces that are like each other.
struct Lesson : TestEditingSession {
    const EngineWorkerService workers{builtEnginePath()};
    WeightSmoothingSettings smoothing;
    KernelSchema schema{.source = "arkit", .features = {"jawOpen", "browUp"}, .cloudPoints = 3};
    MeshStore& cages = document.part<MeshStore>();
    std::unique_ptr<KernelTrainer> trainer;

    Lesson() {
        for (const int layer : {kMouth, kBrow}) {
            add(std::make_unique<ImageLayer>(LayerFields{.id = layer}));
            cages.putCage(Cage(QStringLiteral("c%1").arg(layer), layer, {{0, 0}, {9, 0}, {9, 9}}, {{0, 1}, {1, 2}}, {}, {}));
        }
        document.part<SavedKernelFit>().schema = schema;
        auto& expressions = context.part<ExpressionController>();
        auto& pairs = document.part<PairList>();
        for (int i = 0; i < 4; ++i) {
            cages.setCageDeltas("c1", {{double(10 * i), 0}, {double(10 * i), 0}, {}});
            cages.setCageDeltas("c2", {{0, double(i % 2)}, {}, {}});
            const QString id = expressions.createNamed();
            for (const double way : {0.0, 0.05}) {
                const QString face = captureMocapKeyframe(context, faceOf(i, way), {});
                pairs.add({.mocapId = face, .exprId = id});
            }
        }
        trainer = std::make_unique<KernelTrainer>(context, &workers, &smoothing);
    }
    static TrackerFrame faceOf(int expression, double way = 0) {
        TrackerFrame face;
        face.blendShapes.set("jawOpen", expression / 4.0 + way);
        face.points = {{expression + way, 0, 1}, {0, double(expression % 2), way}, {1, 1, 1}};
        return face;
    }
    KernelSample sampleOf(const TrackerFrame& face) const {
        KernelSample sample{.schema = schema, .features = {float(face.blendShapes.valueOr("jawOpen", 0)), 0}};
        for (const auto& point : face.points)
            for (const double value : point) sample.cloudPoints.push_back(float(value));
        return sample;
    }
    bool train() { return trainer->buildRegions() && valueOf(trainer->train()); }
};

TEST(KernelTrainer, LearnsAsideWhichExpressionAFaceAsksFor) {
    Lesson lesson;
    EXPECT_FALSE(lesson.trainer->predictLiveWeights(lesson.sampleOf(Lesson::faceOf(2))));
    ASSERT_TRUE(lesson.train()) << lesson.trainer->status().toStdString();
    ASSERT_TRUE(lesson.trainer->isReady());
    EXPECT_FALSE(lesson.trainer->hasFailed());
    EXPECT_THAT(lesson.trainer->status().toStdString(), HasSubstr("8 keyframes"));

    const auto answer = lesson.trainer->predictLiveWeights(lesson.sampleOf(Lesson::faceOf(2)));
    ASSERT_TRUE(answer);
    EXPECT_THAT(answer->regionWeights, SizeIs(std::size_t(lesson.trainer->fit()->regionCount)));
    EXPECT_THAT(answer->regionWeights, Each(SizeIs(8)));
    EXPECT_GT(answer->regionWeights[0][4] + answer->regionWeights[0][5], 0.8f);
    const auto similarities = lesson.trainer->lastSimilarities();
    EXPECT_EQ(std::ranges::max_element(similarities) - similarities.begin(), 4);

    // A face of another tracker is told of once.
    KernelSample other = lesson.sampleOf(Lesson::faceOf(2));
    other.schema.cloudPoints = 7;
    EXPECT_FALSE(lesson.trainer->predictLiveWeights(other));
    EXPECT_FALSE(lesson.trainer->inputMismatch().isEmpty());
}

TEST(KernelTrainer, KeepsWhatItLearnedUntilItHasLearnedBetter) {
    Lesson lesson;
    ASSERT_TRUE(lesson.train());
    const auto fit = lesson.trainer->fit();
    const int revision = lesson.trainer->revision();

    const std::size_t steps = lesson.commands.undoList().size();
    lesson.document.part<KernelRegionSet>().update([](auto& regions) { regions[0].name = "Mouth"; });
    EXPECT_TRUE(lesson.trainer->buildRegions());
    Task<bool> training = lesson.trainer->train();
    EXPECT_TRUE(lesson.trainer->isTraining());
    lesson.trainer->cancel();
    EXPECT_FALSE(valueOf(std::move(training)));
    EXPECT_EQ(lesson.trainer->fit(), fit);

    TrackerFrame strange = Lesson::faceOf(0);
    strange.points.pop_back();
    const QString face = captureMocapKeyframe(lesson.context, strange, QStringLiteral("Strange"));
    lesson.document.part<PairList>().add(
        {.mocapId = face, .exprId = lesson.document.part<ExpressionList>().expressions()[0].id});
    EXPECT_FALSE(valueOf(lesson.trainer->train()));
    EXPECT_THAT(lesson.trainer->status().toStdString(), HasSubstr("1 keyframe refused for arkit-2/3 — Strange: "));
    EXPECT_EQ(lesson.trainer->fit(), fit);
    EXPECT_EQ(lesson.trainer->revision(), revision);
    EXPECT_TRUE(lesson.trainer->predictLiveWeights(lesson.sampleOf(Lesson::faceOf(1))));
    EXPECT_GE(lesson.commands.undoList().size(), steps);
}

TEST(KernelTrainer, TakesUpWhatTheProjectHolds) {
    Lesson lesson;
    ASSERT_TRUE(lesson.train());
    const auto before = lesson.trainer->predictLiveWeights(lesson.sampleOf(Lesson::faceOf(3)));
    const auto saved = lesson.document.part<SavedKernelFit>();
    EXPECT_TRUE(saved.trainedAt);
    lesson.trainer->reset();
    EXPECT_FALSE(lesson.trainer->isReady());
    lesson.trainer->restore();
    ASSERT_TRUE(lesson.trainer->isReady());
    EXPECT_EQ(lesson.trainer->predictLiveWeights(lesson.sampleOf(Lesson::faceOf(3)))->regionWeights,
              before->regionWeights);

    lesson.trainer->reset();
    lesson.document.part<PairList>().removeWhere([first = true](const MatchedPair&) mutable {
        return std::exchange(first, false);
    });
    lesson.trainer->restore();
    EXPECT_FALSE(lesson.trainer->isReady());
    EXPECT_TRUE(lesson.trainer->hasFailed());
}

TEST(KernelTrainer, AProjectKeepsWhatItLearnedWithItsPairs) {
    Lesson lesson;
    ASSERT_TRUE(lesson.train());
    auto& pairs = lesson.document.part<PairList>();
    auto& saved = lesson.document.part<SavedKernelFit>();
    const std::vector<MatchedPair> trained = pairs.pairs();
    const auto answerWhenReopened = [&] {
        pairs.replaceFromJson(pairs.toJson(saved.faces), [](qint64) { return QString(); });
        lesson.trainer->reset();
        lesson.trainer->restore();
        const auto answer = lesson.trainer->predictLiveWeights(lesson.sampleOf(Lesson::faceOf(3)));
        return answer ? answer->regionWeights : std::vector<std::vector<float>>();
    };
    const auto before = lesson.trainer->predictLiveWeights(lesson.sampleOf(Lesson::faceOf(3)))->regionWeights;

    // A new pair, of a face that the trained kernel would refuse, comes first.
    TrackerFrame strange = Lesson::faceOf(0);
    strange.points.pop_back();
    std::vector<MatchedPair> more = trained;
    more.insert(more.begin(), {.mocapId = captureMocapKeyframe(lesson.context, strange, {}), .exprId = trained[0].exprId});
    pairs.replaceAll(more);
    EXPECT_EQ(answerWhenReopened(), before);

    more.pop_back();
    pairs.replaceAll(more);
    EXPECT_TRUE(saved.values.empty());
    EXPECT_TRUE(lesson.trainer->hasFailed());
    pairs.replaceAll(trained);  // undone
    EXPECT_FALSE(lesson.trainer->hasFailed());
    EXPECT_EQ(answerWhenReopened(), before);

    // A layer that gets its cage now changes nothing. Regions made anew, with its points, do.
    lesson.add(std::make_unique<ImageLayer>(LayerFields{.id = 3}));
    lesson.cages.putCage(Cage("c3", 3, {{0, 0}, {9, 0}, {9, 9}}, {{0, 1}, {1, 2}}, {}, {}));
    EXPECT_EQ(answerWhenReopened(), before);
    auto& regions = lesson.document.part<KernelRegionSet>();
    const std::vector<KernelRegion> found = regions.regions();
    EXPECT_TRUE(lesson.trainer->buildRegions());
    ASSERT_NE(regions.regions(), found);
    EXPECT_TRUE(saved.values.empty());
    EXPECT_TRUE(lesson.trainer->hasFailed());
    lesson.commands.undo();
    EXPECT_FALSE(lesson.trainer->hasFailed());
    EXPECT_EQ(answerWhenReopened(), before);
}

TEST(KernelTrainer, AuthoredCurvesShapeTheWay) {
    Lesson lesson;
    ASSERT_TRUE(lesson.train());
    const KernelSample between = lesson.sampleOf(Lesson::faceOf(1, 0.4));
    const auto weightsOf = [&] { return lesson.trainer->predictLiveWeights(between)->regionWeights; };
    const auto plain = weightsOf();
    auto& expressions = lesson.document.part<ExpressionList>();
    for (const QString& id : expressions.ids())
        expressions.update(id, [](auto& expression) { expression.weightCurve = TimingCurve{{{0, 0}, {0.3, 0.05}, {1, 1}}}; });
    EXPECT_EQ(weightsOf(), plain);
    lesson.trainer->setTransitionsEnabled(true);
    EXPECT_NE(weightsOf(), plain);
    EXPECT_TRUE(lesson.trainer->fit()->transitions);
    lesson.trainer->setTransitionsEnabled(false);
    EXPECT_EQ(weightsOf(), plain);
}

}  // namespace
}  // namespace quillo
