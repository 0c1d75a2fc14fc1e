/*
 * Turns pointer positions into a held position: the last pointer plus a shift that absorbs the
 * click distance and changes of the view.
 */
#include "app/engine/context/pointer_press.h"

#include <cmath>

namespace quillo {

bool PointerPress::moveTo(QPointF pointer, const QTransform& view) {
    if (view != view_) {
        // Must come before view_ changes, since position() maps from the old view to the new one.
        shift_ = position(view) - last_;
        view_ = view;
    }
    if (!isDrag_) {
        const QPointF way = pointer - at_;
        const double length = std::hypot(way.x(), way.y());
        if (kind_ != Kind::stroke && length < kClickDistance) return false;
        // A drag that starts at (3, 3) from the press gets the shift (-3, -3).
        isDrag_ = true;
        // In whole pixels: a layer that lies on them stays sharp.
        if (kind_ == Kind::drag) shift_ -= (way * (kClickDistance / length)).toPoint();
    }
    if (kind_ == Kind::outline) shift_ = {};
    last_ = pointer;
    return true;
}

QPointF PointerPress::position(const QTransform& view) const {
    const QPointF position = last_ + shift_;
    return view == view_ ? position : view.map(view_.inverted().map(position));
}

}  // namespace quillo
