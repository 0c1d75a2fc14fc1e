#pragma once

// The tree of layers that an artist edits. Every other record names a layer by its id.

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include <QPointF>
#include <QString>

#include "app/base/json_fwd.h"
#include "app/base/ordered_set.h"
#include "app/base/layer_enums.h"

class QPainterPath;

namespace quillo {

class LayerNode;
class GroupLayer;
class ImageLayer;

/// The top level of a document or the children of a group. The first layer is the top-most one.
using LayerList = std::vector<std::unique_ptr<LayerNode>>;

QUILLO_ENUM(LayerKind, image, group, unifiedImage, pose)

/// What every layer is described by:
///   std::make_unique<ImageLayer>(LayerFields{.id = 3, .name = name, .width = 64, .height = 48})
struct LayerFields {
    int id = 0;
    QString name{};
    int width = 0;  // the layer's own pixels
    int height = 0;
    int x = 0;  // document position of the top-left corner
    int y = 0;
    double scale = 1.0;
    std::optional<double> scaleY{};  // absent: the same as `scale`
    double rotation = 0.0;           // radians, about the top-left corner
    double opacity = 1.0;
    bool isVisible = true;
    int downsampleFactor = 1;                           // the working resolution that the pixels were read with
    std::optional<std::vector<int>> boundaryIndices{};  // the outline as mesh vertices; -1 begins another loop
    double meshPadding = 32.0;                          // pixels added around the opaque area when a mesh is made
};

/// How the live model turns a layer in depth. The lighting reads it; it is never saved.
struct LiveOrientation {
    std::array<double, 3> degrees{};
    QPointF anchor{0.5, 0.5};  // as shares of the layer's size
};

class LayerNode : public LayerFields {
public:
    virtual ~LayerNode();
    LayerNode(const LayerNode&) = delete;
    LayerNode& operator=(const LayerNode&) = delete;

    LayerKind kind() const { return kind_; }
    /// Always `normal` for other kinds than image layers.
    LayerBlendMode blendMode() const;

    double verticalScale() const { return scaleY.value_or(scale); }
    /// Where a point of the layer's own pixels lies in the document, without the layer's live offset.
    QPointF toDocument(QPointF point) const;

    /// The layer's outline in the document, without its live offset. Null until it was given vertices.
    const QPainterPath* outline() const;
    /// Gives the outline the mesh's present vertices (x, y pairs in the layer's pixels), and the node's
    /// present place. The path is made when it is next asked for.
    void setOutlineVertices(std::vector<float> vertices);

    Json toJson() const;

    LiveOrientation liveOrientation;

protected:
    LayerNode(LayerKind kind, LayerFields fields);

private:
    const LayerKind kind_;
    mutable std::unique_ptr<const QPainterPath> outline_;
    mutable std::optional<std::vector<float>> newOutlineVertices_;
};

class ImageLayer final : public LayerNode {
public:
    static constexpr LayerKind kKind = LayerKind::image;
    explicit ImageLayer(LayerFields fields, bool hasPixelData = false, LayerBlendMode blend = LayerBlendMode::normal)
        : LayerNode(kKind, std::move(fields)), hasPixelData(hasPixelData), blend(blend) {}

    bool hasPixelData;
    LayerBlendMode blend;
};

class GroupLayer final : public LayerNode {
public:
    static constexpr LayerKind kKind = LayerKind::group;
    explicit GroupLayer(LayerFields fields, LayerList children = {})
        : LayerNode(kKind, std::move(fields)), children(std::move(children)) {}

    LayerList children;
};

/// One image made of several member layers.
class UnifiedImageLayer final : public LayerNode {
public:
    static constexpr LayerKind kKind = LayerKind::unifiedImage;
    explicit UnifiedImageLayer(LayerFields fields, OrderedSet<int> memberLayerIds = {})
        : LayerNode(kKind, std::move(fields)), memberLayerIds(std::move(memberLayerIds)) {}

    OrderedSet<int> memberLayerIds;
};

/// A layer that carries head poses.
class PoseLayerNode final : public LayerNode {
public:
    static constexpr LayerKind kKind = LayerKind::pose;
    explicit PoseLayerNode(LayerFields fields) : LayerNode(kKind, std::move(fields)) {}
};

/// The node as one of its kinds, or null: `if (const auto* group = layerAs<GroupLayer>(node))`.
template <class Kind>
Kind* layerAs(LayerNode* node) {
    return node && node->kind() == Kind::kKind ? static_cast<Kind*>(node) : nullptr;
}
template <class Kind>
const Kind* layerAs(const LayerNode* node) {
    return layerAs<Kind>(const_cast<LayerNode*>(node));
}

struct LayerDocument {
    int width = 0;  // the canvas, in document pixels
    int height = 0;
    LayerList rootLayers{};

    /// Throws JsonError when something required is missing or of the wrong type.
    static LayerDocument fromJson(const Json& json);
};

Json documentToJson(const LayerDocument& document);
/// Throws JsonError.
std::unique_ptr<LayerNode> layerNodeFromJson(const Json& json);

/// Calls `visit(LayerNode&)` for every layer: depth first in list order, a group before its children.
template <class Visit>
void forEachLayer(const LayerList& layers, Visit&& visit) {
    for (const auto& layer : layers) {
        visit(*layer);
        if (const auto* group = layerAs<GroupLayer>(layer.get())) forEachLayer(group->children, visit);
    }
}

/// The image layers that have pixels, depth first in list order.
std::vector<ImageLayer*> pixelLayers(const LayerList& layers);
/// The same without hidden layers and what hidden groups hold.
std::vector<ImageLayer*> visiblePixelLayers(const LayerList& layers);

/// Where a layer stands in the tree.
struct LayerPlace {
    LayerList* siblings = nullptr;  // null: there is no such layer
    std::size_t index = 0;
    GroupLayer* parent = nullptr;  // null for a root layer

    explicit operator bool() const { return siblings != nullptr; }
};
LayerPlace findLayer(LayerDocument& document, int id);

}  // namespace quillo
