#pragma once

#include <optional>

#include "app/stage/scene/item_transform.h"

class QPainter;

namespace quillo {

struct ThemeTokens;

enum class StageHandle : std::uint8_t { topLeft, topRight, bottomRight, bottomLeft, rotate };

/// The box around the selected item, in logical pixels of the view. Its lines lie on whole pixels of the screen.
class StageTransformBox {
public:
    /// `toView` leads from the stage to the view, without turns. `pixelRatio` is the screen's.
    StageTransformBox(const StageItemTransform& item, const QTransform& toView, double pixelRatio, const ThemeTokens& theme);

    std::optional<StageHandle> handleAt(QPointF point) const;
    void paint(QPainter& painter, const ThemeTokens& theme) const;

    const QRectF& frame() const { return frame_; }  // before it is turned
    double handleSize() const { return handle_; }
    double stroke() const { return stroke_; }

private:
    QRectF rectOf(StageHandle handle) const;

    double rot_;
    QRectF frame_;
    double handle_;
    double stroke_;
};

/// The item after a handle was dragged from `from` to `to`, both points of the stage.
StageItemTransform draggedHandle(StageItemTransform start, StageHandle handle, QPointF from, QPointF to);

}  // namespace quillo
