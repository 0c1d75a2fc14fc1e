/*
 * A ready document with its basis cache and model builder, for tests and benchmarks that need a
 * rig. The constructor sets the layer tree first and then gives each layer but the group a square
 * grid mesh. Cages are left to the user of the fixture, who adds them layer by layer with addCage.
 */
#pragma once

#include "app/rig/ffd/ffd_basis_cache.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/runtime_builder/runtime_builder.h"

namespace quillo {

/// A face of a few layers, each with a mesh of 5 x 5 vertices:
///   head (a pose layer) · features [nose, brow] · eyes (one image of ear and brow) · ear · face
struct RiggedDocument : TestEditingSession {
    // The ids count up from 1 to 6 for the layers with meshes. Cage ids are built from them, so
    // the face's cage is "cage1".
    enum Layer : int { kFace = 1, kNose, kBrow, kEar, kHead, kEyes, kFeatures = 10 };
    static constexpr int kSide = 40;

    // Must stand before the builder, which borrows it and so has to be destroyed first.
    FfdBasisCache bases{document, engine, nullptr};
    RuntimeModelBuilder builder{document, pixels, engine, bases};

    RiggedDocument() {
        LayerDocument tree{200, 100};
        const auto fields = [](int id, const char* name, int x) {
            return LayerFields{.id = id, .name = QString::fromLatin1(name), .width = kSide, .height = kSide, .x = x};
        };
        LayerList features;
        features.push_back(std::make_unique<ImageLayer>(fields(kNose, "nose", 10), true, LayerBlendMode::multiply));
        features.push_back(std::make_unique<ImageLayer>(fields(kBrow, "brow", 20), true));
        LayerFields group = fields(kFeatures, "features", 0);
        // Multiplies into the opacity of nose and brow: a nose of 0.8 comes out as 0.4 in a model.
        group.opacity = 0.5;
        // The top-most layer goes in first; models list them the other way round.
        tree.rootLayers.push_back(std::make_unique<PoseLayerNode>(fields(kHead, "head", 0)));
        tree.rootLayers.push_back(std::make_unique<GroupLayer>(std::move(group), std::move(features)));
        tree.rootLayers.push_back(
            std::make_unique<UnifiedImageLayer>(fields(kEyes, "eyes", 20), OrderedSet<int>{kEar, kBrow}));
        tree.rootLayers.push_back(std::make_unique<ImageLayer>(fields(kEar, "ear", 30), true));
        tree.rootLayers.push_back(std::make_unique<ImageLayer>(fields(kFace, "face", 0), true));
        document.layers.setDocument(std::move(tree));
        for (const int layer : {kFace, kNose, kBrow, kEar, kHead, kEyes}) setMesh(layer, 5);
    }

    // Lays a grid over the whole layer, row by row. With 5 vertices a side the step is 10, so
    // vertex 7 is at (20, 10) and vertex 12 in the middle. Indexes have 16 bits, which allows up
    // to 256 a side.
    void setMesh(int layer, int verticesAside) {
        std::vector<float> vertices;
        std::vector<std::uint16_t> indices;
        const float step = float(kSide) / float(verticesAside - 1);
        for (int i = 0; i < verticesAside * verticesAside; ++i) {
            vertices.insert(vertices.end(), {step * float(i % verticesAside), step * float(i / verticesAside)});
            // Vertices of the last column and row are no cell's upper left corner.
            if (i % verticesAside == verticesAside - 1 || i / verticesAside == verticesAside - 1) continue;
            // Two triangles per cell; the first cell of a 5 x 5 grid gives 0, 1, 5 and 1, 6, 5.
            for (const int vertex : {i, i + 1, i + verticesAside, i + 1, i + verticesAside + 1, i + verticesAside})
                indices.push_back(std::uint16_t(vertex));
        }
        document.meshes.create(layer, kSide, kSide).setVertices(vertices, vertices, indices);
    }

    // A ring of four handles, 5 in from the layer's edges. Deltas for it therefore need four
    // points.
    void addCage(int layer) {
        document.part<MeshStore>().putCage(Cage(QStringLiteral("cage%1").arg(layer), layer,
                                                {{5, 5}, {35, 5}, {35, 35}, {5, 35}}, {{0, 1}, {1, 2}, {2, 3}, {3, 0}},
                                                {}, {}));
    }
};

}  // namespace quillo
