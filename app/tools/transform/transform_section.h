#pragma once

#include "app/ui/view/panel.h"

namespace quillo {

struct EditorContext;

/// The card of the transform tool: how large the first selected layer is, and how far it is turned.
class TransformSection final : public Panel {
public:
    explicit TransformSection(EditorContext& session) : session_(session) {}

protected:
    View build() override;

private:
    EditorContext& session_;
};

}  // namespace quillo
