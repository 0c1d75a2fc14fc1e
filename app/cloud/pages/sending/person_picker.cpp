/*
 * Lists the accepted connections and answers with the person behind the tapped row. A build
 * follows each change of the cloud service, and cancelling leaves without a choice.
 */
#include "app/cloud/pages/sending/person_picker.h"

#include "app/cloud/state/cloud_texts.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {

View PersonPicker::build() {
    watch(cloud_);
    const ThemeSpacing& spacing = appThemeTokensOf(this).spacing;
    // Rows are made as they come into sight, after build has returned. This copy keeps their
    // indexes valid even if the connections in the service change meanwhile.
    const auto people = std::make_shared<const std::vector<ConnectionOut>>(cloud_.state().acceptedConnections);
    View content = view<LazyList>(
        {.count = int(people->size()), .rowHeight = appThemeTokensOf(this).sizes.row, .row = [this, people](int index) {
             const ConnectionOut& connection = (*people)[std::size_t(index)];
             // The tap handler holds its own copy of the person, so it depends neither on the row
             // nor on the list.
             View person = view<KRow>({.title = personText(connection.peer),
                                       .icon = "user",
                                       .onTap = [this, peer = connection.peer] { answer(peer); }})
                               .key(connection.id);
             // There is one focus node for the whole list, so just the first row may take it.
             return index == 0 ? std::move(person).focus(first_) : std::move(person);
         }});
    // With no connections there is no row to focus, and a line of text replaces the list.
    if (people->empty())
        content =
            column({.padding = spacing.sm},
                   {view<KText>(
                       {.text = hubMessages().noConnectionsYet(), .style = &TextStyleSet::smallMuted, .maxLines = 0})});
    return view<KSheetDialog>(
        {.title = title_,
         .content = std::move(content),
         .contentHeight = 360,
         .contentPadding = Padding(spacing.lg - spacing.sm, spacing.sm, spacing.lg - spacing.sm, 0),
         .actions = {view<KButton>(
             {.label = commonMessages().cancel(), .variant = KButtonVariant::subtle, .onTap = [this] { cancel(); }})}});
}

Task<std::optional<PublicUserOut>> pickPublicUser(QWidget* owner, QilCloudService& cloud, QString title) {
    return showDialog<PersonPicker>(owner, cloud, std::move(title));
}

}  // namespace quillo
