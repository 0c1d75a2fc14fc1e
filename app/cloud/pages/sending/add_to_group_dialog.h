#pragma once

#include "app/cloud/documents/cloud_transfers.h"
#include "app/ui/kit/dialog.h"
#include "app/ui/kit/text_controller.h"

namespace quillo {

/// Asks what of the open project goes into a group, under which title and for whom:
///   const std::optional<CloudTransfers::GroupFileChoice> choice =
///       co_await showDialog<AddToGroupDialog>(this, group.name, title);
class AddToGroupDialog final : public AnswerPanel<CloudTransfers::GroupFileChoice> {
public:
    AddToGroupDialog(QString groupName, QString title);

protected:
    View build() override;

private:
    void add();

    const QString groupName_;
    TextController title_;
    QString kind_ = QStringLiteral("runtime");
    QString access_ = QStringLiteral("inherit");
    FocusNode field_ = focusAtOnce(Qt::TabFocusReason);  // the proposed title is selected
};

}  // namespace quillo
