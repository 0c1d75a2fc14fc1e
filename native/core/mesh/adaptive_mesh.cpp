// Lays a mesh after a picture: loops at a set distance around its visible parts form the border,
// points along the outline and scattered inside fill it, ever further apart towards the middle.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <exception>
#include <limits>
#include <utility>

#include "native/core/mesh/contours.h"
#include "native/core/mesh/edge_distance.h"
#include "native/core/mesh/layer_mesh.h"
#include "native/core/mesh/spaced_point_sampler.h"
#include "native/core/triangulation/constrained_delaunay.h"

namespace Vantor::Core {
namespace {

// Constant, so that the random source starts alike for every layout.
constexpr std::uint32_t kSeed = 42;
// Also keeps the kinds in `mapRadii` within 16 bits: the largest is 60002.
constexpr float kDeepest = 60000;  // pixels below the outline; no picture is as large

// Gathers the points of a mesh in three steps, which must run in this order: borders, edge points,
// scattered points. Border points are inserted as fixed, without a radius, while the later steps
// only try to insert theirs and give way to what is already there. The sampler owns all points;
// constraints and borders refer to them by index.
class PointLayout {
public:
    // A border loop's points, by index.
    struct Range {
        // Half open: `end` is one past the last point.
        std::int32_t first, end;
    };

    // Members are initialised in the order of their declaration, not of this list. `margin_` needs
    // `padding_`, the distance grid needs `margin_`, and the sampler needs both `minSpacing_` and
    // `random_`, so moving a declaration can break this. The spacing comparisons are written so
    // that NaN falls back to the smallest value.
    PointLayout(const PictureView& picture, const AdaptiveMeshOptions& options)
        : picture_(picture),
          followEdge_(options.followEdge),
          padding_(std::max(options.padding, 0)),
          margin_(padding_ + 2),
          minSpacing_(options.minSpacing > 1 ? options.minSpacing : 1),
          maxSpacing_(options.maxSpacing > minSpacing_ ? options.maxSpacing : minSpacing_),
          edgeDistance_(signedEdgeDistance(picture, margin_)),
          random_(kSeed),
          sampler_(picture.width, picture.height, minSpacing_, random_) {}

    bool addBorders() {
        for (const Contour& loop : loopsAt(padding_)) {
            // Fewer than three points enclose no area.
            if (loop.size() < 3) continue;
            const auto first = std::int32_t(points().size());
            for (const PlanePoint& point : loop) sampler_.insertFixed(point.x, point.y);
            const auto end = std::int32_t(points().size());
            // A loop of four points that starts at index 10 gives 10-11, 11-12, 12-13 and, to
            // close it, 10-13. This counts on each fixed point being appended, so that a loop's
            // points stay consecutive.
            for (std::int32_t i = first; i + 1 < end; ++i) constraints_.push_back({i, i + 1});
            constraints_.push_back({first, end - 1});
            borders_.push_back({first, end});
        }
        return !borders_.empty();
    }

    void addEdgePoints() {
        if (followEdge_) {
            // The loops have points about `minSpacing_` apart. The smaller radius keeps neighbours
            // along the outline from shutting each other out where a bend brings them closer
            // together.
            for (const Contour& loop : loopsAt(0))
                for (const PlanePoint& point : loop) sampler_.tryInsert(point.x, point.y, 0.7 * minSpacing_);
            return;
        }
        // Far more candidates than needed: each edge pixel offers one, and the sampler's spacing
        // thins them out.
        for (std::int32_t y = 0; y < picture_.height; ++y)
            for (std::int32_t x = 0; x < picture_.width; ++x)
                if (isEdgePixel(picture_, x, y)) addInsetPoint(x, y);
    }

    // The pixels are read in random order. Many points are drawn ahead, so that the memory has time to bring the radii;
    // meanwhile a bit for each pixel, which the caches hold, tells whether a point may lie there.
    void scatterPoints() {
        const RadiusMap map = mapRadii();
        struct Candidate {
            PlanePoint place;
            std::size_t pixel;
        };
        std::array<Candidate, 256> ahead;
        const std::size_t trials = std::size_t(picture_.width) * std::size_t(picture_.height);
        // As many draws as the picture has pixels, whether or not a draw leads to a point. A pixel
        // may come up twice or not at all.
        for (std::size_t trial = 0; trial < trials;) {
            std::size_t count = 0;
            for (; trial < trials && count < ahead.size(); ++trial) {
                const double x = random_.between(0, picture_.width), y = random_.between(0, picture_.height);
                const auto column = std::int32_t(x), row = std::int32_t(y);
                // Guards the lookup against a draw that falls on the far border itself, which
                // would be one column or row too far.
                if (column >= picture_.width || row >= picture_.height) continue;
                const std::size_t pixel = std::size_t(row) * std::size_t(picture_.width) + std::size_t(column);
                if (!map.takesPoint(pixel)) continue;
                // The loop below reads this entry. By the time the batch is full, it has probably
                // arrived in the cache.
                __builtin_prefetch(&map.kinds[pixel]);
                // The radius goes by the pixel that was drawn, even if the jitter carries the
                // point into a neighbouring one.
                ahead[count++] = {sampler_.jittered({x + 0.5, y + 0.5}), pixel};
            }
            // Inserted in the order drawn, as each accepted point can rule out later ones.
            for (std::size_t i = 0; i < count; ++i)
                sampler_.tryInsertAt(ahead[i].place, map.radii[map.kinds[ahead[i].pixel]]);
        }
    }

    const std::vector<PlanePoint>& points() const { return sampler_.points(); }
    const std::vector<VertexPair>& constraints() const { return constraints_; }
    const std::vector<Range>& borders() const { return borders_; }

private:
    // How far a scattered point must keep from others, by pixel.
    struct RadiusMap {
        // An index into `radii` for each pixel: two bytes instead of the eight of a double.
        std::vector<std::uint16_t> kinds;
        std::vector<double> radii;  // by kind; 0 where no point may lie
        std::vector<std::uint8_t> bits;  // of eight pixels each: whether one may

        // Pixel 13 is bit 5 of byte 1.
        bool takesPoint(std::size_t pixel) const { return bits[pixel / 8] >> (pixel % 8) & 1; }
    };

    // In the picture's pixels, with points at even steps.
    std::vector<Contour> loopsAt(double distance) const {
        std::vector<Contour> loops = traceIsoContours(edgeDistance_, distance);
        for (Contour& loop : loops) {
            // The grid has `margin_` extra cells before the picture's first pixel, whose centre
            // lies at 0.5. With a margin of 5, grid coordinate 5 becomes 0.5.
            for (PlanePoint& point : loop) point = {point.x + (0.5 - margin_), point.y + (0.5 - margin_)};
            loop = resampleContour(loop, minSpacing_);
        }
        return loops;
    }

    // A point `padding` pixels inside the outline, or as deep as the shape goes there.
    void addInsetPoint(std::int32_t x, std::int32_t y) {
        const auto isEmpty = [&](std::int32_t column, std::int32_t row) {
            return int(!isOpaquePixel(picture_, column, row));
        };
        // Each difference points from the shape towards the empty side: 1 for empty on the right
        // or below only, -1 for the opposite side only, 0 if both sides are alike.
        const int right = isEmpty(x + 1, y) - isEmpty(x - 1, y), down = isEmpty(x, y + 1) - isEmpty(x, y - 1);
        // No direction can be told, as in a line one pixel wide, which is empty on both sides.
        // Dividing by the length would fail too.
        if (right == 0 && down == 0) return;
        const double length = std::sqrt(double(right * right + down * down));
        const PlanePoint outwards{right / length, down / length};
        // Half a pixel from the centre towards the outside. Pixel (4, 7) with only its right side
        // empty has its centre at (4.5, 7.5) and gets (5, 7.5).
        const PlanePoint side{x + 0.5 + 0.5 * outwards.x, y + 0.5 + 0.5 * outwards.y};

        // Goes inwards pixel by pixel and stops at the first gap, so the point never crosses into
        // another part behind it. From x = 5 the first step tests column 4; with a padding of 3
        // and enough depth, the point ends at x = 2.
        std::int32_t depth = 0;
        while (depth < padding_ && isOpaquePixel(picture_, std::int32_t(side.x - (depth + 1) * outwards.x),
                                                 std::int32_t(side.y - (depth + 1) * outwards.y)))
            ++depth;
        sampler_.tryInsert(side.x - depth * outwards.x, side.y - depth * outwards.y, minSpacing_);
    }

    RadiusMap mapRadii() const {
        constexpr double kGrowth = 0.25;
        // Kind 0 takes no point, kind 1 is the band outside the outline, and from 2 on each kind
        // stands for one more whole pixel of depth beyond the padding.
        constexpr std::uint16_t kNone = 0, kBand = 1, kFirstDepth = 2;
        const FloatGrid depths = interiorDistance(picture_);
        RadiusMap map{largeVector<std::uint16_t>(depths.values.size(), kNone), {0, minSpacing_}, {}};
        // When the outline is followed, points may lie anywhere below it. Otherwise the strip as
        // deep as the padding stays free for the inset points.
        const float leastDepth = followEdge_ ? 0.0f : float(padding_);
        for (std::int32_t row = 0; row < depths.rows; ++row) {
            const std::size_t first = std::size_t(row) * std::size_t(depths.columns);
            for (std::int32_t column = 0; column < depths.columns; ++column) {
                const float depth = depths.values[first + std::size_t(column)];
                std::uint16_t& kind = map.kinds[first + std::size_t(column)];
                if (depth >= 0) {  // an opaque pixel
                    const float beyondBand = std::max(depth - float(padding_), 0.0f);
                    // With a padding of 3, a depth of 11.6 is 8.6 beyond the band and gives kind
                    // 10. At a minimum spacing of 4 its radius is 4 + 0.25 * 8 = 6, unless the
                    // maximum is lower.
                    kind = depth > leastDepth ? std::uint16_t(kFirstDepth + std::min(beyondBand, kDeepest)) : kNone;
                } else if (followEdge_) {
                    // Distances are positive outside the shape. The band ends where the border
                    // loop runs, at `padding_`.
                    const float distance = edgeDistance_.at(column + margin_, row + margin_);
                    kind = distance > 0 && distance <= float(padding_) ? kBand : kNone;
                }
            }
        }
        // The table reaches only as far as the deepest kind that occurs. Kinds 0 and 1 are already
        // in it, so the index of each new entry is its kind.
        const std::size_t kinds = 1 + *std::max_element(map.kinds.begin(), map.kinds.end());
        while (map.radii.size() < kinds)
            map.radii.push_back(std::min(minSpacing_ + kGrowth * double(map.radii.size() - kFirstDepth), maxSpacing_));
        // The extra byte takes the pixels left over when the count is no multiple of eight.
        map.bits.resize(map.kinds.size() / 8 + 1);
        for (std::size_t pixel = 0; pixel < map.kinds.size(); ++pixel)
            map.bits[pixel / 8] |= std::uint8_t((map.kinds[pixel] != kNone) << (pixel % 8));
        return map;
    }

    PictureView picture_;
    bool followEdge_;
    std::int32_t padding_;
    std::int32_t margin_;
    double minSpacing_, maxSpacing_;
    FloatGrid edgeDistance_;
    UniformSource random_;
    SpacedPointSampler sampler_;
    std::vector<VertexPair> constraints_;
    std::vector<Range> borders_;
};

bool hasRoomFor(const PictureView& picture, std::int32_t padding) {
    // The grid with its margin on both sides must be countable in 32 bits. The sum is made in 64
    // bits, since a huge padding would overflow before it could be compared.
    return std::int64_t{std::max(picture.width, picture.height)} + 2 * (std::int64_t{padding} + 2) <=
           std::numeric_limits<std::int32_t>::max();
}

// New indices for the vertices that some triangle uses, -1 for the others.
std::vector<std::int32_t> numberUsedVertices(const Triangulation& raw) {
    // First every used vertex is marked with 0, then the marks are replaced by rising numbers, so
    // the order is kept. If only vertex 1 of four is unused, the result is 0, -1, 1, 2.
    std::vector<std::int32_t> numbers(raw.points.size(), -1);
    for (const VertexTriple& triangle : raw.triangles)
        for (const std::int32_t vertex : triangle) numbers[vertex] = 0;
    std::int32_t used = 0;
    for (std::int32_t& number : numbers)
        if (number == 0) number = used++;
    return numbers;
}

void report(std::size_t rawCount, std::size_t usedCount, std::span<const std::int32_t> boundary) {
    std::printf("adaptive mesh: %d raw pts -> %d used, %d culled as faceless\n", int(rawCount), int(usedCount),
                int(rawCount - usedCount));
    // Here -1 also separates loops within the boundary. The separators count in its size and can
    // appear in the sample, but never win the maximum over a real index.
    const std::int32_t largest = boundary.empty() ? -1 : *std::max_element(boundary.begin(), boundary.end());
    std::printf("LayerMesh::setupAdaptiveMesh coords: %zu, verts: %d, boundaryIndices: %zu, maxIndex: %d\n", rawCount,
                int(usedCount), boundary.size(), largest);
    if (!boundary.empty()) {
        std::printf("Boundary sample: ");
        for (const std::int32_t vertex : boundary.first(std::min<std::size_t>(5, boundary.size())))
            std::printf("%d ", vertex);
        std::printf("\n");
    }
    std::fflush(stdout);
}

}  // namespace

// Every early return, also after a failed triangulation, leaves the layer's earlier mesh as it
// was: the members are assigned only at the very end.
void LayerMesh::setupAdaptiveMesh(const PictureView& picture, const AdaptiveMeshOptions& options) {
    if (!picture.pixels || picture.width <= 0 || picture.height <= 0 || !hasRoomFor(picture, options.padding)) return;
    PointLayout layout(picture, options);
    if (!layout.addBorders()) return;
    layout.addEdgePoints();
    layout.scatterPoints();

    Triangulation raw;
    try {
        raw = triangulateOutlines(layout.points(), layout.constraints());
    } catch (const std::exception&) {
        std::printf("setupAdaptiveMeshFromBuffer: CDT failed - no mesh generated\n");
        std::fflush(stdout);
        return;
    }

    const std::vector<std::int32_t> numbers = numberUsedVertices(raw);
    std::vector<float> positions;
    for (std::size_t vertex = 0; vertex < raw.points.size(); ++vertex)
        if (numbers[vertex] >= 0)
            positions.insert(positions.end(), {float(raw.points[vertex].x), float(raw.points[vertex].y)});
    std::vector<std::int32_t> triangles;
    triangles.reserve(3 * raw.triangles.size());
    // Each vertex of a triangle was marked as used, so no -1 can get in here.
    for (const VertexTriple& triangle : raw.triangles)
        for (const std::int32_t vertex : triangle) triangles.push_back(numbers[vertex]);
    std::vector<std::int32_t> boundary;
    // Border ranges index the layout's points, while `numbers` goes by the points of the
    // triangulation. This holds only as long as the triangulation keeps the given points first and
    // in their order.
    for (const auto& [first, end] : layout.borders()) {
        const std::size_t before = boundary.size();
        for (std::int32_t vertex = first; vertex < end; ++vertex)
            if (numbers[vertex] >= 0) boundary.push_back(numbers[vertex]);
        // Two loops of three become 0 1 2 -1 3 4 5: a separator after each loop, of which the last
        // is removed below. A loop that lost all its vertices adds none.
        if (boundary.size() > before) boundary.push_back(-1);
    }
    if (!boundary.empty()) boundary.pop_back();

    // Copied before the move below empties `positions`. Both are in the picture's pixels.
    textureCoordinates_ = positions;
    positions_ = std::move(positions);
    triangles_ = std::move(triangles);
    boundaryIndices_ = std::move(boundary);
    report(raw.points.size(), positions_.size() / 2, boundaryIndices_);
}

}  // namespace Vantor::Core
