/*
 * Checks what a session shows against models built in memory. A test loads a model, hands it to a
 * LiveModelSession, drives the model through the core's own calls, and after a frame looks at
 * meshes, looks, offsets and pictures. Most of the sessions are bare; one takes its layers from an
 * editor's document and so covers how the two are joined. The core is borrowed from builtEngine(),
 * because it has to outlive the sessions.
 */
#include "app/engine/session/live_model_session.h"

#include <cmath>

#include <gmock/gmock.h>

#include "app/document/model/layer_model.h"
#include "app/document/model/live_mesh.h"
#include "app/engine/session/sample_model_testing.h"

namespace quillo {

using testing::ElementsAre;
using testing::ThrowsMessage;

namespace {

const CoreBindings& core() { return builtEngine().core; }

std::vector<int> idsOf(const LayerList& layers) {
    std::vector<int> ids;
    for (const auto& layer : layers) ids.push_back(layer->id);
    return ids;
}

}  // namespace

TEST(LiveModelSession, ShowsAModelWithoutAnEditor) {
    LiveModelSession session(core(), loadModel());
    EXPECT_EQ(session.documentSize(), QSize(64, 64));
    EXPECT_THAT(idsOf(session.layerTree()->rootLayers), ElementsAre(kIris, kEyes, kHair, kNose, kFace, kHead));

    const LayerNode* face = session.layerById(kFace);
    EXPECT_EQ(std::tuple(face->name, face->x, face->y, face->width, face->height, face->scale, face->scaleY),
              std::tuple("face", 8, 8, 8, 8, 1.0, std::nullopt));
    // The rim of a 3 x 3 grid numbered row by row: 0, 1, 2 along the top, 5 and 8 down the right,
    // 7 and 6 back along the bottom, 3 up the left. Vertex 4, the middle, is left out.
    EXPECT_THAT(face->boundaryIndices.value(), ElementsAre(0, 1, 2, 5, 8, 7, 6, 3));
    EXPECT_EQ(session.layerById(99), nullptr);

    // One picture is the layer's own, the other a part of an atlas.
    ASSERT_TRUE(session.layerImage(kFace) && session.layerImage(kIris));
    EXPECT_EQ(session.layerImage(kFace)->size(), QSize(8, 8));
    EXPECT_EQ(session.layerImage(kIris)->size(), QSize(4, 4));
    EXPECT_EQ(session.layerImage(kIris)->constBits()[0], 200);

    // Depth lies where the layer does.
    const QImage* depth = session.bakedImage(kIris);
    ASSERT_TRUE(depth);
    EXPECT_EQ(depth->size(), QSize(64, 64));
    // The depth picture is as large as the document, with the iris at x 34 to 37 and y 10 to 13.
    // These are its two opposite corners; the pixels beside them, at x 33 and 38, stay empty.
    EXPECT_EQ(depth->pixel(34, 10), qRgba(255, 255, 255, 100));
    EXPECT_EQ(depth->pixel(37, 13), qRgba(255, 255, 255, 100));
    EXPECT_EQ(depth->pixel(33, 10), 0u);
    EXPECT_EQ(depth->pixel(38, 13), 0u);
    EXPECT_EQ(session.layerLightingMode(kIris).value(), LayerLight::lit);
    EXPECT_EQ(session.layerLightingMode(kHair).value(), LayerLight::flat);

    const auto mesh = session.mesh(kNose);
    // 24 indices are 8 triangles, two for each of the 4 cells between 3 x 3 vertices. Values 16
    // and 17 are the uv pair of vertex 8, the last one.
    EXPECT_EQ(mesh->indices().size(), 24u);
    EXPECT_EQ(std::pair(mesh->uvs()[16], mesh->uvs()[17]), std::pair(4.f, 4.f));
    EXPECT_THAT(session.layerIndexList(kNose).value(), ElementsAre(kFace));
}

TEST(LiveModelSession, ShowsTheAtlasPixelsThatThereAre) {
    Vantor::Core::ModelData model = Vantor::Core::sampleRig();
    auto& iris = model.layers[5];
    iris.texW = iris.texH = 8;  // twice as many as its place in the atlas has
    LiveModelSession session(core(), loadModel(model));
    EXPECT_EQ(session.layerImage(kIris)->size(), QSize(4, 4));
    EXPECT_EQ(session.bakedImage(kIris)->pixel(37, 13), qRgba(255, 255, 255, 100));
    EXPECT_EQ(session.bakedImage(kIris)->pixel(38, 13), 0u);

    // 4 MB in which many layers show all of it.
    model = {};
    model.width = model.height = 8;
    model.atlases = {{1024, 1024, std::vector<std::uint8_t>(std::size_t{4} << 20), {}}};
    // The layers share one atlas, but their pictures add up: 25 of 4 MB make 100 MB and are
    // refused, while 15 make 60 MB and pass.
    for (int id = 1; id <= 25; ++id) {
        auto& layer = model.layers.emplace_back();
        layer.id = id;
        layer.texW = layer.texH = 1024;
        layer.atlasIndex = 0;
    }
    EXPECT_THROW(LiveModelSession(core(), loadModel(model)), LiveRigError);
    model.layers.resize(15);
    EXPECT_NO_THROW(LiveModelSession(core(), loadModel(model)));
}

TEST(LiveModelSession, FollowsTheFrames) {
    LiveModelSession session(core(), loadModel());
    session.setCageDeltaLayers({kFace});
    // Held through all the frames below: a read-back changes this record in place, so its vertices
    // move without asking the session again. The rest vertices are copied, to compare with later.
    const auto face = session.mesh(kFace);
    const std::vector<float> rest = face->restVertices();
    const qint64 hairVersion = session.mesh(kHair)->version();
    const int version = session.readBackVersion();
    int afterReadBack = 0;
    session.afterReadBack = [&] { ++afterReadBack; };

    core().Core_SetExpression(session.model(), "smile", 1, nullptr, 0);
    session.beginUpdate(0);
    EXPECT_EQ(session.readBackVersion(), version) << "a frame shows when it is finished";
    session.finishUpdate();
    EXPECT_EQ(std::pair(session.readBackVersion(), afterReadBack), std::pair(version + 1, 1));
    EXPECT_THAT(session.layersReadBack(), testing::Contains(kFace));
    // Vertices are x, y pairs, so element 1 is the y of the first vertex, which the smile moves by
    // -2.
    EXPECT_FLOAT_EQ(face->vertices()[1], rest[1] - 2);
    EXPECT_EQ(face->restVertices(), rest);
    EXPECT_FLOAT_EQ(session.layerOpacity(kFace).value(), 0.75f);
    EXPECT_EQ(session.layerBlend(kFace).value(), LayerBlendMode::multiply);
    EXPECT_FALSE(session.layerFlag(kNose, true).value());
    EXPECT_FLOAT_EQ(session.cageDeltas(kFace)->at(1), -2);
    EXPECT_EQ(session.mesh(kHair)->version(), hairVersion) << "an unmoved layer is left alone";

    // Nothing is under way here, so this call must not count as a read-back, nor may the one after
    // the refused beginUpdate().
    session.finishUpdate();
    session.beginUpdate(std::nanf(""));  // refused: no frame has begun
    session.finishUpdate();
    EXPECT_EQ(session.readBackVersion(), version + 1);

    core().Core_SetExpression(session.model(), "smile", 0, nullptr, 0);
    // updateNow() has to finish the frame begun here before it runs its own. The first frame takes
    // the face back to rest and the second moves nothing more, yet the face must still be listed
    // as read back.
    session.beginUpdate(0);
    session.updateNow(0);
    EXPECT_FLOAT_EQ(face->vertices()[1], rest[1]);
    EXPECT_THAT(session.layersReadBack(), testing::Contains(kFace)) << "the frame under way moved it";
    EXPECT_GT(session.frameMs(), 0);
}

TEST(LiveModelSession, ShowsTheDocumentOfItsEditor) {
    LayerModel layers;
    LayerDocument document{64, 64};
    LayerList inside;
    inside.push_back(std::make_unique<ImageLayer>(LayerFields{.id = kFace, .x = 6, .y = 8}));
    document.rootLayers.push_back(
        std::make_unique<GroupLayer>(LayerFields{.id = 20, .isVisible = false}, std::move(inside)));
    layers.setDocument(std::move(document));
    // A session is itself a LayerViewSource, so it can stand in for the editor.
    LiveModelSession editor(core(), loadModel());  // any source of pictures will do

    Vantor::Core::ModelData model = Vantor::Core::sampleRig();
    model.layers[0] = Vantor::Core::squareLayer(kHead, "head", 0, 0, 16);
    model.layers[0].kind = Vantor::Core::LayerRecord::kPoseKind;
    model.transportPairs.push_back(Vantor::Core::transportPair(model.layers[1], model.layers[0]));
    LiveModelSession session(core(), loadModel(model), editor, layers);
    EXPECT_EQ(session.layerById(kFace), layers.layerNodeById(kFace));
    EXPECT_EQ(session.layerImage(kFace), editor.layerImage(kFace));
    // The offset leads from the place in the document to the place in the model: the face is at
    // (6, 8) in one and (8, 8) in the other, which gives (2, 0).
    EXPECT_EQ(session.layerOffset(kFace).value(), QPointF(2, 0));
    EXPECT_TRUE(session.layerFlag(20, false).value()) << "the model's layers are hidden themselves";

    core().Core_SetHeadDirection(session.model(), 1, 0, 0);
    session.updateNow(0);
    // The turn is written to the editor's own layer node, as turnsEditorLayers is on by default.
    EXPECT_EQ(layers.layerNodeById(kFace)->liveOrientation.degrees[0], 60);
    // The document may go away while the session lives on. Frames and a full read-back must then
    // manage without layer nodes, and the offset counts from (0, 0), which gives (8, 8).
    layers.setDocument(std::nullopt);
    session.updateNow(0.1f);
    session.readBack(true);
    EXPECT_EQ(session.layerOffset(kFace).value(), QPointF(8, 8));
}

TEST(LiveModelSession, RefusesMeshesBeyond16Bits) {
    for (const int vertices : {65535, 65536}) {
        Vantor::Core::ModelData model;
        model.width = model.height = 8;
        model.layers = {Vantor::Core::squareLayer(7, "dense", 0, 0, 8)};
        auto& layer = model.layers.front();
        // All vertices lie at one point, as their number alone matters here. The single triangle
        // reaches the last of them. With 65536 vertices that is index 65535, which would still fit
        // 16 bits, but the limit is on the number of vertices.
        layer.rest.assign(2 * vertices, 1);
        layer.uvs = layer.rest;
        layer.indices = {0, 1, vertices - 1};
        layer.cageRest.clear(), layer.basis.clear(), layer.nodeRegion.clear();
        const auto open = [&] { LiveModelSession(core(), loadModel(model)); };
        if (vertices == 65535) {
            EXPECT_NO_THROW(open());
        } else {
            EXPECT_THAT(open, ThrowsMessage<LiveRigError>(
                                  "layer 7 has 65536 vertices; the host draws with 16-bit indices (65535 at most)"));
        }
    }
}

}  // namespace quillo
