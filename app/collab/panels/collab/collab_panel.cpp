/*
 * Shows a live session as a tool card with three sections: a picker for inviting people, the
 * invites in both directions, and the state of the link. The views are built from what the
 * session, link and account services hold, and the panel keeps no copy of it. Buttons pass through
 * action(), which starts a task on the session service; the outcome shows when a later build reads
 * that service again. Invite rows and peer rows meet in the invite's id, which leads to the rig on
 * the stage and, as bytes, to the link. A timer refreshes the figures once a second while there is
 * a link.
 */
#include "app/collab/panels/collab/collab_panel.h"

#include "app/cloud/panels/invite/session_invite_picker.h"
#include "app/collab/panels/collab/model_figures.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/collab_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/stage/scene/stage_scene.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/row_parts.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

const QString kDot = QStringLiteral(" · ");

QString at(const QString& handle) { return QLatin1Char('@') + handle; }

/// "30 fps · 12 ms"
QString statsText(int rate, std::optional<qint64> roundTrip) {
    // A dash takes the place of the round trip until one has been measured, so that it isn't
    // mistaken for 0 ms.
    return commonMessages().fpsFps(QString::number(rate)) + kDot +
           (roundTrip ? QString::number(*roundTrip) : QStringLiteral("–")) + QStringLiteral(" ms");
}

// The function is a parameter by value so that it lives in the coroutine's frame: a task started
// from it may still use its captures after the tap is over. The bool is dropped, as invites()
// shows the session's own error text.
Task<> runToEnd(std::function<Task<bool>()> action) {
    Task<bool> running = action();
    co_await std::move(running);
}

}  // namespace

std::set<QString> SessionInvites::invitedHandles() const {
    std::set<QString> handles;
    // Handles are put in lower case, so whoever looks one up in this set must do the same. Only
    // outgoing invites count; someone who invited this user isn't in it.
    for (const CollabInviteOut& invite : session_.outgoing()) handles.insert(invite.guest.handle.toLower());
    return handles;
}

CollabPanel::CollabPanel(const Inputs& inputs)
    : with_(inputs), people_(inputs.session), refresh_("CollabPanel", [this] {
          // Frame rates and the age of the last frame change with time alone, without any event to
          // rebuild on. An idle link shows none of them, so those ticks do nothing.
          if (with_.link.role() != CollabRole::idle) requestRebuild();
      }) {
    refresh_.start(std::chrono::seconds(1));
}

View CollabPanel::build() {
    // The sections read their state from these while they are built, so a further service shown in
    // one of them needs its own watch() here.
    watch(with_.cloud);
    watch(with_.cloud.account());
    watch(with_.session);
    watch(with_.link);
    const CollabMessages say = collabMessages();
    const auto picker = [this] { return std::make_unique<SessionInvitePicker>(with_.cloud, people_); };
    return view<KToolCard>({.title = say.collab(),
                            .key = "collab",
                            .sections = {toolSection({.title = say.invite(),
                                                      .content = widget<SessionInvitePicker>(picker).expand(),
                                                      .padded = false,
                                                      .id = "invite"}),
                                         toolSection({.title = hubMessages().invites(),
                                                      .width = KToolWidth::flex,
                                                      .content = invites(),
                                                      .padded = false,
                                                      .id = "invites"}),
                                         toolSection({.title = say.link(),
                                                      .width = KToolWidth::wide,
                                                      .content = linkState(),
                                                      .padded = false,
                                                      .id = "link"})}});
}

Callback<void()> CollabPanel::action(std::function<Task<bool>()> run) {
    // Decided when the view is built, not at the tap: while the session is busy, the buttons made
    // here get an empty callback. They work again only after a build that finds it idle.
    if (with_.session.isBusy()) return {};
    // Each tap passes on a copy of run, so the callback keeps its own and can be used again.
    return [run = std::move(run)] { spawn(runToEnd(run), "CollabPanel"); };
}

View CollabPanel::note(QString text, QColor color) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    return row(
        {.padding = {theme.spacing.sm, theme.spacing.xs}},
        {view<KText>({.text = std::move(text), .style = &TextStyleSet::bodySecondary, .color = color, .maxLines = 0})
             .expand()});
}

// ---- Invites ----

View CollabPanel::invites() {
    const AccountMessages say = accountMessages();
    const QilAccountService& account = with_.cloud.account();
    const QColor error = appThemeTokensOf(this).colors.error;
    // Returns before the session is asked for anything, so invites and errors it may still hold
    // aren't shown to someone signed out.
    if (!account.isSignedIn()) return column({note(say.notSignedInSentence())});

    Views rows;
    // Being signed in and knowing the handle are separate states; an empty handle gets its own
    // sentence instead of a bare "@".
    rows.add(
        note(account.handle().isEmpty() ? say.signedInHandleNotKnownYet() : say.signedInAsHandle(account.handle())));
    const std::vector<CollabInviteOut> outgoing = with_.session.outgoing();
    const std::vector<CollabInviteOut> incoming = with_.session.incoming();
    if (outgoing.empty() && incoming.empty())
        rows.add(note(collabMessages().inviteAConnectionFromTheConnectionsSection()));
    for (const CollabInviteOut& invite : outgoing) rows.add(outgoingRow(invite));
    for (const CollabInviteOut& invite : incoming) rows.add(incomingRow(invite));
    // At most one error is shown. That of an action the user took goes before that of a refresh in
    // the background.
    if (const QString text = with_.session.errorText(); !text.isEmpty()) rows.add(note(text, error));
    else if (const QString why = with_.session.refreshError(); !why.isEmpty())
        rows.add(note(collabMessages().invitesInvites(why), error));
    return scrolling(column({std::move(rows)})).expand();
}

View CollabPanel::outgoingRow(const CollabInviteOut& invite) {
    const CollabMessages say = collabMessages();
    // The buttons run long after this call, when the invite in the caller's list is gone. They
    // therefore refer to the session, which stays, but hold copies of the invite or its id.
    CollabSessionService& session = with_.session;
    const QString guest = at(invite.guest.handle);
    const Button end{.label = commonMessages().end(),
                     .run = [&session, id = invite.id] { return session.end(id); },
                     .tooltip = say.endTheSession()};
    // Before the guest accepts there is no rig to describe and nobody to make co-host, so the row
    // offers only the end of the session.
    if (invite.status != QLatin1String("accepted")) return inviteRow(invite, say.nameInvitedWaiting(guest), {end});

    // Null while nothing of the guest stands on the stage, even after they accepted. The row then
    // shows the bare name and no figures.
    const StageItem* const rig = rigOf(invite.id);
    const QString figures = rig ? modelFigures(*rig) : QString();
    if (invite.isCohost)
        return inviteRow(invite, say.nameCoHostsYourStage(guest),
                         {{.label = say.guestOnly(),
                           .run = [&session, id = invite.id] { return session.dropCohost(id); },
                           .tooltip = say.takeTheStageBackTheyKeepOnly()},
                          end},
                         figures);
    // The counterpart of the co-host row above: makeCohost() is given the whole invite, while
    // dropCohost() needs only its id. Once the session has changed isCohost, the next build picks
    // the other row.
    return inviteRow(invite, rig ? say.nameIsOnYourStage(guest) : guest,
                     {{.label = say.coHost(),
                       .run = [&session, invite] { return session.makeCohost(invite); },
                       .tooltip = say.lendThemYourStageTheyReceiveEvery()},
                      end},
                     figures);
}

View CollabPanel::incomingRow(const CollabInviteOut& invite) {
    const CollabMessages say = collabMessages();
    CollabSessionService& session = with_.session;
    const QString host = at(invite.host.handle);
    // Until it is accepted, an invite offers a choice of accept or decline. Afterwards the same
    // row offers to lend the scene again or to leave, and leaving is the same end() that a host
    // uses.
    if (invite.status != QLatin1String("accepted"))
        return inviteRow(
            invite, say.nameInvitesYouToTheirStage(host),
            {{.label = commonMessages().accept(), .run = [&session, invite] { return session.accept(invite); }},
             {.label = commonMessages().decline(), .run = [&session, id = invite.id] { return session.decline(id); }}});
    return inviteRow(invite, invite.isCohost ? say.coHostingOnNameSStage(host) : say.onNameSStage(host),
                     {{.label = commonMessages().refresh(),
                       .run = [&session, invite] { return session.lendAgain(invite); },
                       .tooltip = say.lendWhatIsOnYourSceneNow()},
                      {.label = hubMessages().leave(), .run = [&session, id = invite.id] { return session.end(id); }}});
}

View CollabPanel::inviteRow(const CollabInviteOut& invite, QString label, std::vector<Button> buttons,
                            QString figures) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    Views parts;
    parts.add(view<KText>({.text = std::move(label)}));
    parts.add(
        view<KText>({.text = QStringLiteral("· ") + linkWord(invite), .style = &TextStyleSet::bodySecondary}).expand());
    // All buttons pass through action() here, so a busy session disables the whole row at once and
    // callers needn't think of it.
    for (Button& button : buttons)
        parts.add(view<KRowAction>(
            {.label = button.label, .onTap = action(button.run), .tooltip = button.tooltip, .pinned = true}));
    // Stays empty without figures, so pending invites and guests without a rig take up a single
    // line. The tooltip repeats the figures for when the line is too narrow.
    View below;
    if (!figures.isEmpty())
        below = row({.padding = {theme.spacing.sm, 0}},
                    {view<KText>({.text = figures, .style = &TextStyleSet::smallMuted}).expand().tooltip(figures)});
    return column({row({.gap = theme.spacing.xs, .padding = {theme.spacing.sm, 0}}, std::move(parts))
                       .height(theme.sizes.row),
                   std::move(below)})
        .key(invite.id);
}

const StageItem* CollabPanel::rigOf(const QString& invite) const {
    const std::vector<qint64> items = with_.session.itemsOf(invite);
    // The session may list items that are no longer on the stage, so the result can be null
    // although the list isn't empty. peerRow() tells the two cases apart. Of several items, the
    // first stands for the guest.
    return items.empty() ? nullptr : with_.stage.item(items.front());
}

QString CollabPanel::linkWord(const CollabInviteOut& invite) const {
    const CollabMessages say = collabMessages();
    // An invite without relay credentials has no link to ask about, so this comes first.
    if (!invite.turnUsername) return say.sameNetwork();
    // Throws std::invalid_argument unless the invite's id is a UUID. hostView() relies on the
    // same.
    const LinkId link = uuidBytes(invite.id);
    // Asked before the path, so that a link still being set up isn't called a relay, the word for
    // whatever isn't direct below.
    if (!with_.link.isLinkReady(link)) return say.relaySeating();
    return with_.link.linkPath(link) == CollabPath::direct ? say.directLower() : say.relay();
}

// ---- The link ----

View CollabPanel::linkState() {
    const QString status = with_.link.statusText();
    Views rows;
    switch (with_.link.role()) {
        case CollabRole::idle:
            // Idle with a status text means that something went wrong, hence the error colour.
            // Without one, the link merely hasn't been needed yet, and a hint says when it opens.
            rows.add(status.isEmpty() ? note(collabMessages().linkOffItOpensWithTheFirst())
                                      : note(status, appThemeTokensOf(this).colors.error));
            break;
        case CollabRole::host: rows = hostView(); break;
        case CollabRole::guest: rows = guestView(); break;
    }
    return scrolling(column({std::move(rows)})).expand();
}

Views CollabPanel::hostView() {
    const CollabMessages say = collabMessages();
    const CollabService& link = with_.link;
    bool hasRelay = false;
    // One ready link among the outgoing invites is enough to name the relay beside the port.
    for (const CollabInviteOut& invite : with_.session.outgoing()) hasRelay |= link.isLinkReady(uuidBytes(invite.id));
    Views rows;
    rows.add(note(hasRelay ? say.listeningOnPortPortAndTheRelay(link.localPort())
                           : say.listeningOnPortPort(link.localPort())));
    if (!link.statusText().isEmpty()) rows.add(note(link.statusText(), appThemeTokensOf(this).colors.error));
    if (link.peers().empty()) rows.add(note(say.waitingForGuests()));
    for (const CollabPeer& peer : link.peers()) rows.add(peerRow(peer));
    return rows;
}

View CollabPanel::peerRow(const CollabPeer& peer) {
    // In microseconds, as the link's clock counts. With a last frame at 10,000,000 the dot stays
    // lit up to 12,999,999 and goes grey at 13,000,000.
    constexpr qint64 kFresh = 3'000'000;
    const CollabMessages say = collabMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    // Read once, so that the dot and the frame rate in this row are judged at the same moment.
    const qint64 now = with_.link.now();
    const bool isMoving = peer.lastFrame && now - *peer.lastFrame < kFresh;
    const bool isOnStage = rigOf(peer.invite);
    // The session knows items for this invite, but the first is no longer on the stage: it was
    // placed and then removed. Such a peer gets no word at all, as "placing" would promise a rig
    // that isn't on its way.
    const bool isRemoved = !isOnStage && !with_.session.itemsOf(peer.invite).empty();
    const CollabPath path = with_.link.pathTo(peer.address);
    // On the local network the name stands alone; the other two ways are spelled out beside it, as
    // they explain a longer round trip.
    const QString name = path == CollabPath::lan      ? peer.name
                         : path == CollabPath::direct ? say.nameDirect(peer.name)
                                                      : say.nameRelay(peer.name);
    View dot = row({.fill = isMoving ? theme.colors.throttleAccent : theme.colors.textSecondary, .radius = 3}, {})
                   .width(6)
                   .height(6);
    // Remains empty when no outgoing invite belongs to the peer, since there is then no session to
    // end from here.
    View end;
    for (const CollabInviteOut& invite : with_.session.outgoing())
        if (invite.id == peer.invite)
            end = view<KIconButton>(
                {.icon = "x",
                 .tooltip = say.endTheSession(),
                 .size = KIconSize::small,
                 .onTap = action([&session = with_.session, id = invite.id] { return session.end(id); })});
    return row({.gap = theme.spacing.sm, .padding = {theme.spacing.sm, 0}, .align = Align::Center},
               {std::move(dot), view<KText>({.text = name}).expand().tooltip(name),
                view<KText>(
                    {.text = statsText(peer.meter.rate(now), peer.roundTrip), .style = &TextStyleSet::bodySecondary}),
                view<KText>({.text = isOnStage   ? trackerMessages().live()
                                     : isRemoved ? QString()
                                                 : say.placing(),
                             .style = &TextStyleSet::bodySecondary,
                             .color = isOnStage ? theme.colors.throttleAccent : QColor()}),
                std::move(end)})
        .height(theme.sizes.row)
        .key(peer.id);
}

Views CollabPanel::guestView() {
    const CollabMessages say = collabMessages();
    const CollabService& link = with_.link;
    // Needs a host to be set, as it is dereferenced unchecked; linkState() comes here only in the
    // guest's role.
    const CollabPath path = link.pathTo(*link.host());
    // Only on the local network is the endpoint the host's own. On a link it merely stands for the
    // relay, so the kind of way is named instead.
    const QString host = path == CollabPath::lan      ? link.host()->endpoint.text()
                         : path == CollabPath::direct ? say.directLower()
                                                      : say.relay();
    Views rows;
    // The rate is that of frames sent, not received. Until the host has answered, there are no
    // figures worth showing, only where the link is trying to connect.
    rows.add(note(link.isHostThere()
                      ? say.streamingToNameRouteFramesFrames(
                            host, statsText(link.sendMeter().rate(link.now()), link.hostRoundTrip()), link.framesSent())
                      : say.connectingToName(host)));
    // The link can have the guest's role without a joined session, and then there is nothing to
    // leave. The id is copied into the action, so the button ends the session it was built for.
    if (const QString joined = with_.session.joined(); !joined.isEmpty()) {
        const double inset = appThemeTokensOf(this).spacing.sm;
        rows.add(row(
            {.padding = {inset, inset}},
            {view<KButton>({.label = hubMessages().leave(),
                            .variant = KButtonVariant::primary,
                            .onTap = action([&session = with_.session, joined] { return session.end(joined); })})}));
    }
    return rows;
}

}  // namespace quillo
