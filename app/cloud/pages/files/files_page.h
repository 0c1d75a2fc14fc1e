/*
 * Declares a page that rebuilds its view from the cloud state instead of keeping widgets in step
 * with it. Table methods turn the lists of that state into rows, and the actions on those rows
 * start coroutines that return a text to show, empty on success or when a dialog is cancelled. The
 * page itself holds what the cloud does not know: the search text, the ticks and the current
 * choice. Rows are described on demand, so their callbacks look records up again by id.
 */
#pragma once

#include <map>
#include <set>

#include <QPixmap>

#include "app/cloud/documents/cloud_transfers.h"
#include "app/cloud/pages/frame/cloud_page.h"
#include "app/cloud/sync/project_sync_service.h"
#include "app/ui/kit/table.h"
#include "app/ui/kit/text_controller.h"

namespace quillo {

// Declared here so that columns() and texts() can name it as a parameter; both need the full
// definition before their bodies or any call.
struct LibraryCells;

/// The open project with its state in the cloud, the library below it, and at the right what is chosen there.
class FilesPage final : public CloudPage {
public:
    // Holds references, so whoever builds the page must keep all five objects alive for as long as
    // the page exists.
    struct Inputs {
        QilCloudService& cloud;
        CloudTransfers& transfers;
        ProjectSyncService& sync;
        OpenDocumentsPort& documents;
        ChangeNotifier& tabs;  // tells when another document comes to the front
    };
    explicit FilesPage(const Inputs& inputs);

protected:
    Page page() override;
    QString title() const override;
    Task<> refresh(CloudCall how) override;
    void forgetUser() override;
    void resizeEvent(QResizeEvent* event) override;

private:
    /// One table of the library. `ids` names the records that it shows.
    struct Table {
        // A prefix such as "p:", which keeps equal ids of two tables apart; it is the key of the
        // table's view as well.
        QString kind{};  // what its ticks are kept under
        QString title{};
        QString emptyText{};
        std::vector<KTableColumn> columns{};
        // Runs after the table was built, when a record may have moved or gone.
        std::function<KTableEntry(int index)> entry{};  // asked for those in sight
        std::vector<QString> ids{};
        // When empty, the table gets no tick callbacks at all.
        std::vector<KRowAction::Props> bulk{};
    };

    // ---- The open project ----
    struct OpenProject;
    OpenProject openProject();
    View openProjectCard();
    QString syncText(const OpenProject& project) const;
    QString syncDetails(const OpenProject& project) const;
    Task<> pushOpenProject();
    Task<QString> uploadMocap();
    Task<QString> sendToSomebody();
    void openSendDialog(const QString& handle, bool isToSelf);

    // ---- The library ----
    View table(Table table);
    bool isShown(const QString& name) const;
    bool isSelfDelivery(const DeliveryOut& delivery) const;
    View deliveryTable(DeliveryPlace place);
    KTableEntry deliveryEntry(const DeliveryOut& delivery, DeliveryPlace place);
    View mocapTable(const std::vector<MocapSetOut>& sets, const QString& shareToken);
    KTableEntry mocapEntry(const MocapSetOut& set, const QString& shareToken);
    View projectTable();
    KTableEntry projectEntry(const ProjectOut& project);
    std::function<View()> thumbnail(const QString& key, const std::optional<QString>& url);
    KRowAction::Props bulkDeletion(const QString& label, bool isOwnTicked, std::function<void()> remove) const;
    // For kind "p:" and id "p1" the key is "p:p1". The test for an empty set spares joining the
    // strings for each row while nothing is ticked.
    bool isTicked(const QString& kind, const QString& id) const {
        return !ticked_.empty() && ticked_.contains(kind + id);
    }
    std::vector<QString> ticked(const QString& kind) const;
    std::vector<DeliveryOut> deliveriesOf(const std::vector<QString>& ids) const;
    bool isNarrow() const;
    std::vector<KTableColumn> columns(LibraryCells titles, bool isStatus = false) const;
    QStringList texts(LibraryCells cells, const QDateTime& date) const;

    Task<QString> saveRuntimes(std::vector<QString> ids);
    Task<QString> sendOn(DeliveryOut delivery);
    Task<QString> deleteRuntimes(std::vector<QString> ids);
    Task<QString> importMocap(std::vector<QString> ids);
    Task<QString> deleteMocap(std::vector<QString> ids);
    Task<QString> deleteProjects(std::vector<QString> ids);
    Task<QString> openMocapLink();
    QString cloudErrorOr(const QString& text) const;

    // ---- What is chosen ----
    void chooseProject(const QString& id);
    void chooseMocap(const QString& id);
    void followChosenProject();
    Task<QString> loadVersions(QString projectId);
    View details();
    const SnapshotOut* shownVersion() const;
    View versionList(const ProjectOut& project);
    View versionActions(const ProjectOut& project);
    std::function<void()> versionLoader(const ProjectOut& project, qint64 seq, bool opens);
    Task<QString> deleteVersion(QString projectId, qint64 seq);

    const Inputs with_;
    TextController search_;
    // A tick stays while a search hides its row; ticked() leaves such rows out.
    std::set<QString> ticked_;  // kind and id of each row
    // The byte count of the encoded picture beside the decoded one; another count makes
    // thumbnail() decode again.
    std::map<QString, std::pair<qsizetype, QPixmap>> pictures_;

    std::optional<ProjectOut> project_;
    std::vector<SnapshotOut> versions_;
    bool isLoadingVersions_ = false;
    QString versionsError_;
    bool isSaving_ = false;  // the open project, to the cloud
    std::optional<qint64> version_;
    std::optional<MocapSetOut> mocap_;
    std::optional<MocapSetOut> openedSet_;  // from a link
    // Belongs to openedSet_ and is set together with it.
    QString openedToken_;
    ListenerScope scope_;
};

}  // namespace quillo
