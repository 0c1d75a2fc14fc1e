#pragma once

#include "app/ui/kit/tool_card.h"
#include "app/ui/view/panel.h"

namespace quillo {

class TransitionEditor;
class TransitionGraphService;
struct EditorContext;

/// The way between two expressions: which ones, and how it runs.
class TransitionPanel final : public Panel {
public:
    explicit TransitionPanel(EditorContext& session);

protected:
    View build() override;

private:
    View graphSection();
    View summary();
    Views pair();

    EditorContext& session_;
    TransitionEditor& editor_;
    TransitionGraphService& graph_;
};

}  // namespace quillo
