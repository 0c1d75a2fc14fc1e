#pragma once

#include "app/tracker/panels/points/mocap_point_cloud_view.h"
#include "app/ui/kit/weight_overlay_list.h"
#include "app/ui/view/panel.h"

namespace quillo {

/// The face that drives the session. While it plays, the expressions that the trained rig answers with stand over it.
class PerformedFace final : public Panel {
public:
    PerformedFace(EditorContext& session, MocapPointCloudView::Shows shows) : session_(session), shows_(shows) {}

protected:
    View build() override;

private:
    std::vector<WeightEntry> answer() const;

    EditorContext& session_;
    const MocapPointCloudView::Shows shows_;
};

}  // namespace quillo
