/*
 * Shows one support thread with its reply field, and the form that begins a new thread. Both build
 * their views from the state of the cloud service and from text controllers that belong to the
 * drafts. Sending runs in free coroutines that hold their own copies of the controllers, so it can
 * finish and clear the draft after the panel has gone. A thread is loaded, built and then scrolled
 * to its newest message, and only there is it marked as read. Changes in the cloud and movements
 * of the scroll bar both lead to markRead(), whose flags let one request run at a time.
 */
#include "app/cloud/pages/support/support_threads.h"

#include "app/base/when_done.h"
#include "app/cloud/state/cloud_texts.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/selectable_text.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_area.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

constexpr int kLongestMessage = 5000;

/// As wide as a text is well read, from the left.
View readingWidth(const QWidget* panel, View content) {
    // The content grows up to this limit; in a wider pane the rest of the row stays empty.
    const ThemeTokens& theme = appThemeTokensOf(panel);
    return row({std::move(content).expand().maxWidth(theme.sizes.rackFlex + 4 * theme.spacing.sm)});
}

// An empty text gives an empty view, so callers can place this in a column without a check of
// their own.
View errorText(const QWidget* panel, const QString& text) {
    if (text.isEmpty()) return {};
    return view<KText>({.text = text, .color = appThemeTokensOf(panel).colors.error, .maxLines = 0});
}

// What was sent is no draft any more, also when the artist has left the page meanwhile.

Task<bool> sendReply(QilCloudService& cloud, QString thread, TextController reply) {
    // Kept for the comparison after the wait, as the artist can go on typing meanwhile. If "Hi"
    // was sent and the field now says "Hi again", the field is left alone. The controller is a
    // copy that shares its text with the draft, so clearing it clears the draft.
    const QString text = reply.text();
    const bool isSent = co_await cloud.sendSupportReply(thread, text);
    if (isSent && reply.text() == text) reply.clear();
    co_return isSent;
}

Task<std::optional<SupportThreadOut>> startThread(QilCloudService& cloud, TextController subject, TextController body) {
    const QString text = body.text();
    std::optional<SupportThreadOut> thread = co_await cloud.createSupportThread(subject.text(), text);
    // The body decides for both fields: a failed call, or a body changed during the wait, keeps
    // subject and body as they are.
    if (thread && body.text() == text) {
        subject.clear();
        body.clear();
    }
    co_return thread;
}

}  // namespace

// ---- A thread ----

SupportThreadPanel::SupportThreadPanel(QilCloudService& cloud, QString id, TextController reply)
    : cloud_(cloud), id_(std::move(id)), reply_(std::move(reply)) {
    // A change in the cloud can bring an unread message to a panel that already stands at its end,
    // where no scrolling would report it.
    scope_.listen(cloud_, [this] { markRead(); });
    spawn(load(), "SupportThreadPanel");
}

Task<> SupportThreadPanel::load() {
    const WeakGuard alive = guard_.watch();
    // The flag that guards marking also covers loading, so markRead() does nothing until the
    // messages have been fetched and laid out.
    isReading_ = true;
    co_await cloud_.loadSupportThread(id_);
    // The panel may have been destroyed during the wait; no member may be touched before this
    // check.
    if (!alive) co_return;
    isReading_ = false;
    // Rebuilt at once rather than on request, because showNewest() looks for the scroll area,
    // which build() makes only when the thread is there.
    rebuildNow();
    showNewest();
}

void SupportThreadPanel::showEvent(QShowEvent* event) {
    Panel::showEvent(event);
    // A thread that was loaded while hidden has not been marked, since markRead() refuses an
    // invisible panel; this makes up for it.
    showNewest();
}

/// Stays there while messages come, until the artist scrolls away.
void SupportThreadPanel::showNewest() {
    // The reply field holds a scroll area too, so this relies on the messages standing before it
    // in build().
    const auto* const messages = findChild<QAbstractScrollArea*>();  // the first
    if (!messages) return;  // still loading
    // Connected once for each scroll bar: the pointer becomes null when the bar is destroyed, and
    // the next call then connects to its successor.
    if (!scrollBar_) {
        scrollBar_ = messages->verticalScrollBar();
        // A new message moves the end but not the position. At 500 of 500, an end that grows to
        // 620 takes the view to 620; a reader who had scrolled up to 200 stays there.
        connect(scrollBar_, &QScrollBar::rangeChanged, this, [this](int, int end) {
            if (isAtNewest_) scrollBar_->setValue(end);
        });
        connect(scrollBar_, &QScrollBar::valueChanged, this, [this](int value) {
            isAtNewest_ = value == scrollBar_->maximum();
            markRead();
        });
    }
    // Set by hand because a scroll bar reports no change when it already has the value, as when
    // all messages fit and its maximum is 0. For the same reason markRead() is called below.
    isAtNewest_ = true;
    scrollBar_->setValue(scrollBar_->maximum());
    markRead();
}

void SupportThreadPanel::markRead() {
    if (!isVisible() || !scrollBar_ || !isAtNewest_) return;
    const auto& threads = cloud_.state().openThreads;
    const auto thread = threads.find(id_);
    if (isReading_ || hasFailed_ || thread == threads.end() || thread->second.unread == 0) return;
    // Set before the task starts, so that changes the request causes in the cloud, which call
    // markRead() again, do not start a second one.
    isReading_ = true;
    spawn(read(), "SupportThreadPanel");
}

Task<> SupportThreadPanel::read() {
    const WeakGuard alive = guard_.watch();
    co_await cloud_.markSupportThreadRead(id_);
    if (!alive) co_return;
    // Looked up again, since the threads may have changed during the wait and an earlier iterator
    // could be invalid.
    const auto& threads = cloud_.state().openThreads;
    const auto thread = threads.find(id_);
    // The listener calls markRead() at each change in the cloud, so a refused request could
    // otherwise repeat itself without end.
    hasFailed_ = thread != threads.end() && thread->second.unread > 0;  // not over and over
    isReading_ = false;
}

View SupportThreadPanel::build() {
    watch(cloud_);
    const ThemeTokens& theme = appThemeTokensOf(this);
    const double inset = theme.spacing.sm;
    const auto& threads = cloud_.state().openThreads;
    const auto found = threads.find(id_);
    // Without the thread there is no scroll area either, which showNewest() takes as a sign to
    // wait.
    if (found == threads.end())
        return column(
            {.gap = inset, .padding = 2 * inset, .align = Align::Center},
            {view<KBusyIndicator>({.label = commonMessages().loading()}), errorText(this, cloud_.lastError())});
    const SupportThreadOut& thread = found->second;
    View messages = scrolling(readingWidth(
        this, column({.gap = inset, .padding = 2 * inset},
                     {view<KText>({.text = thread.subject.isEmpty() ? hubMessages().noSubject() : thread.subject,
                                   .style = &TextStyleSet::titleBold}),
                      each(thread.messages, [this](const SupportMessageOut& message) {
                          return messageCard(message).key(message.id);
                      })})));
    return column(
        {std::move(messages).expand(), column({.fill = theme.colors.borderSubtle}, {}).height(1), replyArea()});
}

View SupportThreadPanel::messageCard(const SupportMessageOut& message) const {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QString author = message.fromStaff ? hubMessages().quilloSupport() : commonMessages().you();
    return column({.gap = theme.spacing.xs,
                   .padding = {theme.spacing.md, theme.spacing.sm},
                   .border = theme.colors.borderSubtle,
                   .radius = theme.sizes.controlRadius},
                  {view<KText>({.text = commonMessages().firstSecondText(author, formatDateTime(message.createdAt)),
                                .style = &TextStyleSet::smallMuted}),
                   view<KSelectableText>({.text = message.body, .style = &TextStyleSet::bodySecondary})});
}

View SupportThreadPanel::replyArea() {
    // Each change of the text rebuilds the area, so the button gains or loses its action as the
    // artist types.
    watch(reply_);
    const ThemeTokens& theme = appThemeTokensOf(this);
    const double inset = theme.spacing.sm;
    const auto submit = [this] { send(); };
    // With nothing but blanks in the field the button gets no action. The text area submits
    // regardless, so the method send() checks the text once more.
    Callback<void()> send;
    if (!reply_.text().trimmed().isEmpty()) send = submit;
    return readingWidth(
        this,
        column({.gap = inset, .padding = 2 * inset},
               {row({.gap = inset, .align = Align::End},
                    {view<KTextArea>({.text = reply_,
                                      .hint = hubMessages().writeAMessage(),
                                      .lines = 3,
                                      .maxLength = kLongestMessage,
                                      .onSubmit = submit})
                         .expand(),
                     view<KButton>({.label = commonMessages().send(), .busy = isSending_, .onTap = std::move(send)})}),
                errorText(this, cloud_.lastError())}));
}

void SupportThreadPanel::send() {
    if (isSending_ || reply_.text().trimmed().isEmpty()) return;
    isSending_ = true;
    requestRebuild();
    // What needs the panel is in the callback, tied to it by guard_; clearing the draft is left to
    // sendReply(), which needs no panel.
    whenDone(guard_, sendReply(cloud_, id_, reply_), "SupportThreadPanel", [this](bool isSent) {
        isSending_ = false;
        // The sent message must be laid out before showNewest() asks for the maximum, or the view
        // would stop short of it.
        rebuildNow();
        if (isSent) showNewest();
    });
}

// ---- A new thread ----

View NewSupportThreadForm::build() {
    watch(cloud_);
    watch(subject_);
    watch(body_);
    const ThemeTokens& theme = appThemeTokensOf(this);
    const double inset = theme.spacing.sm;
    const auto submit = [this] { send(); };
    Callback<void()> send;
    if (!body_.text().trimmed().isEmpty()) send = submit;
    // The last error belongs to the whole cloud service, so it is shown only after this form's own
    // attempt has failed, not when other work left one behind.
    return column({readingWidth(
        this,
        column({.gap = inset, .padding = 2 * inset},
               {view<KText>({.text = hubMessages().newMessage(), .style = &TextStyleSet::titleBold}),
                view<KTextField>({.text = subject_, .hint = accountMessages().subjectOptional(), .hairline = true})
                    .focus(subjectField_),
                view<KTextArea>({.text = body_,
                                 .hint = hubMessages().writeAMessage(),
                                 .lines = 8,
                                 .maxLength = kLongestMessage,
                                 .onSubmit = submit}),
                errorText(this, hasFailed_ ? cloud_.lastError() : QString()),
                row({spring(),
                     view<KButton>(
                         {.label = commonMessages().send(), .busy = isSending_, .onTap = std::move(send)})})}))});
}

void NewSupportThreadForm::send() {
    if (isSending_ || body_.text().trimmed().isEmpty()) return;
    isSending_ = true;
    requestRebuild();
    whenDone(guard_, startThread(cloud_, subject_, body_), "NewSupportThreadForm",
             [this](const std::optional<SupportThreadOut>& thread) {
                 // No thread means that the call failed; the texts are then still in the fields
                 // for another try. The callback created_ comes last, so nothing here touches the
                 // form after its owner has been told.
                 isSending_ = false;
                 hasFailed_ = !thread;
                 requestRebuild();
                 if (thread) created_(thread->id);
             });
}

}  // namespace quillo
