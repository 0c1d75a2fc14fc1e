#pragma once

#include <set>

#include "app/cloud/pages/frame/cloud_navigation.h"
#include "app/cloud/state/qil_cloud_service.h"
#include "app/ui/kit/icon.h"
#include "app/ui/kit/scopes.h"
#include "app/ui/view/panel.h"

namespace quillo {

/// The pages of the cloud workspace: its sections, and below them the groups and the business.
class CloudTree final : public Panel {
public:
    CloudTree(QilCloudService& cloud, CloudNavigation& navigation);

protected:
    View build() override;

private:
    struct Row {
        QString title{};
        Icon icon{};
        int level = 0;
        bool isSelected = false;
        CloudPlace target{};
        QString opens{};        // what a tap unfolds
        int count = 0;          // of what waits there for the artist
    };
    void listRows();
    void addGroups();
    void addBusiness();
    View treeRow(const Row& row);
    void toggle(const QString& key);
    void fetchUnfolded();
    void showPlace();
    void updateLook();

    QilCloudService& cloud_;
    CloudNavigation& navigation_;
    std::vector<Row> rows_;
    std::set<QString> expanded_;  // "groups", "business" and ids of groups
    std::set<QString> fetched_;   // of the two sections, since the artist signed in
    ThemeTokenScope look_{this};
    ListenerScope scope_;
    Subscription themeChanged_;
};

/// The name of a section, which is also the title of its page.
QString cloudViewLabel(CloudView view);

}  // namespace quillo
