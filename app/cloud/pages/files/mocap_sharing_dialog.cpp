/*
 * Shows one shared mocap set in a dialog and lets the user switch its link on or off, renew it,
 * and give or withdraw access for single people. The set's details and link are read from the
 * cloud state on each build, while the list of people is held here and fetched by a separate
 * request. Each change goes to the cloud first; a failure ends in the error text, and a change
 * that alters the list of people ends in a new fetch instead of a local edit. Callbacks and
 * coroutines are tied to a guard, because an answer can arrive after the dialog is gone.
 */
#include "app/cloud/pages/files/mocap_sharing_dialog.h"

#include <QClipboard>
#include <QGuiApplication>

#include "app/base/when_done.h"
#include "app/cloud/pages/sending/person_picker.h"
#include "app/cloud/state/cloud_texts.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/ui/kit/choice_rows.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/row_parts.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/selectable_text.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

// The grants are requested at once, so the first build can run before they arrive; load() asks for
// a rebuild when they do.
MocapSharingDialog::MocapSharingDialog(QilCloudService& cloud, MocapSetOut set) : cloud_(cloud), set_(std::move(set)) {
    load();
}

/// As the cloud has it now; the last one known when it is gone.
const MocapSetOut& MocapSharingDialog::current() {
    // Matches by id and copies the entry into set_, so the dialog still has a name and an id to
    // work with if the set later drops out of the list.
    for (const MocapSetOut& set : cloud_.state().mocapSets)
        if (set.id == set_.id) set_ = set;
    return set_;
}

View MocapSharingDialog::build() {
    watch(cloud_);
    using Link = QilCloudService::MocapLink;
    const MocapSetOut& set = current();
    const HubMessages say = hubMessages();
    const CommonMessages common = commonMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const bool isBusy = cloud_.isBusy();
    // An empty string stands for "not shared" in the rest of build(): it unticks the check row,
    // disables copying and renewing, and hides the link text.
    const QString link = set.shareUrl.value_or(QString());

    Views rows;
    const auto add = [&](const QString& label, const QString& value) {
        rows.add(view<KLabelValueRow>({.label = label, .value = value}));
    };
    add(motionMessages().clips(), QString::number(set.clipCount));
    add(common.size(), formatByteSize(set.totalBytes));
    add(say.updated(), formatDateTime(set.updatedAt));
    add(say.downloads(), QString::number(set.downloadCount));
    if (!set.description.isEmpty()) add(common.description(), set.description);
    rows.add(view<KCheckRow>(
        {.label = say.linkSharing(),
         .value = !link.isEmpty(),
         .onChanged = [this](bool isOn) { setLink(isOn ? Link::on : Link::off); },
         .enabled = !isBusy}));
    // Copying stays enabled while the cloud is busy because it only touches the clipboard; the
    // other two actions start requests and wait for the current one.
    rows.add(view<KActionStrip>(
        {.actions = {{.label = say.shareWithDots(),
                      .tooltip = say.giveAConnectionAccess(),
                      .enabled = !isBusy,
                      .onTap = [this] { spawn(addPerson(), "MocapSharingDialog"); }},
                     {.label = say.copyLink(),
                      .tooltip = link,
                      .enabled = !link.isEmpty(),
                      .onTap = [link] { QGuiApplication::clipboard()->setText(link); }},
                     {.label = say.refreshLink(),
                      .enabled = !link.isEmpty() && !isBusy,
                      .onTap = [this] { renewLink(); }}}}));
    if (!link.isEmpty()) rows.add(view<KSelectableText>({.text = link, .style = &TextStyleSet::smallSecondary}));
    rows.add(view<KText>({.text = say.sharedWithCount(int(grants_.size())), .style = &TextStyleSet::titleBold}));
    if (grants_.empty()) rows.add(view<KText>({.text = say.nobodyYet(), .style = &TextStyleSet::smallMuted}));
    Views people;
    for (const GrantOut& grant : grants_) {
        Callback<void()> remove;
        // The handle is captured by value, since load() can replace grants_ while this callback
        // still exists. When busy, remove stays an empty callback.
        if (!isBusy) remove = [this, handle = grant.grantee.handle] { removePerson(handle); };
        // The trailing text is the note if there is one, otherwise the first 10 characters of the
        // formatted creation time. The handle serves as key, so a row is identified by its person
        // and not by its position.
        people.add(view<KRow>(
                       {.title = personText(grant.grantee),
                        .trailing = {view<KText>({.text = grant.note.isEmpty() ? formatDateTime(grant.createdAt).left(10)
                                                                               : grant.note,
                                                  .style = &TextStyleSet::smallMuted}),
                                     view<KRowAction>({.label = common.remove(),
                                                       .onTap = std::move(remove),
                                                       .tooltip = say.withdrawAccess(),
                                                       .tone = KRowActionTone::danger})}})
                       .key(grant.grantee.handle));
    }
    rows.add(scrolling(column({.gap = theme.spacing.xs}, std::move(people))));
    if (!error_.isEmpty())
        rows.add(view<KText>(
            {.text = error_, .style = &TextStyleSet::smallMuted, .color = theme.colors.error, .maxLines = 0}));
    return view<KSheetDialog>(
        {.title = say.shareName(set.name),
         .content = column({.gap = theme.spacing.xs}, std::move(rows)),
         .contentWidth = 360,
         .actions = {view<KButton>(
             {.label = common.close(), .variant = KButtonVariant::subtle, .onTap = [this] { cancel(); }})}});
}

// The cloud's own last error wins; the given text is only the fallback for when the cloud reports
// none.
void MocapSharingDialog::showError(const QString& text) {
    error_ = cloud_.lastError().isEmpty() ? text : cloud_.lastError();
    requestRebuild();
}

void MocapSharingDialog::load() {
    whenDone(guard_, cloud_.loadMocapGrants(set_.id), "MocapSharingDialog",
             [this](std::optional<std::vector<GrantOut>> grants) {
                 // No value means the fetch failed, and the list already shown is kept. An empty
                 // list is a valid answer and does replace it.
                 if (!grants) return;
                 grants_ = std::move(*grants);
                 requestRebuild();
             });
}

// Handles on, off and renewed alike. Only off fetches the grants again; after the other two, the
// list of people is left as it was.
void MocapSharingDialog::setLink(QilCloudService::MocapLink link) {
    error_.clear();
    whenDone(guard_, cloud_.setMocapLink(set_.id, link), "MocapSharingDialog", [this, link](bool isDone) {
        if (!isDone) showError(hubMessages().couldNotChangeTheLink());
        else if (link == QilCloudService::MocapLink::off) load();  // turning it off ends all access
    });
}

// Asks first and does nothing on a refusal. A confirmed renewal runs through setLink(), so it
// shares that method's error handling.
void MocapSharingDialog::renewLink() {
    const HubMessages say = hubMessages();
    whenDone(guard_,
             askWhether(this, say.refreshTheLink(), say.createANewLinkForNameThe(set_.name), say.refreshLink(),
                        KButtonVariant::warning),
             "MocapSharingDialog", [this](bool isSure) {
                 if (isSure) setLink(QilCloudService::MocapLink::renewed);
             });
}

Task<> MocapSharingDialog::addPerson() {
    // Taken before the first co_await, since the dialog may be destroyed while the coroutine is
    // suspended. It has to be checked after each wait, before any member is touched.
    const WeakGuard alive = guard_.watch();
    const std::optional<PublicUserOut> person = co_await pickPublicUser(this, cloud_, hubMessages().shareWith());
    // Ends quietly when the picker returns nobody, leaving an earlier error in place.
    if (!alive || !person) co_return;
    error_.clear();
    const bool isAdded = co_await cloud_.addMocapGrant(set_.id, person->handle);
    if (!alive) co_return;
    if (isAdded) load();
    else showError(hubMessages().sharingFailed());
}

// The handle is used only to start the request; the completion does not capture it, so the
// reference need not outlive this call.
void MocapSharingDialog::removePerson(const QString& handle) {
    error_.clear();
    whenDone(guard_, cloud_.removeMocapGrant(set_.id, handle), "MocapSharingDialog", [this](bool isRemoved) {
        if (isRemoved) load();
        else showError(hubMessages().couldNotWithdrawAccess());
    });
}

}  // namespace quillo
