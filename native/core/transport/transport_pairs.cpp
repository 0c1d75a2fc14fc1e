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
    const float* const bindPose = pair.bindPose.data();
    for (const Triangle& corners : triangles) {
        const std::optional<Matrix2> restInverse = restInverseOf(corners, bindPose);
        if (!restInverse) continue;
        const auto anchor = std::find_if(corners.begin(), corners.end(),
                                         [&](std::int32_t vertex) { return pair.parentTriangle[vertex] >= 0; });
        if (anchor == corners.end()) continue;
        Joint joint{corners, *restInverse, *anchor, pair.parentTriangle[*anchor]};
        std::size_t held = 0;
        for (const std::int32_t vertex : corners) {
            if (vertex == *anchor) continue;
            joint.held[held] = vertex;
            joint.edges[held++] = pointAt(bindPose, vertex) - pointAt(bindPose, *anchor);
        }
        joints.push_back(joint);
    }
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
    pair.neighbourSum.resize(count);
    pair.neighbourShare.resize(count);
    for (const Joint& joint : pair.joints)
        for (const std::int32_t vertex : joint.held) pair.neighbourShare[vertex] += 1;
    for (float& share : pair.neighbourShare)
        if (share > 0) share = 1 / share;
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
    frame->makeGradients();
    carryVertices(*pair, *frame, *expression, fromChild, fromParent);
    smooth(*pair, *frame, *expression);
    return pair->output.data();
}

void TransportPairs::ParentFrame::makeGradients() {
    const std::lock_guard lock(mutex);
    if (gradientVersion == version) return;
    gradients.resize(triangles.size());
    for (std::size_t t = 0; t < triangles.size(); ++t) {
        const bool hasArea = restInverses[t].determinant() != 0;
        gradients[t] = hasArea ? gradientOf(triangles[t], restInverses[t], current.data()) : Matrix2{};
    }
    gradientVersion = version;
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
    const Matrix2 toChild = fromChild.linear.inverse();
    const float* points = expression.points.data();
    for (std::int32_t i = 0; i < pair.vertexCount(); ++i) {
        const Vector2 own = pointAt(points, i);
        const std::int32_t triangle = pair.parentTriangle[i];
        if (!frame.hasTriangle(triangle)) {
            storePoint(pair.output.data(), i, own);
            continue;
        }
        const Vector2 carrier = frame.pointIn(triangle, &pair.weights[3 * std::size_t(i)], frame.current.data());
        const Vector2 offset = fromChild.linear * (own - pointAt(pair.bindPose.data(), i));
        const Vector2 moved = fromParent(carrier) + frame.gradients[triangle] * offset;
        storePoint(pair.output.data(), i, toChild * (moved - fromChild.offset));
    }
}

// Neighbours can lie in parent triangles that are deformed differently. Each vertex moves half way to
// where the triangles around it would have it.
void TransportPairs::smooth(Pair& pair, const ParentFrame& frame, const ChildExpression& expression) {
    std::fill(pair.neighbourSum.begin(), pair.neighbourSum.end(), Vector2{});
    float* output = pair.output.data();
    for (const Joint& joint : pair.joints) {
        const Matrix2 own = gradientOf(joint.corners, joint.restInverse, expression.points.data());
        const Matrix2 turn = frame.hasTriangle(joint.carrier) ? frame.gradients[joint.carrier] * own : own;
        const Vector2 anchor = pointAt(output, joint.anchor);
        for (std::size_t k = 0; k < joint.held.size(); ++k) {
            Vector2& sum = pair.neighbourSum[joint.held[k]];
            sum = sum + anchor + turn * joint.edges[k];
        }
    }
    for (std::int32_t i = 0; i < pair.vertexCount(); ++i) {
        if (pair.neighbourShare[i] == 0) continue;
        const Vector2 mean = pair.neighbourShare[i] * pair.neighbourSum[i];
        storePoint(output, i, 0.5f * (mean + pointAt(output, i)));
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

Vector2 TransportPairs::ParentFrame::pointIn(std::int32_t triangle, const float* weights, const float* points) const {
    const Triangle& corner = triangles[triangle];
    return weights[0] * pointAt(points, corner[0]) + weights[1] * pointAt(points, corner[1]) +
           weights[2] * pointAt(points, corner[2]);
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
