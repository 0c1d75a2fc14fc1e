#pragma once

#include <map>
#include <optional>

#include "app/base/change_notifier.h"
#include "app/rig/commands/cage_fitter.h"
#include "app/rig/commands/stored_deltas.h"
#include "app/rig/model/cage.h"

namespace quillo {

class DocumentState;

/// Everything that is stored for a layer's first cage, with the drawing that it makes.
struct CageRetrofitSnapshot {
    int layerId = 0;
    std::optional<Cage> cage{};
    std::vector<StoredDeltas> lists{};
    std::vector<std::optional<std::vector<float>>> targets{};  // for each list the layer's vertices, if known
};

/// How far the offsets of one cage move the places where another one has its points.
std::vector<QPointF> offsetsAt(const Cage& points, const Cage& cage, std::span<const QPointF> deltas);

/// Keeps keyframes looking as they did when the artist gives a cage another shape: fits what was stored
/// for the old cage to the new one. Tells its listeners when its reports changed.
class CageRetrofitService : public ChangeNotifier {
public:
    /// By StoredDeltas::key().
    using Reports = std::map<QString, FitReport>;

    CageRetrofitService(DocumentState& document, CageFitter& fitter) : document_(document), fitter_(fitter) {}

    CageFitter& fitter() { return fitter_; }

    /// To be taken while the layer still has its old cage.
    CageRetrofitSnapshot takeSnapshot(int layerId);
    /// Fits everything to the layer's present cage. Gives the lists that it has changed; what can't be
    /// fitted stays as it is.
    std::vector<StoredDeltas> retrofit(const CageRetrofitSnapshot& snapshot);
    /// For undo and redo. The layer's reports count no longer.
    void restore(int layerId, std::span<const StoredDeltas> lists);

    /// Moves the layer's first cage so that the art comes to lie at these vertices; `old` is the cage that it had.
    std::optional<FitReport> fitCageToTarget(int layerId, std::span<const float> target, const Cage& old);

    struct LayerReports {
        int layerId = 0;
        Reports reports;

        friend bool operator==(const LayerReports&, const LayerReports&) = default;
    };
    /// Of the cage edit made last.
    const std::optional<LayerReports>& latest() const { return latest_; }
    /// The report with the largest error that a list of this key has in any layer.
    std::optional<FitReport> worstFor(const QString& key) const;
    void dismissReport(int layerId);

private:
    DocumentState& document_;
    CageFitter& fitter_;
    std::map<int, Reports> reportsByLayer_;
    std::optional<LayerReports> latest_;
};

}  // namespace quillo
