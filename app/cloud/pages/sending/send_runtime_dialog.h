#pragma once

#include "app/cloud/documents/cloud_transfers.h"
#include "app/ui/kit/dialog.h"
#include "app/ui/kit/text_controller.h"

namespace quillo {

/// Sends the open project as a runtime to a person, or to the artist's own account.
class SendRuntimeDialog final : public DialogPanel {
public:
    struct Inputs {
        CloudTransfers& transfers;
        OpenDocumentsPort& documents;
    };
    /// `title` is what the runtime is called unless the artist says otherwise.
    SendRuntimeDialog(const Inputs& inputs, QString handle, bool isToSelf, QString title);

protected:
    View build() override;

private:
    Task<> send();

    const Inputs with_;
    const QString handle_;
    const bool isToSelf_;
    TextController title_;
    TextController message_;
    FocusNode field_ = focusAtOnce(Qt::TabFocusReason);  // the proposed title is selected
    bool isSending_ = false;
    QString error_;
    LifetimeGuard guard_;
};

}  // namespace quillo
