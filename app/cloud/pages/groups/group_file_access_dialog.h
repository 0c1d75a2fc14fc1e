#pragma once

#include "app/cloud/state/qil_cloud_service.h"
#include "app/ui/kit/dialog.h"

namespace quillo {

/// The name of what somebody may do in a group: "read", "write" or "admin".
QString accessLevelText(const QString& level);

/// Who of a group sees one of its files, and who may change it. Each choice holds at once.
class GroupFileAccessDialog final : public DialogPanel {
public:
    struct Inputs {
        QilCloudService& cloud;
        GroupFileOut file{};
        std::vector<MemberOut> members{};  // without the admins, who see everything
        std::function<void(std::vector<GroupFileOut>)> onChanged{};  // with the group's files as they are now
    };
    explicit GroupFileAccessDialog(Inputs inputs) : with_(std::move(inputs)), file_(with_.file) {}

protected:
    View build() override;

private:
    View memberRow(const MemberOut& member);
    void change(QByteArray method, QString path, Json body = {});
    Task<> runAndReload(QByteArray method, QString path, Json body);

    const Inputs with_;
    GroupFileOut file_;
    QString error_;
    LifetimeGuard guard_;
};

}  // namespace quillo
