/*
 * Turns a set of outlines into one mesh that surrounds them. The outlines are painted white into a
 * bitmap, the bitmap goes to the adaptive mesher, and the vertices that come back in raster pixels
 * are converted to document pixels. A Silhouette carries the scale and the corner from the
 * painting to the final placement, so lengths are converted by the same numbers in both
 * directions. Painting and meshing run in the background, and the caller gets nothing when the
 * outlines have no area or the mesher finds no shape.
 */
#include "app/rig/mesh/hugging_mesh.h"

#include <algorithm>
#include <cmath>

#include <QImage>
#include <QPainter>

#include "app/base/background.h"
#include "app/base/log.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_outline.h"

namespace quillo {

namespace {

constexpr double kMostRasterPixels = 1024;  // along the longer side

/// The outlines filled, with room around them for the mesh's border.
struct Silhouette {
    QImage raster;
    QPointF topLeft;   // in the document
    QSizeF size;       // in document pixels
    double scale = 0;  // raster pixels in a document pixel
};

// The bounds need a positive size, because the scale is a division by the longer side. Small
// drawings are enlarged to the full raster as well.
Silhouette paintSilhouette(const std::vector<QPainterPath>& outlines, const QRectF& bounds) {
    constexpr double kMargin = 0.15;
    // The margin comes from the longer side and goes on all four. Bounds of 200 by 100 get 30 each
    // way, so the area is 260 by 160, the scale about 3.94 and the raster 1024 by 631.
    const double margin = kMargin * std::max(bounds.width(), bounds.height());
    const QRectF area = bounds.adjusted(-margin, -margin, margin, margin);
    const double scale = kMostRasterPixels / std::max(area.width(), area.height());
    const auto pixels = [&](double length) {
        // Rounding in the multiplication can push the longer side just above the limit, and ceil
        // would then give one pixel too many.
        return int(std::clamp(std::ceil(length * scale), 1.0, kMostRasterPixels));
    };

    QImage raster(pixels(area.width()), pixels(area.height()), QImage::Format_RGBA8888_Premultiplied);
    if (raster.isNull()) throw std::bad_alloc();
    raster.fill(Qt::transparent);
    QPainter painter(&raster);
    painter.setRenderHint(QPainter::Antialiasing);
    // The painter applies the later transform to the points first: they move to the corner in
    // document pixels and are scaled after that. Swapped, the shift would be in raster pixels.
    painter.scale(scale, scale);
    painter.translate(-area.topLeft());
    // Each outline is a copy, since its fill rule is changed. They are filled one by one, so where
    // two layers overlap the white areas simply unite.
    for (QPainterPath outline : outlines) {
        outline.setFillRule(Qt::WindingFill);  // where a bent mesh lies over itself there is no hole
        painter.fillPath(outline, Qt::white);
    }
    painter.end();
    return {std::move(raster), area.topLeft(), area.size(), scale};
}

AdaptiveMeshJob jobFor(const Silhouette& silhouette, const MeshSpacing& spacing) {
    const QImage& raster = silhouette.raster;
    // Document lengths become raster lengths here. The result also serves as the lower limit of
    // maxSpacing below; as it is at most 200, that clamp keeps its limits in order.
    const double minSpacing = std::clamp(spacing.minSpacing * silhouette.scale, 1.0, 200.0);
    // The bytes are copied, so the job does not depend on the raster's lifetime. With four bytes
    // to a pixel the rows have no filler between them, and width and height describe the buffer
    // completely.
    return {.rgba = QByteArray(reinterpret_cast<const char*>(raster.constBits()), raster.sizeInBytes()),
            .width = raster.width(),
            .height = raster.height(),
            .padding = int(std::clamp(std::round(spacing.padding * silhouette.scale), 1.0, 64.0)),
            .minSpacing = minSpacing,
            .maxSpacing = std::clamp(spacing.maxSpacing * silhouette.scale, minSpacing, 600.0),
            .followEdge = true,
            .scale = 1};
}

/// Layers stand at whole pixels, so the mesh takes up what remains.
HuggingMesh placeMesh(AdaptiveMeshResult result, const Silhouette& silhouette) {
    // Rounding goes to the nearest pixel, so the remainder can be negative. A corner at 10.7
    // becomes 11 with a rest of -0.3, and a vertex 100 document pixels into the raster is stored
    // as 99.7, which is still 110.7 in the document.
    HuggingMesh mesh{.topLeft = silhouette.topLeft.toPoint(),
                     .width = int(std::ceil(silhouette.size.width())),
                     .height = int(std::ceil(silhouette.size.height())),
                     .vertices = std::move(result.vertices),
                     .indices = {result.indices.begin(), result.indices.end()},
                     .boundary = std::move(result.boundary)};
    const QPointF rest = silhouette.topLeft - mesh.topLeft;
    for (std::size_t i = 0; i + 1 < mesh.vertices.size(); i += 2) {
        mesh.vertices[i] = float(mesh.vertices[i] / silhouette.scale + rest.x());
        mesh.vertices[i + 1] = float(mesh.vertices[i + 1] / silhouette.scale + rest.y());
    }
    return mesh;
}

}  // namespace

std::vector<QPainterPath> layerOutlines(DocumentState& document, const std::vector<int>& layers) {
    std::vector<QPainterPath> outlines;
    for (const int layer : layers) {
        const LayerNode* node = document.layers.layerNodeById(layer);
        const auto mesh = document.meshes.of(layer);
        // Such layers are passed over, so the result can be shorter than the list of ids and its
        // places do not match it.
        if (!node || !mesh || mesh->restVertices().empty()) continue;
        QPainterPath outline = layerOutlinePath(*node, mesh->restVertices());
        if (!outline.isEmpty()) outlines.push_back(outline.translated(document.layers.looks().offsetOf(layer).value()));
    }
    return outlines;
}

QRectF boundsOf(const std::vector<QPainterPath>& outlines) {
    // Uniting with a null rectangle gives the other one, so the first outline sets the bounds and
    // an empty list leaves them without size.
    QRectF bounds;
    for (const QPainterPath& outline : outlines) bounds |= outline.boundingRect();
    return bounds;
}

Task<std::optional<HuggingMesh>> buildHuggingPoseMesh(const EngineWorkerService& workers,
                                                      std::vector<QPainterPath> outlines, MeshSpacing spacing) {
    const QRectF bounds = boundsOf(outlines);
    // This also catches an empty list of outlines, and it keeps the division in paintSilhouette
    // from meeting a zero.
    if (bounds.width() <= 0 || bounds.height() <= 0) co_return std::nullopt;
    const Silhouette silhouette = co_await runInBackground(paintSilhouette, std::move(outlines), bounds);
    AdaptiveMeshJob job = jobFor(silhouette, spacing);
    std::optional<AdaptiveMeshResult> result = co_await runAdaptiveMeshJobInBackground(workers, std::move(job));
    const QString component = QStringLiteral("[PoseLayerMesh]");
    if (!result) {
        logLine(component, "native adaptive mesh returned null (empty silhouette?)");
        co_return std::nullopt;
    }
    // HuggingMesh keeps its indices in 16 bits, so the count has to be checked before placeMesh
    // copies them.
    if (result->vertexCount() > kMostMeshVertices) throw MeshTooFineError(result->vertexCount());
    logLine(component + QStringLiteral(" native mesh"),
            QStringLiteral("%1 verts, %2 tris, %3 boundary pts (raster %4x%5, scale %6)")
                .arg(result->vertexCount())
                .arg(result->indices.size() / 3)
                .arg(result->boundary.size())
                .arg(silhouette.raster.width())
                .arg(silhouette.raster.height())
                .arg(silhouette.scale));
    co_return placeMesh(std::move(*result), silhouette);
}

}  // namespace quillo
