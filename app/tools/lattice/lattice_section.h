#pragma once

#include "app/ui/view/panel.h"

namespace quillo {

class LatticeWarpTool;
struct EditorContext;

/// The card of the lattice.
class LatticeSection final : public Panel {
public:
    explicit LatticeSection(EditorContext& session);

protected:
    View build() override;

private:
    EditorContext& session_;
    LatticeWarpTool& tool_;
};

}  // namespace quillo
