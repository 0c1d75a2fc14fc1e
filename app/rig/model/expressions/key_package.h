#pragma once

#include <functional>
#include <optional>
#include <set>
#include <vector>

#include <QPointF>
#include <QString>

#include "app/base/ids.h"
#include "app/base/rig_enums.h"
#include "app/rig/model/common/layer_values.h"

namespace quillo {

/// Where a slot lies on a package's pad: x to the right, y down.
QPointF slotPoint(DirectionSlot slot);

/// The expression that a package shows in one direction.
struct KeyPackageSample {
    QString id = makeTimestampedId("ks");
    QString label{};
    QPointF pos{};
    std::optional<QString> exprId{};
    LayerDeltas legacyDeltas{};  // of older projects, in place of an expression, until adoptLegacySamples()

    friend bool operator==(const KeyPackageSample&, const KeyPackageSample&) = default;
};

/// Keys that, held together, move a value between 0 and 1 and with it the rig towards expressions.
struct KeyPackage {
    QString id = makeTimestampedId("kb");
    QString label{};
    std::set<QString> keys{};
    std::optional<int> region{};  // the kernel region that it is limited to
    KeyGesture gesture = KeyGesture::hold;
    int steps = 5;              // of a step package
    int easeMs = 120;           // time constant; 0 jumps
    bool useDirection = false;  // arrows and the mouse steer it as well
    DirectionRelease directionRelease = DirectionRelease::center;
    double mouseSensitivity = 300;  // pixels for the way from the centre to a slot
    std::vector<KeyPackageSample> samples{};

    const KeyPackageSample* sampleForSlot(QPointF slotPoint) const;

    /// "A + Shift"; `keyName` tells how people read a key.
    QString comboLabel(const std::function<QString(const QString& key)>& keyName) const;

    friend bool operator==(const KeyPackage&, const KeyPackage&) = default;
};

Json keyPackageToJson(const KeyPackage& package);
Json keyPackageSampleToJson(const KeyPackageSample& sample);

// The readers take older records too. They throw JsonError for a value of the wrong type.
KeyPackage keyPackageFromJson(const Json& json);
KeyPackageSample keyPackageSampleFromJson(const Json& json);

}  // namespace quillo
