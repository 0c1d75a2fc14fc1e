/*
 * Shows support threads, polls and announcements as one list with the newest first, and the chosen
 * one beside it or, on a narrow page, in its place. The list is put together from the services on
 * each build. What is chosen is a string key in the selection: a tap, a newly created thread or
 * the back button sets it, and the next build turns it into a panel. Data is fetched when the page
 * is shown and when the sign-in changes while it is visible.
 */
#include "app/cloud/pages/support/support_page.h"

#include <algorithm>

#include "app/base/when_done.h"
#include "app/cloud/account/web_links.h"
#include "app/cloud/pages/frame/cloud_page.h"
#include "app/cloud/pages/support/poll_card.h"
#include "app/cloud/pages/support/support_threads.h"
#include "app/cloud/state/cloud_texts.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/selectable_text.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/lazy_list.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

constexpr int kNarrowWidth = 640;
constexpr double kListWidth = 300;
const QString kNewKey = QStringLiteral("new");

}  // namespace

// Only a new sign-in number leads to a fetch here, not other news from the account. A hidden page
// can skip it, because showEvent fetches when the page is next shown.
SupportPage::SupportPage(Inputs inputs) : with_(std::move(inputs)) {
    scope_.listen(with_.cloud.account(), [this] {
        if (isVisible() && signIn_ != with_.cloud.account().signInNumber()) spawn(refresh(), "SupportPage");
    });
}

void SupportPage::showEvent(QShowEvent* event) {
    Panel::showEvent(event);
    spawn(refresh(), "SupportPage");
}

// Build notes which layout it made, so a rebuild is needed only when the width crosses the limit:
// going from 700 to 650 does nothing, going on to 639 does.
void SupportPage::resizeEvent(QResizeEvent* event) {
    Panel::resizeEvent(event);
    if (isNarrow() != wasNarrow_) requestRebuild();
}

// Signed out, this notes the sign-in number and fetches nothing. Otherwise it waits for the
// threads, and the page may be gone by then, hence the guard.
Task<> SupportPage::refresh(CloudCall how) {
    const WeakGuard alive = guard_.watch();
    const int signIn = with_.cloud.account().signInNumber();
    // Loading starts with a new sign-in. Fetching again for the same one leaves the flag as it
    // was, so an empty list that has been loaded doesn't turn back into a busy sign.
    isLoading_ = isLoading_ || signIn_ != signIn;
    // Noted before the wait, so that news from the account during the fetch doesn't start another
    // for the same sign-in.
    signIn_ = signIn;
    if (!with_.cloud.account().isSignedIn()) co_return;
    // Runs beside the threads and isn't waited for. The callback has nothing to do, since build
    // watches the service and shows the polls when they arrive.
    whenDone(guard_, with_.cloud.refreshPolls(how), "SupportPage", [](bool) {});
    co_await with_.cloud.refreshSupportThreads(how);
    if (!alive) co_return;
    isLoading_ = false;
    requestRebuild();
}

bool SupportPage::isNarrow() const { return width() < kNarrowWidth; }

std::vector<SupportPage::Item> SupportPage::items() const {
    const HubMessages say = hubMessages();
    std::vector<Item> items;
    for (const SupportThreadSummaryOut& thread : with_.cloud.state().supportThreads) {
        const Icon icon = thread.kind == QLatin1String("feedback") ? Icon("lightbulb")
                          : thread.kind == QLatin1String("error")  ? Icon("circle-alert")
                                                                   : Icon("mail");
        // The prefix keeps a thread and a poll with equal ids apart, and errorText() and
        // detailPane() tell the kind of an item by it.
        items.push_back({.key = QStringLiteral("thread:") + thread.id,
                         .id = thread.id,
                         .icon = icon,
                         .title = thread.subject.isEmpty() ? say.noSubject() : thread.subject,
                         .subtitle = thread.lastFromStaff ? say.quilloSupportMessage(thread.preview) : thread.preview,
                         .time = thread.lastMessageAt,
                         .count = int(thread.unread)});
    }
    for (const PollOut& poll : with_.cloud.state().polls) {
        // A poll without a vote counts as one, in the place where a thread has its number of
        // unread messages.
        items.push_back({.key = QStringLiteral("poll:") + poll.id,
                         .id = poll.id,
                         .icon = "vote",
                         .title = poll.question,
                         .subtitle = poll.myVote ? say.answered() : timeLeftText(poll.endsAt),
                         .time = poll.startsAt,
                         .count = poll.myVote ? 0 : 1});
    }
    for (const AnnouncementOut& news : with_.announcements.announcements()) {
        // An announcement is listed under the first line of its body; the whole body is shown once
        // it is chosen.
        items.push_back({.key = QStringLiteral("announcement:") + news.id,
                         .id = news.id,
                         .icon = "megaphone",
                         .title = news.body.section(QLatin1Char('\n'), 0, 0),
                         .subtitle = accountMessages().announcement(),
                         .time = news.startsAt});
    }
    // Items of the same time keep the order in which they were added: threads, then polls, then
    // announcements. An unstable sort could swap them from one build to the next.
    std::stable_sort(items.begin(), items.end(), [](const Item& a, const Item& b) { return a.time > b.time; });
    return items;
}

// The form is made with subjectField_, so the focus asked for here is meant for its subject,
// although the form appears only with the build that follows the selection.
void SupportPage::writeNewMessage() {
    with_.selection.set(kNewKey);
    subjectField_.request();
}

// ---- What it shows ----

View SupportPage::build() {
    watch(with_.cloud);
    watch(with_.cloud.account());
    watch(with_.announcements);
    watch(with_.selection);
    // Has to be noted on each build, as resizeEvent compares the new width with it.
    wasNarrow_ = isNarrow();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const std::vector<Item> items = this->items();
    // A narrow page has room for one pane: the list while nothing is chosen, otherwise the detail
    // with a way back that clears the selection.
    if (wasNarrow_ && with_.selection.value().isEmpty())
        return column({listPane(items).expand(), errorLine()}).key(QStringLiteral("list"));
    if (wasNarrow_) {
        const auto back = [this] { with_.selection.set({}); };
        return column({column({.padding = theme.spacing.sm}, {view<KButton>({.label = hubMessages().messages(),
                                                                             .icon = "arrow-left",
                                                                             .variant = KButtonVariant::subtle,
                                                                             .onTap = back})}),
                       detailPane(items).expand()})
            .key(QStringLiteral("detail"));
    }
    View panes = row({listPane(items).width(kListWidth), column({.fill = theme.colors.borderSubtle}, {}).width(1),
                      detailPane(items).expand()});
    return column({std::move(panes).expand(), errorLine()}).key(QStringLiteral("both"));
}

/// Messages and polls show it themselves.
QString SupportPage::errorText() const {
    // The new message form counts as well. With an announcement or nothing chosen, no panel shows
    // the error, so the page does.
    const QString& chosen = with_.selection.value();
    const bool isShownBeside =
        chosen == kNewKey || chosen.startsWith(QLatin1String("thread:")) || chosen.startsWith(QLatin1String("poll:"));
    return with_.cloud.account().isSignedIn() && !isShownBeside ? with_.cloud.lastError() : QString();
}

View SupportPage::errorLine() {
    return pageErrorLine(this, errorText(), [this] { spawn(refresh(CloudCall::shown), "SupportPage"); });
}

View SupportPage::listPane(const std::vector<Item>& items) {
    const double inset = appThemeTokensOf(this).spacing.sm;
    const HubMessages say = hubMessages();
    const bool isSignedIn = with_.cloud.account().isSignedIn();
    KButton::Props button{.label = say.newMessage(), .icon = "square-pen", .onTap = [this] { writeNewMessage(); }};
    // The same button offers signing in when nobody is signed in, as a new message needs an
    // account.
    if (!isSignedIn)
        button = {.label = accountMessages().signInDots(), .icon = "log-in", .onTap = [this] { with_.signIn(); }};
    const auto itemRow = [this](const Item& item) {
        Views trailing;
        trailing.add(pageCount(this, item.count));
        return view<KRow>({.title = item.title,
                           .subtitle = item.subtitle,
                           .icon = item.icon,
                           .trailing = std::move(trailing),
                           .density = KRowDensity::spacious,
                           .selected = with_.selection.value() == item.key,
                           .onTap = [this, key = item.key] { with_.selection.set(key); }})
            .key(item.key);
    };
    // The rows are made after this call, when the caller's list is gone, so they share a copy.
    // itemRow is captured by value for the same reason.
    const auto shown = std::make_shared<const std::vector<Item>>(items);
    View list = view<LazyList>({.count = int(items.size()),
                                .rowHeight = appThemeTokensOf(this).sizes.rowSpacious,
                                .row = [shown, itemRow](int index) { return itemRow((*shown)[std::size_t(index)]); }});
    // An empty list has four reasons: still loading, signed out, failed or truly without messages.
    // After a failure the text stays empty if the error line below already tells of it.
    if (items.empty() && isSignedIn && isLoading_)
        list = column({.padding = {2 * inset, 0}, .align = Align::Start},
                      {view<KBusyIndicator>({.label = commonMessages().loading()})});
    else if (items.empty())
        list = column({.padding = {2 * inset, 0}}, {view<KText>({.text = !isSignedIn ? say.signInToViewMessages()
                                                                         : errorText().isEmpty() ? say.noMessages()
                                                                                                 : QString(),
                                                                 .style = &TextStyleSet::smallMuted,
                                                                 .maxLines = 0})});
    return column(
        {.gap = inset},
        {row({.gap = inset, .padding = {2 * inset, 2 * inset, 2 * inset, 0}, .align = Align::Center},
             {when(with_.hasTitle,
                   [&] { return view<KText>({.text = say.support(), .style = &TextStyleSet::dialogTitle}).expand(); }),
              view<KButton>(std::move(button))}),
         std::move(list).expand()});
}

View SupportPage::detailPane(const std::vector<Item>& items) {
    // If the artist signs out while writing, the key matches no item and the empty state below
    // takes the place of the form.
    if (with_.selection.value() == kNewKey && with_.cloud.account().isSignedIn()) {
        // Builds the same key as items() does, so the new thread opens as soon as the service
        // lists it; until then the lookup below finds nothing.
        const auto created = [this](const QString& id) { with_.selection.set(QStringLiteral("thread:") + id); };
        const auto form = [this, created] {
            return std::make_unique<NewSupportThreadForm>(with_.cloud, with_.drafts, subjectField_, created);
        };
        return column({widget<NewSupportThreadForm>(form).expand()}).key(kNewKey);
    }
    const auto item = std::find_if(items.begin(), items.end(),
                                   [this](const Item& one) { return one.key == with_.selection.value(); });
    // Also the case when the chosen item has disappeared from the list, since the selection keeps
    // its key.
    if (item == items.end())
        return column({.pack = Align::Center},
                      {view<KEmptyState>({.icon = "mail", .message = hubMessages().chooseAMessageOnTheLeft()})})
            .key(QStringLiteral("none"));
    // Copied, because the factories below capture it and the items belong to the running build.
    const QString id = item->id;
    View detail;
    if (item->key.startsWith(QLatin1String("thread:")))
        detail = widget<SupportThreadPanel>(
            [this, id] { return std::make_unique<SupportThreadPanel>(with_.cloud, id, with_.drafts.reply(id)); });
    else if (item->key.startsWith(QLatin1String("poll:")))
        detail = widget<PollCard>([this, id] { return std::make_unique<PollCard>(with_.cloud, id); });
    else detail = announcementView(id);
    // A panel is given its id when it is made, so the key must differ between items; otherwise the
    // card of one poll could be kept for another.
    return column({std::move(detail).key(item->key).expand()}).key(item->key);
}

View SupportPage::announcementView(const QString& id) {
    const double inset = appThemeTokensOf(this).spacing.sm;
    for (const AnnouncementOut& news : with_.announcements.announcements()) {
        if (news.id != id) continue;
        // Strict parsing turns malformed links into invalid ones. Only web links get a button: a
        // mailto link, though valid, has none.
        const QUrl link(news.linkUrl, QUrl::StrictMode);
        const bool hasLink =
            link.isValid() && (link.scheme() == QLatin1String("https") || link.scheme() == QLatin1String("http"));
        return scrolling(column({.gap = inset, .padding = 2 * inset},
                                {view<KText>(
                                     {.text = formatDateTime(news.startsAt), .style = &TextStyleSet::smallMuted}),
                                 view<KSelectableText>({.text = news.body, .style = &TextStyleSet::bodySecondary})
                                     .maxWidth(appThemeTokensOf(this).sizes.rackFlex),
                                 when(hasLink, [&] {
                                     // The handler holds a copy of the link, as the announcement
                                     // may be replaced before the tap.
                                     return view<KButton>({.label = commonMessages().openInBrowser(),
                                                           .icon = "external-link",
                                                           .variant = KButtonVariant::subtle,
                                                           .onTap = [link] { openUrlInBrowser(link); }});
                                 })}));
    }
    return {};
}

}  // namespace quillo
