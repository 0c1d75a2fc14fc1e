#include "platform/windows/display.h"

#include <xcb/xcb.h>

#include <QtGlobal>

namespace quillo::platform {

bool hasDisplay() {
    // Where someone chose something else than X11, they know best.
    if (qEnvironmentVariableIsSet("QT_QPA_PLATFORM") || !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY")) return true;
    xcb_connection_t* connection = xcb_connect(nullptr, nullptr);
    const bool answers = xcb_connection_has_error(connection) == 0;
    xcb_disconnect(connection);
    return answers;
}

}  // namespace quillo::platform
