#pragma once

#include "app/ui/view/panel.h"

namespace quillo {

class PoseLayerTool;
struct EditorContext;

/// The card of the pose layer tool.
class PoseLayerSection final : public Panel {
public:
    explicit PoseLayerSection(EditorContext& session);

protected:
    View build() override;

private:
    EditorContext& session_;
    PoseLayerTool& tool_;
};

}  // namespace quillo
