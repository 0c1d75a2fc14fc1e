/*
 * Shows one message at a time and hands it to the notices when it ends, be it by the timer, a
 * flush or the next message.
 */
#include "app/notices/status_line.h"

#include <utility>

namespace quillo {

void StatusLine::show(QString text, AppNoticeKind level) {
    flush();
    text_ = text;
    pending_ = Message{std::move(text), level};
    clearTimer_.request();
    notifyListeners();
}

void StatusLine::flush() {
    clearTimer_.cancel();
    // Emptied before the notice is shown, so a listener that flushes again finds nothing to
    // archive twice.
    const std::optional<Message> ended = std::exchange(pending_, std::nullopt);
    if (!ended) return;
    notices_.showNotice({.message = ended->text, .level = ended->level});
    if (text_ != ended->text) return;  // a listener has shown another
    text_.clear();
    notifyListeners();
}

}  // namespace quillo
