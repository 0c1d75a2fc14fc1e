/*
 * Moves a mesh by a matrix with one column of vertex weights for each control point, and finds
 * control displacements that fit given targets. Evaluation adds weighted displacements to the rest
 * points, block by block and four columns at a time. Fitting solves regularised least squares
 * through a Cholesky factor: prepareFit() makes the one that fitTargets() needs, and sample
 * systems carry their own. A generation number, renewed by assign() and prepareFit(), marks sample
 * systems as outdated. The serial and pooled evaluations share one output buffer inside the basis,
 * while evaluateTo() and accumulate() write to the caller's memory.
 */
#include "native/core/ffd/dense_basis.h"

#include <Eigen/Cholesky>
#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <unordered_set>
#include <utility>

#include "native/core/ffd/sample_fit.h"
#include "native/core/ffd/vectors.h"
#include "native/core/pool/worker_pool.h"

namespace Vantor::Core {

namespace {

// Shared by the bases, so a number also tells them apart: a system built from one basis doesn't
// pass for another's. Atomic, as bases may be assigned on several threads.
std::atomic<std::int32_t> basisGeneration = 0;

constexpr std::int32_t kSplitFrom = 8192;  // vertices; below, handing out the work costs more than it saves
constexpr std::int32_t kChunks = 8;

using Lanes [[gnu::vector_size(32)]] = float;
constexpr std::int32_t kLanes = 8;

// Adds x * weight and y * weight. Without the fence, which is no instruction, the compiler has the weights read from
// memory both times, and that takes longer than the sums.
inline void addWeighted(const float* weights, const Lanes& x, const Lanes& y, Lanes& sumX, Lanes& sumY) {
    Lanes part;
    // memcpy loads the lanes without asking for alignment, which a column at any offset can't
    // promise.
    std::memcpy(&part, weights, sizeof part);
    std::atomic_signal_fence(std::memory_order_acquire);
    sumX += x * part;
    sumY += y * part;
}

// Vertices are worked on in blocks, whose sums stay in the nearest cache while the columns pass by.
constexpr std::int32_t kBlock = 2048;

// Columns are taken four at a time, or reading and writing the sums would take longer than the weights.
constexpr std::int32_t kColumns = 4;
// A batch of columns with the displacement of each. addColumns() reads four whatever the count, so
// a shorter batch has to go through fill() first: it repeats the first column with a displacement
// of 0, which is readable memory that adds nothing.
struct MovedColumns {
    const float* weights[kColumns];
    float dx[kColumns], dy[kColumns];
    std::int32_t count = 0;

    // Has room for four; the caller must empty the batch before adding a fifth.
    void add(const float* column, float x, float y) {
        weights[count] = column;
        dx[count] = x;
        dy[count++] = y;
    }
    // The last columns may be fewer.
    void fill() {
        while (count < kColumns) add(weights[0], 0, 0);
    }
};

// Adds these columns. `next` come after them: fetched meanwhile, or each would begin with a wait for memory.
QUILLO_VECTORS void addColumns(const MovedColumns& columns, const MovedColumns& next, float* x, float* y,
                               std::int32_t count) {
    // In registers: for all that the compiler knows, the sums that are written could lie in `columns`.
    const float *weights[kColumns], *nextWeights[kColumns];
    Lanes dx[kColumns], dy[kColumns];
#pragma GCC unroll 4
    for (std::int32_t c = 0; c < kColumns; ++c) {
        weights[c] = columns.weights[c];
        nextWeights[c] = next.weights[c];
        // Adding a scalar to zero lanes copies it into all eight.
        dx[c] = Lanes{} + columns.dx[c];
        dy[c] = Lanes{} + columns.dy[c];
    }
    // 16 floats of 4 bytes are 64 bytes, so one prefetch a column serves a whole step.
    constexpr std::int32_t kStep = 2 * kLanes;  // a cache line
    std::int32_t v = 0;
    for (; v + kStep <= count; v += kStep) {
#pragma GCC unroll 4
        for (std::int32_t c = 0; c < kColumns; ++c) __builtin_prefetch(nextWeights[c] + v);
#pragma GCC unroll 2
        for (std::int32_t k = v; k < v + kStep; k += kLanes) {
            Lanes sumX, sumY;
            std::memcpy(&sumX, x + k, sizeof sumX);
            std::memcpy(&sumY, y + k, sizeof sumY);
#pragma GCC unroll 4
            for (std::int32_t c = 0; c < kColumns; ++c) addWeighted(weights[c] + k, dx[c], dy[c], sumX, sumY);
            std::memcpy(x + k, &sumX, sizeof sumX);
            std::memcpy(y + k, &sumY, sizeof sumY);
        }
    }
    // The rest that doesn't fill a step: of 20 vertices, 16 go through the lanes and 4 through
    // here.
    for (; v < count; ++v)
        for (std::int32_t c = 0; c < kColumns; ++c) {
            x[v] += columns.dx[c] * columns.weights[c][v];
            y[v] += columns.dy[c] * columns.weights[c][v];
        }
}

using Quad [[gnu::vector_size(16)]] = float;

// Four points, apart from each other, as their x and their y.
void storeApart(Quad first, Quad second, float* x, float* y) {
    // Lanes 0 to 3 are the first pair of points and 4 to 7 the second; the even ones are x and the
    // odd ones y.
    const Quad allX = __builtin_shufflevector(first, second, 0, 2, 4, 6);
    const Quad allY = __builtin_shufflevector(first, second, 1, 3, 5, 7);
    std::memcpy(x, &allX, sizeof allX);
    std::memcpy(y, &allY, sizeof allY);
}

void splitPoints(const float* points, float* x, float* y, std::int32_t count) {
    std::int32_t v = 0;
    for (; v + 4 <= count; v += 4) {
        Quad first, second;
        std::memcpy(&first, points + 2 * v, sizeof first);
        // A Quad holds two points, so the second pair begins 4 floats on.
        std::memcpy(&second, points + 2 * v + 4, sizeof second);
        storeApart(first, second, x + v, y + v);
    }
    for (; v < count; ++v) {
        x[v] = points[2 * v];
        y[v] = points[2 * v + 1];
    }
}

// The same for the ways from other points to these.
void splitOffsets(const float* points, const float* from, float* x, float* y, std::int32_t count) {
    std::int32_t v = 0;
    for (; v + 4 <= count; v += 4) {
        Quad first, second, firstFrom, secondFrom;
        std::memcpy(&first, points + 2 * v, sizeof first);
        std::memcpy(&second, points + 2 * v + 4, sizeof second);
        std::memcpy(&firstFrom, from + 2 * v, sizeof firstFrom);
        std::memcpy(&secondFrom, from + 2 * v + 4, sizeof secondFrom);
        // Subtracting before the lanes are parted takes one operation for two points.
        storeApart(first - firstFrom, second - secondFrom, x + v, y + v);
    }
    for (; v < count; ++v) {
        x[v] = points[2 * v] - from[2 * v];
        y[v] = points[2 * v + 1] - from[2 * v + 1];
    }
}

void joinPoints(const float* x, const float* y, float* points, std::int32_t count) {
    std::int32_t v = 0;
    for (; v + 4 <= count; v += 4) {
        Quad allX, allY;
        std::memcpy(&allX, x + v, sizeof allX);
        std::memcpy(&allY, y + v, sizeof allY);
        // Undoes storeApart(): 0, 4, 1, 5 gives x0, y0, x1, y1.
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

// The sums of x * weight and y * weight for four columns of weights. Lanes take a few products each before they are added
// up in double precision: that loses less than the points have lost as floats.
struct ColumnDots {
    double x[kColumns], y[kColumns];
};
QUILLO_VECTORS void dotColumns(const float* const columns[kColumns], const float* x, const float* y, std::int32_t count,
                               ColumnDots& dots) {
    // 512 vertices, so a lane takes 64 products before its sum goes over to double.
    constexpr std::int32_t kStep = 64 * kLanes;
    // Clears what the caller handed in, since the totals below are added to it.
    dots = {};
    for (std::int32_t start = 0; start < count; start += kStep) {
        const std::int32_t end = std::min(start + kStep, count);
        Lanes sumX[kColumns]{}, sumY[kColumns]{};
        std::int32_t v = start;
        for (; v + kLanes <= end; v += kLanes) {
            Lanes partX, partY;
            std::memcpy(&partX, x + v, sizeof partX);
            std::memcpy(&partY, y + v, sizeof partY);
#pragma GCC unroll 4
            for (std::int32_t c = 0; c < kColumns; ++c) addWeighted(columns[c] + v, partX, partY, sumX[c], sumY[c]);
        }
#pragma GCC unroll 4
        for (std::int32_t c = 0; c < kColumns; ++c) {
            // The vertices left over go into lane 0. That happens in the last stretch alone, as
            // the others are whole multiples of the lanes: of 1003 vertices, the second stretch
            // takes 512 to 999 by lanes and the last three here.
            for (std::int32_t k = v; k < end; ++k) {
                sumX[c][0] += x[k] * columns[c][k];
                sumY[c][0] += y[k] * columns[c][k];
            }
            const auto total = [](const Lanes& sum) {
                // Adds in pairs, which rounds less than adding one lane after the other.
                return ((sum[0] + sum[1]) + (sum[2] + sum[3])) + ((sum[4] + sum[5]) + (sum[6] + sum[7]));
            };
            dots.x[c] += total(sumX[c]);
            dots.y[c] += total(sumY[c]);
        }
    }
}

// Adds the outer product of a sparse row to the lower triangle of a matrix kept column by column.
void addOuterProduct(std::span<const std::int32_t> controls, std::span<const double> weights, std::size_t size,
                     std::vector<double>& matrix) {
    // The controls must ascend, so that the row is no smaller than the column and the entry lies
    // in the lower triangle. Controls 1 and 4 touch (1,1), (4,1) and (4,4).
    for (std::size_t j = 0; j < controls.size(); ++j) {
        double* column = matrix.data() + controls[j] * size;
        for (std::size_t k = j; k < controls.size(); ++k) column[controls[k]] += weights[k] * weights[j];
    }
}

// Replaces the lower triangle by its Cholesky factor; false for a matrix that has none.
bool factorise(std::vector<double>& matrix, std::int32_t size) {
    Eigen::Map<Eigen::MatrixXd> map(matrix.data(), size, size);
    // Through the Ref, Eigen factorises in place, so the caller's matrix holds the factor
    // afterwards, and is spoilt if there is none.
    const Eigen::LLT<Eigen::Ref<Eigen::MatrixXd>> factor(map);
    // The diagonal is checked as well because the solution divides by it; NaN fails the comparison
    // too.
    return factor.info() == Eigen::Success && (map.diagonal().array() > 0).all();
}

using Doubles [[gnu::vector_size(32)]] = double;

// One step of a triangular solution, on a column of the factor below its diagonal: takes what the solved values make of
// it off the two right-hand sides, or tells what the column makes of them.
QUILLO_VECTORS void takeColumnOff(const double* column, double x, double y, double* sideX, double* sideY, std::int32_t count) {
    std::int32_t i = 0;
    for (; i + 4 <= count; i += 4) {
        Doubles part, partX, partY;
        std::memcpy(&part, column + i, sizeof part);
        std::memcpy(&partX, sideX + i, sizeof partX);
        std::memcpy(&partY, sideY + i, sizeof partY);
        // Both sides are handled in one pass, so the column is read from memory once.
        partX -= x * part;
        partY -= y * part;
        std::memcpy(sideX + i, &partX, sizeof partX);
        std::memcpy(sideY + i, &partY, sizeof partY);
    }
    for (; i < count; ++i) {
        sideX[i] -= x * column[i];
        sideY[i] -= y * column[i];
    }
}
QUILLO_VECTORS void dotColumn(const double* column, const double* sideX, const double* sideY, std::int32_t count, double& x, double& y) {
    Doubles sumX{}, sumY{};
    std::int32_t i = 0;
    for (; i + 4 <= count; i += 4) {
        Doubles part, partX, partY;
        std::memcpy(&part, column + i, sizeof part);
        std::memcpy(&partX, sideX + i, sizeof partX);
        std::memcpy(&partY, sideY + i, sizeof partY);
        sumX += part * partX;
        sumY += part * partY;
    }
    // Assigns rather than adds, so the caller needn't set x and y; a count of 0 gives 0 for both.
    x = (sumX[0] + sumX[1]) + (sumX[2] + sumX[3]);
    y = (sumY[0] + sumY[1]) + (sumY[2] + sumY[3]);
    for (; i < count; ++i) {
        x += column[i] * sideX[i];
        y += column[i] * sideY[i];
    }
}

// `values`: two right-hand sides, x then y, replaced by their solutions.
void solveFactorised(const std::vector<double>& factor, std::int32_t size, double* values) {
    double* const x = values;
    double* const y = values + size;
    // Points at the diagonal entry, with the rest of the column below it: for size 4, column 2
    // starts at 2 * 4 + 2 = 10.
    const auto columnAt = [&](std::int32_t c) { return factor.data() + static_cast<std::size_t>(c) * size + c; };
    // Forward through the lower factor: once a value is solved, its share is taken off the rows
    // below.
    for (std::int32_t c = 0; c < size; ++c) {
        const double* const column = columnAt(c);
        x[c] /= column[0];
        y[c] /= column[0];
        takeColumnOff(column + 1, x[c], y[c], x + c + 1, y + c + 1, size - c - 1);
    }
    // Backward through the transpose, whose rows are the factor's columns. Going down from the
    // last, the values below are already solved.
    for (std::int32_t c = size - 1; c >= 0; --c) {
        const double* const column = columnAt(c);
        double dotX, dotY;
        dotColumn(column + 1, x + c + 1, y + c + 1, size - c - 1, dotX, dotY);
        x[c] = (x[c] - dotX) / column[0];
        y[c] = (y[c] - dotY) / column[0];
    }
}

float length(float x, float y) { return std::sqrt(x * x + y * y); }

void storeSolution(const double* solution, std::int32_t controlCount, float* displacements) {
    for (std::int32_t c = 0; c < controlCount; ++c) {
        // The solver keeps the x values together and then the y values; callers get them in pairs.
        displacements[2 * c] = static_cast<float>(solution[c]);
        displacements[2 * c + 1] = static_cast<float>(solution[controlCount + c]);
    }
}

}  // namespace

bool DenseBasis::assign(const float* restPoints, std::int32_t vertexCount, const float* weights,
                        std::int32_t controlCount) {
    // Passes arguments that the other overload refuses, so bad input still takes a new generation
    // there.
    if (!weights || vertexCount < 1 || controlCount < 1) return assign(nullptr, 0, nullptr);
    const float* const end = weights + static_cast<std::size_t>(vertexCount) * controlCount;
    // Copies the weights, so the caller's array may go afterwards.
    return assign(restPoints, vertexCount, std::make_shared<const std::vector<float>>(weights, end));
}

bool DenseBasis::assign(const float* restPoints, std::int32_t vertexCount, Weights weights) {
    // Renewed before the checks, so even a refused call outdates the sample systems built earlier.
    generation_ = ++basisGeneration;
    // The weights must make whole columns: for 10 vertices, 30 are three columns and 31 are
    // refused.
    if (!restPoints || vertexCount < 1 || !weights || weights->empty() || weights->size() % vertexCount != 0) return false;
    rest_.assign(restPoints, restPoints + std::size_t{2} * vertexCount);
    weights_ = std::move(weights);
    output_.assign(rest_.size(), 0.0f);
    // The factor belongs to the old weights. Without it fitTargets() refuses until prepareFit()
    // has run again.
    fitFactor_.clear();
    influenced_.clear();
    return true;
}

std::size_t DenseBasis::memoryBytes() const {
    // Counts the elements in use, not the spare capacity of the lists. Weights shared with others
    // are counted in full.
    const auto bytes = [](const auto&... lists) { return (std::span(lists).size_bytes() + ...); };
    return bytes(rest_, weights(), output_, fitFactor_, influenced_, solution_, offsetX_, offsetY_, fitted_);
}

// The result lies in the basis and lasts until the next evaluation writes over it.
const float* DenseBasis::evaluateSerial(const float* displacements, std::int32_t count) {
    return evaluateTo(displacements, count, output_.data()) ? output_.data() : nullptr;
}

const float* DenseBasis::evaluateWithPool(const float* displacements, std::int32_t count, WorkerPool& pool) {
    const std::int32_t total = vertexCount();
    if (total < kSplitFrom) return evaluateSerial(displacements, count);
    // displace() checks nothing itself, so this has to happen before the work is handed out.
    if (!displacements || count != controlCount()) return nullptr;
    // Rounded up so that eight chunks cover the mesh: 8195 vertices make chunks of 1025, and the
    // last has 1020. The chunks don't overlap, so the threads write to separate parts of the
    // output.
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
    // Start and result are the same memory: the displacements go on top of what is there instead
    // of the rest points. displace() allows it, as it copies a block out before writing it back.
    displace(displacements, 0, vertexCount(), points, points);
    return true;
}

void DenseBasis::displace(const float* displacements, std::int32_t from, std::int32_t to, const float* start,
                          float* points) const {
    // Scratch on the stack, 8 KB for each axis, so several threads can run this on one basis.
    alignas(32) float x[kBlock];
    alignas(32) float y[kBlock];
    const std::int32_t controls = controlCount();
    for (std::int32_t block = from; block < to; block += kBlock) {
        const std::int32_t size = std::min(kBlock, to - block);
        splitPoints(start + 2 * static_cast<std::size_t>(block), x, y, size);
        // Two batches, so that addColumns() knows which columns to fetch while it adds the current
        // ones. A full `next` is kept back until another batch or the end follows.
        MovedColumns columns, next;
        for (std::int32_t c = 0; c < controls; ++c) {
            if (displacements[2 * c] == 0 && displacements[2 * c + 1] == 0) continue;  // in an edit, few move
            next.add(column(c) + block, displacements[2 * c], displacements[2 * c + 1]);
            if (next.count < kColumns) continue;
            // Nothing is waiting the first time round; the first batch just moves up.
            if (columns.count > 0) addColumns(columns, next, x, y, size);
            columns = std::exchange(next, {});
        }
        // With six moved columns, four are waiting in `columns` and two are here: the two are
        // padded to four, the waiting ones are added, and the padded ones become the last batch.
        if (next.count > 0) {
            next.fill();
            if (columns.count > 0) addColumns(columns, next, x, y, size);
            columns = next;
        }
        // Nothing follows the last batch, so it stands in for the next one; the prefetch needs
        // readable pointers. If no column moved, the block is written out as it started.
        if (columns.count > 0) addColumns(columns, columns, x, y, size);
        joinPoints(x, y, points + 2 * static_cast<std::size_t>(block), size);
    }
}

bool DenseBasis::prepareFit(float regularisation) {
    generation_ = ++basisGeneration;
    // Cleared at the start, so that a failure leaves fitTargets() refusing instead of using an old
    // factor.
    fitFactor_.clear();
    if (rest_.empty()) return false;

    const std::int32_t vertices = vertexCount();
    const std::int32_t controlPoints = controlCount();
    const std::size_t size = controlPoints;
    // The weights' transpose times the weights, control by control, in double precision. Just the
    // lower triangle is filled, which is the part that factorise() and solveFactorised() read.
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
            // Clearing keeps the capacity, so later blocks seldom allocate.
            controls[v].clear();
            weights[v].clear();
        }
        // Going through the controls in order leaves each vertex's list ascending, as
        // addOuterProduct() needs.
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
    // Draws the displacements towards 0. A positive value also gives a control point without any
    // weight a diagonal to divide by; with 0, such a point makes the factorisation fail.
    for (std::size_t c = 0; c < size; ++c) normal[c * size + c] += regularisation;
    if (!factorise(normal, controlPoints)) return false;

    fitFactor_ = std::move(normal);
    // The scratch of fitTargets() is sized here, once the factor stands, so that a fit itself
    // allocates nothing.
    solution_.resize(2 * size);
    offsetX_.resize(vertices);
    offsetY_.resize(vertices);
    fitted_.resize(rest_.size());
    return true;
}

std::vector<std::int32_t> DenseBasis::uninfluencedVertices() const {
    std::vector<std::int32_t> vertices;
    // Filled by prepareFit(), so after assign() the list is empty and so is the answer.
    for (std::size_t v = 0; v < influenced_.size(); ++v)
        if (!influenced_[v]) vertices.push_back(static_cast<std::int32_t>(v));
    return vertices;
}

// Needs a prepared factor, and writes to scratch in the basis, so two fits on one basis must not
// overlap.
bool DenseBasis::fitTargets(const float* targets, float* displacements, std::int32_t count, FfdFitStats* stats) {
    if (!targets || !displacements || fitFactor_.empty() || count != controlCount()) return false;
    const std::int32_t vertices = vertexCount();
    // The basis gives displacements, so the targets are fitted as offsets from the rest points.
    splitOffsets(targets, rest_.data(), offsetX_.data(), offsetY_.data(), vertices);
    for (std::int32_t start = 0; start < count; start += kColumns) {
        const float* columns[kColumns];
        // dotColumns() takes four columns, so past the end the last one is repeated: for 6
        // controls the second round reads 4, 5, 5, 5, and the loop below keeps the first two
        // results.
        for (std::int32_t c = 0; c < kColumns; ++c) columns[c] = column(std::min(start + c, count - 1));
        ColumnDots dots;
        dotColumns(columns, offsetX_.data(), offsetY_.data(), vertices, dots);
        for (std::int32_t c = 0; c < std::min(kColumns, count - start); ++c) {
            solution_[start + c] = dots.x[c];
            solution_[count + start + c] = dots.y[c];
        }
    }
    solveFactorised(fitFactor_, count, solution_.data());
    storeSolution(solution_.data(), count, displacements);
    if (!stats) return true;

    // Starting from zeros gives the bare displacements, which compare directly with the offsets.
    // They come from the floats the caller receives, so the error includes that rounding.
    std::fill(fitted_.begin(), fitted_.end(), 0.0f);
    displace(displacements, 0, vertices, fitted_.data(), fitted_.data());
    *stats = {};
    double squares = 0;
    std::int32_t influenced = 0;
    for (std::int32_t v = 0; v < vertices; ++v) {
        // Vertices without weights can't be moved by any fit, so their distance is told apart and
        // doesn't spoil the error of the others.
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
    // Without an influenced vertex the error stays 0 rather than dividing by 0.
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
    // The regularisation is laid down first and the samples are added on top.
    for (std::size_t c = 0; c < size; ++c) system.factor[c * size + c] = regularisation;
    system.rowStart.reserve(sampleCount + std::size_t{1});
    // Row s runs from rowStart[s] to rowStart[s + 1], so there is one more start than there are
    // samples.
    system.rowStart.push_back(0);
    bool anyValid = false;
    for (std::int32_t s = 0; s < sampleCount; ++s) {
        const std::int32_t* corner = sampleVertices + 3 * static_cast<std::size_t>(s);
        const float* weight = sampleWeights + 3 * static_cast<std::size_t>(s);
        const auto inMesh = [&](std::int32_t v) { return v >= 0 && v < vertices; };
        // A sample with a corner outside the mesh is passed over but still gets an empty row
        // below, so the later rows keep matching their targets.
        if (std::all_of(corner, corner + 3, inMesh)) {
            anyValid = true;
            const std::size_t start = system.rowControls.size();
            for (std::int32_t c = 0; c < controlPoints; ++c) {
                const float* from = column(c);
                double sum = 0;
                // The sample's own row of the basis: the weights of its three corners, mixed by
                // the sample's weights.
                for (int k = 0; k < 3; ++k) sum += static_cast<double>(weight[k]) * from[corner[k]];
                if (sum == 0) continue;
                system.rowControls.push_back(c);
                system.rowWeights.push_back(sum);
            }
            // The lists hold the rows of earlier samples too; these views take the row just added.
            addOuterProduct(std::span(system.rowControls).subspan(start), std::span(system.rowWeights).subspan(start),
                            size, system.factor);
        }
        system.rowStart.push_back(static_cast<std::int32_t>(system.rowControls.size()));
    }
    // Without a valid sample the regularisation alone could be factorised and would answer 0 for
    // everything, so that is refused.
    if (!anyValid || !factorise(system.factor, controlPoints)) {
        system = {};
        return false;
    }
    // Ties the system to the present weights; solveSampleSystem() compares it.
    system.generation = generation_;
    system.controlCount = controlPoints;
    system.sampleCount = sampleCount;
    system.regularisation = regularisation;
    return true;
}

bool DenseBasis::solveSampleSystem(const SampleFitSystem& system, const float* targets, float* displacements) const {
    const std::int32_t controlPoints = controlCount();
    // A system from before the last assign() or prepareFit(), or from another basis, would have
    // rows that don't fit these weights.
    if (!targets || !displacements || system.factor.empty() || system.generation != generation_ ||
        system.controlCount != controlPoints) {
        return false;
    }
    std::vector<double> solution(std::size_t{2} * controlPoints, 0.0);
    for (std::int32_t s = 0; s < system.sampleCount; ++s) {
        for (std::int32_t entry = system.rowStart[s]; entry < system.rowStart[s + 1]; ++entry) {
            const std::int32_t control = system.rowControls[entry];
            // Targets are taken as displacements of the samples; unlike in fitTargets(), no rest
            // position is subtracted.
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
    // From this many samples on, and with a positive regularisation, the fit goes to
    // fitManySamples(); otherwise a system is built here, used once and dropped.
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
    // A copy, because repeats are struck out below and the caller's list must stay as it is.
    std::vector<DenseBasis*> once(bases.begin(), bases.end());
    std::unordered_set<DenseBasis*> seen;
    for (DenseBasis*& basis : once) {
        // A basis evaluates into its own buffer, so two threads on the same one would write over
        // each other. For bases A, B, A the third is dropped and its status stays 0.
        if (!seen.insert(basis).second) basis = nullptr;
    }
    const auto count = static_cast<std::int32_t>(once.size());
    std::fill(status, status + count, 0);
    pool.run(count, [&](std::int32_t i) {
        DenseBasis* basis = once[i];
        // Offsets count floats, so the room must be exactly two for each vertex; otherwise the
        // entry is skipped with status 0. Null entries end here as well.
        if (!basis || vertexOffsets[i + 1] - vertexOffsets[i] != 2 * basis->vertexCount()) return;
        const float* from = displacements + displacementOffsets[i];
        const std::int32_t points = (displacementOffsets[i + 1] - displacementOffsets[i]) / 2;
        // A batch of one runs on this thread, so the pool is free to share out a large basis.
        const float* moved =
            count == 1 ? basis->evaluateWithPool(from, points, pool) : basis->evaluateSerial(from, points);
        if (!moved) return;
        // Copied out, since the next evaluation of this basis reuses its buffer.
        std::copy(moved, moved + 2 * basis->vertexCount(), vertices + vertexOffsets[i]);
        status[i] = 1;
    });
    return static_cast<std::int32_t>(std::count(status, status + count, 1));
}

}  // namespace Vantor::Core
