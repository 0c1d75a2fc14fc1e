/*
 * Turns actions into the ids used by key-binding files and back, and workspace names into the
 * actions that open them. Both directions share commandId, so an id that is written is also found
 * again.
 */
#include "app/base/app_action.h"

#include "app/base/shell_enums.h"

namespace quillo {

QString commandId(AppAction action) {
    QString id;
    if (action == AppAction::none || action == AppAction::zoomCanvas) return id;
    for (const char letter : enumName(action)) {
        // Each capital starts a new word, so viewZoomIn becomes view_zoom_in.
        if (letter >= 'A' && letter <= 'Z') id += QLatin1Char('_');
        id += QChar(QLatin1Char(letter)).toLower();
    }
    return id;
}

AppAction actionOfCommandId(QAnyStringView id) {
    // Built once, at the first call. Each id sits at its action's number, which lets the position
    // found below be cast back to an action.
    static const auto ids = [] {
        std::array<QString, kEnumCount<AppAction>> made;
        for (const AppAction action : enumMembers<AppAction>()) made[std::size_t(action)] = commandId(action);
        return made;
    }();
    if (id.isEmpty()) return AppAction::none;
    const auto found = std::find_if(ids.begin(), ids.end(), [&](const QString& known) { return id == known; });
    return found == ids.end() ? AppAction::none : AppAction(found - ids.begin());
}

AppAction actionOfMode(QAnyStringView name) {
    const auto mode = modeOfName(name);
    if (!mode) return AppAction::none;
    switch (*mode) {
        case AppMode::physical: return AppAction::modePhysical;
        case AppMode::image: return AppAction::modeImage;
        case AppMode::rig: return AppAction::modeRig;
        case AppMode::stage: return AppAction::modeStage;
        case AppMode::cloud: return AppAction::modeCloud;
    }
    return AppAction::none;
}

}  // namespace quillo
