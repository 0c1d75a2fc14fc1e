#pragma once

#include <QPointF>

#include "app/document/commands/document_command.h"

namespace quillo {

class DocumentState;

/// Moves one vertex of a layer's mesh at rest; it goes as far where it is shown. In the layer's pixels.
void moveRestVertex(const DocumentState& document, int layer, int vertex, QPointF position);

/// The same for good.
class MoveMeshVertexCommand final : public DocumentCommand {
public:
    MoveMeshVertexCommand(DocumentState& document, int layerId, int vertex, QPointF before, QPointF after)
        : document_(document), layerId_(layerId), vertex_(vertex), before_(before), after_(after) {}

    void apply() override { set(after_); }
    void undo() override { set(before_); }
    OrderedSet<int> affectedLayerIds() const override { return {layerId_}; }

private:
    void set(QPointF position);

    DocumentState& document_;
    const int layerId_;
    const int vertex_;
    const QPointF before_;
    const QPointF after_;
};

}  // namespace quillo
