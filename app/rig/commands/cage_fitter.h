#pragma once

#include <optional>
#include <span>
#include <vector>

#include <QPointF>

namespace quillo {

class Cage;

/// How well a cage reproduces the vertices that it was fitted to, in pixels.
struct FitReport {
    double rmsError = 0;
    double maxError = 0;
    int uncoveredCount = 0;   // vertices that no control point moves
    double uncoveredMax = 0;  // the farthest that one of those was to move

    friend bool operator==(const FitReport&, const FitReport&) = default;
};

/// What edits of a cage ask of the engine: how the art follows a cage, and back. Lists of vertices are
/// flat x, y pairs in the layer's pixels.
class CageFitter {
public:
    virtual ~CageFitter() = default;

    /// Gets the layer ready for the cage, which takes a while when it is a new one.
    virtual void prepare(const Cage& cage) = 0;

    /// The layer's vertices as these offsets of the cage's control points move them; none for a layer
    /// without a mesh and for a cage that can't deform it. Offsets beyond the control points don't count.
    virtual std::optional<std::vector<float>> deform(const Cage& cage, std::span<const QPointF> deltas) = 0;

    struct Fit {
        std::vector<QPointF> deltas;  // one for each control point
        FitReport report;
    };
    /// The offsets that bring the layer's vertices closest to these places. Control points that hardly move the art keep
    /// the offset that they have in `start`, a list with one for each.
    virtual std::optional<Fit> fit(const Cage& cage, std::span<const float> vertices,
                                   std::span<const QPointF> start) = 0;
};

}  // namespace quillo
