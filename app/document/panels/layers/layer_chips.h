#pragma once

#include "app/document/model/layer_tree.h"
#include "app/ui/view/view.h"

namespace quillo {

class DocumentState;
struct ThemeTokens;

QString layerKindName(LayerKind kind);

/// The letter that tells what kind of layer it is; nothing for a group.
View layerKindChip(const LayerNode& layer, const ThemeTokens& theme);

/// The names of these layers, joined.
QString layerNames(const DocumentState& document, const std::vector<int>& layers);

}  // namespace quillo
