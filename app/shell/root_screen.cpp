/*
 * Fills the widget with the theme's canvas colour, again on each theme change, and logs the age of
 * the process once.
 */
#include "app/shell/root_screen.h"

#include <QPainter>

#include "app/base/log.h"
#include "app/settings/theme/theme_tokens.h"
#include "platform/process/process_age.h"

namespace quillo {

RootScreen::RootScreen() : theme_(listenToAppTheme([this] { update(); })) { setAttribute(Qt::WA_OpaquePaintEvent); }

void RootScreen::paintEvent(QPaintEvent*) {
    QPainter(this).fillRect(rect(), appThemeTokens().colors.bgCanvas);
    if (painted_) return;
    painted_ = true;
    // Queued, so that it runs only after this first paint has returned.
    QTimer::singleShot(0, this, [] {
        logLine("AppEntry", QStringLiteral("first frame after %1 ms").arg(platform::processAge().count()));
    });
}

}  // namespace quillo
