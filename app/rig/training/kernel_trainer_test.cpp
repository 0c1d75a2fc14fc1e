#include "app/rig/training/kernel_trainer.h"

#include <gmock/gmock.h>

#include <QCoroTask>

#include "app/base/task_testing.h"
#include "app/document/project/project_records.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/files/bundle/project_sections.h"
#include "app/l10n/app_locale.h"
#include "app/l10n/app_localizations.h"
#include "app/rig/commands/cage_commands.h"
#include "app/rig/commands/edit_cage_command.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/expressions/mocap_keyframes.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/kernel/kernel_regions.h"
#include "app/rig/model/kernel/saved_kernel_fit.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/training/merge_regions.h"
#include "app/rig/training/weight_smoothing_settings.h"
#include "app/tracker/edits/mocap_edits.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

using testing::Each;
using testing::ElementsAre;
using testing::FloatNear;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pointwise;
using testing::SizeIs;

namespace {

constexpr int kMouth = 1, kBrow = 2, kNose = 3;
constexpr int kCloudPoints = 60;  // more than a region looks at

/// Leaves the points of a new cage where the old one moves their places.
struct PlainFitter final : CageFitter {
    void prepare(const Cage&) override {}
    std::optional<std::vector<float>> deform(const Cage&, std::span<const QPointF>) override { return {{0, 0}}; }
    std::optional<Fit> fit(const Cage&, std::span<const float>, std::span<const QPointF> start) override {
        return Fit{.deltas{start.begin(), start.end()}, .report{}};
    }
};

/// A rig with four expressions, each paired with two faces that are like each other.
struct Lesson : TestEditingSession {
    const EngineWorkerService workers{builtEnginePath()};
    WeightSmoothingSettings smoothing;
    KernelSchema schema{.source = "arkit", .features = {"jawOpen", "browUp"}, .cloudPoints = kCloudPoints};
    MeshStore& cages = document.part<MeshStore>();
    std::unique_ptr<KernelTrainer> trainer;

    Lesson() {
        for (const int layer : {kMouth, kBrow, kNose}) add(std::make_unique<ImageLayer>(LayerFields{.id = layer}));
        for (const int layer : {kMouth, kBrow}) putCage(layer);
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
    void putCage(int layer) {
        cages.putCage(
            Cage(QStringLiteral("c%1").arg(layer), layer, {{0, 0}, {9, 0}, {9, 9}}, {{0, 1}, {1, 2}}, {}, {}));
    }
    static TrackerFrame faceOf(int expression, double way = 0) {
        TrackerFrame face;
        face.blendShapes.set("jawOpen", expression / 4.0 + way);
        for (int i = 0; i < kCloudPoints; ++i)
            face.points.push_back({expression + way, std::sin(i * (expression + 1)), double(expression % 2)});
        return face;
    }
    KernelSample sampleOf(const TrackerFrame& face) const {
        KernelSample sample{.schema = schema, .features = {float(face.blendShapes.valueOr("jawOpen", 0)), 0}};
        for (const auto& point : face.points)
            for (const double value : point) sample.cloudPoints.push_back(float(value));
        return sample;
    }
    bool train() { return valueOf(trainer->trainAnew()); }
    std::vector<std::vector<float>> answer() {
        const auto answer = trainer->predictLiveWeights(sampleOf(faceOf(3)));
        return answer ? answer->regionWeights : std::vector<std::vector<float>>();
    }
    std::vector<int> layersThatFollow() const {
        std::vector<int> layers;
        if (const auto kernel = trainer->forModels())
            for (const auto& entry : kernel->layout) layers.push_back(entry.layer);
        return layers;
    }
    void saveAndOpen() {
        ProjectSections sections;
        addRecordSections(sections);
        const Json saved = sections.write(document);
        trainer->reset();
        sections.read(document, saved);
        trainer->restore();
    }
};

TEST(KernelTrainer, LearnsAsideWhichExpressionAFaceAsksFor) {
    Lesson lesson;
    EXPECT_FALSE(lesson.trainer->predictLiveWeights(lesson.sampleOf(Lesson::faceOf(2))));
    ASSERT_TRUE(lesson.train()) << lesson.trainer->status().toStdString();
    ASSERT_TRUE(lesson.trainer->isReady());
    EXPECT_FALSE(lesson.trainer->hasFailed());
    EXPECT_THAT(lesson.trainer->status().toStdString(), HasSubstr("8 keyframes"));
    setCurrentMessages(lookupAppLocalizations(AppLocale{QStringLiteral("es")}));
    EXPECT_THAT(lesson.trainer->status().toStdString(), HasSubstr("8 fotogramas"));
    setCurrentMessages(fallbackEnglishMessages());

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
    EXPECT_THAT(lesson.trainer->lastSimilarities(), IsEmpty()) << "the face before is gone";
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
    EXPECT_THAT(lesson.trainer->status().toStdString(), HasSubstr("1 keyframe refused for arkit-2/60 — Strange: "));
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
        lesson.saveAndOpen();
        return lesson.answer();
    };
    const auto before = lesson.answer();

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
    lesson.putCage(kNose);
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

TEST(KernelTrainer, AProjectWithoutPairsKnowsWhichFacesItLearned) {
    Lesson lesson;
    lesson.document.part<PairList>().replaceAll({});
    ASSERT_TRUE(lesson.train());
    deleteMocapKeyframe(lesson.context, QString(lesson.document.part<MocapLibrary>().data().keyframes[2].id));
    ASSERT_TRUE(lesson.train());
    const auto before = lesson.answer();
    lesson.commands.undo();
    ASSERT_THAT(lesson.document.part<MocapLibrary>().data().keyframes, SizeIs(8)) << "the face is back";
    EXPECT_EQ(lesson.answer(), before);
    lesson.saveAndOpen();
    EXPECT_EQ(lesson.answer(), before);
}

TEST(KernelTrainer, AFacePerformsOnWhateverBecomesOfItsCages) {
    PlainFitter fitter;
    using Change = std::function<void(Lesson&)>;
    const auto redraw = [&](Lesson& lesson, std::vector<QPointF> points) {
        CageRetrofitService retrofit(lesson.document, fitter);
        lesson.commands.push(std::make_unique<EditCageCommand>(
            lesson.document, retrofit, kMouth,
            CageShape{.points = std::move(points), .edges = {{0, 1}}, .handleIds = {0, 7, 8, 9}}));
    };
    const auto removeCage = [](Lesson& lesson) {
        lesson.commands.push(
            std::make_unique<RemoveCageCommand>(lesson.document, *lesson.cages.firstCageOfLayer(kMouth)));
    };
    const struct {
        const char* what;
        Change change;
        std::vector<int> follow;
    } cases[] = {
        {"redrawn",
         [&](Lesson& lesson) {
             redraw(lesson, {{0, 0}, {5, 0}, {9, 1}, {8, 9}});
         },
         {kMouth, kBrow}},
        {"deleted", removeCage, {kBrow}},
        {"deleted and drawn again",
         [&](Lesson& lesson) {
             removeCage(lesson);
             lesson.putCage(kMouth);
         },
         {kBrow}},
        {"a first one", [](Lesson& lesson) { lesson.putCage(kNose); }, {kMouth, kBrow}},
    };
    for (const auto& [what, change, follow] : cases) {
        SCOPED_TRACE(what);
        Lesson lesson;
        ASSERT_TRUE(lesson.train());
        const auto before = lesson.answer();
        change(lesson);
        EXPECT_EQ(lesson.layersThatFollow(), follow);
        EXPECT_EQ(lesson.answer(), before);
        const auto shapes = lesson.trainer->forModels()->keyframes[6].target;
        const SavedKernelFit saved = lesson.document.part<SavedKernelFit>();

        lesson.saveAndOpen();
        EXPECT_EQ(lesson.document.part<SavedKernelFit>().values, saved.values);
        EXPECT_EQ(lesson.document.part<SavedKernelFit>().cloudPoints, saved.cloudPoints);
        EXPECT_FALSE(lesson.trainer->hasFailed()) << lesson.trainer->status().toStdString();
        EXPECT_EQ(lesson.layersThatFollow(), follow);
        for (const int layer : follow)
            EXPECT_EQ(*lesson.trainer->forModels()->keyframes[6].target.get(layer), *shapes.get(layer));
        const auto after = lesson.answer();
        const auto regions = lesson.trainer->forModels()->nodeRegion;
        for (const int region : regions) EXPECT_EQ(after[std::size_t(region)], before[std::size_t(region)]);

        ASSERT_TRUE(valueOf(lesson.trainer->train()));
        EXPECT_THAT(lesson.layersThatFollow(), SizeIs(lesson.cages.cagesByLayer().size()));
    }
}

TEST(KernelTrainer, TakesUpOlderProjectsInWhichSomePointsHaveNoRegion) {
    for (const bool hasNewCage : {false, true}) {
        Lesson lesson;
        ASSERT_TRUE(lesson.train());
        const auto before = lesson.answer();
        lesson.document.part<KernelRegionSet>().update([](auto& regions) { regions.pop_back(); });
        if (hasNewCage) lesson.putCage(kNose);
        lesson.saveAndOpen();
        EXPECT_THAT(lesson.layersThatFollow(), ElementsAre(kMouth, kBrow));
        EXPECT_EQ(lesson.answer(), before);
    }
}

TEST(KernelTrainer, TheNewestTrainingWhoseFacesArePairedIsInUseAndInTheProject) {
    Lesson lesson;
    auto& saved = lesson.document.part<SavedKernelFit>();
    auto& expressions = lesson.context.part<ExpressionController>();
    ASSERT_TRUE(valueOf(lesson.trainer->trainAnew()));
    const auto first = lesson.trainer->fit();

    lesson.cages.setCageDeltas("c1", {{30, 80}, {-90, 0}, {}});  // points that moved alike no longer do
    expressions.createNamed();
    const QString face = captureMocapKeyframe(lesson.context, Lesson::faceOf(5), {});
    lesson.document.part<PairList>().armKeyframe(face);
    const std::size_t steps = lesson.commands.undoList().size();
    ASSERT_TRUE(expressions.pairSelection({}));
    const std::size_t regions = lesson.document.part<KernelRegionSet>().regions().size();
    ASSERT_TRUE(valueOf(lesson.trainer->train())) << "which looks for regions, too";
    EXPECT_THAT(lesson.document.part<KernelRegionSet>().regions(), SizeIs(regions + 1));
    const auto second = lesson.trainer->fit();
    ASSERT_NE(second, first);
    const int revision = lesson.trainer->revision();

    while (lesson.commands.undoList().size() > steps) {
        lesson.commands.undo();
        EXPECT_EQ(lesson.trainer->fit(), first);
        EXPECT_EQ(saved.values, first->fit);
        EXPECT_FALSE(lesson.trainer->hasFailed());
    }
    while (!lesson.commands.redoList().empty()) lesson.commands.redo();
    EXPECT_EQ(lesson.trainer->fit(), second);
    EXPECT_EQ(lesson.trainer->revision(), revision) << "its models take its answers again";
    EXPECT_EQ(saved.values, second->fit);

    // A training that comes to nothing leaves the one before where it was.
    lesson.document.part<ExpressionList>().update(lesson.document.part<ExpressionList>().ids().front(),
                                                  [](auto& expression) {
                                                      expression.deltas.set(kBrow, {{}, {9, 9}, {2, 5}});
                                                  });
    Task<bool> training = lesson.trainer->train();
    ASSERT_TRUE(lesson.trainer->isTraining());
    EXPECT_TRUE(saved.values.empty());
    lesson.trainer->cancel();
    EXPECT_FALSE(valueOf(std::move(training)));
    EXPECT_EQ(saved.values, second->fit);
    EXPECT_EQ(lesson.trainer->fit(), second);

    training = lesson.trainer->train();
    lesson.commands.undo();
    lesson.trainer->cancel();
    EXPECT_FALSE(valueOf(std::move(training)));
    EXPECT_EQ(saved.values, second->fit);
    EXPECT_FALSE(lesson.trainer->hasFailed()) << "its regions were taken back meanwhile";
}

TEST(KernelTrainer, UndoOfTheRegionsAloneLeavesATrainingInTheProject) {
    Lesson lesson;
    ASSERT_TRUE(valueOf(lesson.trainer->trainAnew()));
    lesson.cages.setCageDeltas("c1", {{30, 80}, {-90, 0}, {}});  // points that moved alike no longer do
    auto& expressions = lesson.context.part<ExpressionController>();
    lesson.document.part<PairList>().armKeyframe(lesson.document.part<PairList>().pairs()[0].mocapId);
    expressions.createNamed();
    ASSERT_TRUE(expressions.pairSelection({}));  // in place of its old pair: the first training is over
    const std::size_t steps = lesson.commands.undoList().size();
    ASSERT_TRUE(valueOf(lesson.trainer->train()));
    ASSERT_EQ(lesson.commands.undoList().size(), steps + 1);
    const auto answer = lesson.answer();
    for (int round = 0; round < 2; ++round) {
        lesson.commands.undo();
        EXPECT_EQ(lesson.document.part<SavedKernelFit>().values, lesson.trainer->fit()->fit);
        EXPECT_FALSE(lesson.trainer->hasFailed());
        lesson.commands.redo();
        EXPECT_EQ(lesson.answer(), answer);
    }
    lesson.commands.undo();
    lesson.saveAndOpen();
    EXPECT_EQ(lesson.answer(), answer);
}

TEST(KernelTrainer, RegionsAreFoundForTheTrackerThatTheFacesComeFrom) {
    Lesson lesson;
    auto& saved = lesson.document.part<SavedKernelFit>();
    lesson.document.part<MocapLibrary>().update([](TrackerDataSet& data) {
        for (auto& face : data.keyframes)
            face.tracking.frame.points.resize(std::size_t(defaultKernelSchema().cloudPoints));
    });
    EXPECT_TRUE(lesson.trainer->buildRegions()) << lesson.trainer->status().toStdString();
    EXPECT_EQ(saved.schema, defaultKernelSchema());
    lesson.commands.undo();
    EXPECT_EQ(saved.schema, lesson.schema);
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
    EXPECT_TRUE(lesson.trainer->forModels()->transitions);
    lesson.trainer->setTransitionsEnabled(false);
    EXPECT_EQ(weightsOf(), plain);
}

TEST(KernelTrainer, AKeptTrainingAnswersOnWhateverIsLearnedSince) {
    Lesson lesson;
    lesson.context.parts.lend(*lesson.trainer);
    ASSERT_TRUE(lesson.train());
    const auto before = lesson.answer();
    KeptKernel kept(lesson.context, lesson.trainer->fit());
    const QString face = captureMocapKeyframe(lesson.context, Lesson::faceOf(4), {});
    lesson.document.part<PairList>().add({.mocapId = face, .exprId = lesson.context.part<ExpressionController>().createNamed()});
    ASSERT_TRUE(lesson.train());
    EXPECT_THAT(lesson.answer(), Each(SizeIs(9)));

    const auto answer = kept.weightsFor(lesson.sampleOf(Lesson::faceOf(3)));
    ASSERT_TRUE(answer);
    ASSERT_THAT(answer->regionWeights, SizeIs(before.size()));
    for (std::size_t region = 0; region < before.size(); ++region)
        EXPECT_THAT(answer->regionWeights[region], Pointwise(FloatNear(1e-4f), before[region]));
    EXPECT_FALSE(kept.weightsFor({.schema = {.source = "arkit", .features = {"jawOpen"}}})) << "another tracker";
}

TEST(KernelTrainer, MergedRegionsAnswerAsTheyDid) {
    Lesson lesson;
    lesson.context.parts.lend(*lesson.trainer);
    ASSERT_TRUE(lesson.train());
    const auto all = lesson.answer();
    ASSERT_GT(all.size(), 3u);
    auto merged = std::make_shared<TrainedKernel>(*lesson.trainer->forModels());
    EXPECT_THAT(mergeRegions(*merged, int(all.size())), IsEmpty()) << "there is room for all";
    const std::vector<int> left = mergeRegions(*merged, 2);
    ASSERT_THAT(left, SizeIs(2));
    EXPECT_EQ(left[0], lesson.trainer->fit()->nodeRegion[0]) << "the mouth moves most";

    const auto answer = KeptKernel(lesson.context, merged).weightsFor(lesson.sampleOf(Lesson::faceOf(3)));
    ASSERT_TRUE(answer) << "the engine takes it";
    ASSERT_THAT(answer->regionWeights, SizeIs(2));
    for (int i = 0; i < 2; ++i)
        EXPECT_THAT(answer->regionWeights[i], Pointwise(FloatNear(1e-4f), all[std::size_t(left[i])]));
}

}  // namespace
}  // namespace quillo
