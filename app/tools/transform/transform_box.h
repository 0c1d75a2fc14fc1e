#pragma once

#include <array>
#include <unordered_map>
#include <vector>

#include <QPointF>
#include <QRectF>

#include "app/base/tool_enums.h"

namespace quillo {

class LiveMeshRecord;
struct EditorContext;

/// The box that is drawn around selected layers, and its handles. Places are in the document unless said otherwise.
class TransformBox {
public:
    /// By TransformHandle; `none` and `move` have no place.
    using Handles = std::array<QPointF, kEnumCount<TransformHandle>>;

    explicit TransformBox(EditorContext& context) : context_(context) {}

    /// Around a rectangle.
    Handles handlePositions(const QRectF& rect) const;
    /// Around one layer, as it is turned and scaled.
    Handles layerHandles(int layer);
    /// The upright box around the layers, where they stand now; null when there are none.
    QRectF boundsOf(const std::vector<int>& layers) const;
    /// Around a layer's mesh, in the layer's own pixels.
    QRectF cachedLayerOutline(int layer);

    /// The handle under a point, or `none`.
    TransformHandle hitHandle(QPointF point, const Handles& handles) const;

private:
    struct Outline {
        std::weak_ptr<const LiveMeshRecord> mesh;
        qint64 version = 0;
        QRectF bounds;
    };

    EditorContext& context_;
    std::unordered_map<int, Outline> outlines_;
};

/// The handle that stays in its place while this one is dragged.
TransformHandle oppositeHandle(TransformHandle handle);

/// Whether a point lies within the four corners.
bool isWithin(const TransformBox::Handles& corners, QPointF point);

}  // namespace quillo
