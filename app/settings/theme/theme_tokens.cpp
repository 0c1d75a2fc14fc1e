/*
 * Keeps the look in force in one object for the whole app, made at first use, which also holds the
 * listeners to its changes.
 */
#include "app/settings/theme/theme_tokens.h"

#include "app/base/change_notifier.h"

namespace quillo {

namespace {

struct AppTheme : ChangeNotifier {
    ThemeTokens tokens;
};

AppTheme& appTheme() {
    static AppTheme theme;
    return theme;
}

}  // namespace

const KeyedStyle& ThemeDynamicCard::styleFor(const QString& toolKey) const {
    const KeyedStyle* found = tools.get(toolKey);
    return found ? *found : style;
}

const ThemeTokens& appThemeTokens() { return appTheme().tokens; }

Subscription listenToAppTheme(std::function<void()> changed) { return appTheme().listen(std::move(changed)); }

void setAppThemeTokens(ThemeTokens tokens) {
    // Stored before the listeners are told, so they already read the new look.
    appTheme().tokens = std::move(tokens);
    appTheme().notifyListeners();
}

}  // namespace quillo
