#pragma once

#include <optional>

#include "app/base/timers.h"
#include "app/notices/notice_centre.h"

namespace quillo {

/// The one line in which the app tells something in passing. Every message ends up among the notices: after five
/// seconds, or as soon as the next one takes its place.
class StatusLine : public ChangeNotifier {
public:
    explicit StatusLine(NoticeCentre& notices) : notices_(notices) {}

    void show(QString text, AppNoticeKind level = AppNoticeKind::info);
    /// Empty while there is no message.
    const QString& text() const { return text_; }
    /// Ends the present message.
    void flush();

private:
    struct Message {
        QString text;
        AppNoticeKind level;
    };

    NoticeCentre& notices_;
    QString text_;
    std::optional<Message> pending_;
    Debouncer clearTimer_{"StatusLine", std::chrono::seconds(5), [this] { flush(); }};
};

}  // namespace quillo
