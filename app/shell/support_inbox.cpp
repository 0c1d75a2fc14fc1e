/*
 * Counts what waits for the user, shows the number beside a mail button and opens the support page
 * in a dialog. The button watches the cloud service, so a change there builds it again with a new
 * count. A tap opens the dialog without a selection, while other callers can name a thread or a
 * poll. Button and dialog keep the service locator by reference, so it must outlive both.
 */
#include "app/shell/support_inbox.h"

#include "app/cloud/pages/support/support_page.h"
#include "app/cloud/panels/account/sign_in_dialog.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/shell/service_locator.h"
#include "app/ui/kit/dialog.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

/// What waits for the user: unread messages, and polls that can still be answered.
int waitingCount(const QilCloudService& cloud) {
    // Sums in 64 bits and narrows at the end. A poll adds 1 if it has no vote of the user and ends
    // later than now: threads with 2 and 0 unread messages, one open poll without a vote and one
    // already answered make 3. The time is read at each call, so a poll that has run out drops
    // from the count at the next build.
    qint64 count = 0;
    for (const SupportThreadSummaryOut& thread : cloud.state().supportThreads) count += thread.unread;
    const QDateTime now = QDateTime::currentDateTimeUtc();
    for (const PollOut& poll : cloud.state().polls) count += !poll.myVote && poll.endsAt > now;
    return int(count);
}

class InboxButton final : public Panel {
public:
    explicit InboxButton(ServiceLocator& services) : services_(services) {}

protected:
    View build() override {
        const int count = waitingCount(watch(services_.get<QilCloudService>()));
        const ThemeColors& colors = appThemeTokensOf(this).colors;
        const QColor color = count > 0 ? colors.textPrimary : colors.textMuted;
        return row({.gap = 2}, {view<KIconButton>({.icon = "mail",
                                                   .tooltip = hubMessages().messages(),
                                                   .color = color,
                                                   .onTap = [this] { showInboxDialog(services_); }}),
                                when(count > 0, [&] {
                                    return view<KText>(
                                        {.text = QString::number(count), .style = &TextStyleSet::smallMuted, .color = color});
                                })});
    }

private:
    ServiceLocator& services_;
};

class InboxDialog final : public DialogPanel {
public:
    InboxDialog(ServiceLocator& services, QString selection) : services_(services) { selection_.set(std::move(selection)); }

protected:
    View build() override {
        // The page takes what the window leaves, up to a limit: a window of 800 by 700 gives 704
        // by 480, one of 1200 by 1000 gives 960 by 620. The lower bound of 0 keeps a very small
        // window from producing a negative size.
        const QSize room = window()->size();
        // A function that makes the page, handed to widget() below. It captures the dialog, over
        // which signing in opens a further one.
        const auto page = [this] {
            return std::make_unique<SupportPage>(
                SupportPage::Inputs{.cloud = services_.get<QilCloudService>(),
                                    .announcements = services_.get<AnnouncementService>(),
                                    .selection = selection_,
                                    .drafts = services_.get<SupportDrafts>(),
                                    .signIn = [this] { openDialog<SignInDialog>(this, services_.get<QilAccountService>()); },
                                    .hasTitle = false});
        };
        return view<KSheetDialog>({.title = hubMessages().messages(),
                                   .content = widget<SupportPage>(page),
                                   .contentWidth = double(std::clamp(room.width() - 96, 0, 960)),
                                   .contentHeight = double(std::clamp(room.height() - 220, 0, 620)),
                                   .contentPadding = Padding(),
                                   .actions = {view<KButton>({.label = commonMessages().close(), .onTap = [this] { cancel(); }})
                                                   .focus(close_)}});
    }

private:
    ServiceLocator& services_;
    SupportSelection selection_;
    // Bound to the Close button in build(), so that the keyboard focus starts there when the
    // dialog opens.
    FocusNode close_ = focusAtOnce();
};

}  // namespace

View inboxButton(ServiceLocator& services) {
    return widget<InboxButton>([&services] { return std::make_unique<InboxButton>(services); });
}

void showInboxDialog(ServiceLocator& services, const QString& selection) {
    // Callers pass a bare thread id, while the page's selection carries a prefix: "42" becomes
    // "thread:42", "poll:7" stays as it is, and an empty selection stays empty instead of becoming
    // a prefix without an id.
    const bool isThread = !selection.isEmpty() && !selection.startsWith(QLatin1String("poll:"));
    openDialog<InboxDialog>(nullptr, services, isThread ? QStringLiteral("thread:") + selection : selection);
}

}  // namespace quillo
