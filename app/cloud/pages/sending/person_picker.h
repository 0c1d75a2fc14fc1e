#pragma once

#include "app/cloud/state/qil_cloud_service.h"
#include "app/ui/kit/dialog.h"
#include "app/ui/kit/last_input.h"

namespace quillo {

/// Lets the artist choose one of their connections.
class PersonPicker final : public AnswerPanel<PublicUserOut> {
public:
    PersonPicker(QilCloudService& cloud, QString title) : cloud_(cloud), title_(std::move(title)) {}

protected:
    View build() override;

private:
    QilCloudService& cloud_;
    const QString title_;
    FocusNode first_ = focusAtOnce(lastInputWasKey() ? Qt::TabFocusReason : Qt::PopupFocusReason);
};

/// None when the artist chose nobody, or when the owner has gone.
Task<std::optional<PublicUserOut>> pickPublicUser(QWidget* owner, QilCloudService& cloud, QString title);

}  // namespace quillo
