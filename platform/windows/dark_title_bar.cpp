/*
 * Marks a window as light or dark for the X11 window manager by setting a text property on its
 * native handle, judged from the application palette. Without an X11 connection it does nothing.
 */
#include "platform/windows/dark_title_bar.h"

#include <xcb/xcb.h>

#include <cstdlib>
#include <cstring>
#include <memory>

#include <QGuiApplication>
#include <QPalette>
#include <QWindow>

namespace quillo::platform {

namespace {

xcb_atom_t atom(xcb_connection_t* connection, const char* name) {
    // The 0 lets the server create a name that it doesn't know yet. Waiting for the reply costs a
    // round trip.
    const auto cookie = xcb_intern_atom(connection, 0, std::uint16_t(std::strlen(name)), name);
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> reply(
        xcb_intern_atom_reply(connection, cookie, nullptr), &std::free);
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
}

}  // namespace

void applyDarkTitleBar(QWindow& window) {
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (!x11) return;  // elsewhere the system's own decorations follow the desktop by themselves
    xcb_connection_t* connection = x11->connection();
    const QPalette desktop = QGuiApplication::palette();
    // Compares the background with its text instead of a fixed threshold; equal lightness counts
    // as light.
    const bool dark = desktop.color(QPalette::Window).lightness() < desktop.color(QPalette::WindowText).lightness();
    const char* variant = dark ? "dark" : "light";
    // The 8 is bits per element, so the length counts bytes: 4 for "dark".
    xcb_change_property(connection, XCB_PROP_MODE_REPLACE, xcb_window_t(window.winId()),
                        atom(connection, "_GTK_THEME_VARIANT"), atom(connection, "UTF8_STRING"), 8,
                        std::uint32_t(std::strlen(variant)), variant);
}

}  // namespace quillo::platform
