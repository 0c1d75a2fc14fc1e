#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include <QPainterPath>
#include <QPoint>

#include "app/base/task.h"
#include "app/rig/mesh/adaptive_mesh.h"

namespace quillo {

class DocumentState;
class EngineWorkerService;

/// A mesh around the silhouette of several layers.
struct HuggingMesh {
    QPoint topLeft{};  // in the document
    int width = 0;
    int height = 0;
    std::vector<float> vertices{};  // from the top left corner
    std::vector<std::uint16_t> indices{};
    std::vector<int> boundary{};
};

/// The outlines of those of the layers that have a mesh, as they were drawn, in the document.
std::vector<QPainterPath> layerOutlines(DocumentState& document, const std::vector<int>& layers);
/// Around all of them.
QRectF boundsOf(const std::vector<QPainterPath>& outlines);

/// None when the outlines enclose nothing. `spacing` is in document pixels. Throws MeshTooFineError.
Task<std::optional<HuggingMesh>> buildHuggingPoseMesh(const EngineWorkerService& workers,
                                                      std::vector<QPainterPath> outlines, MeshSpacing spacing);

}  // namespace quillo
