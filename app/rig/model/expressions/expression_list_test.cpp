/*
 * Checks that expressions survive a trip through JSON and that the list keeps its curves, layers
 * and base consistent. The JSON tests compare whole texts or feed in odd, older and damaged
 * records. The list tests share a fixture that counts notifications, so they also prove that calls
 * without effect stay silent.
 */
#include "app/rig/model/expressions/expression_list.h"

#include <gmock/gmock.h>

#include "app/base/json.h"
#include "app/document/model/layer_model.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

const NumberedName kName = [](qint64 number) { return QStringLiteral("Expression %1").arg(number); };

std::vector<ExpressionKeyframe> expressionsOf(const char* json) { return expressionsFromJson(parseJson(json)); }

TEST(ExpressionKeyframe, reads_what_it_wrote) {
    // Compared as text, so key order and number format count too. Layer 7 stands before 3 to show
    // that layers keep their order instead of being sorted. The second record shows which keys are
    // left out when there is nothing to store: the curves and the thresholds.
    const QByteArray text =
        R"([{"id":"a","name":"Smile","layers":{"7":[[1.0,2.0]],"3":[]},"opacity":{"7":0.5},"visible":{"7":false},)"
        R"("blendMode":{"3":"add"},"clip":{"7":[3,4]},"wCurve":{"p":[0.0,0.0,1.0,1.0]},"oCurve":{"p":[0.5,0.5]},)"
        R"("pairW":{"b":{"p":[0.0,1.0]}},"pairO":{"b":{"p":[0.0,0.0]}},"vThresh":0.25,"bThresh":0.5,"cThresh":0.75},)"
        R"({"id":"b","name":"","layers":{},"opacity":{},"visible":{},"blendMode":{},"clip":{}}])";
    ExpressionList list;
    list.replaceAll(expressionsFromJson(parseJson(text)));
    EXPECT_EQ(jsonText(list.toJson()), text);
}

TEST(ExpressionKeyframe, reads_odd_and_older_records) {
    // Odd values that must not fail the load: an empty or null curve reads as none, a pair curve
    // that is a plain number is dropped, and a blend mode spelled "Multiply" falls back to normal.
    const auto odd = expressionsOf(R"([{"id":"a","name":"n","wCurve":[],"oCurve":null,"pairW":{"a":3},"opacity":null,
        "blendMode":{"1":"Multiply","2":null}}])");
    EXPECT_FALSE(odd[0].weightCurve || odd[0].opacityCurve);
    EXPECT_TRUE(odd[0].pairWeightCurves.empty());
    EXPECT_EQ(*odd[0].appearance.blendMode.get(1), LayerBlendMode::normal);

    // Older projects hold keyframes by layer. Each keyframe becomes an expression of its own for
    // that layer, and an empty one gets the name "Expression", full opacity, visibility and a
    // fresh id.
    const auto old =
        expressionsOf(R"([{"layerId":4,"keyframes":[{"name":"Wink","deltas":[[1,2]],"opacity":0.5},{}]}])");
    ASSERT_THAT(old, SizeIs(2));
    EXPECT_EQ(old[0].name, "Wink");
    EXPECT_THAT(*old[0].deltas.get(4), ElementsAre(QPointF(1, 2)));
    EXPECT_EQ(*old[0].appearance.opacity.get(4), 0.5);
    EXPECT_EQ(old[1].name, "Expression");
    EXPECT_EQ(*old[1].appearance.opacity.get(4), 1.0);
    EXPECT_TRUE(*old[1].appearance.visibility.get(4));
    EXPECT_NE(old[0].id, old[1].id);

    // In turn: no name, no id, a layer key that isn't a number, a number for a flag, a fractional
    // layer id, and a list in place of an object.
    for (const char* damaged :
         {R"([{"id":"a"}])", R"([{"name":"a"}])", R"([{"id":"a","name":"b","layers":{"x":[]}}])",
          R"([{"id":"a","name":"b","visible":{"1":1}}])", R"([{"id":"a","name":"b","clip":{"1":[1.5]}}])",
          R"([{"id":"a","name":"b","layers":[]}])"})
        EXPECT_THROW(expressionsOf(damaged), JsonError) << damaged;
}

struct ExpressionListTest : testing::Test {
    ExpressionList list;
    int notices = 0;
    // Declared last, so it is destroyed first, while the list and the counter that it uses still
    // exist.
    Subscription watch = list.listen([this] { ++notices; });
};

TEST_F(ExpressionListTest, forgets_removed_expressions_as_sources) {
    list.replaceAll({{.id = "a", .pairWeightCurves = {{"b", {}}, {"c", {}}}, .pairOpacityCurves = {{"b", {}}}},
                     {.id = "b"},
                     {.id = "c"}});
    // Takes out "b". Two expressions remain, so index 2 in the next call is just past the end.
    EXPECT_TRUE(list.removeAt(1));
    EXPECT_FALSE(list.removeAt(2));
    // One from replaceAll() and one from the removal; the failed call adds none.
    EXPECT_EQ(notices, 2);
    // The curve from "c" has to stay.
    EXPECT_THAT(list.findById("a")->pairWeightCurves, SizeIs(1));
    EXPECT_THAT(list.findById("a")->pairOpacityCurves, IsEmpty());
    EXPECT_EQ(list.indexOf("c"), 1);
}

TEST_F(ExpressionListTest, creates_and_merges) {
    const QString id = list.createFromDeltas({{3, {{1, 1}}}}, kName);
    EXPECT_EQ(list.findById(id)->name, "Expression 1");
    EXPECT_EQ(list.nextFreeName(kName), "Expression 2");
    // No expression has this id, so nothing is stored and the count stays at the 1 from the
    // creation.
    list.mergeDeltas(5, {{"gone", {{9, 9}}}});
    EXPECT_EQ(notices, 1);
    list.mergeDeltas(5, {{id, {{2, 2}}}});
    EXPECT_EQ(notices, 2);
    EXPECT_THAT(*list.findById(id)->deltas.get(5), ElementsAre(QPointF(2, 2)));
}

TEST_F(ExpressionListTest, prunes_layers) {
    list.add({.id = "a",
              .deltas = {{1, {}}, {2, {}}},
              .appearance = {.opacity = {{2, 1}}, .visibility = {{1, true}}},
              .clipTargets = {{1, {1, 2, 1}}, {2, {1}}}});
    // Both layers are kept, so the only notice so far is that of add().
    list.pruneLayers({1, 2});
    EXPECT_EQ(notices, 1);
    // Layer 2 has to go as a key in deltas, opacity and clip targets, and as a target inside layer
    // 1's list, where the repeated 1 stays.
    list.pruneLayers({1});
    EXPECT_EQ(notices, 2);
    const ExpressionKeyframe expected{
        .id = "a", .deltas = {{1, {}}}, .appearance = {.visibility = {{1, true}}}, .clipTargets = {{1, {1, 1}}}};
    EXPECT_EQ(list.expressions()[0], expected);
}

TEST_F(ExpressionListTest, has_a_base_that_fits_the_cages) {
    LayerModel layers;
    LayerDocument document{.width = 9, .height = 9};
    document.rootLayers.push_back(std::make_unique<ImageLayer>(LayerFields{.id = 1}));
    document.rootLayers.push_back(std::make_unique<PoseLayerNode>(LayerFields{.id = 2}));
    layers.setDocument(std::move(document));
    MeshStore meshes;
    const auto putCage = [&](int layerId, std::size_t points) {
        meshes.putCage(Cage(QStringLiteral("cage_%1").arg(layerId), layerId, std::vector<QPointF>(points), {}, {}, {}));
    };
    // Layer 1 is an image layer, 2 is a pose layer, and 3 has a cage but no layer in the document.
    // The base is expected to cover 1 and 3.
    for (const int layerId : {1, 2, 3}) putCage(layerId, 3);

    const auto captureLook = [](int layer, ExpressionKeyframe& base) { base.appearance.opacity.set(layer, 0.5); };
    const auto id = list.ensureBase(meshes, layers, captureLook);
    ASSERT_TRUE(id);
    EXPECT_FALSE(list.ensureBase(meshes, layers, captureLook));
    const std::vector<QPointF> rest(3);
    const ExpressionKeyframe expected{
        .id = *id, .name = "Base", .deltas = {{1, rest}, {3, rest}}, .appearance = {.opacity = {{1, 0.5}, {3, 0.5}}}};
    EXPECT_EQ(list.expressions()[0], expected);

    // These deltas aren't zero but have the right length, so ensureBaseDeltas() must leave them
    // alone and stay silent.
    list.mergeDeltas(3, {{*id, std::vector<QPointF>(3, {1, 1})}});
    notices = 0;
    list.ensureBaseDeltas(meshes, layers);
    EXPECT_EQ(notices, 0);
    // Layer 1's cage now has four points against three stored deltas, so only this layer is reset.
    putCage(1, 4);
    list.ensureBaseDeltas(meshes, layers);
    EXPECT_EQ(notices, 1);
    EXPECT_THAT(*list.expressions()[0].deltas.get(1), SizeIs(4));
    EXPECT_THAT(*list.expressions()[0].deltas.get(3), ElementsAre(QPointF(1, 1), QPointF(1, 1), QPointF(1, 1)));
}

}  // namespace
}  // namespace quillo
