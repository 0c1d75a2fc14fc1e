#pragma once

#include <optional>
#include <span>
#include <vector>

#include <QString>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/base/task.h"
#include "app/engine/context/editor_part.h"

namespace quillo {

struct EditorContext;

/// How performers get from one trained face to another.
struct TransitionGraph {
    struct Node {
        QString name{};                        // of the trained face
        std::optional<QString> expressionId{};
        bool isBase = false;  // of one node at most
    };
    /// In either direction, between two nodes; `from` is the lower one.
    struct Edge {
        int from = 0;
        int to = 0;
        double strength = 0;  // 0 to 1: how directly it was done, at best
        int count = 0;

        friend bool operator==(const Edge&, const Edge&) = default;
    };
    std::vector<Node> nodes{};
    std::vector<Edge> edges{};  // as they were first seen
    int frameCount = 0;         // that were looked at
};

/// Adds the transitions of one take, from how much each of its frames is like each node.
void addTransitions(std::span<const std::vector<double>> frames, std::vector<TransitionGraph::Edge>& edges);

/// Which frames of takes are looked at: those that are 66 ms apart in any case, and of the others so many that there are
/// about 20,000 in all.
class FrameSampling {
public:
    explicit FrameSampling(qint64 frameCount);
    void beginTake();
    bool takes(qint64 milliseconds);

private:
    const qint64 stride_;
    std::optional<qint64> last_;
    qint64 skipped_ = 0;
};

/// Finds the transitions in the takes of a document: `session.part<TransitionGraphService>()`. The last result stays
/// until the next one.
class TransitionGraphService final : public ChangeNotifier, public EditorPart {
public:
    explicit TransitionGraphService(EditorContext& session) : session_(session) {}

    /// Looks through all takes, a little in each turn of the event loop. Nothing without a trained kernel or takes.
    Task<> compute();
    bool isBusy() const { return isBusy_; }
    /// Frames looked at so far.
    int frameCount() const { return frameCount_; }

    const std::optional<TransitionGraph>& graph() const { return graph_; }
    /// Weaker transitions are not shown.
    double threshold() const { return threshold_; }
    void setThreshold(double threshold);
    std::vector<TransitionGraph::Edge> visibleEdges() const;

    void reset() override;

private:
    TransitionGraph emptyGraph() const;

    EditorContext& session_;
    std::optional<TransitionGraph> graph_;
    double threshold_ = 0.7;
    bool isBusy_ = false;
    int frameCount_ = 0;
    LifetimeGuard guard_;
};

}  // namespace quillo
