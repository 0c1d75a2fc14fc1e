/*
 * Works out which trained faces follow each other in the recordings. compute() measures how alike
 * sampled frames are to each face of the fit, and addTransitions() turns a take's frames into runs
 * of one face and the passages between runs into edges. The work shares the thread with the rest
 * of the editor by pausing in short turns, so reset() or a new training can come in between. The
 * finished graph replaces the former one at the very end, and visibleEdges() filters it by the
 * threshold.
 */
#include "app/rig/transitions/transition_graph.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include <QCoroTimer>
#include <QElapsedTimer>

#include "app/base/guarded.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/files/tracker/frame_file.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/tracker/drive/frame_drive.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

namespace {

// The number of frames that the stride aims at. Frames after a gap of kFarApartMs or more are
// taken besides, so the total can be higher.
constexpr qint64 kMostFrames = 20000;
constexpr qint64 kFarApartMs = 66;
constexpr qint64 kLongestTurnMs = 8;

/// Neighbouring frames that are all most like the same node.
struct Run {
    // An index into the similarities of a frame, and so into the graph's nodes. Both first and
    // last belong to the run.
    int node = 0;
    std::size_t first = 0;
    std::size_t last = 0;

    std::size_t middle() const { return (first + last) / 2; }
};

int mostAlike(const std::vector<double>& frame) {
    // The first of equals wins, since only a greater value replaces it.
    int best = 0;
    for (int i = 1; i < int(frame.size()); ++i)
        if (frame[i] > frame[best]) best = i;
    return best;
}

// Frames most like 0, 0, 2, 2, 2, 1 give the runs 0 to 1, 2 to 4 and 5 to 5. Neighbouring runs
// differ in their node, so each border between them is a passage.
std::vector<Run> runsOf(std::span<const std::vector<double>> frames) {
    std::vector<Run> runs;
    for (std::size_t i = 0; i < frames.size(); ++i) {
        const int node = mostAlike(frames[i]);
        if (runs.empty() || runs.back().node != node) runs.push_back({node, i, i});
        runs.back().last = i;
    }
    return runs;
}

}  // namespace

void addTransitions(std::span<const std::vector<double>> frames, std::vector<TransitionGraph::Edge>& edges) {
    const std::vector<Run> runs = runsOf(frames);
    for (std::size_t i = 1; i < runs.size(); ++i) {
        const int a = runs[i - 1].node, b = runs[i].node;
        // A third face on the way would be more like the frame than both ends are.
        double directness = std::numeric_limits<double>::infinity();
        // From the middle of one run to the middle of the next, each frame counts with the end it
        // is more like, and the lowest of these is kept: 0.9, 0.6 and 0.8 give 0.6.
        for (std::size_t frame = runs[i - 1].middle(); frame <= runs[i].middle(); ++frame)
            directness = std::min(directness, std::max(frames[frame][a], frames[frame][b]));
        // Comparisons with NaN can leave the starting infinity in place, which must not become the
        // strength of an edge.
        if (!std::isfinite(directness)) continue;

        // Both directions share one edge, with the lower index first.
        const int from = std::min(a, b), to = std::max(a, b);
        auto edge = std::ranges::find_if(edges, [&](const auto& other) { return other.from == from && other.to == to; });
        if (edge == edges.end()) edge = edges.insert(edges.end(), {.from = from, .to = to});
        // The most direct passage sets the strength, while the count grows with every passage.
        // Edges from earlier takes are in the same list and grow on.
        edge->strength = std::max(edge->strength, directness);
        ++edge->count;
    }
}

FrameSampling::FrameSampling(qint64 frameCount)
    : stride_(std::max<qint64>((frameCount + kMostFrames - 1) / kMostFrames, 1)) {}

void FrameSampling::beginTake() {
    // Times of different takes can't be compared; with none stored, the first frame of the take is
    // taken.
    last_.reset();
    skipped_ = 0;
}

bool FrameSampling::takes(qint64 milliseconds) {
    const bool isClose = last_ && milliseconds - *last_ < kFarApartMs;
    // With a stride of 3 and frames 16 ms apart, the one at 0 is taken, those at 16 and 32 are
    // skipped, and the one at 48 is taken. Frames far apart bypass the count.
    if (isClose && ++skipped_ < stride_) return false;
    skipped_ = 0;
    last_ = milliseconds;
    return true;
}

void TransitionGraphService::reset() {
    // A running compute() sees this after its pause and returns without its closing lines, so the
    // smoothing and the busy state are put back here.
    guard_.renew();
    graph_.reset();
    if (std::exchange(isBusy_, false)) session_.part<KernelTrainer>().setSmoothing(true);  // as after compute()
    frameCount_ = 0;
    notifyListeners();
}

void TransitionGraphService::setThreshold(double threshold) {
    threshold_ = std::clamp(threshold, 0.0, 1.0);
    notifyListeners();
}

std::vector<TransitionGraph::Edge> TransitionGraphService::visibleEdges() const {
    if (!graph_) return {};
    std::vector<TransitionGraph::Edge> edges = graph_->edges;
    // Works on a copy, so lowering the threshold later brings edges back. A strength equal to the
    // threshold stays.
    std::erase_if(edges, [this](const TransitionGraph::Edge& edge) { return edge.strength < threshold_; });
    return edges;
}

TransitionGraph TransitionGraphService::emptyGraph() const {
    const QString baseName = QStringLiteral("Base");
    const auto& expressions = session_.document.part<ExpressionList>();
    TransitionGraph graph;
    bool hasBase = false;
    // The nodes keep the order of the fit's faces, because the similarities are matched to them by
    // index.
    for (const TrainedKernel::Keyframe& face : session_.part<KernelTrainer>().fit()->keyframes) {
        const QString& id = face.expressionId;
        const ExpressionKeyframe* const expression = expressions.findById(id);
        // The name from the training or the present one may mark the base, and just the first
        // match counts.
        const bool isBase = !hasBase && (face.name == baseName || (expression && expression->name == baseName));
        hasBase |= isBase;
        graph.nodes.push_back({face.name, id.isEmpty() ? std::nullopt : std::optional(id), isBase});
    }
    return graph;
}

Task<> TransitionGraphService::compute() {
    if (isBusy_) co_return;
    const auto& data = session_.document.part<MocapLibrary>().data();
    auto& trainer = session_.part<KernelTrainer>();
    if (!trainer.isReady() || data.recordings.empty()) {
        notifyListeners();
        co_return;
    }
    const WeakGuard alive = guard_.watch();
    // Copied, because the library may change during a pause.
    const std::vector<Recording> takes = data.recordings;  // their frames are shared
    // Held to the end, so that the comparison after each pause can tell whether the model is still
    // the same.
    const std::shared_ptr<const TrainedKernel> fit = trainer.fit();
    TransitionGraph graph = emptyGraph();
    isBusy_ = true;
    frameCount_ = 0;
    notifyListeners();
    trainer.setSmoothing(false);
    try {
        qint64 frames = 0;
        // Counted over all takes, so they share one stride.
        for (const Recording& take : takes) frames += take.frameCount();
        FrameSampling sampling(frames);
        QElapsedTimer turn;
        turn.start();
        for (const Recording& take : takes) {
            FrameFileReader reader(take.frameFile());
            // Begun anew for each take, so the end of one and the start of the next don't make a
            // passage.
            std::vector<std::vector<double>> similarities;
            sampling.beginTake();
            for (quint32 i = 0; i < reader.frameCount(); ++i) {
                const qsizetype place = reader.position();
                // Skipping yields the frame's time without reading the face. A frame that is taken
                // is read by going back to its place.
                if (sampling.takes(reader.skipFrame())) {
                    reader.seek(place);
                    const TrackerFrame face = reader.readFrame();
                    auto alike = trainer.similaritiesOf(kernelSampleFromFrame(face, fit->schema));
                    // addTransitions() indexes frames by node, so one of another length is left
                    // out, though it still counts as looked at.
                    if (alike.size() == graph.nodes.size()) similarities.push_back(std::move(alike));
                    ++frameCount_;
                }
                if (turn.elapsed() < kLongestTurnMs) continue;
                notifyListeners();
                co_await QCoro::sleepFor(std::chrono::milliseconds(0));
                // Checked before members are touched again after the pause.
                if (!alive) co_return;
                // Similarities to another model's faces wouldn't match the nodes. The throw leads
                // to the log below, and the former graph stays.
                if (trainer.fit() != fit) throw std::runtime_error("the model was trained anew meanwhile");
                turn.start();
            }
            addTransitions(similarities, graph.edges);
        }
        graph.frameCount = frameCount_;
        graph_ = std::move(graph);
    } catch (...) {
        logCurrentError("TransitionGraphService");
    }
    trainer.setSmoothing(true);
    isBusy_ = false;
    notifyListeners();
}

}  // namespace quillo
