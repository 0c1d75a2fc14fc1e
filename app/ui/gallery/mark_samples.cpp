/*
 * Shows badges, tags, painted marks, dials and progress in the gallery. The shapes are functions
 * from a side length to a path; they are passed by address, so the control that draws them
 * supplies the size.
 */
#include "app/l10n/pose_messages.h"
#include "app/ui/gallery/samples.h"
#include "app/ui/gallery/sections.h"
#include "app/ui/kit/badges.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/marks.h"

namespace quillo {

namespace {

QPainterPath diamond(double side) {
    QPainterPath path;
    // The points sit 1 inside the square: side 10 gives (5,1), (9,5), (5,9) and (1,5).
    path.addPolygon(QPolygonF{{side / 2, 1}, {side - 1, side / 2}, {side / 2, side - 1}, {1, side / 2}});
    path.closeSubpath();
    return path;
}

QPainterPath curve(double side) {
    QPainterPath path(QPointF(1, side - 2));
    // Runs from bottom left to top right, level at both ends: side 20 goes from (1,18) through
    // controls (12,18) and (8,2) to (19,2).
    path.cubicTo(side * 0.6, side - 2, side * 0.4, 2, side - 1, 2);
    return path;
}

}  // namespace

View badgeSamples(GalleryState&, const ThemeTokens& theme) {
    const ThemeColors& colors = theme.colors;
    // Includes edge cases beside the usual ones: a badge with an empty label, a dial at -1 and a
    // dial with no props at all.
    return column(
        {.gap = theme.spacing.xs},
        {
            sample(
                theme, "letters",
                {view<KLetterBadge>({.label = "key", .color = colors.badgeKey, .active = true, .tooltip = "Has a key"}),
                 view<KLetterBadge>({.label = "mocap", .color = colors.badgeMocap, .active = true}),
                 view<KLetterBadge>({.label = "animation", .color = colors.badgeAnimation, .active = true}),
                 view<KLetterBadge>({.label = "key"}), view<KLetterBadge>({.label = ""})}),
            sample(theme, "counts, tags",
                   {view<KCountBadge>({.count = 12, .emphasised = true}), view<KCountBadge>({.count = 3}),
                    view<KTagChip>({.text = "portrait"}),
                    inAllStates<KTagChip>([] { return KTagChip::Props{.text = "hair", .onTap = [] {}}; })}),
            sample(
                theme, "marks",
                {view<KPaintedMark>({.shape = &diamond, .color = colors.badgeKey, .active = true, .tooltip = "Keyed"}),
                 view<KPaintedMark>({.shape = &diamond}), view<KDialMark>({.value = 0.4, .tooltip = "Turn"}),
                 view<KDialMark>({.value = -1.0}), view<KDialMark>(), view<KGlyph>({.shape = &curve})}),
        });
}

View progressSamples(GalleryState& state, const ThemeTokens& theme) {
    // The first strip gets state.progress, which taps in buttonSamples move on. The second is
    // given 1.4, past a full strip, and the last row shows the empty state that stands in for a
    // list.
    return column({.gap = theme.spacing.xs},
                  {
                      sample(theme, "busy",
                             {view<KBusyIndicator>(), view<KBusyIndicator>({.large = true}),
                              column({.gap = theme.spacing.sm},
                                     {view<KProgressStrip>({.fraction = state.progress, .label = "Training"}),
                                      view<KProgressStrip>({.fraction = 1.4, .color = theme.colors.success})})
                                  .expand()}),
                      view<KEmptyState>({.icon = "layers", .message = poseMessages().noKeysBoundYetBindThemIn()}),
                  });
}

}  // namespace quillo
