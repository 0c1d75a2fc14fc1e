/*
 * Binds the vertices of a triangle mesh to closed loops and open chains drawn over it, then moves
 * the mesh as their samples move. precompute sorts the vertices into driven, pinned and free ones
 * and readies the solver; solve and changesOfX turn new samples into values at the held vertices
 * and let the solver fill in the rest. Both rest on one pairing: held_ lists the driven vertices
 * first, in the order of anchors_, so anchors_[i] belongs to held_[i]. The weights for closed
 * loops are worked out on the first solve, while changesOfX computes its own.
 */
#include "native/core/ffd/multi_loop_setup.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <iostream>
#include <limits>
#include <numeric>
#include <sstream>
#include <utility>

#include "native/rigbridge.h"

namespace Vantor::Core {

namespace {

// Vertices this close to an open chain, in mean edge lengths, lie on it.
constexpr double kChainReach = 0.9;
// An anchor beside an open chain follows this many of its segments.
constexpr std::size_t kSegmentsPerAnchor = 4;
// Every so many solves the log tells how far the loops moved.
constexpr std::uint32_t kReportEvery = 10;

std::atomic<std::uint32_t> solveCounter = 0;

double meanEdgeLength(std::span<const Point> rest, std::span<const Triangle> triangles) {
    double sum = 0;
    for (const Triangle& triangle : triangles) {
        for (int i = 0; i < 3; ++i) sum += length(rest[triangle[(i + 1) % 3]] - rest[triangle[i]]);
    }
    return triangles.empty() ? 1 : sum / (3.0 * triangles.size());
}

// Where each loop's samples begin, and one more for the end; empty when a size is negative or the
// sizes exceed the samples there are.
std::vector<std::size_t> loopOffsets(std::span<const std::int32_t> sizes, std::size_t sampleCount) {
    std::vector<std::size_t> offsets{0};
    offsets.reserve(sizes.size() + 1);
    for (const std::int32_t size : sizes) {
        // The last offset never exceeds the sample count, so the subtraction cannot wrap. Sizes 4
        // and 3 with 7 samples give 0, 4, 7; with 6 samples the 3 is more than the 2 left.
        if (size < 0 || static_cast<std::size_t>(size) > sampleCount - offsets.back()) return {};
        offsets.push_back(offsets.back() + size);
    }
    return offsets;
}

// The vertices that lie on the chain, and for every sample the vertex nearest to it.
std::vector<std::int32_t> chainSeeds(std::span<const Point> rest, std::span<const Point> chain, double reach) {
    std::vector<std::int32_t> seeds;
    Flags isSeed(rest.size(), 0);
    const auto add = [&](std::size_t v) {
        if (!std::exchange(isSeed[v], 1)) seeds.push_back(static_cast<std::int32_t>(v));
    };
    for (std::size_t v = 0; v < rest.size(); ++v) {
        for (std::size_t i = 0; i + 1 < chain.size(); ++i) {
            if (distanceToSegment(rest[v], chain[i], chain[i + 1]) > reach) continue;
            add(v);
            break;
        }
    }
    for (const Point sample : chain) {
        const auto nearer = [&](Point a, Point b) { return dot(a - sample, a - sample) < dot(b - sample, b - sample); };
        // Gives a chain seeds even where no vertex lies within reach. The mesh must have vertices
        // here, which precompute ensures by turning down a mesh without triangles.
        add(std::min_element(rest.begin(), rest.end(), nearer) - rest.begin());
    }
    return seeds;
}

// A quarter turn of the direction, (1, 0) to (0, 1). Without a length it is zero, so an offset
// along it vanishes.
Point unitNormal(Point direction) {
    const double size = length(direction);
    return size > 1e-12 ? Point{-direction.y / size, direction.x / size} : Point{};
}

}  // namespace

// Clears everything first, so a failed call leaves no binding from an earlier one. Among several
// loops, one with too few samples keeps its number but drives nothing.
bool MultiLoopSetup::precompute(const MeshView& mesh, const LoopSet& loops, std::int32_t maxDepth) {
    *this = {};
    rest_ = toPoints(mesh.points);
    triangles_ = toTriangles(mesh.indices, rest_.size());
    samples_ = toPoints(loops.points);
    loopStart_ = loopOffsets(loops.sizes, samples_.size());
    if (triangles_.empty() || loops.sizes.empty() || loopStart_.empty()) return false;

    std::vector<Entry> entries(loops.sizes.size());
    for (std::size_t e = 0; e < entries.size(); ++e) {
        entries[e].samples = boundLoop(static_cast<std::int32_t>(e));
        entries[e].closed = e >= loops.closed.size() || loops.closed[e] != 0;
        // A closed loop needs three samples to enclose anything, a chain two for one segment.
        entries[e].used = entries[e].samples.size() >= (entries[e].closed ? 3 : 2);
    }
    manyLoops_ = entries.size() > 1 || !entries[0].closed;
    if (manyLoops_) {
        bindToEntries(entries, maxDepth);
    } else if (samples_.size() >= 3) {
        // A lone closed loop takes every sample, whatever its stated size, and heldDisplacements
        // does the same with new points.
        loopStart_ = {0, samples_.size()};
        bindToOneLoop(samples_, maxDepth);
    }
    return ready();
}

std::span<const Point> MultiLoopSetup::boundLoop(std::int32_t loop) const {
    return std::span(samples_).subspan(loopStart_[loop], loopStart_[loop + 1] - loopStart_[loop]);
}

void MultiLoopSetup::weighSamples() {
    // Set before the work, so later solves skip it and reuse the weights, which depend on rest
    // positions and samples alone.
    if (std::exchange(isWeighed_, true)) return;
    for (std::size_t i = 0; i < anchors_.size(); ++i) {
        Anchor& anchor = anchors_[i];
        if (anchor.isClosed) anchor.weights = meanValueWeights(rest_[held_[i]], boundLoop(anchor.loop));
    }
}

void MultiLoopSetup::bindToOneLoop(std::span<const Point> loop, std::int32_t maxDepth) {
    const Adjacency adjacency = vertexAdjacency(rest_.size(), triangles_);
    const Flags boundary = meshBoundaryVertices(rest_.size(), triangles_);
    const Flags inside = pointsInPolygon(rest_, loop);
    const auto depths = hopDepths(closedRegionSeeds(inside, adjacency, boundary), adjacency, inside);

    classes_.assign(rest_.size(), VertexClass::Free);
    Flags pinned(rest_.size(), 0);
    for (std::size_t v = 0; v < rest_.size(); ++v) {
        // With maxDepth 0 only the rim is driven. Inside vertices deeper than maxDepth are neither
        // driven nor pinned and stay Free for the solver.
        if (depths[v] >= 0 && depths[v] <= maxDepth) {
            classes_[v] = VertexClass::Anchor;
            anchors_.push_back({0, true, {}, {}});
        }
        pinned[v] = !inside[v];
    }
    holdVertices(pinned);
}

void MultiLoopSetup::bindToEntries(std::vector<Entry>& entries, std::int32_t maxDepth) {
    const Adjacency adjacency = vertexAdjacency(rest_.size(), triangles_);
    const Flags boundary = meshBoundaryVertices(rest_.size(), triangles_);
    const double reach = kChainReach * meanEdgeLength(rest_, triangles_);

    Flags insideAny(rest_.size(), 0);
    bool anyClosed = false;
    for (Entry& entry : entries) {
        if (!entry.used) continue;
        if (entry.closed) {
            const Flags inside = pointsInPolygon(rest_, entry.samples);
            for (std::size_t v = 0; v < rest_.size(); ++v) insideAny[v] |= inside[v];
            anyClosed = true;
            entry.depths = hopDepths(closedRegionSeeds(inside, adjacency, boundary), adjacency, inside);
        } else {
            entry.depths = hopDepths(chainSeeds(rest_, entry.samples, reach), adjacency, {});
        }
    }

    // The nearest loop drives a vertex; between equally near ones an open chain goes first.
    std::vector<std::int32_t> order(entries.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_partition(order.begin(), order.end(), [&](std::int32_t e) { return !entries[e].closed; });
    std::vector<std::int32_t> owner(rest_.size(), -1);
    std::vector<std::int32_t> nearest(rest_.size(), std::numeric_limits<std::int32_t>::max());
    for (const std::int32_t e : order) {
        if (!entries[e].used) continue;
        for (std::size_t v = 0; v < rest_.size(); ++v) {
            const std::int32_t depth = entries[e].depths[v];
            // A tie leaves the vertex with the loop that came first in the order. At depth 2 from
            // a chain and 2 from a closed loop the chain keeps it; at 1 the closed loop would take
            // it.
            if (depth < 0 || depth > maxDepth || depth >= nearest[v]) continue;
            nearest[v] = depth;
            owner[v] = e;
        }
    }

    classes_.assign(rest_.size(), VertexClass::Free);
    Flags pinned(rest_.size(), 0);
    std::vector<std::size_t> owned(entries.size(), 0);
    for (std::size_t v = 0; v < rest_.size(); ++v) {
        // Closed loops pin whatever lies outside all of them. With chains alone there is no
        // outside, so the mesh boundary is held instead. A driven vertex may be flagged here too;
        // holdVertices lets the anchor win.
        pinned[v] = anyClosed ? !insideAny[v] : boundary[v];
        if (owner[v] < 0) continue;
        const Entry& entry = entries[owner[v]];
        classes_[v] = VertexClass::Anchor;
        ++owned[owner[v]];
        if (entry.closed) {
            anchors_.push_back({owner[v], true, {}, {}});
        } else {
            anchors_.push_back({owner[v], false, {}, segmentAnchors(rest_[v], entry.samples)});
        }
    }
    holdVertices(pinned);

    std::ostringstream line;
    line << "[FFD] precomputeMultiLoop: " << entries.size() << " entries, ready=" << ready() << " | ";
    for (std::size_t e = 0; e < entries.size(); ++e) {
        const auto& depths = entries[e].depths;
        line << "entry" << e << "(" << (entries[e].closed ? "closed" : "open")
             << ",samples=" << (entries[e].used ? entries[e].samples.size() : 0)
             << ",seeds=" << std::count(depths.begin(), depths.end(), 0) << ",anchors=" << owned[e] << ") ";
    }
    line << "\n";
    std::cout << line.str() << std::flush;
}

// Classifies the pinned vertices that no loop drives, and prepares the solver.
void MultiLoopSetup::holdVertices(const Flags& pinned) {
    // Rising vertex order, as when anchors_ was filled, and a pass of its own so that pinned
    // vertices follow. Anchors at 3 and 7 with 1 pinned give held_ = 3, 7, 1.
    for (std::size_t v = 0; v < rest_.size(); ++v) {
        if (classes_[v] == VertexClass::Anchor) held_.push_back(static_cast<std::int32_t>(v));
    }
    for (std::size_t v = 0; v < rest_.size(); ++v) {
        if (classes_[v] == VertexClass::Anchor || !pinned[v]) continue;
        classes_[v] = VertexClass::Pinned;
        held_.push_back(static_cast<std::int32_t>(v));
    }
    solver_.precompute(rest_, triangles_, held_);
}

// Places the point by a share along each segment and an offset across it, then keeps the nearest
// few, weighted by closeness.
std::vector<MultiLoopSetup::SegmentAnchor> MultiLoopSetup::segmentAnchors(Point point, std::span<const Point> chain) {
    struct Candidate {
        SegmentAnchor anchor;
        double distance;
    };
    std::vector<Candidate> candidates;
    double chainLength = 0;
    for (std::size_t i = 0; i + 1 < chain.size(); ++i) {
        const Point along = chain[i + 1] - chain[i];
        const double squared = dot(along, along);
        chainLength += std::sqrt(squared);
        // A segment without length has no direction to measure along. Skipping it leaves the
        // others' numbers as they are in the chain.
        if (squared < 1e-12) continue;
        const Point away = point - chain[i];
        // Not clamped, so that place and offset give back the point itself at rest, even past the
        // end. For the segment (0, 0) to (10, 0) the point (13, 4) gets t = 1.3 and offset 4,
        // while its distance is 5.
        const double t = dot(away, along) / squared;
        candidates.push_back({{static_cast<std::int32_t>(i), t, dot(away - t * along, unitNormal(along)), 0},
                              distanceToSegment(point, chain[i], chain[i + 1])});
    }
    std::stable_sort(candidates.begin(), candidates.end(),
                     [](const Candidate& a, const Candidate& b) { return a.distance < b.distance; });
    if (candidates.size() > kSegmentsPerAnchor) candidates.resize(kSegmentsPerAnchor);

    // On the chain itself the distance is 0; this keeps the nearest segment from counting alone.
    const double softening = std::max(0.05 * chainLength / (chain.size() - 1), 1e-6);
    double sum = 0;
    for (Candidate& candidate : candidates) {
        // With a mean segment length of 10 the softening is 0.5: a segment at distance 0 weighs 1
        // / 0.25 = 4, one at 4.5 weighs 1 / 25 = 0.04, before the division by the sum.
        candidate.anchor.weight = 1 / std::pow(candidate.distance + softening, 2);
        sum += candidate.anchor.weight;
    }
    std::vector<SegmentAnchor> anchors;
    for (Candidate& candidate : candidates) {
        if (sum > 0) candidate.anchor.weight /= sum;
        anchors.push_back(candidate.anchor);
    }
    return anchors;
}

// Falls back to the rest position, thus no displacement, when the samples do not fit the binding.
// A closed loop needs exactly as many samples as weights; a chain only needs the segments its
// anchor follows.
Point MultiLoopSetup::anchorTarget(const Anchor& anchor, Point rest, std::span<const Point> samples) const {
    Point target;
    if (!anchor.weights.empty()) {
        if (anchor.weights.size() != samples.size()) return rest;
        for (std::size_t i = 0; i < samples.size(); ++i) target = target + anchor.weights[i] * samples[i];
        return target;
    }
    if (anchor.segments.empty()) return rest;  // a chain without length
    for (const SegmentAnchor& place : anchor.segments) {
        if (static_cast<std::size_t>(place.segment) + 1 >= samples.size()) return rest;
        const Point from = samples[place.segment];
        const Point along = samples[place.segment + 1] - from;
        // The share stretches with the segment while the offset keeps its length. A point halfway
        // along and 2 above a segment from (0, 0) to (10, 0) goes to (10, 2) when the segment's
        // end moves to (20, 0).
        target = target + place.weight * (from + place.along * along + place.offset * unitNormal(along));
    }
    return target;
}

std::vector<Point> MultiLoopSetup::heldDisplacements(std::span<const float> loopPoints,
                                                     std::span<const std::int32_t> loopSizes) const {
    const std::vector<Point> samples = toPoints(loopPoints);
    std::vector<std::span<const Point>> loops;
    if (manyLoops_) {
        std::size_t start = 0;
        for (const std::int32_t size : loopSizes) {
            const std::size_t left = samples.size() - start;
            // A negative size counts as 0 and a size too large takes what is left: 4 and 5 with 7
            // samples give 4 and 3. So no subspan leaves the list.
            const std::size_t count = std::min<std::size_t>(std::max(size, 0), left);
            loops.push_back(std::span(samples).subspan(start, count));
            start += count;
        }
        std::int32_t expected = 0;
        for (const Anchor& anchor : anchors_) expected = std::max(expected, anchor.loop + 1);
        if (loops.size() != static_cast<std::size_t>(expected)) {
            std::ostringstream line;
            line << "[FFD] solveMultiLoop: ENTRY COUNT MISMATCH -- setup saw " << expected
                 << " entries, this solve call has " << loops.size()
                 << ". Targets for entries beyond the smaller count are WRONG this frame.\n";
            std::cout << line.str() << std::flush;
        }
    } else {
        loops.push_back(samples);
    }

    std::vector<Point> displacements(anchors_.size());
    for (std::size_t i = 0; i < anchors_.size(); ++i) {
        const Anchor& anchor = anchors_[i];
        const Point rest = rest_[held_[i]];
        if (static_cast<std::size_t>(anchor.loop) >= loops.size()) continue;
        displacements[i] = anchorTarget(anchor, rest, loops[anchor.loop]) - rest;
    }
    if (manyLoops_ && !loops.empty()) reportSolve(displacements, loops.size());
    return displacements;
}

void MultiLoopSetup::reportSolve(std::span<const Point> displacements, std::size_t loopCount) const {
    const std::uint32_t number = solveCounter++;
    if (number % kReportEvery != 0) return;
    std::vector<double> farthest(loopCount, 0.0);
    for (std::size_t i = 0; i < anchors_.size(); ++i) {
        const auto loop = static_cast<std::size_t>(anchors_[i].loop);
        if (loop < loopCount) farthest[loop] = std::max(farthest[loop], length(displacements[i]));
    }
    std::ostringstream line;
    line << "[FFD] solve#" << number << " loops=" << loopCount << " anchors=" << anchors_.size() << " maxDisp: ";
    for (std::size_t e = 0; e < loopCount; ++e) line << "e" << e << "=" << farthest[e] << " ";
    line << "\n";
    std::cout << line.str() << std::flush;
}

std::vector<Point> MultiLoopSetup::solve(std::span<const float> loopPoints,
                                         std::span<const std::int32_t> loopSizes) {
    std::vector<Point> points = rest_;
    if (!ready()) return points;
    // Has to come before heldDisplacements: a closed loop's anchor without weights stays at rest.
    weighSamples();
    const std::vector<Point> displacements = heldDisplacements(loopPoints, loopSizes);
    std::vector<double> values(rest_.size());
    // Both axes share the held vertices and are solved one after the other. The solver writes its
    // result over the values, so they are cleared for each axis.
    for (double Point::*axis : {&Point::x, &Point::y}) {
        std::fill(values.begin(), values.end(), 0.0);
        for (std::size_t i = 0; i < displacements.size(); ++i) values[held_[i]] = displacements[i].*axis;
        solver_.solve(values);
        for (std::size_t v = 0; v < points.size(); ++v) points[v].*axis += values[v];
    }
    return points;
}

// Hands use the change of every vertex's x, once for each of count times. moved holds one full set
// of samples per time, so 6 samples at 3 times make 36 numbers. The span shows a buffer filled
// again for the next time, so use has to copy what it wants to keep.
void MultiLoopSetup::changesOfX(std::span<const float> moved, std::size_t count,
                                const std::function<void(std::span<const double>)>& use) const {
    std::vector<double> values(rest_.size(), 0.0);
    if (!ready() || moved.size() != 2 * samples_.size() * count) {
        for (std::size_t time = 0; time < count; ++time) use(values);
        return;
    }
    struct Change {
        std::size_t time, sample;  // of its loop
        double x;
    };
    std::vector<std::vector<Change>> changes(loopStart_.size() - 1);  // by loop
    // Times run outermost, so each loop's list is in time order; the runs below need this. A
    // sample that moved in y alone is kept with x = 0, because it turns a chain's segments and so
    // their normals.
    for (std::size_t time = 0; time < count; ++time) {
        const float* const samples = moved.data() + 2 * samples_.size() * time;
        for (std::size_t loop = 0; loop < changes.size(); ++loop)
            for (std::size_t i = loopStart_[loop]; i < loopStart_[loop + 1]; ++i)
                if (samples[2 * i] != samples_[i].x || samples[2 * i + 1] != samples_[i].y)
                    changes[loop].push_back({time, i - loopStart_[loop], samples[2 * i] - samples_[i].x});
    }

    std::vector<double> targets(count * anchors_.size(), 0.0);  // of the anchors, time after time
    std::vector<double> weights;
    std::vector<Point> after;
    for (std::size_t i = 0; i < anchors_.size(); ++i) {
        const Anchor& anchor = anchors_[i];
        const Point rest = rest_[held_[i]];
        const std::span<const Point> before = boundLoop(anchor.loop);
        if (anchor.isClosed) {
            // The target is linear in the samples, so the moved ones alone decide the change: a
            // weight of 0.25 on a sample moved by 4 adds 1.
            writeMeanValueWeights(rest, before, weights);
            const std::vector<Change>& moves = changes[anchor.loop];
            for (auto change = moves.begin(); change != moves.end();) {
                const std::size_t time = change->time;
                double sum = 0;
                for (; change != moves.end() && change->time == time; ++change) sum += weights[change->sample] * change->x;
                targets[time * anchors_.size() + i] = sum;
            }
            continue;
        }
        // count is no valid time, so the first change passes; more changes at the same time are
        // skipped, as anchorTarget reads the whole chain at once.
        std::size_t seen = count;
        for (const Change& change : changes[anchor.loop]) {
            if (std::exchange(seen, change.time) == change.time) continue;
            const std::size_t first = 2 * (samples_.size() * change.time + loopStart_[anchor.loop]);
            after = toPoints(moved.subspan(first, 2 * before.size()));
            // The unit normal is not linear in the samples, so the chain's target is worked out
            // twice and the difference taken.
            targets[change.time * anchors_.size() + i] =
                anchorTarget(anchor, rest, after).x - anchorTarget(anchor, rest, before).x;
        }
    }
    for (std::size_t time = 0; time < count; ++time) {
        std::fill(values.begin(), values.end(), 0.0);
        for (std::size_t i = 0; i < anchors_.size(); ++i) values[held_[i]] = targets[time * anchors_.size() + i];
        solver_.solve(values);
        use(values);
    }
}

bool MultiLoopSetup::readField(std::int32_t kind, std::span<const float> deformed, std::vector<float>& field) const {
    field.clear();
    if (kind == kFfdFieldVertexClass) {
        for (const VertexClass each : classes_) {
            field.push_back(each == VertexClass::Anchor ? 1.0f : each == VertexClass::Pinned ? 0.0f : 2.0f);
        }
        return true;
    }
    if (kind != kFfdFieldDisplacement) return false;
    // Stops at the shorter list, so a partial deformed gives a shorter field. From (0, 0) to (3,
    // 4) the value is 5.
    for (std::size_t v = 0; v < std::min(rest_.size(), deformed.size() / 2); ++v) {
        field.push_back(static_cast<float>(length(Point{deformed[2 * v], deformed[2 * v + 1]} - rest_[v])));
    }
    return true;
}

std::size_t MultiLoopSetup::memoryBytes() const {
    const auto bytes = [](const auto&... lists) { return (std::span(lists).size_bytes() + ...); };
    // Counts elements in use, not spare capacity. The lists inside each anchor lie outside
    // anchors_ itself, so they are added one by one below.
    std::size_t sum = bytes(rest_, samples_, loopStart_, triangles_, classes_, anchors_, held_) + solver_.memoryBytes();
    for (const Anchor& anchor : anchors_) sum += bytes(anchor.weights, anchor.segments);
    return sum;
}

}  // namespace Vantor::Core
