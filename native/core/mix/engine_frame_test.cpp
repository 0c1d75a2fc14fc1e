/*
 * Checks the record of layers through its public calls: stores mark a layer as changed, taking the
 * changes forgets them, and readers give back what was stored last. Each test builds its own
 * frame, so none depends on another.
 */
#include "native/core/mix/engine_frame.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace Vantor::Core {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

const float kPoints[] = {1, 2, 3, 4};

TEST(EngineFrame, TellsOnceWhichLayersChanged) {
    EngineFrame frame;
    frame.storeLayerVertices(9, kPoints, 2);
    frame.storeLayerCageDeltas(-3, kPoints, 1);
    frame.storeLayerAppearance(4, {});
    // A second store before the ids are taken must not list layer 9 twice.
    frame.storeLayerVertices(9, kPoints, 1);

    std::int32_t changed[3] = {7, 7, 7};
    EXPECT_EQ(frame.takeChangedLayers(changed, 2), 3);
    // Three ids changed but only two fit: the lowest come first, and the last element keeps its 7.
    EXPECT_THAT(changed, ElementsAre(-3, 4, 7));
    EXPECT_EQ(frame.takeChangedLayers(changed, 3), 0);

    frame.storeLayerVertices(9, kPoints, 2);
    // Without an array the change is still counted and forgotten, so the next call finds none.
    EXPECT_EQ(frame.takeChangedLayers(nullptr, 3), 1);
    EXPECT_EQ(frame.takeChangedLayers(changed, 3), 0);
}

TEST(EngineFrame, KeepsWhatItHasWhenGivenNoPoints) {
    EngineFrame frame;
    frame.storeLayerVertices(1, kPoints, 2);
    // Clears the mark of the first store, so that the 0 below shows that the empty stores marked
    // nothing.
    frame.takeChangedLayers(nullptr, 0);
    frame.storeLayerVertices(1, kPoints, 0);
    frame.storeLayerVertices(1, nullptr, 2);
    frame.storeLayerCageDeltas(2, nullptr, 2);
    EXPECT_EQ(frame.takeChangedLayers(nullptr, 0), 0);
    EXPECT_THAT(frame.layerVertices(1), ElementsAre(1, 2, 3, 4));
    EXPECT_EQ(frame.layerCageDeltas(1).data(), nullptr);
}

TEST(EngineFrame, ReplacesAnAppearanceWhole) {
    EngineFrame frame;
    frame.storeLayerAppearance(1, {.opacity = 0.4f, .clipTargets = {{5, 6}}});
    frame.storeLayerAppearance(1, {.visible = false});
    ASSERT_NE(frame.layerAppearance(1), nullptr);
    // The opacity and clip targets of the first record must be gone, not merged into the second.
    EXPECT_EQ(*frame.layerAppearance(1), LayerAppearance{.visible = false});
    frame.storeLayerVertices(2, kPoints, 2);
    EXPECT_EQ(frame.layerAppearance(2), nullptr);
}

TEST(EngineFrame, ForgetsARemovedLayer) {
    EngineFrame frame;
    frame.storeLayerVertices(1, kPoints, 2);
    frame.storeLayerAppearance(1, {});
    frame.storeLayerCageDeltas(2, kPoints, 2);
    frame.removeLayer(1);
    // Removing a layer that was never stored does nothing.
    frame.removeLayer(7);
    EXPECT_THAT(frame.layerVertices(1), IsEmpty());
    EXPECT_EQ(frame.layerAppearance(1), nullptr);
    std::int32_t changed[2] = {};
    EXPECT_EQ(frame.takeChangedLayers(changed, 2), 1);
    EXPECT_THAT(changed, ElementsAre(2, 0));
}

}  // namespace
}  // namespace Vantor::Core
