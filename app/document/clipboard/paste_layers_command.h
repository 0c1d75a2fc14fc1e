#pragma once

#include <memory>

#include "app/document/commands/document_command.h"
#include "app/document/model/layer_selection.h"
#include "app/document/project/layer_clipboard.h"

namespace quillo {

struct EditorContext;

/// Puts copies of layers into the open document. Undo takes them out with everything that came along, redo brings the
/// same ones back: later steps know them by their ids.
class PasteLayersCommand final : public DocumentCommand {
public:
    PasteLayersCommand(EditorContext& context, LayerClipboard clipboard)
        : context_(context), clipboard_(std::move(clipboard)) {}

    void apply() override;
    void undo() override;
    OrderedSet<int> affectedLayerIds() const override { return layerIds_; }

private:
    void paste();

    EditorContext& context_;
    LayerClipboard clipboard_;  // until the first apply
    OrderedSet<int> layerIds_;
    std::unique_ptr<DocumentCommand> removal_;  // holds the layers while the paste is undone
    LayerSelection::Layers selectedBefore_;
};

}  // namespace quillo
