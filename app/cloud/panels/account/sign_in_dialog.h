#pragma once

#include "app/cloud/account/qil_account_service.h"
#include "app/ui/kit/dialog.h"

namespace quillo {

/// Shows the code that the artist approves in the browser. The sign-in starts with the dialog, which closes when it is
/// done; closing the dialog before gives it up.
class SignInDialog final : public DialogPanel {
public:
    explicit SignInDialog(QilAccountService& account);
    ~SignInDialog() override;

protected:
    View build() override;

private:
    void signIn();

    QilAccountService& account_;
    FocusNode cancel_ = focusAtOnce();
    LifetimeGuard guard_;
};

/// True when the studio is signed in afterwards; asks nothing when it is already.
Task<bool> askToSignIn(QPointer<QWidget> owner, QilAccountService& account);

}  // namespace quillo
