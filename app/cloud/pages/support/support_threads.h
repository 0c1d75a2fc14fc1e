#pragma once

#include <QPointer>
#include <QScrollBar>

#include "app/cloud/pages/support/support_drafts.h"
#include "app/cloud/state/qil_cloud_service.h"
#include "app/ui/view/focus.h"
#include "app/ui/view/panel.h"

namespace quillo {

/// The messages of one thread, with a field for the next one. It opens at the newest, which counts as read once it was
/// in sight.
class SupportThreadPanel final : public Panel {
public:
    SupportThreadPanel(QilCloudService& cloud, QString id, TextController reply);

protected:
    View build() override;
    void showEvent(QShowEvent* event) override;

private:
    View messageCard(const SupportMessageOut& message) const;
    View replyArea();
    void showNewest();
    void markRead();
    Task<> load();
    Task<> read();
    void send();

    QilCloudService& cloud_;
    const QString id_;
    const TextController reply_;
    bool isSending_ = false;
    QPointer<QScrollBar> scrollBar_;  // of the messages
    bool isAtNewest_ = true;
    bool isReading_ = false;
    bool hasFailed_ = false;
    LifetimeGuard guard_;
    ListenerScope scope_;
};

/// Begins a thread; `created` is told its id.
class NewSupportThreadForm final : public Panel {
public:
    /// Whoever opens it for the artist gives `subjectField` the focus.
    NewSupportThreadForm(QilCloudService& cloud, SupportDrafts& drafts, const FocusNode& subjectField,
                         std::function<void(QString id)> created)
        : cloud_(cloud),
          subjectField_(subjectField),
          created_(std::move(created)),
          subject_(drafts.newSubject()),
          body_(drafts.newMessage()) {}

protected:
    View build() override;

private:
    void send();

    QilCloudService& cloud_;
    const FocusNode subjectField_;
    const std::function<void(QString id)> created_;
    const TextController subject_;
    const TextController body_;
    bool isSending_ = false;
    bool hasFailed_ = false;
    LifetimeGuard guard_;
};

}  // namespace quillo
