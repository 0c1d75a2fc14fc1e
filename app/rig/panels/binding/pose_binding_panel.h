#pragma once

#include "app/ui/view/panel.h"

namespace quillo {

class DocumentState;
class PoseBindPicks;
struct EditorContext;

/// Binds image layers to the selected pose layer: those selected with it, or those picked on the canvas.
class PoseBindingPanel final : public Panel {
public:
    explicit PoseBindingPanel(EditorContext& session);

protected:
    View build() override;

private:
    bool isPicking() const;
    std::vector<int> candidates() const;
    View bindSection();
    View boundSection();
    View layerRow(int layer, bool isBound);
    void pick(bool start);
    void bindAll();

    EditorContext& session_;
    DocumentState& document_;
    PoseBindPicks& picks_;
    int poseLayer_ = -1;  // shown now
};

}  // namespace quillo
