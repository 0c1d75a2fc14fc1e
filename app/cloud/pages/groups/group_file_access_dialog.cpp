/*
 * Shows a dialog in which one group file gets its access for members without a grant, and a grant
 * of its own for single members. A choice is sent at once through change(), which starts
 * runAndReload(); that fetches the group's files again and puts the fresh record into file_.
 * build() and memberRow() read only file_, so the controls show what the cloud last reported
 * rather than what was clicked. A failed request leaves file_ alone and puts its text into error_.
 */
#include "app/cloud/pages/groups/group_file_access_dialog.h"

#include <cmath>

#include "app/cloud/pages/parts/forms.h"
#include "app/cloud/pages/parts/people.h"
#include "app/cloud/state/cloud_texts.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/select.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

View heading(QString text) { return view<KText>({.text = std::move(text), .style = &TextStyleSet::bodySecondary}); }

}  // namespace

// Whatever is neither "admin" nor "write" is named as reading, an empty level too.
QString accessLevelText(const QString& level) {
    const HubMessages say = hubMessages();
    return level == QLatin1String("admin")   ? say.admin()
           : level == QLatin1String("write") ? say.readAndWrite()
                                             : say.read();
}

View GroupFileAccessDialog::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const HubMessages say = hubMessages();
    // Sends the choice without touching file_. If the request fails, the rebuild sets the select
    // from the old defaultAccess again.
    const auto setDefault = [this](const QString& access) {
        change("POST", apiPath("/groups/{}/files/{}/access", file_.groupId, file_.id),
               writeApiRecord(FileAccessIn{access}));
    };
    Views content;
    content.add(heading(say.membersWithoutAGrant()));
    View select = view<KSelect<QString>>({.label = say.membersWithoutAGrant(),
                                          .options = {{QStringLiteral("inherit"), say.seeItAtTheirGroupPermission()},
                                                      {QStringLiteral("none"), say.doNotSeeIt()}},
                                          .value = file_.defaultAccess,
                                          .onChanged = setDefault,
                                          .fills = true});
    content.add(formSelect(this, std::move(select)));
    content.add(heading(say.grantedMembers()));
    content.add(view<KText>(
        {.text = say.grantsOverrideTheDefaultAdminsCanAccess(), .style = &TextStyleSet::smallMuted, .maxLines = 0}));
    // At most ten spacious rows high; a longer list of members scrolls inside that.
    content.add(scrolling(column({each(with_.members, [this](const MemberOut& member) { return memberRow(member); })}))
                    .maxHeight(10 * theme.sizes.rowSpacious));
    if (!error_.isEmpty()) content.add(view<KText>({.text = error_, .color = theme.colors.error, .maxLines = 0}));
    return view<KSheetDialog>(
        {.title = say.whoSees(file_.title),
         .content = column({.gap = theme.spacing.sm}, {std::move(content)}),
         .contentWidth = 460,
         .actions = {view<KButton>({.label = commonMessages().done(), .onTap = [this] { cancel(); }})}});
}

View GroupFileAccessDialog::memberRow(const MemberOut& member) {
    const HubMessages say = hubMessages();
    const QString handle = member.user.handle;
    // Stays empty for a member without a grant. No segment has an empty value, and the same
    // emptiness hides the remove action and picks the subtitle below.
    QString granted;
    for (const FileGrantOut& grant : file_.grants)
        if (isSameHandle(grant.user.handle, handle)) granted = grant.level;
    // Copies the handle, because the tap comes after this call has returned and its locals are
    // gone.
    const auto grant = [this, handle](const QString& level) {
        change("POST", apiPath("/groups/{}/files/{}/grants", file_.groupId, file_.id),
               writeApiRecord(FileGrantIn{handle, level}));
    };
    const auto withdraw = [this, handle] {
        change("DELETE", apiPath("/groups/{}/files/{}/grants/{}", file_.groupId, file_.id, handle));
    };
    Views trailing;
    trailing.add(
        view<KSegmentedChoice<QString>>({.segments = {{.value = QStringLiteral("read"), .label = say.read()},
                                                      {.value = QStringLiteral("write"), .label = say.write()}},
                                         .value = granted,
                                         .onChanged = grant,
                                         .stretch = false,
                                         .variant = KSegmentedVariant::outlined}));
    // Its room is kept: a second click on a level must not meet it.
    const ThemeTokens& theme = appThemeTokensOf(this);
    // The label's width plus one small spacing on either side, rounded up below so that a fraction
    // of a pixel cuts nothing off.
    const double removeWidth =
        textWidth(commonMessages().remove(), TextStyleSet(theme).smallSecondary()) + 2 * theme.spacing.sm;
    trailing.add(row({when(!granted.isEmpty(), [&] {
                     return view<KRowAction>({.label = commonMessages().remove(),
                                              .onTap = withdraw,
                                              .tone = KRowActionTone::danger,
                                              .pinned = true});
                 })}).width(std::ceil(removeWidth)));
    // A grant goes before the level in the group: a member with "read" and a grant of "write" is
    // shown with the granted "write", and without the grant with the group's "read".
    const QString level = accessLevelText(granted.isEmpty() ? member.level : granted);
    return view<KRow>(
               {.title = personText(member.user),
                .subtitle = granted.isEmpty() ? say.groupPermissionPermission(level) : say.grantedPermission(level),
                .icon = "user",
                .trailing = std::move(trailing),
                .density = KRowDensity::spacious})
        .key(handle);
}

void GroupFileAccessDialog::change(QByteArray method, QString path, Json body) {
    spawn(runAndReload(std::move(method), std::move(path), std::move(body)), "GroupFileAccessDialog");
}

// Takes its arguments by value, since they must last across the waits, long after change() has
// returned.
Task<> GroupFileAccessDialog::runAndReload(QByteArray method, QString path, Json body) {
    // Taken before the first wait. The dialog can be closed while a request runs, so members are
    // touched after a wait only if this still holds.
    const WeakGuard alive = guard_.watch();
    const bool isDone = co_await with_.cloud.groupAction(method, path, body);
    if (!alive) co_return;
    if (!isDone) {
        // Read before another call to the cloud can replace it; an empty text gives way to a
        // general sentence, so that a failure is not shown as nothing.
        error_ = with_.cloud.lastError();
        if (error_.isEmpty()) error_ = commonMessages().thatDidNotWorkSentence();
        requestRebuild();
        co_return;
    }
    error_.clear();
    // The file as it is now comes from a fresh list, not from the answer to the change.
    const std::optional<std::vector<GroupFileOut>> files = co_await with_.cloud.fetchGroupFiles(file_.groupId);
    if (!alive) co_return;
    if (files) {
        // If the file is no longer in the list, file_ keeps its last state.
        for (const GroupFileOut& file : *files)
            if (file.id == file_.id) file_ = file;
        // The page gets the whole list, not just this file. The callback has to be set, as calling
        // an empty std::function throws.
        with_.onChanged(*files);
    }
    requestRebuild();
}

}  // namespace quillo
