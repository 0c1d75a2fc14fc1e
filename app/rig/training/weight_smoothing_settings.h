#pragma once

#include <algorithm>

#include "app/base/change_notifier.h"

namespace quillo {

struct EditorContext;

/// How the jitter of a tracked face is calmed. One for the whole app; sessions find it by part<WeightSmoothingSettings>().
class WeightSmoothingSettings : public ChangeNotifier {
public:
    WeightSmoothingSettings() = default;
    explicit WeightSmoothingSettings(EditorContext&) {}  // for a session on its own

    static constexpr double kLeastCutoff = 0.05;
    static constexpr double kMostCutoff = 5;
    static constexpr double kMostSpeed = 0.5;

    bool isEnabled() const { return isEnabled_; }
    double minCutoff() const { return minCutoff_; }                // Hz
    double speedCoefficient() const { return speedCoefficient_; }  // how much less fast changes are calmed

    void setEnabled(bool enabled) { change(isEnabled_, enabled); }
    void setMinCutoff(double hertz) { change(minCutoff_, std::clamp(hertz, kLeastCutoff, kMostCutoff)); }
    void setSpeedCoefficient(double value) { change(speedCoefficient_, std::clamp(value, 0.0, kMostSpeed)); }

private:
    template <class Value>
    void change(Value& setting, Value value) {
        if (setting == value) return;
        setting = value;
        notifyListeners();
    }

    bool isEnabled_ = false;
    double minCutoff_ = 1;
    double speedCoefficient_ = 0.05;
};

}  // namespace quillo
