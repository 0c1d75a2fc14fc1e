/*
 * Sets one field of a layer, chosen by a pointer to member, and keeps the old and new value for
 * undo and redo.
 */
#pragma once

#include "app/document/commands/document_command.h"
#include "app/document/model/document_state.h"

namespace quillo {

/// Gives one field of a layer another value:
///   std::make_unique<SetLayerFieldCommand<double>>(document, layer, &LayerFields::meshPadding, 12.0)
template <class T>
class SetLayerFieldCommand : public DocumentCommand {
public:
    // before_ is declared ahead of after_, so it copies the value before that is moved away. The
    // copy is a stand-by, replaced below when the layer exists.
    SetLayerFieldCommand(DocumentState& document, int layerId, T LayerFields::*field, T value)
        : document_(document), layerId_(layerId), field_(field), before_(value), after_(std::move(value)) {
        if (const LayerNode* layer = document.layers.layerNodeById(layerId)) before_ = layer->*field;
    }

    void apply() override { set(after_); }
    void undo() override { set(before_); }

private:
    void set(const T& value) {
        // Looked up at each call, since an undo may have put another node under the id.
        LayerNode* layer = document_.layers.layerNodeById(layerId_);
        if (!layer) return;
        layer->*field_ = value;
        document_.layers.notifyListeners();
    }

    DocumentState& document_;
    const int layerId_;
    T LayerFields::*const field_;
    // Not const, because the constructor's body still assigns it.
    T before_;
    const T after_;
};

class RenameLayerCommand final : public SetLayerFieldCommand<QString> {
public:
    RenameLayerCommand(DocumentState& document, int layerId, QString name)
        : SetLayerFieldCommand(document, layerId, &LayerFields::name, std::move(name)) {}
};

}  // namespace quillo
