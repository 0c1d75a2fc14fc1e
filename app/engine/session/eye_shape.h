#pragma once

#include <vector>

#include <QPointF>

namespace quillo {

class Cage;
class DocumentState;
class EngineBindings;
struct EyeKeyframe;
struct EyeQuery;

/// What eye keyframes make of a cage with that many points. Empty when none of them fits it.
std::vector<QPointF> eyeShape(const EngineBindings& engine, const std::vector<EyeKeyframe>& keyframes, int pointCount,
                              const EyeQuery& query);

/// What they add to the layer's own shape for that gaze. Empty when none of them fits its cage.
std::vector<QPointF> gazeOn(const EngineBindings& engine, DocumentState& document, const Cage& cage,
                            const EyeQuery& query);

/// Eyes that their keyframes pose go with what becomes of those.
void followEyeKeyframes(const EngineBindings& engine, DocumentState& document);
/// Files don't tell which eyes these are: those that look as their keyframes have them ahead. Others may be as an
/// expression has them.
void recogniseEyes(const EngineBindings& engine, DocumentState& document);

}  // namespace quillo
