#pragma once

#include <QPixmap>
#include <QString>

class QWidget;

namespace quillo {

/// Shows the tooltips of all controls, as plain text in a box inside the window.
void installTooltips();

/// Lets a control's tooltip show a picture, at its own size, above the text.
void setTooltipPicture(QWidget* widget, const QPixmap& picture);

struct TextStyle;

/// The tooltip of a control that paints a label: its own one, or else the whole label where the room for it is too
/// small. Called while painting.
void setLabelTooltip(QWidget* widget, const QString& own, const QString& label, const TextStyle& style, double room);

}  // namespace quillo
