#pragma once

#include <QHashFunctions>
#include <QString>

#include "app/base/change_notifier.h"
#include "app/base/ordered_set.h"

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

    /// Expressions that a tracker holds away from neutral at this moment.
    OrderedSet<QString> drivenExpressions;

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
