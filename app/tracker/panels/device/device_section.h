#pragma once

#include "app/base/task.h"
#include "app/tracker/link/tracker_service.h"
#include "app/ui/view/panel.h"

namespace quillo {

struct EditorContext;
class MocapController;
class PhoneLinkService;

/// What is done with the phone: link it, start its stream, record takes and take snapshots of what it sees.
class DeviceSection final : public Panel {
public:
    explicit DeviceSection(EditorContext& session);

protected:
    View build() override;

private:
    void toggleRecording();
    Task<> nameTake(TrackerService::KeptTake take);
    Task<> takeSnapshot();
    void tell(QString text);

    EditorContext& session_;
    PhoneLinkService& link_;
    TrackerService& tracker_;
    MocapController& mocap_;
    MocapLibrary& library_;
    QString status_;
};

}  // namespace quillo
