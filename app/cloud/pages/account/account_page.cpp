/*
 * Builds the account page from the account and quota held in the cloud state: profile, connect
 * code, privacy choices, storage and closing the account. The page keeps no copy of its own.
 * Controls show what the state says and send changes through run, so a new value appears once the
 * state has it. While the account is missing, page() returns early, and the helpers that take a
 * MeOut can rely on having one. Signing out and closing the account are separate paths, the latter
 * through DeleteAccountDialog.
 */
#include "app/cloud/pages/account/account_page.h"

#include "app/base/capitalise.h"
#include "app/cloud/account/web_links.h"
#include "app/cloud/pages/account/delete_account_dialog.h"
#include "app/cloud/pages/parts/forms.h"
#include "app/cloud/state/cloud_texts.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/choice_rows.h"
#include "app/ui/kit/row_parts.h"
#include "app/ui/kit/select.h"
#include "app/ui/kit/selectable_text.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

QString AccountPage::title() const { return accountMessages().account(); }

Task<> AccountPage::refresh(CloudCall how) { co_await cloud_.refreshAccount(how); }

CloudPage::Page AccountPage::page() {
    const AccountMessages say = accountMessages();
    const HubMessages hub = hubMessages();
    // No gap between rows, because the rules added below bring their own padding of 8.
    Page page{.title = title(), .gap = 0};
    page.actions = {
        view<KRowAction>(
            {.label = say.webApp(), .onTap = [] { openWebApp(); }, .tooltip = commonMessages().openInBrowser()}),
        view<KRowAction>({.label = say.logOut(), .onTap = [this] { cloud_.account().signOut(); }})};
    const std::optional<MeOut>& me = cloud_.state().me;
    // Without an account there is either a load under way or a failure. The loading row is shown
    // only when no error is known, so that it does not go on for ever after a failed call.
    if (!me) {
        if (cloud_.lastError().isEmpty()) page.rows.add(pageLoading());
        return page;
    }
    // Captures page by reference and adds to its rows at the point of the call, so the order of
    // these calls is the order on screen.
    const auto rule = [&] { page.rows.add(column({.padding = {0, 8}}, {pageRule(this)})); };
    addProfile(page.rows, *me);
    rule();
    // Both callbacks stay empty while the cloud is busy, so neither a new code nor the closing
    // dialog can be started during another call.
    Callback<void()> renew, close;
    if (!cloud_.isBusy()) {
        renew = [this] { run(cloud_.regenerateConnectCode()); };
        // The handle is copied into the callback, since the account in the state may have been
        // replaced by the time of the tap.
        close = [this, handle = me->handle] { openDialog<DeleteAccountDialog>(this, cloud_, handle); };
    }
    page.rows.add(
        pageField(hub.connectCode(),
                  {view<KSelectableText>({.text = me->connectCode.value_or(QString()), .monospace = true}).width(220),
                   view<KRowAction>({.label = hub.newConnectCode(), .onTap = std::move(renew)}), spring()}));
    rule();
    addPrivacy(page.rows, *me);
    rule();
    addStorage(page.rows);
    rule();
    page.rows.add(
        pageAction(hub.permanentlyCloseTheAccount(),
                   {.label = hub.deleteAccountDots(), .onTap = std::move(close), .tone = KRowActionTone::danger}));
    return page;
}

// Handle, email and role are shown in any case. Name, date and bio are left out when absent, and
// an empty name or bio counts as absent.
void AccountPage::addProfile(Views& rows, const MeOut& me) {
    const AccountMessages say = accountMessages();
    const HubMessages hub = hubMessages();
    rows.add(pageField(say.handle(), hub.handleText(me.handle)));
    if (const QString name = me.displayName.value_or(QString()); !name.isEmpty())
        rows.add(pageField(commonMessages().name(), name));
    rows.add(pageField(hub.email(), me.isEmailVerified ? me.email : say.emailUnverified(me.email)));
    rows.add(pageField(hub.role(), capitalise(me.role)));
    if (me.dateJoined) rows.add(pageField(hub.since(), formatDateTime(*me.dateJoined)));
    if (const QString bio = me.bio.value_or(QString()); !bio.isEmpty()) rows.add(pageField(hub.bio(), bio));
}

// Each control sends a ProfileIn with just its own field set. The value shown comes from me and
// not from the click, so a refused change leaves the old choice standing.
void AccountPage::addPrivacy(Views& rows, const MeOut& me) {
    const HubMessages say = hubMessages();
    rows.add(
        pageField(say.listedInTheDirectory(),
                  {view<KCheckRow>(
                      {.label = say.inTheDirectory(), .value = me.directoryListed, .onChanged = [this](bool isListed) {
                           run(cloud_.updateProfile({.directoryListed = isListed}));
                       }})}));
    // The quoted option values are what is sent and what acceptsDeliveriesFrom is compared with;
    // only the labels beside them may be translated.
    rows.add(pageField(
        say.runtimesYouReceive(),
        {formSelect(this,
                    view<KSelect<QString>>(
                        {.label = say.whoMaySendYouARuntime(),
                         .options = {{QStringLiteral("anyone"), say.anyone()},
                                     {QStringLiteral("connections"), say.connections()},
                                     {QStringLiteral("nobody"), say.nobody()}},
                         .value = me.acceptsDeliveriesFrom,
                         .onChanged =
                             [this](const QString& who) { run(cloud_.updateProfile({.acceptsDeliveriesFrom = who})); },
                         .tooltip = say.whoMaySendYouARuntime(),
                         .fills = true}))
             .width(220),
         spring()}));
}

void AccountPage::addStorage(Views& rows) {
    const HubMessages say = hubMessages();
    const std::optional<QuotaOut>& quota = cloud_.state().quota;
    // The quota is separate from the account and may still be missing when the rest of the page is
    // ready.
    if (!quota) return rows.add(pageField(say.storage(), commonMessages().loading()));
    // Converted to double before dividing, as whole numbers would give 0 for 4 of 10 bytes and not
    // 0.4. A limit of 0 or less gives an empty strip and avoids a division by zero.
    const double used = quota->bytesLimit > 0 ? double(quota->bytesUsed) / double(quota->bytesLimit) : 0;
    rows.add(pageField(say.storage(), {view<KProgressStrip>({.fraction = used,
                                                             .color = appThemeTokensOf(this).colors.textMuted,
                                                             .label = say.storage()})
                                           .width(220),
                                       view<KText>({.text = say.usedOfTotalUsed(formatByteSize(quota->bytesUsed),
                                                                                formatByteSize(quota->bytesLimit))})}));
}

}  // namespace quillo
