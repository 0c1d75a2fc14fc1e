/*
 * Sets the colour with which the X11 server itself fills newly exposed parts of a window; without
 * X11 it does nothing.
 */
#include "platform/windows/window_background.h"

#include <xcb/xcb.h>

#include <QColor>
#include <QGuiApplication>
#include <QWindow>

namespace quillo::platform {

void setWindowBackground(QWindow& window, const QColor& color) {
    auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (!x11) return;
    const std::uint32_t pixel = color.rgb();
    xcb_change_window_attributes(x11->connection(), xcb_window_t(window.winId()), XCB_CW_BACK_PIXEL, &pixel);
    // xcb buffers requests, so this sends it at once.
    xcb_flush(x11->connection());
}

}  // namespace quillo::platform
