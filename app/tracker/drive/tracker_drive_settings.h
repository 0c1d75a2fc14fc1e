#pragma once

#include "app/base/change_notifier.h"

namespace quillo {

struct EditorContext;

/// What of a tracked face reaches the rigs. One for the whole app; sessions find it by part<TrackerDriveSettings>().
class TrackerDriveSettings : public ChangeNotifier {
public:
    TrackerDriveSettings() = default;
    explicit TrackerDriveSettings(EditorContext&) {}  // for a session on its own

    bool drivesHead() const { return drivesHead_; }  // its direction, and the gaze
    bool drivesExpressions() const { return drivesExpressions_; }
    void setDrivesHead(bool drives) { change(drivesHead_, drives); }
    void setDrivesExpressions(bool drives) { change(drivesExpressions_, drives); }

private:
    void change(bool& setting, bool value) {
        if (setting == value) return;
        setting = value;
        notifyListeners();
    }

    bool drivesHead_ = false;
    bool drivesExpressions_ = false;
};

}  // namespace quillo
