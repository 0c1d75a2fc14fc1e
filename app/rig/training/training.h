#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include <QDateTime>
#include <QPointF>

#include "app/rig/model/kernel/kernel_regions.h"
#include "app/rig/runtime_builder/kernel_record.h"

namespace quillo {

class DocumentState;

/// What was learned at one time, and what it was learned for. Once it is learned it doesn't change any more.
class Training {
public:
    /// For the present cages and regions; the kernel may be trained later.
    Training(TrainedKernel kernel, DocumentState& document);

    TrainedKernel kernel;
    /// What all regions have learned, and from which points of the faces. The kernel leaves out those that move nothing.
    std::vector<float> values{};
    std::map<int, std::vector<int>> cloudPoints{};
    std::optional<double> selfWeight{};
    std::optional<QDateTime> trainedAt{};
    int number = 0;  // KernelWeightsRequest::training of its answers; the same when undo brings it back

    /// Whether the faces are still paired as they were, and the regions only followed their cages.
    bool belongsTo(DocumentState& document) const;
    /// Undo takes back the regions alone before it takes back what there was to learn. Puts those that it was trained for
    /// back then; false when that isn't so.
    bool putRegionsBack(DocumentState& document) const;
    /// Whether it belongs to every document that the other one belongs to.
    bool replaces(const Training& other) const;
    /// Whether the faces, and what they are to look like, are those of this set.
    bool isOf(const TrainedKernel& set) const;

    /// For the cages that the document has now. A layer rests when one of its points has no region, or one that has
    /// learned nothing.
    TrainedKernel forPresentCages(DocumentState& document) const;

private:
    bool hasItsFaces(DocumentState& document) const;

    struct Layer {
        std::vector<QPointF> cage;
        std::vector<int> regions;  // of its points
    };
    std::map<int, Layer> layers_;
    std::vector<KernelRegion> regions_;
    int discovery_ = 0;  // of the regions
};

}  // namespace quillo
