#pragma once

#include "app/base/enum_names.h"
#include "app/ui/view/panel.h"

namespace quillo {

class StageService;

QUILLO_ENUM(StageOutputKind, window, spout)

/// The staging card: the stage's window, its output to other programs, and its backdrop.
class StagingPanel final : public Panel {
public:
    explicit StagingPanel(StageService& stage) : stage_(stage) {}

protected:
    View build() override;

private:
    View outputs();
    View backdrop();
    void toggle(StageOutputKind output);

    StageService& stage_;
};

}  // namespace quillo
