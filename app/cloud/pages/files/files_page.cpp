/*
 * Builds the files page: a card for the open project, tables of cloud projects, mocap sets and
 * deliveries, and a side panel for what is chosen. A project or a mocap set can be chosen, not
 * both, and choosing a project starts loading its versions. The page keeps copies of the chosen
 * records and renews them from the cloud state at each build. Uploads and downloads are handed to
 * the transfers object. They may outlast the page, so each task watches `guard_` and touches
 * members after a wait only if the page is still alive.
 */
#include "app/cloud/pages/files/files_page.h"

#include "app/cloud/client/cloud_error_text.h"
#include "app/cloud/pages/files/project_members_dialog.h"
#include "app/cloud/pages/sending/person_picker.h"
#include "app/cloud/pages/sending/send_runtime_dialog.h"
#include "app/cloud/state/cloud_texts.h"
#include "app/document/model/document_state.h"
#include "app/document/project/document_file_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/editor_session.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/tracker/library/mocap_library.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/pictures.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {

// What the card needs to know about the front document, gathered afresh by `openProject()` rather
// than stored. The defaults describe the case without an open document.
struct FilesPage::OpenProject {
    DocumentFileState* files = nullptr;  // null while no document is open
    bool isSaved = false;                // it has a file
    bool isLinked = false;
    bool isLinkDead = false;           // this account has no such cloud project
    std::optional<bool> hasChanges{};  // that the cloud doesn't have; none while that is being found out
    bool hasMocap = false;
    std::optional<SyncState> sync{};
    QString error{};  // of its latest push
};

FilesPage::FilesPage(const Inputs& inputs) : CloudPage(inputs.cloud, inputs.transfers.failureTeller()), with_(inputs) {
    scope_.listen(cloud_, [this] { followChosenProject(); });
}

QString FilesPage::title() const { return hubMessages().yourFiles(); }

// Versions are fetched again only when their last load failed; otherwise `followChosenProject()`
// keeps them up to date.
Task<> FilesPage::refresh(CloudCall how) {
    const WeakGuard alive = guard_.watch();
    co_await cloud_.refreshLibrary(how);
    if (!alive || !project_ || versionsError_.isEmpty()) co_return;
    const QString error = co_await loadVersions(project_->id);
    if (alive && !error.isEmpty()) showError(error);  // which offers another try
}

void FilesPage::resizeEvent(QResizeEvent* event) {
    CloudPage::resizeEvent(event);
    requestRebuild();
}

CloudPage::Page FilesPage::page() {
    watch(with_.sync);
    watch(with_.tabs);
    watch(search_);
    const HubMessages say = hubMessages();
    Page page{.title = title()};
    // Left empty while the page is working, so the action shows but can't be started twice.
    Callback<void()> openLink;
    if (!isWorking()) openLink = [this] { run(openMocapLink()); };
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QString hint = say.searchProjectsMocapAndRuntimes();
    // Makes room for the whole hint plus two icons, but never less than 280. With a hint of 300
    // and icons of 20, the field gets 340.
    const double hintWidth = textWidth(hint, TextStyleSet(theme).bodyPrimary()) + 2 * theme.sizes.iconLarge;
    page.actions = {
        view<KSearchField>({.text = search_, .hint = hint, .hairline = true}).width(std::max(280.0, hintWidth)),
        view<KRowAction>({.label = say.openAMocapLink(), .onTap = std::move(openLink)})};
    page.rows.add(openProjectCard());
    page.rows.add(deliveryTable(DeliveryPlace::uploaded));
    page.rows.add(mocapTable(cloud_.state().mocapSets, {}));
    if (openedSet_) page.rows.add(mocapTable({*openedSet_}, openedToken_));
    page.rows.add(projectTable());
    page.rows.add(deliveryTable(DeliveryPlace::sent));
    page.rows.add(deliveryTable(DeliveryPlace::received));
    page.details = details();
    // The check for versions is required: `versionActions()` reads through `shownVersion()`, which
    // is null for an empty list.
    if (project_ && !versions_.empty()) page.detailsFoot = versionActions(*project_);
    return page;
}

// ---- The open project ----

FilesPage::OpenProject FilesPage::openProject() {
    // Besides gathering facts, this registers the page as a watcher of the document's parts, so
    // the card follows a save, a new link or a changed cover.
    OpenProject project;
    EditorSession* const session = with_.documents.front();
    if (!session) return project;
    DocumentState& document = session->context().document;
    project.files = &document.part<DocumentFileState>();
    watch(*project.files);
    watch(project.files->cloudProjectId);
    watch(project.files->cover);
    project.isSaved = !project.files->path().isEmpty();
    project.isLinked = project.files->cloudProjectId.value().has_value();
    project.hasMocap = !watch(document.part<MocapLibrary>()).data().isEmpty();
    project.sync = with_.sync.syncStateOf(project.files->projectId);
    project.error = with_.sync.errorOf(*project.files);
    const std::vector<ProjectOut>& known = cloud_.state().projects;
    // Until it is saved there, its project can be newer than the list.
    project.isLinkDead = project.isLinked && cloud_.state().isLibraryKnown && !with_.transfers.isSaving() &&
                         std::none_of(known.begin(), known.end(), [&](const ProjectOut& other) {
                             return other.id == project.files->cloudProjectId.value();
                         });
    // A dead link or unsaved edits settle the answer at once. Otherwise the sync is asked, but
    // only for a saved, linked project while no push is running. If it can't tell yet,
    // `hasChanges` stays empty, which the card shows as "checking".
    if (project.isLinkDead || project.files->isModified()) project.hasChanges = true;
    else if (project.isSaved && project.isLinked && !with_.sync.isPushing())
        if (const std::optional<bool> isPushed = with_.sync.isPushed(*project.files)) project.hasChanges = !*isPushed;
    return project;
}

View FilesPage::openProjectCard() {
    const OpenProject project = openProject();
    const HubMessages say = hubMessages();
    const AccountMessages account = accountMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const bool isPushing = with_.sync.isPushing();
    const QString needsFile = project.isSaved ? QString() : documentMessages().saveTheProjectFirst();

    QPixmap cover;
    if (project.files) cover.loadFromData(project.files->cover.value());
    View heading = row({.gap = theme.spacing.sm,
                        .padding = {theme.spacing.sm, 0, theme.spacing.sm, theme.spacing.sm},
                        .align = Align::Center},
                       {view<KImageTile>({.side = 40, .image = cover}),
                        column({view<KText>({.text = project.files ? projectTitle(*project.files)
                                                                   : documentMessages().noDocumentOpenSentence()}),
                                view<KText>({.text = syncText(project), .style = &TextStyleSet::bodySecondary})})
                            .expand(),
                        view<KText>({.text = syncDetails(project),
                                     .style = &TextStyleSet::bodySecondary,
                                     .align = Qt::AlignRight | Qt::AlignVCenter})
                            .expand()});
    const QString handle = cloud_.account().handle();
    // Saving needs a file and no running push. An unlinked project may always be saved then, a
    // linked one only with known changes. The comparisons with `true` and `false` are deliberate:
    // an empty `hasChanges` equals neither, so while checking, the action is disabled and doesn't
    // claim that the project is in the cloud already.
    std::vector<KStripAction> actions{
        {.label = account.saveToCloud(),
         .tooltip = isPushing                                        ? account.syncing()
                    : project.isSaved && project.hasChanges == false ? account.alreadyInTheCloud()
                                                                     : needsFile,
         .enabled = project.isSaved && !isPushing && !isSaving_ && (!project.isLinked || project.hasChanges == true) &&
                    !isWorking(),
         .onTap = [this] { spawn(pushOpenProject(), "FilesPage"); }},
        {.label = say.uploadMocap(),
         .tooltip = project.hasMocap ? say.projectLibraryAsAMocapSet() : say.noMocapInTheOpenProject(),
         .enabled = project.hasMocap && !isWorking(),
         .onTap = [this] { run(uploadMocap()); }},
        {.label = say.uploadRuntime(),
         .tooltip = project.isSaved ? say.exportTheRuntimeToYourAccount() : needsFile,
         .enabled = project.isSaved && !handle.isEmpty(),
         .onTap = [this, handle] { openSendDialog(handle, true); }},
        {.label = say.sendRuntime(),
         .tooltip = project.isSaved ? say.sendTheOpenProjectToAConnection() : needsFile,
         .enabled = project.isSaved,
         .onTap = [this] { run(sendToSomebody()); }}};
    // Strip and rule have the same height of 2, so the card doesn't jump when a push starts or
    // ends.
    View progress =
        isPushing ? view<KProgressStrip>({.fraction = with_.sync.progress(), .label = account.syncing()}).height(2)
                  : column({.pack = Align::End}, {pageRule(this)}).height(2);
    return column({std::move(heading), std::move(progress), view<KActionStrip>({.actions = std::move(actions)})});
}

// The order decides which message wins. A missing file comes before everything about the cloud,
// and a running push hides the error of the one before it. A dead link comes before `hasChanges`,
// which it sets to true.
QString FilesPage::syncText(const OpenProject& project) const {
    const AccountMessages say = accountMessages();
    if (!project.files) return {};
    if (!project.isSaved) return documentMessages().saveTheProjectFirst();
    if (with_.sync.isPushing()) return say.syncing();
    if (!project.isLinked) return say.notInTheCloudSentence();
    if (project.isLinkDead) return say.theLinkedCloudProjectIsntInThisAccount();
    if (!project.error.isEmpty()) return say.lastSyncFailed();
    if (!project.hasChanges) return commonMessages().checking();
    return *project.hasChanges ? hubMessages().changesNotInTheCloudYet() : say.synced();
}

// Gives the longer text beside the short one from `syncText()`. It is empty for a project without
// a usable link, since no push can be reported there.
QString FilesPage::syncDetails(const OpenProject& project) const {
    const AccountMessages say = accountMessages();
    if (with_.sync.isPushing()) return with_.sync.status().isEmpty() ? say.syncing() : with_.sync.status();
    if (!project.isLinked || project.isLinkDead) return {};
    if (!project.error.isEmpty()) return say.lastSyncFailedError(project.error);
    if (!project.sync) return {};
    return say.lastPushedWhenAsVersionVersion(formatDateTime(project.sync->lastPushedAt), project.sync->lastSeq);
}

/// It can take minutes: whatever else the page offers goes on meanwhile.
Task<> FilesPage::pushOpenProject() {
    // Started with `spawn()` rather than `run()`, so `isWorking()` doesn't block the other
    // actions; `isSaving_` alone keeps a second save from starting.
    const WeakGuard alive = guard_.watch();
    // Fetched before the wait, because `with_` can't be reached any more if the page is closed
    // meanwhile.
    const auto tellAway = with_.transfers.failureTeller();
    isSaving_ = true;
    showError({});
    QString error;
    try {
        error = co_await with_.transfers.pushOpenProject();
    } catch (...) {
        error = cloudErrorText();
    }
    // If the page is gone or hidden, nobody would see an error on it, so it is told elsewhere. A
    // page that is alive but hidden also keeps the error for when it is shown again.
    if (!error.isEmpty() && !(alive && isVisible())) tellAway(accountMessages().couldntSaveToTheCloudError(error));
    if (!alive) co_return;
    isSaving_ = false;
    showError(error);
}

/// What was uploaded is chosen then.
Task<QString> FilesPage::uploadMocap() {
    // The ids known beforehand are how the new set is recognised: with a and b before and a, b and
    // c afterwards, c is chosen. If the upload adds no new id, the choice stays as it is.
    const WeakGuard alive = guard_.watch();
    std::set<QString> known;
    for (const MocapSetOut& set : cloud_.state().mocapSets) known.insert(set.id);
    const QString error = co_await with_.transfers.uploadOpenMocap();
    if (!alive || !error.isEmpty()) co_return QString(error);
    for (const MocapSetOut& set : cloud_.state().mocapSets) {
        if (known.contains(set.id)) continue;
        chooseMocap(set.id);
        break;
    }
    co_return QString();
}

void FilesPage::openSendDialog(const QString& handle, bool isToSelf) {
    // Asked again here, because the document can have been closed while a person was being picked.
    const OpenProject project = openProject();
    if (!project.files) return;
    openDialog<SendRuntimeDialog>(this, SendRuntimeDialog::Inputs{with_.transfers, with_.documents}, handle, isToSelf,
                                  projectTitle(*project.files));
}

Task<QString> FilesPage::sendToSomebody() {
    const WeakGuard alive = guard_.watch();
    const std::optional<PublicUserOut> person = co_await pickPublicUser(this, cloud_, hubMessages().sendRuntimeTo());
    if (alive && person) openSendDialog(person->handle, false);
    co_return QString();
}

// ---- What is chosen ----

void FilesPage::chooseProject(const QString& id) {
    // Choosing the chosen project again clears the choice, so this has to be read before the
    // reset. `id` must not refer into `project_` or `mocap_`, as both are emptied before it is
    // used again. An id that matches nothing, such as an empty one, just clears everything.
    const bool isChosen = project_ && project_->id == id;
    project_.reset();
    mocap_.reset();
    versions_.clear();
    versionsError_.clear();
    version_.reset();
    for (const ProjectOut& project : cloud_.state().projects)
        if (!isChosen && project.id == id) project_ = project;
    if (project_) run(loadVersions(id));
    requestRebuild();
}

void FilesPage::chooseMocap(const QString& id) {
    const bool isChosen = mocap_ && mocap_->id == id;
    project_.reset();
    mocap_.reset();
    if (!isChosen) {
        for (const MocapSetOut& set : cloud_.state().mocapSets)
            if (set.id == id) mocap_ = set;
        // The account's own list comes first; `openedSet_` is the fallback for a set that isn't in
        // it.
        if (!mocap_ && openedSet_ && openedSet_->id == id) mocap_ = openedSet_;
    }
    requestRebuild();
}

void FilesPage::forgetUser() {
    // An empty id clears the chosen project, its versions and the chosen mocap set in one go.
    chooseProject({});
    openedSet_.reset();
    search_.clear();
}

/// A version more or less, here or elsewhere: the list of versions follows.
void FilesPage::followChosenProject() {
    if (!project_) return;
    for (const ProjectOut& project : cloud_.state().projects) {
        // A different `headSeq` is the sign that the versions changed. Storing the new record
        // before loading means that the next notification with the same number starts no second
        // load.
        if (project.id != project_->id || project.headSeq == project_->headSeq) continue;
        project_ = project;
        // The lambda captures nothing on purpose. It is a temporary, and a coroutine would lose
        // its captures once the lambda is destroyed, whereas parameters are kept in the coroutine
        // itself.
        spawn(
            [](FilesPage* page, QString id) -> Task<> { co_await page->loadVersions(std::move(id)); }(this, project.id),
            "FilesPage");
        return;
    }
}

// Returns the error text instead of throwing when the service call fails, so callers can show it
// or pass it on. An empty result means success or an answer that no longer matters.
Task<QString> FilesPage::loadVersions(QString projectId) {
    const WeakGuard alive = guard_.watch();
    isLoadingVersions_ = true;
    std::vector<SnapshotOut> versions;
    QString error;
    try {
        versions = co_await cloud_.loadVersions(projectId);
    } catch (...) {
        error = cloudErrorText();
    }
    // If project B was chosen while A was loading, A's answer ends here. It also leaves
    // `isLoadingVersions_` alone, because that flag now belongs to B's load.
    if (!alive || !project_ || project_->id != projectId) co_return QString();
    isLoadingVersions_ = false;
    versionsError_ = error;
    // After a failure the former versions stay, and the error is kept beside them for `refresh()`
    // to try again.
    if (error.isEmpty()) versions_ = std::move(versions);
    requestRebuild();
    co_return QString(error);
}

View FilesPage::details() {
    const HubMessages say = hubMessages();
    const CommonMessages common = commonMessages();
    // Renews the copies, so a new name or size shows up here. A record that has left the list
    // keeps its last known copy.
    for (const ProjectOut& project : cloud_.state().projects)
        if (project_ && project_->id == project.id) project_ = project;
    for (const MocapSetOut& set : cloud_.state().mocapSets)
        if (mocap_ && mocap_->id == set.id) mocap_ = set;

    Views rows;
    // Facts without a value get no line at all.
    const auto add = [&](const QString& label, const QString& value) {
        if (!value.isEmpty()) rows.add(pageDetail(label, value));
    };
    const Padding around(0, appThemeTokensOf(this).spacing.sm);
    if (mocap_) {
        add(common.name(), mocap_->name);
        add(motionMessages().clips(), QString::number(mocap_->clipCount));
        add(common.size(), formatByteSize(mocap_->totalBytes));
        add(say.updated(), formatDateTime(mocap_->updatedAt));
        add(say.downloads(), QString::number(mocap_->downloadCount));
        add(common.description(), mocap_->description);
        return column({.padding = around}, std::move(rows));
    }
    if (!project_) return {};
    const SnapshotOut* const shown = shownVersion();
    add(common.name(), project_->name);
    add(common.version(), project_->headSeq ? QString::number(*project_->headSeq) : common.none());
    if (version_ && shown) {
        QString line = say.versionNumber(shown->seq);
        if (!shown->label.isEmpty()) line += QStringLiteral(" · ") + shown->label;
        add(common.chosen(), line);
    }
    if (shown) add(common.size(), formatByteSize(shown->totalBytes));
    add(say.updated(), formatDateTime(project_->updatedAt));
    if (version_ && shown) add(common.message(), shown->message);
    add(common.description(), project_->description);
    return column({column({.padding = around}, std::move(rows)), pageRule(this), versionList(*project_)});
}

/// The chosen one, or the newest.
const SnapshotOut* FilesPage::shownVersion() const {
    // Relies on `versions_` being ordered with the newest first. Without a chosen version,
    // `version_` equals no number and the front is taken; an empty list gives null. The pointer
    // holds only until the versions are loaded again.
    for (const SnapshotOut& version : versions_)
        if (version_ == version.seq) return &version;
    return versions_.empty() ? nullptr : &versions_.front();
}

// Both ways of fetching a version meet here: "Restore" passes true for `opens`, "Download" false.
// The project is captured by value, since the choice can change before the tap.
std::function<void()> FilesPage::versionLoader(const ProjectOut& project, qint64 seq, bool opens) {
    return [this, project, seq, opens] { run(with_.transfers.openCloudVersion(project, seq, opens)); };
}

View FilesPage::versionList(const ProjectOut& project) {
    const AccountMessages say = accountMessages();
    const CommonMessages common = commonMessages();
    const QString heading = versions_.empty()
                                ? say.versionHistory()
                                : common.firstSecondText(say.versionHistory(), QString::number(versions_.size()));
    // A failed load puts its error where the sentence about missing versions would be, so the two
    // aren't confused.
    KTable::Props table{.columns = {{.title = heading}},
                        .emptyText = versionsError_.isEmpty() ? say.noVersionsSentence() : versionsError_,
                        .loading = isLoadingVersions_,
                        .actionsWidth = project.isMine ? 24.0 : 70.0};
    for (const SnapshotOut& version : versions_) {
        const QString name = version.label.isEmpty() ? say.autosaved() : version.label;
        const QString day = version.createdAt.toLocalTime().toString(QStringLiteral("d/M"));
        // A tap chooses a version and a second tap lets it go: with 5 chosen, tapping 5 leaves
        // none, and the details return to the newest.
        const auto choose = [this, seq = version.seq] {
            version_ = version_ == seq ? std::nullopt : std::optional(seq);
            requestRebuild();
        };
        KTableEntry entry{.key = version.id,
                          .texts = {say.nameVersionVersionDetail(name, version.seq, day)},
                          .active = version_ == version.seq,
                          .onTap = choose};
        // Adds an action to this row and leaves out its `onTap` while the page is working. The
        // lambda refers to `entry`, so it may only be used before the entry is moved into the
        // table.
        const auto action = [&](const QString& label, std::function<void()> start,
                                KRowActionTone tone = KRowActionTone::normal) {
            KRowAction::Props props{.label = label, .tone = tone};
            if (!isWorking()) props.onTap = std::move(start);
            entry.actions.push_back(std::move(props));
        };
        action(common.download(), versionLoader(project, version.seq, false));
        if (project.isMine)
            action(hubMessages().members(),
                   [this, project] { openDialog<ProjectMembersDialog>(this, cloud_, project); });
        // Deleting is offered to the owner alone, and not for the last remaining version.
        if (project.isMine && versions_.size() > 1)
            action(
                common.deleteEntry(), [this, id = project.id, seq = version.seq] { run(deleteVersion(id, seq)); },
                KRowActionTone::danger);
        table.entries.push_back(std::move(entry));
    }
    return view<KTable>(std::move(table));
}

View FilesPage::versionActions(const ProjectOut& project) {
    // Call this only with a version in the list, as `page()` does; the pointer isn't tested here.
    const qint64 seq = shownVersion()->seq;
    // Loading a version also waits for a running push, which `isWorking()` doesn't cover because
    // the push is spawned separately.
    const bool canLoad = !isWorking() && !with_.sync.isPushing();
    return column({pageRule(this),
                   view<KActionStrip>({.actions = {{.label = commonMessages().restore(),
                                                    .tooltip = accountMessages().loadVersionVersionIntoANewTab(seq),
                                                    .enabled = canLoad,
                                                    .onTap = versionLoader(project, seq, true)},
                                                   {.label = commonMessages().download(),
                                                    .enabled = canLoad,
                                                    .onTap = versionLoader(project, seq, false)}}})});
}

// The id and the number are taken by value, because they must survive both the question and the
// deletion.
Task<QString> FilesPage::deleteVersion(QString projectId, qint64 seq) {
    const WeakGuard alive = guard_.watch();
    const bool isSure =
        co_await askWhether(this, hubMessages().deleteFromTheCloud(),
                            accountMessages().deleteVersionVersionFromTheCloud(seq), commonMessages().deleteEntry());
    if (!alive || !isSure) co_return QString();
    const bool isDeleted = co_await cloud_.deleteSnapshot(projectId, seq);
    if (!alive) co_return QString();
    if (!isDeleted) co_return cloudErrorOr(commonMessages().deletingFailed());
    // The choice may be the version just deleted, so it is dropped before the list is loaded
    // again. An error from that load becomes the result of the whole task.
    version_.reset();
    co_return co_await loadVersions(projectId);
}

}  // namespace quillo
