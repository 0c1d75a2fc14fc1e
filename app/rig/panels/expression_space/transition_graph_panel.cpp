/*
 * Draws the transition graph as a ring of expressions with "Base" in the middle, and lets the
 * pointer pick nodes and edges. places() and lineOf() serve both drawing and hit testing, worked
 * out anew for the plot's size each time, so what is hit is what is seen. Hovering stores a node
 * index and asks for a rebuild, which adds the card. A tap selects an expression, hands the pair
 * to TransitionEditor and opens the transition panel.
 */
#include "app/rig/panels/expression_space/transition_graph_panel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "app/document/model/document_state.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/workspace_port.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/panels/expression_space/space_painters.h"
#include "app/rig/panels/parts/expression_parts.h"
#include "app/rig/thumbnails/expression_thumbnails.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/rig/transitions/transition_editor.h"
#include "app/ui/kit/busy.h"

namespace quillo {

namespace {

// All or none: 14 visible edges are all labelled, 15 have no labels.
constexpr std::size_t kMostLabelledWays = 14;
// Wider than the drawn radius of 6 or 8, so a near miss still finds the node.
constexpr double kNodeReach = 16;  // pixels
// Also the clearance in lineOf(): a node closer than this to a straight edge makes it bow.
constexpr double kEdgeReach = 8;

/// Paints the graph for the size that it is shown at.
struct GraphPainter {
    std::function<ExpressionSpacePainter(const QSizeF&)> draw;
    int state = 0;  // another one for each description

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
        draw(size).paint(painter, size, theme);
    }
    // std::function has no equality of its own, so the number given at build stands for the whole
    // description.
    bool operator==(const GraphPainter& other) const { return state == other.state; }
};

double distanceToSegment(QPointF point, QPointF from, QPointF to) {
    const QPointF way = to - from;
    // This is the squared length, which is what the projection below has to be divided by.
    const double length = QPointF::dotProduct(way, way);
    // A segment without length has no direction; at an infinite distance it is never hit and never
    // counts as barred.
    if (length < 1e-6) return std::numeric_limits<double>::infinity();
    // The clamp keeps the nearest point between the ends: from (0, 0) to (10, 0), the point (13,
    // 4) is measured to (10, 0) and gives 5.
    const QPointF nearest = from + way * std::clamp(QPointF::dotProduct(point - from, way) / length, 0.0, 1.0);
    return std::hypot(point.x() - nearest.x(), point.y() - nearest.y());
}

double distanceToLine(QPointF point, const QPolygonF& line) {
    double least = std::numeric_limits<double>::infinity();
    for (qsizetype i = 1; i < line.size(); ++i) least = std::min(least, distanceToSegment(point, line[i - 1], line[i]));
    return least;
}

/// Straight, but in a bow around a node that lies between its ends and would hide it.
QPolygonF lineOf(const TransitionGraph::Edge& edge, const std::vector<QPointF>& places) {
    constexpr int kPieces = 16;
    constexpr double kBow = 0.12;  // of its length
    const QPointF from = places[std::size_t(edge.from)], to = places[std::size_t(edge.to)];
    // The edge's own ends are skipped by position, since they lie on the segment and would bar
    // every edge.
    const bool isBarred = std::ranges::any_of(places, [&](QPointF place) {
        return place != from && place != to && distanceToSegment(place, from, to) < kEdgeReach;
    });
    if (!isBarred) return {from, to};
    // `aside` is `way` turned by a quarter and equally long, which makes kBow a share of the
    // edge's length. It flips with the direction, so two opposite edges bow to different sides.
    const QPointF way = to - from, aside(-way.y(), way.x());
    QPolygonF line;
    for (int i = 0; i <= kPieces; ++i) {
        const double t = double(i) / kPieces;
        // 4t(1 - t) is 0 at both ends and 1 in the middle, so the line still meets its nodes. An
        // edge of 200 pixels stands off by 24 at most.
        line << from + t * way + 4 * t * (1 - t) * kBow * aside;
    }
    return line;
}

}  // namespace

TransitionGraphPanel::TransitionGraphPanel(EditorContext& session)
    : session_(session), graph_(session.part<TransitionGraphService>()) {}

/// "Base" in the middle, the others around it from the top on.
std::vector<QPointF> TransitionGraphPanel::places(const QSizeF& size) const {
    // A graph must exist here. The result has one place for each node in the same order, so a
    // node's index also finds its place.
    const auto& nodes = graph_.graph()->nodes;
    const QPointF middle(size.width() / 2, size.height() / 2);
    const double radius = 0.38 * std::min(size.width(), size.height());
    const auto around = std::ranges::count_if(nodes, [](const auto& node) { return !node.isBase; });
    std::vector<QPointF> places;
    int next = 0;
    for (const TransitionGraph::Node& node : nodes) {
        // Only nodes other than base advance `next`, so base leaves no gap in the ring. As y grows
        // downwards, four of them stand at the top, right, bottom and left. The std::max avoids a
        // division by zero when base is alone.
        const double angle = 2 * std::numbers::pi * next / double(std::max<std::ptrdiff_t>(around, 1)) - std::numbers::pi / 2;
        places.push_back(node.isBase ? middle : middle + radius * QPointF(std::cos(angle), std::sin(angle)));
        next += !node.isBase;
    }
    return places;
}

// The document's name comes first, so a rename shows without computing the graph again. The node's
// own name serves when it has no expression or the document has lost it.
QString TransitionGraphPanel::labelOf(const TransitionGraph::Node& node) const {
    const ExpressionKeyframe* const expression =
        node.expressionId ? session_.document.part<ExpressionList>().findById(*node.expressionId) : nullptr;
    return expression ? expression->name : node.name;
}

View TransitionGraphPanel::build() {
    watch(graph_);
    watch(session_.document.part<ExpressionList>());
    const auto& trainer = watch(session_.part<KernelTrainer>());
    if (!graph_.graph())
        return view<KEmptyState>({.icon = "git-branch",
                                  .message = trainer.isReady() ? motionMessages().computeFromClipsToBuildTheGraph()
                                                               : motionMessages().trainTheKernelFirstForTheGraph()});
    const bool pictured = hovered_.has_value();
    // Thumbnails are watched only while a card shows one, so their changes cause no rebuild
    // otherwise.
    if (pictured) watch(session_.part<ExpressionThumbnails>());
    static int states = 0;
    const auto draw = [this](const QSizeF& size) {
        ExpressionSpacePainter painter;
        // Painting comes later than build(), and the graph may have gone in between.
        if (!graph_.graph()) return painter;
        const std::vector<QPointF> at = places(size);
        const auto edges = graph_.visibleEdges();
        // The line's strength counts from the threshold, but its label tells the raw value: at a
        // threshold of 0.5, an edge of 0.75 is painted with 0.5 and labelled 75 %.
        const double room = std::max(1 - graph_.threshold(), 1e-6);
        for (const TransitionGraph::Edge& edge : edges)
            painter.ways.push_back(
                {.line = lineOf(edge, at),
                 .strength = std::clamp((edge.strength - graph_.threshold()) / room, 0.0, 1.0),
                 .width = 0.5 * std::min(edge.count, 6) + 1,
                 .label = edges.size() > kMostLabelledWays ? QString()
                                                           : commonMessages().percent(std::lround(100 * edge.strength))});
        const auto& nodes = graph_.graph()->nodes;
        for (std::size_t i = 0; i < nodes.size(); ++i)
            painter.points.push_back({.at = at[i],
                                      .label = labelOf(nodes[i]),
                                      .radius = nodes[i].isBase ? 8.0 : 6.0,
                                      .isHovered = hovered_ == int(i)});
        // The hovered index may come from an earlier, larger graph, so it is checked against the
        // present nodes.
        if (hovered_ && *hovered_ < int(nodes.size())) {
            const TransitionGraph::Node& node = nodes[std::size_t(*hovered_)];
            const auto& list = session_.document.part<ExpressionList>();
            painter.card = {.at = at[std::size_t(*hovered_)],
                            .picture = expressionPicture(
                                session_, node.expressionId ? list.findById(*node.expressionId) : nullptr),
                            .title = labelOf(node)};
        }
        return painter;
    };
    return view<KPlot>({
                           .label = motionMessages().transitionGraph(),
                           .painting = Painting(GraphPainter{draw, ++states}),
                           .cursorAt =
                               [this](const PlotPoint& point) {
                                   return nodeAt(point) || edgeAt(point) ? Qt::PointingHandCursor : Qt::ArrowCursor;
                               },
                           .onTap = [this](const PlotPoint& point) { open(point); },
                           .onHover = [this](const std::optional<PlotPoint>& point) { hover(point); },
                       })
        .expand();
}

std::optional<int> TransitionGraphPanel::nodeAt(const PlotPoint& point) const {
    // The test for no nodes is needed because the nearest one is dereferenced below without
    // another check.
    if (!graph_.graph() || graph_.graph()->nodes.empty()) return std::nullopt;
    const std::vector<QPointF> at = places(point.size);
    const auto distance = [&](QPointF place) { return std::hypot(place.x() - point.at.x(), place.y() - point.at.y()); };
    const auto nearest = std::ranges::min_element(at, {}, distance);
    return distance(*nearest) < kNodeReach ? std::optional(int(nearest - at.begin())) : std::nullopt;
}

// Returns a copy of the edge, since `edges` is local to this call. The distance is taken to the
// line as drawn, so a bowed edge is hit along its bow.
std::optional<TransitionGraph::Edge> TransitionGraphPanel::edgeAt(const PlotPoint& point) const {
    const auto edges = graph_.visibleEdges();
    if (edges.empty()) return std::nullopt;
    const std::vector<QPointF> at = places(point.size);
    const auto distance = [&](const TransitionGraph::Edge& edge) {
        return distanceToLine(point.at, lineOf(edge, at));
    };
    const auto nearest = std::ranges::min_element(edges, {}, distance);
    return distance(*nearest) < kEdgeReach ? std::optional(*nearest) : std::nullopt;
}

void TransitionGraphPanel::hover(const std::optional<PlotPoint>& point) {
    const std::optional<int> node = point ? nodeAt(*point) : std::nullopt;
    // std::exchange stores the new node and returns the old one, so moving within one node causes
    // no rebuild. Leaving the plot gives no point, which clears the node and its card.
    if (std::exchange(hovered_, node) != node) requestRebuild();
}

void TransitionGraphPanel::open(const PlotPoint& point) {
    if (!graph_.graph()) return;
    const auto& nodes = graph_.graph()->nodes;
    std::optional<QString> source, target;
    // Nodes go before edges, because edges end in nodes and would otherwise compete for the same
    // tap. A node gives only a target; an edge needs an expression at both ends, or the tap does
    // nothing.
    if (const auto node = nodeAt(point)) {
        target = nodes[std::size_t(*node)].expressionId;
    } else if (const auto edge = edgeAt(point)) {
        source = nodes[std::size_t(edge->from)].expressionId;
        target = nodes[std::size_t(edge->to)].expressionId;
        if (!source) return;
    }
    if (!target) return;
    // An edge selects the expression that it starts from, a node its own.
    session_.part<DeleteTargetService>().choose(
        {.list = this, .isHighlighted = [] { return false; }},  // the graph highlights nothing that could be deleted
        [&] { session_.part<ExpressionController>().select(source.value_or(*target)); });
    // `source` is still empty after a tap on a node, so the editor is told only where the
    // transition leads.
    session_.part<TransitionEditor>().selectPair(source, *target);
    session_.workspace.openRigPanel(RigPanel::transition);
}

}  // namespace quillo
