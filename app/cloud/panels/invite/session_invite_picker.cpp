/*
 * Draws the accepted connections as a searchable list, each with a button to invite or a mark that
 * it was done. The panel itself holds only the search text: people come from the cloud state,
 * invites and errors from the session, and build() works out the rows afresh from them. A press
 * goes through personRow() to the session's invite(), and its outcome comes back as a change of
 * the session.
 */
#include "app/cloud/panels/invite/session_invite_picker.h"

#include "app/base/capitalise.h"
#include "app/cloud/state/cloud_texts.h"
#include "app/l10n/collab_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/row_parts.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

View SessionInvitePicker::build() {
    // All four are watched before the early return below, so that the signed-out note gives way
    // once somebody signs in.
    watch(cloud_);
    watch(cloud_.account());
    watch(session_);
    watch(search_);
    const HubMessages say = hubMessages();
    if (!cloud_.account().isSignedIn()) return note(say.signInToSeeYourConnections());

    // "  Azul " becomes "azul", which is found in "noor azul". An empty query is contained in
    // every text, so it lists everyone.
    const QString query = search_.text().trimmed().toLower();
    const std::set<QString> invited = session_.invitedHandles();
    Views rows;
    for (const ConnectionOut& connection : cloud_.state().acceptedConnections) {
        const PublicUserOut& person = connection.peer;
        const bool isFound =
            person.handle.toLower().contains(query) || person.displayName.value_or(QString()).toLower().contains(query);
        // The invited handles are in lower case, so the handle is lowered for the lookup; "Noor"
        // would miss "noor" and be offered an invite again.
        if (isFound) rows.add(personRow(person, invited.contains(person.handle.toLower())));
    }
    if (rows.empty())
        rows.add(note(cloud_.state().acceptedConnections.empty() ? say.noConnectionsYet()
                                                                 : commonMessages().noMatchesSentence()));
    View error;
    if (const QString text = session_.errorText(); !text.isEmpty())
        error = note(text, appThemeTokensOf(this).colors.error);
    return column({view<KSearchField>({.text = search_, .hint = say.searchYourConnections()}),
                   scrolling(column({std::move(rows)})).expand(), std::move(error)});
}

View SessionInvitePicker::personRow(const PublicUserOut& person, bool isInvited) {
    // This coroutine captures nothing and takes the handle by value: parameters live in its frame,
    // while captures would go with the lambda object, perhaps before invite() is done.
    const auto ask = [](SessionInvitesPort& session, QString handle) -> Task<> { co_await session.invite(handle); };
    Callback<void()> invite;
    // While the session is busy the callback stays empty, so the button is drawn without an
    // action.
    if (!session_.isBusy())
        invite = [this, ask, handle = person.handle] { spawn(ask(session_, handle), "SessionInvitePicker"); };
    View trailing =
        isInvited ? view<KText>({.text = capitalise(collabMessages().invited()), .style = &TextStyleSet::smallMuted})
                  : view<KRowAction>({.label = collabMessages().invite(), .onTap = std::move(invite), .pinned = true});
    // The key ties a row to its person, since positions shift as the search filters.
    return view<KRow>({.title = personText(person), .trailing = {std::move(trailing)}}).key(person.handle);
}

View SessionInvitePicker::note(QString text, QColor color) const {
    const ThemeSpacing& spacing = appThemeTokensOf(this).spacing;
    return column(
        {.padding = {spacing.sm, spacing.xs}},
        {view<KText>({.text = std::move(text), .style = &TextStyleSet::bodySecondary, .color = color, .maxLines = 0})});
}

}  // namespace quillo
