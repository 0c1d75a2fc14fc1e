/*
 * Builds the connections page from the lists in the cloud state: requests received, requests sent,
 * accepted connections, and people found by a search. One filter text narrows the first three
 * tables, while the search field asks the service and fills only the fourth. Each row carries
 * actions that start a cloud task through `run()`, and the page is rebuilt from the state rather
 * than edited row by row. The search results are the one list kept in the page itself, so they
 * need their own protection against late answers and a change of user.
 */
#include "app/cloud/pages/connections/connections_page.h"

#include "app/base/capitalise.h"
#include "app/cloud/pages/frame/cloud_tree.h"
#include "app/cloud/pages/parts/people.h"
#include "app/cloud/pages/parts/record_rows.h"
#include "app/cloud/state/cloud_texts.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr double kActionsWidth = 190;  // one grid for all tables of the page

}  // namespace

QString ConnectionsPage::title() const { return cloudViewLabel(CloudView::connections); }

Task<> ConnectionsPage::refresh(CloudCall) { co_await cloud_.refreshConnections(); }

// Raising `searches_` makes a search that is still under way count as outdated, so its answer
// can't put the former user's results back after they were cleared here.
void ConnectionsPage::forgetUser() {
    ++searches_;
    found_.clear();
    hasSearched_ = false;
    searched_.clear();
    filter_.clear();
}

CloudPage::Page ConnectionsPage::page() {
    watch(filter_);
    const HubMessages say = hubMessages();
    const CommonMessages common = commonMessages();
    const QString filter = searchedText(filter_.text());

    // Pending requests are split by direction: "incoming" goes to the first list, and whatever
    // else the field says counts as outgoing.
    Connections incoming, outgoing, accepted;
    for (const ConnectionOut& connection : cloud_.state().pendingConnections)
        if (personMatches(connection.peer, filter))
            (connection.direction == QLatin1String("incoming") ? incoming : outgoing).push_back(connection);
    for (const ConnectionOut& connection : cloud_.state().acceptedConnections)
        if (personMatches(connection.peer, filter)) accepted.push_back(connection);

    // These three lambdas give a table its row actions. The id is copied into each action because
    // a tap comes long after the `connection` reference has gone. An action without `onTap` stays
    // in the row, so rows keep their shape while the page is working.
    const auto answers = [this](const ConnectionOut& connection) -> std::vector<KRowAction::Props> {
        const HubMessages say = hubMessages();
        const QString id = connection.id;
        return {{.label = commonMessages().accept(),
                 .onTap = unlessBusy([this, id] { run(cloud_.acceptConnection(id)); }),
                 .tooltip = say.connectWithThem(),
                 .pinned = true,
                 .leads = true},
                {.label = commonMessages().decline(),
                 .onTap = unlessBusy([this, id] { run(cloud_.declineConnection(id)); }),
                 .tooltip = say.turnTheRequestDown(),
                 .pinned = true}};
    };
    const auto withdraw = [this](const ConnectionOut& connection) -> std::vector<KRowAction::Props> {
        const HubMessages say = hubMessages();
        return {{.label = say.withdraw(),
                 .onTap = unlessBusy([this, id = connection.id] { run(cloud_.removeConnection(id)); }),
                 .tooltip = say.takeTheRequestBack(),
                 .pinned = true}};
    };
    // Removing an accepted connection and withdrawing a request are the same call,
    // `removeConnection()`; only the label and the tooltip differ.
    const auto connected = [this](const ConnectionOut& connection) -> std::vector<KRowAction::Props> {
        const HubMessages say = hubMessages();
        KRowAction::Props send = sendAction(connection.peer);
        send.leads = true;
        return {std::move(send),
                {.label = commonMessages().remove(),
                 .onTap = unlessBusy([this, id = connection.id] { run(cloud_.removeConnection(id)); }),
                 .tooltip = say.withdrawTheConnection()}};
    };

    Page page{.title = title()};
    page.actions.add(
        view<KSearchField>({.text = filter_, .hint = say.searchConnections(), .hairline = true}).width(280));
    page.rows.add(
        table(say.requests(), common.date(), emptyText(filter, say.noPendingRequests()), std::move(incoming), answers));
    page.rows.add(table(say.sentRequests(), common.date(), emptyText(filter, say.noSentRequests()), std::move(outgoing),
                        withdraw));
    page.rows.add(
        table(say.connections(), say.since(), emptyText(filter, say.noConnections()), std::move(accepted), connected));
    page.rows.add(foundPeople());
    return page;
}

View ConnectionsPage::table(const QString& title, const QString& date, const QString& emptyText,
                            Connections connections, const ActionsOf& actionsOf) {
    const HubMessages say = hubMessages();
    // `loading` has to be worked out here, before the list is moved into `showRecords()` below. It
    // is set only for an empty list, so a reload doesn't hide rows that are already known.
    KTable::Props table{.title = title,
                        .columns = {{.title = say.person(), .flex = 3},
                                    {.title = say.role()},
                                    {.title = commonMessages().note(), .flex = 2},
                                    {.title = date, .flex = 2}},
                        .emptyText = emptyText,
                        .loading = connections.empty() && isLoading(),
                        .actionsWidth = kActionsWidth};
    // `actionsOf` is captured by copy, so the row builder stays valid even if it is called after
    // this method has returned.
    showRecords(table, std::move(connections), [actionsOf](const ConnectionOut& connection) {
        KTableEntry entry = personEntry(
            connection.peer, {capitalise(connection.peer.role), connection.note, formatDateTime(connection.createdAt)});
        // The record's id is the key, so a row keeps its identity when its note or its place in
        // the list changes.
        entry.key = connection.id;
        entry.actions = actionsOf(connection);
        return entry;
    });
    return view<KTable>(std::move(table));
}

View ConnectionsPage::foundPeople() {
    const HubMessages say = hubMessages();
    const auto field = [this] {
        const auto submit = [this](const QString& text) { run(search(text)); };
        return view<KSearchField>(
            {.text = searched_, .hint = hubMessages().handleConnectCodeOrName(), .hairline = true, .onSubmit = submit});
    };
    // The untitled fourth column keeps the flex pattern of the other tables (3, default, 2, 2), so
    // the columns line up down the page. "No results" appears only after a search for real text
    // has ended; before that, the empty table says what can be typed.
    KTable::Props table{
        .title = say.findPeople(),
        .columns = {{.title = say.person(), .flex = 3},
                    {.title = say.role()},
                    {.title = commonMessages().status(), .flex = 2},
                    {.flex = 2}},
        .belowHeading = field,
        .emptyText = hasSearched_ && !isWorking() ? commonMessages().noResults() : say.enterAHandleConnectCodeOrName(),
        .actionsWidth = kActionsWidth};
    for (const PublicUserOut& person : found_) {
        const ConnectionOut* const connection = connectionWith(person);
        QString status;
        if (connection) {
            // The status is tested before the direction, because an accepted connection has a
            // direction too. A pending one reads "wants to connect" if it is incoming and
            // "requested" otherwise.
            status = connection->status == QLatin1String("accepted")     ? say.connected()
                     : connection->direction == QLatin1String("incoming") ? say.wantsToConnect()
                                                                          : say.requested();
        }
        KTableEntry entry = personEntry(person, {capitalise(person.role), status});
        // Connecting is offered only where no connection of either kind exists, so nobody is asked
        // twice.
        if (!connection)
            entry.actions.push_back(
                {.label = say.connect(),
                 .onTap = unlessBusy([this, handle = person.handle] { run(cloud_.requestConnection(handle)); }),
                 .tooltip = say.askToConnect(),
                 .pinned = true,
                 .leads = true});
        entry.actions.push_back(sendAction(person));
        table.entries.push_back(std::move(entry));
    }
    return view<KTable>(std::move(table));
}

// Without a `sendRuntime_` function the action is still listed but has an empty `onTap`. The
// person is captured by value, since `found_` can be replaced before the tap.
KRowAction::Props ConnectionsPage::sendAction(const PublicUserOut& person) {
    Callback<void()> send;
    if (sendRuntime_) send = [this, person] { sendRuntime_(person); };
    return {.label = hubMessages().sendRuntime(),
            .onTap = std::move(send),
            .tooltip = hubMessages().exportsTheOpenProjectAndSendsIt()};
}

// An empty callback stands for an action that can't be used now. The check is made while the page
// is built, so the actions come back with the next build after the work ends.
Callback<void()> ConnectionsPage::unlessBusy(std::function<void()> action) const {
    if (isWorking()) return {};
    return action;
}

// Looks through the accepted list first, so it wins if a handle is in both. The pointer leads into
// the cloud state and holds only until those lists change; use it within the same build.
const ConnectionOut* ConnectionsPage::connectionWith(const PublicUserOut& person) const {
    for (const Connections* list : {&cloud_.state().acceptedConnections, &cloud_.state().pendingConnections})
        for (const ConnectionOut& connection : *list)
            if (isSameHandle(connection.peer.handle, person.handle)) return &connection;
    return nullptr;
}

// Each search takes a number, and only the latest may store its result. If search 1 for "no"
// answers after search 2 for "noor" has begun, 1 no longer equals `searches_` and its people are
// dropped.
Task<> ConnectionsPage::search(QString text) {
    const WeakGuard alive = guard_.watch();
    const int number = ++searches_;
    std::vector<PublicUserOut> found = co_await cloud_.searchUsers(text);
    // `alive` is tested first, because `searches_` can't be read once the page is gone.
    if (!alive || number != searches_) co_return;
    found_ = std::move(found);
    // Blank text is sent like any other but doesn't count as a search, so the table goes back to
    // its hint.
    hasSearched_ = !text.trimmed().isEmpty();
    requestRebuild();
}

}  // namespace quillo
