/*
 * Brings what is asked into range before comparing and storing it, so that 1.5 asked of a package
 * already at 1 tells nobody.
 */
#include "app/rig/model/live/key_values.h"

#include <algorithm>

namespace quillo {

void KeyValues::setValue(const QString& package, double value) {
    value = std::clamp(value, 0.0, 1.0);
    // An unknown package reads as 0, so asking 0 of it stores nothing.
    if (valueOf(package) == value) return;
    values_.set(package, value);
    notifyListeners();
}

void KeyValues::setDirection(const QString& package, QPointF direction) {
    direction = {std::clamp(direction.x(), -1.0, 1.0), std::clamp(direction.y(), -1.0, 1.0)};
    if (directionOf(package) == direction) return;
    directions_.set(package, direction);
    notifyListeners();
}

}  // namespace quillo
