#pragma once

#include "app/cloud/support/support_service.h"
#include "app/ui/kit/dialog.h"
#include "app/ui/kit/text_controller.h"

namespace quillo {

class NoticeCentre;

/// A bug, an idea or a question for the makers of the studio.
class FeedbackDialog final : public DialogPanel {
public:
    struct Inputs {
        SupportService& support;
        QilAccountService& account;
        NoticeCentre& notices;
    };
    /// `screenshot` is a PNG; without one none is offered.
    FeedbackDialog(const Inputs& inputs, FeedbackInKindEnum kind, QByteArray screenshot);

protected:
    View build() override;

private:
    View signedOut();
    Task<> send();

    const Inputs with_;
    FeedbackInKindEnum kind_;
    const QByteArray screenshot_;
    bool attaches_ = false;
    TextController message_;
    bool isSending_ = false;
    QString status_;
    FocusNode field_ = focusAtOnce();
    LifetimeGuard guard_;
};

}  // namespace quillo
