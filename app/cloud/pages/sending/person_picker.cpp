#include "app/cloud/pages/sending/person_picker.h"

#include "app/cloud/state/cloud_texts.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

View PersonPicker::build() {
    watch(cloud_);
    Views rows;
    for (const ConnectionOut& connection : cloud_.state().acceptedConnections)
        rows.add(view<KRow>({.title = personText(connection.peer), .onTap = [this, person = connection.peer] { answer(person); }})
                     .key(connection.id));
    if (rows.empty())
        rows.add(column({.padding = appThemeTokensOf(this).spacing.sm},
                        {view<KText>({.text = hubMessages().noConnectionsYet(), .style = &TextStyleSet::smallMuted, .maxLines = 0})}));
    return view<KSheetDialog>(
        {.title = title_,
         .content = scrolling(column({.padding = {appThemeTokensOf(this).spacing.sm, 0}}, std::move(rows))),
         .contentHeight = 360,
         .contentPadding = Padding(0),
         .actions = {view<KButton>({.label = commonMessages().cancel(), .variant = KButtonVariant::subtle, .onTap = [this] { cancel(); }})}});
}

Task<std::optional<PublicUserOut>> pickPublicUser(QWidget* owner, QilCloudService& cloud, QString title) {
    return showDialog<PersonPicker>(owner, cloud, std::move(title));
}

}  // namespace quillo
