/*
 * Shows the groups of the cloud: the list with the received invites, or one group's files or
 * settings. The navigation's place decides which; when its group changes, showGroup() drops what
 * was loaded and reload() fetches the detail and the files. Changes are gathered as lists of
 * Requests, which runAndReload() sends in order before it reloads, so the tables show what the
 * cloud reports. Coroutines use a WeakGuard to learn after a wait whether the page still exists,
 * and reloads_ to tell whether their answer is still the newest.
 */
#include "app/cloud/pages/groups/groups_page.h"

#include "app/cloud/pages/frame/cloud_tree.h"
#include "app/cloud/pages/groups/group_file_access_dialog.h"
#include "app/cloud/pages/parts/people.h"
#include "app/cloud/pages/sending/add_to_group_dialog.h"
#include "app/cloud/state/cloud_texts.h"
#include "app/l10n/collab_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/pictures.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr double kActionsWidth = 190;  // one grid for all tables of a page
// Also the width of the leading column in the table of files, so that tile and column agree.
constexpr double kPictureSide = 24;

// An admin may write too. Any other level, an empty one included, may not.
bool canWrite(const QString& level) { return level == QLatin1String("write") || level == QLatin1String("admin"); }

// The values are the very strings that are sent to the cloud; only the labels are translated.
std::vector<KSegment<QString>> levelSegments() {
    std::vector<KSegment<QString>> segments;
    for (const char* level : {"read", "write", "admin"}) {
        const QString value = QString::fromLatin1(level);
        segments.push_back({.value = value, .label = accessLevelText(value)});
    }
    return segments;
}

// A missing person becomes "@?", so the cell is never empty.
QString handleText(const std::optional<PublicUserOut>& person) {
    return QLatin1Char('@') + (person ? person->handle : QStringLiteral("?"));
}

/// Asks for another level of a member.
class LevelDialog final : public AnswerPanel<QString> {
public:
    LevelDialog(QString handle, QString level) : handle_(std::move(handle)), level_(std::move(level)) {}

protected:
    View build() override {
        // A tap on a level is already the answer; there is no button to confirm it. changeLevel()
        // sorts out a tap on the level the member has.
        const auto choose = [this](const QString& level) { answer(level); };
        const auto close = [this] { cancel(); };
        return view<KSheetDialog>(
            {.title = commonMessages().firstSecondText(hubMessages().permission(), QLatin1Char('@') + handle_),
             .content =
                 view<KSegmentedChoice<QString>>({.segments = levelSegments(), .value = level_, .onChanged = choose}),
             .actions = {view<KButton>(
                 {.label = commonMessages().cancel(), .variant = KButtonVariant::subtle, .onTap = close})}});
    }

private:
    const QString handle_;
    const QString level_;
};

}  // namespace

// The base class reads the inputs before with_ takes them over, as bases are initialised first.
// Moving them earlier would hand the base emptied values.
GroupsPage::GroupsPage(Inputs inputs) : CloudPage(inputs.cloud, inputs.tellAway), with_(std::move(inputs)) {
    scope_.listen(with_.navigation, [this] { showGroup(); });
    // The event's ref is compared with the id of the shown group, so news of other groups causes
    // no reload here.
    scope_.add(cloud_.events().on(QStringLiteral("group"), [this](const QString&, const QString& ref) {
        if (!ref.isEmpty() && ref == shown_) spawn(reload(), "GroupsPage");
    }));
    // Only notes the group and fetches nothing. As shown_ then equals the place's group, a later
    // showGroup() for the same group returns early and the loading is left to refresh().
    shown_ = with_.navigation.place().group;
}

QString GroupsPage::title() const { return cloudViewLabel(CloudView::groups); }

// ---- What is loaded ----

void GroupsPage::forgetUser() {
    // Leaving the group makes showGroup() drop its detail, files and half-typed invite, so that
    // they do not stay for the next user.
    if (shown_) with_.navigation.go(CloudPlace::ofView(CloudView::groups));
    listFilter_.clear();
}

Task<> GroupsPage::refresh(CloudCall) {
    const WeakGuard alive = guard_.watch();
    // The list comes first, because shownGroup() looks the group up there before it adds anything
    // from the detail.
    co_await cloud_.refreshGroups();
    if (alive) co_await reload();
}

void GroupsPage::showGroup() {
    const CloudPlace& place = with_.navigation.place();
    // Asked for before the early return: going from a group's files to its settings changes the
    // page but not the group, and still needs a rebuild.
    requestRebuild();
    // While another section is open the loaded group is kept, so coming back to the same one needs
    // no new load.
    if (place.view != CloudView::groups || place.group == shown_) return;
    shown_ = place.group;
    // Clears what belongs to the former group in one go, before the wait for the new one.
    // Otherwise its members, files or typed handle would stand under the new group's name.
    detail_.reset();
    files_ = std::make_shared<const std::vector<GroupFileOut>>();
    isLoaded_ = false;
    invitee_.clear();
    filesFilter_.clear();
    inviteLevel_ = QStringLiteral("read");
    showError({});
    spawn(reload(), "GroupsPage");
}

Task<> GroupsPage::reload() {
    const int number = ++reloads_;  // a newer one makes this one's answers old
    // The number was raised before this check, so going back to the list also outdates a reload
    // that is still waiting. With group A as number 1 and group B opened as number 2, A's late
    // answer finds 1 != 2 and is dropped.
    if (!shown_) co_return;
    const WeakGuard alive = guard_.watch();
    // A copy, since shown_ may name another group by the time an answer comes.
    const QString id = *shown_;
    // Only loads before the first success count as shown; later ones, such as those set off by
    // events, are silent.
    const CloudCall how = isLoaded_ ? CloudCall::silent : CloudCall::shown;
    std::optional<GroupDetailOut> detail = co_await cloud_.fetchGroupDetail(id, how);
    if (!alive || number != reloads_) co_return;
    if (!detail) {
        // Kept now, because refreshGroups() below is another call to the cloud and may replace the
        // last error.
        const QString error = cloud_.lastError();
        const bool wasLoaded = detail_ != nullptr;
        // A failed detail does not tell whether the group is gone or the cloud is out of reach.
        // The refreshed list decides: if the group is still in it, the page stays as it is.
        if (wasLoaded) co_await cloud_.refreshGroups(CloudCall::silent);
        if (!alive || number != reloads_) co_return;
        // Out of reach for a while: what was loaded stays to be read.
        if (wasLoaded && shownGroup()) co_return;
        // First the navigation, then the error: showGroup() clears the shown error when the group
        // changes, and would wipe one set before.
        with_.navigation.go(CloudPlace::ofView(CloudView::groups));
        showError(error);
        co_return;
    }
    // The detail is held back until this answer is in, so that members and files change together.
    // If the files fail, the detail is still taken.
    std::optional<std::vector<GroupFileOut>> files = co_await cloud_.fetchGroupFiles(id, how);
    if (!alive || number != reloads_) co_return;
    // A new object instead of a change in place, since a table that is still shown may share the
    // former one.
    detail_ = std::make_shared<const GroupDetailOut>(std::move(*detail));
    isLoaded_ = true;
    if (files) take(std::move(*files));  // out of reach, what was loaded stays to be read
    requestRebuild();
}

// Used by reload() and by the access dialog, which hands over the list it has fetched after a
// change.
void GroupsPage::take(std::vector<GroupFileOut> files) {
    files_ = std::make_shared<const std::vector<GroupFileOut>>(std::move(files));
    requestRebuild();
}

// The list of groups decides whether the group exists for the user; without an entry there the
// result is empty, even if a detail is loaded. The detail overrides what it knows, while the
// counts of members and files stay those of the list.
std::optional<GroupOut> GroupsPage::shownGroup() const {
    for (const GroupOut& listed : cloud_.state().groups) {
        if (listed.id != shown_) continue;
        GroupOut group = listed;
        if (detail_) {
            group.name = detail_->name;
            group.description = detail_->description;
            group.owner = detail_->owner;
            group.myLevel = detail_->myLevel;
            group.totalBytes = detail_->totalBytes;
        }
        return group;
    }
    return std::nullopt;
}

// False as long as the signed-in user is not loaded, so until then nobody counts as oneself.
bool GroupsPage::isMe(const PublicUserOut& person) const {
    return cloud_.state().me && isSameHandle(cloud_.state().me->handle, person.handle);
}

// Gives an empty callback while work is running. That is decided when the page is built, not at
// the tap, so controls change only with a rebuild.
Callback<void()> GroupsPage::unlessBusy(std::function<void()> action) const {
    if (isWorking()) return {};
    return action;
}

QString GroupsPage::lastErrorText() const {
    return cloud_.lastError().isEmpty() ? commonMessages().thatDidNotWorkSentence() : cloud_.lastError();
}

// ---- Pages ----

CloudPage::Page GroupsPage::page() {
    // Without a group there is the list; with a group from the list its settings or its files;
    // with one missing there, a note.
    if (!shown_) return listPage();
    const std::optional<GroupOut> group = shownGroup();
    if (group)
        return with_.navigation.place().page == CloudGroupPage::settings ? settingsPage(*group) : filesPage(*group);
    Page page{.title = hubMessages().missingGroup()};
    // An empty list that is still loading proves nothing, so the page does not yet say that the
    // group is gone.
    if (cloud_.state().groups.empty() && cloud_.isBusy()) page.title = title();
    else page.rows.add(pageNote(hubMessages().thatGroupIsGone()));
    return page;
}

CloudPage::Page GroupsPage::listPage() {
    watch(listFilter_);
    const HubMessages say = hubMessages();
    const QString filter = searchedText(listFilter_.text());
    Page page{.title = title()};
    page.actions.add(
        view<KSearchField>({.text = listFilter_, .hint = say.searchGroups(), .hairline = true}).width(280));
    page.actions.add(view<KButton>(
        {.label = say.newGroupDots(), .icon = "plus", .onTap = unlessBusy([this] { run(createGroup()); })}));
    // Depends on the unfiltered invites. A search that matches none leaves the table in place with
    // its text for no matches.
    page.rows.add(when(!cloud_.state().groupInvites.empty(), [&] { return receivedInvites(filter); }));

    // Counts as loading only while there are no groups yet; a refresh of a filled list keeps its
    // rows in sight.
    KTable::Props table{.columns = {{.title = commonMessages().name(), .flex = 3},
                                    {.title = say.members(), .numeric = true},
                                    {.title = say.files(), .numeric = true},
                                    {.title = commonMessages().size(), .numeric = true},
                                    {.title = say.yourPermission(), .flex = 2}},
                        .emptyText = emptyText(filter, say.noGroups()),
                        .loading = cloud_.state().groups.empty() && cloud_.isBusy(),
                        .boxRoom = !cloud_.state().groupInvites.empty(),
                        .actionsWidth = kActionsWidth};
    const auto matches = [&](const GroupOut& group) { return group.name.contains(filter, Qt::CaseInsensitive); };
    showRecords(table, recordsThat(cloud_.state().groups, matches), [this](const GroupOut& group) -> KTableEntry {
        // Copies the id, as the tap comes later, when the list may have been replaced.
        const auto open = [this, id = group.id] { with_.navigation.go(CloudPlace::ofGroup(id)); };
        return {.key = group.id,
                .texts = {group.name, QString::number(group.memberCount), QString::number(group.fileCount),
                          formatByteSize(group.totalBytes), accessLevelText(group.myLevel)},
                .actions = {{.label = commonMessages().open(), .onTap = open}},
                .onTap = open};
    });
    page.rows.add(view<KTable>(std::move(table)));
    return page;
}

View GroupsPage::receivedInvites(const QString& filter) {
    const HubMessages say = hubMessages();
    const CommonMessages common = commonMessages();
    const auto answerOf = [](const QString& id, bool accepts) {
        return Request{
            .method = "POST",
            .path = accepts ? apiPath("/groups/invites/{}/accept", id) : apiPath("/groups/invites/{}/decline", id)};
    };
    // Goes through the invites as they are at the tap, so a chosen id that has left the list sends
    // nothing. Two chosen invites, a and b, accepted together become two requests, one to accept a
    // and one to accept b.
    const auto answerChosen = [this, answerOf](bool accepts) {
        return unlessBusy([this, answerOf, accepts] {
            std::vector<Request> requests;
            for (const GroupInviteOut& invite : cloud_.state().groupInvites)
                if (chosenReceived_.contains(invite.id)) requests.push_back(answerOf(invite.id, accepts));
            change(std::move(requests));
        });
    };
    KTable::Props table{.title = say.invites(),
                        .columns = {{.title = say.group(), .flex = 3},
                                    {.title = say.invitedBy(), .flex = 2},
                                    {.title = say.permission(), .flex = 1},
                                    {.title = say.sent(), .flex = 2}},
                        .selectionActions = {{.label = say.acceptSelected(), .onTap = answerChosen(true)},
                                             {.label = say.declineSelected(), .onTap = answerChosen(false)}},
                        .emptyText = common.noMatchesSentence(),
                        .actionsWidth = kActionsWidth};
    std::vector<QString> ids;
    for (const GroupInviteOut& invite : cloud_.state().groupInvites) {
        // Only the name is turned to lower case, so the filter has to arrive in lower case. The
        // search in listPage() ignores case by itself.
        if (!invite.groupName.toLower().contains(filter)) continue;
        // Captures by reference because it is called right here within the loop; the callback it
        // returns copies the id and may outlive the invite.
        const auto answer = [&](bool accepts) {
            return unlessBusy([this, answerOf, accepts, id = invite.id] { change({answerOf(id, accepts)}); });
        };
        ids.push_back(invite.id);
        table.entries.push_back(
            {.key = invite.id,
             .texts = {invite.groupName, handleText(invite.invitedBy), accessLevelText(invite.level),
                       formatDateTime(invite.createdAt)},
             .actions = {{.label = common.accept(), .onTap = answer(true), .pinned = true, .leads = true},
                         {.label = common.decline(), .onTap = answer(false), .pinned = true}}});
    }
    // Offers just the invites that the filter lets through.
    chosenReceived_.offer(table, std::move(ids), [this] { requestRebuild(); });
    return view<KTable>(std::move(table));
}

// ---- Settings of a group ----

CloudPage::Page GroupsPage::settingsPage(const GroupOut& group) {
    const bool isAdmin = group.myLevel == QLatin1String("admin");
    Page page{.title = group.name};
    page.rows.add(column({groupFacts(group)}));
    page.rows.add(when(isAdmin, [&] { return inviteRow(); }));
    page.rows.add(membersTable(group));
    // The check for detail_ has to come first: it is null until the first load is done, and
    // sentInvites() reads it without asking.
    page.rows.add(when(isAdmin && detail_ && !detail_->invites.empty(), [&] { return sentInvites(); }));
    return page;
}

Views GroupsPage::groupFacts(const GroupOut& group) {
    const HubMessages say = hubMessages();
    const CommonMessages common = commonMessages();
    const double inset = appThemeTokensOf(this).spacing.sm;
    const bool isAdmin = group.myLevel == QLatin1String("admin");
    const bool isOwner = isMe(group.owner);

    Views heading;
    heading.add(pageSection(say.group()));
    heading.add(spring());
    // Runs only within this method, so capturing heading by reference is fine. The order of the
    // calls is the order of the buttons.
    const auto action = [&](const QString& label, KRowActionTone tone, std::function<void()> onTap) {
        heading.add(view<KRowAction>({.label = label, .onTap = unlessBusy(std::move(onTap)), .tone = tone}).key(label));
    };
    // An admin who owns the group gets rename, hand over and delete; an admin who does not gets
    // rename, leave and delete; any other member only leave. The owner can leave once somebody
    // else has taken the role over.
    if (isAdmin) action(common.rename(), KRowActionTone::normal, [this, group] { run(renameGroup(group)); });
    if (isAdmin && isOwner) action(say.handOver(), KRowActionTone::normal, [this] { run(handOver()); });
    if (!isOwner)
        action(say.leave(), KRowActionTone::danger, [this, id = group.id] {
            change({{"POST", apiPath("/groups/{}/leave", id), {}}});
        });
    if (isAdmin) action(say.deleteGroup(), KRowActionTone::danger, [this, group] { run(deleteGroup(group)); });

    Views rows;
    rows.add(row({.gap = inset, .padding = {inset, 0, 0, 0}, .align = Align::Center}, {std::move(heading)})
                 .minHeight(appThemeTokensOf(this).sizes.row));
    rows.add(pageRule(this));
    rows.add(pageField(common.name(), group.name));
    rows.add(when(!group.description.isEmpty(), [&] { return pageField(common.description(), group.description); }));
    rows.add(pageField(say.owner(), handleText(group.owner)));
    rows.add(pageField(common.size(), formatByteSize(group.totalBytes)));
    rows.add(pageField(say.yourPermission(), accessLevelText(group.myLevel)));
    return rows;
}

View GroupsPage::inviteRow() {
    // The choice is kept in the page, not in the control, so it takes a rebuild to show it.
    const auto setLevel = [this](const QString& level) {
        inviteLevel_ = level;
        requestRebuild();
    };
    // The enter key and the button both end in invite(), which itself turns away empty handles and
    // a second sending.
    return row({.gap = appThemeTokensOf(this).spacing.sm, .align = Align::Center},
               {view<KTextField>({.text = invitee_,
                                  .hint = hubMessages().inviteByHandle(),
                                  .framed = true,
                                  .onSubmit = [this](const QString&) { invite(); }})
                    .width(360),
                view<KSegmentedChoice<QString>>({.segments = levelSegments(),
                                                 .value = inviteLevel_,
                                                 .onChanged = setLevel,
                                                 .stretch = false,
                                                 .variant = KSegmentedVariant::outlined}),
                view<KButton>({.label = collabMessages().invite(), .onTap = [this] { invite(); }})});
}

View GroupsPage::membersTable(const GroupOut& group) {
    const HubMessages say = hubMessages();
    const bool isAdmin = group.myLevel == QLatin1String("admin");
    // Members are addressed by handle, not by an id, which is why handles also serve as keys for
    // the choice below.
    const auto removalOf = [id = group.id](const QString& handle) {
        return Request{.method = "DELETE", .path = apiPath("/groups/{}/members/{}", id, handle)};
    };
    KTable::Props table{.title = say.members(),
                        .columns = {{.title = say.person(), .flex = 3},
                                    {.title = say.permission(), .flex = 2},
                                    {.title = say.joined(), .flex = 2}},
                        .emptyText = say.noMembers(),
                        .loading = !isLoaded_,
                        .actionsWidth = kActionsWidth};
    // Nobody removes the owner, or themselves.
    const auto isFixed = [this, owner = group.owner.handle](const MemberOut& member) {
        // An admin's own row and the owner's row get no actions, so neither level can be changed
        // here either.
        return isMe(member.user) || isSameHandle(member.user.handle, owner);
    };
    // Points at the members inside the detail and shares its ownership: nothing is copied, and the
    // detail lives as long as the table uses the list. Before the first load an empty list stands
    // in, with the table marked as loading.
    const RecordList<MemberOut> members =
        detail_ ? RecordList<MemberOut>(detail_, &detail_->members) : std::make_shared<const std::vector<MemberOut>>();
    const auto entryOf = [this, isAdmin, removalOf, isFixed, owner = group.owner.handle](const MemberOut& member) {
        const HubMessages say = hubMessages();
        const bool isOwner = isSameHandle(member.user.handle, owner);
        const QString level = accessLevelText(member.level);
        KTableEntry entry = personEntry(
            member.user,
            {isOwner ? commonMessages().firstSecondText(level, say.owner()) : level, formatDateTime(member.joinedAt)},
            isMe(member.user));
        entry.fixed = isFixed(member);
        // Without admin rights the rows only inform.
        if (!isAdmin || entry.fixed) return entry;
        entry.actions = {
            {.label = say.permissionDots(),
             .onTap = unlessBusy([this, member] { run(changeLevel(member)); }),
             .tooltip = say.readReadAndWriteOrAdmin(),
             .leads = true},
            {.label = commonMessages().remove(),
             .onTap = unlessBusy([this, removalOf, handle = member.user.handle] { change({removalOf(handle)}); }),
             .tone = KRowActionTone::danger,
             .leads = true}};
        return entry;
    };
    showRecords(table, members, entryOf);
    // The choice of several rows exists only for admins, as removing is all it offers.
    if (!isAdmin) return view<KTable>(std::move(table));
    const auto removeChosen = [this, removalOf, isFixed] {
        std::vector<Request> requests;
        // Asks isFixed again at the tap, so that the owner or oneself is left out even if the
        // choice holds them. If nobody remains, nothing is sent.
        for (const MemberOut& member : detail_->members)
            if (chosenMembers_.contains(member.user.handle) && !isFixed(member))
                requests.push_back(removalOf(member.user.handle));
        if (!requests.empty()) change(std::move(requests));
    };
    table.selectionActions = {
        {.label = say.removeSelected(), .onTap = unlessBusy(removeChosen), .tone = KRowActionTone::danger}};
    std::vector<QString> ids;
    std::set<QString> fixed;
    for (const MemberOut& member : *members) {
        ids.push_back(member.user.handle);
        if (isFixed(member)) fixed.insert(member.user.handle);
    }
    // The fixed handles go along with the full list, so the choice knows which rows it has to
    // leave alone.
    chosenMembers_.offer(table, std::move(ids), [this] { requestRebuild(); }, fixed);
    return view<KTable>(std::move(table));
}

// Needs a loaded detail_; settingsPage() calls it only for admins, and only when there are
// invites.
View GroupsPage::sentInvites() {
    const HubMessages say = hubMessages();
    const auto withdrawalOf = [](const QString& id) {
        return Request{.method = "DELETE", .path = apiPath("/groups/invites/{}", id)};
    };
    const auto withdrawChosen = [this, withdrawalOf] {
        std::vector<Request> requests;
        // Looks the choice up in the current detail, so an invite that went away in a reload is
        // not withdrawn again.
        for (const GroupInviteOut& invite : detail_->invites)
            if (chosenSent_.contains(invite.id)) requests.push_back(withdrawalOf(invite.id));
        change(std::move(requests));
    };
    KTable::Props table{.title = say.invites(),
                        .columns = {{.title = say.person(), .flex = 3},
                                    {.title = say.permission(), .flex = 2},
                                    {.title = say.sent(), .flex = 2}},
                        .selectionActions = {{.label = say.withdrawSelected(), .onTap = unlessBusy(withdrawChosen)}},
                        .actionsWidth = kActionsWidth};
    std::vector<QString> ids;
    for (const GroupInviteOut& invite : detail_->invites) {
        ids.push_back(invite.id);
        table.entries.push_back(
            {.key = invite.id,
             .texts = {handleText(invite.invitee), accessLevelText(invite.level), formatDateTime(invite.createdAt)},
             .actions = {{.label = say.withdraw(),
                          .onTap = unlessBusy([this, withdrawalOf, id = invite.id] { change({withdrawalOf(id)}); }),
                          .pinned = true}}});
    }
    chosenSent_.offer(table, std::move(ids), [this] { requestRebuild(); });
    return view<KTable>(std::move(table));
}

// ---- Files of a group ----

CloudPage::Page GroupsPage::filesPage(const GroupOut& group) {
    watch(filesFilter_);
    const HubMessages say = hubMessages();
    const CommonMessages common = commonMessages();
    const QString filter = searchedText(filesFilter_.text());
    // The level in the group decides about adding files and about the removal of several at once.
    // Whether a single file may be changed depends on its own myAccess.
    const bool mayWrite = canWrite(group.myLevel);
    Page page{.title = group.name};
    page.actions.add(
        view<KSearchField>({.text = filesFilter_, .hint = common.searchScope(group.name), .hairline = true})
            .width(280));
    if (mayWrite)
        page.actions.add(view<KButton>(
            {.label = say.addFile(), .icon = "plus", .onTap = unlessBusy([this, group] { run(addFile(group)); })}));

    KTable::Props table{.title = say.files(),
                        .columns = {{.title = common.name(), .flex = 3},
                                    {.title = common.kind(), .width = 96},
                                    {.title = common.size(), .numeric = true},
                                    {.title = say.by(), .flex = 2},
                                    {.title = common.date(), .flex = 2},
                                    {.title = say.access(), .flex = 2}},
                        .emptyText = emptyText(filter, say.noFiles()),
                        .loading = !isLoaded_,
                        .leadingWidth = kPictureSide,
                        .actionsWidth = 80};
    RecordList<GroupFileOut> files = files_;
    const auto matches = [&](const GroupFileOut& file) { return file.title.contains(filter, Qt::CaseInsensitive); };
    // Without a filter the table shares files_ itself; only a search makes a list of its own.
    if (!filter.isEmpty()) files = std::make_shared<const std::vector<GroupFileOut>>(recordsThat(*files_, matches));
    // Taken from the filtered list, so that files the search hides are not offered for choosing.
    std::vector<QString> ids;
    for (const GroupFileOut& file : *files) ids.push_back(file.id);
    // Captures the group by value, because entries may be made after this method has returned.
    showRecords(table, std::move(files), [this, group](const GroupFileOut& file) { return fileEntry(file, group); });
    // Reads files_ at the tap. Of three chosen files with write access to two, opening takes three
    // and removing two.
    const auto chosen = [this](bool toRemove) {
        std::vector<GroupFileOut> files;
        for (const GroupFileOut& file : *files_)
            if (chosenFiles_.contains(file.id) && (!toRemove || canWrite(file.myAccess))) files.push_back(file);
        return files;
    };
    table.selectionActions.push_back(
        {.label = common.open(), .onTap = unlessBusy([this, chosen] { run(openFiles(chosen(false))); })});
    if (mayWrite)
        table.selectionActions.push_back(
            {.label = say.removeSelected(),
             .onTap = unlessBusy([this, chosen, group] { run(removeFiles(chosen(true), group)); }),
             .tone = KRowActionTone::danger});
    chosenFiles_.offer(table, std::move(ids), [this] { requestRebuild(); });
    page.rows.add(view<KTable>(std::move(table)));
    return page;
}

KTableEntry GroupsPage::fileEntry(const GroupFileOut& file, const GroupOut& group) {
    const HubMessages say = hubMessages();
    const CommonMessages common = commonMessages();
    // Only "none" hides the file from members without a grant; any other default reads as visible
    // to them. With two grants the cell joins that word with the count 2.
    const QString sees = file.defaultAccess == QLatin1String("none") ? documentMessages().hidden() : say.members();
    const bool mayChange = canWrite(file.myAccess);
    // A group's admin may grant access to any file. The one who added a file may do so only as
    // long as they can write to it.
    const bool mayGrant = group.myLevel == QLatin1String("admin") || (mayChange && file.addedBy && isMe(*file.addedBy));
    KTableEntry entry{.key = file.id,
                      .texts = {file.title, kindText(file.kind), formatByteSize(file.totalBytes),
                                handleText(file.addedBy), formatDateTime(file.createdAt),
                                file.grants.empty() ? sees : say.nameCountGranted(sees, int(file.grants.size()))},
                      .leading = [this, file] { return fileLead(file); }};
    entry.actions.push_back(
        {.label = common.open(), .onTap = unlessBusy([this, file] { run(openFiles({file})); }), .leads = true});
    if (mayGrant)
        entry.actions.push_back(
            {.label = say.accessDots(), .onTap = [this, file] { run(showAccess(file)); }, .tooltip = say.whoSeesIt()});
    if (mayChange)
        entry.actions.push_back({.label = common.remove(),
                                 .onTap = unlessBusy([this, file, group] { run(removeFiles({file}, group)); }),
                                 .tone = KRowActionTone::danger});
    return entry;
}

/// Called for each row that comes into sight.
View GroupsPage::fileLead(const GroupFileOut& file) {
    // This kind gets a fixed icon and asks for no thumbnail.
    if (file.kind == QLatin1String("mocap")) return view<KSizedIcon>({.icon = "audio-waveform"});
    // File 7 goes under "g:7" in the cloud's thumbnails as well as in pictures_, so both lookups
    // need the same prefix.
    const QString key = QStringLiteral("g:") + file.id;
    // Creates an empty picture for a new key. It is decoded once the data are there and then
    // reused by later calls, which spares the decoding on every rebuild.
    QPixmap& picture = pictures_[key];
    const auto& loaded = cloud_.state().thumbnails;
    const auto found = loaded.find(key);
    // Until the data arrive the tile is shown with an empty image. loadThumbnail() may be called
    // again for the same key in the meantime.
    if (found == loaded.end() && file.thumbnailUrl)
        cloud_.loadThumbnail(key, *file.thumbnailUrl);  // rows out of sight ask for none
    if (found != loaded.end() && picture.isNull()) picture.loadFromData(found->second);
    return view<KImageTile>({.side = kPictureSide, .image = picture, .label = file.title});
}

// ---- What is done ----

Task<QString> GroupsPage::runAndReload(std::vector<Request> requests) {
    // Sends one request after the other and stops at the first failure. If the second of three
    // fails, the first stays done, the third is not sent, and the second's error is returned.
    const WeakGuard alive = guard_.watch();
    QString error;
    for (const Request& request : requests) {
        const bool isDone = co_await cloud_.groupAction(request.method, request.path, request.body);
        if (!alive) co_return QString();
        if (isDone) continue;
        // Taken before the reload, whose own calls to the cloud may change the last error.
        error = lastErrorText();
        break;
    }
    // Runs after a failure too, since earlier requests of the same list may have changed
    // something.
    co_await reload();
    co_return error;
}

void GroupsPage::invite() {
    const QString handle = invitee_.text().trimmed();
    // isInviting_ keeps a second press of the enter key from sending the same invite twice. The
    // level goes along as it is now, whatever is chosen during the wait.
    if (!handle.isEmpty() && !isInviting_) run(sendInvite(handle, inviteLevel_));
}

Task<QString> GroupsPage::sendInvite(QString handle, QString level) {
    const WeakGuard alive = guard_.watch();
    // Kept for the comparison after the wait, when another group may be shown.
    const std::optional<QString> group = shown_;
    if (!group) co_return QString();
    const InviteIn invite{handle, level};
    std::vector<Request> requests;
    requests.push_back({"POST", apiPath("/groups/{}/invites", *group), writeApiRecord(invite)});
    isInviting_ = true;
    QString error = co_await runAndReload(requests);
    // Reset after success and failure alike; otherwise invite() would refuse from then on.
    if (alive) isInviting_ = false;
    // Empties the field only if it still holds what was sent, for the same group. Whoever has
    // typed the next handle meanwhile keeps it, and after an error the handle stays there to be
    // corrected.
    if (alive && error.isEmpty() && shown_ == group && invitee_.text().trimmed() == handle) {
        invitee_.clear();
        inviteLevel_ = QStringLiteral("read");
        requestRebuild();
    }
    co_return error;
}

Task<> GroupsPage::createGroup() {
    const std::optional<QString> name = co_await askText(this, hubMessages().newGroup(), QString(),
                                                         commonMessages().create(), trackerMessages().groupName());
    // No value means the dialog was cancelled; an empty name is treated the same way.
    if (!name || name->isEmpty()) co_return;
    const WeakGuard alive = guard_.watch();
    const std::optional<GroupOut> group = co_await cloud_.createGroup(*name);
    // Opens the new group, whose detail and files showGroup() then loads.
    if (alive && group) with_.navigation.go(CloudPlace::ofGroup(group->id));
}

// Holds its own copy of the group, as the dialog may stay open while the list is refreshed. The id
// and the old name in the field thus belong together.
Task<> GroupsPage::renameGroup(GroupOut group) {
    const std::optional<QString> name =
        co_await askText(this, hubMessages().renameGroup(), group.name, commonMessages().rename());
    if (!name || name->isEmpty()) co_return;
    const GroupPatch patch{.name = *name};
    change({{"PATCH", apiPath("/groups/{}", group.id), writeApiRecord(patch)}});
}

Task<QString> GroupsPage::handOver() {
    std::vector<PublicUserOut> admins;
    // Only other admins can take the role over. If there is none, the hint comes back as the
    // task's text before any dialog opens.
    if (detail_)
        for (const MemberOut& member : detail_->members)
            if (member.level == QLatin1String("admin") && !isMe(member.user)) admins.push_back(member.user);
    // Read before the dialog, so the request goes to the group whose admins were offered, even if
    // another is shown by then.
    const QString group = shown_.value_or(QString());
    if (admins.empty()) co_return hubMessages().makeAnotherMemberAnAdminFirst();
    const std::optional<PublicUserOut> heir =
        co_await showDialog<ChoosePersonDialog>(this, hubMessages().handTheOwnerRoleTo(), admins);
    if (!heir) co_return QString();
    const HandleIn body{heir->handle};
    std::vector<Request> requests;
    requests.push_back({"POST", apiPath("/groups/{}/owner", group), writeApiRecord(body)});
    // The reload at its end brings the new owner, and with it the buttons in groupFacts() change.
    co_return co_await runAndReload(requests);
}

Task<QString> GroupsPage::deleteGroup(GroupOut group) {
    const HubMessages say = hubMessages();
    const bool isSure = co_await askWhether(this, say.deleteGroup(), say.deleteNameAndAllItsFilesFrom(group.name),
                                            commonMessages().deleteEntry());
    if (!isSure) co_return QString();
    const WeakGuard alive = guard_.watch();
    // Sent directly instead of through runAndReload(), which would then ask for the detail of a
    // group that no longer exists.
    const bool isDone = co_await cloud_.groupAction("DELETE", apiPath("/groups/{}", group.id));
    if (!alive) co_return QString();
    if (!isDone) co_return lastErrorText();
    // Only after success; a failed deletion stays on the group and returns its error.
    with_.navigation.go(CloudPlace::ofView(CloudView::groups));
    co_return QString();
}

Task<> GroupsPage::changeLevel(MemberOut member) {
    // Noted before the dialog opens, as the shown group may be another one when the answer comes.
    const QString group = shown_.value_or(QString());
    const std::optional<QString> level = co_await showDialog<LevelDialog>(this, member.user.handle, member.level);
    // Choosing the level the member already has sends nothing.
    if (!level || *level == member.level) co_return;
    const LevelIn body{*level};
    change({{"POST", apiPath("/groups/{}/members/{}/level", group, member.user.handle), writeApiRecord(body)}});
}

Task<QString> GroupsPage::addFile(GroupOut group) {
    const std::optional<CloudTransfers::GroupFileChoice> choice =
        co_await showDialog<AddToGroupDialog>(this, group.name, with_.openTitle());
    if (!choice) co_return QString();
    const WeakGuard alive = guard_.watch();
    QString error = co_await with_.addFile(group, *choice);
    // Reloads whether or not the file was added, so the table matches the cloud in both cases.
    if (alive) co_await reload();
    co_return error;
}

Task<QString> GroupsPage::openFiles(std::vector<GroupFileOut> files) {
    const WeakGuard alive = guard_.watch();
    QString error;
    for (const GroupFileOut& file : files) {
        // Asked before each file: the rest is skipped once one could not be opened or the page is
        // gone. Files opened before that stay open.
        if (!alive || !error.isEmpty()) break;
        error = co_await with_.openFile(file.groupId, file);
    }
    co_return error;
}

Task<> GroupsPage::removeFiles(std::vector<GroupFileOut> files, GroupOut group) {
    // Possible when none of the chosen files may be changed by the user; then there is no question
    // either.
    if (files.empty()) co_return;
    const HubMessages say = hubMessages();
    // A single file is named in the question together with its group; for several, say three, only
    // the count is given.
    const QString question = files.size() == 1 ? say.removeItemFromTheShelfOfOwner(files.front().title, group.name)
                                               : say.deleteCountItemsFromTheCloud(int(files.size()));
    const bool isSure = co_await askWhether(this, commonMessages().remove(), question, commonMessages().remove());
    if (!isSure) co_return;
    std::vector<Request> requests;
    for (const GroupFileOut& file : files)
        requests.push_back({"DELETE", apiPath("/groups/{}/files/{}", group.id, file.id), {}});
    change(std::move(requests));
}

Task<> GroupsPage::showAccess(GroupFileOut file) {
    const WeakGuard alive = guard_.watch();
    GroupFileAccessDialog::Inputs inputs{.cloud = cloud_, .file = file};
    // Admins are left out, since a grant would change nothing for them.
    if (detail_)
        for (const MemberOut& member : detail_->members)
            if (member.level != QLatin1String("admin")) inputs.members.push_back(member);
    // The dialog can report after the page has gone or moved on to another group. Its list is then
    // dropped, or it would show up under the wrong group.
    inputs.onChanged = [this, alive, group = file.groupId](std::vector<GroupFileOut> files) {
        if (alive && shown_ == group) take(std::move(files));
    };
    auto* const dialog = new GroupFileAccessDialog(std::move(inputs));
    co_await runDialog(this, dialog);
    // Runs after the dialog closes even if nothing was changed there, and brings the detail up to
    // date as well as the files.
    if (alive) co_await reload();
}

}  // namespace quillo
