#pragma once

#include <array>
#include <set>
#include <vector>

#include <QPointF>
#include <QString>

#include "app/base/json_fwd.h"

namespace quillo {

/// Point indices. An edge joins its first two entries; others that a file holds are kept with it.
using CageEdge = std::vector<int>;
using CageTriangle = std::array<int, 3>;

/// The deformation cage of a layer: a small graph of control points over its art. Moving the points by
/// their control deltas deforms the layer. Those deltas are what is shown: frames of the rig write them.
/// What the artist made lies beside them, in the own deltas, and that is what files hold.
///
/// There is always one delta of each kind and one handle id per point. To edit a stored cage, copy it, change the
/// copy and give it to MeshStore::putCage.
class Cage {
public:
    /// Deltas that don't fit the points, like the default, leave the cage at rest.
    Cage(QString id, int layerId, std::vector<QPointF> controlPoints, std::vector<CageEdge> edges,
         std::set<int> breakpoints, std::vector<CageTriangle> cdtTriangles, std::vector<QPointF> controlDeltas = {});

    const QString& id() const { return id_; }
    int layerId() const { return layerId_; }
    const std::vector<QPointF>& controlPoints() const { return controlPoints_; }  // at rest, in the layer's pixels
    const std::vector<QPointF>& controlDeltas() const { return controlDeltas_; }
    const std::vector<QPointF>& ownDeltas() const { return ownDeltas_; }
    const std::vector<CageEdge>& edges() const { return edges_; }
    const std::set<int>& breakpoints() const { return breakpoints_; }              // corners of the outline
    const std::vector<CageTriangle>& cdtTriangles() const { return cdtTriangles_; }
    const std::vector<int>& handleIds() const { return handleIds_; }  // name the points across insertions and deletions
    int pointCount() const { return int(controlPoints_.size()); }

    /// Whether an edge joins two different points of this cage. Only such edges count in loops, degrees and faces.
    bool isValidEdge(const CageEdge& edge) const;
    std::vector<std::array<int, 2>> validEdges() const;

    /// Where the point stands now: its rest point and its delta.
    QPointF deformedPoint(int index) const { return controlPoints_[index] + controlDeltas_[index]; }
    bool isAtRest() const;
    /// The cage as the artist has it, without what is only shown.
    Cage asKept() const {
        Cage kept = *this;
        kept.controlDeltas_ = ownDeltas_;
        return kept;
    }

    int indexOfHandle(int handleId) const;  // -1 when absent
    int maxHandleId() const;                // -1 for a cage without points

    // Each of them leaves the other one alone. False, and no change, for a list of another length than the points.
    bool setControlDeltas(std::vector<QPointF> deltas);
    bool setOwnDeltas(std::vector<QPointF> deltas);

    /// False, and no change, unless there is one distinct, non-negative id per point.
    bool setHandleIds(std::vector<int> ids);

    /// An id for a point about to be inserted. It is used up even when no point takes it.
    int allocateHandleId();

    /// Gives the cage another shape, at rest. Handle ids that setHandleIds would refuse are replaced by new ones.
    void setShape(std::vector<QPointF> controlPoints, std::vector<CageEdge> edges, std::set<int> breakpoints,
                  std::vector<CageTriangle> cdtTriangles, std::vector<int> handleIds);

    /// Makes a point a corner, or no longer one.
    void toggleBreakpoint(int index);

    Json toJson() const;

    /// Throws JsonError for a record without one of its required fields.
    static Cage fromJson(const Json& json);

    bool operator==(const Cage&) const = default;

private:
    QString id_;
    int layerId_ = 0;
    std::vector<QPointF> controlPoints_;
    std::vector<CageEdge> edges_;
    std::set<int> breakpoints_;
    std::vector<CageTriangle> cdtTriangles_;
    std::vector<QPointF> controlDeltas_;
    std::vector<QPointF> ownDeltas_;
    std::vector<int> handleIds_;
    int nextHandleId_ = 0;
};

}  // namespace quillo
