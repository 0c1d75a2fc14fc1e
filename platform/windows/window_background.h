#pragma once

class QColor;
class QWindow;

namespace quillo::platform {

/// What the system shows of a window where the program hasn't painted yet, as while it grows. The window must have its
/// handle.
void setWindowBackground(QWindow& window, const QColor& color);

}  // namespace quillo::platform
