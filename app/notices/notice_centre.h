#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QDateTime>
#include <QHashFunctions>
#include <QString>

#include "app/base/change_notifier.h"
#include "app/base/shell_enums.h"

namespace quillo {

/// A button beside a notice.
struct NoticeAction {
    QString label{};
    std::function<void()> run{};
};

struct Notice {
    QString message{};
    AppNoticeKind level = AppNoticeKind::info;
    QString key{};  // takes the place of a present notice with the same key, unless it is empty
    std::function<void()> onDismissed{};
    std::optional<NoticeAction> action{};

    // Given by the list.
    int id = 0;
    QDateTime createdAt{};
};

/// The notices that the user has not dismissed yet, newest first.
class NoticeCentre : public ChangeNotifier {
public:
    const std::vector<Notice>& notices() const { return notices_; }
    bool hasWarning() const;

    ///   centre.showNotice({.message = text, .level = AppNoticeKind::warning});
    /// Gives the notice's id.
    int showNotice(Notice notice);
    /// What the user does. Nothing for a notice that is gone.
    void dismiss(int id);
    /// Takes the notice with that key away when it no longer holds; nobody dismissed it.
    void removeNotice(const QString& key);

private:
    std::vector<Notice> notices_;
    int nextId_ = 0;
};

/// Tells why something was not opened: in the log and, once there is one, in the list. There the latest refusal of each
/// file stays, with its name, and the latest of what has none.
void reportLoadRefused(NoticeCentre* notices, const QString& reason, const QString& path = {});

}  // namespace quillo
