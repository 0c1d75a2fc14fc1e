#include "app/cloud/pages/connections/connections_page.h"

#include "app/cloud/pages/frame/cloud_tree.h"
#include "app/cloud/pages/parts/people.h"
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

Task<> ConnectionsPage::refresh() { co_await cloud_.refreshConnections(); }

CloudPage::Page ConnectionsPage::page() {
    watch(filter_);
    const HubMessages say = hubMessages();
    const CommonMessages common = commonMessages();
    const QString filter = searchedText(filter_.text());
    const auto emptyText = [&](const QString& text) { return filter.isEmpty() ? text : common.noMatchesSentence(); };

    Connections incoming, outgoing, accepted;
    for (const ConnectionOut& connection : cloud_.state().pendingConnections)
        if (personMatches(connection.peer, filter)) (connection.direction == QLatin1String("incoming") ? incoming : outgoing).push_back(connection);
    for (const ConnectionOut& connection : cloud_.state().acceptedConnections)
        if (personMatches(connection.peer, filter)) accepted.push_back(connection);

    const auto answers = [&](const ConnectionOut& connection) -> std::vector<KRowAction::Props> {
        const QString id = connection.id;
        return {{.label = common.accept(),
                 .onTap = unlessBusy([this, id] { run(cloud_.acceptConnection(id)); }),
                 .tooltip = say.connectWithThem(),
                 .pinned = true},
                {.label = common.decline(),
                 .onTap = unlessBusy([this, id] { run(cloud_.declineConnection(id)); }),
                 .tooltip = say.turnTheRequestDown(),
                 .pinned = true}};
    };
    const auto withdraw = [&](const ConnectionOut& connection) -> std::vector<KRowAction::Props> {
        return {{.label = say.withdraw(),
                 .onTap = unlessBusy([this, id = connection.id] { run(cloud_.removeConnection(id)); }),
                 .tooltip = say.takeTheRequestBack(),
                 .pinned = true}};
    };
    const auto connected = [&](const ConnectionOut& connection) -> std::vector<KRowAction::Props> {
        return {sendAction(connection.peer),
                {.label = common.remove(),
                 .onTap = unlessBusy([this, id = connection.id] { run(cloud_.removeConnection(id)); }),
                 .tooltip = say.withdrawTheConnection()}};
    };

    Page page{.title = title()};
    page.actions.add(view<KSearchField>({.text = filter_, .hint = say.searchConnections(), .hairline = true}).width(280));
    page.rows.add(table(say.requests(), common.date(), emptyText(say.noPendingRequests()), incoming, answers));
    page.rows.add(table(say.sentRequests(), common.date(), emptyText(say.noSentRequests()), outgoing, withdraw));
    page.rows.add(table(say.connections(), say.since(), emptyText(say.noConnections()), accepted, connected));
    page.rows.add(column({foundPeople()}));
    return page;
}

View ConnectionsPage::table(const QString& title, const QString& date, const QString& emptyText, const Connections& connections,
                            const ActionsOf& actionsOf) {
    const HubMessages say = hubMessages();
    KTable::Props table{.title = title,
                        .columns = {{.title = say.person(), .flex = 3}, {.title = say.role()}, {.title = commonMessages().note(), .flex = 2}, {.title = date, .flex = 2}},
                        .emptyText = emptyText,
                        .actionsWidth = kActionsWidth};
    for (const ConnectionOut& connection : connections) {
        KTableEntry entry = personEntry(connection.peer, {capitalise(connection.peer.role), connection.note, formatDateTime(connection.createdAt)});
        entry.key = connection.id;
        entry.actions = actionsOf(connection);
        table.entries.push_back(std::move(entry));
    }
    return view<KTable>(std::move(table));
}

/// The search stands between the heading and what it found.
Views ConnectionsPage::foundPeople() {
    const HubMessages say = hubMessages();
    const double inset = appThemeTokensOf(this).spacing.sm;
    Views rows;
    rows.add(column({.padding = {inset, 0}}, {pageSection(say.findPeople())}));
    rows.add(view<KSearchField>({.text = searched_, .hint = say.handleConnectCodeOrName(), .hairline = true, .onSubmit = [this](const QString& text) {
                                     run(search(text));
                                 }}));
    KTable::Props table{.columns = {{.title = say.person(), .flex = 3}, {.title = say.role()}, {.title = commonMessages().status(), .flex = 4}},
                        .emptyText = hasSearched_ && !isWorking() ? commonMessages().noResults() : say.enterAHandleConnectCodeOrName(),
                        .actionsWidth = kActionsWidth};
    for (const PublicUserOut& person : found_) {
        const ConnectionOut* const connection = connectionWith(person);
        QString status;
        if (connection) {
            status = connection->status == QLatin1String("accepted")     ? say.connected()
                     : connection->direction == QLatin1String("incoming") ? say.wantsToConnect()
                                                                          : say.requested();
        }
        KTableEntry entry = personEntry(person, {capitalise(person.role), status});
        if (!connection)
            entry.actions.push_back({.label = say.connect(),
                                     .onTap = unlessBusy([this, handle = person.handle] { run(cloud_.requestConnection(handle)); }),
                                     .tooltip = say.askToConnect(),
                                     .pinned = true});
        entry.actions.push_back(sendAction(person));
        table.entries.push_back(std::move(entry));
    }
    rows.add(found_.empty() ? pageNote(table.emptyText) : view<KTable>(std::move(table)));
    return rows;
}

KRowAction::Props ConnectionsPage::sendAction(const PublicUserOut& person) {
    Callback<void()> send;
    if (sendRuntime_) send = [this, person] { sendRuntime_(person); };
    return {.label = hubMessages().sendRuntime(), .onTap = std::move(send), .tooltip = hubMessages().exportsTheOpenProjectAndSendsIt()};
}

Callback<void()> ConnectionsPage::unlessBusy(std::function<void()> action) const {
    if (isWorking()) return {};
    return action;
}

const ConnectionOut* ConnectionsPage::connectionWith(const PublicUserOut& person) const {
    for (const Connections* list : {&cloud_.state().acceptedConnections, &cloud_.state().pendingConnections})
        for (const ConnectionOut& connection : *list)
            if (isSameHandle(connection.peer.handle, person.handle)) return &connection;
    return nullptr;
}

Task<> ConnectionsPage::search(QString text) {
    const WeakGuard alive = guard_.watch();
    const int number = ++searches_;
    std::vector<PublicUserOut> found = co_await cloud_.searchUsers(text);
    if (!alive || number != searches_) co_return;
    found_ = std::move(found);
    hasSearched_ = !text.trimmed().isEmpty();
    requestRebuild();
}

}  // namespace quillo
