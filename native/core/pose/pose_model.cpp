#include "native/core/pose/pose_model.h"

#include <Eigen/LU>
#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "native/core/plane/plane.h"

namespace Vantor::Core {

namespace {

using Eigen::Index;
using Eigen::MatrixXd;
using Eigen::VectorXd;

// Keyframes that only rounding puts off one line leave up to 2e-11, and would fling the shape away beside it; two
// in one place leave 1e-6.
constexpr double kSmallestPivot = 1e-9;

// Values per triangle: where its rotation points (cosine, sine) and its stretch (symmetric).
constexpr Index kFrameChannels = 5;

// A thin strip bends with the cube of the distance; so stiff it passes through keyframes that lie close together.
constexpr double kStripStiffness = 1000;

// So near to their line keyframes count as on it: by mouse nobody meets it to a hair, and a plate through a thin strip
// of them flings the shape away beside it.
constexpr double kLineBreadth = 0.05;

// The line that keyframes lie on, from the first to the last of them.
struct Line {
    double x = 0, y = 0;    // where it begins
    double dx = 0, dy = 0;  // its direction, of length 1
    double length = 0;

    double nearest(double px, double py) const { return std::clamp((px - x) * dx + (py - y) * dy, 0.0, length); }
    double distance(double px, double py) const { return std::abs((px - x) * dy - (py - y) * dx); }
};

// Bends like a thin plate that passes through its fixed points.
double plateKernel(double squaredDistance) {
    return squaredDistance > 1e-12 ? 0.5 * squaredDistance * std::log(squaredDistance) : 0;
}

double squaredDistance(const float* a, double x, double y) {
    return (a[0] - x) * (a[0] - x) + (a[1] - y) * (a[1] - y);
}

std::size_t farthestFrom(double x, double y, const std::vector<float>& directions) {
    std::size_t farthest = 0;
    for (std::size_t i = 0; i < directions.size(); i += 2)
        if (squaredDistance(&directions[i], x, y) > squaredDistance(&directions[farthest], x, y)) farthest = i;
    return farthest;
}

Line lineThrough(const std::vector<float>& directions) {
    const std::size_t a = farthestFrom(directions[0], directions[1], directions);
    const std::size_t b = farthestFrom(directions[a], directions[a + 1], directions);
    Line line{.x = directions[a], .y = directions[a + 1]};
    const double x = directions[b] - line.x, y = directions[b + 1] - line.y;
    line.length = std::hypot(x, y);
    if (line.length > 0) line.dx = x / line.length, line.dy = y / line.length;
    return line;
}

// Whether the keyframes follow the line, each at a place of its own.
bool isStrip(const Line& line, const std::vector<float>& directions) {
    std::vector<double> places;
    for (std::size_t i = 0; i < directions.size(); i += 2) {
        if (line.distance(directions[i], directions[i + 1]) > kLineBreadth) return false;
        places.push_back(line.nearest(directions[i], directions[i + 1]));
    }
    std::sort(places.begin(), places.end());
    const auto isClose = [](double a, double b) { return b - a < 2 * kLineBreadth; };
    return std::adjacent_find(places.begin(), places.end(), isClose) == places.end();
}

// How a triangle lies against its rest shape: a rotation after a symmetric stretch. Its first corner is fixed.
struct TriangleFrame {
    double cosine = 1, sine = 0;
    double xx = 1, xy = 0, yy = 1;
};

struct Edges {
    double ax, ay, bx, by;
};

Edges edgesOf(const float* vertices, const std::int32_t* corners) {
    const Vector2 first = pointAt(vertices, corners[0]);
    const Vector2 a = pointAt(vertices, corners[1]), b = pointAt(vertices, corners[2]);
    return {double(a.x) - first.x, double(a.y) - first.y, double(b.x) - first.x, double(b.y) - first.y};
}

TriangleFrame frameOf(const Edges& rest, const Edges& now) {
    const double determinant = rest.ax * rest.by - rest.bx * rest.ay;
    if (!(std::abs(determinant) >= 1e-9)) return {};
    const double xx = (now.ax * rest.by - now.bx * rest.ay) / determinant;
    const double xy = (now.bx * rest.ax - now.ax * rest.bx) / determinant;
    const double yx = (now.ay * rest.by - now.by * rest.ay) / determinant;
    const double yy = (now.by * rest.ax - now.ay * rest.bx) / determinant;
    const double angle = std::atan2(yx - xy, xx + yy);
    const double c = std::cos(angle), s = std::sin(angle);
    return {c, s, c * xx + s * yx, 0.5 * ((c * xy + s * yy) + (c * yx - s * xx)), c * yy - s * xy};
}

// Room for a blend's values, kept by each thread.
double* scratch(std::size_t size) {
    thread_local std::vector<double> values;
    if (values.size() < size) values.resize(size);
    return values.data();
}

}  // namespace

// What every channel is made of: a term for each keyframe, and those of a plane or of a line.
struct PoseModel::Basis {
    std::vector<float> directions;
    std::optional<Line> line{};
    Eigen::PartialPivLU<MatrixXd> system{};
    MatrixXd cage{};  // a row of coefficients for each coordinate of the cage

    Index keyframes() const { return Index(directions.size() / 2); }
    Index size() const { return keyframes() + (line ? 2 : 3); }

    // Writes size() terms.
    void terms(double x, double y, double* out) const {
        const Index n = keyframes();
        if (line) {
            const double at = line->nearest(x, y);
            for (Index i = 0; i < n; ++i) {
                const double distance = std::abs(line->nearest(directions[2 * i], directions[2 * i + 1]) - at);
                out[i] = kStripStiffness * distance * distance * distance;
            }
            out[n] = 1;
            out[n + 1] = at;
        } else {
            for (Index i = 0; i < n; ++i) out[i] = plateKernel(squaredDistance(&directions[2 * i], x, y));
            out[n] = 1;
            out[n + 1] = x;
            out[n + 2] = y;
        }
    }

    // Works out what coefficients() needs. False when the terms can't tell the keyframes apart.
    bool solve() {
        const Index n = keyframes(), more = size() - n;
        MatrixXd matrix = MatrixXd::Zero(size(), size());
        VectorXd row(size());
        for (Index i = 0; i < n; ++i) {
            terms(directions[2 * i], directions[2 * i + 1], row.data());
            matrix.row(i) = row;
            matrix(i, i) += 1e-6;
            matrix.col(i).tail(more) = row.tail(more);
        }
        system.compute(matrix);
        const MatrixXd& factors = system.matrixLU();  // without a solution one pivot is 0
        return factors.allFinite() && factors.diagonal().cwiseAbs().minCoeff() >= kSmallestPivot;
    }

    // Every channel at a direction. `room` takes the terms and then the result.
    const double* evaluate(const MatrixXd& channels, double x, double y, double* room) const {
        terms(x, y, room);
        Eigen::Map<VectorXd> result(room + size(), channels.rows());
        result.noalias() = channels * Eigen::Map<const VectorXd>(room, size());
        return result.data();
    }

    // Channels are the rows of `values`, with a column for each keyframe.
    MatrixXd coefficients(const MatrixXd& values) const {
        MatrixXd right = MatrixXd::Zero(system.rows(), values.rows());
        right.topRows(values.cols()) = values.transpose();
        return system.solve(right).transpose();
    }
};

struct PoseModel::MeshFields {
    struct Triangle {
        std::array<std::int32_t, 3> corners;
        Edges rest;
    };
    std::vector<Triangle> triangles;
    std::vector<float> weights;  // per vertex: how much its triangles count against its own channels
    MatrixXd channels;           // rows: x and y of each vertex, then each triangle's frame
};

PoseModel::PoseModel() = default;
PoseModel::PoseModel(PoseModel&&) noexcept = default;
PoseModel& PoseModel::operator=(PoseModel&&) noexcept = default;
PoseModel::~PoseModel() = default;

bool PoseModel::setKeyframes(const float* directions, const float* cageValues, std::int32_t keyframeCount,
                             std::int32_t nodeCount, OnOneLine rule) {
    *this = PoseModel();
    if (!directions || !cageValues || keyframeCount < 1 || nodeCount < 0) return false;
    const Index n = keyframeCount, values = 2 * Index(nodeCount);
    directions_.assign(directions, directions + 2 * n);
    cageValues_.assign(cageValues, cageValues + n * values);
    nodeCount_ = nodeCount;

    auto basis = std::make_unique<Basis>(directions_);
    const Line line = lineThrough(directions_);
    if ((rule == OnOneLine::follow && isStrip(line, directions_)) || !basis->solve()) {
        if (rule == OnOneLine::mean) return true;
        basis->line = line;
        if (basis->line->length == 0) {  // all in one place: the first one counts
            directions_.resize(2);
            return true;
        }
        if (!basis->solve()) return true;
    }
    basis->cage = basis->coefficients(Eigen::Map<const Eigen::MatrixXf>(cageValues, values, n).cast<double>());
    basis_ = std::move(basis);
    return true;
}

std::int32_t PoseModel::vertexCount() const { return mesh_ ? static_cast<std::int32_t>(mesh_->weights.size()) : 0; }

std::int32_t PoseModel::exactHit(float x, float y) const {
    for (std::int32_t i = 0; i < keyframeCount(); ++i)
        if (squaredDistance(&directions_[2 * std::size_t(i)], x, y) < 1e-6) return i;
    return -1;
}

bool PoseModel::blendCage(float x, float y, float* out) const {
    if (keyframeCount() < 1 || !out) return false;
    const Index values = 2 * Index(nodeCount_), n = keyframeCount();
    const std::int32_t hit = n == 1 ? 0 : exactHit(x, y);
    if (hit >= 0) {
        std::copy_n(cageValues_.data() + hit * values, values, out);
        return true;
    }
    const Index terms = basis_ ? basis_->size() : 0;
    double* room = scratch(terms + values);
    Eigen::Map<VectorXd> blended(room + terms, values);
    if (basis_) {
        basis_->evaluate(basis_->cage, x, y, room);
    } else {
        blended.setZero();
        for (Index i = 0; i < n; ++i)
            blended += Eigen::Map<const Eigen::VectorXf>(cageValues_.data() + i * values, values).cast<double>();
        blended /= double(n);
    }
    Eigen::Map<Eigen::VectorXf>(out, values) = blended.cast<float>();
    return true;
}

bool PoseModel::setMeshFields(const float* restVertices, std::int32_t vertexCount, const std::int32_t* triangles,
                              std::int32_t triangleCount, const float* keyframeVertices) {
    mesh_.reset();
    if (!basis_ || !restVertices || !triangles || !keyframeVertices || vertexCount < 1 || triangleCount < 0)
        return false;
    auto mesh = std::make_unique<MeshFields>();
    mesh->weights.resize(vertexCount);
    for (Index t = 0; t < triangleCount; ++t) {
        const std::array corners{triangles[3 * t], triangles[3 * t + 1], triangles[3 * t + 2]};
        if (std::any_of(corners.begin(), corners.end(), [&](auto v) { return v < 0 || v >= vertexCount; })) continue;
        mesh->triangles.push_back({corners, edgesOf(restVertices, corners.data())});
        mesh->weights[corners[1]] += 1;
        mesh->weights[corners[2]] += 1;
    }
    for (float& weight : mesh->weights)
        if (weight > 0) weight = 0.5f / weight;

    const Index n = keyframeCount(), coordinates = 2 * Index(vertexCount);
    MatrixXd values(coordinates + kFrameChannels * Index(mesh->triangles.size()), n);
    for (Index i = 0; i < n; ++i) {
        const float* vertices = keyframeVertices + i * coordinates;
        values.col(i).head(coordinates) = Eigen::Map<const Eigen::VectorXf>(vertices, coordinates).cast<double>();
        double* channel = values.col(i).data() + coordinates;
        for (const MeshFields::Triangle& triangle : mesh->triangles) {
            const TriangleFrame frame = frameOf(triangle.rest, edgesOf(vertices, triangle.corners.data()));
            for (double value : {frame.cosine, frame.sine, frame.xx, frame.xy, frame.yy}) *channel++ = value;
        }
    }
    mesh->channels = basis_->coefficients(values);
    mesh_ = std::move(mesh);
    return true;
}

bool PoseModel::blendMesh(float x, float y, float* out) const {
    if (!mesh_ || !out) return false;
    const Index coordinates = 2 * Index(mesh_->weights.size()), channels = mesh_->channels.rows();
    const Index terms = basis_->size();
    double* room = scratch(terms + channels + coordinates);
    const double* plain = basis_->evaluate(mesh_->channels, x, y, room);
    double* predicted = room + terms + channels;
    std::fill_n(predicted, coordinates, 0.0);

    // Each triangle tells its second and third corner where they belong, as seen from the first.
    const double* frame = plain + coordinates;
    for (const MeshFields::Triangle& triangle : mesh_->triangles) {
        const double length = std::hypot(frame[0], frame[1]);
        const double c = length > 0 ? frame[0] / length : 1, s = length > 0 ? frame[1] / length : 0;
        const double xx = frame[2], xy = frame[3], yy = frame[4];
        frame += kFrameChannels;
        const double* first = plain + 2 * triangle.corners[0];
        const auto predict = [&](std::int32_t corner, double edgeX, double edgeY) {
            const double stretchedX = xx * edgeX + xy * edgeY, stretchedY = xy * edgeX + yy * edgeY;
            predicted[2 * corner] += first[0] + c * stretchedX - s * stretchedY;
            predicted[2 * corner + 1] += first[1] + s * stretchedX + c * stretchedY;
        };
        predict(triangle.corners[1], triangle.rest.ax, triangle.rest.ay);
        predict(triangle.corners[2], triangle.rest.bx, triangle.rest.by);
    }
    for (Index i = 0; i < coordinates; ++i) {
        const double weight = mesh_->weights[i / 2];
        out[i] = float(weight > 0 ? 0.5 * plain[i] + weight * predicted[i] : plain[i]);
    }
    return true;
}

}  // namespace Vantor::Core
