#pragma once

#include "app/cloud/pages/support/support_drafts.h"
#include "app/cloud/state/qil_cloud_service.h"
#include "app/cloud/support/announcement_service.h"
#include "app/ui/kit/icon.h"
#include "app/ui/view/focus.h"
#include "app/ui/view/panel.h"

namespace quillo {

/// What the support page shows beside its list: "new" for the form that begins a thread, or "thread:", "poll:" or
/// "announcement:" with an id; nothing when empty.
class SupportSelection final : public ValueNotifier<QString> {};

/// Messages, open polls and news in one list, newest first, with the chosen one beside it. Signed out, the news stay.
class SupportPage final : public Panel {
public:
    struct Inputs {
        QilCloudService& cloud;
        AnnouncementService& announcements;
        SupportSelection& selection;
        SupportDrafts& drafts;
        std::function<void()> signIn{};
        bool hasTitle = true;  // false where the surroundings have one
    };
    explicit SupportPage(Inputs inputs);

protected:
    View build() override;
    void showEvent(QShowEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    struct Item {
        QString key{};
        QString id{};
        Icon icon{};
        QString title{};
        QString subtitle{};
        QDateTime time{};
        int count = 0;
    };
    std::vector<Item> items() const;
    void writeNewMessage();
    View listPane(const std::vector<Item>& items);
    View detailPane(const std::vector<Item>& items);
    View announcementView(const QString& id);
    QString errorText() const;
    View errorLine();
    bool isNarrow() const;
    Task<> refresh(CloudCall how = CloudCall::silent);

    const Inputs with_;
    bool wasNarrow_ = false;
    FocusNode subjectField_;  // of a new message
    int signIn_ = -1;
    bool isLoading_ = false;
    LifetimeGuard guard_;
    ListenerScope scope_;
};

}  // namespace quillo
