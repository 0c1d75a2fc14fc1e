/*
 * Owns the open layer tree and keeps an index from id to node beside it. The index holds bare
 * pointers, so each way of changing the tree here updates it before listeners are told. Ids are
 * counted across documents.
 */
#include "app/document/model/layer_model.h"

#include <algorithm>
#include <limits>
#include <stdexcept>

namespace quillo {

void LayerModel::setDocument(std::optional<LayerDocument> document) {
    // The index points into the old tree and is emptied before that tree is destroyed.
    nodesById_.clear();
    looks_.clearAll();
    document_ = std::move(document);
    ++documentRevision_;
    if (document_) {
        forEachLayer(document_->rootLayers, [this](LayerNode& layer) { addToIndex(layer); });
    }
    notifyListeners();
}

LayerNode* LayerModel::layerNodeById(int id) const {
    const auto found = nodesById_.find(id);
    return found == nodesById_.end() ? nullptr : found->second;
}

LayerNode& LayerModel::insertLayer(std::unique_ptr<LayerNode> layer, std::optional<int> parentId, std::size_t index) {
    if (!document_) throw std::logic_error("a layer needs an open document");
    // An id that is unknown or belongs to a layer that isn't a group gives null, and thus the top
    // level.
    auto* parent = parentId ? layerAs<GroupLayer>(layerNodeById(*parentId)) : nullptr;
    LayerList& siblings = parent ? parent->children : document_->rootLayers;
    const auto place = siblings.begin() + std::ptrdiff_t(std::min(index, siblings.size()));
    // The insertion may move the pointers in the list but not the nodes they own, so the index
    // stays valid.
    LayerNode& inserted = **siblings.insert(place, std::move(layer));
    addToIndex(inserted);
    if (const auto* group = layerAs<GroupLayer>(&inserted)) {
        forEachLayer(group->children, [this](LayerNode& child) { addToIndex(child); });
    }
    notifyListeners();
    return inserted;
}

std::unique_ptr<LayerNode> LayerModel::takeLayer(int id) {
    const LayerPlace place = document_ ? findLayer(*document_, id) : LayerPlace();
    if (!place) return nullptr;
    // The node is moved out first; erasing its emptied place then destroys nothing.
    std::unique_ptr<LayerNode> layer = std::move((*place.siblings)[place.index]);
    place.siblings->erase(place.siblings->begin() + std::ptrdiff_t(place.index));
    nodesById_.erase(id);
    if (const auto* group = layerAs<GroupLayer>(layer.get())) {
        forEachLayer(group->children, [this](LayerNode& child) { nodesById_.erase(child.id); });
    }
    notifyListeners();
    return layer;
}

int LayerModel::newLayerId() {
    // The counter has 64 bits, so a layer with the highest int as its id can still raise it by
    // one. The conversion below would no longer fit then.
    if (nextLayerId_ > std::numeric_limits<int>::max()) throw std::length_error("no layer ids are left");
    return int(nextLayerId_++);
}

void LayerModel::setWorkingResolution(int divisor) {
    if (divisor == workingResolution_) return;
    workingResolution_ = divisor;
    notifyListeners();
}

void LayerModel::addToIndex(LayerNode& layer) {
    nodesById_[layer.id] = &layer;
    nextLayerId_ = std::max(nextLayerId_, qint64(layer.id) + 1);
}

}  // namespace quillo
