/*
 * Builds the two panels that work on the loaded take: one scrubs it and captures single frames,
 * the other lists its recurring looks and saves one as a group. Both read the position and frames
 * from MocapController, and a tap on a mark or a row goes back to it as a seek. The chosen look
 * and time live in TakeLooks, so with the same one given to both panels, a choice in the lists
 * also decides which marks the strip shows. Nothing is pushed between the panels: each watches
 * that state and builds its view anew. What is saved goes through addMocapKeyframe() and
 * addMocapGroup().
 */
#include "app/tracker/panels/rack/playback_card.h"

#include "app/base/ids.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/files/tracker/frame_index.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/tracker/edits/mocap_edits.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/panels/takes/mocap_transport_bar.h"
#include "app/tracker/panels/takes/profile_paintings.h"
#include "app/tracker/panels/takes/take_profile_strips.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field_row.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {

namespace {

// Divides as a double, so the fraction survives: 1500 with two decimals gives "1.50". The unit
// isn't part of the text; the messages it is put into add it.
QString secondsOf(qint64 milliseconds, int decimals) {
    return QString::number(double(milliseconds) / 1000, 'f', decimals);
}

// Has no default case, so a compiler that warns about unhandled enumerators points here when a
// mood is added. A value outside the enumeration falls through to an empty text.
QString moodName(EmotionId mood) {
    switch (mood) {
        case EmotionId::neutral: return trackerMessages().neutral();
        case EmotionId::joy: return trackerMessages().joy();
        case EmotionId::sadness: return trackerMessages().sadness();
        case EmotionId::surprise: return trackerMessages().surprise();
        case EmotionId::anger: return trackerMessages().anger();
        case EmotionId::disgust: return trackerMessages().disgust();
        case EmotionId::fear: return trackerMessages().fear();
    }
    return {};
}

// The row holds nothing but a space, which gives the fill its extent. The colour comes from
// moodColor(), as on the strip, so that the choice below also serves as the strip's legend.
View moodMark(EmotionId mood) {
    constexpr double kSide = 8;
    return row({.fill = moodColor(mood)}, {space(kSide)});
}

}  // namespace

// Minutes and seconds have two digits each, and hours lead only from 3600 seconds on. 65,000 ms
// are 65 s: 65 / 60 % 60 = 1 and 65 % 60 = 5, so "01:05". 3,725,000 ms are 3725 s: the tail is
// "02:05", and 3725 / 3600 = 1 goes before it.
QString clockText(qint64 milliseconds) {
    // Whole division drops the rest, as a running clock does: 1999 ms still read "00:01".
    const qint64 seconds = milliseconds / 1000;
    const auto two = [](qint64 number) { return QStringLiteral("%1").arg(number, 2, 10, QLatin1Char('0')); };
    const QString tail = two(seconds / 60 % 60) + u':' + two(seconds % 60);
    return seconds < 3600 ? tail : QString::number(seconds / 3600) + u':' + tail;
}

// ---- The take along its time ----

TimelineSection::TimelineSection(EditorContext& session, TakeLooks& looks)
    : session_(session),
      mocap_(session.part<MocapController>()),
      library_(session.document.part<MocapLibrary>()),
      looks_(looks) {}

// The four watches cover what the view is made from: the state of playback, the looks and the
// choice among them, the library for the proposed name, and the layers for whether there is a
// document to capture into.
View TimelineSection::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    watch(mocap_.state());
    watch(looks_);
    watch(library_);
    watch(session_.document.layers);
    const auto updateStrips = [&](TakeProfileStrips& strips) {
        TakeProfileStrips::Marks marks{.color = theme.dynamicCard.styleFor(QStringLiteral("device")).vertical.text};
        const std::vector<TakeState>& states = looks_.statesOf(mocap_.take());
        // The chosen index can lie past the end, as it does while the take has no states; then the
        // strip gets no marks. Otherwise each segment of the chosen state gives one mark, at its
        // representative frame.
        if (looks_.state() < states.size())
            for (const TakeSegment& segment : states[looks_.state()].segments) marks.frames.push_back(segment.frame);
        if (looks_.segment()) marks.chosen = int(*looks_.segment());
        strips.setMarks(std::move(marks));
        strips.setMood(mood_);
        // A mark's number is the index of its segment, because the marks were pushed in the order
        // of the segments. The states are looked up again at the tap instead of being kept from
        // the build.
        strips.onMarkTap = [this](int mark) {
            const std::vector<TakeState>& found = looks_.statesOf(mocap_.take());
            // Copied out before chooseSegment() changes the looks, so that the seek doesn't depend
            // on the list afterwards.
            const int frame = found.at(looks_.state()).segments.at(std::size_t(mark)).frame;
            looks_.chooseSegment(std::size_t(mark));
            mocap_.seekToFrame(frame);
        };
    };
    std::vector<KSegment<EmotionId>> moods;
    for (const EmotionId mood : enumMembers<EmotionId>())
        moods.push_back({.value = mood,
                         .leading = [mood] { return moodMark(mood); },
                         .tooltip = moodName(mood),
                         .enabled = mood != EmotionId::fear});
    // Play needs frames and the recorded mode. Capture is content with either frames or the live
    // mode, so it can be pressed before a live frame has any content; capture() deals with that.
    const bool hasTake = mocap_.frameCount() > 0;
    return column({
        widget<TakeProfileStrips>([this] { return std::make_unique<TakeProfileStrips>(session_); }, updateStrips)
            .expand(),
        row({.padding = {theme.spacing.sm, 0}},
            {view<KIconButton>({.icon = mocap_.isPlaying() ? Icon("pause") : Icon("play"),
                                .tooltip = playText(mocap_),
                                .onTap = [this] { mocap_.togglePlay(); }})
                 .enabled(hasTake && mocap_.mode() == MocapSourceMode::recorded),
             spring(),
             view<KText>({.text = live(mocap_, [this] { return takePositionText(mocap_); }),
                          .style = &TextStyleSet::bodySecondary,
                          .align = Qt::AlignRight | Qt::AlignVCenter})
                 .minWidth(takePositionWidth(mocap_, theme))})
            .height(theme.sizes.row),
        view<KSegmentedChoice<EmotionId>>({.segments = std::move(moods),
                                           .value = mood_,
                                           .onChanged =
                                               [this](EmotionId mood) {
                                                   // The strip learns of the new mood only through the
                                                   // rebuild, where updateStrips hands it to setMood().
                                                   mood_ = mood;
                                                   requestRebuild();
                                               }}),
        view<KTextFieldRow>({.value = nextMocapKeyframeName(library_.data()),
                             .hint = poseMessages().keyframeName(),
                             .button = poseMessages().capture(),
                             .buttonTooltip = trackerMessages().saveTheCurrentFrameAsAMocap(),
                             .enabled = session_.document.layers.document() &&
                                        (hasTake || mocap_.mode() == MocapSourceMode::live),
                             .onSubmit = [this](const QString& name) { capture(name); }}),
    });
}

// Makes a keyframe from a copy of the current frame. The text for its source follows the mode: a
// recorded take gives its time with two decimals, a labelled frame in another mode gives its
// label, and anything else counts as the live stream.
void TimelineSection::capture(const QString& name) {
    const TrackerFrame& frame = *mocap_.currentFrame();
    if (frame.points.empty() && frame.blendShapes.empty()) return;  // the phone sent nothing yet
    QString source = trackerMessages().liveStream();
    if (mocap_.mode() == MocapSourceMode::recorded)
        source = trackerMessages().labelSecondsS(trackerMessages().mocap(), secondsOf(frame.time, 2));
    else if (frame.label) source = trackerMessages().snapshotNameText(*frame.label);
    // One id serves both the keyframe and the tracking data in it; make it once, as a second call
    // could give the two different ids.
    const QString id = makeTimestampedId("mk");
    TrackedKeyframe keyframe{.id = id,
                             .tracking = {.id = id, .name = name.trimmed(), .source = source, .frame = frame}};
    // A name of nothing but spaces is empty once trimmed, and gets the same numbered name that the
    // field proposes, such as "Mocap 1" in an empty library.
    if (keyframe.tracking.name.isEmpty()) keyframe.tracking.name = nextMocapKeyframeName(library_.data());
    // Touches only the keyframe's own copy of the frame. Outside the recorded mode the label's
    // text has already gone into `source`.
    keyframe.tracking.frame.label.reset();
    addMocapKeyframe(session_, std::move(keyframe));
}

// ---- The looks that come back ----

GroupsSection::GroupsSection(EditorContext& session, TakeLooks& looks)
    : session_(session),
      mocap_(session.part<MocapController>()),
      library_(session.document.part<MocapLibrary>()),
      looks_(looks) {}

// Null when the chosen index has no state, as with an empty list. The pointer leads into the list
// that TakeLooks holds, so ask again for each use, as the row callbacks do, and don't keep it
// across an analysis.
const TakeState* GroupsSection::chosen() const {
    const std::vector<TakeState>& states = looks_.statesOf(mocap_.take());
    return looks_.state() < states.size() ? &states[looks_.state()] : nullptr;
}

View GroupsSection::build() {
    watch(mocap_.state());
    watch(looks_);
    watch(library_);
    const std::vector<TakeState>& states = looks_.statesOf(mocap_.take());
    // While an analysis runs, this changes the button's label, blocks a second run, blanks the
    // hint of the empty list and blocks saving, so that no group is made from looks that are being
    // recomputed.
    const bool isBusy = looks_.isAnalysing();
    KActionStrip::Props analyse;
    analyse.actions.push_back({.label = isBusy ? commonMessages().computing() : commonMessages().recompute(),
                               .tooltip = poseMessages().findTheRecurringExpressionsOfTheLoaded(),
                               .enabled = mocap_.frameCount() > 0 && !isBusy,
                               .onTap = [this] { spawn(looks_.analyse(mocap_.take()), "GroupsSection"); }});
    // The lists take the place of the hint as soon as there is a state. Saving also needs a chosen
    // one, the same condition that saveGroup() checks once more for itself.
    return column({
        view<KActionStrip>(std::move(analyse)),
        states.empty() ? view<KEmptyState>(
                             {.icon = "drama",
                              .message = isBusy ? QString() : poseMessages().findTheRecurringExpressionsOfTheLoaded()})
                             .expand()
                       : lists(states).expand(),
        view<KTextFieldRow>({.value = nextMocapGroupName(library_.data()),
                             .hint = trackerMessages().groupName(),
                             .button = trackerMessages().saveAsGroup(),
                             .buttonTooltip = trackerMessages().saveEveryInstanceOfTheChosenExpression(),
                             .enabled = chosen() && !isBusy,
                             .onSubmit = [this](const QString& name) { saveGroup(name); }}),
    });
}

// Two lists side by side: the states, and the times of the chosen one. The row callbacks get only
// an index and fetch the state anew, since `states` is merely a reference for the length of this
// call.
View GroupsSection::lists(const std::vector<TakeState>& states) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const auto muted = [](QString text) {
        return view<KText>({.text = std::move(text), .style = &TextStyleSet::smallMuted});
    };
    const auto stateRow = [this, muted](int index) {
        const std::vector<TakeState>& found = looks_.statesOf(mocap_.take());
        // A row can be asked for by an index that the current list no longer has; it stays empty
        // instead of reading past the end.
        if (std::size_t(index) >= found.size()) return View();
        const TakeState& state = found[std::size_t(index)];
        // Counts the states up to and including this one that aren't the base, so the base takes
        // up no number. With the base at index 0, the state at index 1 is "Common expression 1";
        // with the base at index 1, the states at 0 and 2 are 1 and 2.
        const auto number =
            std::count_if(found.begin(), found.begin() + index + 1, [](const TakeState& each) { return !each.isBase; });
        const QString label = state.isBase ? poseMessages().rest() : poseMessages().commonExpressionNumber(number);
        // The title ends with how often the look comes back, and the trailing text is its share of
        // the take: 0.25 reads "25.0%".
        return view<KRow>({.title = QStringLiteral("%1 · %2").arg(label).arg(state.segments.size()),
                           .trailing = {muted(QStringLiteral("%1%").arg(100 * state.share, 0, 'f', 1))},
                           .selected = looks_.state() == std::size_t(index),
                           .onTap =
                               [this, index, frame = state.frame] {
                                   // Selects the state, whose segments then fill the other list
                                   // and mark the strip, and shows its representative frame. That
                                   // frame was copied into the callback, which therefore needs no
                                   // reference to the state.
                                   looks_.chooseState(std::size_t(index));
                                   mocap_.seekToFrame(frame);
                               }})
            .key(index);
    };
    // Rows of the second list. Both checks are needed: no state may be chosen, or the one chosen
    // now may have fewer segments than the row's index.
    const auto segmentRow = [this, muted](int index) {
        const TakeState* const state = chosen();
        if (!state || std::size_t(index) >= state->segments.size()) return View();
        const TakeSegment& segment = state->segments[std::size_t(index)];
        // The start reads as a clock and the length as seconds with one decimal: a segment from
        // 65,000 ms that lasts 2000 ms gives "01:05" and "2.0".
        const QString when = trackerMessages().labelSecondsS(clockText(segment.startMs), secondsOf(segment.durationMs, 1));
        return view<KRow>({.title = commonMessages().number(index + 1),
                           .trailing = {muted(when)},
                           .selected = looks_.segment() == std::size_t(index),
                           .onTap =
                               [this, index, frame = segment.frame] {
                                   looks_.chooseSegment(std::size_t(index));
                                   mocap_.seekToFrame(frame);
                               }})
            .key(index);
    };
    // Without a chosen state the second list is empty, but keeps its place.
    const int segments = chosen() ? int(chosen()->segments.size()) : 0;
    return row({
        view<LazyList>({.count = int(states.size()), .rowHeight = theme.sizes.row, .row = stateRow}).expand(3),
        column({.fill = theme.colors.borderSubtle}, {}).width(theme.card.borderWidth),
        view<LazyList>({.count = segments, .rowHeight = theme.sizes.row, .row = segmentRow}).expand(2),
    });
}

// Each segment gives one frame, its representative, so a look that comes back six times makes a
// group of six. The frames are copied, and the group doesn't depend on the take afterwards. The
// name is passed on as it was typed.
void GroupsSection::saveGroup(const QString& name) {
    const TakeState* const state = chosen();
    if (!state) return;
    std::vector<TrackerFrame> frames;
    for (const TakeSegment& segment : state->segments) frames.push_back(*mocap_.frameAt(segment.frame));
    addMocapGroup(session_, name, frames);
}

}  // namespace quillo
