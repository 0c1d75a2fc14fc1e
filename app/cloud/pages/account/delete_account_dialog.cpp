/*
 * Builds the dialog that closes an account and runs the deletion. The typed text decides whether
 * the confirm button has an action, and both that button and Enter in the field lead to
 * deleteAccount. isBusy_ spans the call: it blocks a second start and takes the action from
 * Cancel. Success closes the dialog, while failure rebuilds it with an error and leaves the text
 * for another try.
 */
#include "app/cloud/pages/account/delete_account_dialog.h"

#include "app/base/when_done.h"
#include "app/cloud/pages/parts/forms.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"

namespace quillo {

View DeleteAccountDialog::build() {
    // Rebuilds as the text changes; without this the confirm button would keep the state it had
    // when the dialog opened.
    watch(typed_);
    const HubMessages say = hubMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    Views content;
    content.add(
        formText(this, view<KText>({.text = say.permanentlyCloseHandleAllCloudDataIs(handle_), .maxLines = 0})));
    content.add(formText(
        this,
        view<KText>({.text = say.typeYourHandleToConfirm(), .style = &TextStyleSet::bodySecondary, .maxLines = 0})));
    content.add(
        view<KTextField>({.text = typed_,
                          .hint = handle_,
                          .label = accountMessages().handle(),
                          .framed = true,
                          .onSubmit = [this](const QString&) { deleteAccount(); }})
            .focus(field_));
    if (!error_.isEmpty())
        content.add(formText(this, view<KText>({.text = error_, .color = theme.colors.error, .maxLines = 0})));
    // An empty callback leaves a button without an action. Cancel has none while the deletion
    // runs, as the request is already on its way.
    Callback<void()> confirm, giveUp;
    if (isConfirmed()) confirm = [this] { deleteAccount(); };
    if (!isBusy_) giveUp = [this] { cancel(); };
    return formDialog(this, {.title = say.deleteYourAccount(),
                             .content = column({.gap = theme.spacing.sm}, std::move(content)),
                             .actions = {view<KButton>({.label = commonMessages().cancel(),
                                                        .variant = KButtonVariant::subtle,
                                                        .onTap = std::move(giveUp)}),
                                         view<KButton>({.label = accountMessages().deleteAccount(),
                                                        .icon = "trash-2",
                                                        .variant = KButtonVariant::danger,
                                                        .busy = isBusy_,
                                                        .onTap = std::move(confirm)})}});
}

void DeleteAccountDialog::deleteAccount() {
    // Enter calls this whatever the button's state, so the conditions are checked again here.
    if (isBusy_ || !isConfirmed()) return;
    isBusy_ = true;
    error_.clear();
    requestRebuild();
    // Sends the handle as typed without outer spaces: " MIRA " goes out as "MIRA". guard_ goes
    // along because the callback uses this dialog after the call has ended.
    whenDone(guard_, cloud_.deleteAccount(typed_.text().trimmed()), "DeleteAccountDialog", [this](bool isDeleted) {
        isBusy_ = false;
        if (isDeleted) return closeDialog();
        // Falls back to a general sentence, so a failure without a text of its own still shows
        // something.
        error_ = cloud_.lastError().isEmpty() ? commonMessages().deletingFailed() : cloud_.lastError();
        requestRebuild();
    });
}

}  // namespace quillo
