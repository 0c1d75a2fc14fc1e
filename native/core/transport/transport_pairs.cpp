#include "native/core/transport/transport_pairs.h"

#include <algorithm>
#include <cmath>

namespace Vantor::Core {

namespace {

constexpr float kSmallestTriangle = 1e-9f;  // twice its area, in square pixels
constexpr float kSmallestDeterminant = 1e-12f;
constexpr Matrix2 kNoArea{0, 0, 0, 0};

template <class Map, class Key>
auto* findIn(Map& map, const Key& key) {
    const auto found = map.find(key);
    return found == map.end() ? nullptr : &found->second;
}

bool isInvertible(const Affine2& affine) { return std::abs(affine.linear.determinant()) >= kSmallestDeterminant; }

}  // namespace

// A triangle that names a missing vertex keeps its place, since others are counted by theirs.
std::vector<TransportPairs::Triangle> TransportPairs::trianglesOf(const std::int32_t* indices, std::int32_t indexCount,
                                                                  std::int32_t vertexCount) {
    std::vector<Triangle> triangles(std::max(indexCount, 0) / 3);
    for (Triangle& triangle : triangles) {
        std::copy_n(indices, 3, triangle.begin());
        indices += 3;
        const auto inMesh = [&](std::int32_t vertex) { return vertex >= 0 && vertex < vertexCount; };
        if (!std::all_of(triangle.begin(), triangle.end(), inMesh)) triangle.fill(-1);
    }
    return triangles;
}

std::optional<Matrix2> TransportPairs::restInverseOf(const Triangle& triangle, const float* rest) {
    if (triangle[0] < 0) return {};
    const Vector2 corner = pointAt(rest, triangle[0]);
    const Vector2 a = pointAt(rest, triangle[1]) - corner, b = pointAt(rest, triangle[2]) - corner;
    const Matrix2 edges{a.x, b.x, a.y, b.y};
    if (!(std::abs(edges.determinant()) >= kSmallestTriangle)) return {};
    return edges.inverse();
}

std::vector<TransportPairs::Joint> TransportPairs::jointsOf(const Pair& pair, const std::vector<Triangle>& triangles) {
    std::vector<Joint> joints;
    for (const Triangle& corners : triangles) {
        if (!restInverseOf(corners, pair.bindPose.data())) continue;
        const auto anchor = std::find_if(corners.begin(), corners.end(),
                                         [&](std::int32_t vertex) { return pair.parentTriangle[vertex] >= 0; });
        if (anchor == corners.end()) continue;
        const auto next = [&](int steps) { return corners[(anchor - corners.begin() + steps) % 3]; };
        joints.push_back({*anchor, {next(1), next(2)}});
    }
    std::stable_sort(joints.begin(), joints.end(), [](Joint a, Joint b) { return a.anchor < b.anchor; });
    return joints;
}

bool TransportPairs::uploadPair(std::int32_t child, std::int32_t parent, const float* bindPose,
                                std::int32_t vertexCount, const std::int32_t* parentTriangle, const float* weights,
                                const std::int32_t* indices, std::int32_t indexCount) {
    if (!bindPose || !parentTriangle || !weights || !indices || vertexCount <= 0) return false;
    const std::size_t count = vertexCount;
    Pair pair;
    pair.bindPose.assign(bindPose, bindPose + 2 * count);
    pair.parentTriangle.assign(parentTriangle, parentTriangle + count);
    pair.weights.assign(weights, weights + 3 * count);
    pair.joints = jointsOf(pair, trianglesOf(indices, indexCount, vertexCount));
    pair.version = ++lastVersion_;
    pair.unbound = std::all_of(parentTriangle, parentTriangle + count, [](std::int32_t t) { return t < 0; });
    pair.output.resize(2 * count);
    pair.turns.resize(count);
    pair.neighbourSum.resize(count);
    pair.neighbourShare.resize(count);
    for (const Joint& joint : pair.joints)
        for (const std::int32_t vertex : joint.held) pair.neighbourShare[vertex] += 1;
    for (float& share : pair.neighbourShare)
        if (share > 0) share = 0.5f / share;
    pairs_.insert_or_assign(keyOf(child, parent), std::move(pair));
    return true;
}

bool TransportPairs::setParentFrame(std::int32_t parent, const float* rest, const std::int32_t* indices,
                                    std::int32_t indexCount, std::int32_t vertexCount, const float* current,
                                    std::int32_t revision) {
    if (!rest || !indices || !current || vertexCount <= 0) return false;
    const std::size_t floats = 2 * static_cast<std::size_t>(vertexCount);
    ParentFrame* const known = findIn(frames_, parent);
    ParentFrame& frame = known ? *known : frames_[parent];
    if (frame.rest.size() != floats || frame.indexCount != indexCount) {
        frame.indexCount = indexCount;
        frame.rest.assign(rest, rest + floats);
        frame.triangles = trianglesOf(indices, indexCount, vertexCount);
        frame.restInverses.clear();
        for (const Triangle& triangle : frame.triangles)
            frame.restInverses.push_back(restInverseOf(triangle, rest).value_or(kNoArea));
    } else if (frame.revision == revision) {
        return true;
    }
    frame.current.assign(current, current + floats);
    frame.revision = revision;
    frame.version = ++lastVersion_;
    return true;
}

bool TransportPairs::isParentFrame(std::int32_t parent, std::int32_t revision) const {
    const ParentFrame* const frame = findIn(frames_, parent);
    return frame && frame->revision == revision;
}

bool TransportPairs::setChildExpression(std::int32_t child, const float* points, std::int32_t count,
                                        std::int32_t revision) {
    if (!points || count < 1) return false;
    const std::size_t floats = 2 * static_cast<std::size_t>(count);
    ChildExpression* const known = findIn(expressions_, child);
    ChildExpression& expression = known ? *known : expressions_[child];
    if (expression.revision == revision && expression.points.size() == floats) return true;
    expression.points.assign(points, points + floats);
    expression.revision = revision;
    expression.version = ++lastVersion_;
    return true;
}

const float* TransportPairs::transport(std::int32_t child, std::int32_t parent, const float* childAffine,
                                       const float* parentAffine) {
    Pair* pair = findIn(pairs_, keyOf(child, parent));
    ParentFrame* frame = findIn(frames_, parent);
    const ChildExpression* expression = findIn(expressions_, child);
    if (!pair || !frame || !expression || frame->revision < 0 || !childAffine || !parentAffine ||
        expression->points.size() != pair->bindPose.size()) {
        return nullptr;
    }
    const Affine2 fromChild = Affine2::from(childAffine);
    const Affine2 fromParent = Affine2::from(parentAffine);
    if (!isInvertible(fromChild)) return nullptr;

    if (pair->unbound) {
        frame->makeMotion();
        carryWhole(*pair, *frame, *expression, fromChild, fromParent);
        return pair->output.data();
    }
    carryVertices(*pair, *frame, *expression, fromChild, fromParent);
    smooth(*pair, *expression);
    return pair->output.data();
}

// Least squares over all vertices, measured from their centre: far from the origin, sums of squares
// would drown the shape of a small layer.
void TransportPairs::ParentFrame::makeMotion() {
    const std::lock_guard lock(mutex);
    if (motionVersion == version) return;
    motionVersion = version;
    motion.reset();
    const std::size_t count = rest.size() / 2;
    double x = 0, y = 0, u = 0, v = 0;
    for (std::size_t i = 0; i < count; ++i) {
        x += rest[2 * i];
        y += rest[2 * i + 1];
        u += current[2 * i];
        v += current[2 * i + 1];
    }
    x /= count;
    y /= count;
    u /= count;
    v /= count;
    double xx = 0, xy = 0, yy = 0, ux = 0, uy = 0, vx = 0, vy = 0;
    for (std::size_t i = 0; i < count; ++i) {
        const double dx = rest[2 * i] - x;
        const double dy = rest[2 * i + 1] - y;
        const double du = current[2 * i] - u;
        const double dv = current[2 * i + 1] - v;
        xx += dx * dx;
        xy += dx * dy;
        yy += dy * dy;
        ux += du * dx;
        uy += du * dy;
        vx += dv * dx;
        vy += dv * dy;
    }
    const double det = xx * yy - xy * xy;
    if (!(det > 1e-12 * xx * yy)) return;  // all on one line
    const double a = (ux * yy - uy * xy) / det;
    const double b = (uy * xx - ux * xy) / det;
    const double c = (vx * yy - vy * xy) / det;
    const double d = (vy * xx - vx * xy) / det;
    const auto single = [](double value) { return static_cast<float>(value); };
    motion = Affine2{{single(a), single(b), single(c), single(d)}, {single(u - a * x - b * y), single(v - c * x - d * y)}};
}

// A child outside the parent's triangles follows the parent's motion as a whole.
void TransportPairs::carryWhole(Pair& pair, const ParentFrame& frame, const ChildExpression& expression,
                                const Affine2& fromChild, const Affine2& fromParent) {
    if (!frame.motion || !isInvertible(fromParent)) {
        pair.output = expression.points;
        return;
    }
    const Affine2& motion = *frame.motion;
    const Matrix2 toChild = fromChild.linear.inverse();
    const Matrix2 toParent = fromParent.linear.inverse();
    const Matrix2 turn = motion.linear * fromChild.linear;
    const float* points = expression.points.data();
    for (std::int32_t i = 0; i < pair.vertexCount(); ++i) {
        const Vector2 bound = pointAt(pair.bindPose.data(), i);
        const Vector2 inParent = toParent * (fromChild(bound) - fromParent.offset);
        const Vector2 moved = fromParent(motion(inParent)) + turn * (pointAt(points, i) - bound);
        storePoint(pair.output.data(), i, toChild * (moved - fromChild.offset));
    }
}

void TransportPairs::carryVertices(Pair& pair, const ParentFrame& frame, const ChildExpression& expression,
                                   const Affine2& fromChild, const Affine2& fromParent) {
    // From the parent's points, and from the child's own movement as the parent turns it, to the child's points.
    const Matrix2 toChild = fromChild.linear.inverse();
    const Matrix2 carrierToChild = toChild * fromParent.linear;
    const Vector2 shift = toChild * (fromParent.offset - fromChild.offset);
    const auto triangleCount = static_cast<std::uint32_t>(frame.triangles.size());
    const Triangle* const triangles = frame.triangles.data();
    const Matrix2* const restInverses = frame.restInverses.data();
    const float* const current = frame.current.data();
    const float* const points = expression.points.data();
    const float* weights = pair.weights.data();
    for (std::int32_t i = 0; i < pair.vertexCount(); ++i, weights += 3) {
        const Vector2 own = pointAt(points, i);
        const std::int32_t triangle = pair.parentTriangle[i];
        if (static_cast<std::uint32_t>(triangle) >= triangleCount || triangles[triangle][0] < 0) {
            pair.turns[i] = {};
            storePoint(pair.output.data(), i, own);
            continue;
        }
        const Triangle& corners = triangles[triangle];
        const Vector2 corner = pointAt(current, corners[0]);
        const Vector2 a = pointAt(current, corners[1]) - corner, b = pointAt(current, corners[2]) - corner;
        const Vector2 carrier = (weights[0] + weights[1] + weights[2]) * corner + weights[1] * a + weights[2] * b;
        // How the triangle is deformed; the identity where that can't be told.
        const Matrix2& restInverse = restInverses[triangle];
        const Matrix2 turn = restInverse.determinant() != 0 ? Matrix2{a.x, b.x, a.y, b.y} * restInverse : Matrix2{};
        pair.turns[i] = turn;
        const Vector2 offset = fromChild.linear * (own - pointAt(pair.bindPose.data(), i));
        storePoint(pair.output.data(), i, carrierToChild * carrier + shift + toChild * (turn * offset));
    }
}

// Neighbours can lie in parent triangles that are deformed differently. Each vertex moves half way to
// where the triangles around it would have it: as far from their anchors as it is by its own doing, turned as the
// parent is there.
void TransportPairs::smooth(Pair& pair, const ChildExpression& expression) {
    std::fill(pair.neighbourSum.begin(), pair.neighbourSum.end(), Vector2{});
    const float* const own = expression.points.data();
    float* const output = pair.output.data();
    // Both held corners at once: x and y of the first, then of the second.
    using Both [[gnu::vector_size(16)]] = float;
    const auto twice = [](float x, float y) { return Both{x, y, x, y}; };
    Both turnX{}, turnY{}, start{}, shift{};  // of the anchor, which several joints in a row share
    std::int32_t anchor = -1;
    for (const Joint& joint : pair.joints) {
        if (joint.anchor != anchor) {
            anchor = joint.anchor;
            const Matrix2& turn = pair.turns[anchor];
            turnX = twice(turn.xx, turn.yx);
            turnY = twice(turn.xy, turn.yy);
            start = twice(own[2 * anchor], own[2 * anchor + 1]);
            shift = twice(output[2 * anchor], output[2 * anchor + 1]);
        }
        const auto [first, second] = joint.held;
        const Both edges = Both{own[2 * first], own[2 * first + 1], own[2 * second], own[2 * second + 1]} - start;
        const Both moved = shift + turnX * __builtin_shufflevector(edges, edges, 0, 0, 2, 2) +
                           turnY * __builtin_shufflevector(edges, edges, 1, 1, 3, 3);
        Vector2& firstSum = pair.neighbourSum[first];
        Vector2& secondSum = pair.neighbourSum[second];
        firstSum = firstSum + Vector2{moved[0], moved[1]};
        secondSum = secondSum + Vector2{moved[2], moved[3]};
    }
    const float* const shares = pair.neighbourShare.data();
    const Vector2* const sums = pair.neighbourSum.data();
    for (std::int32_t i = 0; i < pair.vertexCount(); ++i) {
        const float stay = shares[i] == 0 ? 1.0f : 0.5f;
        storePoint(output, i, stay * pointAt(output, i) + shares[i] * sums[i]);
    }
}

bool TransportPairs::addBarycentric(std::int32_t child, std::int32_t parent, const float* parentPoints,
                                    std::int32_t parentCount, const float* matrix, float* childPoints,
                                    std::int32_t childCount) const {
    const Pair* pair = findIn(pairs_, keyOf(child, parent));
    const ParentFrame* frame = findIn(frames_, parent);
    if (!pair || !frame || !parentPoints || !matrix || !childPoints || pair->vertexCount() != childCount ||
        frame->rest.size() != 2 * static_cast<std::size_t>(std::max(parentCount, 0))) {
        return false;
    }
    const Matrix2 toChild = Matrix2::from(matrix);
    for (std::int32_t i = 0; i < childCount; ++i) {
        const std::int32_t triangle = pair->parentTriangle[i];
        if (!frame->hasTriangle(triangle)) continue;
        const Vector2 point = frame->pointIn(triangle, &pair->weights[3 * std::size_t(i)], parentPoints);
        storePoint(childPoints, i, pointAt(childPoints, i) + toChild * point);
    }
    return true;
}

std::int32_t TransportPairs::pairVertexCount(std::int32_t child, std::int32_t parent) const {
    const Pair* pair = findIn(pairs_, keyOf(child, parent));
    return pair ? pair->vertexCount() : 0;
}

std::uint64_t TransportPairs::childExpressionVersion(std::int32_t child) const {
    const ChildExpression* expression = findIn(expressions_, child);
    return expression ? expression->version : 0;
}

std::uint64_t TransportPairs::parentFrameVersion(std::int32_t parent) const {
    const ParentFrame* frame = findIn(frames_, parent);
    return frame ? frame->version : 0;
}

std::uint64_t TransportPairs::pairVersion(std::int32_t child, std::int32_t parent) const {
    const Pair* pair = findIn(pairs_, keyOf(child, parent));
    return pair ? pair->version : 0;
}

void TransportPairs::releaseChild(std::int32_t child) {
    expressions_.erase(child);
    std::erase_if(pairs_, [&](const auto& entry) { return entry.first >> 32 == static_cast<std::uint32_t>(child); });
}

void TransportPairs::clear() {
    frames_.clear();
    expressions_.clear();
    pairs_.clear();
}

}  // namespace Vantor::Core
