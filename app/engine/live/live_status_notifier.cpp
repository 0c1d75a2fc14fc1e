/*
 * Gives painters the live model if one is set and otherwise a mirror of the document, which is
 * made on first demand and rests while a model is there.
 */
#include "app/engine/live/live_status_notifier.h"

namespace quillo {

LayerViewSource& LiveStatusNotifier::source() {
    if (model_) return *model_;
    if (!mirror_) {
        mirror_ = std::make_unique<LiveMeshMirror>(document_, engine_, editor_);
        mirrorWatch_ = mirror_->listen([this] {
            if (!model_) notifyListeners();
        });
    }
    return *mirror_;
}

void LiveStatusNotifier::setModel(LayerViewSource* model) {
    // Replacing one model by another leaves the mirror paused; only a change between some and none
    // matters.
    if (mirror_ && bool(model) != bool(model_)) model ? mirror_->pause() : mirror_->resume();
    model_ = model;
    notifyListeners();
}

}  // namespace quillo
