/*
 * Computes a smooth surface over a box from nodes and the tangents between them. A place is first
 * assigned to a cell and a share within it, then the cell's four nodes and the eight tangents
 * along its sides are blended with Hermite weights. Tangents are stored as vectors relative to
 * their nodes; placeOf() and moveTo() convert between them and the handles on the canvas and must
 * stay inverse to each other.
 */
#include "app/tools/lattice/warp_grid.h"

#include <algorithm>
#include <cmath>

namespace quillo {

namespace {

/// The cubic Hermite basis at one place.
struct Hermite {
    // At 0 only `start` is 1 and the rest are 0, at 1 only `end` is, so the surface passes through
    // its nodes. Halfway the weights are 0.5, 0.5, 0.125 and -0.125.
    double start, end, startTangent, endTangent;
    explicit Hermite(double x)
        : start(2 * x * x * x - 3 * x * x + 1),
          end(-2 * x * x * x + 3 * x * x),
          startTangent(x * x * x - 2 * x * x + x),
          endTangent(x * x * x - x * x) {}
};

// The cell between two lines that a position from 0 to 1 falls in, and how far into it. Of three
// lines, 0.75 gives cell 1 with share 0.5. Position 1 gives cell 1 with share 1, since there is no
// cell after the last line.
struct Cell {
    int index;
    double share;
    Cell(double position, int lines) {
        const double at = std::clamp(position, 0.0, 1.0) * (lines - 1);
        index = std::clamp(int(std::floor(at)), 0, lines - 2);
        share = std::clamp(at - index, 0.0, 1.0);
    }
};

}  // namespace

WarpGrid::WarpGrid(const QRectF& box, int rows, int columns)
    : rows_(std::clamp(rows, kFewest, kMost)), columns_(std::clamp(columns, kFewest, kMost)) {
    // The clamp above leaves at least three lines each way, so neither divisor is zero.
    const QPointF right(box.width() / (columns_ - 1), 0), down(0, box.height() / (rows_ - 1));
    for (int row = 0; row < rows_; ++row)
        for (int column = 0; column < columns_; ++column) nodes_.push_back(box.topLeft() + column * right + row * down);
    // A tangent as long as the gap between nodes makes the curve straight and even: the weights of
    // `end` and both tangents add up to the share itself.
    rowTangents_.assign(std::size_t(rows_ * (columns_ - 1)), {right, right});
    columnTangents_.assign(std::size_t((rows_ - 1) * columns_), {down, down});
}

QPointF WarpGrid::evaluatePoint(double u, double v) const {
    const Cell across(u, columns_), along(v, rows_);
    const int c = across.index, r = along.index;
    const Hermite s(across.share), t(along.share);
    // Neighbouring cells share the nodes and tangents of their common side, so the surface has no
    // gap there.
    const auto& [a0, a1] = rowTangents(r, c);
    const auto& [b0, b1] = rowTangents(r + 1, c);
    const auto& [c0, c1] = columnTangents(r, c);
    const auto& [d0, d1] = columnTangents(r, c + 1);
    return node(r, c) * (s.start * t.start) + node(r, c + 1) * (s.end * t.start) + node(r + 1, c) * (s.start * t.end) +
           node(r + 1, c + 1) * (s.end * t.end) +  //
           a0 * (s.startTangent * t.start) + a1 * (s.endTangent * t.start) + b0 * (s.startTangent * t.end) +
           b1 * (s.endTangent * t.end) +  //
           c0 * (s.start * t.startTangent) + c1 * (s.start * t.endTangent) + d0 * (s.end * t.startTangent) +
           d1 * (s.end * t.endTangent);
}

std::vector<WarpGrid::Handle> WarpGrid::handles() const {
    using enum Handle::Kind;
    std::vector<Handle> all;
    for (int row = 0; row < rows_; ++row)
        for (int column = 0; column + 1 < columns_; ++column)
            for (const int end : {0, 1}) all.push_back({RowTangent, row, column, end});
    for (int row = 0; row + 1 < rows_; ++row)
        for (int column = 0; column < columns_; ++column)
            for (const int end : {0, 1}) all.push_back({ColumnTangent, row, column, end});
    // Nodes come last so that a tangent's handle lying close to its node can still be gripped.
    for (int row = 0; row < rows_; ++row)
        for (int column = 0; column < columns_; ++column) all.push_back({Node, row, column});
    return all;
}

QPointF WarpGrid::anchorOf(const Handle& handle) const {
    const bool alongRow = handle.kind == Handle::Kind::RowTangent, alongColumn = handle.kind == Handle::Kind::ColumnTangent;
    // Only a tangent at end 1 hangs on the next node, one column on for a row and one row on for a
    // column.
    return node(handle.row + (alongColumn ? handle.end : 0), handle.column + (alongRow ? handle.end : 0));
}

QPointF WarpGrid::placeOf(const Handle& handle) const {
    if (handle.kind == Handle::Kind::Node) return anchorOf(handle);
    const Tangents& tangents = handle.kind == Handle::Kind::RowTangent ? rowTangents(handle.row, handle.column)
                                                                       : columnTangents(handle.row, handle.column);
    // Both tangents point along the curve, so the handle at its end lies backwards from the node.
    // With nodes at 0 and 30 and tangents of 30, the handles are at 10 and 20.
    const QPointF third = tangents[std::size_t(handle.end)] / 3;
    return handle.end == 0 ? anchorOf(handle) + third : anchorOf(handle) - third;
}

void WarpGrid::moveTo(const Handle& handle, QPointF place) {
    if (handle.kind == Handle::Kind::Node) {
        nodes_[std::size_t(handle.row * columns_ + handle.column)] = place;
        return;
    }
    Tangents& tangents = handle.kind == Handle::Kind::RowTangent ? rowTangents(handle.row, handle.column)
                                                                 : columnTangents(handle.row, handle.column);
    const QPointF anchor = anchorOf(handle);
    // Undoes the third and the sign of placeOf(): dragging the handle at 10 to 12 makes the
    // tangent 36.
    tangents[std::size_t(handle.end)] = 3 * (handle.end == 0 ? place - anchor : anchor - place);
}

}  // namespace quillo
