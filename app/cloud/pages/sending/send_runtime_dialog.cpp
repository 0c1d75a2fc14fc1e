/*
 * Asks for a title and, for somebody else, a message, then sends the open project through the
 * transfers service. Build draws whatever title_, isSending_ and error_ say, and send() moves them
 * from idle to sending and on to closed or failed. A failure keeps the dialog open with its texts,
 * so the artist can try again.
 */
#include "app/cloud/pages/sending/send_runtime_dialog.h"

#include "app/cloud/client/cloud_error_text.h"
#include "app/cloud/pages/parts/forms.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"

namespace quillo {

SendRuntimeDialog::SendRuntimeDialog(const Inputs& inputs, QString handle, bool isToSelf, QString title)
    : with_(inputs), handle_(std::move(handle)), isToSelf_(isToSelf), title_(std::move(title)) {}

View SendRuntimeDialog::build() {
    watch(title_);
    const HubMessages say = hubMessages();
    const CommonMessages common = commonMessages();
    // The front document is looked up on each build and again in send(), since the project can be
    // closed while the dialog is open.
    const bool hasProject = with_.documents.front();
    const auto label = [this](QString text) {
        return formText(this, view<KText>({.text = std::move(text), .style = &TextStyleSet::bodySecondary}));
    };
    // The field offers this even when the button has no action, so send() checks the conditions
    // itself.
    const Callback<void(QString)> submit = [this](const QString&) { spawn(send(), "SendRuntimeDialog"); };

    Views content;
    const QString explanation = !hasProject ? say.openAProjectToSendItsRuntime()
                                : isToSelf_ ? say.exportsTheOpenProjectToYourAccount()
                                            : say.exportsTheOpenProjectAndSendsIt();
    content.add(
        formText(this, view<KText>({.text = explanation, .style = &TextStyleSet::bodySecondary, .maxLines = 0})));
    content.add(label(common.title()));
    content.add(
        view<KTextField>({.text = title_, .label = common.title(), .framed = true, .onSubmit = submit}).focus(field_));
    // A runtime for the artist's own account has no reader, so the message field and the note on
    // what the recipient gets are left out.
    if (!isToSelf_) {
        content.add(label(common.messageOptional()));
        content.add(view<KTextField>(
            {.text = message_, .label = common.messageOptional(), .framed = true, .onSubmit = submit}));
        content.add(label(common.kind()));
        content.add(formText(this, view<KText>({.text = say.openPlainFileTheirsToKeep()})));
    }
    if (!error_.isEmpty())
        content.add(formText(this, view<KText>({.text = error_,
                                                .style = &TextStyleSet::smallMuted,
                                                .color = appThemeTokensOf(this).colors.error,
                                                .maxLines = 0})));

    Callback<void()> cancelSending, startSending;
    // While a transfer runs the cancel button has no action, so the dialog isn't cancelled from
    // here halfway through.
    if (!isSending_) cancelSending = [this] { cancel(); };
    if (hasProject && !title_.text().trimmed().isEmpty()) startSending = [this] { spawn(send(), "SendRuntimeDialog"); };
    return formDialog(this, {.title = isToSelf_ ? say.uploadRuntimeToYourAccount() : say.sendRuntimeToHandle(handle_),
                             .content = column({.gap = appThemeTokensOf(this).spacing.sm}, std::move(content)),
                             .contentWidth = 420,
                             .actions = {view<KButton>({.label = common.cancel(),
                                                        .variant = KButtonVariant::subtle,
                                                        .onTap = std::move(cancelSending)}),
                                         view<KButton>({.label = isToSelf_ ? common.upload() : common.send(),
                                                        .icon = isToSelf_ ? Icon("upload") : Icon("send"),
                                                        .busy = isSending_,
                                                        .onTap = std::move(startSending)})}});
}

// Does nothing while an earlier call is still waiting, so Enter pressed twice sends once. It also
// needs an open project and a title that isn't blank.
Task<> SendRuntimeDialog::send() {
    if (isSending_ || !with_.documents.front() || title_.text().trimmed().isEmpty()) co_return;
    // Taken before the wait: the dialog can be destroyed while the transfer runs, and after that
    // no member may be touched.
    const WeakGuard alive = guard_.watch();
    isSending_ = true;
    error_.clear();
    requestRebuild();
    // The result goes into a local of the coroutine, which still exists if the dialog doesn't.
    // Writing to error_ inside the try block would come before the check of the guard.
    QString error;
    const CloudTransfers::Message message{.title = title_.text(), .text = message_.text()};
    try {
        error = co_await with_.transfers.sendOpenRuntime(handle_, message);
    } catch (...) {
        // An exception becomes a text as well, so a single test for an empty text tells success
        // from both kinds of failure.
        error = cloudErrorText();
    }
    if (!alive) co_return;
    isSending_ = false;
    error_ = error;
    requestRebuild();
    // Closing comes last, after the state is settled; with an error text the dialog stays and
    // shows it.
    if (error.isEmpty()) closeDialog();
}

}  // namespace quillo
