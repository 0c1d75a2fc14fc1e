#pragma once

#include <unordered_map>

#include <QImage>

#include "app/document/model/layer_tree.h"
#include "app/engine/bindings/engine_bindings.h"

namespace quillo {

/// The layers and pictures of a runtime model that no editor stands behind, made from the model itself.
struct BareModel {
    LayerDocument document{};
    std::unordered_map<int, LayerNode*> layers{};
    std::unordered_map<int, QImage> pictures{};  // premultiplied
    /// Normals and depth of a layer in its place in the document, which is reduced to 512 pixels at most;
    /// straight alpha.
    std::unordered_map<int, QImage> bakedPictures{};
};

BareModel readBareModel(const CoreBindings& core, CoreModel* model);

}  // namespace quillo
