#pragma once

#include <QHashFunctions>
#include <QPointF>
#include <QString>

#include "app/base/change_notifier.h"
#include "app/base/ordered_map.h"

namespace quillo {

/// What keys, the mouse and others ask of the document's key packages at this moment, by package id:
/// `document.part<KeyValues>()`. The rig eases towards it.
class KeyValues : public ChangeNotifier {
public:
    double valueOf(const QString& package) const { return values_.valueOr(package, 0); }  // 0 to 1
    /// Of a package that is steered in two dimensions; each within ±1, y down.
    QPointF directionOf(const QString& package) const { return directions_.valueOr(package, {}); }

    void setValue(const QString& package, double value);
    void setDirection(const QString& package, QPointF direction);
    /// Forgets the packages for which `isKept` doesn't hold.
    template <class Test>
    void retain(Test isKept) {
        const auto isGone = [&](const QString& package, const auto&) { return !isKept(package); };
        if (values_.eraseIf(isGone) + directions_.eraseIf(isGone) > 0) notifyListeners();
    }
    void clear() {
        retain([](const QString&) { return false; });
    }

private:
    OrderedMap<QString, double> values_;
    OrderedMap<QString, QPointF> directions_;
};

}  // namespace quillo
