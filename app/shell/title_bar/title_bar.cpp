/*
 * Draws the main window's title bar as one row of menus, document tabs, status, account and
 * caption buttons, and turns presses on the bar itself into moving and maximising the window.
 * build() makes the row afresh from the functions in its parts and the state of the window. It
 * runs again when one of the two watched menu bars changes or requestRebuild() asks for it.
 * Between events the bar remembers where the mouse was pressed and when pointing last opened the
 * menus.
 */
#include "app/shell/title_bar/title_bar.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QShortcut>
#include <QTimer>

#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/shell/document_tabs/document_tabs.h"
#include "app/ui/kit/hover_cell.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"
#include "platform/windows/window_control.h"

namespace quillo {

TitleBar::TitleBar(Parts parts) : parts_(std::move(parts)) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    // The window can also be maximised from outside the bar, so the middle caption button follows
    // these signals and not its own clicks.
    for (const auto signal : {&platform::WindowControl::maximized, &platform::WindowControl::unmaximized})
        connect(&parts_.window, signal, this, [this] { requestRebuild(); });
    // The shortcut belongs to the bar as its child and, by Qt's default, works wherever the focus
    // is in the window.
    connect(new QShortcut(Qt::Key_F11, this), &QShortcut::activated, this, [this] { toggleFullScreen(); });
}

View TitleBar::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    watch(menus_);
    watch(account_);
    const double margin = theme.card.margin;
    // The bottom padding is 0, so the height is one margin plus one row: a margin of 8 and a row
    // of 32 make 40. The tabs expand into the width that the other parts leave, and scroll when it
    // isn't enough.
    return row({.padding = {margin, margin, margin, 0}},
               {menuBar(), space(margin),
                scrolling(ScrollAxis::Horizontal, row({view<DocumentTabs>({.documents = &parts_.documents}), spring()}),
                          theme.colors.bgBar)
                    .expand()
                    .align(Align::Stretch),
                when(bool(parts_.status), [&] { return row({.gap = theme.spacing.xs}, {parts_.status()}); }),
                accountButton(), space(theme.spacing.sm), windowButtons()})
        .height(margin + theme.sizes.row);
}

Views TitleBar::menuBar() {
    const bool open = menus_.isExpanded();
    const auto pointed = [this] {
        // The time is taken only when pointing really opens the menus; coming back to the button
        // while they are open doesn't restart it.
        if (!menus_.isExpanded()) pointed_.start();
        menus_.expand();
    };
    // People point at the button, which opens the menus, and then click on it.
    const auto tapped = [this] {
        // Pointing opens the menus at 0 ms: a click at 200 ms leaves them open, one at 900 ms
        // closes them. Without the grace time the usual point and click would close them at once.
        // If they are closed, a click opens them in either case.
        const bool justOpened = pointed_.isValid() && !pointed_.hasExpired(600);
        menus_.isExpanded() && !justOpened ? menus_.closeAll() : menus_.expand();
    };
    Views views;
    views.add(view<KMenuIconButton>({.label = editorMessages().mainMenu(),
                                     .onTap = tapped,
                                     .onHoverEnter = pointed,
                                     .onHoverLeave = [this] { menus_.pointerLeft(); },
                                     .onKey =
                                         [this] {
                                             menus_.expand();
                                             // Its menu opens below the first title, which gets its place first.
                                             QTimer::singleShot(0, this, [this] { menus_.enterByKey(); });
                                         },
                                     .open = open}));
    // The menus are fetched only while the bar is open, so their entries are as fresh as the
    // latest build.
    if (!open) return views;
    views.add(space(appThemeTokensOf(this).card.margin));
    // The loop keeps the returned list alive to its end, and the list is used nowhere else, so the
    // items can be moved out of it.
    for (MainMenu& menu : parts_.menus(this))
        views.add(view<KMenuBarButton>({.bar = &menus_, .label = menu.label, .items = std::move(menu.items)}));
    return views;
}

// An unset function and an empty list both give an empty view, so there is never a button with
// nothing behind it.
View TitleBar::accountButton() {
    if (!parts_.accountMenu) return {};
    std::vector<KMenuItem> items = parts_.accountMenu(this);
    if (items.empty()) return {};
    return view<KMenuBarButton>({.bar = &account_,
                                 .label = accountMessages().account(),
                                 .icon = "circle-user-round",
                                 .items = std::move(items),
                                 .alignRight = true});
}

Views TitleBar::windowButtons() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    platform::WindowControl& window = parts_.window;
    // Full screen counts as large too, because the button then leads back out of it; see
    // toggleMaximized().
    const bool large = window.isMaximized() || window.isFullScreen();
    const auto button = [&](Icon icon, QString label, QColor fill, Callback<void()> act) {
        return view<KCaptionButton>({.icon = icon,
                                     .label = std::move(label),
                                     .hoverFill = std::move(fill),
                                     .hoverIconColor = theme.colors.textPrimary,
                                     .height = theme.sizes.row,
                                     .onTap = std::move(act)});
    };
    Views views;
    views.add(button("minus", editorMessages().minimise(), theme.colors.bgHover, [&window] { window.minimize(); }));
    views.add(button(large ? Icon("minimize") : Icon("maximize"),
                     large ? commonMessages().restore() : editorMessages().maximise(), theme.colors.bgHover,
                     [this] { toggleMaximized(); }));
    // Calls close() and not destroy(), which is left to the close guard once the documents may go.
    views.add(button("x", commonMessages().close(), theme.colors.error, [&window] { window.close(); }));
    return views;
}

void TitleBar::toggleFullScreen() {
    parts_.window.setFullScreen(!parts_.window.isFullScreen());
    // The constructor listens only for maximising and its reverse, so a change of full screen has
    // to ask for the rebuild itself.
    requestRebuild();
}

// In full screen this only leaves full screen; whether the window is maximised is not touched
// until the next call.
void TitleBar::toggleMaximized() {
    if (parts_.window.isFullScreen()) return toggleFullScreen();
    parts_.window.isMaximized() ? parts_.window.unmaximize() : parts_.window.maximize();
}

void TitleBar::paintEvent(QPaintEvent*) { QPainter(this).fillRect(rect(), appThemeTokensOf(this).colors.bgBar); }

// Escape is used up only while the menus are open; otherwise it goes on to Panel like other keys.
void TitleBar::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape && menus_.isExpanded()) menus_.closeAll();
    else Panel::keyPressEvent(event);
}

void TitleBar::mousePressEvent(QMouseEvent* event) {
    // Cleared for every button, so that pressing another one during a left press calls off the
    // drag.
    pressed_.reset();
    if (event->button() == Qt::LeftButton) pressed_ = event->position().toPoint();
}

/// A drag, not a trembling click, moves the window.
void TitleBar::mouseMoveEvent(QMouseEvent* event) {
    // No release is handled, so a press point may be left over; moves without the left button held
    // are ignored for that reason.
    if (!pressed_ || !(event->buttons() & Qt::LeftButton)) return;
    const QPoint way = event->position().toPoint() - *pressed_;
    // With a drag distance of 10, a way of (6, 3) is 9 and does nothing, while (6, 4) is 10 and
    // starts the move. Clearing the point then makes one press start at most one move.
    if (way.manhattanLength() < QApplication::startDragDistance()) return;
    pressed_.reset();
    if (!parts_.window.isFullScreen()) parts_.window.startDragging();
}

void TitleBar::mouseDoubleClickEvent(QMouseEvent* event) {
    // The first press of the double click left its point behind. Without this, a small movement
    // with the button still down would drag the window just after its size changed.
    pressed_.reset();
    if (event->button() == Qt::LeftButton && !parts_.window.isFullScreen()) toggleMaximized();
}

}  // namespace quillo
