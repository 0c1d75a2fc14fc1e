#pragma once

#include "app/base/subscription.h"
#include "app/base/timers.h"
#include "app/ui/kit/control.h"

namespace quillo {

class BackgroundTaskTracker;
class NoticeCentre;
class StatusLine;
class TabManager;

/// What the app tells in passing, in the lower left corner of its parent: which of several documents is shown, what
/// is under way, new notices and the status line's message. Hidden while there is nothing to tell.
class StatusMessage final : public KControl {
    Q_OBJECT

public:
    struct Sources {
        const TabManager& documents;
        const BackgroundTaskTracker& tasks;
        const NoticeCentre& notices;
        const StatusLine& line;
    };
    StatusMessage(const Sources& sources, QWidget& parent);

    ControlInfo info() const override { return {.role = QAccessible::StaticText, .label = message_}; }

protected:
    void paint(QPainter& painter) override;

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void showNewNotice();
    void show();
    void place();

    const Sources sources_;
    QString message_;
    QString notice_;
    int newestNotice_;
    Debouncer changes_;
    Debouncer noticeEnd_;
    ListenerScope listeners_;
};

}  // namespace quillo
