/*
 * Turns table entries into views whose keys decide whether a panel is kept or made anew when the
 * session changes.
 */
#include "app/shell/docks/panel_table.h"

#include <QObject>

namespace quillo {

namespace {

constexpr int kKeysASession = 1000;

}  // namespace

bool PanelTable::isWanted(PanelPlace place, EditorContext& session) const {
    const auto found = places_.find(place);
    return found != places_.end() && (!found->second.isWanted || found->second.isWanted(session));
}

View PanelTable::view(PanelPlace place, const Session& session) const {
    // isWanted() is false for a place without an entry, so at() can't throw here.
    return isWanted(place, session.context) ? viewOf(places_.at(place), int(place), session) : View();
}

View PanelTable::toolSettings(AppTool tool, const Session& session) const {
    const auto found = tools_.find(tool);
    // Tools count from 500 within a session's thousand, apart from the places: in session 3, tool
    // 4 gets 3504 and place 4 gets 3004.
    return found == tools_.end() ? View() : viewOf(found->second, kKeysASession / 2 + int(tool), session);
}

View PanelTable::viewOf(const Entry& entry, int key, const Session& session) {
    // The key leaves out the session number, so it stays the same across documents.
    if (entry.makeOnce) return widget<QWidget>(entry.makeOnce).key(key);
    // `context` is captured by reference; the copy of keepAlive goes along with it.
    const auto make = [make = entry.make, &context = session.context, keepAlive = session.keepAlive] {
        std::unique_ptr<QWidget> panel = make(context);
        // A panel that is taken away ends a moment later than its tab.
        QObject::connect(panel.get(), &QObject::destroyed, [keepAlive] {});
        return panel;
    };
    return widget<QWidget>(make).key(kKeysASession * session.number + key);
}

}  // namespace quillo
