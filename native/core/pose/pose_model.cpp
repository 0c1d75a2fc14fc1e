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
using Eigen::Matrix2Xd;
using Eigen::MatrixXd;
using Eigen::Vector2d;
using Eigen::VectorXd;

// Keyframes that only rounding puts off one line leave up to 2e-11, and would fling the shape away beside it; two
// in one place leave 1e-6.
constexpr double kSmallestPivot = 1e-9;

// Values per triangle: where its rotation points (cosine, sine) and its stretch (symmetric).
constexpr Index kFrameChannels = 5;

// By mouse nobody sets poses on one line to a hair, and a plate through such poses flings the shape away beside them.
// So keyframes in a band of the first breadth are followed along it, and those in one of the second or more take the
// plate. Between the two the shape fades from one to the other: a keyframe moved by a hair moves it by a hair.
constexpr double kBandBreadth = 0.05, kPlateBreadth = 0.2;
// Keyframes on a shorter band count as broad as the same form would be at this length.
constexpr double kBandLength = 0.4;

// A band bends with the cube of the distance; so stiff it passes through keyframes that lie close together.
constexpr double kBandStiffness = 1000;
// How easily it tilts across, next to its bending. With less than 5 some keyframes have no smooth way between them.
constexpr double kBandTilt = 10;

// Bends like a thin plate that passes through its fixed points.
double plateKernel(double squaredDistance) {
    return squaredDistance > 1e-12 ? 0.5 * squaredDistance * std::log(squaredDistance) : 0;
}

double squaredDistance(const float* a, double x, double y) {
    return (a[0] - x) * (a[0] - x) + (a[1] - y) * (a[1] - y);
}

// The band that keyframes lie in, along the line that comes closest to them.
struct Band {
    Vector2d middle;
    Eigen::Matrix2d axes;  // along it and across, of length 1
    Vector2d low, high;    // its ends and edges on these axes

    explicit Band(const Matrix2Xd& directions) : middle(directions.rowwise().mean()) {
        const Matrix2Xd away = directions.colwise() - middle;
        const Eigen::Matrix2d spread = away * away.transpose();
        const double angle = 0.5 * std::atan2(2 * spread(0, 1), spread(0, 0) - spread(1, 1));
        axes << std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle);
        const Matrix2Xd places = axes * away;
        low = places.rowwise().minCoeff();
        high = places.rowwise().maxCoeff();
    }

    double length() const { return high.x() - low.x(); }
    // The nearest place in the band, on its axes.
    Vector2d nearest(Vector2d direction) const { return (axes * (direction - middle)).cwiseMax(low).cwiseMin(high); }
    // 0: the keyframes are followed along the band, 1: they take the plate.
    double plateShare() const {
        const double breadth = (high.y() - low.y()) * std::max(1.0, kBandLength / length());
        const double share = std::clamp((breadth - kBandBreadth) / (kPlateBreadth - kBandBreadth), 0.0, 1.0);
        return share * share * (3 - 2 * share);
    }
};

// A smooth way through keyframes, over a plate or along a band: how much each of them counts at a direction.
class Spline {
public:
    explicit Spline(const Matrix2Xd& directions, const std::optional<Band>& band = {})
        : places_(directions), band_(band) {
        if (band_)
            for (Index i = 0; i < places_.cols(); ++i) places_.col(i) = band_->nearest(directions.col(i));
    }

    // Has to come first; all weights together are `share`. False when the terms can't tell the keyframes apart.
    bool solve(double share) {
        const Index n = places_.cols(), more = size() - n;
        MatrixXd matrix = MatrixXd::Zero(size(), size());
        VectorXd row(size());
        for (Index i = 0; i < n; ++i) {
            writeTerms(places_.col(i), row.data());
            matrix.row(i) = row;
            matrix(i, i) += 1e-6;
            matrix.col(i).tail(more) = row.tail(more);
        }
        const Eigen::PartialPivLU<MatrixXd> system(matrix);
        const MatrixXd& factors = system.matrixLU();  // without a solution one pivot is 0
        if (!factors.allFinite() || factors.diagonal().cwiseAbs().minCoeff() < kSmallestPivot) return false;
        weights_ = share * system.inverse().leftCols(n).transpose();
        return true;
    }

    // `room` is for size() terms.
    void addWeights(Vector2d direction, double* room, Eigen::Ref<VectorXd> weights) const {
        writeTerms(band_ ? band_->nearest(direction) : direction, room);
        weights.noalias() += weights_ * Eigen::Map<const VectorXd>(room, size());
    }
    Index size() const { return places_.cols() + (band_ ? 2 : 3); }

private:
    // One for each keyframe, and those of a plane or of a line.
    void writeTerms(Vector2d place, double* out) const {
        for (Index i = 0; i < places_.cols(); ++i) {
            const double squared = (places_.col(i) - place).squaredNorm();
            *out++ = band_ ? kBandStiffness * (squared * std::sqrt(squared) + kBandTilt * places_(1, i) * place.y())
                           : plateKernel(squared);
        }
        *out++ = 1;
        *out++ = place.x();
        if (!band_) *out = place.y();
    }

    Matrix2Xd places_;
    std::optional<Band> band_;
    MatrixXd weights_;  // a row for each keyframe, a column for each term
};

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

struct PoseModel::Basis {
    std::vector<Spline> splines;  // whose weights add up
};

struct PoseModel::MeshFields {
    struct Triangle {
        std::array<std::int32_t, 3> corners;
        Edges rest;
    };
    std::vector<Triangle> triangles;
    std::vector<float> weights;  // per vertex: how much its triangles count against its own channels
    MatrixXd channels;           // a column for each keyframe: x and y of each vertex, then each triangle's frame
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

    const Matrix2Xd places = Eigen::Map<const Eigen::Matrix2Xf>(directions, 2, n).cast<double>();
    const std::optional<Band> band = rule == OnOneLine::follow ? std::optional(Band(places)) : std::nullopt;
    if (band && band->length() == 0) {  // all in one place: the first one counts
        directions_.resize(2);
        return true;
    }
    const double plateShare = band ? band->plateShare() : 1;
    auto basis = std::make_unique<Basis>();
    const auto add = [&](Spline spline, double share) {
        if (share == 0) return true;
        basis->splines.push_back(std::move(spline));
        return basis->splines.back().solve(share);
    };
    if (add(Spline(places), plateShare) && add(Spline(places, band), 1 - plateShare)) basis_ = std::move(basis);
    return true;
}

// How much each keyframe counts at a direction; without a basis all count the same.
const double* PoseModel::weightsAt(float x, float y) const {
    const Index n = keyframeCount();
    thread_local std::vector<double> room;  // for them and the terms of a spline
    if (Index(room.size()) < 2 * n + 3) room.resize(2 * n + 3);
    Eigen::Map<VectorXd> weights(room.data(), n);
    weights.setConstant(basis_ ? 0 : 1 / double(n));
    if (basis_)
        for (const Spline& spline : basis_->splines) spline.addWeights({x, y}, room.data() + n, weights);
    return room.data();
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
    Eigen::Map<VectorXd> blended(scratch(values), values);
    blended.noalias() =
        Eigen::Map<const MatrixXd>(cageValues_.data(), values, n) * Eigen::Map<const VectorXd>(weightsAt(x, y), n);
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
    mesh->channels = std::move(values);
    mesh_ = std::move(mesh);
    return true;
}

bool PoseModel::blendMesh(float x, float y, float* out) const {
    if (!mesh_ || !out) return false;
    const Index coordinates = 2 * Index(mesh_->weights.size()), channels = mesh_->channels.rows();
    double* const plain = scratch(channels + coordinates);
    Eigen::Map<VectorXd>(plain, channels).noalias() =
        mesh_->channels * Eigen::Map<const VectorXd>(weightsAt(x, y), keyframeCount());
    double* const predicted = plain + channels;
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
