#pragma once

#include <optional>
#include <vector>

#include <QHashFunctions>
#include <QString>

#include "app/animation/model/clips/timing_curve.h"
#include "app/base/ids.h"
#include "app/rig/model/common/layer_values.h"

namespace quillo {

/// One stored state of the rig's ordinary layers, a face that the artist made: where their cages stand
/// and how they look. The curves and thresholds tell how the rig gets there from another expression.
struct ExpressionKeyframe {
    QString id = makeTimestampedId("ex");
    QString name{};
    LayerDeltas deltas{};  // a layer without deltas is at rest
    LayerAppearance appearance{};
    OrderedMap<int, std::vector<int>> clipTargets{};  // the layers that each one is clipped to

    std::optional<TimingCurve> weightCurve{};
    std::optional<TimingCurve> opacityCurve{};

    // The weight at which what can't fade switches over.
    std::optional<double> visibilityThreshold{};
    std::optional<double> blendThreshold{};
    std::optional<double> clipThreshold{};

    // In place of the curves above when coming from the expression of that id.
    OrderedMap<QString, TimingCurve> pairWeightCurves{};
    OrderedMap<QString, TimingCurve> pairOpacityCurves{};

    friend bool operator==(const ExpressionKeyframe&, const ExpressionKeyframe&) = default;
};

Json expressionToJson(const ExpressionKeyframe& expression);
/// Throws JsonError for a missing id or name, and for a value of the wrong type.
ExpressionKeyframe expressionFromJson(const Json& json);

/// Reads a project's list, which older projects may hold as a list of keyframes for each layer.
std::vector<ExpressionKeyframe> expressionsFromJson(const Json& list);

}  // namespace quillo
