#pragma once

#include <optional>
#include <span>
#include <stdexcept>

#include "app/document/model/point_refs.h"
#include "app/rig/runtime_builder/kernel_record.h"

namespace quillo {

class Cage;
class DocumentState;

/// Why there is nothing to train; the text is for the artist.
struct TrainingError : std::runtime_error {
    explicit TrainingError(const QString& text) : std::runtime_error(text.toStdString()) {}
};

/// The faces that are paired with expressions or, in a document without pairs, that were captured together with the rig;
/// with the layers and cage points that they move, and without regions. Only the first `most` of them, and only those
/// `among` these faces, if that is given. Throws TrainingError.
TrainedKernel collectTrainingSet(DocumentState& document, const KernelSchema& schema,
                                 std::optional<std::size_t> most = {}, std::span<const QString> among = {});

/// What the keyframe's expression, or the rig that was captured with its face, makes of a cage now. It is at rest where
/// they don't know it.
std::vector<QPointF> shapeFor(const TrainedKernel::Keyframe& keyframe, const Cage& cage, DocumentState& document);

/// The cage points of the layout, in its order.
std::vector<CageNodeRef> nodesOf(const TrainedKernel& kernel);

/// Makes the document's regions anew from how cage points move together in the training set. Throws TrainingError.
void rebuildKernelRegions(DocumentState& document, const TrainedKernel& set);

}  // namespace quillo
