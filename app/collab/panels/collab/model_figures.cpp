/*
 * Describes a stage item in one line: counts of its layers, the area its meshes cover, and the
 * last error of its core. One walk over the layer tree gathers the numbers, asking the item's
 * source for the present state of each layer. Counting and measuring have conditions of their own,
 * so a layer can be counted without adding to the area.
 */
#include "app/collab/panels/collab/model_figures.h"

#include <cmath>

#include "app/document/model/layer_tree.h"
#include "app/document/model/live_mesh.h"
#include "app/engine/session/live_model_session.h"
#include "app/l10n/common_messages.h"
#include "app/stage/scene/stage_item.h"

namespace quillo {

namespace {

/// Where a layer's mesh lies in the document.
QRectF drawnRect(const LayerNode& layer, QPointF offset, const LiveMeshRecord& mesh) {
    // The list holds x and y in turn; a lone number at the end is skipped.
    const std::vector<float>& points = mesh.vertices();
    QRectF rect;
    for (std::size_t i = 0; i + 1 < points.size(); i += 2) {
        const QPointF at = layer.toDocument({points[i], points[i + 1]}) + offset;
        // The first point starts the rect, since growing from an empty one would pull the origin
        // in. Document points (10, 20) and (30, 5) give 10..30 × 5..20.
        if (i == 0) rect = QRectF(at, at);
        rect.setCoords(std::min(rect.left(), at.x()), std::min(rect.top(), at.y()), std::max(rect.right(), at.x()),
                       std::max(rect.bottom(), at.y()));
    }
    return rect;
}

}  // namespace

QString modelFigures(const StageItem& item) {
    LayerViewSource* const source = item.source();
    const LayerDocument* const tree = item.layerTree();
    if (!source || !tree) return commonMessages().notLoaded();
    int layers = 0, textured = 0, meshed = 0, visible = 0;
    std::optional<QRectF> drawn;
    forEachLayer(tree->rootLayers, [&](const LayerNode& layer) {
        // Leaves the callback for this group alone, so groups don't enter the counts.
        if (layer.kind() == LayerKind::group) return;
        const bool isShown = source->layerFlag(layer.id, layer.isVisible).value();
        const auto mesh = source->mesh(layer.id);
        const QImage* const image = source->layerImage(layer.id);
        ++layers;
        // Adds 0 or 1. An image without pixels counts as no texture.
        textured += image && !image->isNull();
        meshed += mesh != nullptr;
        // Opacity matters for this count but not for the area below: a shown layer at opacity 0
        // isn't visible here, yet its mesh still widens the area.
        visible += isShown && source->layerOpacity(layer.id).value() > 0;
        if (!mesh || !isShown || mesh->vertices().empty()) return;
        const QRectF rect = drawnRect(layer, source->layerOffset(layer.id).value(), *mesh);
        // Joined by corners, because QRectF::united() passes over a rect without width and height
        // and would lose a mesh that has shrunk to a point. Spans 0..10 and 5..30 become 0..30.
        drawn = drawn
                    ? QRectF(QPointF(std::min(drawn->left(), rect.left()), std::min(drawn->top(), rect.top())),
                             QPointF(std::max(drawn->right(), rect.right()), std::max(drawn->bottom(), rect.bottom())))
                    : rect;
    });
    QString text = QStringLiteral("%1 layers · %2 textured · %3 meshed · %4 visible")
                       .arg(layers)
                       .arg(textured)
                       .arg(meshed)
                       .arg(visible);
    // Stays empty when no shown layer has vertices; the text then goes without an area.
    if (drawn)
        text += QStringLiteral(" · draws %1..%2 × %3..%4 in %5×%6")
                    .arg(std::lround(drawn->left()))
                    .arg(std::lround(drawn->right()))
                    .arg(std::lround(drawn->top()))
                    .arg(std::lround(drawn->bottom()))
                    .arg(tree->width)
                    .arg(tree->height);
    // Other kinds of items, and runtime items without a model, have no core to ask.
    if (const auto* const rig = dynamic_cast<const StageRuntimeItem*>(&item); rig && rig->model())
        if (const QString error = QString::fromUtf8(rig->model()->core().Core_LastError(rig->model()->model()));
            !error.isEmpty())
            text += QStringLiteral(" · core: ") + error;
    return text;
}

}  // namespace quillo
