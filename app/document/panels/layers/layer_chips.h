#pragma once

#include "app/document/model/layer_tree.h"
#include "app/ui/view/view.h"

namespace quillo {

class DocumentState;
struct ThemeTokens;

QString layerKindName(LayerKind kind);

/// The letter that tells what kind of layer it is; nothing for a group.
View layerKindChip(const LayerNode& layer, const ThemeTokens& theme);

/// The letters at the end of a layer's row: its kind, and whether it has a mesh and is clipped.
Views layerChips(DocumentState& document, const LayerNode& layer, const ThemeTokens& theme);

/// 0 for the plain rectangle that every layer begins with.
int meshTrianglesOf(const DocumentState& document, int layer);

/// What an image layer is clipped to; empty for all other kinds.
std::vector<int> clipTargetsOf(DocumentState& document, const LayerNode& layer);
/// Their names, joined.
QString layerNames(const DocumentState& document, const std::vector<int>& layers);

}  // namespace quillo
