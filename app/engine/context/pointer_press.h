#pragma once

#include <cstdint>

#include <QPointF>
#include <QTransform>

namespace quillo {

/// A press of the pointer, and what becomes of it: a click until the pointer is `kClickDistance` away. There the drag
/// begins, without a jump, and follows every pixel from then on. When the view moves, what is held stays in its place.
class PointerPress {
public:
    static constexpr double kClickDistance = 4;  // logical pixels of the screen

    enum class Kind : std::uint8_t {
        drag,     // moves something
        outline,  // draws a marquee or a lasso, always up to the pointer itself
        stroke,   // paints at once: never a click
    };

    /// `view` leads from what is shown to the screen.
    explicit PointerPress(QPointF at, const QTransform& view = {}, Kind kind = Kind::drag)
        : kind_(kind), at_(at), last_(at), view_(view) {}

    /// Whether it is a drag by now.
    bool moveTo(QPointF pointer, const QTransform& view = {});
    bool isDrag() const { return isDrag_; }
    /// Where the drag has led, on the screen; a click stays where it was pressed.
    QPointF position(const QTransform& view = {}) const;

private:
    Kind kind_;
    QPointF at_;
    QPointF last_;   // of the pointer
    QPointF shift_;  // from there to the position
    QTransform view_;
    bool isDrag_ = false;
};

}  // namespace quillo
