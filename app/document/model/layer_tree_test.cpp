/*
 * Checks reading, writing, lookup and outlines of the layer tree. Whole documents and single nodes
 * are passed through JSON and compared as text, so key order and number format count as well as
 * values. The outline test instead builds a layer directly and probes the finished path in
 * document coordinates.
 */
#include "app/document/model/layer_tree.h"

#include <QPainterPath>
#include <gtest/gtest.h>

#include "app/base/json.h"
#include "app/document/model/layer_outline.h"

namespace quillo {
namespace {

// The keys stand in the order in which toJson writes them, and optional fields appear only where
// they differ from their defaults. Otherwise the round trip could not give the same text.
constexpr const char* kDocument = R"({"width":100,"height":80,"rootLayers":[)"
    R"({"id":7,"name":"Head","width":10,"height":20,"x":1,"y":2,"opacity":0.5,"isVisible":true,"downsampleFactor":1,"isGroup":true,"children":[)"
    R"({"id":3,"name":"Eye","width":4,"height":5,"x":-6,"y":7,"opacity":1.0,"isVisible":false,"downsampleFactor":2,"scale":2.0,"scaleY":3.0,"rotation":0.25,"meshPadding":8.0,"boundaryIndices":[0,1,2,-1],"hasPixelData":true,"blendMode":"colorBurn"}]},)"
    R"({"id":8,"name":"Both","width":4,"height":5,"x":0,"y":0,"opacity":1.0,"isVisible":true,"downsampleFactor":1,"isUnifiedImage":true,"memberLayerIds":[3,1]},)"
    R"({"id":9,"name":"Pose","width":4,"height":5,"x":0,"y":0,"opacity":1.0,"isVisible":true,"downsampleFactor":1,"isPose":true}]})";

// A plain image node whose keys are replaced or extended by those in `more`.
Json nodeWith(const char* more) {
    Json json = parseJson(R"({"id":1,"name":"a","width":2,"height":3,"x":0,"y":0,"opacity":1,"isVisible":true})");
    json.update(parseJson(more));
    return json;
}

TEST(LayerTree, EveryKindReadsBackToTheSameText) {
    EXPECT_EQ(jsonText(documentToJson(LayerDocument::fromJson(parseJson(kDocument)))), kDocument);
}

TEST(LayerTree, ReadsWhatOtherWritersLeaveOutOrGetWrong) {
    struct Case {
        const char* given;
        const char* written;  // the fields that differ from the plain node's
    };
    // In the row with the scale given as text, scale falls back to 1. The vertical scale of 1 then
    // equals it, so neither is written.
    const Case cases[] = {
        {R"({"isClipped":true,"downsampleFactor":null})", R"({"hasPixelData":false,"blendMode":"normal"})"},
        {R"({"scale":2})", R"({"scale":2.0,"hasPixelData":false,"blendMode":"normal"})"},
        {R"({"scale":"2","scaleY":1})", R"({"hasPixelData":false,"blendMode":"normal"})"},
        {R"({"blendMode":"Multiply"})", R"({"hasPixelData":false,"blendMode":"normal"})"},
        {R"({"isGroup":true,"isPose":true,"blendMode":"screen"})", R"({"isGroup":true,"children":[]})"},
        {R"({"isPose":true,"isUnifiedImage":true})", R"({"isPose":true})"},
        {R"({"isUnifiedImage":true,"memberLayerIds":[4,2,4]})", R"({"isUnifiedImage":true,"memberLayerIds":[4,2]})"},
    };
    for (const Case& c : cases) {
        Json expected = parseJson(
            R"({"id":1,"name":"a","width":2,"height":3,"x":0,"y":0,"opacity":1.0,"isVisible":true,"downsampleFactor":1})");
        expected.update(parseJson(c.written));
        EXPECT_EQ(jsonText(layerNodeFromJson(nodeWith(c.given))->toJson()), jsonText(expected)) << c.given;
    }
    // Each of these breaks a required or strictly typed field. The last shows that one incomplete
    // child makes reading the whole group throw.
    for (const char* wrong : {R"({"isVisible":null})", R"({"id":1.5})", R"({"isGroup":"yes"})",
                              R"({"boundaryIndices":[0.5]})", R"({"isGroup":true,"children":[{"id":2}]})"}) {
        EXPECT_THROW(layerNodeFromJson(nodeWith(wrong)), JsonError) << wrong;
    }
    EXPECT_TRUE(LayerDocument::fromJson(parseJson(R"({"width":1,"height":1,"rootLayers":null})")).rootLayers.empty());
}

TEST(LayerTree, FindsLayersAndTheirPlaces) {
    LayerDocument document = LayerDocument::fromJson(parseJson(kDocument));
    const LayerPlace eye = findLayer(document, 3);
    ASSERT_TRUE(eye);
    EXPECT_EQ(eye.parent->id, 7);
    EXPECT_FALSE(findLayer(document, 4));
    // Only layer 3 has pixels. It is hidden itself, so the visible list is empty although its
    // group is shown.
    EXPECT_EQ(pixelLayers(document.rootLayers).size(), 1u);
    EXPECT_TRUE(visiblePixelLayers(document.rootLayers).empty());
}

TEST(LayerTree, OutlineFollowsTheBoundaryLoopsInDocumentPixels) {
    ImageLayer layer(
        {.id = 1, .width = 10, .height = 4, .x = 100, .y = 50, .scale = 2, .scaleY = 3, .rotation = M_PI / 2});
    EXPECT_EQ(layer.outline(), nullptr);
    layer.setOutlineVertices({0, 0, 1, 1});
    // The far corner (10, 4) scales to (20, 12), and the quarter turn puts it at (100 - 12, 50 +
    // 20), which gives the left edge 88 and the bottom edge 70.
    const QRectF rectangle = layer.outline()->boundingRect();  // no loops: the turned rectangle
    EXPECT_NEAR(rectangle.left(), 88, 1e-9);
    EXPECT_NEAR(rectangle.bottom(), 70, 1e-9);
    // Undoing the offset of 1 must give the same rectangle; toRect rounds away the small errors of
    // the turn.
    EXPECT_EQ(outlineBounds(layer, {1, 0}).translated(-1, 0).toRect(), rectangle.toRect());

    layer.rotation = 0;
    // Two triangles, split by the -1. The entries 99 and -2 name no vertex and must be skipped
    // without ending the second loop, or (113, 51) would not lie inside it.
    layer.boundaryIndices = {0, 1, 2, -1, 3, 99, -2, 4, 5};
    layer.setOutlineVertices({0, 0, 4, 0, 0, 4, 6, 0, 10, 0, 6, 4});
    // Scaled by 2 and 3, the triangles start at x 100 and x 112 and are 8 wide, so (109, 60) falls
    // in the gap between them.
    EXPECT_TRUE(layer.outline()->contains({101, 51}));
    EXPECT_TRUE(layer.outline()->contains({113, 51}));
    EXPECT_FALSE(layer.outline()->contains({109, 60}));
}

}  // namespace
}  // namespace quillo
