#pragma once

#include <QPointF>

#include "app/document/commands/document_command.h"

namespace quillo {

class DocumentState;

/// Moves layers by their live offsets, and their joints with them. A drag puts the offsets back to where
/// it began before it pushes this.
class MoveLayersCommand final : public DocumentCommand {
public:
    struct Move {
        QPointF before;  // live offsets, in document pixels
        QPointF after;
    };
    MoveLayersCommand(DocumentState& document, OrderedMap<int, Move> moves)
        : document_(document), moves_(std::move(moves)) {}

    void apply() override;
    void undo() override;
    OrderedSet<int> affectedLayerIds() const override;

private:
    void move(int layerId, QPointF from, QPointF to);

    DocumentState& document_;
    const OrderedMap<int, Move> moves_;
};

}  // namespace quillo
