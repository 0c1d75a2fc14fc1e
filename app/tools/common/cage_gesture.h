#pragma once

#include <optional>
#include <span>
#include <vector>

#include <QPointF>
#include <QString>

#include "app/rig/model/poses/own_shape.h"

namespace quillo {

class Cage;
struct EditorContext;

/// Moves the points of one cage for as long as a gesture lasts. The layer follows at once, and keeps what the hand has
/// changed; commit() makes one undo step of it all, cancel() puts the points back.
class CageGesture {
public:
    CageGesture(EditorContext& context, const Cage& cage);

    const std::vector<QPointF>& before() const { return before_; }
    /// As the hand has put them; a head that moves meanwhile moves only the cage.
    const std::vector<QPointF>& now() const { return now_; }
    /// Null when the cage is gone.
    const Cage* cage() const;
    /// Nothing for another number of points than the cage has.
    void setDeltas(std::vector<QPointF> deltas);

    void commit();
    void cancel();

private:
    EditorContext& context_;
    const QString cageId_;
    const std::vector<QPointF> before_;
    std::vector<QPointF> now_;
    std::optional<KeptShape> kept_;  // of the layer, before; none for a cage that is not its first
};

/// Has what deforms the first selected layer made in the background, so that the first press needn't wait for it.
void prepareSelectedLayer(EditorContext& context);

/// By the even-odd rule; the last point joins the first. Below three points nothing is inside.
bool isInLasso(std::span<const QPointF> lasso, QPointF point);
/// What a polygon encloses; its sign tells which way round it runs.
double signedArea(std::span<const QPointF> polygon);

}  // namespace quillo
