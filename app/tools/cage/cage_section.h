/*
 * Declares a panel that shows the state of the cage tool and passes input on to it.
 */
#pragma once

#include "app/ui/view/panel.h"

namespace quillo {

class CageBuilderTool;
struct EditorContext;

/// The card of the cage builder.
class CageSection final : public Panel {
public:
    explicit CageSection(EditorContext& session);

protected:
    View build() override;

private:
    View buildRows();
    View outlineRows();
    View pointRows();
    View mirrorRows();
    View overlayRows();

    // Borrowed like the tool; both must outlive the panel.
    EditorContext& session_;
    CageBuilderTool& tool_;
};

}  // namespace quillo
