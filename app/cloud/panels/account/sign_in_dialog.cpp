/*
 * Runs a sign-in by device code inside a dialog. The constructor starts it on the account service,
 * build() draws whatever state that service reports, and the destructor calls it off. The dialog
 * keeps no copy of the sign-in state, so it relies on watching the service. Callers use
 * askToSignIn(), which reads the outcome from the account after the dialog has ended.
 */
#include "app/cloud/panels/account/sign_in_dialog.h"

#include "app/base/when_done.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/selectable_text.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

/// "quillo.example/device", as people type it.
QString addressText(const QUrl& url) {
    // Without its scheme the address still starts with "//", as in "//quillo.example/device";
    // mid(2) cuts those two characters.
    return url.toString(QUrl::RemoveScheme | QUrl::RemoveQuery | QUrl::RemoveUserInfo).mid(2);
}

}  // namespace

SignInDialog::SignInDialog(QilAccountService& account) : account_(account) { signIn(); }

// This runs however the dialog ends, also after a sign-in that succeeded, so cancelSignIn() gets
// called with nothing left to cancel.
SignInDialog::~SignInDialog() { account_.cancelSignIn(); }

void SignInDialog::signIn() {
    whenDone(guard_, account_.signIn(), "SignInDialog", [this](bool isDone) {
        // After a failure the dialog stays open, so that build() can show the error and offer the
        // button again.
        if (isDone) closeDialog();
    });
}

View SignInDialog::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const AccountMessages say = accountMessages();
    watch(account_);
    const auto text = [](QString words, QColor color = {}) {
        return view<KText>(
            {.text = std::move(words), .style = &TextStyleSet::bodySecondary, .color = color, .maxLines = 0});
    };

    Views content;
    // The order of the branches matters: a code to approve wins over the busy indicator, which
    // fills the time before there is one.
    if (const auto& login = account_.pendingLogin()) {
        content.add(text(say.approveThisCodeInTheBrowserUrl(addressText(login->verificationUri))));
        content.add(
            view<KSelectableText>({.text = login->userCode, .monospace = true, .scale = 2, .letterSpacing = 2}));
    } else if (account_.isSigningIn()) {
        content.add(view<KBusyIndicator>({.label = commonMessages().loading()}));
    } else if (!account_.isSignedIn()) {
        content.add(text(say.signInToQuilloSentence()));
    } else {
        content.add(text(account_.handle().isEmpty() ? say.signedIn() : say.signedInAsHandle(account_.handle())));
    }
    // Not a branch of its own: the error stands below whichever state was drawn above.
    if (!account_.signInError().isEmpty()) content.add(text(account_.signInError(), theme.colors.error));

    const bool canSignIn = !account_.isSignedIn() && !account_.isSigningIn();
    return view<KSheetDialog>({
        .title = say.signInToQuillo(),
        .content = column({.gap = theme.spacing.md}, {std::move(content)}),
        .actions = {view<KButton>(
                        {.label = account_.isSigningIn() ? commonMessages().cancel() : commonMessages().close(),
                         .variant = KButtonVariant::subtle,
                         .onTap = [this] { cancel(); }})
                        .focus(cancel_),
                    when(canSignIn,
                         [&] {
                             return view<KButton>(
                                 {.label = say.signIn(), .icon = "log-in", .onTap = [this] { signIn(); }});
                         })},
    });
}

Task<bool> askToSignIn(QPointer<QWidget> owner, QilAccountService& account) {
    if (!account.isSignedIn()) co_await runDialog(owner, new SignInDialog(account));
    // The account is read after the wait, so it must outlive this task.
    co_return account.isSignedIn();
}

}  // namespace quillo
