/*
 * Shows the error reports that wait for consent, takes an optional note and lets the user send or
 * drop them. The list is taken once, when the dialog is made, so it stays the same across
 * rebuilds. Both buttons hand the decision to the support service and then end the dialog; the
 * sending itself is the service's work.
 */
#include "app/cloud/panels/account/error_report_dialog.h"

#include <algorithm>

#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_area.h"
#include "app/ui/view/boxes.h"

namespace quillo {

ErrorReportDialog::ErrorReportDialog(SupportService& support, QilAccountService& account)
    : support_(support), account_(account), reports_(support.pendingReports()) {}

View ErrorReportDialog::build() {
    constexpr std::size_t kShown = 3;
    const ThemeTokens& theme = appThemeTokensOf(this);
    const AccountMessages say = accountMessages();
    // Signing in or out while the dialog is open rebuilds it, so the line about sending after
    // sign-in comes and goes.
    watch(account_);
    const auto text = [](QString words, NamedStyle style = &TextStyleSet::bodySecondary, int lines = 0) {
        return view<KText>({.text = std::move(words), .style = style, .maxLines = lines});
    };

    Views content;
    content.add(text(say.includesTheErrorAppVersionSystemDetails()));
    // One dump among all the reports is enough for this line, even if its report is not among the
    // three listed below.
    if (std::any_of(reports_.begin(), reports_.end(),
                    [](const ErrorReport& report) { return !report.dumpPath.isEmpty(); }))
        content.add(text(say.includesACrashDumpWhichMayContain()));
    // Only the first line of each error is shown: "Bad file\nwhile loading" becomes "Bad file".
    // The smaller of the two counts keeps the index in range when there are fewer than three.
    for (std::size_t i = 0; i < std::min(kShown, reports_.size()); ++i)
        content.add(text(reports_[i].error.section(QLatin1Char('\n'), 0, 0), &TextStyleSet::smallMuted, 1));
    // Five reports give 5 - 3 = 2 more. The sizes are unsigned, so the subtraction is right only
    // behind this check.
    if (reports_.size() > kShown)
        content.add(text(commonMessages().andCountMoreErrors(reports_.size() - kShown), &TextStyleSet::smallMuted, 1));
    content.add(view<KTextArea>({.text = note_, .hint = say.whatWereYouDoingOptional(), .lines = 3, .maxLength = 2000})
                    .focus(field_));
    if (!account_.isSignedIn()) content.add(text(say.theReportWillBeSentAfterYou()));

    // Without reports there is nothing to consent to, and the button gets no action.
    Callback<void()> send;
    if (!reports_.empty())
        send = [this] {
            // The note is handed over before the dialog ends, as it is held by the dialog itself.
            support_.consentAndSend(note_.text());
            cancel();
        };
    return view<KSheetDialog>({.title = say.sendAnErrorReport(),
                               .content = column({.gap = theme.spacing.sm}, {std::move(content)}),
                               .contentWidth = 440,
                               .actions = {view<KButton>({.label = say.dontSend(),
                                                          .variant = KButtonVariant::subtle,
                                                          .onTap = [this] {
                                                              support_.discardPending();
                                                              cancel();
                                                          }}),
                                           view<KButton>({.label = say.sendReport(), .onTap = std::move(send)})}});
}

}  // namespace quillo
