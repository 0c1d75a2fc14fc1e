#pragma once

#include "app/ui/view/panel.h"

namespace quillo {

class JointChainTool;
struct EditorContext;

/// The card of the joint chains.
class JointSection final : public Panel {
public:
    explicit JointSection(EditorContext& session);

protected:
    View build() override;

private:
    EditorContext& session_;
    JointChainTool& tool_;
};

}  // namespace quillo
