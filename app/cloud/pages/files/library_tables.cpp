// The tables of the library: runtimes, mocap sets and projects, with what can be done with each.

#include <algorithm>

#include "app/cloud/pages/files/files_page.h"
#include "app/cloud/pages/files/mocap_sharing_dialog.h"
#include "app/cloud/pages/files/project_members_dialog.h"
#include "app/cloud/pages/sending/person_picker.h"
#include "app/cloud/state/cloud_texts.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/pictures.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

// Compares the text from the server with the names of the enum. A text that matches none counts as
// pending, so callers that offer something for pending deliveries look at acceptedAt too.
DeliveryStatus statusOf(const DeliveryOut& delivery) {
    for (const DeliveryStatus status : enumMembers<DeliveryStatus>())
        if (delivery.status == enumName(status)) return status;
    return DeliveryStatus::pending;
}

QString statusText(const DeliveryOut& delivery) {
    const HubMessages say = hubMessages();
    // Without a default case the compiler can warn when a status is added and has no text here;
    // the empty text after the switch covers values outside the enum.
    switch (statusOf(delivery)) {
        case DeliveryStatus::pending: return commonMessages().pending();
        case DeliveryStatus::delivered: return say.delivered();
        case DeliveryStatus::declined: return say.declined();
        case DeliveryStatus::expired: return say.expired();
    }
    return {};
}

// Null for the artist's own records, which callers turn into an empty note; the handle of the
// owner for shared ones.
std::optional<QString> ownerNote(bool isMine, const PublicUserOut& owner) {
    if (isMine) return std::nullopt;
    return hubMessages().handleText(owner.handle);
}

/// The record that a table found at this place; lists may have changed since. Null when it is gone.
template <class Record>
const Record* recordAt(const std::vector<Record>& list, std::size_t place, const QString& id) {
    // While the list is unchanged this answers without a search, which counts in a library of
    // thousands. If the record at place 2 is deleted, one from place 5 now stands at 4: the ids
    // differ and the search below finds it. The bounds are tested first because the list may have
    // become shorter.
    if (place < list.size() && list[place].id == id) return &list[place];
    const auto found = std::find_if(list.begin(), list.end(), [&](const Record& record) { return record.id == id; });
    return found == list.end() ? nullptr : &*found;
}

}  // namespace

// Prefers the reason that the cloud gave to the general text. Callers read it right after the call
// that failed, before another request can change it.
QString FilesPage::cloudErrorOr(const QString& text) const {
    return cloud_.lastError().isEmpty() ? text : cloud_.lastError();
}

// Finds the search text anywhere in the name. An empty search is contained in each name and so
// hides nothing.
bool FilesPage::isShown(const QString& name) const {
    return name.contains(search_.text().trimmed(), Qt::CaseInsensitive);
}

// An upload to the artist's own storage is a delivery whose sender and recipient are both the
// signed-in user. Handles are compared without case: "Mira" to "mira" is a self delivery for the
// user "mira". Without a known user or without a recipient the answer is false.
bool FilesPage::isSelfDelivery(const DeliveryOut& delivery) const {
    const std::optional<MeOut>& me = cloud_.state().me;
    return me && delivery.recipient && delivery.sender.handle.compare(me->handle, Qt::CaseInsensitive) == 0 &&
           delivery.recipient->handle.compare(me->handle, Qt::CaseInsensitive) == 0;
}

// ---- The columns ----

/// What a row says, or what stands over the columns. All tables share one grid: each has to name every cell, {}
/// being one that it does without.
struct LibraryCells {
    QString name{};
    QString person;
    QString kind;
    QString number;  // of clips or of the version; the status of what was sent
    QString size;
    QString date{};
};
#pragma GCC diagnostic push
#pragma GCC diagnostic error "-Wmissing-field-initializers"

namespace {

// Ties a cell to its width and its behaviour. Headings and rows both walk the same array of these,
// which is what keeps a text under its heading.
struct LibraryColumn {
    QString LibraryCells::*cell;
    double (*width)(const TextStyleSet& styles, bool isNarrow);  // 0: what the others leave
    bool isNumeric = false;
    bool isHiddenIfNarrow = false;
};

// With one argument the width is the same in both modes: fixedWidth<66> gives 66, while
// fixedWidth<130, 92> gives 130, or 92 on a narrow page.
template <int wide, int narrow = wide>
double fixedWidth(const TextStyleSet&, bool isNarrow) {
    return isNarrow ? narrow : wide;
}

// Starts at 66 and grows to the longer of the two translated kinds, so that a language with long
// words gets a wider column.
double kindWidth(const TextStyleSet& styles, bool) {
    double width = 66;
    for (const char* const kind : {"open", "runtime"})
        width = std::max(width, double(textWidth(kindText(QLatin1String(kind)), styles.bodySecondary())));
    return width;
}

// Measures the three titles that different tables put over this column, not just the one in use.
// Each table thus arrives at the same width and the columns line up down the page.
double numberWidth(const TextStyleSet& styles, bool isNarrow) {
    double width = isNarrow ? 62 : 76;
    for (const QString& title : {motionMessages().clips(), commonMessages().version(), commonMessages().status()})
        width = std::max(width, double(textWidth(title, styles.smallMuted())));
    return width;
}

// Measures a pattern of zeros in place of real dates, so the width doesn't depend on the rows. The
// narrow pattern has the ten characters that texts() keeps.
double dateWidth(const TextStyleSet& styles, bool isNarrow) {
    const QString widest = isNarrow ? QStringLiteral("0000-00-00") : QStringLiteral("0000-00-00 00:00");
    return textWidth(widest, styles.bodySecondary());
}

// The order is that on the screen, for headings and cells alike.
constexpr LibraryColumn kColumns[] = {
    {.cell = &LibraryCells::name, .width = fixedWidth<0>},
    {.cell = &LibraryCells::person, .width = fixedWidth<130, 92>},
    {.cell = &LibraryCells::kind, .width = kindWidth, .isHiddenIfNarrow = true},
    {.cell = &LibraryCells::number, .width = numberWidth, .isNumeric = true},
    {.cell = &LibraryCells::size, .width = fixedWidth<66>, .isNumeric = true},
    {.cell = &LibraryCells::date, .width = dateWidth},
};
// Works because the struct holds nothing but strings: six cells equal six columns. A seventh cell
// without an entry above makes the sizes differ and stops the build. It compares numbers only, not
// which cell an entry points to.
static_assert(sizeof(LibraryCells) == std::size(kColumns) * sizeof(QString), "kColumns lacks a cell's column");

}  // namespace

/// Whether the tables do without what matters least.
bool FilesPage::isNarrow() const { return width() - (project_ || mocap_ ? 300 : 0) < 900; }

// Callers give the headings that differ between tables; name and date are the same for all and are
// set here.
std::vector<KTableColumn> FilesPage::columns(LibraryCells titles, bool isStatus) const {
    titles.name = commonMessages().name();
    titles.date = commonMessages().date();
    const TextStyleSet styles(appThemeTokensOf(this));
    std::vector<KTableColumn> columns;
    for (const LibraryColumn& column : kColumns) {
        // What is chosen takes 300 from the width: a page of 1100 is wide with nothing chosen, but
        // with a project chosen 800 remain, which is under 900, and the kind is dropped.
        if (column.isHiddenIfNarrow && isNarrow()) continue;
        // The same column holds a number in some tables and a status word in others, and words
        // must not be treated as numbers.
        const bool isNumeric = column.isNumeric && !(isStatus && column.cell == &LibraryCells::number);
        const double width = column.width(styles, isNarrow());
        columns.push_back({.title = titles.*column.cell, .width = width, .numeric = isNumeric});
    }
    return columns;
}

// Has to skip the same columns as columns() does, or the cells after the kind would slide under
// the wrong headings.
QStringList FilesPage::texts(LibraryCells cells, const QDateTime& date) const {
    // The narrow form keeps the day and drops the time.
    cells.date = isNarrow() ? formatDateTime(date).left(10) : formatDateTime(date);
    QStringList texts;
    for (const LibraryColumn& column : kColumns)
        if (!column.isHiddenIfNarrow || !isNarrow()) texts << cells.*column.cell;
    return texts;
}

// ---- One table ----

View FilesPage::table(Table table) {
    // Both tick callbacks outlive this call and need the ids as they were when the table was
    // built. Sharing one constant list spares a copy of thousands of ids for each.
    const auto rows = std::make_shared<const std::vector<QString>>(std::move(table.ids));
    std::set<int> selected;
    // Ticks are kept by id and the table wants row numbers, so they are translated at each build.
    // A tick therefore follows its record when the order changes.
    for (std::size_t i = 0; i < rows->size(); ++i)
        if (isTicked(table.kind, (*rows)[i])) selected.insert(int(i));
    const bool canTick = !table.bulk.empty();
    // Until the library is known, an empty list says nothing about what the artist owns: the text
    // for an empty table stays blank, and the table shows as loading while the cloud is busy.
    const bool isKnown = cloud_.state().isLibraryKnown;
    Callback<void(int, bool)> toggle;
    Callback<void(bool)> toggleAll;
    if (canTick) {
        toggle = [this, kind = table.kind, rows](int index, bool isOn) {
            // Takes the id from the list of this build, since the cloud state may already have
            // other records at that index.
            const QString key = kind + (*rows)[std::size_t(index)];
            if (isOn) ticked_.insert(key);
            else ticked_.erase(key);
            requestRebuild();
        };
        toggleAll = [this, kind = table.kind, rows](bool isOn) {
            // Covers the rows that this table was built with, so the ticks of rows hidden by the
            // search stay as they are.
            for (const QString& id : *rows) {
                if (isOn) ticked_.insert(kind + id);
                else ticked_.erase(kind + id);
            }
            requestRebuild();
        };
    }
    // The columns, entries and actions are moved out of the table, but its kind is not, because
    // the key below still reads it.
    return view<KTable>({.title = table.title,
                         .columns = std::move(table.columns),
                         .count = int(rows->size()),
                         .entry = std::move(table.entry),
                         .selected = std::move(selected),
                         .onToggle = std::move(toggle),
                         .onSelectAll = std::move(toggleAll),
                         .selectionActions = std::move(table.bulk),
                         .emptyText = isKnown ? emptyText(search_.text().trimmed(), table.emptyText) : QString(),
                         .loading = !isKnown && cloud_.isBusy(),
                         .leadingWidth = 24,
                         .boxRoom = true,
                         .actionsWidth = isNarrow() ? 92.0 : 130.0})
        .key(table.kind);
}

/// Deletes the ticked ones, or says why it can't.
KRowAction::Props FilesPage::bulkDeletion(const QString& label, bool isOwnTicked, std::function<void()> remove) const {
    // Three outcomes: with no own record ticked the action has a reason and no handler, during
    // other work it has neither, and otherwise it deletes. A missing handler is what disables it.
    KRowAction::Props action{.label = label, .tone = KRowActionTone::danger};
    if (!isOwnTicked) action.tooltip = hubMessages().onlyYourOwnItemsCanBeDeleted();
    else if (!isWorking()) action.onTap = std::move(remove);
    return action;
}

/// The ids of the ticked rows that are in sight.
std::vector<QString> FilesPage::ticked(const QString& kind) const {
    // Reads the current state rather than the built rows, so a record that has gone meanwhile is
    // left out. The result follows the order of the lists, not the order of ticking.
    std::vector<QString> ids;
    const auto add = [&](const QString& id, const QString& name) {
        // The search counts here as well: ticking Rowan and Tansy and then searching for "row"
        // leaves Rowan alone to be acted on.
        if (isTicked(kind, id) && isShown(name)) ids.push_back(id);
    };
    // Kinds other than "m:" and "p:" are deliveries. These may stand in both the outbox and the
    // inbox, so an id that was already collected is not added twice.
    if (kind == QLatin1String("m:")) for (const MocapSetOut& set : cloud_.state().mocapSets) add(set.id, set.name);
    else if (kind == QLatin1String("p:"))
        for (const ProjectOut& project : cloud_.state().projects) add(project.id, project.name);
    else for (const auto* list : {&cloud_.state().deliveriesOutbox, &cloud_.state().deliveriesInbox})
        for (const DeliveryOut& delivery : *list)
            if (std::find(ids.begin(), ids.end(), delivery.id) == ids.end()) add(delivery.id, delivery.title);
    return ids;
}

std::function<View()> FilesPage::thumbnail(const QString& key, const std::optional<QString>& url) {
    // Captures key and address by value, as the function runs when a row builds its tile, long
    // after the record passed to deliveryEntry() or projectEntry() may have gone.
    return [this, key, url]() -> View {
        const auto found = cloud_.state().thumbnails.find(key);
        // Until the picture is there the row shows an empty tile of the same size, so nothing
        // shifts when it arrives.
        if (found == cloud_.state().thumbnails.end()) {
            if (url) cloud_.loadThumbnail(key, *url);  // rows out of sight ask for none
            return view<KImageTile>({.side = 24});
        }
        // Creates an entry with size 0 and a null picture at first use; both names refer into the
        // map, so writing to them updates the stored pair.
        auto& [size, picture] = pictures_[key];
        // Decodes when the number of bytes differs from that of the last decoding; other rebuilds
        // reuse the picture.
        if (size != found->second.size()) {
            picture.loadFromData(found->second);
            size = found->second.size();
        }
        return view<KImageTile>({.side = 24, .image = picture});
    };
}

// ---- Runtimes ----

View FilesPage::deliveryTable(DeliveryPlace place) {
    // Sorts deliveries into three tables. The artist's own uploads and the accepted ones from
    // others form the first, what went to others the second, and what came in without being
    // accepted the third.
    const HubMessages say = hubMessages();
    const CommonMessages common = commonMessages();
    const bool isOwned = place == DeliveryPlace::uploaded;
    Table table{.kind = isOwned                        ? QStringLiteral("u:")
                        : place == DeliveryPlace::sent ? QStringLiteral("s:")
                                                       : QStringLiteral("r:"),
                .title = isOwned                        ? say.myRuntimes()
                         : place == DeliveryPlace::sent ? say.sentRuntimes()
                                                        : say.receivedRuntimes(),
                .emptyText = isOwned                        ? say.noRuntimes()
                             : place == DeliveryPlace::sent ? say.noSentRuntimes()
                                                            : say.noReceivedRuntimes(),
                .columns = columns({.person = say.person(),
                                    .kind = common.kind(),
                                    .number = isOwned ? QString() : common.status(),
                                    .size = common.size()},
                                   true)};
    using List = std::vector<DeliveryOut> CloudState::*;
    // The first table mixes two lists, so a row has to remember which one it came from. The
    // pointer to member is applied to the state when the row is asked for, so no reference to an
    // old record is held.
    struct Row {
        List list;
        std::size_t place;
        QString id;
    };
    std::vector<Row> rows;
    bool isOwnTicked = false;
    const CloudState& state = cloud_.state();
    // Adds to rows and to the ids of the table in the same step; the index of a row must mean the
    // same delivery in both.
    const auto add = [&](List list, auto belongs) {
        for (std::size_t i = 0; i < (state.*list).size(); ++i) {
            const DeliveryOut& delivery = (state.*list)[i];
            if (!belongs(delivery) || !isShown(delivery.title)) continue;
            rows.push_back({list, i, delivery.id});
            // Decides whether the bulk deletion is offered: one visible, ticked upload of the
            // artist's own is enough.
            isOwnTicked = isOwnTicked || (isSelfDelivery(delivery) && isTicked(table.kind, delivery.id));
            table.ids.push_back(delivery.id);
        }
    };
    // The comparison serves two tables: for the uploads it picks self deliveries, and for the sent
    // ones it picks the rest.
    if (place != DeliveryPlace::received)
        add(&CloudState::deliveriesOutbox,
            [&](const DeliveryOut& delivery) { return isSelfDelivery(delivery) == isOwned; });
    if (place != DeliveryPlace::sent)
        add(&CloudState::deliveriesInbox, [&](const DeliveryOut& delivery) {
            // Self deliveries are skipped, as the outbox supplies them above. A delivery from
            // somebody else moves from the received table to the artist's runtimes once acceptedAt
            // is set; a declined one without it stays among the received.
            return !isSelfDelivery(delivery) && delivery.acceptedAt.has_value() == isOwned;
        });

    table.entry = [this, place, rows = std::move(rows)](int index) {
        const Row& row = rows[std::size_t(index)];
        const DeliveryOut* const delivery = recordAt(cloud_.state().*row.list, row.place, row.id);
        // A delivery that has gone since the build yields an entry with just its key.
        return delivery ? deliveryEntry(*delivery, place) : KTableEntry{.key = row.id};
    };

    // The sent table gets no bulk actions and so no ticks; received ones can be downloaded
    // together, and the artist's runtimes can be removed as well.
    if (place != DeliveryPlace::sent) {
        Callback<void()> save;
        // The ticks are read when the button is pressed, not when it is built.
        if (!isWorking()) save = [this, kind = table.kind] { run(saveRuntimes(ticked(kind))); };
        table.bulk.push_back({.label = say.downloadSelected(), .onTap = std::move(save)});
        if (isOwned)
            table.bulk.push_back(bulkDeletion(say.removeSelected(), isOwnTicked,
                                              [this, kind = table.kind] { run(deleteRuntimes(ticked(kind))); }));
    }
    // The local variable hides the method of the same name, hence the explicit this.
    return this->table(std::move(table));
}

KTableEntry FilesPage::deliveryEntry(const DeliveryOut& delivery, DeliveryPlace place) {
    const HubMessages say = hubMessages();
    const CommonMessages common = commonMessages();
    const bool isSelf = isSelfDelivery(delivery);
    // Sent deliveries name the recipient. In the other two tables a delivery from somebody else
    // names its sender, while an own upload has the artist as recipient.
    const bool isFromOthers = !isSelf && place != DeliveryPlace::sent;
    const QString person = isFromOthers         ? say.fromHandle(delivery.sender.handle)
                           : delivery.recipient ? say.toHandle(delivery.recipient->handle)
                                                : QString();
    KTableEntry entry{.key = delivery.id,
                      .texts = texts({.name = delivery.title,
                                      .person = person,
                                      .kind = kindText(delivery.kind),
                                      .number = place == DeliveryPlace::uploaded ? QString() : statusText(delivery),
                                      .size = formatByteSize(delivery.totalBytes)},
                                     delivery.createdAt),
                      .note = isSelf ? QString() : delivery.message.simplified(),
                      .leading = thumbnail(QStringLiteral("d:") + delivery.id, delivery.thumbnailUrl)};
    if (place == DeliveryPlace::sent) return entry;
    // The second condition is needed because statusOf() also gives pending for a status that it
    // doesn't know.
    const bool isPending = statusOf(delivery) == DeliveryStatus::pending && !delivery.acceptedAt;
    // The first action added becomes the leading one, so the order of the calls below decides what
    // stands in front. A pending received runtime of kind "open" gets accept, download, send and
    // decline, with accept pinned; an own upload gets download and delete.
    const auto action = [&](const QString& label, auto start, const QString& tooltip = {},
                            KRowActionTone tone = KRowActionTone::normal) {
        const bool leads = entry.actions.empty();
        KRowAction::Props props{.label = label,
                                .tooltip = tooltip,
                                .tone = tone,
                                .pinned = leads && isPending && place == DeliveryPlace::received,
                                .leads = leads};
        // During other work the action stays in the row without a handler, so the row keeps its
        // layout.
        if (!isWorking()) props.onTap = start;
        entry.actions.push_back(std::move(props));
    };
    // The handlers run after this call, when the reference to the delivery may no longer hold, so
    // they capture a copy of the id or of the whole record.
    const QString id = delivery.id;
    if (place == DeliveryPlace::received && isPending)
        action(common.accept(), [this, id] { run(cloud_.acceptDelivery(id)); }, say.takeItIntoMyRuntimes());
    // A runtime that was declined or has expired without being accepted offers no download.
    if (isPending || delivery.acceptedAt || isSelf) action(common.download(), [this, id] { run(saveRuntimes({id})); });
    if (isFromOthers && delivery.kind == QLatin1String("open"))
        action(say.sendRuntime(), [this, delivery] { run(sendOn(delivery)); }, say.sendThisRuntimeToAConnection());
    if (place == DeliveryPlace::received && isPending)
        action(common.decline(), [this, id] { run(cloud_.declineDelivery(id)); }, {}, KRowActionTone::danger);
    if (isSelf) action(common.deleteEntry(), [this, id] { run(deleteRuntimes({id})); }, {}, KRowActionTone::danger);
    return entry;
}

// Returns copies, which a coroutine can keep while the state changes. The ids give the order, the
// outbox is searched before the inbox, and an id found in neither is dropped.
std::vector<DeliveryOut> FilesPage::deliveriesOf(const std::vector<QString>& ids) const {
    std::vector<DeliveryOut> found;
    for (const QString& id : ids) {
        const auto isIt = [&](const DeliveryOut& delivery) { return delivery.id == id; };
        for (const auto* list : {&cloud_.state().deliveriesOutbox, &cloud_.state().deliveriesInbox}) {
            const auto delivery = std::find_if(list->begin(), list->end(), isIt);
            if (delivery == list->end()) continue;
            found.push_back(*delivery);
            break;
        }
    }
    return found;
}

Task<QString> FilesPage::saveRuntimes(std::vector<QString> ids) {
    return with_.transfers.saveDeliveredRuntimes(deliveriesOf(ids));
}

Task<QString> FilesPage::sendOn(DeliveryOut delivery) {
    // The page can be destroyed while a dialog or request is awaited. The guard is therefore asked
    // after each co_await, before anything of the page is touched. The delivery is a parameter by
    // value for the same reason: it has to live in the coroutine.
    const WeakGuard alive = guard_.watch();
    const std::optional<PublicUserOut> person = co_await pickPublicUser(this, cloud_, hubMessages().sendRuntimeTo());
    // Closing the picker is no failure, so it returns the empty text.
    if (!alive || !person) co_return QString();
    // Accepting comes after the choice of a person, so that cancelling the picker leaves the
    // delivery as it was. One that was accepted earlier skips this step.
    if (!delivery.acceptedAt) {
        const bool isAccepted = co_await cloud_.acceptDelivery(delivery.id);
        if (!alive) co_return QString();
        if (!isAccepted) co_return cloudErrorOr(commonMessages().thatDidNotWorkSentence());
    }
    const std::optional<QByteArray> runtime = co_await cloud_.downloadDeliveredRuntime(delivery.id);
    if (!alive) co_return QString();
    if (!runtime) co_return cloudErrorOr(commonMessages().downloadFailed());
    // Runtime and title go on to the new recipient; the message of the first sender is not passed
    // along.
    const QilCloudService::Delivery forwarded{
        .runtime = *runtime, .recipientHandle = person->handle, .title = delivery.title};
    const std::optional<DeliveryOut> sent = co_await cloud_.sendDelivery(forwarded);
    if (!alive || sent) co_return QString();
    co_return cloudErrorOr(hubMessages().sendingFailed());
}

/// Only what the artist uploaded can be deleted, so only that is counted and asked about.
Task<QString> FilesPage::deleteRuntimes(std::vector<QString> ids) {
    const WeakGuard alive = guard_.watch();
    std::vector<DeliveryOut> own = deliveriesOf(ids);
    // The ticks may include runtimes accepted from others, which stand in the same table. They are
    // dropped before the question, so its number matches what will go.
    std::erase_if(own, [this](const DeliveryOut& delivery) { return !isSelfDelivery(delivery); });
    if (own.empty()) co_return QString();
    const HubMessages say = hubMessages();
    const QString question = own.size() == 1 ? say.nameLeavesMyRuntimesAndYourStorage(own.front().title)
                                             : say.deleteCountItemsFromTheCloud(int(own.size()));
    const bool isSure = co_await askWhether(this, say.removeFromMyRuntimes(), question, commonMessages().remove());
    if (!alive || !isSure) co_return QString();
    // Goes one by one and stops at the first failure; those deleted before it stay deleted. With
    // three runtimes and a refusal of the second, the first is gone and the third is not tried.
    for (const DeliveryOut& delivery : own) {
        const bool isDeleted = co_await cloud_.deleteDelivery(delivery.id);
        if (!alive) co_return QString();
        if (!isDeleted) co_return cloudErrorOr(commonMessages().deletingFailed());
    }
    co_return QString();
}

// ---- Mocap ----

View FilesPage::mocapTable(const std::vector<MocapSetOut>& sets, const QString& shareToken) {
    const HubMessages say = hubMessages();
    const CommonMessages common = commonMessages();
    // The token decides which table this is: with one it shows the set opened from a link, under
    // its own kind and without ticks; without one it shows the library.
    const bool isOpened = !shareToken.isEmpty();
    Table table{.kind = isOpened ? QStringLiteral("o:") : QStringLiteral("m:"),
                .title = isOpened ? say.openedFromALink() : trackerMessages().mocap(),
                .emptyText = say.noMocap(),
                .columns = columns({.person = {},
                                    .kind = {},
                                    .number = motionMessages().clips(),
                                    .size = common.size()})};
    std::vector<std::size_t> places;
    bool isOwnTicked = false;
    for (std::size_t i = 0; i < sets.size(); ++i) {
        if (!isShown(sets[i].name)) continue;
        // Places and ids grow together and leave out what the search hides. If just the sets at 0
        // and 3 match, row 1 has place 3.
        places.push_back(i);
        isOwnTicked = isOwnTicked || (sets[i].isMine && isTicked(table.kind, sets[i].id));
        table.ids.push_back(sets[i].id);
    }
    table.entry = [this, shareToken, isOpened, places, ids = table.ids](int index) {
        const QString& id = ids[std::size_t(index)];
        // A set from a link is kept by the page and need not be in the library list, so it is read
        // from openedSet_, which may have been cleared since the build.
        const MocapSetOut* const set = isOpened ? (openedSet_ ? &*openedSet_ : nullptr)
                                                : recordAt(cloud_.state().mocapSets, places[std::size_t(index)], id);
        return set ? mocapEntry(*set, shareToken) : KTableEntry{.key = id};
    };
    if (!isOpened) {
        Callback<void()> load;
        // Takes the ticks at the time of the press. Sets of other owners can be imported too,
        // unlike in the deletion below.
        if (!isWorking()) load = [this] { run(importMocap(ticked(QStringLiteral("m:")))); };
        table.bulk = {{.label = say.addClipsToTheProjectLibrary(), .onTap = std::move(load)},
                      bulkDeletion(common.deleteSelected(), isOwnTicked,
                                   [this] { run(deleteMocap(ticked(QStringLiteral("m:")))); })};
    }
    return this->table(std::move(table));
}

KTableEntry FilesPage::mocapEntry(const MocapSetOut& set, const QString& shareToken) {
    const CommonMessages common = commonMessages();
    const QString id = set.id;
    KTableEntry entry{.key = id,
                      .texts = texts({.name = set.name,
                                      .person = {},
                                      .kind = {},
                                      .number = QString::number(set.clipCount),
                                      .size = formatByteSize(set.totalBytes)},
                                     set.updatedAt),
                      .note = ownerNote(set.isMine, set.owner).value_or(QString()),
                      .leading = [] { return view<KSizedIcon>({.icon = "audio-waveform"}); },
                      .active = mocap_ && mocap_->id == id,
                      .onTap = [this, id] { chooseMocap(id); }};
    KRowAction::Props load{.label = trackerMessages().loadMocap(),
                           .tooltip = hubMessages().addClipsToTheProjectLibrary()};
    KRowAction::Props share{.label = hubMessages().shareWithDots(), .tooltip = hubMessages().theLinkAndWhoHasAccess()};
    KRowAction::Props remove{.label = common.deleteEntry(), .tone = KRowActionTone::danger};
    // Opening the dialog doesn't wait for other work to end, so this handler is set in any case,
    // unlike those for loading and deleting.
    share.onTap = [this, set] { openDialog<MocapSharingDialog>(this, cloud_, set); };
    if (!isWorking()) {
        // The token goes along so that a set opened from a link is loaded through that link; it is
        // empty for sets of the library.
        load.onTap = [this, set, shareToken] { run(with_.transfers.importMocapSet(set, shareToken)); };
        remove.onTap = [this, id] { run(deleteMocap({id})); };
    }
    load.leads = true;
    entry.actions = {std::move(load)};
    // Sharing and deleting are left to the owner; on a set of somebody else loading is the one
    // action.
    if (set.isMine) {
        entry.actions.push_back(std::move(share));
        entry.actions.push_back(std::move(remove));
    }
    return entry;
}

Task<QString> FilesPage::importMocap(std::vector<QString> ids) {
    const WeakGuard alive = guard_.watch();
    // A copy, because the list in the cloud state can be replaced while an import is awaited,
    // which would end the loop's references.
    const std::vector<MocapSetOut> sets = cloud_.state().mocapSets;
    for (const MocapSetOut& set : sets) {
        if (std::find(ids.begin(), ids.end(), set.id) == ids.end()) continue;
        const QString error = co_await with_.transfers.importMocapSet(set);
        // The first error ends the run and is what the artist reads; sets imported before it
        // remain.
        if (!alive || !error.isEmpty()) co_return QString(error);
    }
    co_return QString();
}

Task<QString> FilesPage::deleteMocap(std::vector<QString> ids) {
    const WeakGuard alive = guard_.watch();
    // Collects copies before the first await, limited to the artist's own sets, since the ids may
    // include shared ones.
    std::vector<MocapSetOut> own;
    for (const MocapSetOut& set : cloud_.state().mocapSets)
        if (set.isMine && std::find(ids.begin(), ids.end(), set.id) != ids.end()) own.push_back(set);
    if (own.empty()) co_return QString();
    const HubMessages say = hubMessages();
    // One set is named along with its clips; for several the question gives just their number.
    const QString question = own.size() == 1
                                 ? say.deleteNameAndItsContentsFromThe(
                                       own.front().name, trackerMessages().countClips(int(own.front().clipCount)))
                                 : say.deleteCountItemsFromTheCloud(int(own.size()));
    const bool isSure = co_await askWhether(this, say.deleteFromTheCloud(), question, commonMessages().deleteEntry());
    if (!alive || !isSure) co_return QString();
    for (const MocapSetOut& set : own) {
        const bool isDeleted = co_await cloud_.deleteMocapSet(set.id);
        if (!alive) co_return QString();
        if (!isDeleted) co_return cloudErrorOr(commonMessages().deletingFailed());
        // A deleted set must not remain chosen or stay in the table of the opened link. Both are
        // compared by id after each deletion, so they are right even when a later one fails.
        if (mocap_ && mocap_->id == set.id) mocap_.reset();
        if (openedSet_ && openedSet_->id == set.id) openedSet_.reset();
    }
    co_return QString();
}

Task<QString> FilesPage::openMocapLink() {
    const WeakGuard alive = guard_.watch();
    const std::optional<QString> link =
        co_await askText(this, hubMessages().openAMocapLink(), {}, commonMessages().open(), hubMessages().openAMocapLink());
    if (!alive || !link || link->isEmpty()) co_return QString();
    // Takes the last part that isn't empty, so "a/b/xyz/" and a bare "xyz" both give "xyz".
    const QString token = link->trimmed().section(QLatin1Char('/'), -1, -1, QString::SectionSkipEmpty);
    const std::optional<MocapSetOut> set = co_await cloud_.getSharedMocapSet(token);
    if (!alive) co_return QString();
    if (!set) co_return cloudErrorOr(hubMessages().thatLinkDoesNotOpen());
    // Changes the page only after the set was fetched, so a link that doesn't open leaves the
    // earlier choice alone. Set and token are stored together because importing needs both, and
    // the project is cleared as the new set becomes the choice.
    openedSet_ = set;
    openedToken_ = token;
    project_.reset();
    mocap_ = set;
    co_return QString();
}

// ---- Projects ----

View FilesPage::projectTable() {
    const HubMessages say = hubMessages();
    const CommonMessages common = commonMessages();
    // Projects have no person, kind or size to show, yet those cells are named as empty to keep
    // the grid shared with the other tables.
    Table table{.kind = QStringLiteral("p:"),
                .title = say.projects(),
                .emptyText = say.noProjects(),
                .columns = columns({.person = {}, .kind = {}, .number = common.version(), .size = {}})};
    const std::vector<ProjectOut>& projects = cloud_.state().projects;
    std::vector<std::size_t> places;
    bool isOwnTicked = false;
    for (std::size_t i = 0; i < projects.size(); ++i) {
        if (!isShown(projects[i].name)) continue;
        places.push_back(i);
        // Shared projects can be ticked, but they don't make the deletion available by themselves.
        isOwnTicked = isOwnTicked || (projects[i].isMine && isTicked(table.kind, projects[i].id));
        table.ids.push_back(projects[i].id);
    }
    // Place and id are captured by value, because the ids of the table are moved away before the
    // first row is asked for.
    table.entry = [this, places, ids = table.ids](int index) {
        const QString& id = ids[std::size_t(index)];
        const ProjectOut* const project = recordAt(cloud_.state().projects, places[std::size_t(index)], id);
        return project ? projectEntry(*project) : KTableEntry{.key = id};
    };
    table.bulk = {bulkDeletion(common.deleteSelected(), isOwnTicked,
                               [this] { run(deleteProjects(ticked(QStringLiteral("p:")))); })};
    return this->table(std::move(table));
}

KTableEntry FilesPage::projectEntry(const ProjectOut& project) {
    const CommonMessages common = commonMessages();
    const AccountMessages say = accountMessages();
    const QString id = project.id;
    // The version is part of the picture's key: "p:p1:3" becomes "p:p1:4" after the next version,
    // so a new thumbnail is fetched rather than the old one reused. A project without versions
    // uses "null" there.
    const QString head = project.headSeq ? QString::number(*project.headSeq) : QStringLiteral("null");
    KTableEntry entry{.key = id,
                      .texts = texts({.name = project.name,
                                      .person = {},
                                      .kind = {},
                                      .number = project.headSeq ? head : common.none(),
                                      .size = {}},
                                     project.updatedAt),
                      .note = ownerNote(project.isMine, project.owner).value_or(QString()),
                      .leading = thumbnail(QStringLiteral("p:") + id + QLatin1Char(':') + head, project.thumbnailUrl),
                      .active = project_ && project_->id == id,
                      .onTap = [this, id] { chooseProject(id); }};
    // Without a version there is nothing to open; the tooltip then says so, and the handler stays
    // unset below.
    KRowAction::Props open{
        .label = common.open(),
        .tooltip = project.headSeq ? say.loadVersionVersionIntoANewTab(*project.headSeq) : say.noVersionsToLoad()};
    KRowAction::Props share{.label = hubMessages().members(),
                            .onTap = [this, project] { openDialog<ProjectMembersDialog>(this, cloud_, project); }};
    KRowAction::Props remove{.label = common.deleteEntry(), .tone = KRowActionTone::danger};
    // Opening also waits for a running push to end, while deleting depends just on the page's own
    // work.
    if (!isWorking()) {
        if (project.headSeq && !with_.sync.isPushing())
            open.onTap = [this, project] { run(with_.transfers.openCloudVersion(project)); };
        remove.onTap = [this, id] { run(deleteProjects({id})); };
    }
    open.leads = true;
    entry.actions = {std::move(open)};
    // Members and deletion belong to the owner; a project shared with the artist can only be
    // opened from its row.
    if (project.isMine) {
        entry.actions.push_back(std::move(share));
        entry.actions.push_back(std::move(remove));
    }
    return entry;
}

Task<QString> FilesPage::deleteProjects(std::vector<QString> ids) {
    const WeakGuard alive = guard_.watch();
    std::vector<ProjectOut> own;
    // Matches the ids against the current list and keeps copies of the artist's own, so ticked
    // projects of others never reach the question.
    for (const ProjectOut& project : cloud_.state().projects)
        if (project.isMine && std::find(ids.begin(), ids.end(), project.id) != ids.end()) own.push_back(project);
    if (own.empty()) co_return QString();
    const HubMessages say = hubMessages();
    QString question = say.deleteCountItemsFromTheCloud(int(own.size()));
    // The record of a project doesn't give the number of its versions here, so for a single one
    // they are loaded before asking: "Rowan" without versions is asked about with 0 versions. For
    // several, their number suffices and no request is made.
    if (own.size() == 1) {
        const std::vector<SnapshotOut> versions = co_await cloud_.loadVersions(own.front().id);
        if (!alive) co_return QString();
        question = say.deleteNameAndItsContentsFromThe(own.front().name, say.countVersions(int(versions.size())));
    }
    const bool isSure = co_await askWhether(this, say.deleteFromTheCloud(), question, commonMessages().deleteEntry());
    if (!alive || !isSure) co_return QString();
    for (const ProjectOut& project : own) {
        // This call returns its own error text, empty on success, so the last error of the cloud
        // isn't consulted.
        const QString error = co_await with_.transfers.deleteCloudProject(project.id);
        if (!alive || !error.isEmpty()) co_return QString(error);
        // Clears the choice as soon as its project is gone, before the next deletion, which may
        // fail and end the loop.
        if (project_ && project_->id == project.id) project_.reset();
    }
    co_return QString();
}

#pragma GCC diagnostic pop

}  // namespace quillo
