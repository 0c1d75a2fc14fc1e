#pragma once

#include <QString>

namespace quillo {

struct EditorContext;

/// Lets an expression start the chosen clip or, without one, a new clip of the selected layer, and shows the animation
/// panel. Nothing more without a clip and a layer with a cage.
void driveClipWithExpression(EditorContext& session, const QString& expressionId);

}  // namespace quillo
