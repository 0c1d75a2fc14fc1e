/*
 * Draws the trained expressions as points on a plot and turns a drag over it into a blend.
 * ExpressionMap owns the places, the weights and the cursor; the panel converts between map units
 * and pixels. A drag goes through moveCursor() to the map, which build() watches, so the plot and
 * the legend follow. Drawing and pointing share scaleFor() and the plot's middle, and must keep
 * doing so, or the cursor would part from the pointer.
 */
#include "app/rig/panels/expression_space/expression_map_panel.h"

#include <algorithm>
#include <cmath>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/panels/expression_space/space_painters.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/rig/transitions/transition_graph.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/row_groups.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

// The legend leaves out a share of exactly 0.03 too; 0.031 is listed, as 3 %.
constexpr double kLeastShare = 0.03;

// The plot's size is known only when it paints, so this holds a function instead of finished
// points. Functions can't be compared, so equality goes by `state`: copies of one description are
// equal, and those of two builds differ.
struct MapPainter {
    std::function<ExpressionSpacePainter(const QSizeF&)> draw;
    int state = 0;  // another one for each description

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
        draw(size).paint(painter, size, theme);
    }
    bool operator==(const MapPainter& other) const { return state == other.state; }
};

QPointF middleOf(const QSizeF& size) { return {size.width() / 2, size.height() / 2}; }

}  // namespace

ExpressionMapPanel::ExpressionMapPanel(EditorContext& session)
    : session_(session), map_(session.part<ExpressionMap>()), graph_(session.part<TransitionGraphService>()) {}

// The blend lasts only while the map can be seen: hiding the panel ends it.
void ExpressionMapPanel::hideEvent(QHideEvent* event) {
    map_.endBlend();
    Panel::hideEvent(event);
}

View ExpressionMapPanel::build() {
    watch(map_);
    watch(graph_);
    watch(session_.document.part<ExpressionList>());
    // The trainer is watched even while it isn't ready, so that the map can replace this message
    // once training is done.
    if (!watch(session_.part<KernelTrainer>()).isReady())
        return view<KEmptyState>({.icon = "map", .message = poseMessages().trainTheKernelFirst()});
    return column({header(), map().expand(), legend()});
}

View ExpressionMapPanel::header() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const auto count = qint64(map_.places().size());
    return edgedGroup(
        {.bottom = true},
        {space(theme.spacing.sm),
         view<KText>({.text = count == 0 ? poseMessages().noExpressionMapYet() : poseMessages().countExpressionsMapped(count),
                      .style = &TextStyleSet::smallMuted})
             .expand(),
         view<KActionStrip>({.actions = {{.label = commonMessages().refresh(),
                                          .icon = "refresh-cw",
                                          .onTap = [this] { map_.refresh(); }}}})
             .width(110)});
}

/// The farthest expression lies well within the smaller side.
double ExpressionMapPanel::scaleFor(const QSizeF& size) const {
    // Puts the farthest place at 0.62 of half the smaller side. For a plot of 400 by 300 and a
    // reach of 2 that is 150 * 0.62 / 2 = 46.5 pixels for one map unit. The tiny start value keeps
    // the division finite when there are no places or all lie at the origin.
    double reach = 1e-6;
    for (const ExpressionMap::Place& place : map_.places()) reach = std::max(reach, std::hypot(place.at.x(), place.at.y()));
    return std::min(size.width(), size.height()) / 2 * 0.62 / reach;
}

// The map may still name an expression that the document has lost; its id is shown then.
QString ExpressionMapPanel::nameOf(const QString& id) const {
    const ExpressionKeyframe* const expression = session_.document.part<ExpressionList>().findById(id);
    return expression ? expression->name : id;
}

View ExpressionMapPanel::map() {
    if (map_.places().empty())
        return view<KEmptyState>({.icon = "map", .message = poseMessages().buildTheMapToPlaceEveryTrained()});
    // Static, so that neither a later build nor another panel of this class hands out the same
    // number again.
    static int states = 0;
    // Runs at paint time and reads the map and the graph as they are then, not as they were at
    // build.
    const auto draw = [this](const QSizeF& size) {
        ExpressionSpacePainter painter;
        const double scale = scaleFor(size);
        const auto placeOf = [&](QPointF at) { return middleOf(size) + at * scale; };
        // The points keep the order of places(), because the ways below use an index into one as
        // an index into the other.
        for (const ExpressionMap::Place& place : map_.places())
            painter.points.push_back({.at = placeOf(place.at), .label = nameOf(place.expressionId), .share = place.weight});

        // Several trained faces of the same two expressions make one way.
        std::map<std::pair<int, int>, TransitionGraph::Edge> ways;
        // Gives -1 for a node without an expression and for one whose expression has no place on
        // the map.
        const auto indexOf = [&](int node) {
            const auto& id = graph_.graph()->nodes[std::size_t(node)].expressionId;
            const auto found = id ? std::ranges::find(map_.places(), *id, &ExpressionMap::Place::expressionId)
                                  : map_.places().end();
            return found == map_.places().end() ? -1 : int(found - map_.places().begin());
        };
        for (const TransitionGraph::Edge& edge : graph_.visibleEdges()) {
            // Sorting the ends puts 2 to 5 and 5 to 2 under one key, and brings a -1 to the front,
            // so testing `from` covers both ends. The braces matter: std::minmax of two
            // temporaries without them would return dangling references.
            const auto [from, to] = std::minmax({indexOf(edge.from), indexOf(edge.to)});
            if (from < 0 || from == to) continue;
            // The strongest edge sets the strength and the counts add up: 0.4 seen 3 times and 0.7
            // seen twice make 0.7 with a count of 5.
            TransitionGraph::Edge& way = ways[{from, to}];
            way.strength = std::max(way.strength, edge.strength);
            way.count += edge.count;
        }
        // Strength is stretched over what lies above the threshold: at a threshold of 0.2, an edge
        // of 0.6 gets 0.4 / 0.8 = 0.5. The lower limit avoids a division by zero at a threshold of
        // 1. Width grows by half a pixel for each count, up to 7 at 12.
        const double room = std::max(1 - graph_.threshold(), 1e-6);
        for (const auto& [ends, way] : ways)
            painter.ways.push_back({.line = {painter.points[std::size_t(ends.first)].at,
                                             painter.points[std::size_t(ends.second)].at},
                                    .strength = std::clamp((way.strength - graph_.threshold()) / room, 0.0, 1.0),
                                    .width = 0.5 * std::min(way.count, 12) + 1});
        painter.cursor = placeOf(map_.cursor());
        return painter;
    };
    const auto move = [this](const PlotPoint& point) { moveCursor(point); };
    return view<KPlot>({.label = motionMessages().transitionMap(),
                        .painting = Painting(MapPainter{draw, ++states}),
                        .onDragStart = move,
                        .onDrag = move,
                        .onTap = move});
}

void ExpressionMapPanel::moveCursor(const PlotPoint& point) {
    // A drag that leaves the plot holds the cursor at its edge. The next line undoes the drawing's
    // placing: in a plot of 400 by 300 with a scale of 46.5, a pointer at (293, 150) gives (2, 0).
    const QPointF within(std::clamp(point.at.x(), 0.0, point.size.width()), std::clamp(point.at.y(), 0.0, point.size.height()));
    map_.moveCursor((within - middleOf(point.size)) / scaleFor(point.size));
}

/// Who makes up the blend.
View ExpressionMapPanel::legend() {
    constexpr std::size_t kMostNames = 4;
    // A copy, since the sorting and cutting below must not disturb the map's own order.
    std::vector<ExpressionMap::Place> shares = map_.places();
    std::erase_if(shares, [](const ExpressionMap::Place& place) { return place.weight <= kLeastShare; });
    // Sorting comes before the cut, so the four largest shares remain; equal ones keep the map's
    // order.
    std::ranges::stable_sort(shares, std::greater(), &ExpressionMap::Place::weight);
    if (shares.size() > kMostNames) shares.resize(kMostNames);
    const ThemeTokens& theme = appThemeTokensOf(this);
    return row({.gap = theme.spacing.md, .padding = {theme.spacing.sm, 0}},
               {each(shares,
                     [&](const ExpressionMap::Place& place) {
                         // Each share is rounded by itself and small ones are missing, so the
                         // numbers needn't add up to 100.
                         return view<KText>({.text = QStringLiteral("%1 %2").arg(
                                                 nameOf(place.expressionId),
                                                 commonMessages().percent(std::lround(100 * place.weight))),
                                             .style = &TextStyleSet::smallSecondary});
                     })})
        .height(theme.sizes.row);
}

}  // namespace quillo
