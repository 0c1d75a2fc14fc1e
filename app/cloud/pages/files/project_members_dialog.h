#pragma once

#include "app/cloud/state/qil_cloud_service.h"
#include "app/ui/kit/dialog.h"

namespace quillo {

/// Who may work on one of the artist's cloud projects.
class ProjectMembersDialog final : public DialogPanel {
public:
    ProjectMembersDialog(QilCloudService& cloud, ProjectOut project);

protected:
    View build() override;

private:
    void load();
    Task<> add();
    void remove(const QString& userId);
    void showError(const QString& text);

    QilCloudService& cloud_;
    const ProjectOut project_;
    std::vector<ProjectMemberOut> members_;
    QString error_;
    LifetimeGuard guard_;
};

}  // namespace quillo
