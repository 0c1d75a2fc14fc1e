/*
 * Lists the people who may work on a cloud project and lets the artist add or remove them. add()
 * and remove() do not touch the list themselves: they change it at the service and then call
 * load(), which replaces members_ as a whole and rebuilds. Failures end in showError(), whose text
 * stays at the foot until a load succeeds. The dialog may be closed while a request runs, so what
 * follows a request is tied to guard_.
 */
#include "app/cloud/pages/files/project_members_dialog.h"

#include "app/base/when_done.h"
#include "app/cloud/pages/sending/person_picker.h"
#include "app/cloud/state/cloud_texts.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/row_parts.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

ProjectMembersDialog::ProjectMembersDialog(QilCloudService& cloud, ProjectOut project)
    : cloud_(cloud), project_(std::move(project)) {
    load();
}

View ProjectMembersDialog::build() {
    watch(cloud_);
    const HubMessages say = hubMessages();
    const CommonMessages common = commonMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const bool isBusy = cloud_.isBusy();
    // Stays empty while the cloud is busy, so that no second change can be started from here; the
    // members' remove actions below follow the same rule.
    Callback<void()> share;
    if (!isBusy) share = [this] { spawn(add(), "ProjectMembersDialog"); };

    Views rows;
    rows.add(view<KLabelValueRow>(
        {.label = common.version(), .value = project_.headSeq ? QString::number(*project_.headSeq) : common.none()}));
    rows.add(view<KLabelValueRow>({.label = say.updated(), .value = formatDateTime(project_.updatedAt)}));
    if (!project_.description.isEmpty())
        rows.add(view<KLabelValueRow>({.label = common.description(), .value = project_.description}));
    rows.add(row(
        {.padding = {0, theme.spacing.sm, 0, 0}, .align = Align::Center},
        {view<KText>({.text = say.sharedWithCount(int(members_.size())), .style = &TextStyleSet::titleBold}).expand(),
         view<KRowAction>({.label = say.shareWithDots(), .onTap = std::move(share)})}));
    if (members_.empty()) rows.add(view<KText>({.text = say.nobodyYet(), .style = &TextStyleSet::smallMuted}));
    Views people;
    for (const ProjectMemberOut& member : members_) {
        Callback<void()> remove;
        // The id is copied into the callback, because a load may replace members_ while the row
        // still exists. Removing goes by user id, so a member without one gets no callback.
        if (!isBusy && member.user.id) remove = [this, id = *member.user.id] { this->remove(id); };
        people.add(view<KRow>({.title = personText(member.user),
                               .trailing = {view<KText>({.text = formatDateTime(member.createdAt).left(10),
                                                         .style = &TextStyleSet::smallMuted}),
                                            view<KRowAction>({.label = common.remove(),
                                                              .onTap = std::move(remove),
                                                              .tone = KRowActionTone::danger})}})
                       .key(member.user.handle));
    }
    rows.add(scrolling(column(std::move(people))));
    if (!error_.isEmpty()) rows.add(view<KText>({.text = error_, .color = theme.colors.error, .maxLines = 0}));
    return view<KSheetDialog>(
        {.title = say.shareName(project_.name),
         .content = column(std::move(rows)),
         .contentWidth = 360,
         .actions = {view<KButton>(
             {.label = common.close(), .variant = KButtonVariant::subtle, .onTap = [this] { cancel(); }})}});
}

void ProjectMembersDialog::showError(const QString& text) {
    // What the service says went wrong wins; the caller's text is the fallback for when it has
    // kept no error.
    error_ = cloud_.lastError().isEmpty() ? text : cloud_.lastError();
    requestRebuild();
}

void ProjectMembersDialog::load() {
    whenDone(guard_, cloud_.fetchProjectMembers(project_.id), "ProjectMembersDialog",
             [this](std::optional<std::vector<ProjectMemberOut>> members) {
                 // No value means that the fetch failed: members_ keeps the people listed so far
                 // and only the error is added.
                 if (!members) return showError(commonMessages().thatDidNotWorkSentence());
                 members_ = std::move(*members);
                 error_.clear();
                 requestRebuild();
             });
}

Task<> ProjectMembersDialog::add() {
    // Taken before the first wait. The dialog may go during each co_await, so this is tested
    // before a member is used again.
    const WeakGuard alive = guard_.watch();
    const std::optional<PublicUserOut> person = co_await pickPublicUser(this, cloud_, hubMessages().shareWith());
    // Closing the picker without a choice is no failure and shows no error.
    if (!alive || !person) co_return;
    const bool isAdded = co_await cloud_.addProjectMember(project_.id, person->handle);
    if (!alive) co_return;
    if (isAdded) load();
    else showError(hubMessages().sharingFailed());
}

void ProjectMembersDialog::remove(const QString& userId) {
    // The row stays until the service has agreed and the list has been fetched again, so a refused
    // removal leaves the person listed.
    whenDone(guard_, cloud_.removeProjectMember(project_.id, userId), "ProjectMembersDialog", [this](bool isRemoved) {
        if (isRemoved) load();
        else showError(hubMessages().couldNotWithdrawAccess());
    });
}

}  // namespace quillo
