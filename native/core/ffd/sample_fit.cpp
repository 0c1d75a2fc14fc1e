/*
 * Solves a regularised least-squares problem: which displacements of the control points bring the
 * samples closest to their targets. Samples are taken in blocks, and each block becomes a table
 * with a row for each control point and two for the targets. `dotTile` multiplies these rows with
 * each other, which gives the normal matrix and its right-hand sides in one go. Eight parts add up
 * their blocks independently on the pool; their sums are then joined, factored and solved on the
 * calling thread.
 */
#include "native/core/ffd/sample_fit.h"

#include <Eigen/Cholesky>
#include <algorithm>
#include <cstring>
#include <vector>

#include "native/core/ffd/vectors.h"
#include "native/core/pool/worker_pool.h"

namespace Vantor::Core {

namespace {

using FitLanes [[gnu::vector_size(32)]] = double;
// Four doubles fill the 32 bytes of FitLanes. kFitBlock must stay a multiple of this, as dotTile
// has no loop for a remainder.
constexpr int kFitLanes = 4;
constexpr int kFitBlock = 128;   // samples whose rows stay in the nearest cache
constexpr int kTileRows = 4;     // of a tile of dot products; its sums stay in registers
constexpr int kTileColumns = 2;

// The dot products of kTileRows rows with kTileColumns others, all of kFitBlock numbers.
QUILLO_VECTORS void dotTile(const double* rows, const double* columns, double* products) {
    FitLanes sums[kTileRows][kTileColumns] = {};
    for (int k = 0; k < kFitBlock; k += kFitLanes) {
        FitLanes right[kTileColumns];
        for (int c = 0; c < kTileColumns; ++c) std::memcpy(&right[c], columns + c * kFitBlock + k, sizeof(FitLanes));
#pragma GCC unroll 4  // else the sums lie in memory
        for (int r = 0; r < kTileRows; ++r) {
            FitLanes left;
            // Copied rather than read through a FitLanes pointer, because the rows come from a
            // vector of doubles that needn't be aligned to 32 bytes.
            std::memcpy(&left, rows + r * kFitBlock + k, sizeof left);
            for (int c = 0; c < kTileColumns; ++c) sums[r][c] += left * right[c];
        }
    }
#pragma GCC unroll 4
    for (int r = 0; r < kTileRows; ++r)
        for (int c = 0; c < kTileColumns; ++c) {
            double sum = 0;
            for (int lane = 0; lane < kFitLanes; ++lane) sum += sums[r][c][lane];
            products[r * kTileColumns + c] = sum;
        }
}

// What one part of the samples adds to the normal equations.
struct FitPart {
    Eigen::MatrixXd normal;  // its lower triangle, with a right-hand side for x and y in the last two rows
    bool hasSamples = false;
};

}  // namespace

bool fitManySamples(std::span<const float> basis, std::int32_t vertexCount, const FitSamples& samples,
                    float regularisation, float* displacements, WorkerPool& pool) {
    // The number of control points isn't passed in; it follows from the size of `basis`.
    const int controls = vertexCount > 0 ? static_cast<int>(basis.size() / vertexCount) : 0;
    // Written as a negation so that NaN is refused too.
    if (controls < 1 || samples.count < 1 || !(regularisation > 0)) return false;
    // Rounded up to whole tiles: 5 control points and 2 targets make 7 rows, so the height is 8
    // and the last row stays zero.
    const int height = (controls + 2 + kTileRows - 1) / kTileRows * kTileRows;  // the targets are two more rows
    // A fixed number, whatever the pool's size, so the samples are split and summed in the same
    // order and rounding doesn't depend on the number of threads.
    constexpr int kParts = 8;
    const int blocks = (samples.count + kFitBlock - 1) / kFitBlock;
    FitPart parts[kParts];

    pool.run(kParts, [&](std::int32_t index) {
        // Each part writes to its own entry alone, so no lock is needed.
        FitPart& part = parts[index];
        part.normal = Eigen::MatrixXd::Zero(height, height);
        std::vector<double> rows(static_cast<std::size_t>(height) * kFitBlock);
        std::int32_t corners[3][kFitBlock];
        double weights[3][kFitBlock];
        // Blocks are dealt out in turn: part 1 gets blocks 1, 9, 17 and so on. 300 samples make 3
        // blocks, which leaves five parts with zero matrices.
        for (int block = index; block < blocks; block += kParts) {
            const int first = block * kFitBlock;
            const int size = std::min(kFitBlock, samples.count - first);
            bool isSpread = false;  // over more than one vertex
            // Skipped samples and the unused end of the last block keep vertex 0 with weight 0.
            // The loops below can then run over the full block without a test for each sample.
            std::fill(&corners[0][0], &corners[0][0] + 3 * kFitBlock, 0);
            std::fill(&weights[0][0], &weights[0][0] + 3 * kFitBlock, 0.0);
            double* const targetX = rows.data() + static_cast<std::size_t>(controls) * kFitBlock;
            // `rows` is reused from block to block, so old targets must go. This also clears the
            // rows that only fill up the last tile.
            std::fill(targetX, rows.data() + rows.size(), 0.0);
            for (int s = 0; s < size; ++s) {
                const std::int32_t* const corner = samples.vertices + 3 * static_cast<std::size_t>(first + s);
                if (!std::all_of(corner, corner + 3, [&](std::int32_t v) { return v >= 0 && v < vertexCount; })) continue;
                part.hasSamples = true;
                for (int k = 0; k < 3; ++k) {
                    corners[k][s] = corner[k];
                    weights[k][s] = samples.weights[3 * static_cast<std::size_t>(first + s) + k];
                }
                isSpread |= weights[1][s] != 0 || weights[2][s] != 0;
                targetX[s] = samples.targets[2 * static_cast<std::size_t>(first + s)];
                targetX[kFitBlock + s] = samples.targets[2 * static_cast<std::size_t>(first + s) + 1];
            }
            for (int c = 0; c < controls; ++c) {
                const float* const column = basis.data() + static_cast<std::size_t>(c) * vertexCount;
                double* const row = rows.data() + static_cast<std::size_t>(c) * kFitBlock;
                // Assigns instead of adding, which replaces the last block's numbers.
                for (int s = 0; s < kFitBlock; ++s) row[s] = weights[0][s] * column[corners[0][s]];
                // When all samples of a block sit on single vertices, the second and third corners
                // would only add zeros.
                for (int k = 1; isSpread && k < 3; ++k)
                    for (int s = 0; s < kFitBlock; ++s) row[s] += weights[k][s] * column[corners[k][s]];
            }
            double products[kTileRows * kTileColumns];
            // Tiles up to the diagonal suffice, as the matrix is symmetric. The target rows lie
            // below all control rows, so their products with each control point are included.
            for (int r = 0; r < height; r += kTileRows)
                for (int c = 0; c < r + kTileRows; c += kTileColumns) {
                    dotTile(rows.data() + static_cast<std::size_t>(r) * kFitBlock,
                            rows.data() + static_cast<std::size_t>(c) * kFitBlock, products);
                    for (int i = 0; i < kTileRows; ++i)
                        for (int j = 0; j < kTileColumns; ++j) part.normal(r + i, c + j) += products[i * kTileColumns + j];
                }
        }
    });

    for (int i = 1; i < kParts; ++i) {
        parts[0].normal += parts[i].normal;
        parts[0].hasSamples |= parts[i].hasSamples;
    }
    if (!parts[0].hasSamples) return false;
    Eigen::MatrixXd normal = parts[0].normal.topLeftCorner(controls, controls);
    // Keeps the matrix positive definite even when a control point touches no sample; such a point
    // gets displacement 0.
    normal.diagonal().array() += regularisation;
    // LLT reads the lower triangle only, the part that was filled. Through the Ref it factors in
    // place, so `normal` no longer holds the matrix afterwards and must outlive `factor`.
    const Eigen::LLT<Eigen::Ref<Eigen::MatrixXd>> factor(normal);
    if (factor.info() != Eigen::Success) return false;
    // The two target rows are turned into columns, one solution each for x and y.
    const Eigen::MatrixXd solution = factor.solve(parts[0].normal.block(controls, 0, 2, controls).transpose());
    for (int c = 0; c < controls; ++c) {
        displacements[2 * c] = static_cast<float>(solution(c, 0));
        displacements[2 * c + 1] = static_cast<float>(solution(c, 1));
    }
    return true;
}

}  // namespace Vantor::Core
