#pragma once

#include <vector>

#include <QPointF>

namespace quillo {

class EngineBindings;
struct EyeKeyframe;
struct EyeQuery;

/// What eye keyframes make of a cage with that many points. Empty when none of them fits it.
std::vector<QPointF> eyeShape(const EngineBindings& engine, const std::vector<EyeKeyframe>& keyframes, int pointCount,
                              const EyeQuery& query);

}  // namespace quillo
