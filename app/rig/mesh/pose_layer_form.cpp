/*
 * Holds the choices for a pose layer and runs its builder. The selection is read anew for each
 * check and build, while the control ranges stay those of the box around the first selection. One
 * build runs at a time, and listeners hear of its start and end.
 */
#include "app/rig/mesh/pose_layer_form.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"

namespace quillo {

PoseLayerForm::PoseLayerForm(EditorContext& context, MeshLayerBuilder& builder, std::function<void()> onDone)
    : context_(context), builder_(builder), onDone_(std::move(onDone)) {
    const QRectF bounds = boundsOf(layerOutlines(context.document, selectedImageLayers()));
    settings_ = adaptiveMeshDefaults(bounds.width() * bounds.height());
    spacing_ = settings_.standard;
}

void PoseLayerForm::setSpacing(const MeshSpacing& spacing) {
    spacing_ = spacing;
    notifyListeners();
}

bool PoseLayerForm::canBuild() const { return !isBusy_ && selectedImageLayers().size() >= 2; }

Task<> PoseLayerForm::build() {
    if (!canBuild()) co_return;
    const WeakGuard alive = guard_.watch();
    isBusy_ = true;
    notifyListeners();
    co_await builder_.buildPoseLayer(selectedImageLayers(), spacing_);
    // The form may be destroyed during the wait, after which no member may be touched, not even to
    // clear the busy flag.
    if (!alive) co_return;
    isBusy_ = false;
    notifyListeners();
    if (onDone_) onDone_();
}

std::vector<int> PoseLayerForm::selectedImageLayers() const {
    std::vector<int> layers;
    for (const int id : context_.document.selection.selectedIds())
        if (layerAs<ImageLayer>(context_.document.layers.layerNodeById(id))) layers.push_back(id);
    return layers;
}

}  // namespace quillo
