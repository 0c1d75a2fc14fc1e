/*
 * Checks the mapping between a layer's pixels and the document in both directions, on a real layer
 * model. A table covers scale, a separate vertical scale, rotation and the live offset, and a
 * second test a layer without height.
 */
#include "app/rig/geometry/layer_geometry.h"

#include <numbers>

#include <gtest/gtest.h>

#include "app/document/model/layer_model.h"

namespace quillo {

TEST(LayerGeometry, ScalesTurnsAndPlacesPoints) {
    constexpr double kQuarterTurn = std::numbers::pi / 2;
    struct Case {
        const char* name;
        LayerFields layer;
        QPointF offset, point, document;
    };
    // In the last case (1, 1) scales to (3, 2), the quarter turn makes that (-2, 3), and the
    // origin (10, 20) + (0.5, -7) = (10.5, 13) brings it to (8.5, 16).
    const Case cases[] = {
        {"scaled", {.id = 1, .x = 10, .y = 20, .scale = 2}, {}, {1, 1}, {12, 22}},
        {"scaled apart", {.id = 1, .x = 10, .y = 20, .scale = 2, .scaleY = 0.5}, {}, {1, 1}, {12, 20.5}},
        {"turned", {.id = 1, .x = 10, .y = 20, .rotation = kQuarterTurn}, {}, {1, 0}, {10, 21}},
        {"all at once",
         {.id = 1, .x = 10, .y = 20, .scale = 3, .scaleY = 2, .rotation = kQuarterTurn},
         {0.5, -7},
         {1, 1},
         {8.5, 16}},
    };
    for (const Case& c : cases) {
        LayerModel layers;
        layers.setDocument(LayerDocument{.width = 100, .height = 100});
        layers.insertLayer(std::make_unique<ImageLayer>(c.layer), std::nullopt, 0);
        layers.looks().offsetOf(1).set(c.offset);
        const LayerGeometry geometry(layers);
        const QPointF document = geometry.layerToDocument(1, c.point);
        // Compared with a tolerance, since the cosine of a quarter turn isn't exactly 0 in
        // floating point.
        EXPECT_NEAR(document.x(), c.document.x(), 1e-9) << c.name;
        EXPECT_NEAR(document.y(), c.document.y(), 1e-9) << c.name;
        const QPointF back = geometry.documentToLayer(1, document);
        EXPECT_NEAR(back.x(), c.point.x(), 1e-9) << c.name;
        EXPECT_NEAR(back.y(), c.point.y(), 1e-9) << c.name;
        EXPECT_EQ(geometry.layerToDocument(2, c.point), c.point) << "no such layer";
        EXPECT_EQ(geometry.documentToLayer(2, c.point), c.point) << "no such layer";
    }
}

TEST(LayerGeometry, StaysFiniteForALayerScaledToNothing) {
    LayerModel layers;
    layers.setDocument(LayerDocument{.width = 100, .height = 100});
    layers.insertLayer(std::make_unique<ImageLayer>(LayerFields{.id = 1, .scale = 2, .scaleY = 0}), std::nullopt, 0);
    // Across, 6 / 2 gives 3; down, the scale of 0 can't be divided by.
    EXPECT_EQ(LayerGeometry(layers).documentToLayer(1, {6, 8}), QPointF(3, 0));
}

}  // namespace quillo
