/*
 * Builds a form with a title field and two choice lists, and answers with the three values
 * together. Typing and choosing both lead to a new build, which shows the members as they stand.
 * Enter in the field and the add button end in the same method, which gives the answer.
 */
#include "app/cloud/pages/sending/add_to_group_dialog.h"

#include "app/cloud/pages/parts/forms.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/ui/kit/choice_rows.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"

namespace quillo {

AddToGroupDialog::AddToGroupDialog(QString groupName, QString title)
    : groupName_(std::move(groupName)), title_(std::move(title)) {}

View AddToGroupDialog::build() {
    watch(title_);
    const HubMessages say = hubMessages();
    const CommonMessages common = commonMessages();
    // The handler writes through a reference into kind_ or access_, so it must be given members of
    // this panel: a local of build would be gone by the time of the tap.
    const auto choose = [this](QString& choice) {
        return [this, &choice](const QString& value) {
            choice = value;
            requestRebuild();
        };
    };
    const auto label = [this](QString text) {
        return formText(this, view<KText>({.text = std::move(text), .style = &TextStyleSet::bodySecondary}));
    };
    // Stays empty while the title is blank, which leaves the add button without an action. Build
    // watches title_, so each edit decides this anew.
    Callback<void()> confirm;
    if (!title_.text().trimmed().isEmpty()) confirm = [this] { add(); };
    return formDialog(
        this,
        {.title = say.addToGroupName(groupName_),
         .content = column(
             {.gap = appThemeTokensOf(this).spacing.sm},
             {view<KTextField>({.text = title_,
                                .hint = common.title(),
                                .framed = true,
                                .onSubmit = [this](const QString&) { add(); }})
                  .focus(field_),
              label(say.what()),
              view<KChoiceList<QString>>({.options = {{QStringLiteral("runtime"), say.theOpenProjectsRuntime()},
                                                      {QStringLiteral("mocap"), say.theOpenProjectsMocapLibrary()}},
                                          .value = kind_,
                                          .onChanged = choose(kind_)}),
              label(say.whoSeesIt()),
              view<KChoiceList<QString>>({.options = {{QStringLiteral("inherit"), say.membersAtTheirLevel()},
                                                      {QStringLiteral("none"), say.hiddenUntilGranted()}},
                                          .value = access_,
                                          .onChanged = choose(access_)})}),
         .contentWidth = 420,
         .actions = {view<KButton>(
                         {.label = common.cancel(), .variant = KButtonVariant::subtle, .onTap = [this] { cancel(); }}),
                     view<KButton>({.label = common.add(), .icon = "plus", .onTap = std::move(confirm)})}});
}

// Enter comes here even when the button has no action, so the blank check is made again. The
// answer carries the trimmed title: " Walk " becomes "Walk", and a title of spaces gives no
// answer.
void AddToGroupDialog::add() {
    const QString title = title_.text().trimmed();
    if (!title.isEmpty()) answer({.kind = kind_, .title = title, .defaultAccess = access_});
}

}  // namespace quillo
