#pragma once

#include <functional>
#include <span>

class QPainter;

namespace quillo {

class DocumentState;

/// Paints over a document, in its coordinates.
using CanvasOverlay = std::function<void(QPainter&)>;

/// Outlines the layer that was selected first, unless a tool shows it in its own way, then paints the tools' overlays
/// in their order: the active tool's comes last. The painter's transform is that of the view. Nothing without an open
/// document.
void paintSelectionOutlineOverlay(QPainter& painter, DocumentState& document, std::span<const CanvasOverlay> tools,
                                  bool showsOutline = true);

}  // namespace quillo
