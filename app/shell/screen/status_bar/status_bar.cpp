/*
 * Builds the bar at the foot of the window: a message, the saved state, and the figures for
 * memory, frame time and notices, three of which open a card. State flows one way: sources are
 * watched in build() and its helpers or listened to in the constructor, and each change asks for a
 * rebuild. The message joins running tasks, the latest notice and the status line. open_ holds the
 * one card that is open, and the cards' content is made by functions that read the sources anew.
 */
#include "app/shell/screen/status_bar/status_bar.h"

#include <cmath>

#include <QPainter>

#include "app/document/model/layer_model.h"
#include "app/document/project/document_file_state.h"
#include "app/engine/context/frame_timings.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/notices/background_task_tracker.h"
#include "app/notices/status_line.h"
#include "app/shell/documents/tab_manager.h"
#include "app/shell/screen/status_bar/figures.h"
#include "app/shell/screen/status_bar/memory_usage_sampler.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/popover.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/trainer_fit_label.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

constexpr std::chrono::milliseconds kPatience{100};  // what is over sooner isn't worth a word
constexpr std::chrono::seconds kNoticeTime{10};      // enough to read why a file was refused
constexpr std::size_t kListedLayers = 8;
constexpr std::size_t kTooltipLayers = 5;

// The list has its newest notice in front; -1 stands for an empty list.
int newestIdOf(const NoticeCentre& notices) { return notices.notices().empty() ? -1 : notices.notices().front().id; }

/// A kind of work in words, and the letter that stands for it in the rows of the layers.
struct WorkKind {
    QString label;
    QString letter;
};
// An unknown kind isn't dropped: it shows under its raw name, with its first character as the
// letter. Three known kinds have a label but no letter.
WorkKind workKind(const QString& kind) {
    if (kind == QLatin1String("solve")) return {documentMessages().imageLayerLower(), QStringLiteral("i")};
    if (kind == QLatin1String("unified")) return {documentMessages().unifiedLayerLower(), QStringLiteral("u")};
    if (kind == QLatin1String("pose")) return {documentMessages().poseLayerLower(), QStringLiteral("p")};
    if (kind == QLatin1String("paint")) return {poseMessages().drawing(), QStringLiteral("d")};
    if (kind == QLatin1String("sync")) return {poseMessages().editSync(), {}};
    if (kind == QLatin1String("core")) return {poseMessages().modelFrame(), {}};
    if (kind == QLatin1String("mirror")) return {poseMessages().copyBack(), {}};
    return {kind, kind.left(1)};
}

// Timings can name a layer that the document doesn't have, or there may be no layers at all; then
// a generic name with the id stands in.
QString layerName(const StatusDocument& document, int layer) {
    const LayerNode* node = document.layers ? document.layers->layerNodeById(layer) : nullptr;
    return node ? node->name : documentMessages().layerName(QString::number(layer));
}

View small(QString text, NamedStyle style = &TextStyleSet::smallMuted) {
    return view<KText>({.text = std::move(text), .style = style});
}

}  // namespace

// The result owns nothing: its pointers lead into the front tab and hold only as long as that tab
// lives. Take a new one for each use instead of keeping it.
StatusDocument statusOf(const TabManager& documents) {
    DocumentTab& tab = *documents.front();
    return {.timings = &tab.editor.timings(),
            .files = &tab.files(),
            .layers = &tab.editor.context().document.layers,
            .isEmpty = tab.isOpening || tab.isEmpty(),
            .readyMs = tab.editor.rig().lastReadyMs(),
            .isRecordedInto = documents.isRecordedInto(tab)};
}

StatusBar::StatusBar(Inputs inputs, QWidget* parent)
    : Panel(parent),
      with_(std::move(inputs)),
      taskChanges_("StatusBar", kPatience, [this] { showTasks(); }),
      taskNews_(with_.tasks.listen([this] {
          // One request covers a burst of task news. Asking again while one is pending could put
          // the message off as long as news keeps coming.
          if (!taskChanges_.pending()) taskChanges_.request();
      })),
      newestNotice_(newestIdOf(with_.notices)),
      noticeEnd_("StatusBar", kNoticeTime,
                 [this] {
                     notice_.clear();
                     requestRebuild();
                 }),
      minutes_("StatusBar", [this] { requestRebuild(); }),
      news_(with_.notices.listen([this] { showNewNotice(); })) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    minutes_.start(std::chrono::seconds(30));
    with_.memory.start();
    // Tasks that are already running appear at once, without the delay.
    showTasks();
}

View StatusBar::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    watch(with_.line);
    watch(with_.documents);
    // The stage is optional, as is the inbox below, whose place gets an empty view without one.
    if (with_.stage) watch(*with_.stage);
    // Taken once per build, so the saved state and the frame time speak of the same document.
    const StatusDocument document = with_.document();
    return row(
        {.gap = theme.spacing.sm, .padding = {theme.spacing.md, theme.card.borderWidth}},
        {view<KText>({.text = message(), .style = &TextStyleSet::smallSecondary}).expand().height(theme.sizes.row),
         savedState(document), memoryReadout(), frameTime(document), with_.inbox ? with_.inbox() : View(),
         noticesBell()});
}

void StatusBar::paintEvent(QPaintEvent*) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    paintBox(painter, rect(), theme.colors.bgPanel, theme.colors.borderSubtle, theme.card.borderWidth,
             theme.card.radius);
}

// ---- What happens ----

QString StatusBar::message() const {
    // The order is tasks, notice, status line. A task "Saving", no notice and a status line of
    // "Saving" give a single "Saving", as empty and repeated parts are dropped before joining.
    QStringList parts = tasks_;
    parts += notice_;
    parts += with_.line.text();
    parts.removeAll(QString());
    parts.removeDuplicates();
    return parts.join(QStringLiteral("  ·  "));
}

void StatusBar::showTasks() {
    // The list is read afresh each time, so started and finished tasks need no separate handling.
    tasks_.clear();
    for (const BackgroundTaskTracker::Entry& task : with_.tasks.tasks()) tasks_ += task.label;
    requestRebuild();
}

/// The status line's own messages become notices, too, and have been shown by then.
void StatusBar::showNewNotice() {
    // Comes before the early returns, because a dismissed notice also changes the bell's count and
    // colour.
    requestRebuild();
    const int newest = newestIdOf(with_.notices);
    // newestNotice_ keeps the highest id seen. If notice 7 is dismissed and 6 moves to the front,
    // 6 is not announced a second time.
    if (newest <= newestNotice_) return;
    // Set before the comparison with the status line, so a notice skipped there is still counted
    // as seen.
    newestNotice_ = newest;
    const QString& text = with_.notices.notices().front().message;
    if (text == with_.line.text()) return;
    notice_ = text;
    noticeEnd_.request();
}

// ---- The figures ----

void StatusBar::toggle(Card card) {
    // Opening a card replaces the one that was open, and a second tap on the same figure closes
    // it. So toggle(open_) closes whichever card is showing.
    open_ = open_ == card ? Card::None : card;
    requestRebuild();
}

View StatusBar::popover(Card card, View child, std::function<View()> content, double width) {
    return view<KPopover>({.child = std::move(child),
                           .open = open_ == card,
                           .content = std::move(content),
                           .width = width,
                           .pinned = card == Card::FrameCost,  // it is watched while the rig is worked on
                           .onClose = [this, card] {
                               // Another card may have taken over by now. With Memory open, a tap
                               // on the bell sets open_ to Notices; an unchecked toggle from the
                               // closing memory card would bring Memory back.
                               if (open_ == card) toggle(card);
                           }});
}

View StatusBar::savedState(const StatusDocument& document) {
    if (!document.files) return {};
    // Watched before the check for an empty document, so that a change to the files rebuilds the
    // bar in that state, too.
    const DocumentFileState& files = watch(*document.files);
    if (document.isEmpty) return {};
    // While a recording goes into the document it counts as not saved, even if the files report no
    // change yet.
    const bool isSaved = !files.isModified() && !document.isRecordedInto;
    // A missing path wins over the rest: a new project reads "not saved yet" whether or not it was
    // modified.
    const QString state = files.path().isEmpty() ? documentMessages().notSavedYet()
                          : isSaved              ? commonMessages().saved()
                                                 : documentMessages().notSaved();
    // The age is that of the last save for a saved document, else that of the change. Either time
    // can be missing, and then there is no tooltip.
    const auto& since = isSaved ? files.savedAt() : files.modifiedAt();
    return small(state).tooltip(since ? commonMessages().firstSecondText(state, relativeAgeText(since->toLocalTime()))
                                      : QString());
}

View StatusBar::memoryReadout() {
    // Watched even while there is no measurement, so the first one makes the figure appear.
    watch(with_.memory);
    const auto& latest = with_.memory.latest();
    if (!latest) return {};
    // The widest text is 888 shifted by 20 bits, which formatBytes() writes as 888 megabytes. It
    // reserves room for three digits, so going from 98 to 102 doesn't push the neighbours aside.
    return popover(
        Card::Memory,
        view<StatusFigure>({.text = formatBytes(latest->resident),
                            .widest = formatBytes(qint64(888) << 20),
                            .open = open_ == Card::Memory,
                            .tooltip = editorMessages().memoryThisAppIsUsingClickTo(),
                            .onTap = [this] { toggle(Card::Memory); }}),
        [this] { return memoryUse(); }, 260);
}

View StatusBar::frameTime(const StatusDocument& document) {
    if (!document.timings) return {};
    const FrameTimings& timings = watch(*document.timings);
    // Without timed layers there is no figure at all, not even for a stage.
    if (timings.layers().empty()) return {};
    // There are two ways to have no stage load: no function was given, or it returns nothing. Both
    // fall back to the timings of the document's own rig.
    const std::optional<StageLoad> stage = with_.stageLoad ? with_.stageLoad() : std::nullopt;
    // Colour, gauge and text all follow this one number, so they change together between stage and
    // rig.
    const double ms = stage ? stage->ms : timings.totalMs();
    const QString budget = QString::number(kFrameBudget);
    QStringList lines;
    QString tooltip;
    if (stage) {
        for (const StageLoad::Item& item : stage->items) {
            lines += QStringLiteral("%1: %2ms%3")
                         .arg(item.name, oneDecimal(item.ms), item.isMocap ? QStringLiteral(" (mocap)") : QString());
        }
        tooltip = stageMessages().estimatedSceneLoadMeasuredOnThisDevice(oneDecimal(ms), budget, stage->itemCount,
                                                                         lines.join('\n'));
    } else {
        // The tooltip names five layers at most, while the count passed below is that of all timed
        // layers.
        for (const auto& layer : timings.heaviestLayers(kTooltipLayers)) {
            lines += QStringLiteral("%1: %2ms").arg(layerName(document, layer.layer), oneDecimal(layer.ms));
        }
        tooltip = poseMessages().estimatedLiveRigLoadMeasuredOnThis(oneDecimal(ms), budget,
                                                                    int(timings.layers().size()), lines.join('\n'));
    }
    // A load of 8.35 ms gives a share of 0.5. The card's function asks for the document again,
    // since the one passed in is a local of build() and would be gone by the time a later call
    // used it.
    return popover(
        Card::FrameCost,
        view<StatusFigure>({.text = commonMessages().millisecondsText(oneDecimal(ms)),
                            .widest = commonMessages().millisecondsText(QStringLiteral("88.8")),
                            .color = loadColor(ms, appThemeTokensOf(this).colors),
                            .share = ms / kFrameBudget,
                            .open = open_ == Card::FrameCost,
                            .tooltip = tooltip,
                            .onTap = [this] { toggle(Card::FrameCost); }}),
        [this] { return frameCost(with_.document()); }, 310);
}

View StatusBar::noticesBell() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const int count = int(with_.notices.notices().size());
    const bool warns = with_.notices.hasWarning();
    // A warning colours the bell even among many plain notices; the muted colour is left for an
    // empty list. The number beside it shares the colour.
    const QColor color = warns ? theme.colors.warning : count > 0 ? theme.colors.textPrimary : theme.colors.textMuted;
    const QString tooltip =
        count > 0 ? accountMessages().notificationsSuffix(count, warns ? commonMessages().warnings() : QString())
                  : accountMessages().noNotifications();
    View bell =
        row({.gap = 2}, {view<KIconButton>({.icon = "bell",
                                            .tooltip = tooltip,
                                            .color = color,
                                            .active = open_ == Card::Notices,
                                            .onTap = [this] { toggle(Card::Notices); }}),
                         when(count > 0, [&] {
                             return view<KText>(
                                 {.text = QString::number(count), .style = &TextStyleSet::smallMuted, .color = color});
                         })});
    return popover(
        Card::Notices, std::move(bell), [this] { return noticeList(); }, 340);
}

// ---- The cards ----

View StatusBar::cardHeading(QString title, Views more) {
    return row({.gap = appThemeTokensOf(this).spacing.sm},
               {upperLabel(std::move(title)), spring(), std::move(more),
                view<KIconButton>(
                    {.icon = "x", .tooltip = commonMessages().close(), .size = KIconSize::small, .onTap = [this] {
                         // The heading serves several cards and doesn't know its own, so it closes
                         // the open one, which is the card it stands in.
                         toggle(open_);
                     }})});
}

View StatusBar::noticeList() {
    const auto& notices = with_.notices.notices();
    return column({.gap = 6},
                  {cardHeading(accountMessages().notifications()),
                   notices.empty() ? column({.padding = {0, 8}}, {small(accountMessages().nothingToReport())})
                                   : scrolling(column({.gap = 6}, {each(notices,
                                                                        [this](const Notice& notice) {
                                                                            // Keyed by the notice's id, not its place, so that
                                                                            // rows can be told apart when one in the middle is
                                                                            // dismissed.
                                                                            return noticeRow(notice).key(notice.id);
                                                                        })}))
                                         .maxHeight(270)});
}

View StatusBar::noticeRow(const Notice& notice) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const bool warns = notice.level == AppNoticeKind::warning;
    // Holds its own copy of the action, so it doesn't depend on the notice staying in the list. It
    // reads the optional without a check, so it may be given to a button only where an action
    // exists, as below.
    const auto act = [this, action = notice.action] {
        // The card is closed before the action runs, so whatever the action does to the bar's
        // state comes last.
        toggle(open_);
        action->run();
    };
    return row({.gap = theme.spacing.sm, .align = Align::Start},
               {view<KSizedIcon>({.icon = warns ? Icon("triangle-alert") : Icon("info"),
                                  .size = KIconSize::small,
                                  .color = warns ? theme.colors.warning : theme.colors.textMuted}),
                column({view<KText>({.text = notice.message, .style = &TextStyleSet::bodyPrimary, .maxLines = 0}),
                        small(notice.createdAt.toLocalTime().toString(QStringLiteral("HH:mm"))),
                        when(notice.action.has_value(),
                             [&] {
                                 // Made inside the function given to when(), as the label can be
                                 // read only if there is an action.
                                 return view<KButton>(
                                     {.label = notice.action->label, .variant = KButtonVariant::subtle, .onTap = act});
                             })})
                    .expand(),
                view<KIconButton>({.icon = "x",
                                   .tooltip = commonMessages().remove(),
                                   .size = KIconSize::small,
                                   .onTap = [this, id = notice.id] { with_.notices.dismiss(id); }})});
}

// Shows the timings of the document's own rig, even when the figure in the bar stands for a stage;
// the two totals can differ then.
View StatusBar::frameCost(const StatusDocument& document) {
    if (!document.timings) return {};
    const ThemeTokens& theme = appThemeTokensOf(this);
    const FrameTimings& timings = *document.timings;
    const double total = timings.totalMs();
    const FrameTimings::ByKind totals = timings.totals();
    // most starts just above zero, so the division in kindRow is defined even if all kinds took 0
    // ms. Totals of 6 and 3 give strips of 1 and 0.5. The label column starts at 92 and grows to
    // the widest label, which lets all strips begin at the same place.
    double most = 0.001, labelWidth = 92;
    const TextStyle labelStyle = TextStyleSet(theme).smallSecondary();
    for (const auto& [kind, ms] : totals) {
        // With the arguments in this order a NaN leaves most as it is, and the other strips keep
        // their scale.
        most = std::max(most, ms);
        labelWidth = std::max<double>(labelWidth, textWidth(workKind(kind).label, labelStyle));
    }

    const auto kindRow = [&](const auto& entry) {
        const auto& [kind, ms] = entry;
        return row({.gap = theme.spacing.sm},
                   {small(workKind(kind).label, &TextStyleSet::smallSecondary).width(labelWidth),
                    view<KProgressStrip>({.fraction = ms / most, .label = workKind(kind).label}).height(5).expand(),
                    view<KText>({.text = commonMessages().millisecondsText(oneDecimal(ms)),
                                 .style = &TextStyleSet::smallSecondary,
                                 .align = Qt::AlignRight | Qt::AlignVCenter})
                        .width(44)})
            .height(theme.sizes.iconLarge);
    };
    const auto layerRow = [&](const FrameTimings::LayerTotal& layer) {
        QStringList parts;
        // An image part of 1.2 ms and a pose part of 0.4 ms become "i 1.2 · p 0.4"; the line of
        // text below the list explains the letters.
        for (const auto& [kind, ms] : layer.kinds)
            parts += QStringLiteral("%1 %2").arg(workKind(kind).letter, oneDecimal(ms));
        // The layer's total has two decimals, where its parts have one, so that small layers
        // remain distinguishable.
        return row({.gap = theme.spacing.sm},
                   {view<KText>({.text = layerName(document, layer.layer),
                                 .style = &TextStyleSet::smallSecondary,
                                 .maxLines = 2})
                        .expand(),
                    small(parts.join(QStringLiteral(" · "))),
                    view<KText>({.text = commonMessages().millisecondsText(
                                     std::isnan(layer.ms) ? QStringLiteral("NaN") : QString::number(layer.ms, 'f', 2)),
                                 .style = &TextStyleSet::smallSecondary,
                                 .align = Qt::AlignRight | Qt::AlignVCenter})
                        .width(50)})
            .minHeight(theme.sizes.iconLarge)
            .key(layer.layer);
    };
    Views share;
    // There are two colours here, not the three of loadColor(): 12 ms is within the budget and
    // shows as success, while the bar already warns. NaN is not below the budget and shows as an
    // error.
    share.add(view<KText>({.text = poseMessages().costBudgetMs(oneDecimal(total), QString::number(kFrameBudget)),
                           .style = &TextStyleSet::smallSecondary,
                           .color = total < kFrameBudget ? theme.colors.success : theme.colors.error}));
    return column(
        {.gap = theme.spacing.xs},
        {cardHeading(poseMessages().frameCost(), std::move(share)), each(totals, kindRow), space(theme.spacing.xs),
         upperLabel(poseMessages().heaviestLayers()), each(timings.heaviestLayers(kListedLayers), layerRow),
         view<KText>(
             {.text = poseMessages().iImageUUnifiedPPoseD(), .style = &TextStyleSet::smallMuted, .maxLines = 0}),
         when(document.readyMs.has_value(),
              [&] { return small(poseMessages().modelReadyMsMsAfterOpening(int(std::lround(*document.readyMs)))); })});
}

View StatusBar::memoryUse() {
    const auto& latest = with_.memory.latest();
    // The optional is read throughout the card, so nothing is built before the first measurement.
    if (!latest) return {};
    const ThemeTokens& theme = appThemeTokensOf(this);
    const auto memoryRow = [&](QString label, qint64 bytes) {
        return row({small(std::move(label), &TextStyleSet::smallSecondary).expand(),
                    small(formatBytes(bytes), &TextStyleSet::smallSecondary)})
            .height(theme.sizes.iconLarge);
    };
    // Pixels, meshes, solver data and the rest add up to the memory in use, unless other() was
    // held at zero. Textures stand apart below them because they are not part of that sum.
    return column({.gap = 2},
                  {cardHeading(editorMessages().memory()), memoryRow(editorMessages().inUse(), latest->resident),
                   memoryRow(editorMessages().peakThisSession(), latest->peak), space(theme.spacing.xs),
                   small(editorMessages().heldByTheCountOpenProjects(latest->sessionCount)),
                   memoryRow(editorMessages().layerPixels(), latest->sessions.pixels),
                   memoryRow(editorMessages().meshes(), latest->sessions.liveMeshes),
                   memoryRow(editorMessages().rigSolverData(), latest->sessions.rigSolvers),
                   memoryRow(editorMessages().appEngineAndCaches(), latest->other()), space(theme.spacing.xs),
                   memoryRow(editorMessages().texturesGraphicsMemory(), latest->sessions.textures),
                   view<KText>({.text = editorMessages().rigSolverDataAndTexturesAreEstimates(),
                                .style = &TextStyleSet::smallMuted,
                                .maxLines = 0})});
}

}  // namespace quillo
