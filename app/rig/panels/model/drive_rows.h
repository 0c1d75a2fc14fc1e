#pragma once

#include "app/ui/view/panel.h"

namespace quillo {

struct EditorContext;

/// Where the performance comes from, what of it moves the rig, and how much its jitter is calmed.
class DriveRows final : public Panel {
public:
    explicit DriveRows(EditorContext& session);

protected:
    View build() override;

private:
    View sourceRows();
    QString expressionLabel() const;
    bool driveRowsFitBesideEachOther() const;
    Views driveRows();
    Views smoothingRows();

    EditorContext& session_;
    bool shownLive_ = false;
};

}  // namespace quillo
