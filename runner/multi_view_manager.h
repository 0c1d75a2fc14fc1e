#pragma once

#include <map>
#include <memory>

#include <QColor>
#include <QSize>

#include "platform/channels/method_channel.h"

namespace quillo {

class FileDrop;
class PanelWindow;
class ViewWidget;

/// Makes, shows and hides the app's panel windows on the channel "vantor/multiview". A panel, once
/// made, lives as long as the manager.
class MultiViewManager {
public:
    /// `engineId` is what the app must name to get a panel; `drops` takes the files dropped on one.
    MultiViewManager(platform::Messenger& messenger, qint64 engineId, FileDrop* drops);
    ~MultiViewManager();

    /// The new panel's view id, or -1.
    qint64 createView(qint64 engineId, QSize size, QColor border);

    /// Null when there is no such panel.
    ViewWidget* view(qint64 viewId) const;

private:
    platform::MethodReply handleMultiViewCall(const platform::MethodCall& call);
    PanelWindow* panelOf(const platform::MethodCall& call) const;

    qint64 engineId_;
    FileDrop* drops_;
    std::map<qint64, std::unique_ptr<PanelWindow>> panels_;
    platform::MethodChannel channel_;
};

}  // namespace quillo
