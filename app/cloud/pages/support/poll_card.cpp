/*
 * Shows one poll, found by its id in the cloud state, and sends the artist's answer. Ticks and
 * taps go into chosen_, where the empty string stands for the free answer whose words are in
 * other_. Each change clears the note that the answer was saved and asks for a new build, which
 * also decides whether sending is possible. A timer rebuilds the card so that the time left stays
 * current until the poll ends.
 */
#include "app/cloud/pages/support/poll_card.h"

#include <algorithm>

#include "app/base/when_done.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/choice_rows.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

// Each unit is cut down to whole numbers: 2820 minutes, or 47 hours, give 1 day, and 119 minutes
// give 1 hour. The last 59 seconds come to 0 minutes and are shown as 1, since the poll is still
// open.
QString timeLeftText(const QDateTime& end) {
    const HubMessages say = hubMessages();
    const qint64 minutes = QDateTime::currentDateTimeUtc().msecsTo(end) / 60'000;
    if (end <= QDateTime::currentDateTimeUtc()) return say.thisPollHasClosed();
    if (minutes >= 24 * 60) return say.closesInCountDays(int(minutes / (24 * 60)));
    if (minutes >= 60) return say.closesInCountHours(int(minutes / 60));
    return say.closesInCountMinutes(int(std::max<qint64>(1, minutes)));
}

// An earlier vote is copied into the card once, here, so later news from the service doesn't
// overwrite what the artist is choosing.
PollCard::PollCard(QilCloudService& cloud, QString id)
    : cloud_(cloud), id_(std::move(id)), clock_("PollCard", [this] {
          // The tick that finds the poll ended or gone stops the clock, and still rebuilds so that
          // the closing is shown.
          const PollOut* const shown = poll();
          if (!shown || shown->endsAt <= QDateTime::currentDateTimeUtc()) clock_.stop();
          requestRebuild();
      }) {
    clock_.start(std::chrono::seconds(30));
    const PollOut* const shown = poll();
    if (!shown || !shown->myVote) return;
    chosen_ = shown->myVote->optionIds;
    if (shown->myVote->otherText.isEmpty()) return;
    // The vote keeps the free answer as text alone; the empty entry is what ticks its row and
    // shows the field.
    chosen_.push_back(QString());
    other_.setText(shown->myVote->otherText);
}

// Null when the service no longer has the poll. The pointer leads into the service's own list, so
// it is looked up anew for each use and not kept in a member.
const PollOut* PollCard::poll() const {
    const auto& polls = cloud_.state().polls;
    const auto found = std::find_if(polls.begin(), polls.end(), [this](const PollOut& poll) { return poll.id == id_; });
    return found == polls.end() ? nullptr : &*found;
}

View PollCard::build() {
    watch(cloud_);
    watch(other_);
    const ThemeTokens& theme = appThemeTokensOf(this);
    const double inset = theme.spacing.sm;
    const HubMessages say = hubMessages();
    const PollOut* const poll = this->poll();
    if (!poll)
        return column({.padding = 2 * inset},
                      {view<KText>({.text = say.thisPollHasClosed(), .style = &TextStyleSet::bodySecondary})});

    Callback<void()> send;
    // Without a vote that may be sent the button gets no action.
    if (maySend(*poll)) send = [this] { this->send(); };
    const QString label = poll->myVote ? say.changeAnswer() : commonMessages().send();
    Views content;
    content.add(view<KText>({.text = poll->question, .style = &TextStyleSet::titleBold, .maxLines = 0}));
    content.add(view<KText>({.text = timeLeftText(poll->endsAt), .style = &TextStyleSet::smallMuted}));
    // The field for the free answer is there only while the empty entry is chosen. Its text stays
    // in other_ when the row is unticked and is back when it is ticked again.
    content.add(column({choices(*poll), when(isChosen(QString()), [&] {
                            const auto typed = [this](const QString&) { changed(); };
                            return row(
                                {.padding = {theme.sizes.iconSmall, 0, 0, 0}},  // in line with the words above
                                {view<KTextField>(
                                     {.text = other_, .hint = say.yourAnswer(), .framed = true, .onChanged = typed})
                                     .expand()});
                        })}));
    content.add(when(!cloud_.lastError().isEmpty(), [&] {
        return view<KText>({.text = cloud_.lastError(), .color = theme.colors.error, .maxLines = 0});
    }));
    content.add(row(
        {.align = Align::Center},
        {view<KText>({.text = isSent_ ? say.answerSaved() : QString(), .style = &TextStyleSet::smallMuted}).expand(),
         view<KButton>({.label = label, .busy = isSending_, .onTap = std::move(send)})}));
    View card = column({.gap = inset, .padding = 2 * inset}, {std::move(content)});
    return scrolling(row({std::move(card).expand().maxWidth(theme.sizes.rackFlex + 4 * inset)}));
}

Views PollCard::choices(const PollOut& poll) {
    std::vector<KOption<QString>> options;
    for (const PollOptionOut& option : poll.options) options.push_back({option.id, option.label});
    // The free answer joins the options under the empty value, so the rows below need no special
    // case for it.
    if (poll.allowOther) options.push_back({QString(), accountMessages().other()});

    Views rows;
    if (poll.kind == QLatin1String("single")) {
        for (const KOption<QString>& option : options) {
            // Replaces the whole list, so a single choice never holds more than one value.
            const auto tapped = [this, value = option.value] {
                chosen_ = {value};
                changed();
            };
            rows.add(view<KChoiceRow>({.label = option.label, .chosen = isChosen(option.value), .onTap = tapped})
                         .key(option.value));
        }
        return rows;
    }
    // A limit of 0 means that there is none, here as in choose().
    if (poll.maxChoices > 0)
        rows.add(view<KText>(
            {.text = hubMessages().chooseUpToCount(int(poll.maxChoices)), .style = &TextStyleSet::smallMuted}));
    for (const KOption<QString>& option : options) {
        const auto toggled = [this, value = option.value](bool isOn) { choose(value, isOn); };
        rows.add(view<KCheckRow>({.label = option.label, .value = isChosen(option.value), .onChanged = toggled})
                     .key(option.value));
    }
    return rows;
}

bool PollCard::isChosen(const QString& value) const {
    return std::find(chosen_.begin(), chosen_.end(), value) != chosen_.end();
}

// With a limit of 2 and two answers chosen, a third tick is refused, while unticking still works.
// A refused tick goes on to changed() too, so that the rows are described again from chosen_.
void PollCard::choose(const QString& value, bool isOn) {
    const PollOut* const poll = this->poll();
    if (!poll) return;
    const bool isFull = poll->maxChoices > 0 && qint64(chosen_.size()) >= poll->maxChoices;
    if (!isOn) std::erase(chosen_, value);
    else if (!isFull && !isChosen(value)) chosen_.push_back(value);
    changed();
}

void PollCard::changed() {
    isSent_ = false;
    requestRebuild();
}

// Needs an open poll and at least one choice; if the free answer is among them, its text must not
// be blank.
bool PollCard::maySend(const PollOut& poll) const {
    return poll.endsAt > QDateTime::currentDateTimeUtc() && !chosen_.empty() &&
           (!isChosen(QString()) || !other_.text().trimmed().isEmpty());
}

// A second tap while a vote is under way is ignored. The guard ties the callback to the card,
// which may be gone when the service replies.
void PollCard::send() {
    if (isSending_) return;
    isSending_ = true;
    requestRebuild();
    whenDone(guard_, cloud_.sendPollVote(id_, chosen_, other_.text()), "PollCard", [this](bool isSent) {
        isSending_ = false;
        isSent_ = isSent;
        requestRebuild();
    });
}

}  // namespace quillo
