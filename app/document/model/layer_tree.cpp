/*
 * Turns the layer tree into JSON and back, maps a layer's points to the document, and finds layers
 * by id or by their having pixels. Reading goes from LayerDocument::fromJson through readLayers to
 * layerNodeFromJson, which calls readLayers again for a group's children; writing recurses through
 * toJson and writeKind. Scale, rotation and mesh padding are left out when they equal the defaults
 * that reading fills in, so both sides must change together.
 */
#include "app/document/model/layer_tree.h"

#include <cmath>

#include <QPainterPath>

#include "app/base/json_record.h"
#include "app/document/model/layer_outline.h"

namespace quillo {

namespace {

// Adds what only one kind has. An image gets no flag of its own, which is why layerNodeFromJson
// takes a layer without any kind flag for an image.
void writeKind(const LayerNode& node, Json& json) {
    if (const auto* unified = layerAs<UnifiedImageLayer>(&node)) {
        json["isUnifiedImage"] = true;
        Json& members = json["memberLayerIds"] = Json::array();
        for (const int id : unified->memberLayerIds) members.push_back(id);
    } else if (node.kind() == LayerKind::pose) {
        json["isPose"] = true;
    } else if (const auto* group = layerAs<GroupLayer>(&node)) {
        json["isGroup"] = true;
        Json& children = json["children"] = Json::array();
        for (const auto& child : group->children) children.push_back(child->toJson());
    } else if (const auto* image = layerAs<ImageLayer>(&node)) {
        json["hasPixelData"] = image->hasPixelData;
        json["blendMode"] = image->blend;
    }
}

// Fields read without a fallback are required, and a missing or mistyped one throws. The fields
// read with numberOr fall back to their default instead, even when the value is there but is not a
// number.
LayerFields readFields(const JsonRecord& record) {
    LayerFields fields;
    fields.id = record.get<int>("id");
    fields.name = record.get<QString>("name");
    fields.width = record.get<int>("width");
    fields.height = record.get<int>("height");
    fields.x = record.get<int>("x");
    fields.y = record.get<int>("y");
    fields.opacity = record.get<double>("opacity");
    fields.isVisible = record.get<bool>("isVisible");
    fields.downsampleFactor = record.get<int>("downsampleFactor", 1);
    fields.boundaryIndices = record.find<std::vector<int>>("boundaryIndices");
    fields.scale = record.numberOr("scale", 1.0);
    // Left absent unless it is a number, so that verticalScale keeps following scale.
    if (const Json* scaleY = record.value("scaleY"); scaleY && scaleY->is_number()) fields.scaleY = scaleY->get<double>();
    fields.rotation = record.numberOr("rotation", 0.0);
    fields.meshPadding = record.numberOr("meshPadding", 32.0);
    return fields;
}

LayerList readLayers(const Json& list) {
    LayerList layers;
    layers.reserve(list.size());
    for (const Json& layer : list) layers.push_back(layerNodeFromJson(layer));
    return layers;
}

void collectPixelLayers(const LayerList& layers, bool onlyVisible, std::vector<ImageLayer*>& found) {
    for (const auto& layer : layers) {
        // Skipping a hidden group here also skips its visible children, since the recursion never
        // enters it.
        if (onlyVisible && !layer->isVisible) continue;
        if (const auto* group = layerAs<GroupLayer>(layer.get())) {
            collectPixelLayers(group->children, onlyVisible, found);
        } else if (auto* image = layerAs<ImageLayer>(layer.get()); image && image->hasPixelData) {
            found.push_back(image);
        }
    }
}

// Depth-first search that returns the first layer with the id. The place points into the live
// tree, so adding or removing siblings can make its index wrong, and destroying the parent group
// leaves its pointers dangling.
LayerPlace findIn(LayerList& siblings, GroupLayer* parent, int id) {
    for (std::size_t i = 0; i < siblings.size(); ++i) {
        if (siblings[i]->id == id) return {&siblings, i, parent};
        if (auto* group = layerAs<GroupLayer>(siblings[i].get()))
            if (const LayerPlace place = findIn(group->children, group, id)) return place;
    }
    return {};
}

}  // namespace

LayerNode::LayerNode(LayerKind kind, LayerFields fields) : LayerFields(std::move(fields)), kind_(kind) {}
// Defined here because deleting the outline needs the complete QPainterPath, which the header only
// declares.
LayerNode::~LayerNode() = default;

LayerBlendMode LayerNode::blendMode() const {
    const auto* image = layerAs<ImageLayer>(this);
    return image ? image->blend : LayerBlendMode::normal;
}

QPointF LayerNode::toDocument(QPointF point) const {
    const double cosine = std::cos(rotation);
    const double sine = std::sin(rotation);
    // Scaling comes before the turn, so each scale acts along the layer's own axes. With scale 2,
    // vertical scale 3, a quarter turn and the corner at (100, 50), the point (1, 1) becomes (2,
    // 3) and then lands at (97, 52).
    const double u = point.x() * scale;
    const double v = point.y() * verticalScale();
    return {x + cosine * u - sine * v, y + sine * u + cosine * v};
}

const QPainterPath* LayerNode::outline() const {
    // Pending vertices are turned into a path once and then dropped; later calls return the stored
    // path. It is built from the node as it is at this call, so a later move or turn shows only
    // after setOutlineVertices is called again. Replacing the path deletes the old one, so callers
    // must not hold the pointer across such a change.
    if (newOutlineVertices_) {
        outline_ = std::make_unique<const QPainterPath>(layerOutlinePath(*this, *newOutlineVertices_));
        newOutlineVertices_.reset();
    }
    return outline_.get();
}

void LayerNode::setOutlineVertices(std::vector<float> vertices) { newOutlineVertices_ = std::move(vertices); }

Json LayerNode::toJson() const {
    Json json = {
        {"id", id},
        {"name", name},
        {"width", width},
        {"height", height},
        {"x", x},
        {"y", y},
        {"opacity", opacity},
        {"isVisible", isVisible},
        {"downsampleFactor", downsampleFactor},
    };
    if (scale != 1.0) json["scale"] = scale;
    // A vertical scale equal to scale is dropped: 2 and 2 write only scale, and the layer reads
    // back with scaleY absent, which gives the same size.
    if (scaleY && *scaleY != scale) json["scaleY"] = *scaleY;
    if (rotation != 0.0) json["rotation"] = rotation;
    if (meshPadding != 32.0) json["meshPadding"] = meshPadding;
    if (boundaryIndices) json["boundaryIndices"] = *boundaryIndices;
    writeKind(*this, json);
    return json;
}

std::unique_ptr<LayerNode> layerNodeFromJson(const Json& json) {
    const JsonRecord record(json);
    // The order of these checks decides when a record carries several flags: group wins over pose,
    // and pose over unified image.
    if (record.get<bool>("isGroup", false)) {
        return std::make_unique<GroupLayer>(readFields(record), readLayers(record.list("children")));
    }
    if (record.get<bool>("isPose", false)) return std::make_unique<PoseLayerNode>(readFields(record));
    if (record.get<bool>("isUnifiedImage", false)) {
        const auto members = record.get<std::vector<int>>("memberLayerIds", {});
        // The set drops repeated ids and keeps the first of each, so [4, 2, 4] becomes 4, 2.
        return std::make_unique<UnifiedImageLayer>(readFields(record),
                                                   OrderedSet<int>(members.begin(), members.end()));
    }
    // An unknown blend mode name becomes normal instead of failing the whole document.
    return std::make_unique<ImageLayer>(readFields(record), record.get<bool>("hasPixelData", false),
                                        record.choice("blendMode", LayerBlendMode::normal));
}

LayerDocument LayerDocument::fromJson(const Json& json) {
    const JsonRecord record(json);
    LayerDocument document;
    document.width = record.get<int>("width");
    document.height = record.get<int>("height");
    document.rootLayers = readLayers(record.list("rootLayers"));
    return document;
}

Json documentToJson(const LayerDocument& document) {
    Json roots = Json::array();
    for (const auto& layer : document.rootLayers) roots.push_back(layer->toJson());
    return {{"width", document.width}, {"height", document.height}, {"rootLayers", std::move(roots)}};
}

std::vector<ImageLayer*> pixelLayers(const LayerList& layers) {
    std::vector<ImageLayer*> found;
    collectPixelLayers(layers, false, found);
    return found;
}

std::vector<ImageLayer*> visiblePixelLayers(const LayerList& layers) {
    std::vector<ImageLayer*> found;
    collectPixelLayers(layers, true, found);
    return found;
}

LayerPlace findLayer(LayerDocument& document, int id) { return findIn(document.rootLayers, nullptr, id); }

}  // namespace quillo
