#pragma once

#include <QPointF>

#include "app/document/commands/document_command.h"

namespace quillo {

class DocumentState;

/// Moves one vertex of a layer's mesh. Positions are in the layer's pixels.
class MoveMeshVertexCommand final : public DocumentCommand {
public:
    struct Positions {
        QPointF rest;
        QPointF current;
    };
    MoveMeshVertexCommand(DocumentState& document, int layerId, int vertex, Positions before, Positions after)
        : document_(document), layerId_(layerId), vertex_(vertex), before_(before), after_(after) {}

    void apply() override { set(after_); }
    void undo() override { set(before_); }
    OrderedSet<int> affectedLayerIds() const override { return {layerId_}; }

private:
    void set(const Positions& positions);

    DocumentState& document_;
    const int layerId_;
    const int vertex_;
    const Positions before_;
    const Positions after_;
};

}  // namespace quillo
