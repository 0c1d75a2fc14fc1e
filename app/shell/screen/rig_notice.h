#pragma once

#include "app/base/timers.h"
#include "app/ui/view/panel.h"

namespace quillo {

class LayerModel;
class LiveRig;

/// Stands over the canvas while a document has no live rig: it is on its way, or can't be made.
class RigNotice final : public Panel {
public:
    /// Borrows all.
    RigNotice(LiveRig& rig, const LayerModel& layers, QWidget* canvas);

private:
    View build() override;
    void follow();
    void show();

    LiveRig& rig_;
    const LayerModel& layers_;
    Debouncer soon_;
    Subscription news_;
};

}  // namespace quillo
