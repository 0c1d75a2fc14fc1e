#include "native/core/ffd/dense_basis.h"

#include <Eigen/Cholesky>
#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <unordered_set>
#include <utility>

#include "native/core/ffd/sample_fit.h"
#include "native/core/pool/worker_pool.h"

// The hot loops are built twice, for processors with 256-bit vectors and for all others. Both do the
// same operations in the same order, so results don't depend on the machine. (Sanitizers can't run the
// choice, which the dynamic linker makes before they are ready.)
#if defined(__x86_64__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define QUILLO_VECTORS __attribute__((target_clones("avx2", "default")))
#else
#define QUILLO_VECTORS
#endif

namespace Vantor::Core {

namespace {

std::atomic<std::int32_t> basisGeneration = 0;

constexpr std::int32_t kSplitFrom = 8192;  // vertices; below, handing out the work costs more than it saves
constexpr std::int32_t kChunks = 8;

using Lanes [[gnu::vector_size(32)]] = float;
constexpr std::int32_t kLanes = 8;

// Vertices are worked on in blocks, whose sums stay in the nearest cache while the columns pass by.
constexpr std::int32_t kBlock = 2048;

// Adds one column. `next` is the column that comes after it: fetched meanwhile, or each one would begin with a wait for
// memory.
QUILLO_VECTORS void addColumn(const float* weights, float dx, float dy, const float* next, float* x, float* y,
                              std::int32_t count) {
    constexpr std::int32_t kStep = 2 * kLanes;  // a cache line
    std::int32_t v = 0;
    for (; v + kStep <= count; v += kStep) {
        __builtin_prefetch(next + v);
#pragma GCC unroll 2
        for (std::int32_t k = v; k < v + kStep; k += kLanes) {
            Lanes sumX, sumY, part;
            std::memcpy(&part, weights + k, sizeof part);
            std::memcpy(&sumX, x + k, sizeof sumX);
            std::memcpy(&sumY, y + k, sizeof sumY);
            sumX += dx * part;
            sumY += dy * part;
            std::memcpy(x + k, &sumX, sizeof sumX);
            std::memcpy(y + k, &sumY, sizeof sumY);
        }
    }
    for (; v < count; ++v) {
        x[v] += dx * weights[v];
        y[v] += dy * weights[v];
    }
}

using Quad [[gnu::vector_size(16)]] = float;

void splitPoints(const float* points, float* x, float* y, std::int32_t count) {
    std::int32_t v = 0;
    for (; v + 4 <= count; v += 4) {
        Quad first, second;
        std::memcpy(&first, points + 2 * v, sizeof first);
        std::memcpy(&second, points + 2 * v + 4, sizeof second);
        const Quad allX = __builtin_shufflevector(first, second, 0, 2, 4, 6);
        const Quad allY = __builtin_shufflevector(first, second, 1, 3, 5, 7);
        std::memcpy(x + v, &allX, sizeof allX);
        std::memcpy(y + v, &allY, sizeof allY);
    }
    for (; v < count; ++v) {
        x[v] = points[2 * v];
        y[v] = points[2 * v + 1];
    }
}

void joinPoints(const float* x, const float* y, float* points, std::int32_t count) {
    std::int32_t v = 0;
    for (; v + 4 <= count; v += 4) {
        Quad allX, allY;
        std::memcpy(&allX, x + v, sizeof allX);
        std::memcpy(&allY, y + v, sizeof allY);
        const Quad first = __builtin_shufflevector(allX, allY, 0, 4, 1, 5);
        const Quad second = __builtin_shufflevector(allX, allY, 2, 6, 3, 7);
        std::memcpy(points + 2 * v, &first, sizeof first);
        std::memcpy(points + 2 * v + 4, &second, sizeof second);
    }
    for (; v < count; ++v) {
        points[2 * v] = x[v];
        points[2 * v + 1] = y[v];
    }
}

// The sums of x * weight and y * weight, in double precision, for two columns of weights.
struct ColumnDots {
    double x[2], y[2];
};
QUILLO_VECTORS void dotColumns(const float* first, const float* second, const double* x, const double* y,
                               std::int32_t count, ColumnDots& dots) {
    using Singles [[gnu::vector_size(16)]] = float;
    using Doubles [[gnu::vector_size(32)]] = double;
    Doubles sums[4]{};
    std::int32_t v = 0;
    for (; v + 4 <= count; v += 4) {
        Singles a, b;
        Doubles px, py;
        std::memcpy(&a, first + v, sizeof a);
        std::memcpy(&b, second + v, sizeof b);
        std::memcpy(&px, x + v, sizeof px);
        std::memcpy(&py, y + v, sizeof py);
        const Doubles wideA = __builtin_convertvector(a, Doubles), wideB = __builtin_convertvector(b, Doubles);
        sums[0] += px * wideA;
        sums[1] += py * wideA;
        sums[2] += px * wideB;
        sums[3] += py * wideB;
    }
    double rest[4]{};
    for (; v < count; ++v) {
        rest[0] += x[v] * first[v];
        rest[1] += y[v] * first[v];
        rest[2] += x[v] * second[v];
        rest[3] += y[v] * second[v];
    }
    const auto sum = [&](int i) { return sums[i][0] + sums[i][1] + sums[i][2] + sums[i][3] + rest[i]; };
    dots = {{sum(0), sum(2)}, {sum(1), sum(3)}};
}

// Adds the outer product of a sparse row to the lower triangle of a matrix kept column by column.
void addOuterProduct(std::span<const std::int32_t> controls, std::span<const double> weights, std::size_t size,
                     std::vector<double>& matrix) {
    for (std::size_t j = 0; j < controls.size(); ++j) {
        double* column = matrix.data() + controls[j] * size;
        for (std::size_t k = j; k < controls.size(); ++k) column[controls[k]] += weights[k] * weights[j];
    }
}

// Replaces the lower triangle by its Cholesky factor; false for a matrix that has none.
bool factorise(std::vector<double>& matrix, std::int32_t size) {
    Eigen::Map<Eigen::MatrixXd> map(matrix.data(), size, size);
    const Eigen::LLT<Eigen::Ref<Eigen::MatrixXd>> factor(map);
    return factor.info() == Eigen::Success && (map.diagonal().array() > 0).all();
}

// `values`: two right-hand sides, x then y, replaced by their solutions.
void solveFactorised(const std::vector<double>& factor, std::int32_t size, double* values) {
    const Eigen::Map<const Eigen::MatrixXd> lower(factor.data(), size, size);
    Eigen::Map<Eigen::MatrixX2d> sides(values, size, 2);
    lower.triangularView<Eigen::Lower>().solveInPlace(sides);
    lower.transpose().triangularView<Eigen::Upper>().solveInPlace(sides);
}

float length(float x, float y) { return std::sqrt(x * x + y * y); }

void storeSolution(const double* solution, std::int32_t controlCount, float* displacements) {
    for (std::int32_t c = 0; c < controlCount; ++c) {
        displacements[2 * c] = static_cast<float>(solution[c]);
        displacements[2 * c + 1] = static_cast<float>(solution[controlCount + c]);
    }
}

}  // namespace

bool DenseBasis::assign(const float* restPoints, std::int32_t vertexCount, const float* weights,
                        std::int32_t controlCount) {
    if (!weights || vertexCount < 1 || controlCount < 1) return assign(nullptr, 0, nullptr);
    const float* const end = weights + static_cast<std::size_t>(vertexCount) * controlCount;
    return assign(restPoints, vertexCount, std::make_shared<const std::vector<float>>(weights, end));
}

bool DenseBasis::assign(const float* restPoints, std::int32_t vertexCount, Weights weights) {
    generation_ = ++basisGeneration;
    if (!restPoints || vertexCount < 1 || !weights || weights->empty() || weights->size() % vertexCount != 0) return false;
    rest_.assign(restPoints, restPoints + std::size_t{2} * vertexCount);
    weights_ = std::move(weights);
    output_.assign(rest_.size(), 0.0f);
    fitFactor_.clear();
    influenced_.clear();
    return true;
}

std::size_t DenseBasis::memoryBytes() const {
    const auto bytes = [](const auto&... lists) { return (std::span(lists).size_bytes() + ...); };
    return bytes(rest_, weights(), output_, fitFactor_, influenced_, solution_, offsetX_, offsetY_, fitted_);
}

const float* DenseBasis::evaluateSerial(const float* displacements, std::int32_t count) {
    return evaluateTo(displacements, count, output_.data()) ? output_.data() : nullptr;
}

const float* DenseBasis::evaluateWithPool(const float* displacements, std::int32_t count, WorkerPool& pool) {
    const std::int32_t total = vertexCount();
    if (total < kSplitFrom) return evaluateSerial(displacements, count);
    if (!displacements || count != controlCount()) return nullptr;
    const std::int32_t chunk = (total + kChunks - 1) / kChunks;
    pool.run(kChunks, [&](std::int32_t i) {
        const std::int32_t from = std::min(i * chunk, total);
        const std::int32_t to = std::min(from + chunk, total);
        displace(displacements, from, to, rest_.data(), output_.data());
    });
    return output_.data();
}

bool DenseBasis::evaluateTo(const float* displacements, std::int32_t count, float* points) const {
    if (!displacements || !points || rest_.empty() || count != controlCount()) return false;
    displace(displacements, 0, vertexCount(), rest_.data(), points);
    return true;
}

bool DenseBasis::accumulate(const float* displacements, std::int32_t count, float* points) const {
    if (!displacements || !points || count != controlCount()) return false;
    displace(displacements, 0, vertexCount(), points, points);
    return true;
}

void DenseBasis::displace(const float* displacements, std::int32_t from, std::int32_t to, const float* start,
                          float* points) const {
    alignas(32) float x[kBlock];
    alignas(32) float y[kBlock];
    const std::int32_t controls = controlCount();
    for (std::int32_t block = from; block < to; block += kBlock) {
        const std::int32_t size = std::min(kBlock, to - block);
        splitPoints(start + 2 * static_cast<std::size_t>(block), x, y, size);
        const float* weights = nullptr;  // of the last column that moves, until the next one is known
        float dx = 0, dy = 0;
        for (std::int32_t c = 0; c < controls; ++c) {
            if (displacements[2 * c] == 0 && displacements[2 * c + 1] == 0) continue;  // in an edit, few move
            const float* const next = column(c) + block;
            if (weights) addColumn(weights, dx, dy, next, x, y, size);
            weights = next;
            dx = displacements[2 * c];
            dy = displacements[2 * c + 1];
        }
        if (weights) addColumn(weights, dx, dy, weights, x, y, size);
        joinPoints(x, y, points + 2 * static_cast<std::size_t>(block), size);
    }
}

bool DenseBasis::prepareFit(float regularisation) {
    generation_ = ++basisGeneration;
    fitFactor_.clear();
    if (rest_.empty()) return false;

    const std::int32_t vertices = vertexCount();
    const std::int32_t controlPoints = controlCount();
    const std::size_t size = controlPoints;
    std::vector<double> normal(size * size, 0.0);
    influenced_.assign(vertices, 0);

    // Most weights are zero, so the normal matrix grows vertex by vertex from the others. Reading the
    // columns in blocks keeps that close to the speed of one pass over the basis.
    constexpr std::int32_t kVertices = 64;
    std::vector<std::int32_t> controls[kVertices];
    std::vector<double> weights[kVertices];
    for (std::int32_t start = 0; start < vertices; start += kVertices) {
        const std::int32_t block = std::min(kVertices, vertices - start);
        for (std::int32_t v = 0; v < block; ++v) {
            controls[v].clear();
            weights[v].clear();
        }
        for (std::int32_t c = 0; c < controlPoints; ++c) {
            const float* from = column(c) + start;
            for (std::int32_t v = 0; v < block; ++v) {
                if (from[v] == 0) continue;
                controls[v].push_back(c);
                weights[v].push_back(from[v]);
            }
        }
        for (std::int32_t v = 0; v < block; ++v) {
            influenced_[start + v] = !controls[v].empty();
            addOuterProduct(controls[v], weights[v], size, normal);
        }
    }
    for (std::size_t c = 0; c < size; ++c) normal[c * size + c] += regularisation;
    if (!factorise(normal, controlPoints)) return false;

    fitFactor_ = std::move(normal);
    solution_.resize(2 * size);
    offsetX_.resize(vertices);
    offsetY_.resize(vertices);
    fitted_.resize(rest_.size());
    return true;
}

bool DenseBasis::fitTargets(const float* targets, float* displacements, std::int32_t count, FfdFitStats* stats) {
    if (!targets || !displacements || fitFactor_.empty() || count != controlCount()) return false;
    const std::int32_t vertices = vertexCount();
    for (std::int32_t v = 0; v < vertices; ++v) {
        offsetX_[v] = targets[2 * v] - rest_[2 * v];
        offsetY_[v] = targets[2 * v + 1] - rest_[2 * v + 1];
    }
    for (std::int32_t c = 0; c < count; c += 2) {
        const std::int32_t next = std::min(c + 1, count - 1);
        ColumnDots dots;
        dotColumns(column(c), column(next), offsetX_.data(), offsetY_.data(), vertices, dots);
        for (const auto& [control, i] : {std::pair{c, 0}, std::pair{next, next > c ? 1 : 0}}) {
            solution_[control] = dots.x[i];
            solution_[count + control] = dots.y[i];
        }
    }
    solveFactorised(fitFactor_, count, solution_.data());
    storeSolution(solution_.data(), count, displacements);
    if (!stats) return true;

    std::fill(fitted_.begin(), fitted_.end(), 0.0f);
    displace(displacements, 0, vertices, fitted_.data(), fitted_.data());
    *stats = {};
    double squares = 0;
    std::int32_t influenced = 0;
    for (std::int32_t v = 0; v < vertices; ++v) {
        if (influenced_[v]) {
            const float error = length(offsetX_[v] - fitted_[2 * v], offsetY_[v] - fitted_[2 * v + 1]);
            squares += static_cast<double>(error) * error;
            stats->maxError = std::max(stats->maxError, error);
            ++influenced;
        } else {
            stats->maxUninfluenced = std::max(stats->maxUninfluenced, length(offsetX_[v], offsetY_[v]));
            ++stats->uninfluencedCount;
        }
    }
    if (influenced > 0) stats->rmsError = static_cast<float>(std::sqrt(squares / influenced));
    return true;
}

bool DenseBasis::buildSampleSystem(const std::int32_t* sampleVertices, const float* sampleWeights,
                                   std::int32_t sampleCount, float regularisation, SampleFitSystem& system) const {
    system = {};
    if (!sampleVertices || !sampleWeights || rest_.empty() || sampleCount < 1) return false;

    const std::int32_t vertices = vertexCount();
    const std::int32_t controlPoints = controlCount();
    const std::size_t size = controlPoints;
    system.factor.assign(size * size, 0.0);
    for (std::size_t c = 0; c < size; ++c) system.factor[c * size + c] = regularisation;
    system.rowStart.reserve(sampleCount + std::size_t{1});
    system.rowStart.push_back(0);
    bool anyValid = false;
    for (std::int32_t s = 0; s < sampleCount; ++s) {
        const std::int32_t* corner = sampleVertices + 3 * static_cast<std::size_t>(s);
        const float* weight = sampleWeights + 3 * static_cast<std::size_t>(s);
        const auto inMesh = [&](std::int32_t v) { return v >= 0 && v < vertices; };
        if (std::all_of(corner, corner + 3, inMesh)) {
            anyValid = true;
            const std::size_t start = system.rowControls.size();
            for (std::int32_t c = 0; c < controlPoints; ++c) {
                const float* from = column(c);
                double sum = 0;
                for (int k = 0; k < 3; ++k) sum += static_cast<double>(weight[k]) * from[corner[k]];
                if (sum == 0) continue;
                system.rowControls.push_back(c);
                system.rowWeights.push_back(sum);
            }
            addOuterProduct(std::span(system.rowControls).subspan(start), std::span(system.rowWeights).subspan(start),
                            size, system.factor);
        }
        system.rowStart.push_back(static_cast<std::int32_t>(system.rowControls.size()));
    }
    if (!anyValid || !factorise(system.factor, controlPoints)) {
        system = {};
        return false;
    }
    system.generation = generation_;
    system.controlCount = controlPoints;
    system.sampleCount = sampleCount;
    system.regularisation = regularisation;
    return true;
}

bool DenseBasis::solveSampleSystem(const SampleFitSystem& system, const float* targets, float* displacements) const {
    const std::int32_t controlPoints = controlCount();
    if (!targets || !displacements || system.factor.empty() || system.generation != generation_ ||
        system.controlCount != controlPoints) {
        return false;
    }
    std::vector<double> solution(std::size_t{2} * controlPoints, 0.0);
    for (std::int32_t s = 0; s < system.sampleCount; ++s) {
        for (std::int32_t entry = system.rowStart[s]; entry < system.rowStart[s + 1]; ++entry) {
            const std::int32_t control = system.rowControls[entry];
            solution[control] += system.rowWeights[entry] * targets[2 * s];
            solution[controlPoints + control] += system.rowWeights[entry] * targets[2 * s + 1];
        }
    }
    solveFactorised(system.factor, controlPoints, solution.data());
    storeSolution(solution.data(), controlPoints, displacements);
    return true;
}

bool DenseBasis::fitSamples(const std::int32_t* sampleVertices, const float* sampleWeights, const float* targets,
                            std::int32_t sampleCount, float regularisation, float* displacements) const {
    if (!targets || !displacements) return false;
    constexpr std::int32_t kMany = 256;
    if (sampleVertices && sampleWeights && sampleCount >= kMany && regularisation > 0)
        return fitManySamples(*weights_, vertexCount(), {sampleVertices, sampleWeights, targets, sampleCount},
                              regularisation, displacements, workerPool());
    SampleFitSystem system;
    return buildSampleSystem(sampleVertices, sampleWeights, sampleCount, regularisation, system) &&
           solveSampleSystem(system, targets, displacements);
}

std::int32_t evaluateBatch(std::span<DenseBasis* const> bases, const float* displacements,
                           const std::int32_t* displacementOffsets, float* vertices,
                           const std::int32_t* vertexOffsets, std::int32_t* status, WorkerPool& pool) {
    std::vector<DenseBasis*> once(bases.begin(), bases.end());
    std::unordered_set<DenseBasis*> seen;
    for (DenseBasis*& basis : once) {
        if (!seen.insert(basis).second) basis = nullptr;
    }
    const auto count = static_cast<std::int32_t>(once.size());
    std::fill(status, status + count, 0);
    pool.run(count, [&](std::int32_t i) {
        DenseBasis* basis = once[i];
        if (!basis || vertexOffsets[i + 1] - vertexOffsets[i] != 2 * basis->vertexCount()) return;
        const float* from = displacements + displacementOffsets[i];
        const std::int32_t points = (displacementOffsets[i + 1] - displacementOffsets[i]) / 2;
        // A batch of one runs on this thread, so the pool is free to share out a large basis.
        const float* moved =
            count == 1 ? basis->evaluateWithPool(from, points, pool) : basis->evaluateSerial(from, points);
        if (!moved) return;
        std::copy(moved, moved + 2 * basis->vertexCount(), vertices + vertexOffsets[i]);
        status[i] = 1;
    });
    return static_cast<std::int32_t>(std::count(status, status + count, 1));
}

}  // namespace Vantor::Core
