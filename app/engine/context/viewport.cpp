/*
 * Holds the transform from document to canvas and changes it by fitting, zooming, panning and
 * resizing. These all end in setTransform(), which tells the listeners only of a real change.
 * fitToView() needs a size from setSize() first and does nothing without one.
 */
#include "app/engine/context/viewport.h"

#include <algorithm>
#include <cmath>

namespace quillo {

namespace {

constexpr double kFitMargin = 100;  // both sides together
constexpr double kLargestFit = 5.0;

bool isPositive(QSizeF size) { return size.width() > 0 && size.height() > 0; }

/// What a fitted document may take of a side of the canvas. A small canvas has a small margin.
double roomIn(double side) { return std::max(side - kFitMargin, side * 0.75); }

}  // namespace

void Viewport::setTransform(const QTransform& transform) {
    if (transform_ == transform) return;
    transform_ = transform;
    notifyListeners();
}

// The length of a document unit along x on the canvas, which a rotation doesn't alter.
double Viewport::scale() const { return std::hypot(transform_.m11(), transform_.m12()); }

bool Viewport::toDocument(QPointF canvas, QPointF& document) const {
    bool invertible = false;
    const QTransform inverse = transform_.inverted(&invertible);
    // Otherwise `document` keeps its value.
    if (invertible) document = inverse.map(canvas);
    return invertible;
}

void Viewport::setSize(QSizeF size) {
    if (size == size_) return;
    const QSizeF old = std::exchange(size_, size);
    if (!isPositive(old) || !isPositive(size)) return;
    panBy({(size.width() - old.width()) / 2, (size.height() - old.height()) / 2});
}

void Viewport::fitToView(QSizeF document) {
    if (!isPositive(size_) || !isPositive(document)) return;
    const double scale = std::min({roomIn(size_.width()) / document.width(), roomIn(size_.height()) / document.height(), kLargestFit});
    // QTransform applies the last of these calls first: the document's centre goes to the origin,
    // is scaled, then goes to the canvas centre.
    QTransform transform = QTransform::fromTranslate(size_.width() / 2, size_.height() / 2);
    transform.scale(scale, scale);
    transform.translate(-document.width() / 2, -document.height() / 2);
    setTransform(transform);
}

void Viewport::zoomAt(QPointF canvas, double factor) {
    // The pointer is measured from the outer corner, the transform from inside the rulers.
    const QPointF centre = canvas - QPointF(inset, inset);
    setTransform(transform_ * QTransform::fromTranslate(-centre.x(), -centre.y()) * QTransform::fromScale(factor, factor) *
                 QTransform::fromTranslate(centre.x(), centre.y()));
}

void Viewport::panBy(QPointF delta) { setTransform(transform_ * QTransform::fromTranslate(delta.x(), delta.y())); }

}  // namespace quillo
