#pragma once

#include <map>

#include <QSize>
#include <QString>

#include "app/base/change_notifier.h"
#include "app/base/subscription.h"
#include "platform/channels/method_channel.h"

namespace quillo {

/// The docks that the artist has taken out into windows of their own. Listeners hear when one comes or goes.
class MultiWindowService final : public ChangeNotifier {
public:
    /// `engineId` is what the host program asks for; see platform::AppHost.
    MultiWindowService(platform::Messenger& messenger, qint64 engineId);

    /// Shows the panel's window; it is made at the first time, with this size.
    void showPanel(const QString& panel, QSize size);
    void hidePanel(const QString& panel);
    /// Lets the panel's window follow the pointer until the mouse button goes up.
    void startPanelDrag(const QString& panel);

    bool isShown(const QString& panel) const;
    /// The host's view behind a panel that was shown before.
    std::optional<qint64> viewId(const QString& panel) const;

private:
    struct Entry {
        qint64 viewId;
        bool visible;
    };
    void setVisible(Entry& entry, bool visible);
    void sendBorderColors();
    platform::MethodReply handleCall(const platform::MethodCall& call);

    const qint64 engineId_;
    platform::MethodChannel channel_;
    std::map<QString, Entry> panels_;
    Subscription theme_;
};

}  // namespace quillo
