#pragma once

#include <memory>

#include "app/engine/live/live_mesh_mirror.h"

namespace quillo {

/// Tells painters of a rig what to draw, and when that has become something else.
class LiveStatusNotifier final : public ChangeNotifier {
public:
    /// All must outlive the notifier.
    LiveStatusNotifier(const DocumentState& document, const EngineSessionHolder& engine, LayerViewSource& editor)
        : document_(document), engine_(engine), editor_(editor) {}

    /// The live model, or without one the document as the editing engine moves it. Ask again after each
    /// notice; what was given before lives on for the frame that is being painted.
    LayerViewSource& source();

    void setModel(LayerViewSource* model);

private:
    const DocumentState& document_;
    const EngineSessionHolder& engine_;
    LayerViewSource& editor_;
    LayerViewSource* model_ = nullptr;
    std::unique_ptr<LiveMeshMirror> mirror_;  // made when it is first needed
    Subscription mirrorWatch_;
};

}  // namespace quillo
