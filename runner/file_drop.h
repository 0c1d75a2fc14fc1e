#pragma once

#include <QObject>

#include "platform/channels/method_channel.h"

class QDropEvent;
class QWindow;

namespace quillo {

/// Sends the paths of files and folders that are dropped on a window to the app: one call "dropped"
/// for each drop. Takes them whatever control they fall on.
class FileDrop : public QObject {
    Q_OBJECT

public:
    explicit FileDrop(platform::Messenger& messenger);

    void attach(QWindow& window);

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void sendDroppedPaths(const QStringList& paths);

    platform::MethodChannel channel_;
};

}  // namespace quillo
