#pragma once

#include <optional>
#include <unordered_map>

#include "app/base/change_notifier.h"
#include "app/document/model/layer_looks.h"
#include "app/document/model/layer_tree.h"

namespace quillo {

/// The open layer tree and how its layers look at this moment.
class LayerModel : public ChangeNotifier {
public:
    /// Null while no document is open.
    LayerDocument* document() { return document_ ? &*document_ : nullptr; }
    const LayerDocument* document() const { return document_ ? &*document_ : nullptr; }
    /// Installs a tree, or none. The old one and every look value are gone afterwards.
    void setDocument(std::optional<LayerDocument> document);
    /// Rises whenever another tree was installed.
    int documentRevision() const { return documentRevision_; }

    /// Any layer of the tree, groups included; null when there is none.
    LayerNode* layerNodeById(int id) const;

    /// Puts a layer with what it holds into a group, or at the top level when there is no such group.
    /// An index past the end means the end. A document must be open.
    LayerNode& insertLayer(std::unique_ptr<LayerNode> layer, std::optional<int> parentId, std::size_t index);
    /// Takes a layer with what it holds out of the tree; null when there is none. Look values stay.
    std::unique_ptr<LayerNode> takeLayer(int id);

    /// An id that no layer of this session has had. Ids of removed layers are never given again: undo
    /// may bring them back.
    int newLayerId();

    /// The divisor with which the document's pixels were read.
    int workingResolution() const { return workingResolution_; }
    void setWorkingResolution(int divisor);

    LayerLookNotifiers& looks() { return looks_; }

private:
    void addToIndex(LayerNode& layer);

    std::optional<LayerDocument> document_;
    std::unordered_map<int, LayerNode*> nodesById_;
    LayerLookNotifiers looks_;
    int documentRevision_ = 0;
    int workingResolution_ = 1;
    qint64 nextLayerId_ = 1;
};

}  // namespace quillo
