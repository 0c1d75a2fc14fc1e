/*
 * Sets up the application once for the kit and repaints it on each change of theme. prepareKit
 * loads the fonts before it sets the style and calls refreshWindows, whose theme may name them,
 * and then has refreshWindows called again by the theme's listener.
 */
#include "app/ui/kit/prepare.h"

#include <QApplication>
#include <QDir>
#include <QFontDatabase>

#include "app/base/log.h"
#include "app/settings/assets/asset_path.h"
#include "app/ui/kit/accessible_control.h"
#include "app/ui/kit/last_input.h"
#include "app/ui/kit/paint_pace.h"
#include "app/ui/kit/scopes.h"
#include "app/ui/kit/toolkit_theme.h"
#include "app/ui/kit/tooltip.h"

namespace quillo {

namespace {

void loadFonts() {
    const QDir folder(assetPath(QStringLiteral("fonts")));
    const QFileInfoList fonts = folder.entryInfoList({QStringLiteral("*.ttf")}, QDir::Files, QDir::Name);
    if (fonts.isEmpty()) logLine("Kit", QStringLiteral("no fonts in %1; using the system's").arg(folder.path()));
    for (const QFileInfo& font : fonts) {
        // A font that can't be read is logged and the others still load.
        if (QFontDatabase::addApplicationFont(font.filePath()) < 0) {
            logLine("Kit", QStringLiteral("can't read the font %1").arg(font.filePath()));
        }
    }
}

}  // namespace

void refreshWindows() {
    const ToolkitTheme theme = buildDarkToolkitTheme(appThemeTokens());
    // Setting a font or palette sends change events through the widgets, so equal ones are
    // skipped.
    if (QApplication::font() != theme.font) QApplication::setFont(theme.font);
    if (QApplication::palette() != theme.palette) QApplication::setPalette(theme.palette);
    for (QWidget* window : QApplication::topLevelWidgets()) refreshBelow(window);
}

void prepareKit() {
    static QPointer<QApplication> prepared;
    // The pointer clears itself when the application is destroyed, so a later application is
    // prepared anew. It is set before the work below, which makes a nested call return here.
    if (prepared == qApp) return;
    prepared = qobject_cast<QApplication*>(QCoreApplication::instance());
    loadFonts();
    installAccessibleControls();
    installTooltips();
    installLastInput();
    installPaintPace();
    QApplication::setStyle(new ToolkitStyle);
    refreshWindows();
    static Subscription subscription;
    subscription = listenToAppTheme(refreshWindows);
}

}  // namespace quillo
