/*
 * Turns a tracker's triangle list into the edges to draw and the rims of its openings, and picks
 * the two eyes from those rims. One topology is kept for the whole process and counts only for
 * faces with exactly as many points; for other counts the edges are guessed and cached by count.
 * Setting a topology drops what was derived from the former one, so pointers and references into
 * that must not be kept across the call.
 */
#include "app/tracker/face/face_mesh.h"

#include <algorithm>
#include <map>
#include <set>

#include "app/base/json_record.h"
#include "app/tracker/face/guess_wires.h"

namespace quillo {

namespace {

constexpr std::size_t kMostPoints = 5000;  // no face has more, and guessing would take too long

FaceEdge edgeOf(int a, int b) { return {std::min(a, b), std::max(a, b)}; }

/// Follows the edges that only one triangle has.
std::vector<std::vector<int>> loopsOf(const std::vector<FaceEdge>& boundary) {
    std::vector<int> starts;
    std::map<int, std::vector<int>> neighbours;
    for (const auto& [a, b] : boundary)
        for (const auto& [from, to] : {std::pair(a, b), std::pair(b, a)}) {
            if (neighbours[from].empty()) starts.push_back(from);
            neighbours[from].push_back(to);
        }
    std::set<int> visited;
    std::vector<std::vector<int>> loops;
    for (const int start : starts) {
        if (visited.contains(start)) continue;
        std::vector<int> loop;
        for (std::optional<int> next = start; next;) {
            const int current = *next;
            visited.insert(current);
            loop.push_back(current);
            next.reset();
            // The first unvisited neighbour sets the direction. The start's other neighbour is met
            // last, when the walk has come round, and finds nothing unvisited, which ends the
            // loop.
            for (const int neighbour : neighbours[current])
                if (!visited.contains(neighbour)) {
                    next = neighbour;
                    break;
                }
        }
        if (loop.size() >= 3) loops.push_back(std::move(loop));
    }
    return loops;
}

struct KnownFace {
    FaceTopology topology;
    std::optional<EyeLoops> eyes{};  // derived from the first face
    bool hasEyes = true;
};

std::optional<KnownFace>& knownFace() {
    static std::optional<KnownFace> face;
    return face;
}

KnownFace* knownFaceFor(std::size_t points) {
    std::optional<KnownFace>& face = knownFace();
    return face && face->topology.vertexCount() == int(points) ? &*face : nullptr;
}

/// The largest rim is the face's own; of the others, the two highest are the eyes.
std::optional<EyeLoops> findEyes(std::vector<std::vector<int>> loops, std::span<const TrackerFrame::Point> points) {
    // One rim for the face and one for each eye are the least; loops[1] below relies on it.
    if (loops.size() < 3) return std::nullopt;
    std::stable_sort(loops.begin(), loops.end(), [](const auto& a, const auto& b) { return a.size() > b.size(); });
    loops.erase(loops.begin());
    const auto centre = [&](const std::vector<int>& loop, std::size_t axis) {
        double sum = 0;
        for (const int point : loop) sum += points[std::size_t(point)][axis];
        return sum / double(loop.size());
    };
    // The second coordinate grows upwards, so a larger mean is higher. Of the two highest, the one
    // with the smaller first coordinate becomes the left eye.
    std::stable_sort(loops.begin(), loops.end(),
                     [&](const auto& a, const auto& b) { return centre(a, 1) > centre(b, 1); });
    if (centre(loops[0], 0) > centre(loops[1], 0)) std::swap(loops[0], loops[1]);
    return EyeLoops{loops[0], loops[1]};
}

}  // namespace

FaceTopology::FaceTopology(const Json& json) : vertexCount_(JsonRecord(json).get<int>("vertexCount")) {
    const auto corners = JsonRecord(json).get<std::vector<int>>("triangleIndices");
    // findEyes() uses the corners as indices into the points, so a bad one must not get past here.
    for (const int corner : corners)
        if (corner < 0 || corner >= vertexCount_) throw JsonError("a triangle has a corner that the face lacks");
    std::map<FaceEdge, int> uses;
    for (std::size_t i = 0; i + 3 <= corners.size(); i += 3)
        for (std::size_t side = 0; side < 3; ++side) {
            const FaceEdge edge = edgeOf(corners[i + side], corners[i + (side + 1) % 3]);
            // An edge is listed at its first use only: corners 2, 0, 1 give {0, 2}, {0, 1}, {1,
            // 2}. A count that stays at 1 marks the boundary.
            if (uses[edge]++ == 0) edges_.push_back(edge);
        }
    std::vector<FaceEdge> boundary;
    std::copy_if(edges_.begin(), edges_.end(), std::back_inserter(boundary),
                 [&](const FaceEdge& edge) { return uses[edge] == 1; });
    loops_ = loopsOf(boundary);
}

void setFaceTopology(std::optional<FaceTopology> topology) {
    knownFace().reset();
    if (topology) knownFace() = KnownFace{std::move(*topology)};
}

const std::vector<FaceEdge>& faceWires(std::span<const TrackerFrame::Point> points) {
    if (const KnownFace* face = knownFaceFor(points.size())) return face->topology.edges();
    static std::map<std::size_t, std::vector<FaceEdge>> guessed;
    static const std::vector<FaceEdge> none;
    if (points.size() > kMostPoints) return none;
    // A map keeps its elements in place, so references handed out earlier survive new counts. An
    // empty guess is tried again with the next face.
    std::vector<FaceEdge>& wires = guessed[points.size()];
    if (wires.empty()) wires = guessWires(points);
    return wires;
}

const EyeLoops* eyeLoops(std::span<const TrackerFrame::Point> points) {
    KnownFace* const face = knownFaceFor(points.size());
    if (!face) return nullptr;
    // hasEyes falls on the first try, so a mesh without eyes isn't searched again for each face.
    if (!face->eyes && std::exchange(face->hasEyes, false))
        face->eyes = findEyes(face->topology.boundaryLoops(), points);
    return face->eyes ? &*face->eyes : nullptr;
}

}  // namespace quillo
