#pragma once

#include "app/base/timers.h"
#include "app/cloud/panels/invite/session_invites_port.h"
#include "app/collab/session/collab_session_service.h"
#include "app/ui/view/panel.h"

namespace quillo {

class StageItem;
class StageScene;

/// The session as the list of people to ask sees it.
class SessionInvites final : public SessionInvitesPort {
public:
    explicit SessionInvites(CollabSessionService& session) : session_(session) {
        changes_ = session.listen([this] { notifyListeners(); });
    }

    std::set<QString> invitedHandles() const override;
    bool isBusy() const override { return session_.isBusy(); }
    QString errorText() const override { return {}; }  // it stands beside the invites
    Task<bool> invite(QString handle) override { return session_.invite(handle); }

private:
    CollabSessionService& session_;
    Subscription changes_;
};

/// The card of live sessions.
class CollabPanel final : public Panel {
public:
    struct Inputs {
        QilCloudService& cloud;
        CollabSessionService& session;
        CollabService& link;
        StageScene& stage;
    };
    explicit CollabPanel(const Inputs& inputs);

protected:
    View build() override;

private:
    struct Button {
        QString label;
        std::function<Task<bool>()> run;
        QString tooltip = {};
    };

    View invites();
    View outgoingRow(const CollabInviteOut& invite);
    View incomingRow(const CollabInviteOut& invite);
    View inviteRow(const CollabInviteOut& invite, QString label, std::vector<Button> buttons, QString figures = {});
    /// The rig that came with an invite; null while it isn't on the stage.
    const StageItem* rigOf(const QString& invite) const;
    QString linkWord(const CollabInviteOut& invite) const;
    View linkState();
    Views hostView();
    Views guestView();
    View peerRow(const CollabPeer& peer);
    View note(QString text, QColor color = {});
    Callback<void()> action(std::function<Task<bool>()> run);

    const Inputs with_;
    SessionInvites people_;
    IntervalTimer refresh_;  // rates fall without anybody telling
};

}  // namespace quillo
