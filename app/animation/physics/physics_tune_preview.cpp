/*
 * Shakes a group of linked nodes in the engine and measures how it follows. The selected node
 * decides the group, the group's fixed nodes are driven, and the node most links away from them is
 * watched. Each frame moves the driven nodes and anchors by one offset, steps the body and records
 * input, response and all positions; the curve functions then turn the two series into lag,
 * overshoot, settling time and swings. Apart from the model's own indices, nodes are named by
 * their place in the ascending group.
 */
#include "app/animation/physics/physics_tune_preview.h"

#include <algorithm>
#include <cmath>

#include "app/animation/physics/physics_solver.h"

namespace quillo {

namespace {

double distance(QPointF a, QPointF b) { return std::hypot(a.x() - b.x(), a.y() - b.y()); }

double smoothstep(double x) {
    x = std::clamp(x, 0.0, 1.0);
    return x * x * (3 - 2 * x);
}

double largest(std::span<const double> values, double from = 0) {
    double result = 0;
    for (const double value : values) result = std::max(result, std::abs(value - from));
    return result;
}

// A binary search, so the group must be ascending, as physicsComponent returns it. Gives -1 for a
// node outside the group.
int placeIn(std::span<const int> group, int node) {
    const auto found = std::ranges::lower_bound(group, node);
    return found != group.end() && *found == node ? int(found - group.begin()) : -1;
}

/// How far the driven nodes are moved over time.
struct DriveSignal {
    TuneMotion motion;
    double ramp;  // seconds

    // The ramp is the time to cover the amplitude at the asked speed: 60 pixels at 240 a second
    // take 0.25 seconds. The floors keep a speed of zero from dividing and a tiny amplitude from
    // becoming a jump.
    explicit DriveSignal(const TuneMotion& asked)
        : motion(asked), ramp(std::max(asked.amplitude / std::max(asked.speed, 0.001), 0.05)) {}

    // Room for a ramp up, a ramp down and two seconds to swing out: a ramp of 0.5 gives 3 seconds.
    double duration() const { return std::clamp(2 * ramp + 2, 2.5, 12.0); }
    double at(double t) const {
        constexpr double kStart = 0.15;
        // Zero until kStart, since smoothstep clamps negative input, so a step or impulse begins
        // with a short rest.
        const double up = smoothstep((t - kStart) / ramp) * motion.amplitude;
        switch (motion.signal) {
            case PreviewInput::step: return up;
            // The fall begins just when the rise is complete, so the full amplitude is reached.
            case PreviewInput::impulse: return up * (1 - smoothstep((t - ramp - kStart) / ramp));
            case PreviewInput::sine:
                // Dividing speed by amplitude gives the angular rate at which the fastest point of
                // the sine moves at the asked speed.
                return motion.amplitude * std::sin(motion.speed / std::max(motion.amplitude, 0.001) * t);
            // Nothing is driven here; the motion comes from the sag, which the solver keeps for
            // this signal.
            case PreviewInput::gravity: return 0;
        }
        return 0;
    }
};

}  // namespace

// ---- The group ----

std::vector<int> physicsComponent(const PhysicsModel& model, int start) {
    const int count = int(model.nodes.size());
    if (start < 0 || start >= count) return {};
    std::vector<bool> seen(std::size_t(count), false);
    std::vector<int> open{start}, group;
    // Nodes are marked when they are put on the list, not when taken off, so a loop of links can't
    // add one twice.
    seen[std::size_t(start)] = true;
    while (!open.empty()) {
        const int node = open.back();
        open.pop_back();
        group.push_back(node);
        for (const int link : model.nodes[std::size_t(node)].links) {
            if (link < 0 || link >= count || seen[std::size_t(link)]) continue;
            seen[std::size_t(link)] = true;
            open.push_back(link);
        }
    }
    // The walk finds nodes in no useful order; placeIn relies on this sort.
    std::ranges::sort(group);
    return group;
}

std::vector<int> drivenNodes(const PhysicsModel& model, std::span<const int> group) {
    std::vector<int> driven;
    for (std::size_t i = 0; i < group.size(); ++i)
        if (model.nodes[std::size_t(group[i])].fixed) driven.push_back(int(i));
    if (driven.empty() && !group.empty()) driven.push_back(0);
    return driven;
}

int pickProbeNode(const PhysicsModel& model, std::span<const int> group, std::span<const int> driven,
                  int selectedNode) {
    // Links to walk from the nearest driven node, found breadth first; -1 stays where no link
    // leads. In a chain of four that is fixed at the top they are 0, 1, 2, 3, and the last node is
    // watched.
    std::vector<int> hops(group.size(), -1);
    std::vector<int> queue(driven.begin(), driven.end());
    for (const int place : driven) hops[std::size_t(place)] = 0;
    for (std::size_t i = 0; i < queue.size(); ++i) {
        for (const int link : model.nodes[std::size_t(group[std::size_t(queue[i])])].links) {
            const int place = placeIn(group, link);
            if (place < 0 || hops[std::size_t(place)] >= 0) continue;
            hops[std::size_t(place)] = hops[std::size_t(queue[i])] + 1;
            queue.push_back(place);
        }
    }
    int probe = -1;
    for (int place = 0; place < int(group.size()); ++place) {
        if (std::ranges::find(driven, place) != driven.end()) continue;
        // Starts below -1, so that even a node without a path is chosen over none.
        const int best = probe < 0 ? -2 : hops[std::size_t(probe)];
        const int here = hops[std::size_t(place)];
        if (here > best || (here == best && group[std::size_t(place)] == selectedNode)) probe = place;
    }
    return probe;
}

TuneRanges tuneRanges(const PhysicsModel& model, int selectedNode) {
    const std::vector<int> group = physicsComponent(model, selectedNode);
    double reach = 0;
    if (group.size() >= 2) {
        // A group of two or more has at least one driven node, so front() is there.
        const QPointF root = model.nodes[std::size_t(group[std::size_t(drivenNodes(model, group).front())])].point;
        for (const int node : group) reach = std::max(reach, distance(model.nodes[std::size_t(node)].point, root));
    }
    // A lone node, or nodes that lie on top of each other, give no size to go by.
    if (reach < 1) reach = 120;
    const double frequency = std::max(model.params.value_or(defaultPhysicsParams).frequency, 0.05);
    // With a reach of 100 and a frequency of 2, the amplitude is 50 and the speed 400, so the move
    // takes 0.125 seconds, a quarter of the 0.5 second swing.
    const double speed = 2 * reach * frequency;  // half the reach in a quarter of a swing
    return {.amplitude = 0.5 * reach,
            .maxAmplitude = 2 * reach,
            .speed = speed,
            .minSpeed = speed / 8,
            .maxSpeed = 4 * speed};
}

// ---- The test ----

PhysicsTuneResult physicsTunePreview(const EngineBindings& engine, const PhysicsModel& model, int selectedNode,
                                     const TuneMotion& motion) {
    const std::vector<int> group = physicsComponent(model, selectedNode);
    const std::vector<int> driven = drivenNodes(model, group);
    const int probe = group.size() < 2 ? -1 : pickProbeNode(model, group, driven, selectedNode);
    if (probe < 0) return {};

    const auto isDriven = [&](int place) { return std::ranges::find(driven, place) != driven.end(); };
    // Sag is zero except for the gravity test; otherwise the nodes would sink by themselves and
    // blur the answer to the drive.
    PhysicsSolver solver(engine, model, group, isDriven,
                         motion.signal == PreviewInput::gravity ? std::nullopt : std::optional(0.0));
    if (solver.isEmpty()) return {};

    PhysicsTuneResult result{.nodes = int(group.size()), .driven = driven};
    // Both ends of a link list it, so it is taken from the lower one only.
    for (const int node : group)
        for (const int link : model.nodes[std::size_t(node)].links)
            if (const int other = placeIn(group, link); node < link && other >= 0)
                result.links.emplace_back(placeIn(group, node), other);

    const auto rest = [&](int place) { return model.nodes[std::size_t(group[std::size_t(place)])].point; };
    const QPointF way = motion.direction == PreviewDirection::across ? QPointF(1, 0) : QPointF(0, 1);
    const DriveSignal signal(motion);
    const int frames = int(std::lround(signal.duration() / kPhysicsStep));
    for (int frame = 0; frame < frames; ++frame) {
        const double offset = signal.at(frame * kPhysicsStep);
        // Places are set from the rest position each frame, so rounding doesn't add up. The
        // anchors get the same offset, or they would hold the body back.
        for (const int place : driven) solver.setNodePosition(place, rest(place) + offset * way);
        for (std::size_t anchor = 0; anchor < solver.anchorNodes().size(); ++anchor)
            solver.setAnchorTarget(int(anchor), rest(solver.anchorNodes()[anchor]) + offset * way);
        solver.wake();
        solver.step();
        // The next call overwrites these positions, which is why each frame is copied.
        const std::span<const QPointF> positions = solver.positions();
        result.input.push_back(offset);
        result.response.push_back(QPointF::dotProduct(positions[std::size_t(probe)] - rest(probe), way));
        result.frames.emplace_back(positions.begin(), positions.end());
    }
    result.lag = tuneLag(result.response, result.input);
    result.overshoot = tuneOvershoot(result.response);
    result.settle = tuneSettleTime(result.response);
    result.oscillations = tuneOscillations(result.response);
    return result;
}

// ---- What it tells ----

namespace {

constexpr double kNoMotion = 1e-6;  // pixels

}  // namespace

double tuneLag(std::span<const double> response, std::span<const double> input) {
    // If the input ends at 50, both curves are timed at 25: reached at frames 12 and 18, that is a
    // lag of 6 / 60, or 0.1 seconds. An input that ends at zero has no such point and gives NaN.
    const double half = input.empty() ? 0 : std::abs(input.back()) / 2;
    const auto reaches = [half](double value) { return std::abs(value) >= half; };
    const auto answer = std::ranges::find_if(response, reaches);
    const auto cause = std::ranges::find_if(input, reaches);
    if (half < kNoMotion || answer == response.end() || cause == input.end())
        return std::numeric_limits<double>::quiet_NaN();
    return double((answer - response.begin()) - (cause - input.begin())) * kPhysicsStep;
}

double tuneOvershoot(std::span<const double> response) {
    const double end = response.empty() ? 0 : std::abs(response.back());
    // A peak of 60 with an end of 50 gives 1.2. An end near zero can't be divided by and counts as
    // no overshoot.
    return end < kNoMotion ? 1 : largest(response) / end;
}

double tuneSettleTime(std::span<const double> response) {
    if (response.empty()) return std::numeric_limits<double>::quiet_NaN();
    const double end = response.back();
    // Five percent of the end value, but at least half a pixel: an end of 50 allows 2.5 to either
    // side.
    const double band = std::max(std::abs(end) * 0.05, 0.5);
    // Searched from the back, for the last frame outside the band; the frame after it is where the
    // curve has come to stay.
    for (std::size_t i = response.size(); i-- > 0;)
        if (std::abs(response[i] - end) > band) return double(i + 1) * kPhysicsStep;
    return 0;
}

int tuneOscillations(std::span<const double> response) {
    if (response.size() < 3) return 0;
    const double end = response.back();
    const double band = std::max(0.05 * largest(response, end), 0.25);
    int count = 0, side = 0;
    for (const double value : response) {
        // Values close to the end leave the side as it was, so small jitter around it isn't
        // counted as swinging.
        if (std::abs(value - end) < band) continue;
        const int now = value > end ? 1 : -1;
        count += side != 0 && now != side;
        side = now;
    }
    return count;
}

}  // namespace quillo
