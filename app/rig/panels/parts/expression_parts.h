#pragma once

#include <QPixmap>

#include "app/ui/view/view.h"

namespace quillo {

class DocumentState;
struct EditorContext;
struct ExpressionKeyframe;

/// The part of the document in which expressions differ, as shares of its size: a square, as far as there is room.
QRectF faceAreaOf(DocumentState& document);

/// The face that an expression makes; null while there is no picture. `expression` may be null.
QPixmap expressionPicture(EditorContext& session, const ExpressionKeyframe* expression);
/// In a row. The panel watches ExpressionThumbnails.
View expressionThumbnail(EditorContext& session, const ExpressionKeyframe* expression, double side);

/// "K" for an expression that a key package shows, "M" for one that a performer's face is paired with, "A" for one that
/// starts a clip.
Views expressionBadges(EditorContext& session, const QString& expressionId, const QWidget* context);
/// "A", lit when turning the head there starts a clip.
View headTriggerBadge(EditorContext& session, QPointF headDirection, const QWidget* context);

}  // namespace quillo
