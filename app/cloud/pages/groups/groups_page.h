#pragma once

#include "app/cloud/documents/cloud_transfers.h"
#include "app/cloud/pages/frame/cloud_page.h"
#include "app/cloud/pages/parts/record_rows.h"
#include "app/cloud/pages/parts/table_selection.h"
#include "app/ui/kit/text_controller.h"

namespace quillo {

/// The artist's groups with the invites to others; or one group, with its files or its settings, as the navigation
/// says.
class GroupsPage final : public CloudPage {
public:
    struct Inputs {
        QilCloudService& cloud;
        CloudNavigation& navigation;
        std::function<QString()> openTitle{};  // of the open project
        /// Both give what went wrong.
        std::function<Task<QString>(GroupOut, CloudTransfers::GroupFileChoice)> addFile{};
        std::function<Task<QString>(QString groupId, GroupFileOut)> openFile{};
        /// When nobody looks at the page any more.
        std::function<void(const QString& error)> tellAway{};
    };
    explicit GroupsPage(Inputs inputs);

protected:
    Page page() override;
    QString title() const override;
    Task<> refresh(CloudCall) override;
    void forgetUser() override;

private:
    struct Request {
        QByteArray method{};
        QString path{};
        Json body{};
    };

    Page listPage();
    Page filesPage(const GroupOut& group);
    Page settingsPage(const GroupOut& group);
    View receivedInvites(const QString& filter);
    Views groupFacts(const GroupOut& group);
    View inviteRow();
    View membersTable(const GroupOut& group);
    View sentInvites();
    KTableEntry fileEntry(const GroupFileOut& file, const GroupOut& group);
    View fileLead(const GroupFileOut& file);

    std::optional<GroupOut> shownGroup() const;
    bool isMe(const PublicUserOut& person) const;
    Callback<void()> unlessBusy(std::function<void()> action) const;

    void showGroup();
    Task<> reload();
    void take(std::vector<GroupFileOut> files);
    /// Sends the requests one after the other, up to the first that fails, and loads the group again.
    void change(std::vector<Request> requests) { run(runAndReload(std::move(requests))); }
    Task<QString> runAndReload(std::vector<Request> requests);
    void invite();
    Task<QString> sendInvite(QString handle, QString level);
    Task<> createGroup();
    Task<> renameGroup(GroupOut group);
    Task<QString> handOver();
    Task<QString> deleteGroup(GroupOut group);
    Task<> changeLevel(MemberOut member);
    Task<QString> addFile(GroupOut group);
    Task<QString> openFiles(std::vector<GroupFileOut> files);
    Task<> removeFiles(std::vector<GroupFileOut> files, GroupOut group);
    Task<> showAccess(GroupFileOut file);
    QString lastErrorText() const;

    const Inputs with_;
    std::optional<QString> shown_;  // the group's id
    std::shared_ptr<const GroupDetailOut> detail_;
    RecordList<GroupFileOut> files_ = std::make_shared<const std::vector<GroupFileOut>>();
    bool isLoaded_ = false;
    int reloads_ = 0;

    TextController listFilter_;
    TextController filesFilter_;
    TextController invitee_;
    QString inviteLevel_ = QStringLiteral("read");
    bool isInviting_ = false;
    TableSelection chosenReceived_;
    TableSelection chosenMembers_;
    TableSelection chosenSent_;
    TableSelection chosenFiles_;
    std::map<QString, QPixmap> pictures_;
    ListenerScope scope_;
};

}  // namespace quillo
