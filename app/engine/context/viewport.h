#pragma once

#include <QPointF>
#include <QSizeF>
#include <QTransform>

#include "app/base/change_notifier.h"

namespace quillo {

/// Where the document stands on the canvas. Canvas points are logical pixels of the canvas box.
class Viewport : public ChangeNotifier {
public:
    /// From document to canvas coordinates.
    const QTransform& transform() const { return transform_; }
    void setTransform(const QTransform& transform);
    /// Canvas pixels per document pixel.
    double scale() const;

    /// The document point under a canvas point; none while the view can't be inverted.
    bool toDocument(QPointF canvas, QPointF& document) const;

    /// (0, 0) before the first layout.
    QSizeF size() const { return size_; }
    /// Keeps the content in its place relative to the centre.
    void setSize(QSizeF size);
    void fitToView(QSizeF document);
    void zoomAt(QPointF canvas, double factor);
    void panBy(QPointF delta);

    /// Kept free on the left and the top of the canvas, for the rulers.
    double inset = 28.0;
    /// Whether the open document was fitted to the view once.
    bool fitted = false;

private:
    QTransform transform_;
    QSizeF size_{0, 0};
};

}  // namespace quillo
