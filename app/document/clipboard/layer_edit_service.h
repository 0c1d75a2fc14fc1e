#pragma once

#include <functional>

namespace quillo {

struct EditorContext;
struct LayerClipboard;

/// Copy, cut, paste and delete for the layer that was selected first. The clipboard goes from document to document.
class LayerEditService {
public:
    /// Borrows both.
    LayerEditService(EditorContext& context, LayerClipboard& clipboard) : context_(context), clipboard_(clipboard) {}

    /// With what a group holds, or with the layers that depend on it. False, as below, when nothing is selected.
    bool copyLayer();
    bool cutLayer();
    bool pasteLayers();

    bool deleteSelectedLayer();
    /// Tools that have something selected take a Delete for it; true when one did.
    std::function<bool()> deleteInTools;

private:
    EditorContext& context_;
    LayerClipboard& clipboard_;
};

}  // namespace quillo
