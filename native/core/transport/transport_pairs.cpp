/*
 * Carries a child's vertices along with the deformation of a parent. Uploads fill three maps, for
 * the binding of a pair, the parent's current frame and the child's own points; transport() joins
 * them and returns a pointer into the pair's output. If any vertex is bound to a parent triangle,
 * the vertices are carried one by one and then smoothed against their neighbours; otherwise the
 * child follows a single affine motion fitted to the whole parent. Results are in the child's own
 * space. Changed uploads draw a new version from one shared counter, by which callers can tell
 * whether an earlier result still holds.
 */
#include "native/core/transport/transport_pairs.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "native/core/ffd/vectors.h"

namespace Vantor::Core {

namespace {

constexpr float kSmallestTriangle = 1e-9f;  // twice its area, in square pixels
// Reached at a uniform scale of about a millionth.
constexpr float kSmallestDeterminant = 1e-12f;

// Serves const and non-const maps alike. The pointer holds until the entry is erased, even if
// others are added.
template <class Map, class Key>
auto* findIn(Map& map, const Key& key) {
    const auto found = map.find(key);
    return found == map.end() ? nullptr : &found->second;
}

// Also false for NaN, since the comparison then fails.
bool isInvertible(const Affine2& affine) { return std::abs(affine.linear.determinant()) >= kSmallestDeterminant; }

// The processor works on four floats at once: two points, or a matrix, column by column.
using Four [[gnu::vector_size(16)]] = float;
constexpr Four kIdentity{1, 0, 0, 1};

// Copying makes no demand on the alignment of `from`.
Four load(const float* from) {
    Four values;
    std::memcpy(&values, from, sizeof values);
    return values;
}
// Gives {x, y, x, y}. The double only carries the bits of two floats in one load; nothing is
// calculated with it.
Four pointTwice(const float* points, std::size_t index) {
    double point;
    std::memcpy(&point, points + 2 * index, sizeof point);
    using Both [[gnu::vector_size(16)]] = double;
    return reinterpret_cast<Four>(Both{point, point});
}
Four otherHalf(Four values) { return __builtin_shufflevector(values, values, 2, 3, 0, 1); }
// The products of a matrix with a point: the sum of both halves is where it brings the point.
Four products(Four matrix, Four point) { return matrix * __builtin_shufflevector(point, point, 0, 0, 1, 1); }
// The result again holds the point twice. A quarter turn {0, 1, -1, 0} and the point (3, 4) give
// the products {0, 3, -4, 0}; with the halves swapped and added, that is {-4, 3, -4, 3}.
Four turned(Four matrix, Four point) {
    const Four parts = products(matrix, point);
    return parts + otherHalf(parts);
}

}  // namespace

// A triangle that names a missing vertex keeps its place, since others are counted by theirs.
std::vector<TransportPairs::Triangle> TransportPairs::trianglesOf(const std::int32_t* indices, std::int32_t indexCount,
                                                                  std::int32_t vertexCount) {
    // Left-over indices are dropped: 7 make two triangles. A negative count makes none.
    std::vector<Triangle> triangles(std::max(indexCount, 0) / 3);
    for (Triangle& triangle : triangles) {
        std::copy_n(indices, 3, triangle.begin());
        indices += 3;
        const auto inMesh = [&](std::int32_t vertex) { return vertex >= 0 && vertex < vertexCount; };
        // All three corners are marked, so a look at the first is enough to recognise such a
        // triangle.
        if (!std::all_of(triangle.begin(), triangle.end(), inMesh)) triangle.fill(-1);
    }
    return triangles;
}

// Inverts the matrix whose columns are the two edges from the first corner. Multiplied by the
// current edges, it later gives the deformation. Edges (2, 0) and (0, 4) have determinant 8 and
// the inverse {0.5, 0, 0, 0.25}.
std::optional<Matrix2> TransportPairs::restInverseOf(const Triangle& triangle, const float* rest) {
    if (triangle[0] < 0) return {};
    const Vector2 corner = pointAt(rest, triangle[0]);
    const Vector2 a = pointAt(rest, triangle[1]) - corner, b = pointAt(rest, triangle[2]) - corner;
    const Matrix2 edges{a.x, b.x, a.y, b.y};
    // Written as a negation so that NaN coordinates are turned away too. The absolute value lets
    // triangles of either winding through.
    if (!(std::abs(edges.determinant()) >= kSmallestTriangle)) return {};
    return edges.inverse();
}

// Lists for each vertex the bound neighbours that smooth() pulls it towards. In each usable
// triangle of the child, the first bound corner anchors the other two. The pair's bind pose and
// places must be filled in already, and its lists still empty.
void TransportPairs::joinNeighbours(Pair& pair, const std::vector<Triangle>& triangles) {
    struct Joint {
        std::int32_t anchor, held;
    };
    std::vector<Joint> joints;
    for (const Triangle& corners : triangles) {
        // Also keeps the -1 of a broken triangle from being used as an index into the places
        // below.
        if (!restInverseOf(corners, pair.bindPose.data())) continue;
        const auto anchor = std::find_if(corners.begin(), corners.end(),
                                         [&](std::int32_t vertex) { return pair.places[vertex].triangle >= 0; });
        if (anchor == corners.end()) continue;
        // Counts on around the triangle: from an anchor in corner 2, one step leads to corner 0
        // and two steps to corner 1.
        const auto next = [&](int steps) { return corners[(anchor - corners.begin() + steps) % 3]; };
        joints.push_back({*anchor, next(1)});
        joints.push_back({*anchor, next(2)});
    }
    // Sorting by the held vertex brings its anchors together. A joint found in two triangles stays
    // in twice and so weighs double.
    std::sort(joints.begin(), joints.end(),
              [](Joint a, Joint b) { return a.held != b.held ? a.held < b.held : a.anchor < b.anchor; });
    // Flattens the joints: if 0 holds 1, and both 0 and 1 hold 2, anchors become {0, 0, 1} and
    // their ends {0, 1, 3}. A vertex without anchors repeats the end before it.
    auto joint = joints.begin();
    for (std::int32_t vertex = 0; vertex < pair.vertexCount(); ++vertex) {
        for (; joint != joints.end() && joint->held == vertex; ++joint) pair.anchors.push_back(joint->anchor);
        pair.anchorEnds.push_back(static_cast<std::int32_t>(pair.anchors.size()));
    }
}

bool TransportPairs::uploadPair(std::int32_t child, std::int32_t parent, const float* bindPose,
                                std::int32_t vertexCount, const std::int32_t* parentTriangle, const float* weights,
                                const std::int32_t* indices, std::int32_t indexCount) {
    if (!bindPose || !parentTriangle || !weights || !indices || vertexCount <= 0) return false;
    const std::size_t count = vertexCount;
    Pair pair;
    pair.bindPose.assign(bindPose, bindPose + 2 * count);
    for (std::size_t i = 0; i < count; ++i, weights += 3)
        pair.places.push_back({parentTriangle[i], {weights[0], weights[1], weights[2]}});
    joinNeighbours(pair, trianglesOf(indices, indexCount, vertexCount));
    // A new number even for identical data, so a repeated upload counts as a change.
    pair.version = ++lastVersion_;
    pair.unbound = std::all_of(parentTriangle, parentTriangle + count, [](std::int32_t t) { return t < 0; });
    // Sized once here, so that carrying need not allocate it.
    pair.output.resize(2 * count);
    // Replaces an older binding along with its output; a pointer that transport() returned for it
    // is void from here on.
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
    // While both counts stay the same the mesh is taken as known, and neither `rest` nor `indices`
    // is read. Otherwise the new mesh is taken over whatever the revision.
    if (frame.rest.size() != floats || frame.indexCount != indexCount) {
        frame.indexCount = indexCount;
        frame.rest.assign(rest, rest + floats);
        frame.triangles.clear();
        for (const Triangle& corners : trianglesOf(indices, indexCount, vertexCount))
            frame.triangles.push_back({corners, restInverseOf(corners, rest)});
    } else if (frame.revision == revision) {
        // The version stays, so results made from this frame still count as current.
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
    // A known entry is changed in place; only a new one goes through operator[], which may rehash
    // the map.
    ChildExpression& expression = known ? *known : expressions_[child];
    // The size is compared as well, since a child with another number of points may come with the
    // same revision.
    if (expression.revision == revision && expression.points.size() == floats) return true;
    expression.points.assign(points, points + floats);
    expression.revision = revision;
    expression.version = ++lastVersion_;
    return true;
}

const float* TransportPairs::transport(std::int32_t child, std::int32_t parent, const float* childAffine,
                                       const float* parentAffine, Own own) {
    Pair* pair = findIn(pairs_, keyOf(child, parent));
    ParentFrame* frame = findIn(frames_, parent);
    const ChildExpression* expression = findIn(expressions_, child);
    // The points must match the bind pose in number because the loops below index both by the same
    // vertex. A frame set with a negative revision is kept but carries nothing.
    if (!pair || !frame || !expression || frame->revision < 0 || !childAffine || !parentAffine ||
        expression->points.size() != pair->bindPose.size()) {
        return nullptr;
    }
    const Affine2 fromChild = Affine2::from(childAffine);
    const Affine2 fromParent = Affine2::from(parentAffine);
    // The way back into the child's space needs this inverse. The parent's is needed only for the
    // whole motion, so it is checked there.
    if (!isInvertible(fromChild)) return nullptr;

    // With the bind pose as its points, a child's own movement comes out as zero and only the
    // parent's remains.
    const std::vector<float>& points = own == Own::none ? pair->bindPose : expression->points;
    if (pair->unbound) {
        frame->makeMotion();
        carryWhole(*pair, *frame, points, fromChild, fromParent);
        return pair->output.data();
    }
    // Scratch space for each thread, which keeps its capacity between calls. carryVertices() fills
    // each entry anew, so nothing is left over from another pair.
    thread_local std::vector<CarriedVertex> carried;
    carried.resize(pair->places.size());
    carryVertices(*pair, *frame, points, fromChild, fromParent, carried.data());
    smooth(*pair, carried.data());
    return pair->output.data();
}

// Least squares over all vertices, measured from their centre: far from the origin, sums of squares
// would drown the shape of a small layer.
void TransportPairs::ParentFrame::makeMotion() {
    // Children of one parent may get here from several threads. The first does the fit; the others
    // wait and find it done.
    const std::lock_guard lock(mutex);
    if (motionVersion == version) return;
    // Noted before the fit, so a frame without a usable motion isn't tried again either.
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
    // The bound grows with the mesh's own spread, so size plays no part. If all points coincide,
    // both sides are 0 and it returns here too.
    if (!(det > 1e-12 * xx * yy)) return;  // all on one line
    // Solves the normal equations row by row. If the parent only doubles in x, ux is 2 * xx and uy
    // is 2 * xy, which gives a = 2 and b = 0.
    const double a = (ux * yy - uy * xy) / det;
    const double b = (uy * xx - ux * xy) / det;
    const double c = (vx * yy - vy * xy) / det;
    const double d = (vy * xx - vx * xy) / det;
    const auto single = [](double value) { return static_cast<float>(value); };
    // The offset is chosen to bring the rest centre exactly onto the current centre.
    motion = Affine2{{single(a), single(b), single(c), single(d)}, {single(u - a * x - b * y), single(v - c * x - d * y)}};
}

// A child outside the parent's triangles follows the parent's motion as a whole.
void TransportPairs::carryWhole(Pair& pair, const ParentFrame& frame, const std::vector<float>& points,
                                const Affine2& fromChild, const Affine2& fromParent) {
    // With no motion to follow, the child keeps its own points instead of failing.
    if (!frame.motion || !isInvertible(fromParent)) {
        pair.output = points;
        return;
    }
    const Affine2& motion = *frame.motion;
    const Matrix2 toChild = fromChild.linear.inverse();
    const Matrix2 toParent = fromParent.linear.inverse();
    // Takes the child's own movement to the document and turns it as the parent turns. It applies
    // to differences of points, so no offset is involved.
    const Matrix2 turn = motion.linear * fromChild.linear;
    for (std::int32_t i = 0; i < pair.vertexCount(); ++i) {
        const Vector2 bound = pointAt(pair.bindPose.data(), i);
        const Vector2 inParent = toParent * (fromChild(bound) - fromParent.offset);
        // The bound point goes through the parent's space, where the motion applies, and back to
        // the document; the child's own movement is added there.
        const Vector2 moved = fromParent(motion(inParent)) + turn * (pointAt(points.data(), i) - bound);
        storePoint(pair.output.data(), i, toChild * (moved - fromChild.offset));
    }
}

// Leaves three things for each vertex: where it lands, its own point, and how the parent turns it.
// smooth() needs all three. `carried` must have room for each vertex of the pair.
QUILLO_VECTORS void TransportPairs::carryVertices(const Pair& pair, const ParentFrame& frame,
                                                  const std::vector<float>& childPoints, const Affine2& fromChild,
                                                  const Affine2& fromParent, CarriedVertex* carried) {
    // From the parent's points, and from the child's own movement as the parent turns it, to the child's points.
    const Matrix2 toChild = fromChild.linear.inverse();
    // Joins the parent's affine with the way into the child's space, so parent points take one
    // step instead of two. The offsets of both are folded into `shift`.
    const Matrix2 carrierToChild = toChild * fromParent.linear;
    const Vector2 shift = toChild * (fromParent.offset - fromChild.offset);
    // The columns of both, for both points at once.
    const Four bothX{carrierToChild.xx, carrierToChild.yx, toChild.xx, toChild.yx};
    // The first half of each serves the carried point, the second the child's own movement, which
    // is already in the document and so passes only through toChild.
    const Four bothY{carrierToChild.xy, carrierToChild.yy, toChild.xy, toChild.yy};
    const Matrix2& linear = fromChild.linear;
    const Four toDocument{linear.xx, linear.yx, linear.xy, linear.yy};

    const ParentTriangle* const triangles = frame.triangles.data();
    const float* const current = frame.current.data();
    const float* const points = childPoints.data();
    for (std::int32_t i = 0; i < pair.vertexCount(); ++i) {
        const Place& place = pair.places[i];
        CarriedVertex& vertex = carried[i];
        vertex.own = pointAt(points, i);
        // A vertex outside the parent keeps its own point for now; if it has bound neighbours,
        // smooth() draws it after them.
        if (!frame.hasTriangle(place.triangle)) {
            vertex.point = vertex.own;
            vertex.turn = kIdentity;
            continue;
        }
        const ParentTriangle& triangle = triangles[place.triangle];
        const Four corner = pointTwice(current, triangle.corners[0]);
        const Four a = pointTwice(current, triangle.corners[1]) - corner;
        const Four b = pointTwice(current, triangle.corners[2]) - corner;
        const auto [w0, w1, w2] = place.weights;
        // The same as weighting the three corners, since a and b start from the first. A corner at
        // (10, 0), edges (4, 0) and (0, 4) and weights 0.5, 0.25, 0.25 give (11, 1).
        const Four carrier = (w0 + w1 + w2) * corner + w1 * a + w2 * b;
        // How the triangle is deformed; the identity where that can't be told.
        vertex.turn = kIdentity;
        if (triangle.restInverse) {
            // Reads four floats in a row, so Matrix2 has to keep its order xx, xy, yx, yy.
            const Four inverse = load(&triangle.restInverse->xx);
            // Current edges times the rest inverse, column by column. With the inverse {0.5, 0, 0,
            // 0.25} and edges now (4, 0) and (0, 4), this is {2, 0, 0, 1}: twice as wide, equally
            // high.
            vertex.turn = a * __builtin_shufflevector(inverse, inverse, 0, 0, 1, 1) +
                          b * __builtin_shufflevector(inverse, inverse, 2, 2, 3, 3);
        }
        const Four own = pointTwice(points, i) - pointTwice(pair.bindPose.data(), i);
        // Puts the carried point in the first half and the child's own movement in the second.
        // That movement goes to the document first and is then turned with the triangle.
        const Four both = __builtin_shufflevector(carrier, turned(vertex.turn, turned(toDocument, own)), 0, 1, 4, 5);
        const Four moved = bothX * __builtin_shufflevector(both, both, 0, 0, 2, 2) +
                           bothY * __builtin_shufflevector(both, both, 1, 1, 3, 3);
        // Adds the halves. The shift goes in once, with the carried point, since a movement has no
        // offset.
        vertex.point = {moved[0] + shift.x + moved[2], moved[1] + shift.y + moved[3]};
    }
}

// Neighbours can lie in parent triangles that are deformed differently. Each vertex moves half way to
// where the triangles around it would have it: as far from their anchors as it is by its own doing, turned as the
// parent is there.
QUILLO_VECTORS void TransportPairs::smooth(Pair& pair, const CarriedVertex* carried) {
    // Runs through the whole list once: the ends rise from vertex to vertex, so each range begins
    // where the last one stopped.
    const std::int32_t* anchor = pair.anchors.data();
    for (std::int32_t i = 0; i < pair.vertexCount(); ++i) {
        const std::int32_t* const end = pair.anchors.data() + pair.anchorEnds[i];
        Vector2 point = carried[i].point;
        if (anchor != end) {
            // Splits one half among all anchors. A vertex at (10, 0) whose two anchors would have
            // it at (12, 0) and (14, 0) ends at 5 + 0.25 * 26 = 11.5.
            const float share = 0.5f / static_cast<float>(end - anchor);
            const Four own = pointTwice(&carried[i].own.x, 0);
            Four sum{};
            for (; anchor != end; ++anchor) {
                // Reads the carried points, not the smoothed ones, so the order of the vertices
                // makes no difference.
                const CarriedVertex& from = carried[*anchor];
                const Four way = products(from.turn, own - pointTwice(&from.own.x, 0));
                sum += pointTwice(&from.point.x, 0) + way + otherHalf(way);
            }
            point = 0.5f * point + share * Vector2{sum[0], sum[1]};
        }
        storePoint(pair.output.data(), i, point);
    }
}

// Adds the weighted mix of the parent's points, passed through a matrix without offset, to what
// childPoints already holds. Vertices without a parent triangle are left as they are.
bool TransportPairs::addBarycentric(std::int32_t child, std::int32_t parent, const float* parentPoints,
                                    std::int32_t parentCount, const float* matrix, float* childPoints,
                                    std::int32_t childCount) const {
    const Pair* pair = findIn(pairs_, keyOf(child, parent));
    const ParentFrame* frame = findIn(frames_, parent);
    // parentPoints is indexed by the frame's corners and childPoints by the pair's vertices, so
    // both counts must match what was uploaded.
    if (!pair || !frame || !parentPoints || !matrix || !childPoints || pair->vertexCount() != childCount ||
        frame->rest.size() != 2 * static_cast<std::size_t>(std::max(parentCount, 0))) {
        return false;
    }
    const Matrix2 toChild = Matrix2::from(matrix);
    for (std::int32_t i = 0; i < childCount; ++i) {
        const Place& place = pair->places[i];
        if (!frame->hasTriangle(place.triangle)) continue;
        const auto [w0, w1, w2] = place.weights;
        const auto [a, b, c] = frame->triangles[place.triangle].corners;
        const Vector2 point = w0 * pointAt(parentPoints, a) + w1 * pointAt(parentPoints, b) + w2 * pointAt(parentPoints, c);
        storePoint(childPoints, i, pointAt(childPoints, i) + toChild * point);
    }
    return true;
}

// 0 for a pair that was never uploaded.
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
    // The upper half of a key is the child. The cast keeps a negative id from being widened with
    // its sign, which would match no key. Parent frames stay, as other children may ride on them.
    std::erase_if(pairs_, [&](const auto& entry) { return entry.first >> 32 == static_cast<std::uint32_t>(child); });
}

// The version counter runs on, so what is uploaded later can't be mistaken for something a caller
// remembers from before.
void TransportPairs::clear() {
    frames_.clear();
    expressions_.clear();
    pairs_.clear();
}

}  // namespace Vantor::Core
