#include "app/cloud/pages/frame/cloud_tree.h"

#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/ui/kit/badges.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/row.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

const QString kGroupsKey = QStringLiteral("groups");
const QString kBusinessKey = QStringLiteral("business");

Icon sectionIcon(CloudView view) {
    switch (view) {
        case CloudView::account: return "circle-user";
        case CloudView::files: return "folder";
        case CloudView::connections: return "link";
        case CloudView::groups: return "users";
        case CloudView::company: return "building-2";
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
    showPlace();
}

/// The page shown is where the artist is, not what they have chosen: that colour is left to the pages.
void CloudTree::updateLook() {
    ThemeTokens look = appThemeTokens();
    look.colors.bgSelection = look.colors.bgElevated;
    look_.set(std::make_shared<const ThemeTokens>(std::move(look)));
}

/// Unfolds what the row of the place lies in.
void CloudTree::showPlace() {
    const CloudPlace& place = navigation_.place();
    if (place.view == CloudView::company) expanded_.insert(kBusinessKey);
    if (place.view == CloudView::groups) {
        expanded_.insert(kGroupsKey);
        if (place.group) expanded_.insert(*place.group);
    }
    requestRebuild();
}

View CloudTree::build() {
    watch(cloud_);
    const CloudPlace& place = navigation_.place();
    Views rows;
    for (const CloudView section : {CloudView::account, CloudView::files, CloudView::connections, CloudView::groups, CloudView::company,
                                    CloudView::support}) {
        Row row{.title = cloudViewLabel(section),
                .icon = sectionIcon(section),
                .isSelected = place.view == section && !place.group && section != CloudView::company,
                .target = CloudPlace::ofView(section)};
        if (section == CloudView::groups || section == CloudView::company) {
            row.opens = section == CloudView::groups ? kGroupsKey : kBusinessKey;
            row.hasChevron = true;
        }
        if (section == CloudView::support) row.count = cloud_.unreadSupportCount() + cloud_.openPollCount();
        rows.add(treeRow(row));
        if (section == CloudView::groups && expanded_.contains(kGroupsKey)) addGroups(rows);
        if (section == CloudView::company && expanded_.contains(kBusinessKey)) addBusiness(rows);
    }
    return scrolling(column({.padding = {0, appThemeTokensOf(this).spacing.sm}}, std::move(rows)));
}

void CloudTree::addGroups(Views& rows) {
    const CloudPlace& place = navigation_.place();
    for (const GroupOut& group : cloud_.state().groups) {
        rows.add(treeRow({.title = group.name, .level = 1, .target = CloudPlace::ofGroup(group.id), .opens = group.id, .hasChevron = true}));
        if (!expanded_.contains(group.id)) continue;
        for (const CloudGroupPage page : {CloudGroupPage::files, CloudGroupPage::settings}) {
            rows.add(treeRow({.title = page == CloudGroupPage::files ? hubMessages().files() : settingsMessages().settings(),
                              .level = 2,
                              .isSelected = place.group == group.id && place.page == page,
                              .target = CloudPlace::ofGroup(group.id, page)}));
        }
    }
}

void CloudTree::addBusiness(Views& rows) {
    const CloudPlace& place = navigation_.place();
    const auto add = [&](CloudBusinessPage page, const QString& title) {
        rows.add(treeRow({.title = title,
                          .level = 1,
                          .isSelected = place.view == CloudView::company && place.business == page,
                          .target = CloudPlace::ofCompany(page)}));
    };
    add(CloudBusinessPage::info, commonMessages().info());
    if (!cloud_.state().organisations.empty()) add(CloudBusinessPage::members, hubMessages().members());
}

View CloudTree::treeRow(const Row& row) {
    const bool isOpen = expanded_.contains(row.opens);
    Views trailing;
    if (row.count > 0) trailing.add(view<KCountBadge>({.count = row.count}));
    const auto toggleRow = [this, key = row.opens] { toggle(key); };
    if (row.hasChevron)
        trailing.add(view<KIconButton>({.icon = isOpen ? Icon("chevron-down") : Icon("chevron-right"), .tooltip = row.title, .onTap = toggleRow}));
    const QString key = placeText(row.target) + QString::number(row.level);
    return view<KRow>({.title = row.title,
                       .level = row.level,
                       .icon = row.icon,
                       .trailing = std::move(trailing),
                       .selected = row.isSelected,
                       .onTap =
                           [this, opens = row.opens, target = row.target] {
                               if (!opens.isEmpty()) expanded_.insert(opens);
                               navigation_.go(target);
                           }})
        .key(key);
}

void CloudTree::toggle(const QString& key) {
    if (!expanded_.erase(key)) expanded_.insert(key);
    requestRebuild();
}

}  // namespace quillo
