#pragma once

#include "app/cloud/support/support_service.h"
#include "app/ui/kit/dialog.h"
#include "app/ui/kit/text_controller.h"

namespace quillo {

/// Asks whether the failures of late may be sent to the makers of the studio, and shows what they are.
class ErrorReportDialog final : public DialogPanel {
public:
    ErrorReportDialog(SupportService& support, QilAccountService& account);

protected:
    View build() override;

private:
    SupportService& support_;
    QilAccountService& account_;
    const std::vector<ErrorReport> reports_;
    TextController note_;
    FocusNode field_ = focusAtOnce();
};

}  // namespace quillo
