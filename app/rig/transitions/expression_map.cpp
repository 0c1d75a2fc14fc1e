/*
 * Lays the trained expressions out on a plane, so that similar ones tend to lie near each other,
 * and lets a cursor blend them live. When the trainer has a new revision, the expressions' input
 * vectors are turned into a matrix of scalar products, whose two main axes give the places. Moving
 * the cursor weights these places by nearness, mixes the vectors accordingly and sends the
 * kernel's answer to the live rig. Places and vectors share their indices, so both are rebuilt
 * together. Ending a blend sets the weights back to 0.
 */
#include "app/rig/transitions/expression_map.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "app/document/model/document_state.h"
#include "app/engine/context/canvas_gesture.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/engine/context/looked_at.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/tracker/drive/live_drive.h"

namespace quillo {

namespace {

/// Symmetric, row after row.
using Matrix = std::vector<std::vector<double>>;

struct Eigen2 {
    double value = 0;
    std::vector<double> vector{};
};

// Tells how far the matrix is from diagonal; near 0 the eigenvalues can be read off the diagonal.
double offDiagonalNorm(const Matrix& a) {
    double sum = 0;
    for (std::size_t i = 0; i < a.size(); ++i)
        for (std::size_t j = 0; j < a.size(); ++j)
            if (i != j) sum += a[i][j] * a[i][j];
    return std::sqrt(sum);
}

/// Turns the plane of p and q so that a[p][q] becomes 0.
void rotate(Matrix& a, Matrix& vectors, std::size_t p, std::size_t q) {
    // a[p][q] must not be 0, as it is divided by. The old values are kept because the lines below
    // overwrite them. With 2 and 2 on the diagonal and 1 beside it, theta is 0, t is 1, c and s
    // are 0.707, and the new diagonal is 1 and 3.
    const double apq = a[p][q], app = a[p][p], aqq = a[q][q];
    const double theta = (aqq - app) / (2 * apq);
    // Of the two solutions this is the smaller turn, at most 45 degrees.
    const double t = (theta >= 0 ? 1 : -1) / (std::abs(theta) + std::sqrt(theta * theta + 1));
    const double c = 1 / std::sqrt(t * t + 1), s = t * c;
    a[p][p] = c * c * app - 2 * s * c * apq + s * s * aqq;
    a[q][q] = s * s * app + 2 * s * c * apq + c * c * aqq;
    a[p][q] = a[q][p] = 0;
    for (std::size_t r = 0; r < a.size(); ++r) {
        if (r != p && r != q) {
            const double arp = a[r][p], arq = a[r][q];
            a[r][p] = a[p][r] = c * arp - s * arq;
            a[r][q] = a[q][r] = s * arp + c * arq;
        }
        // The same turn goes into the vectors, whose columns become the eigenvectors.
        const double vrp = vectors[r][p], vrq = vectors[r][q];
        vectors[r][p] = c * vrp - s * vrq;
        vectors[r][q] = s * vrp + c * vrq;
    }
}

/// The two largest eigenvalues with their vectors, by cyclic Jacobi rotations; the signs follow from their order.
std::array<Eigen2, 2> mainAxes(Matrix a) {
    constexpr int kMostSweeps = 100;
    const std::size_t size = a.size();
    Matrix vectors(size, std::vector<double>(size));
    for (std::size_t i = 0; i < size; ++i) vectors[i][i] = 1;
    // The count of sweeps bounds the loop where rounding or a NaN keeps the norm from getting that
    // small.
    for (int sweep = 0; sweep < kMostSweeps && !(offDiagonalNorm(a) < 1e-10); ++sweep)
        for (std::size_t p = 0; p + 1 < size; ++p)
            for (std::size_t q = p + 1; q < size; ++q)
                if (!(std::abs(a[p][q]) < 1e-14)) rotate(a, vectors, p, q);

    std::vector<std::size_t> order(size);
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, std::greater(), [&](std::size_t i) { return a[i][i]; });
    std::array<Eigen2, 2> axes{Eigen2{0, std::vector<double>(size)}, Eigen2{0, std::vector<double>(size)}};
    for (std::size_t axis = 0; axis < std::min<std::size_t>(size, 2); ++axis) {
        // Rounding can leave a value just below 0, and embedExpressionMap takes its root.
        axes[axis].value = std::max(a[order[axis]][order[axis]], 0.0);
        for (std::size_t row = 0; row < size; ++row) axes[axis].vector[row] = vectors[row][order[axis]];
    }
    return axes;
}

/// The scalar products of all pairs of vectors, seen from their mean.
Matrix gramMatrix(std::span<const std::vector<double>> vectors) {
    // Needs at least one vector, and all as long as the first. The matrix grows with the number of
    // vectors, not with their length.
    const std::size_t count = vectors.size(), length = vectors.front().size();
    std::vector<double> mean(length);
    for (const auto& vector : vectors)
        for (std::size_t k = 0; k < length; ++k) mean[k] += vector[k] / double(count);
    Matrix gram(count, std::vector<double>(count));
    for (std::size_t i = 0; i < count; ++i)
        for (std::size_t j = i; j < count; ++j) {
            double sum = 0;
            for (std::size_t k = 0; k < length; ++k) sum += (vectors[i][k] - mean[k]) * (vectors[j][k] - mean[k]);
            gram[i][j] = gram[j][i] = sum;
        }
    return gram;
}

}  // namespace

std::vector<QPointF> embedExpressionMap(std::span<const std::vector<double>> vectors) {
    std::vector<QPointF> points(vectors.size());
    if (vectors.size() < 2 || vectors.front().empty()) return points;
    const auto axes = mainAxes(gramMatrix(vectors));
    // Scaling by the root brings the distances back: the vectors {0} and {2} lead to the value 2
    // and the entries 0.707 and -0.707, so they land at 1 and -1, still 2 apart.
    for (std::size_t i = 0; i < points.size(); ++i)
        points[i] = {axes[0].vector[i] * std::sqrt(axes[0].value), axes[1].vector[i] * std::sqrt(axes[1].value)};
    return points;
}

std::vector<double> weightsNear(std::span<const QPointF> points, QPointF place) {
    std::vector<double> weights;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const double distance = std::hypot(points[i].x() - place.x(), points[i].y() - place.y());
        // On a place, its expression gets all the weight; this also avoids dividing by 0.
        if (distance < 1e-9) {
            weights.assign(points.size(), 0);
            weights[i] = 1;
            return weights;
        }
        // Distances of 1 and 2 give 1 and 0.25, which become 0.8 and 0.2 once divided by their
        // sum.
        weights.push_back(1 / (distance * distance));
    }
    const double sum = std::accumulate(weights.begin(), weights.end(), 0.0);
    // Very far from all points the sum nearly vanishes, and each weighs the same instead.
    for (double& weight : weights) weight = sum > 1e-12 ? weight / sum : 1 / double(points.size());
    return weights;
}

ExpressionMap::ExpressionMap(EditorContext& session) : session_(session), lookedAt_(session.part<LookedAt>()) {
    auto& trainer = session.part<KernelTrainer>();
    // Comparing the revision keeps other news of the trainer from rebuilding the map and ending
    // the blend. The call at the end of the constructor serves a trainer that is ready already.
    const auto follow = [this, &trainer] {
        if (trainer.isReady() && trainer.revision() != revision_) refresh();
    };
    listeners_.listen(trainer, follow);
    listeners_.listen(session.document.part<CanvasGesture>().active, [this] { endBlend(); });
    follow();
}

void ExpressionMap::reset() {
    places_.clear();
    vectors_.clear();
    cursor_ = {};
    revision_ = -1;
    notifyListeners();
}

void ExpressionMap::refresh() {
    endBlend();
    const auto& trainer = session_.part<KernelTrainer>();
    revision_ = trainer.revision();
    places_.clear();
    vectors_.clear();
    cursor_ = {};
    if (const auto& fit = trainer.fit()) {
        for (const TrainedKernel::Keyframe& face : fit->keyframes) {
            // An expression that was trained with several faces gets one place, from the first of
            // them.
            const bool isKnown = std::ranges::find(places_, face.expressionId, &Place::expressionId) != places_.end();
            if (face.expressionId.isEmpty() || isKnown) continue;
            places_.push_back({.expressionId = face.expressionId});
            // Features first, then cloud; moveCursor splits the blend in that order.
            auto& vector = vectors_.emplace_back(face.features.begin(), face.features.end());
            vector.insert(vector.end(), face.cloud.begin(), face.cloud.end());
        }
    }
    const std::vector<QPointF> points = embedExpressionMap(vectors_);
    for (std::size_t i = 0; i < places_.size(); ++i) places_[i].at = points[i];
    notifyListeners();
}

void ExpressionMap::endBlend() { lookedAt_.end(this); }

void ExpressionMap::moveCursor(QPointF place) {
    cursor_ = place;
    auto& trainer = session_.part<KernelTrainer>();
    const std::optional<KernelSchema> schema = trainer.schema();
    if (places_.empty() || !schema) return notifyListeners();

    std::vector<QPointF> points;
    for (const Place& each : places_) points.push_back(each.at);
    const std::vector<double> weights = weightsNear(points, place);
    std::vector<double> blend(vectors_.front().size());
    for (std::size_t i = 0; i < weights.size(); ++i)
        for (std::size_t k = 0; k < blend.size(); ++k) blend[k] += weights[i] * vectors_[i][k];
    // With 3 features in the schema, a blend of 10 numbers splits into 3 features and 7 for the
    // cloud.
    const auto cloud = blend.begin() + std::ptrdiff_t(schema->features.size());
    const auto answer =
        trainer.predictLiveWeights({*schema, {blend.begin(), cloud}, std::vector<float>(cloud, blend.end())});
    if (answer) {
        // Holds its own copy of the answer, so it can be shown again without computing the blend
        // anew.
        const auto show = [this, answer] {
            session_.liveRig.forwardLiveDrive({.kernelWeights = answer});
            session_.liveRig.requestFrame();
        };
        show();
        lookedAt_.begin(this, {.show = show,
                               .giveBack = [this] { session_.liveRig.forgetTrackedFace(); },
                               .onEnd =
                                   [this] {
                                       for (Place& place : places_) place.weight = 0;
                                       notifyListeners();
                                       renewTrackedFace(session_);
                                   }});
        // Comes after begin: should that end an earlier blend, its onEnd would set these weights
        // to 0.
        for (std::size_t i = 0; i < weights.size(); ++i) places_[i].weight = weights[i];
    }
    notifyListeners();
}

}  // namespace quillo
