#pragma once

#include <QPixmap>
#include <QString>

class QWidget;

namespace quillo {

/// Shows the tooltips of all controls, as plain text in a box inside the window.
void installTooltips();

/// Lets a control's tooltip show a picture, at its own size, above the text.
void setTooltipPicture(QWidget* widget, const QPixmap& picture);

}  // namespace quillo
