#pragma once

#include <array>
#include <optional>
#include <vector>

#include <QPointF>
#include <QRectF>

namespace quillo {

/// A grid of smooth curves over a rectangle. Each curve between two nodes has a tangent at either end; a third of it
/// away from the node lies the handle that bends the curve.
class WarpGrid {
public:
    static constexpr int kFewest = 3;
    static constexpr int kMost = 8;

    WarpGrid() = default;
    /// At rest: evaluatePoint() gives every place of the box as it is.
    WarpGrid(const QRectF& box, int rows, int columns);

    int rows() const { return rows_; }
    int columns() const { return columns_; }
    const QPointF& node(int row, int column) const { return nodes_[std::size_t(row * columns_ + column)]; }

    /// Where the grid takes a place of its box, given as shares of width and height.
    QPointF evaluatePoint(double u, double v) const;

    struct Handle {
        enum class Kind { Node, RowTangent, ColumnTangent };
        Kind kind = Kind::Node;
        int row = 0;
        int column = 0;
        int end = 0;  // of a curve to the right or downwards: 0 at this node, 1 at the next one

        friend bool operator==(const Handle&, const Handle&) = default;
    };
    /// Tangents first, as they are picked.
    std::vector<Handle> handles() const;
    QPointF placeOf(const Handle& handle) const;
    /// The node that a tangent's handle hangs on.
    QPointF anchorOf(const Handle& handle) const;
    /// A node takes its tangents along.
    void moveTo(const Handle& handle, QPointF place);

private:
    using Tangents = std::array<QPointF, 2>;
    Tangents& rowTangents(int row, int column) { return rowTangents_[std::size_t(row * (columns_ - 1) + column)]; }
    Tangents& columnTangents(int row, int column) { return columnTangents_[std::size_t(row * columns_ + column)]; }
    const Tangents& rowTangents(int row, int column) const { return const_cast<WarpGrid*>(this)->rowTangents(row, column); }
    const Tangents& columnTangents(int row, int column) const {
        return const_cast<WarpGrid*>(this)->columnTangents(row, column);
    }

    int rows_ = 0;
    int columns_ = 0;
    std::vector<QPointF> nodes_;
    std::vector<Tangents> rowTangents_;     // of the curve from each node to the next one in its row
    std::vector<Tangents> columnTangents_;  // and in its column
};

}  // namespace quillo
