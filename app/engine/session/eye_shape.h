#pragma once

#include <vector>

#include <QPointF>

namespace quillo {

class DocumentState;
class EngineBindings;
struct EyeKeyframe;
struct EyeQuery;

/// What eye keyframes make of a cage with that many points. Empty when none of them fits it.
std::vector<QPointF> eyeShape(const EngineBindings& engine, const std::vector<EyeKeyframe>& keyframes, int pointCount,
                              const EyeQuery& query);

/// Whether the layer is as its eye keyframes make it: neither the artist nor an expression has shaped it since.
bool followsEyeKeyframes(const EngineBindings& engine, DocumentState& document, int layer);

/// Others are about to have the eyes look elsewhere: what was shaped comes back when they let go of them. False where
/// nothing was.
bool putEyesAside(const EngineBindings& engine, DocumentState& document, int layer);

}  // namespace quillo
