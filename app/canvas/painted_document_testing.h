/*
 * Serves as an in-memory LayerViewSource: layers, looks, meshes and selection live in a real
 * DocumentState, while images come from plain tables that can be filled directly. addLayer() sets
 * up image, mesh and layer in one go. The notifiers handed out are those of the state's own looks,
 * so a change made through the state reaches whoever listens through this source.
 */
#pragma once

#include <unordered_map>

#include "app/document/model/document_state.h"
#include "app/document/model/layer_tree.h"
#include "app/engine/context/layer_view_source.h"

namespace quillo {

/// A document with pictures and meshes at hand.
class PaintedDocument final : public LayerViewSource {
public:
    PaintedDocument(int width, int height) {
        state.layers.setDocument(LayerDocument{.width = width, .height = height});
    }

    /// Puts a picture below all layers so far, with a mesh of `columns` x `columns` squares.
    ImageLayer& addLayer(LayerFields fields, QImage image, int columns = 1,
                         LayerBlendMode blend = LayerBlendMode::normal) {
        // A width or height of zero takes the image's. This and the grid come before the moves
        // below, which empty `image` and `fields`.
        if (!fields.width) fields.width = image.width();
        if (!fields.height) fields.height = image.height();
        addGrid(fields.id, fields.width, fields.height, columns);
        images[fields.id] = std::move(image);
        auto layer = std::make_unique<ImageLayer>(std::move(fields), true, blend);
        return static_cast<ImageLayer&>(state.layers.insertLayer(std::move(layer), std::nullopt, 1 << 20));
    }

    // Lays out (columns + 1) x (columns + 1) points row by row and cuts each square into two
    // triangles. With 2 columns there are 9 points, and the first square has a = 0 and b = 3,
    // which gives the triangles 0, 1, 3 and 1, 4, 3. Indices have 16 bits, so `columns` may be 255
    // at most, and it must be at least 1 as it divides.
    void addGrid(int layer, float width, float height, int columns) {
        std::vector<float> points;
        std::vector<std::uint16_t> indices;
        for (int y = 0; y <= columns; ++y) {
            for (int x = 0; x <= columns; ++x) {
                points.insert(points.end(), {width * float(x) / float(columns), height * float(y) / float(columns)});
                // The last point of a row and the points of the last row start no square.
                if (x == columns || y == columns) continue;
                const int a = y * (columns + 1) + x, b = a + columns + 1;
                for (const int corner : {a, a + 1, b, a + 1, b + 1, b}) indices.push_back(std::uint16_t(corner));
            }
        }
        state.meshes.create(layer, width, height).setVertices(points, points, std::move(indices));
    }

    const LayerDocument* layerTree() const override { return state.layers.document(); }
    const LayerNode* layerById(int layer) const override { return state.layers.layerNodeById(layer); }
    ValueNotifier<bool>& layerFlag(int layer, bool initial) override { return looks().flagOf(layer, initial); }
    ValueNotifier<QPointF>& layerOffset(int layer) override { return looks().offsetOf(layer); }
    ValueNotifier<double>& layerOpacity(int layer) override {
        // The layer must exist: its own opacity is passed along with its id. The same goes for
        // layerBlend().
        return looks().opacityOf(layer, layerById(layer)->opacity);
    }
    ValueNotifier<LayerBlendMode>& layerBlend(int layer) override {
        return looks().blendModeOf(layer, layerById(layer)->blendMode());
    }
    ValueNotifier<LayerLight>& layerLightingMode(int layer) override { return looks().lightModeOf(layer); }
    ValueNotifier<std::vector<int>>& layerIndexList(int layer) override { return looks().clipTargetsOf(layer); }

    const QImage* layerImage(int layer) const override { return find(images, layer); }
    // Loads nothing and only notes the request, repeated ones too, so that a test can check what
    // was asked for.
    void ensureLayerImage(int layer) override { askedFor.push_back(layer); }
    const QImage* bakedImage(int layer) const override { return find(depths, layer); }
    std::shared_ptr<const LiveMeshRecord> mesh(int layer) const override { return state.meshes.of(layer); }

    std::optional<int> primarySelectedLayer() const override { return state.selection.firstId(); }
    const OrderedSet<int>& selectedLayerIds() const override { return state.selection.selectedIds(); }
    bool collectModeActive() const override { return collects; }
    const OrderedSet<int>& collectedLayerIds() const override { return collected; }

    DocumentState state;
    std::unordered_map<int, QImage> images;
    std::unordered_map<int, QImage> depths;
    std::vector<int> askedFor;
    bool collects = false;
    OrderedSet<int> collected;

private:
    LayerLookNotifiers& looks() { return state.layers.looks(); }
    // The pointer leads into the table. It outlives the adding of other entries, but not the
    // removal of its own.
    static const QImage* find(const std::unordered_map<int, QImage>& table, int layer) {
        const auto found = table.find(layer);
        return found == table.end() ? nullptr : &found->second;
    }
};

}  // namespace quillo
