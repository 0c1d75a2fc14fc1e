/*
 * Declares a cloud page that shows either an info or a members view of one organisation, with
 * `CloudNavigation` settling which. The same page object serves both views, so moving the
 * navigation changes its content without a new page. Requests that are just a method, a path and a
 * JSON body go through `change()`, while creating, closing, handing over and inviting have tasks
 * of their own.
 */
#pragma once

#include "app/cloud/pages/frame/cloud_page.h"
#include "app/ui/kit/row_parts.h"
#include "app/ui/kit/text_controller.h"

namespace quillo {

/// One of the artist's businesses, with its facts or its people as the navigation says, and the invites to others.
class BusinessPage final : public CloudPage {
public:
    BusinessPage(QilCloudService& cloud, CloudNavigation& navigation);

protected:
    Page page() override;
    QString title() const override;
    Task<> refresh(CloudCall) override;
    void forgetUser() override;

private:
    Page infoPage();
    View noBusiness() const;
    Page membersPage();
    View chooser();
    View receivedInvites();
    Views facts(const OrganisationOut& business);
    View inviteRow();
    View peopleTable();
    std::vector<KRowAction::Props> actionsOn(const OrgMemberOut& member, const QString& role, const QString& path);
    View sentInvites();

    const OrganisationOut* current() const;
    const OrganisationDetailOut* detail() const;
    QString myRole() const;
    bool isMe(const PublicUserOut& person) const;
    Callback<void()> unlessBusy(std::function<void()> action) const;

    void onCloudChanged();
    Task<> loadDetail();
    // Takes its arguments by value and moves them on, so the task that `run()` gets doesn't lean
    // on the caller's strings. Without a body, an empty `Json` is passed.
    void change(QByteArray method, QString path, Json body = {}) {
        run(runAndReload(std::move(method), std::move(path), std::move(body)));
    }
    Task<QString> runAndReload(QByteArray method, QString path, Json body);
    void invite();
    Task<QString> sendInvite(QString handle, QString role);
    Task<QString> create();
    Task<> rename(OrganisationOut business);
    Task<QString> handOver(OrganisationOut business);
    Task<QString> close(OrganisationOut business);
    QString lastErrorText() const;

    // Kept as a reference: the navigation has to outlive the page.
    CloudNavigation& navigation_;
    QString selected_;  // id; the first one while nothing else is chosen
    std::optional<OrganisationDetailOut> detail_;
    int loads_ = 0;
    int seenRevision_ = -1;
    TextController filter_;
    TextController invitee_;
    QString inviteRole_ = QStringLiteral("member");
    bool isInviting_ = false;
    ListenerScope scope_;
};

}  // namespace quillo
