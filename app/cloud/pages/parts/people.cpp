/*
 * Turns people into table entries, search matches and a dialog to choose from. A search text
 * passes through searchedText() first, because personMatches() lowers only the person's side.
 */
#include "app/cloud/pages/parts/people.h"

#include "app/cloud/state/cloud_texts.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/ui/kit/row.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

// An empty handle equals nothing, not even another empty one, so two unknown people never count as
// the same.
bool isSameHandle(const QString& a, const QString& b) { return !a.isEmpty() && a.compare(b, Qt::CaseInsensitive) == 0; }

// A name equal to the handle is dropped: handle "mira" named "Mira B" gives "Mira B" with the note
// "@mira", but named "mira" just "@mira". The handle is the row's key.
KTableEntry personEntry(const PublicUserOut& person, QStringList otherTexts, bool isMe) {
    const QString name = person.displayName.value_or(QString());
    const QString handle = QLatin1Char('@') + person.handle;
    const QString own = isMe ? hubMessages().nameYou(handle) : handle;
    const bool hasName = !name.isEmpty() && name != person.handle;
    KTableEntry entry{.key = person.handle, .texts = {hasName ? name : own}, .note = hasName ? own : QString()};
    entry.texts += otherTexts;
    return entry;
}

bool personMatches(const PublicUserOut& person, const QString& text) {
    if (text.isEmpty()) return true;
    return person.handle.toLower().contains(text) || person.displayName.value_or(QString()).toLower().contains(text);
}

QString searchedText(const QString& typed) { return typed.trimmed().toLower(); }

// A tap on a row answers with that person, and the button cancels without one.
View ChoosePersonDialog::build() {
    const auto personRow = [this](const PublicUserOut& person) {
        return view<KRow>({.title = personText(person), .icon = "user", .onTap = [this, person] { answer(person); }})
            .key(person.handle);
    };
    const auto close = [this] { cancel(); };
    return view<KSheetDialog>(
        {.title = title_,
         .content = scrolling(column({each(people_, personRow)})),
         .actions = {
             view<KButton>({.label = commonMessages().cancel(), .variant = KButtonVariant::subtle, .onTap = close})}});
}

}  // namespace quillo
