/*
 * Builds the gallery's views of panel headers, group rows, cards, a long list and a complete clip
 * panel. Each builder takes the gallery state and the theme and returns a View. Handlers that
 * touch the state hold it by reference, so the state has to outlive the views. Selection and flags
 * are read while a view or a list row is built, and the handlers that alter them go through
 * state.change, which writes first and notifies listeners afterwards. Handlers that are empty
 * lambdas leave the state alone.
 */
#include <QPainter>

#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/ui/gallery/samples.h"
#include "app/ui/gallery/sections.h"
#include "app/ui/kit/card.h"
#include "app/ui/kit/group_rows.h"
#include "app/ui/kit/hover_cell.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/panel_header.h"
#include "app/ui/kit/pictures.h"
#include "app/ui/kit/state_box.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/vertical_label.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {

namespace {

QPixmap samplePicture(int side) {
    QPixmap picture(side, side);
    // The fill has to come first: a new QPixmap holds undefined pixels, and the head leaves the
    // corners uncovered.
    picture.fill(QColor(0x3E5C76));
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    // Without this the default pen would draw an outline around each ellipse.
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0xF2C9A1));
    painter.drawEllipse(QRectF(side * 0.2, side * 0.15, side * 0.6, side * 0.7));
    painter.setBrush(QColor(0x3A2A2A));
    painter.drawEllipse(QRectF(side * 0.34, side * 0.42, side * 0.08, side * 0.1));
    painter.drawEllipse(QRectF(side * 0.58, side * 0.42, side * 0.08, side * 0.1));
    return picture;
}

}  // namespace

View headerSamples(GalleryState&, const ThemeTokens& theme) {
    const auto header = [&](QString title, QColor fill) {
        return view<KPanelHeader>(
            {.title = std::move(title),
             .actions =
                 {view<KIconButton>({.icon = "plus", .tooltip = "Add", .size = KIconSize::small, .onTap = [] {}}),
                  view<KIconButton>({.icon = "eye", .tooltip = "Show", .size = KIconSize::small}),
                  view<KIconButton>({.icon = "x", .tooltip = "Close", .size = KIconSize::small, .onTap = [] {}})},
             .fill = fill,
             .hairline = true});
    };
    return column({.gap = theme.spacing.xs}, {header(poseMessages().keyframes(), theme.panel.headingColorLeft),
                                              header(trackerMessages().mocap(), theme.panel.headingColorMocap)});
}

View groupSamples(GalleryState& state, const ThemeTokens& theme) {
    // Group 1 follows state.collapsed, while groups 2 and 3 are collapsed whatever the flag says,
    // because id != 1 is already true for them. The handlers copy id, since they run after this
    // lambda has returned and its parameter is gone.
    const auto group = [&](int id, QString title, int count) {
        return view<KCollapsibleGroupRow>(
            {.title = std::move(title),
             .count = count,
             .collapsed = id != 1 || state.collapsed,
             .selected = state.chosen == id,
             .onTap = [&state, id] { state.change([&] { state.chosen = id; }); },
             .onToggle = [&state] { state.change([&] { state.collapsed = !state.collapsed; }); }});
    };
    const PoseMessages say = poseMessages();
    return row(
        {.gap = theme.spacing.md},
        {column({.gap = 1}, {view<KGroupHeaderRow>({.title = say.keyframes(), .count = 24}),
                             group(1, canvasMessages().lattice(), 8), group(2, trackerMessages().mocap(), 11),
                             group(3, say.pairTheActiveExpressionWithTheArmed(), 104)})
             .expand(),
         row({.gap = theme.spacing.xs},
             {view<KVerticalTab>({.title = say.keyframes(), .color = theme.panel.headingColorLeft, .onTap = [] {}}),
              held(view<KVerticalTab>(
                       {.title = trackerMessages().mocap(), .color = theme.panel.headingColorMocap, .onTap = [] {}}),
                   {.hovered = true}),
              view<KVerticalLabel>({.text = hubMessages().runtime(), .centred = true})})
             .height(110)});
}

// Shows card variants, picture tiles, a hover cell and a labelled column. The fill callback of the
// hover cell keeps a reference to theme.colors rather than a copy, so the theme passed in has to
// live as long as the cell does.
View cardSamples(GalleryState& state, const ThemeTokens& theme) {
    const auto title = [](QString text) {
        return view<KText>({.text = std::move(text), .style = &TextStyleSet::labelMutedStrong, .upperCase = true});
    };
    // Called once for each card and once for the labelled column, so that each gets a text view of
    // its own.
    const auto body = [] {
        return view<KText>({.text = motionMessages().clipNumber(7), .style = &TextStyleSet::bodySecondary});
    };
    // One picture serves both the tooltip and the tile inside it. QPixmap shares its data
    // implicitly, so handing it to both does not duplicate the pixels.
    const QPixmap picture = samplePicture(160);
    return column(
        {.gap = theme.spacing.xs},
        {
            row({.gap = theme.spacing.sm},
                {view<KCard>(
                     {.title = title(poseMessages().keyframes()), .variant = KCardVariant::headed, .child = body()})
                     .expand(),
                 view<KCard>(
                     {.title = title(motionMessages().warpTiming()), .variant = KCardVariant::outline, .child = body()})
                     .expand(),
                 view<KCard>({.title = title(hubMessages().runtime()), .margin = Padding(0, 3), .child = body()})
                     .expand()}),
            row({.gap = theme.spacing.sm},
                {view<KPreviewTooltip>({.image = picture,
                                        .caption = "Smile, 12 keys",
                                        .child = view<KImageTile>({.side = 48, .image = picture, .label = "Smile"})}),
                 view<KImageTile>({.side = 48}),
                 view<KHoverCell>({.label = "Hover cell",
                                   .fillFor = [&theme = theme.colors](
                                                  bool hovered) { return hovered ? theme.bgHover : theme.bgSurface; },
                                   .contentFor =
                                       [](bool hovered) {
                                           return row(
                                               {.padding = {12, 6}},
                                               {view<KText>({.text = hovered ? "Under the pointer" : "Hover cell"})});
                                       },
                                   .onTap = [&state] { state.change([&] { ++state.taps; }); }}),
                 view<KLabelledColumn>({.header = upperLabel("Labelled column"), .content = body()}).expand()}),
        });
}

// Rows come from a callback by index instead of a prebuilt list of 100000 views. The box is
// exactly five row heights tall, so both uses of theme.sizes.row have to stay the same.
View listSamples(GalleryState& state, const ThemeTokens& theme) {
    return view<LazyList>(
               {.count = 100000,
                .rowHeight = theme.sizes.row,
                .row =
                    [&state](int index) {
                        // Labels count from 1 but the choice is stored as the bare index: with
                        // chosen at 1, the checked row is the one labelled with clip number 2. The
                        // handler ignores its bool, so unchecking the chosen row leaves it chosen.
                        return row(
                            {.gap = 8, .padding = {8, 0}},
                            {view<KText>({.text = motionMessages().clipNumber(index + 1)}).expand(),
                             view<KCheckLabel>(
                                 {.checked = state.chosen == index,
                                  .onChanged = [&state, index](bool) { state.change([&] { state.chosen = index; }); }})
                                 .named(QStringLiteral("Choose %1").arg(index + 1)),
                             view<KIconButton>({.icon = "play", .tooltip = commonMessages().play(), .onTap = [] {}})});
                    }})
        .height(5 * theme.sizes.row);
}

View wholePanel(GalleryState& state, const ThemeTokens& theme) {
    // A factory, not a finished panel: it constructs a ClipPanel from state.clips each time it is
    // called, and reaches the state by reference at that moment.
    const auto makePanel = [&state] { return std::make_unique<ClipPanel>(state.clips); };
    return row({plainCard(theme, widget<ClipPanel>(makePanel)).width(280).height(260), spring()});
}

}  // namespace quillo
