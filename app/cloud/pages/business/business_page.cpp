/*
 * Shows the organisations of the user and carries out changes to them, on an info page and a
 * members page. Two sources feed the views: the list in the cloud state, and detail_, which is
 * fetched for one organisation at a time. current() picks from the list and detail() hands out
 * detail_ only when it belongs to that pick, so views must cope with a null detail. Most changes
 * pass through runAndReload; a new organisation revision triggers loadDetail, which ignores
 * answers that a later load has overtaken.
 */
#include "app/cloud/pages/business/business_page.h"

#include "app/cloud/pages/frame/cloud_tree.h"
#include "app/cloud/pages/parts/forms.h"
#include "app/cloud/pages/parts/people.h"
#include "app/cloud/pages/parts/record_rows.h"
#include "app/cloud/state/cloud_texts.h"
#include "app/l10n/collab_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/ui/kit/select.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr double kActionsWidth = 190;  // one grid for all tables of a page

const QString kOwner = QStringLiteral("owner");
const QString kAdmin = QStringLiteral("admin");
const QString kMember = QStringLiteral("member");

// Any role other than owner and admin reads as member, an empty one included.
QString roleText(const QString& role) {
    const HubMessages say = hubMessages();
    return role == kOwner ? say.owner() : role == kAdmin ? say.admin() : say.member();
}

}  // namespace

BusinessPage::BusinessPage(QilCloudService& cloud, CloudNavigation& navigation)
    : CloudPage(cloud), navigation_(navigation) {
    scope_.listen(cloud_, [this] { onCloudChanged(); });
}

QString BusinessPage::title() const { return cloudViewLabel(CloudView::company); }

// ---- What is loaded ----

Task<> BusinessPage::refresh(CloudCall) { co_await cloud_.refreshOrganisations(); }

// Clears only what was typed. selected_ and detail_ may stay, because current() passes over an id
// missing from the list and detail() refuses one that does not match.
void BusinessPage::forgetUser() {
    invitee_.clear();
    filter_.clear();
}

// The cloud reports other changes too, so the detail is fetched again only when the organisation
// revision has moved.
void BusinessPage::onCloudChanged() {
    if (seenRevision_ == cloud_.organisationRevision()) return;
    // Noted before the load starts, so that further notices during the load do not start another
    // for the same revision.
    seenRevision_ = cloud_.organisationRevision();
    spawn(loadDetail(), "BusinessPage");
}

// Fetches the detail of the current organisation, with the newest load winning. If load 1 is still
// waiting when load 2 starts, loads_ is 2, and load 1 finds 1 != 2 on its return and leaves
// detail_ alone.
Task<> BusinessPage::loadDetail() {
    const WeakGuard alive = guard_.watch();
    const int number = ++loads_;
    const OrganisationOut* const business = current();
    if (!business) {
        detail_.reset();
        requestRebuild();
        co_return;
    }
    // Copied before waiting, since the pointer leads into the cloud's list, which can change
    // meanwhile.
    const QString id = business->id;
    // A reload of what is already on screen runs as a silent call; the first load of an
    // organisation runs as a shown one.
    const bool isKnown = detail_ && detail_->id == id;
    std::optional<OrganisationDetailOut> loaded =
        co_await cloud_.fetchOrganisationDetail(id, isKnown ? CloudCall::silent : CloudCall::shown);
    if (!alive || number != loads_) co_return;
    // When the first load for an organisation fails, this stores the empty result and so drops the
    // detail of the one shown before.
    if (loaded || !isKnown) detail_ = std::move(loaded);  // out of reach, what was loaded stays to be read
    requestRebuild();
}

// The selected organisation, or the first one when selected_ is empty or no longer in the list;
// null only for an empty list. The pointer leads into the cloud state, so do not keep it across a
// co_await.
const OrganisationOut* BusinessPage::current() const {
    const auto& all = cloud_.state().organisations;
    for (const OrganisationOut& business : all)
        if (business.id == selected_) return &business;
    return all.empty() ? nullptr : &all.front();
}

// Null while the detail is missing or still belongs to another choice, for example just after
// switching in the chooser.
const OrganisationDetailOut* BusinessPage::detail() const {
    const OrganisationOut* const business = current();
    return business && detail_ && detail_->id == business->id ? &*detail_ : nullptr;
}

// Until the detail arrives the role comes from the list entry, so it can be known while detail()
// is still null. Without an organisation it is empty.
QString BusinessPage::myRole() const { return detail() ? detail()->myRole : current() ? current()->myRole : QString(); }

// False as long as the user's own account is not loaded.
bool BusinessPage::isMe(const PublicUserOut& person) const {
    return cloud_.state().me && isSameHandle(cloud_.state().me->handle, person.handle);
}

// Decided when the view is built: during work the result is an empty callback, which leaves the
// control without an action.
Callback<void()> BusinessPage::unlessBusy(std::function<void()> action) const {
    if (isWorking()) return {};
    return action;
}

QString BusinessPage::lastErrorText() const {
    return cloud_.lastError().isEmpty() ? commonMessages().thatDidNotWorkSentence() : cloud_.lastError();
}

// ---- Pages ----

CloudPage::Page BusinessPage::page() {
    // Both pages are one panel, so a change of place has to rebuild it.
    watch(navigation_);
    return navigation_.place().business == CloudBusinessPage::members ? membersPage() : infoPage();
}

View BusinessPage::chooser() {
    const auto& all = cloud_.state().organisations;
    // With one organisation or none there is nothing to choose. Past this line the list has
    // entries, so current() below is not null.
    if (all.size() < 2) return {};
    std::vector<KOption<QString>> options;
    for (const OrganisationOut& business : all) options.push_back({business.id, business.name});
    // Rebuilds at once, before the load. In between detail() is null for the new choice, so the
    // old members are not shown under the new name.
    const auto choose = [this](const QString& id) {
        selected_ = id;
        requestRebuild();
        spawn(loadDetail(), "BusinessPage");
    };
    View select = view<KSelect<QString>>({.label = hubMessages().business(),
                                          .options = std::move(options),
                                          .value = current()->id,
                                          .onChanged = choose,
                                          .fills = true});
    return formSelect(this, std::move(select)).width(160);
}

CloudPage::Page BusinessPage::infoPage() {
    const HubMessages say = hubMessages();
    const OrganisationOut* const business = current();
    Page page{.title = title()};
    page.actions.add(chooser());
    // The button stands out only while the user has no organisation.
    page.actions.add(view<KButton>({.label = say.newBusiness(),
                                    .icon = "plus",
                                    .variant = business ? KButtonVariant::subtle : KButtonVariant::primary,
                                    .onTap = unlessBusy([this] { run(create()); })}));
    // Invites to the user do not depend on having an organisation, so they are shown in both
    // cases.
    page.rows.add(when(!cloud_.state().organisationInvites.empty(), [&] { return receivedInvites(); }));
    if (business) page.rows.add(column({facts(*business)}));
    else page.rows.add(noBusiness());
    return page;
}

// Tells apart three reasons for an empty list: still loading, a failed call, and really none. Only
// the last may claim that there is no account.
View BusinessPage::noBusiness() const {
    if (isLoading()) return pageLoading();
    if (!cloud_.lastError().isEmpty()) return {};  // it may only be out of reach
    return pageNote(hubMessages().noBusinessAccountYet());
}

CloudPage::Page BusinessPage::membersPage() {
    // Typing in the search field rebuilds the table; no request is made for it.
    watch(filter_);
    const HubMessages say = hubMessages();
    Page page{.title = say.members()};
    page.actions.add(chooser());
    page.actions.add(view<KSearchField>({.text = filter_, .hint = say.searchPeople(), .hairline = true}).width(280));
    // peopleTable dereferences current(), so this return has to stay ahead of it.
    if (!current()) {
        page.rows.add(noBusiness());
        return page;
    }
    // Only owners and admins may invite, and only once the detail is there.
    page.rows.add(when(detail() && (myRole() == kOwner || myRole() == kAdmin), [&] { return inviteRow(); }));
    page.rows.add(peopleTable());
    // sentInvites dereferences detail(), so it is handed over as a lambda behind this test and not
    // called directly.
    page.rows.add(when(detail() && !detail()->invites.empty(), [&] { return sentInvites(); }));
    return page;
}

View BusinessPage::receivedInvites() {
    const HubMessages say = hubMessages();
    KTable::Props table{.title = say.invites(),
                        .columns = {{.title = say.business(), .flex = 3},
                                    {.title = say.invitedBy(), .flex = 2},
                                    {.title = say.role(), .flex = 2},
                                    {.title = say.sent(), .flex = 2}},
                        .actionsWidth = kActionsWidth};
    for (const OrgInviteOut& invite : cloud_.state().organisationInvites) {
        // An invite without a known sender shows "@?".
        const QString inviter = QLatin1Char('@') + (invite.invitedBy ? invite.invitedBy->handle : QStringLiteral("?"));
        // Keeps a copy of the id, because the list of invites may be replaced before the tap.
        const auto accept = [this, id = invite.id] { change("POST", apiPath("/organisations/invites/{}/accept", id)); };
        const auto decline = [this, id = invite.id] {
            change("POST", apiPath("/organisations/invites/{}/decline", id));
        };
        table.entries.push_back(
            {.key = invite.id,
             .texts = {invite.organisationName, inviter, roleText(invite.role), formatDateTime(invite.createdAt)},
             .actions = {
                 {.label = commonMessages().accept(), .onTap = unlessBusy(accept), .pinned = true, .leads = true},
                 {.label = commonMessages().decline(), .onTap = unlessBusy(decline), .pinned = true}}});
    }
    return view<KTable>(std::move(table));
}

// The heading with its actions, then name and role. Which actions appear depends on the role and
// on whether the detail has arrived.
Views BusinessPage::facts(const OrganisationOut& business) {
    const HubMessages say = hubMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const double inset = theme.spacing.sm;
    const QString role = myRole();
    Views heading;
    heading.add(pageSection(say.business()));
    heading.add(spring());
    // Keyed by the label, as the set of actions changes with the role and a position would not
    // identify one.
    const auto action = [&](const QString& label, KRowActionTone tone, std::function<void()> onTap) {
        heading.add(view<KRowAction>({.label = label, .onTap = unlessBusy(std::move(onTap)), .tone = tone}).key(label));
    };
    // Copies business into the callback; the reference given to facts may not outlive this build.
    if (detail() && (role == kOwner || role == kAdmin))
        action(say.editDetails(), KRowActionTone::normal, [this, business] { run(rename(business)); });
    // Needs the detail, because handOver looks for admins among its members.
    if (detail() && role == kOwner)
        action(say.handOver(), KRowActionTone::normal, [this, business] { run(handOver(business)); });
    // An owner can close the organisation but is not offered to leave it; everyone else gets only
    // the way out.
    if (role == kOwner) {
        action(say.closeBusiness(), KRowActionTone::danger, [this, business] { run(close(business)); });
    } else {
        // Leaving is the removal of oneself: the same member path that actionsOn uses, with the
        // user's own handle. Without a loaded account the tap does nothing.
        action(say.leave(), KRowActionTone::danger, [this, id = business.id] {
            if (cloud_.state().me)
                change("DELETE", apiPath("/organisations/{}/members/{}", id, cloud_.state().me->handle));
        });
    }
    Views rows;
    rows.add(row({.gap = inset, .padding = {inset, 0, 0, 0}, .align = Align::Center}, {std::move(heading)})
                 .minHeight(theme.sizes.row));
    rows.add(pageRule(this));
    // The detail is preferred for the name, with the list entry standing in until it is loaded.
    rows.add(pageField(commonMessages().name(), detail() ? detail()->name : business.name));
    rows.add(pageField(say.yourRole(), roleText(role)));
    return rows;
}

// The role choice is offered to an owner only. invite() applies the same rule when sending, so an
// admin always invites plain members, whatever inviteRole_ holds.
View BusinessPage::inviteRow() {
    const auto setRole = [this](const QString& role) {
        inviteRole_ = role;
        requestRebuild();
    };
    return row({.gap = appThemeTokensOf(this).spacing.sm, .align = Align::Center},
               {view<KTextField>({.text = invitee_,
                                  .hint = hubMessages().inviteByHandle(),
                                  .framed = true,
                                  .onSubmit = [this](const QString&) { invite(); }})
                    .width(360),
                when(myRole() == kOwner,
                     [&] {
                         View select = view<KSelect<QString>>(
                             {.label = hubMessages().role(),
                              .options = {{kMember, roleText(kMember)}, {kAdmin, roleText(kAdmin)}},
                              .value = inviteRole_,
                              .onChanged = setRole,
                              .fills = true});
                         return formSelect(this, std::move(select)).width(120);
                     }),
                view<KButton>({.label = collabMessages().invite(), .onTap = [this] { invite(); }})});
}

// Filters the loaded members by the search text. Requires a current organisation, but copes with a
// missing detail by showing an empty table.
View BusinessPage::peopleTable() {
    const HubMessages say = hubMessages();
    const QString filter = searchedText(filter_.text());
    const QString role = myRole();
    const QString id = current()->id;
    // The empty table has three readings: no text without a detail, "no members" without a filter,
    // and "no matches" with one. The loading state needs a busy cloud too, so a failed load does
    // not keep it on.
    KTable::Props table{.columns = {{.title = say.person(), .flex = 3},
                                    {.title = say.role(), .flex = 2},
                                    {.title = say.joined(), .flex = 2}},
                        .emptyText = !detail()          ? QString()
                                     : filter.isEmpty() ? say.noMembers()
                                                        : commonMessages().noMatchesSentence(),
                        .loading = !detail() && cloud_.isBusy(),
                        .actionsWidth = kActionsWidth};
    // A copy, since the two branches have to give one value; without a detail it is an empty list.
    const std::vector<OrgMemberOut> members = detail() ? detail()->members : std::vector<OrgMemberOut>();
    const auto matches = [&](const OrgMemberOut& member) { return personMatches(member.user, filter); };
    // role and id are captured by value, so each row uses the ones this build started with.
    showRecords(table, recordsThat(members, matches), [this, role, id](const OrgMemberOut& member) {
        KTableEntry entry =
            personEntry(member.user, {roleText(member.role), formatDateTime(member.joinedAt)}, isMe(member.user));
        // The user's own row gets no actions; leaving is offered on the info page.
        if (!isMe(member.user))
            entry.actions = actionsOn(member, role, apiPath("/organisations/{}/members/{}", id, member.user.handle));
        return entry;
    });
    return view<KTable>(std::move(table));
}

// Lists what the viewer, whose role is given, may do to a member. path is that member's address
// and serves both the role change and the removal.
std::vector<KRowAction::Props> BusinessPage::actionsOn(const OrgMemberOut& member, const QString& role,
                                                       const QString& path) {
    const HubMessages say = hubMessages();
    std::vector<KRowAction::Props> actions;
    const auto give = [&](const QString& label, const QString& next) {
        const auto giveRole = [this, path, next] { change("PATCH", path, writeApiRecord(RoleIn{next})); };
        actions.push_back({.label = label, .onTap = unlessBusy(giveRole), .leads = true});
    };
    // Only an owner changes roles, and a member has one step open at a time: up to admin or back
    // to member. Ownership moves through handOver alone.
    if (role == kOwner && member.role == kMember) give(say.makeAdmin(), kAdmin);
    if (role == kOwner && member.role == kAdmin) give(say.makeMember(), kMember);
    // An owner may remove admins and members, an admin only members. So an admin looking at
    // another admin gets false, and the owner's row gives false for every viewer.
    const bool mayRemove = member.role != kOwner && (role == kOwner || (role == kAdmin && member.role == kMember));
    if (mayRemove)
        actions.push_back({.label = commonMessages().remove(),
                           .onTap = unlessBusy([this, path] { change("DELETE", path); }),
                           .tone = KRowActionTone::danger,
                           .leads = true});
    return actions;
}

// Requires both a current organisation and its detail; membersPage checks this before calling.
View BusinessPage::sentInvites() {
    const HubMessages say = hubMessages();
    KTable::Props table{.title = say.invites(),
                        .columns = {{.title = say.person(), .flex = 3},
                                    {.title = say.role(), .flex = 2},
                                    {.title = say.sent(), .flex = 2}},
                        .actionsWidth = kActionsWidth};
    for (const OrgInviteOut& invite : detail()->invites) {
        // Built for each invite and copied into its callback, so the tap does not depend on the
        // state of that moment.
        const QString path = apiPath("/organisations/{}/invites/{}", current()->id, invite.id);
        table.entries.push_back({.key = invite.id,
                                 .texts = {QLatin1Char('@') + invite.invitee.handle, roleText(invite.role),
                                           formatDateTime(invite.createdAt)},
                                 .actions = {{.label = say.withdraw(),
                                              .onTap = unlessBusy([this, path] { change("DELETE", path); }),
                                              .pinned = true}}});
    }
    return view<KTable>(std::move(table));
}

// ---- What is done ----

Task<QString> BusinessPage::runAndReload(QByteArray method, QString path, Json body) {
    // Carries out one change and returns its error text, empty on success. The guard is taken
    // before waiting, because the page can be gone when the answer comes.
    const WeakGuard alive = guard_.watch();
    const bool isDone = co_await cloud_.organisationAction(method, path, body);
    if (!alive) co_return QString();
    // Taken before the reload below, as another call may change the cloud's last error.
    const QString error = isDone ? QString() : lastErrorText();
    if (!isDone) co_await loadDetail();  // else the new revision asks for it
    co_return QString(error);
}

// Reached from Enter and from the button. An empty handle or an invite still on its way is
// ignored, so pressing twice sends one request.
void BusinessPage::invite() {
    const QString handle = invitee_.text().trimmed();
    if (!handle.isEmpty() && !isInviting_) run(sendInvite(handle, myRole() == kOwner ? inviteRole_ : kMember));
}

// Returns the error text, empty when the invite was sent or there is no organisation. handle and
// role are values, so they hold through the wait even if the fields change.
Task<QString> BusinessPage::sendInvite(QString handle, QString role) {
    const WeakGuard alive = guard_.watch();
    const OrganisationOut* const business = current();
    if (!business) co_return QString();
    const OrgInviteIn invite{handle, role};
    isInviting_ = true;
    // The id is read from business before the wait; the pointer is not used after it.
    const QString error =
        co_await runAndReload("POST", apiPath("/organisations/{}/invites", business->id), writeApiRecord(invite));
    if (alive) isInviting_ = false;
    // Clears the field only if it still holds the handle just sent. If "mira" was sent and "tom"
    // typed meanwhile, "tom" stays.
    if (alive && error.isEmpty() && invitee_.text().trimmed() == handle) invitee_.clear();
    co_return QString(error);
}

Task<QString> BusinessPage::create() {
    const std::optional<QString> name =
        co_await askText(this, hubMessages().newBusiness(), QString(), commonMessages().create());
    // Cancelling and an empty name both end here without an error.
    if (!name || name->isEmpty()) co_return QString();
    const WeakGuard alive = guard_.watch();
    const std::optional<OrganisationDetailOut> created = co_await cloud_.createOrganisation(*name);
    if (!alive) co_return QString();
    if (!created) co_return lastErrorText();
    // Set before the load, because loadDetail asks current() which organisation to fetch.
    selected_ = created->id;
    co_await loadDetail();
    co_return QString();
}

// Takes the organisation by value, since the coroutine goes on after the dialog and cannot rely on
// the list entry. Cancelling or emptying the name changes nothing.
Task<> BusinessPage::rename(OrganisationOut business) {
    const QString before = detail() ? detail()->name : business.name;
    const std::optional<QString> name =
        co_await askText(this, hubMessages().editDetails(), before, commonMessages().save());
    if (!name || name->isEmpty()) co_return;
    const OrganisationPatch body{*name};
    change("PATCH", apiPath("/organisations/{}", business.id), writeApiRecord(body));
}

// Ownership can go only to an admin. The message asking for one is returned in the place of an
// error text, before any dialog opens.
Task<QString> BusinessPage::handOver(OrganisationOut business) {
    std::vector<PublicUserOut> admins;
    if (detail())
        for (const OrgMemberOut& member : detail()->members)
            if (member.role == kAdmin) admins.push_back(member.user);
    if (admins.empty()) co_return hubMessages().makeAnotherMemberAnAdminFirst();
    const std::optional<PublicUserOut> heir =
        co_await showDialog<ChoosePersonDialog>(this, hubMessages().handTheOwnerRoleTo(), admins);
    // Closing the dialog without a choice is no error and sends nothing.
    if (!heir) co_return QString();
    const HandleIn body{heir->handle};
    co_return co_await runAndReload("POST", apiPath("/organisations/{}/owner", business.id), writeApiRecord(body));
}

// Asks first, then deletes. It calls the cloud directly and not through runAndReload, so a failure
// returns its text without fetching the detail again.
Task<QString> BusinessPage::close(OrganisationOut business) {
    const HubMessages say = hubMessages();
    const bool isSure = co_await askWhether(this, say.closeBusiness(), say.closeNameForAllItsMembers(business.name),
                                            say.closeBusiness());
    if (!isSure) co_return QString();
    const WeakGuard alive = guard_.watch();
    const bool isDone = co_await cloud_.organisationAction("DELETE", apiPath("/organisations/{}", business.id));
    if (!alive) co_return QString();
    if (!isDone) co_return lastErrorText();
    // With no selection current() falls back to the first organisation left, or to null, which
    // brings up the page for having none.
    selected_.clear();
    requestRebuild();
    co_return QString();
}

}  // namespace quillo
