/*
 * Holds notices newest first and tells listeners after a change. A refused load is logged first
 * and then shown as a keyed warning, so a repeat replaces its predecessor.
 */
#include "app/notices/notice_centre.h"

#include <algorithm>

#include <QFileInfo>

#include "app/base/log.h"

namespace quillo {

bool NoticeCentre::hasWarning() const {
    return std::any_of(notices_.begin(), notices_.end(),
                       [](const Notice& notice) { return notice.level == AppNoticeKind::warning; });
}

int NoticeCentre::showNotice(Notice notice) {
    if (!notice.key.isEmpty()) std::erase_if(notices_, [&](const Notice& other) { return other.key == notice.key; });
    const int id = nextId_++;
    notice.id = id;
    notice.createdAt = QDateTime::currentDateTime();
    notices_.insert(notices_.begin(), std::move(notice));
    notifyListeners();
    return id;
}

void NoticeCentre::removeNotice(const QString& key) {
    if (std::erase_if(notices_, [&](const Notice& notice) { return notice.key == key; }) > 0) notifyListeners();
}

void NoticeCentre::dismiss(int id) {
    const auto found =
        std::find_if(notices_.begin(), notices_.end(), [&](const Notice& notice) { return notice.id == id; });
    if (found == notices_.end()) return;
    // The callback is moved out because erasing destroys the notice. It runs last, when the list
    // no longer holds the notice and listeners know, so it may itself change the list.
    const auto onDismissed = std::move(found->onDismissed);
    notices_.erase(found);
    notifyListeners();
    if (onDismissed) onDismissed();
}

void reportLoadRefused(NoticeCentre* notices, const QString& reason, const QString& path) {
    const QString text = path.isEmpty() ? reason : QFileInfo(path).fileName() + QStringLiteral(": ") + reason;
    logLine("IOUtils", QStringLiteral("load refused - ") + text);
    // The key holds the full path while the text has just the file name, so files of the same name
    // in two folders keep separate notices.
    if (notices)
        notices->showNotice(
            {.message = text, .level = AppNoticeKind::warning, .key = QStringLiteral("load-refused") + path});
}

}  // namespace quillo
