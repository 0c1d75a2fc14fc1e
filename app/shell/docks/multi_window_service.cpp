/*
 * Keeps one host window per panel name, and tells listeners when a window is shown or hidden.
 * Requests go out over a method channel, and the host reports back on the same channel when a
 * window was hidden from its side. Both directions end in setVisible(), so the map of entries and
 * the listeners stay in step. An entry is added once the host has returned a view id and stays
 * after hiding, so showing the panel again reuses that view.
 */
#include "app/shell/docks/multi_window_service.h"

#include "app/settings/theme/theme_tokens.h"

namespace quillo {

namespace {

const QString kChannel = QStringLiteral("vantor/multiview");

quint32 borderColor() { return appThemeTokens().colors.border.rgba(); }

}  // namespace

// theme_ is the last member, so it is built after panels_ and channel_, which its callback uses,
// and destroyed before them.
MultiWindowService::MultiWindowService(platform::Messenger& messenger, qint64 engineId)
    : engineId_(engineId), channel_(messenger, kChannel), theme_(listenToAppTheme([this] { sendBorderColors(); })) {
    channel_.setHandler([this](const platform::MethodCall& call) { return handleCall(call); });
}

void MultiWindowService::showPanel(const QString& panel, QSize size) {
    if (const auto found = panels_.find(panel); found != panels_.end()) {
        // The view exists already, so `size` has no effect here.
        channel_.invoke(QStringLiteral("showView"), QVariantMap{{QStringLiteral("viewId"), found->second.viewId}});
        setVisible(found->second, true);
        return;
    }
    const platform::MethodReply reply =
        channel_.invoke(QStringLiteral("createView"), QVariantMap{{QStringLiteral("engineId"), engineId_},
                                                                  {QStringLiteral("width"), size.width()},
                                                                  {QStringLiteral("height"), size.height()},
                                                                  {QStringLiteral("borderColor"), borderColor()}});
    bool isId = false;
    const qint64 id = reply.value().toLongLong(&isId);
    // Without a usable id nothing is stored, so the next showPanel() asks for a new view. Zero
    // counts as a valid id.
    if (!isId || id < 0) return;
    panels_.emplace(panel, Entry{id, true});
    notifyListeners();
}

void MultiWindowService::hidePanel(const QString& panel) {
    const auto found = panels_.find(panel);
    if (found == panels_.end() || !found->second.visible) return;
    channel_.invoke(QStringLiteral("hideView"), QVariantMap{{QStringLiteral("viewId"), found->second.viewId}});
    setVisible(found->second, false);
}

void MultiWindowService::startPanelDrag(const QString& panel) {
    if (const auto id = viewId(panel)) channel_.invoke(QStringLiteral("startDrag"), QVariantMap{{QStringLiteral("viewId"), *id}});
}

bool MultiWindowService::isShown(const QString& panel) const {
    const auto found = panels_.find(panel);
    return found != panels_.end() && found->second.visible;
}

std::optional<qint64> MultiWindowService::viewId(const QString& panel) const {
    const auto found = panels_.find(panel);
    return found == panels_.end() ? std::nullopt : std::optional(found->second.viewId);
}

void MultiWindowService::setVisible(Entry& entry, bool visible) {
    // Listeners hear of real changes only: a panelHidden call for an entry that hidePanel() has
    // already marked notifies nobody again.
    if (std::exchange(entry.visible, visible) != visible) notifyListeners();
}

void MultiWindowService::sendBorderColors() {
    // Hidden windows get the colour too, since showing them again doesn't send it.
    for (const auto& [panel, entry] : panels_)
        channel_.invoke(QStringLiteral("setBorderColor"),
                        QVariantMap{{QStringLiteral("viewId"), entry.viewId}, {QStringLiteral("color"), borderColor()}});
}

platform::MethodReply MultiWindowService::handleCall(const platform::MethodCall& call) {
    if (call.method != QLatin1String("panelHidden")) return platform::MethodReply::notImplemented();
    for (auto& [panel, entry] : panels_) {
        // An invalid argument would convert to 0 and could match the view with id 0.
        if (call.argument.isValid() && entry.viewId == call.argument.toLongLong()) {
            setVisible(entry, false);
            break;
        }
    }
    return platform::MethodReply::success();
}

}  // namespace quillo
