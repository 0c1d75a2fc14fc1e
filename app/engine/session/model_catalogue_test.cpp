/*
 * These tests load the sample rig into the built engine and check what the catalogue and the
 * kernel schema say of it. They also pin the text that explains why a sample can't be used with a
 * fit. The first needs a working engine, while the second compares schemas made by hand.
 */
#include "app/engine/session/model_catalogue.h"

#include <gmock/gmock.h>

#include "app/engine/session/sample_model_testing.h"

namespace quillo {

TEST(ModelCatalogue, NamesWhatDrivesTheModel) {
    const CoreBindings& core = builtEngine().core;
    const CoreModelPtr model = loadModel();
    const ModelCatalogue catalogue = buildCatalogue(core, model.get());
    // The sizes are asserted first, because the lines below index into the lists.
    ASSERT_EQ(std::tuple(catalogue.parameters.size(), catalogue.clips.size(), catalogue.expressions.size()),
              std::tuple(1u, 1u, 2u));
    EXPECT_EQ(catalogue.parameters[0].name, "Mouth");
    EXPECT_THAT(catalogue.parameters[0].samplePositions, testing::ElementsAre(QPointF(0, 0), QPointF(1, 0)));
    EXPECT_EQ(std::tuple(catalogue.clips[0].id, catalogue.clips[0].durationMs, catalogue.clips[0].loops),
              std::tuple("nod", 1000.0, true));
    EXPECT_EQ(catalogue.expressions[1].name, "Smile");
    EXPECT_EQ(readKernelSchema(core, model.get()), (KernelSchema{"tracker", {"jawOpen", "smile"}, 2}));

    // A model with nothing but a size has no schema, which is told by nullopt.
    Vantor::Core::ModelData bare;
    bare.width = bare.height = 1;
    EXPECT_EQ(readKernelSchema(core, loadModel(bare).get()), std::nullopt);
}

TEST(ModelCatalogue, TellsWhyASampleDoesNotFit) {
    const KernelSchema fit{"arkit", {"a", "b", "c", "d"}, 2};
    // Name, feature count, feature names and points are compared in this order, and the first
    // difference is told: the second case differs in all, yet only its name is reported. Features
    // count from 0, so "e" is feature 3.
    const struct {
        KernelSchema sample;
        std::optional<QString> text;
    } cases[] = {
        {fit, std::nullopt},
        {{"other", {"a"}, 1}, "the fit was trained on arkit samples, this one is other"},
        {{"arkit", {"a"}, 1}, "the fit expects 4 features, the sample carries 1"},
        {{"arkit", {"a", "b", "c", "e"}, 1}, "feature 3 is e, the fit expects d"},
        {{"arkit", {"a", "b", "c", "d"}, 1}, "the fit expects a 2-point cloud, the sample carries 1 points"},
    };
    for (const auto& [sample, text] : cases) EXPECT_EQ(kernelMismatchText(fit, sample), text);
}

}  // namespace quillo
