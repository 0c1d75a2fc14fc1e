#pragma once

#include "app/tracker/analysis/take_looks.h"
#include "app/ui/view/panel.h"

namespace quillo {

struct EditorContext;

/// The cards for work with takes, side by side: the phone, while its toggle is on; the take and its files; and playback,
/// unless a single frame is shown.
class MocapRack final : public Panel {
public:
    explicit MocapRack(EditorContext& session);

protected:
    View build() override;

private:
    EditorContext& session_;
    TakeLooks looks_;
};

}  // namespace quillo
