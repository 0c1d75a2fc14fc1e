#pragma once

#include <QString>

namespace quillo {

struct EditorContext;

/// Why a tool shows no work on the layer selected first, and what to do about it. Empty when nothing is in the way.
QString hintForSelectedLayer(EditorContext& context);

/// The same for tools that bend the drawing by its mesh.
QString hintForBending(EditorContext& context);

}  // namespace quillo
