/*
 * Checks the stores of a document without any window or engine: the layer tree with its ids and
 * looks, the selection, the picking of layers at a point, and the making and release of parts.
 * Most tests share one small tree, whose ids and overlaps the expected numbers rest on. Within a
 * test the steps build on each other, as ids, selection anchors and the time of the last click
 * carry over.
 */
#include "app/document/model/document_state.h"

#include <gtest/gtest.h>

#include "app/document/model/layer_outline.h"
#include "app/document/model/layer_picker.h"

namespace quillo {
namespace {

std::unique_ptr<ImageLayer> picture(int id, int x = 0, int y = 0, int size = 10) {
    return std::make_unique<ImageLayer>(LayerFields{.id = id, .width = size, .height = size, .x = x, .y = y}, true);
}

/// A hidden group 4 with layer 1, and over each other the layers 2 and 3.
LayerDocument smallDocument() {
    // The highest id is 4, so the first new one is 5. Layers 2 and 3 cover the same square from 0
    // to 10, and layer 1 would too if its group were visible.
    LayerDocument document{.width = 100, .height = 100};
    LayerList hidden;
    hidden.push_back(picture(1));
    document.rootLayers.push_back(
        std::make_unique<GroupLayer>(LayerFields{.id = 4, .isVisible = false}, std::move(hidden)));
    document.rootLayers.push_back(picture(2));
    document.rootLayers.push_back(picture(3));
    return document;
}

std::vector<int> idsOf(const OrderedSet<int>& ids) { return {ids.begin(), ids.end()}; }

TEST(LayerModel, LayersComeAndGoWithTheirChildrenAndIdsAreNeverReused) {
    LayerModel model;
    model.setDocument(smallDocument());
    EXPECT_EQ(model.newLayerId(), 5);

    auto group = model.takeLayer(4);
    ASSERT_TRUE(group);
    // The child left the index together with its group.
    EXPECT_EQ(model.layerNodeById(1), nullptr);
    EXPECT_EQ(model.newLayerId(), 6);
    EXPECT_EQ(model.takeLayer(4), nullptr);

    model.insertLayer(std::move(group), 99, 99);  // no such group: the top level
    EXPECT_EQ(model.document()->rootLayers.back()->id, 4);
    EXPECT_NE(model.layerNodeById(1), nullptr);
    model.insertLayer(picture(40), 4, 0);
    EXPECT_EQ(findLayer(*model.document(), 40).parent->id, 4);
    EXPECT_EQ(model.newLayerId(), 41);

    model.setDocument(smallDocument());
    EXPECT_EQ(model.layerNodeById(40), nullptr);
    // Layer 40 is gone with its tree, but the count of ids goes on: 41 was given out before, so
    // the next one must be higher.
    EXPECT_GT(model.newLayerId(), 41);
}

TEST(LayerModel, LooksAreMadeOnceAndCounted) {
    LayerModel model;
    model.setDocument(smallDocument());
    auto& offset = model.looks().offsetOf(2);
    offset.set({3, 4});
    EXPECT_EQ(&model.looks().offsetOf(2), &offset);
    EXPECT_FALSE(model.looks().flagOf(4, false).value());
    EXPECT_FALSE(model.looks().flagOf(4, true).value());  // only the first asker's value counts
    model.looks().lightModeOf(2).set(LayerLight::flat);
    // The offset and the light mode were set, which makes two changes. Making the flag with its
    // initial value doesn't count.
    EXPECT_EQ(model.looks().revision().value(), 2);
    model.setDocument(smallDocument());
    // The new document cleared the looks, and the reference from above died with them, so the
    // offset is asked for anew.
    EXPECT_EQ(model.looks().offsetOf(2).value(), QPointF());
}

TEST(LayerSelection, FollowsClicks) {
    LayerSelection selection;
    selection.select(5, true);
    // With true as the second argument, the same layer is added by the first call and taken out by
    // the second.
    selection.select(5, true);
    EXPECT_TRUE(selection.selectedIds().empty());
    EXPECT_EQ(selection.primaryId(), std::nullopt);

    selection.select(3);
    selection.select(7, true);
    const auto expectNoPoints = [&] {
        EXPECT_TRUE(selection.cagePoints().empty());
        EXPECT_TRUE(selection.physicsNodes().empty()) << "Delete means the layer now";
        // Points are set after each check, so that the next change of the selection has something
        // to clear.
        selection.setPoints({{7, 1}}, {{7, 2}});
    };
    expectNoPoints();
    selection.select(9, true);
    expectNoPoints();
    selection.select(9, true);
    // Layer 9 was added and taken out again, which makes 7 the primary one once more.
    EXPECT_EQ(selection.primaryId(), 7);

    selection.setAll({1, 2});
    expectNoPoints();
    // Replacing the whole set leaves the primary id as it was, even though 7 isn't among the new
    // ids.
    EXPECT_EQ(selection.primaryId(), 7);
    selection.select(-1);
    EXPECT_EQ(selection.firstId(), std::nullopt);
}

TEST(LayerSelection, ShiftSelectsTheRowsBetween) {
    LayerSelection selection;
    const int rows[] = {4, 8, 2, 6, 8};  // one layer has two
    // The default of 99 is past the last row and so names no row clicked before.
    const auto click = [&](std::size_t row, SelectionKeys keys, std::size_t clickedBefore = 99) {
        selectRow(selection, rows, row, clickedBefore, keys);
        return idsOf(selection.selectedIds());
    };
    EXPECT_EQ(click(2, {.range = true}), (std::vector{2}));  // no anchor yet
    EXPECT_EQ(click(0, {.range = true}), (std::vector{4, 8, 2}));
    EXPECT_EQ(click(3, {.range = true}), (std::vector{2, 6}));  // the anchor stays
    EXPECT_EQ(click(4, {.toggle = true}), (std::vector{2, 6, 8}));
    // Layer 8 is the anchor now and has the rows 1 and 4. The row clicked before decides for 4, so
    // the range covers rows 3 and 4.
    EXPECT_EQ(click(3, {.range = true}, 4), (std::vector{6, 8}));
    // Row 0 holds layer 4, not the anchor 8, so it can't be the start. The range runs from the
    // first row of 8, which is 1, to row 3.
    EXPECT_EQ(click(3, {.range = true}, 0), (std::vector{8, 2, 6})) << "another one was selected on the canvas";
}

TEST(LayerPicker, StepsThroughTheStackOfVisibleLayers) {
    DocumentState document;
    document.layers.setDocument(smallDocument());
    for (const int id : {1, 2, 3}) document.meshes.create(id, 10, 10);
    LayerPicker picker(document);

    EXPECT_EQ(picker.layersAt({5, 5}), (std::vector{2, 3}));
    // A click counts up to 4 pixels outside the square of 10: -4 and 13.9 still hit, 14 doesn't.
    EXPECT_EQ(picker.layersAt({-4, 13.9}), (std::vector{2, 3}));
    EXPECT_TRUE(picker.layersAt({14, 5}).empty());
    document.layers.looks().offsetOf(3).set({50, 0});
    EXPECT_EQ(picker.layersAt({5, 5}), (std::vector{2}));
    document.layers.looks().offsetOf(3).set({0, 0});

    EXPECT_EQ(picker.cycle({5, 5}, 2, 0), 2);
    EXPECT_EQ(picker.cycle({5, 10}, 2, 900), 3);
    // The steps wrap around: 2, then 3, then 2 again. The step of -1 below goes back from 2 to 3.
    EXPECT_EQ(picker.cycle({5, 5}, 2, 1800), 2);
    // The time is 999 after the last click, which is still a repeat; the next call comes 1000
    // after this one and is not.
    EXPECT_EQ(picker.cycle({5, 5}, 2, 2799, -1), 3);
    document.selection.select(3);
    EXPECT_EQ(picker.cycle({5, 5}, 2, 3799), 3);       // too late for a repeat: the selected one stays
    EXPECT_EQ(picker.cycle({5, 11}, 2, 3800, -1), 2);  // too far away for one
    EXPECT_EQ(picker.cycle({60, 60}, 2, 3900), std::nullopt);

    auto* image = document.layers.layerNodeById(2);
    image->boundaryIndices = {0, 1, 2};
    // The vertices make a triangle with the slanted edge x + y = 10. The point (9, 9) is about 5.7
    // pixels from it, beyond the margin, but inside the full square of layer 3.
    document.meshes.of(2)->setVertices({0, 0, 10, 0, 0, 10}, {}, {});
    applyVertexList(document, 2);
    EXPECT_EQ(picker.layersAt({9, 9}), (std::vector{3}));  // beside the triangle
}

TEST(DocumentState, PartsAreMadeOnceAndReleasedLastFirst) {
    // Static, because the member functions of a local struct can't use the automatic variables
    // around it.
    static std::vector<int> released;
    struct First {
        ~First() { released.push_back(1); }
    };
    struct Second {
        // Asking for the first part here finishes and stores it before the second one is stored,
        // whichever the caller asked for first.
        explicit Second(DocumentState& document) : first(document.part<First>()) {}
        ~Second() { released.push_back(2); }
        First& first;
    };
    {
        DocumentState document;
        EXPECT_EQ(&document.part<Second>().first, &document.part<First>());
    }
    EXPECT_EQ(released, (std::vector{2, 1}));
}

}  // namespace
}  // namespace quillo
