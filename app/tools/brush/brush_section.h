#pragma once

#include "app/ui/view/panel.h"

namespace quillo {

class FfdBrushTool;
struct EditorContext;

/// The card of the brush.
class BrushSection final : public Panel {
public:
    explicit BrushSection(EditorContext& session);

protected:
    View build() override;

private:
    View sliders();

    EditorContext& session_;
    FfdBrushTool& tool_;
};

}  // namespace quillo
