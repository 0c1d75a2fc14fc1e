#pragma once

#include "app/cloud/state/qil_cloud_service.h"
#include "app/ui/kit/dialog.h"

namespace quillo {

/// Who has one of the artist's mocap sets: everybody with its link, and people by name.
class MocapSharingDialog final : public DialogPanel {
public:
    MocapSharingDialog(QilCloudService& cloud, MocapSetOut set);

protected:
    View build() override;

private:
    const MocapSetOut& current();
    void load();
    void setLink(QilCloudService::MocapLink link);
    void renewLink();
    Task<> addPerson();
    void removePerson(const QString& handle);
    void showError(const QString& text);

    QilCloudService& cloud_;
    MocapSetOut set_;
    std::vector<GrantOut> grants_;
    QString error_;
    LifetimeGuard guard_;
};

}  // namespace quillo
