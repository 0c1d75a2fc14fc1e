/*
 * Takes a message of a chosen kind, with a screenshot if the user wants it, and sends it to
 * support. Signed out, it asks for a sign-in instead, and it turns into the form when the account
 * changes. Sending is a coroutine that reports through isSending_ and status_; build() reads both,
 * so a rebuild is requested after they change. The dialog ends by itself only after success: a
 * refusal leaves message, kind and screenshot in place for another try.
 */
#include "app/cloud/panels/account/feedback_dialog.h"

#include "app/cloud/panels/account/sign_in_dialog.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/notices/notice_centre.h"
#include "app/ui/kit/choice_rows.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_area.h"
#include "app/ui/view/boxes.h"

namespace quillo {

FeedbackDialog::FeedbackDialog(const Inputs& inputs, FeedbackInKindEnum kind, QByteArray screenshot)
    : with_(inputs), kind_(kind), screenshot_(std::move(screenshot)) {}

View FeedbackDialog::build() {
    // Watched before the check, so that the signed-out view is rebuilt as the form once the
    // sign-in succeeds.
    watch(with_.account);
    if (!with_.account.isSignedIn()) return signedOut();
    watch(message_);
    const ThemeTokens& theme = appThemeTokensOf(this);
    const AccountMessages say = accountMessages();

    Views content;
    content.add(view<KSegmentedChoice<FeedbackInKindEnum>>(
        {.segments = {{.value = FeedbackInKindEnum::bug, .label = say.bug()},
                      {.value = FeedbackInKindEnum::idea, .label = say.idea()},
                      {.value = FeedbackInKindEnum::question, .label = say.question()}},
         .value = kind_,
         .onChanged = [this](FeedbackInKindEnum kind) {
             kind_ = kind;
             requestRebuild();
         }}));
    content.add(
        view<KTextArea>({.text = message_, .hint = say.whatHappenedOrWhatWouldYouLike(), .lines = 7, .maxLength = 5000})
            .focus(field_));
    // The choice is offered only when the caller gave an image.
    if (!screenshot_.isEmpty())
        content.add(view<KCheckRow>(
            {.label = say.attachAScreenshotOfTheWindow(), .value = attaches_, .onChanged = [this](bool attaches) {
                 attaches_ = attaches;
                 requestRebuild();
             }}));
    if (!status_.isEmpty())
        content.add(view<KText>(
            {.text = status_, .style = &TextStyleSet::bodySecondary, .color = theme.colors.error, .maxLines = 0}));

    // The local name hides the method, hence this->send() in the lambda. A message of blanks alone
    // leaves the callback empty.
    Callback<void()> send;
    if (!message_.text().trimmed().isEmpty()) send = [this] { spawn(this->send(), "FeedbackDialog"); };
    return view<KSheetDialog>(
        {.title = say.sendFeedback(),
         .content = column({.gap = theme.spacing.sm}, {std::move(content)}),
         .contentWidth = 460,
         .actions = {view<KButton>({.label = commonMessages().cancel(),
                                    .variant = KButtonVariant::subtle,
                                    .onTap = [this] { cancel(); }}),
                     view<KButton>({.label = commonMessages().send(), .busy = isSending_, .onTap = std::move(send)})}});
}

View FeedbackDialog::signedOut() {
    const AccountMessages say = accountMessages();
    return view<KSheetDialog>(
        {.title = say.sendFeedback(),
         .content =
             view<KText>({.text = say.signInToSendFeedback(), .style = &TextStyleSet::bodySecondary, .maxLines = 0}),
         .actions = {view<KButton>({.label = commonMessages().cancel(),
                                    .variant = KButtonVariant::subtle,
                                    .onTap = [this] { cancel(); }}),
                     view<KButton>({.label = say.signIn(), .onTap = [this] {
                                        // The result of the sign-in dialog is not needed here, as
                                        // the watched account tells this one what changed.
                                        spawn(runDialog(this, new SignInDialog(with_.account)), "FeedbackDialog");
                                    }})}});
}

Task<> FeedbackDialog::send() {
    // A press while a message is still on its way ends here, so it is not sent twice.
    if (isSending_) co_return;
    const WeakGuard alive = guard_.watch();
    isSending_ = true;
    status_.clear();
    requestRebuild();
    QByteArray screenshot;
    // Copied, not moved, because a second try after a refusal needs the image again.
    if (attaches_) screenshot = screenshot_;
    // A local variable, since the dialog may be gone when the call fails and the handlers must not
    // write to its members.
    QString refusal;
    try {
        co_await with_.support.sendFeedback(kind_, message_.text(), screenshot);
    } catch (const ApiError& error) {
        refusal = error.message();
    } catch (...) {
        refusal = accountMessages().feedbackCouldNotBeSent();
    }
    if (!alive) co_return;
    isSending_ = false;
    // Empty after success, which the check below takes as the sign to thank the user and close.
    status_ = refusal;
    requestRebuild();
    if (!refusal.isEmpty()) co_return;
    // The thanks go to the notice centre because the dialog ends right after.
    with_.notices.showNotice({.message = accountMessages().thanksYourFeedbackWasSent()});
    cancel();
}

}  // namespace quillo
