/*
 * Keeps the lists that run parallel to a cage's points in step, and turns the cage into JSON and
 * back. The constructor and setShape replace the whole shape and zero both kinds of deltas, while
 * the smaller setters take a list only when it fits the points. Handle ids come from one counter
 * that is raised but not lowered. fromJson drops triangles and breakpoints that don't fit the
 * points, but keeps unusable edges, which validEdges leaves out.
 */
#include "app/rig/model/cage.h"

#include <algorithm>

#include "app/base/json_points.h"

namespace quillo {

namespace {

constexpr int kHighestHandleId = 1'000'000'000;  // leaves room for the ids of points to come

bool isDistinct(std::vector<int> ids) {
    std::sort(ids.begin(), ids.end());
    return std::adjacent_find(ids.begin(), ids.end()) == ids.end();
}

std::vector<CageTriangle> trianglesWithin(const std::vector<std::vector<int>>& lists, int pointCount) {
    std::vector<CageTriangle> triangles;
    triangles.reserve(lists.size());
    for (const std::vector<int>& list : lists) {
        const auto isPoint = [&](int index) { return index >= 0 && index < pointCount; };
        // An entry of the wrong length or with an index outside the points is dropped whole: with
        // 4 points, {0, 1, 3} stays and {1, 2, 4} goes.
        if (list.size() == 3 && std::all_of(list.begin(), list.end(), isPoint))
            triangles.push_back({list[0], list[1], list[2]});
    }
    return triangles;
}

}  // namespace

Cage::Cage(QString id, int layerId, std::vector<QPointF> controlPoints, std::vector<CageEdge> edges,
           std::set<int> breakpoints, std::vector<CageTriangle> cdtTriangles, std::vector<QPointF> controlDeltas)
    : id_(std::move(id)), layerId_(layerId) {
    // The empty id list makes setShape number the points itself, from 0 in a new cage. It also
    // zeroes both delta lists, so the given deltas have to come after it.
    setShape(std::move(controlPoints), std::move(edges), std::move(breakpoints), std::move(cdtTriangles), {});
    if (setControlDeltas(std::move(controlDeltas))) ownDeltas_ = controlDeltas_;
}

bool Cage::isValidEdge(const CageEdge& edge) const {
    const auto isPoint = [this](int index) { return index >= 0 && index < pointCount(); };
    return edge.size() >= 2 && isPoint(edge[0]) && isPoint(edge[1]) && edge[0] != edge[1];
}

std::vector<std::array<int, 2>> Cage::validEdges() const {
    std::vector<std::array<int, 2>> valid;
    valid.reserve(edges_.size());
    for (const CageEdge& edge : edges_)
        if (isValidEdge(edge)) valid.push_back({edge[0], edge[1]});
    return valid;
}

bool Cage::isAtRest() const {
    // The squared length is compared, so a delta shorter than 0.01 counts as none: (0.006, 0.006)
    // gives 0.000072 and passes. A cage without points is at rest.
    return std::all_of(controlDeltas_.begin(), controlDeltas_.end(),
                       [](QPointF delta) { return QPointF::dotProduct(delta, delta) < 1e-4; });
}

int Cage::indexOfHandle(int handleId) const {
    const auto found = std::find(handleIds_.begin(), handleIds_.end(), handleId);
    return found == handleIds_.end() ? -1 : int(found - handleIds_.begin());
}

int Cage::maxHandleId() const {
    return handleIds_.empty() ? -1 : *std::max_element(handleIds_.begin(), handleIds_.end());
}

bool Cage::setControlDeltas(std::vector<QPointF> deltas) {
    if (deltas.size() != controlPoints_.size()) return false;
    controlDeltas_ = std::move(deltas);
    return true;
}

bool Cage::setOwnDeltas(std::vector<QPointF> deltas) {
    if (deltas.size() != controlPoints_.size()) return false;
    ownDeltas_ = std::move(deltas);
    return true;
}

bool Cage::setHandleIds(std::vector<int> ids) {
    const auto isUsable = [](int id) { return id >= 0 && id <= kHighestHandleId; };
    if (ids.size() != controlPoints_.size() || !std::all_of(ids.begin(), ids.end(), isUsable) || !isDistinct(ids))
        return false;
    handleIds_ = std::move(ids);
    // Raises the counter past the new ids but doesn't lower it: ids {2, 7} bring it to 8, or leave
    // it at 12 if it stood there.
    nextHandleId_ = std::max(nextHandleId_, maxHandleId() + 1);
    return true;
}

int Cage::allocateHandleId() {
    nextHandleId_ = std::max(nextHandleId_, maxHandleId() + 1);
    return nextHandleId_++;
}

void Cage::setShape(std::vector<QPointF> controlPoints, std::vector<CageEdge> edges, std::set<int> breakpoints,
                    std::vector<CageTriangle> cdtTriangles, std::vector<int> handleIds) {
    controlPoints_ = std::move(controlPoints);
    edges_ = std::move(edges);
    breakpoints_ = std::move(breakpoints);
    cdtTriangles_ = std::move(cdtTriangles);
    controlDeltas_.assign(controlPoints_.size(), QPointF());
    ownDeltas_ = controlDeltas_;
    if (setHandleIds(std::move(handleIds))) return;

    // The counter goes on from where it stood, so the new points don't take over handles of the
    // old shape: after ids 0 to 3, two new points get 4 and 5.
    handleIds_.resize(controlPoints_.size());
    for (int& id : handleIds_) id = nextHandleId_++;
}

void Cage::toggleBreakpoint(int index) {
    if (!breakpoints_.erase(index)) breakpoints_.insert(index);
}

Json Cage::toJson() const {
    Json json = Json::object();
    json["id"] = id_;
    json["layerId"] = layerId_;
    json["controlPoints"] = pointsToJson(controlPoints_);
    json["edges"] = edges_;
    json["breakpoints"] = breakpoints_;
    json["cdtTriangles"] = cdtTriangles_;
    // The own deltas go out under this key, so a pose that a frame only shows isn't saved.
    json["controlDeltas"] = pointsToJson(ownDeltas_);
    json["handleIds"] = handleIds_;
    return json;
}

Cage Cage::fromJson(const Json& json) {
    const JsonRecord record(json);
    auto points = record.get<std::vector<QPointF>>("controlPoints");
    // Counted before points is moved into the cage below.
    const int pointCount = int(points.size());
    auto edges = record.get<std::vector<CageEdge>>("edges");
    auto triangles = trianglesWithin(record.get<std::vector<std::vector<int>>>("cdtTriangles"), pointCount);
    std::set<int> breakpoints;
    for (const int index : record.get<std::vector<int>>("breakpoints", {}))
        if (index >= 0 && index < pointCount) breakpoints.insert(index);

    Cage cage(record.get<QString>("id"), record.get<int>("layerId"), std::move(points), std::move(edges),
              std::move(breakpoints), std::move(triangles), record.get<std::vector<QPointF>>("controlDeltas"));
    try {
        // The constructor has already numbered the points from 0, so a list that is missing or
        // refused leaves those ids in place.
        cage.setHandleIds(record.get<std::vector<int>>("handleIds", {}));
    } catch (const JsonError&) {
        // no list of integers: the points keep the ids that they have
    }
    return cage;
}

}  // namespace quillo
