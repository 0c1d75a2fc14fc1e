/*
 * Keeps a layer's id and its index before and after a move, enough to do and undo it.
 */
#pragma once

#include "app/document/commands/document_command.h"

namespace quillo {

class DocumentState;

/// Moves a layer to another place among its siblings.
class ReorderLayerCommand final : public DocumentCommand {
public:
    ReorderLayerCommand(DocumentState& document, int layerId, int fromIndex, int toIndex)
        : document_(document), layerId_(layerId), fromIndex_(fromIndex), toIndex_(toIndex) {}

    void apply() override;
    void undo() override;

private:
    // Leaves the list alone when the layer is gone or the index is out of range.
    void moveTo(int index);

    DocumentState& document_;
    const int layerId_;
    const int fromIndex_;
    const int toIndex_;
};

}  // namespace quillo
