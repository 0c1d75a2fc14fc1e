#pragma once

class QWindow;

namespace quillo::platform {

/// Asks the window manager for a title bar that fits the user's desktop: dark on a dark one. Window
/// managers that don't know the hint draw it as they like.
void applyDarkTitleBar(QWindow& window);

}  // namespace quillo::platform
