#pragma once

#include <map>
#include <optional>
#include <vector>

#include <QPointF>

#include "app/rig/model/cage_handle_ref.h"

namespace quillo {

class MeshStore;

/// How the cages of one layer became one. Whatever pointed into them, or holds a delta per control
/// point of the layer, follows by these functions.
struct CageMergeResult {
    int layerId = 0;
    QString cageId;                                    // of the merged cage: the first cage's
    int firstPointCount = 0;                           // of the first cage before the merge
    std::map<QString, int> offsets;                    // by old cage id: where its points begin in the merged cage
    std::map<QString, std::map<int, int>> handleMaps;  // by old cage id: old handle id -> new one
    std::vector<QPointF> tail;                         // deltas of the points that came from the other cages

    /// The index in the merged cage of a point of an old cage; none for a point that the cage didn't have.
    std::optional<int> mergedIndex(const QString& oldCageId, int index) const;

    /// The reference as it reads now; none when the old cage didn't have the handle. References into
    /// other cages stay, and so do those by point index.
    std::optional<CageHandleRef> merged(const CageHandleRef& ref) const;

    /// Appends the tail to a list with a delta for each point of the first cage. False, and no change,
    /// for a list of another length.
    bool extend(std::vector<QPointF>& deltas) const;
};

/// Makes one cage of the cages of every layer that has several.
std::vector<CageMergeResult> mergeLayerCages(MeshStore& meshes);

}  // namespace quillo
