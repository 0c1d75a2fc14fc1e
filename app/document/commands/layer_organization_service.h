#pragma once

namespace quillo {

class CommandStack;
class DocumentState;

/// Moves layers up and down among their siblings, as undoable edits. A layer never leaves its group.
class LayerOrganizationService {
public:
    LayerOrganizationService(DocumentState& document, CommandStack& commands)
        : document_(document), commands_(commands) {}

    /// Up for a `delta` below 1, else down.
    void moveLayer(int layerId, int delta);
    void moveLayerUp(int layerId) { move(layerId, -1); }
    void moveLayerDown(int layerId) { move(layerId, 1); }

private:
    void move(int layerId, int delta);

    DocumentState& document_;
    CommandStack& commands_;
};

}  // namespace quillo
