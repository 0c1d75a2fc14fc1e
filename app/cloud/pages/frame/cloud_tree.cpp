/*
 * Draws the hub's sections as a tree that folds, and moves the shared navigation when a row is
 * tapped. build() has listRows() flatten whatever is unfolded into rows_, and a lazy list draws
 * them with treeRow(). expanded_ holds the keys of unfolded rows, while fetched_ holds the
 * sections already asked for, so that a notice from the cloud does not fetch them again. A step of
 * the navigation, from here or elsewhere, comes back through showPlace(), which unfolds, fetches
 * and rebuilds.
 */
#include "app/cloud/pages/frame/cloud_tree.h"

#include <algorithm>

#include "app/cloud/pages/frame/cloud_page.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/row.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {

namespace {

// These keys lie in expanded_ beside the ids of groups, so they must differ from any group's id.
const QString kGroupsKey = QStringLiteral("groups");
const QString kBusinessKey = QStringLiteral("business");

Icon sectionIcon(CloudView view) {
    switch (view) {
        case CloudView::account: return "circle-user";
        case CloudView::files: return "folder";
        case CloudView::connections: return "link";
        case CloudView::groups: return "users";
        case CloudView::company: return "briefcase-business";
        case CloudView::support: return "life-buoy";
    }
    return {};
}

}  // namespace

QString cloudViewLabel(CloudView view) {
    const HubMessages say = hubMessages();
    switch (view) {
        case CloudView::account: return accountMessages().account();
        case CloudView::files: return say.files();
        case CloudView::connections: return say.connections();
        case CloudView::groups: return say.groups();
        case CloudView::company: return say.business();
        case CloudView::support: return say.support();
    }
    return {};
}

CloudTree::CloudTree(QilCloudService& cloud, CloudNavigation& navigation) : cloud_(cloud), navigation_(navigation) {
    updateLook();
    themeChanged_ = listenToAppTheme([this] { updateLook(); });
    scope_.listen(navigation_, [this] { showPlace(); });
    scope_.listen(cloud_, [this] { fetchUnfolded(); });
    // Steps taken before the tree existed were not heard, so the present place is unfolded by
    // hand.
    showPlace();
}

/// The page shown is where the artist is, not what they have chosen: that colour is left to the pages.
void CloudTree::updateLook() {
    // Changes a copy, so the other colour holds for the look of this tree and not for the app's
    // theme.
    ThemeTokens look = appThemeTokens();
    look.colors.bgSelection = look.colors.bgElevated;
    look_.set(std::make_shared<const ThemeTokens>(std::move(look)));
}

/// Unfolds what the row of the place lies in.
void CloudTree::showPlace() {
    // Only adds keys, so what the artist has unfolded elsewhere stays open. A place in group g1
    // adds two: the one of the groups section and g1.
    const CloudPlace& place = navigation_.place();
    if (place.view == CloudView::company) expanded_.insert(kBusinessKey);
    if (place.view == CloudView::groups) {
        expanded_.insert(kGroupsKey);
        if (place.group) expanded_.insert(*place.group);
    }
    // Comes after the keys are added, since it looks in expanded_ for what to ask for.
    fetchUnfolded();
    requestRebuild();
}

View CloudTree::build() {
    watch(cloud_);
    // Must run first: the index to reveal and the count are taken from rows_, and the list's
    // callback reads it by index.
    listRows();
    const auto selected = std::find_if(rows_.begin(), rows_.end(), [](const Row& row) { return row.isSelected; });
    // Nothing is revealed when no row is marked, as when the place lies in a group that is folded.
    const std::optional<int> reveal =
        selected == rows_.end() ? std::nullopt : std::optional(int(selected - rows_.begin()));
    return column({.padding = {0, appThemeTokensOf(this).spacing.sm}},
                  {view<LazyList>({.count = int(rows_.size()),
                                   .rowHeight = appThemeTokensOf(this).sizes.row,
                                   .row = [this](int index) { return treeRow(rows_[std::size_t(index)]); },
                                   .reveal = reveal})
                       .expand()});
}

void CloudTree::listRows() {
    rows_.clear();
    const CloudPlace& place = navigation_.place();
    for (const CloudView section : {CloudView::account, CloudView::files, CloudView::connections, CloudView::groups,
                                    CloudView::company, CloudView::support}) {
        // Only one row should be marked. The groups section gives way once the place names a
        // group, and the company section leaves the mark to its pages below.
        Row row{.title = cloudViewLabel(section),
                .icon = sectionIcon(section),
                .isSelected = place.view == section && !place.group && section != CloudView::company,
                .target = CloudPlace::ofView(section)};
        if (section == CloudView::groups) row.opens = kGroupsKey;
        if (section == CloudView::company) row.opens = kBusinessKey;
        // One number for all that waits there: 2 unread answers and 1 open poll show as 3.
        if (section == CloudView::support) row.count = cloud_.unreadSupportCount() + cloud_.openPollCount();
        rows_.push_back(std::move(row));
        // Added right after their section, because the order of rows_ is what puts them under it;
        // the level only sets the depth.
        if (section == CloudView::groups && expanded_.contains(kGroupsKey)) addGroups();
        if (section == CloudView::company && expanded_.contains(kBusinessKey)) addBusiness();
    }
}

void CloudTree::addGroups() {
    const CloudPlace& place = navigation_.place();
    for (const GroupOut& group : cloud_.state().groups) {
        // The group's own row sets no mark; its two pages carry it. With A unfolded and B folded
        // the rows are A, files, settings, B.
        rows_.push_back({.title = group.name, .level = 1, .target = CloudPlace::ofGroup(group.id), .opens = group.id});
        if (!expanded_.contains(group.id)) continue;
        for (const CloudGroupPage page : {CloudGroupPage::files, CloudGroupPage::settings}) {
            rows_.push_back(
                {.title = page == CloudGroupPage::files ? hubMessages().files() : settingsMessages().settings(),
                 .level = 2,
                 .isSelected = place.group == group.id && place.page == page,
                 .target = CloudPlace::ofGroup(group.id, page)});
        }
    }
}

void CloudTree::addBusiness() {
    const CloudPlace& place = navigation_.place();
    const auto add = [&](CloudBusinessPage page, const QString& title) {
        // The view is tested along with the page, so a place in another section marks no row here,
        // whatever its business page says.
        rows_.push_back({.title = title,
                         .level = 1,
                         .isSelected = place.view == CloudView::company && place.business == page,
                         .target = CloudPlace::ofCompany(page)});
    };
    add(CloudBusinessPage::info, commonMessages().info());
    // Needs an organisation in the state, so this row can appear only after the organisations have
    // arrived.
    if (!cloud_.state().organisations.empty()) add(CloudBusinessPage::members, hubMessages().members());
}

/// Sections unfold at their right end, groups before their name.
View CloudTree::treeRow(const Row& row) {
    const bool isOpen = expanded_.contains(row.opens);
    Callback<void()> toggleRow;
    // The key is copied, as rows_ is cleared by each build while this callback may still be held.
    if (!row.opens.isEmpty()) toggleRow = [this, key = row.opens] { toggle(key); };
    Views trailing;
    trailing.add(pageCount(this, row.count));
    // Only sections get the button at the right; deeper rows fold through onToggle, which is left
    // empty for sections.
    if (row.level == 0 && toggleRow)
        trailing.add(view<KIconButton>(
            {.icon = isOpen ? Icon("chevron-down") : Icon("chevron-right"), .tooltip = row.title, .onTap = toggleRow}));
    // A section is none even when it unfolds, because its button shows that. A group is open or
    // folded, and a row that opens nothing is a leaf.
    const KRowFold fold = row.level == 0 ? KRowFold::none
                          : !toggleRow   ? KRowFold::leaf
                          : isOpen       ? KRowFold::open
                                         : KRowFold::folded;
    // The level keeps a group's row and a page below it apart, even where both lead to the same
    // place.
    const QString key = placeText(row.target) + QString::number(row.level);
    return view<KRow>({.title = row.title,
                       .level = row.level,
                       .fold = fold,
                       .icon = row.icon,
                       .trailing = std::move(trailing),
                       .selected = row.isSelected,
                       .onTap =
                           [this, opens = row.opens, target = row.target] {
                               // A tap unfolds and never folds. go() notifies even when the place
                               // stays the same, so the tree is rebuilt in that case too.
                               if (!opens.isEmpty()) expanded_.insert(opens);
                               navigation_.go(target);
                           },
                       .onToggle = row.level > 0 ? toggleRow : Callback<void()>()})
        .key(key);
}

void CloudTree::toggle(const QString& key) {
    // erase() returns how many keys went: 0 means that the row was folded and is now to be opened,
    // 1 that it has just been folded.
    if (!expanded_.erase(key)) expanded_.insert(key);
    else fetched_.erase(key);  // asked for anew when it is unfolded again
    fetchUnfolded();
    requestRebuild();
}

/// What a section unfolds to is known only once it was asked for. The page of a section asks for it on its own.
void CloudTree::fetchUnfolded() {
    // With no user known the marks are dropped, so that the lists are asked for anew for whoever
    // comes next.
    if (!cloud_.state().me) return fetched_.clear();
    const auto fetch = [this](CloudView view, const QString& section, Task<bool> (QilCloudService::*refresh)(CloudCall)) {
        // The order matters: a folded section is not marked as fetched, but one whose page is open
        // is, though nothing is sent for it. Leaving the groups page therefore does not fetch the
        // groups a second time.
        if (!expanded_.contains(section) || !fetched_.insert(section).second || navigation_.place().view == view) return;
        // Wraps the task into one without a result for spawn(). It is passed as a parameter so
        // that it lives as long as the coroutine, and whether it worked is not looked at here.
        spawn([](Task<bool> task) -> Task<> { co_await std::move(task); }((cloud_.*refresh)(CloudCall::silent)), "CloudTree");
    };
    fetch(CloudView::groups, kGroupsKey, &QilCloudService::refreshGroups);
    fetch(CloudView::company, kBusinessKey, &QilCloudService::refreshOrganisations);
}

}  // namespace quillo
