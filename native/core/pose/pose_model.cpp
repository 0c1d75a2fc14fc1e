#include "native/core/pose/pose_model.h"

#include <Eigen/LU>
#include <algorithm>
#include <array>
#include <cmath>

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

// Bends like a thin plate that passes through its fixed points.
double plateKernel(double squaredDistance) {
    return squaredDistance > 1e-12 ? 0.5 * squaredDistance * std::log(squaredDistance) : 0;
}

double squaredDistance(const float* a, double x, double y) {
    return (a[0] - x) * (a[0] - x) + (a[1] - y) * (a[1] - y);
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

// Every channel at a direction. `room` takes the directions' kernels (their count and 3) and then the result.
const double* evaluate(const MatrixXd& channels, const std::vector<float>& directions, double x, double y,
                       double* room) {
    const Index n = Index(directions.size() / 2);
    for (Index i = 0; i < n; ++i) room[i] = plateKernel(squaredDistance(&directions[2 * i], x, y));
    room[n] = 1;
    room[n + 1] = x;
    room[n + 2] = y;
    Eigen::Map<VectorXd> result(room + n + 3, channels.rows());
    result.noalias() = channels * Eigen::Map<const VectorXd>(room, n + 3);
    return result.data();
}

}  // namespace

struct PoseModel::Basis {
    Eigen::PartialPivLU<MatrixXd> system;
    MatrixXd cage;  // a row of coefficients for each coordinate of the cage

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
                             std::int32_t nodeCount) {
    *this = PoseModel();
    if (!directions || !cageValues || keyframeCount < 1 || nodeCount < 0) return false;
    const Index n = keyframeCount, values = 2 * Index(nodeCount);
    directions_.assign(directions, directions + 2 * n);
    cageValues_.assign(cageValues, cageValues + n * values);
    nodeCount_ = nodeCount;

    MatrixXd system = MatrixXd::Zero(n + 3, n + 3);
    for (Index i = 0; i < n; ++i) {
        const double x = directions[2 * i], y = directions[2 * i + 1];
        for (Index j = 0; j < n; ++j) system(i, j) = plateKernel(squaredDistance(directions + 2 * j, x, y));
        system(i, i) += 1e-6;
        system.row(i).tail<3>() << 1, x, y;
        system.col(i).tail<3>() << 1, x, y;
    }
    auto basis = std::make_unique<Basis>();
    basis->system.compute(system);
    // Keyframes on one line leave a pivot of 0.
    const MatrixXd& factors = basis->system.matrixLU();
    if (!factors.allFinite() || factors.diagonal().cwiseAbs().minCoeff() < kSmallestPivot) return true;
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
    double* room = scratch(n + 3 + values);
    Eigen::Map<VectorXd> blended(room + n + 3, values);
    if (basis_) {
        evaluate(basis_->cage, directions_, x, y, room);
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
    double* room = scratch(keyframeCount() + 3 + channels + coordinates);
    const double* plain = evaluate(mesh_->channels, directions_, x, y, room);
    double* predicted = room + keyframeCount() + 3 + channels;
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
