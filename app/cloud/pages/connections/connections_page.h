#pragma once

#include "app/cloud/pages/frame/cloud_page.h"
#include "app/ui/kit/table.h"
#include "app/ui/kit/text_controller.h"

namespace quillo {

/// Requests from and to the artist, accepted connections, and a search for others.
class ConnectionsPage final : public CloudPage {
public:
    /// `sendRuntime` opens the dialog that sends the open project's runtime to somebody.
    ConnectionsPage(QilCloudService& cloud, std::function<void(PublicUserOut)> sendRuntime)
        : CloudPage(cloud), sendRuntime_(std::move(sendRuntime)) {}

protected:
    Page page() override;
    QString title() const override;
    Task<> refresh(CloudCall) override;
    void forgetUser() override;

private:
    using Connections = std::vector<ConnectionOut>;
    using ActionsOf = std::function<std::vector<KRowAction::Props>(const ConnectionOut&)>;
    View table(const QString& title, const QString& date, const QString& emptyText, Connections connections,
               const ActionsOf& actionsOf);
    View foundPeople();
    KRowAction::Props sendAction(const PublicUserOut& person);
    Callback<void()> unlessBusy(std::function<void()> action) const;
    const ConnectionOut* connectionWith(const PublicUserOut& person) const;
    Task<> search(QString text);

    const std::function<void(PublicUserOut)> sendRuntime_;
    TextController filter_;
    TextController searched_;
    std::vector<PublicUserOut> found_;
    bool hasSearched_ = false;
    int searches_ = 0;
};

}  // namespace quillo
