/*
 * Checks for a new version as soon as the dialog is made, and offers to install or download it.
 * The check fills result_, and install() keeps isInstalling_, progress_ and failure_ up to date.
 * build() turns these into text, progress and buttons, so a change to them is followed by
 * requestRebuild().
 */
#include "app/updates/panels/update_dialog.h"

#include "app/base/guarded.h"
#include "app/base/when_done.h"
#include "app/cloud/account/web_links.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

UpdateDialog::UpdateDialog(UpdateService& updates) : updates_(updates) {
    whenDone(guard_, updates_.checkForUpdate(), "UpdateDialog", [this](UpdateCheckResult result) {
        result_ = std::move(result);
        requestRebuild();
    });
}

View UpdateDialog::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const SettingsMessages say = settingsMessages();
    // Until the check has answered, result_ is empty and both flags are false, which leaves the
    // status text and the close button.
    const bool isAvailable = result_ && result_->updateAvailable();
    const bool installsHere = result_ && result_->canInstallInPlace() && updates_.hasInstaller();

    Views content;
    content.add(view<KText>({.text = statusText(), .style = &TextStyleSet::bodySecondary, .maxLines = 0}));
    // The hash is for those who download the setup by hand. when() calls the lambda only if the
    // condition holds, so the hash can be read there without another test.
    content.add(when(isAvailable && !installsHere && result_->setupSha256 && !result_->setupSha256->isEmpty(), [&] {
        return view<KText>(
            {.text = say.sha256Hash(*result_->setupSha256), .style = &TextStyleSet::smallMuted, .maxLines = 0});
    }));
    content.add(column({.gap = theme.spacing.sm}, {progressRows()}));
    content.add(when(!failure_.isEmpty(),
                     [&] { return view<KText>({.text = failure_, .color = theme.colors.error, .maxLines = 0}); }));

    Views actions;
    // These buttons come and go with the result; the label as key keeps each control with its own
    // button.
    const auto offer = [&](const QString& label, std::function<void()> onTap) {
        actions.add(
            view<KButton>({.label = label, .variant = KButtonVariant::subtle, .onTap = std::move(onTap)}).key(label));
    };
    if (installsHere)
        actions.add(view<KButton>(
            {.label = say.installAndRestart(), .icon = "download", .busy = isInstalling_, .onTap = [this] {
                 spawn(install(), "UpdateDialog");
             }}));
    else if (isAvailable && result_->setupUrl)
        actions.add(view<KButton>(
            {.label = commonMessages().download(), .icon = "download", .onTap = [this] { open(*result_->setupUrl); }}));
    if (result_ && result_->notesUrl) offer(say.whatsNew(), [this] { open(*result_->notesUrl); });
    if (result_ && result_->error) offer(say.downloadsPage(), [this] { open(updates_.host().toString()); });
    offer(commonMessages().close(), [this] { cancel(); });
    return view<KSheetDialog>({.title = say.updateTitle(),
                               .content = column({.gap = theme.spacing.sm}, {std::move(content)}),
                               .actions = std::move(actions)});
}

QString UpdateDialog::statusText() const {
    const SettingsMessages say = settingsMessages();
    if (!result_) return commonMessages().checking();
    if (result_->error) return *result_->error;
    return result_->updateAvailable() ? say.newVersionIsAvailable(*result_->latestVersion)
                                      : say.youHaveTheLatestVersion();
}

Views UpdateDialog::progressRows() const {
    Views rows;
    if (!progress_) return rows;
    const auto [received, total] = *progress_;
    // Without a known total there is no fraction to show, and dividing by 0 is avoided; the busy
    // indicator stands in.
    const bool isKnown = total >= 1;
    rows.add(isKnown ? view<KProgressStrip>(
                           {.fraction = double(received) / double(total), .label = settingsMessages().updateTitle()})
                           .height(2)
                     : view<KBusyIndicator>());
    // Bytes to megabytes of 1024 * 1024 with one decimal: 5242880 gives 5.0.
    const auto megabytes = [](qint64 bytes) { return QString::number(double(bytes) / 1048576, 'f', 1); };
    // Once all bytes of a known total are in, the text changes from downloading to installing.
    const QString text = received < total || !isKnown
                             ? settingsMessages().downloadingReceivedOfTotalMb(megabytes(received), megabytes(total))
                             : settingsMessages().installingTheAppRestartsByItself();
    rows.add(view<KText>({.text = text, .style = &TextStyleSet::smallMuted}));
    return rows;
}

void UpdateDialog::open(const QString& address) const { openUrlInBrowser(QUrl(address, QUrl::StrictMode)); }

Task<> UpdateDialog::install() {
    // A second tap during an install ends here, as does a result without a package.
    if (isInstalling_ || !result_ || !result_->package) co_return;
    // The dialog may be gone when the coroutine goes on. This lives in the coroutine and is copied
    // into the progress callback, so both can ask before they touch a member.
    const WeakGuard alive = guard_.watch();
    isInstalling_ = true;
    failure_.clear();
    // Shows 0 of the full size at once, before the first progress call arrives.
    progress_ = {0, result_->package->sizeBytes};
    requestRebuild();
    const UpdateService::Progress progress = [this, alive](qint64 received, qint64 total) {
        if (!alive) return;
        progress_ = {received, total};
        requestRebuild();
    };
    // Kept out of failure_ until alive has been checked, because the handlers also run after the
    // wait.
    QString failure;
    try {
        co_await updates_.install(*result_, progress);
    } catch (const UpdateError& error) {
        failure = QString::fromUtf8(error.what());
    } catch (...) {
        failure = errorText(std::current_exception());
    }
    if (!alive) co_return;
    isInstalling_ = false;
    // Takes the progress rows away, whether the install failed or not; failure_ stays empty if
    // nothing was thrown.
    progress_.reset();
    failure_ = failure;
    requestRebuild();
}

}  // namespace quillo
