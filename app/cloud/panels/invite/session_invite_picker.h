/*
 * Lists the connections that the cloud service holds and sends invites through the session port.
 * Both are kept by reference and must outlive the panel, which owns only its search text.
 */
#pragma once

#include "app/cloud/panels/invite/session_invites_port.h"
#include "app/cloud/state/qil_cloud_service.h"
#include "app/ui/kit/text_controller.h"
#include "app/ui/view/panel.h"

namespace quillo {

/// The artist's connections, each to be asked to the stage.
class SessionInvitePicker final : public Panel {
public:
    SessionInvitePicker(QilCloudService& cloud, SessionInvitesPort& session) : cloud_(cloud), session_(session) {}

protected:
    View build() override;

private:
    View personRow(const PublicUserOut& person, bool isInvited);
    View note(QString text, QColor color = {}) const;

    QilCloudService& cloud_;
    SessionInvitesPort& session_;
    TextController search_;
};

}  // namespace quillo
