/*
 * Solves for the smoothest displacements of a mesh around held vertices. precompute() sums the
 * triangles' cotangent weights and areas into a Laplacian, walks out from the held vertices to
 * find the free ones, and factorises the energy among those. solve() then turns the held
 * displacements into a right-hand side and needs just a solution with the kept factor. Triangles
 * that are too flat are left out of the sums, so they join nothing.
 */
#include "native/core/ffd/bilaplacian_solver.h"

#include <Eigen/SparseCholesky>
#include <algorithm>
#include <cmath>
#include <vector>

namespace Vantor::Core {

namespace {

using SparseMatrix = Eigen::SparseMatrix<double>;

// A triangle flatter than this (height against its longest side) has no angles to speak of: its
// cotangents would drown the rest of the matrix, or make it non-finite.
constexpr double kFlattest = 1e-6;

// Half the cotangent of the angle at each corner, and each corner's share of the area.
struct TriangleShape {
    double halfCotangents[3];
    double areas[3];
    // Stays false for a triangle that is too flat, and then the other fields aren't set.
    bool sound = false;
};

TriangleShape shapeOf(const Triangle& triangle, std::span<const Point> rest) {
    TriangleShape shape;
    Point sides[3];  // opposite to each corner
    double squares[3];
    for (int i = 0; i < 3; ++i) {
        sides[i] = rest[triangle[(i + 2) % 3]] - rest[triangle[(i + 1) % 3]];
        squares[i] = dot(sides[i], sides[i]);
    }
    const double doubleArea = std::abs(sides[0].x * sides[1].y - sides[0].y * sides[1].x);
    // A squared length. Height over longest side is the double area over this square, which is
    // what the flatness test compares.
    const double longest = std::max({squares[0], squares[1], squares[2]});
    // Written as a negated comparison so that NaN is refused too.
    if (!(doubleArea > kFlattest * longest) || !std::isfinite(doubleArea)) return shape;

    shape.sound = true;
    int obtuse = -1;
    for (int i = 0; i < 3; ++i) {
        // The sides run round the triangle, so of the two that meet at this corner one comes in
        // and one goes out; the minus makes up for that. Divided by the double area, the product
        // becomes the cotangent.
        const double cosine = -dot(sides[(i + 1) % 3], sides[(i + 2) % 3]);
        shape.halfCotangents[i] = 0.5 * cosine / doubleArea;
        if (cosine < 0) obtuse = i;
    }
    // Voronoi areas; where the circumcentre lies outside, half the triangle and two quarters.
    for (int i = 0; i < 3; ++i) {
        const int j = (i + 1) % 3;
        const int k = (i + 2) % 3;
        if (obtuse >= 0) {
            // Half the triangle is a quarter of the double area, and a quarter of it an eighth.
            shape.areas[i] = doubleArea * (i == obtuse ? 0.25 : 0.125);
        } else {
            // For a right triangle with legs of 1, the right corner gets 0.25 and the others
            // 0.125, together the area of 0.5.
            shape.areas[i] = 0.25 * (squares[j] * shape.halfCotangents[j] + squares[k] * shape.halfCotangents[k]);
        }
    }
    return shape;
}

}  // namespace

struct BiLaplacianSolver::Problem {
    SparseMatrix laplacian;        // cotangent weights
    Eigen::VectorXd inverseAreas;  // 0 for a vertex without a sound triangle
    std::vector<std::int32_t> free;
    Eigen::SimplicialLLT<SparseMatrix> factor;  // of the bi-Laplacian among the free vertices
};

// These are defined here because the unique_ptr needs the complete Problem to destroy it.
BiLaplacianSolver::BiLaplacianSolver() = default;
BiLaplacianSolver::~BiLaplacianSolver() = default;
BiLaplacianSolver::BiLaplacianSolver(BiLaplacianSolver&&) noexcept = default;
BiLaplacianSolver& BiLaplacianSolver::operator=(BiLaplacianSolver&&) noexcept = default;

bool BiLaplacianSolver::precompute(std::span<const Point> rest, std::span<const Triangle> triangles,
                                   std::span<const std::int32_t> held) {
    // Dropped first, so that ready() is false after a refusal.
    problem_.reset();
    if (rest.empty() || triangles.empty() || held.empty()) return false;
    const auto count = static_cast<Eigen::Index>(rest.size());
    auto problem = std::make_unique<Problem>();

    std::vector<Eigen::Triplet<double>> entries;
    // Three edges a triangle, four entries an edge.
    entries.reserve(triangles.size() * 12);
    Eigen::VectorXd areas = Eigen::VectorXd::Zero(count);
    for (const Triangle& triangle : triangles) {
        const TriangleShape shape = shapeOf(triangle, rest);
        if (!shape.sound) continue;
        for (int i = 0; i < 3; ++i) {
            const std::int32_t a = triangle[(i + 1) % 3];
            const std::int32_t b = triangle[(i + 2) % 3];
            const double weight = shape.halfCotangents[i];
            // What joins a and b is taken off both diagonals, so the rows add up to zero and
            // moving the whole mesh alike bends nothing.
            entries.emplace_back(a, b, weight);
            entries.emplace_back(b, a, weight);
            entries.emplace_back(a, a, -weight);
            entries.emplace_back(b, b, -weight);
            areas[triangle[i]] += shape.areas[i];
        }
    }
    problem->laplacian.resize(count, count);
    // Entries for the same place are added up, which joins the shares of the two triangles at an
    // edge.
    problem->laplacian.setFromTriplets(entries.begin(), entries.end());
    // The inverse of a zero area is infinite; select puts 0 in its place.
    problem->inverseAreas = (areas.array() > 0).select(areas.cwiseInverse(), 0.0);

    // Free is what hangs together with a held vertex; anything else has no place of its own to solve for.
    std::vector<std::int32_t> column(rest.size(), -1);  // -1 not reached, -2 held, else the place among the free
    // A breadth-first walk from the held vertices. The matrix is symmetric, so a vertex's column
    // lists its neighbours.
    std::vector<std::int32_t> queue(held.begin(), held.end());
    for (const std::int32_t vertex : held) column[vertex] = -2;
    for (std::size_t next = 0; next < queue.size(); ++next) {
        for (SparseMatrix::InnerIterator entry(problem->laplacian, queue[next]); entry; ++entry) {
            if (column[entry.row()] != -1) continue;
            // A passing mark for reached; the loop below replaces it by the real place.
            column[entry.row()] = 0;
            queue.push_back(static_cast<std::int32_t>(entry.row()));
        }
    }
    // Numbers the reached vertices in mesh order: if 0, 3 and 5 were reached, they get the places
    // 0, 1 and 2.
    for (std::int32_t vertex = 0; vertex < count; ++vertex) {
        if (column[vertex] != 0) continue;
        column[vertex] = static_cast<std::int32_t>(problem->free.size());
        problem->free.push_back(vertex);
    }

    // With no free vertex there is nothing to factorise, and the solver still counts as ready.
    if (!problem->free.empty()) {
        entries.clear();
        for (const std::int32_t vertex : problem->free) {
            for (SparseMatrix::InnerIterator entry(problem->laplacian, vertex); entry; ++entry) {
                // Rows of held vertices stay in, since the bend there depends on the free vertices
                // too and belongs to the energy.
                entries.emplace_back(entry.row(), column[vertex], entry.value());
            }
        }
        SparseMatrix ofFree(count, static_cast<Eigen::Index>(problem->free.size()));
        ofFree.setFromTriplets(entries.begin(), entries.end());
        const SparseMatrix energy = ofFree.transpose() * problem->inverseAreas.asDiagonal() * ofFree;
        problem->factor.compute(energy);
        // problem_ is still null here, so a failed factor leaves the solver not ready.
        if (problem->factor.info() != Eigen::Success) return false;
    }
    problem_ = std::move(problem);
    return true;
}

// Needs a successful precompute() and one value for each vertex of its mesh. The scratch vectors
// are local, which lets threads share the solver.
void BiLaplacianSolver::solve(std::span<double> displacements) const {
    const Problem& problem = *problem_;
    if (problem.free.empty()) return;
    const auto count = static_cast<Eigen::Index>(displacements.size());
    const Eigen::Map<const Eigen::VectorXd> given(displacements.data(), count);
    // The free entries are 0 at this point, so the bend comes from the held vertices alone.
    // Anything else in them would be counted as a load.
    const Eigen::VectorXd bend = problem.inverseAreas.cwiseProduct(problem.laplacian * given);
    const Eigen::VectorXd pull = problem.laplacian * bend;
    Eigen::VectorXd side(problem.free.size());
    // At the least energy the pull on a free vertex vanishes, so the free part has to cancel the
    // held part, hence the minus.
    for (std::size_t i = 0; i < problem.free.size(); ++i) side[i] = -pull[problem.free[i]];
    const Eigen::VectorXd solution = problem.factor.solve(side);
    // Held vertices, and those that the walk didn't reach, keep the value they came with.
    for (std::size_t i = 0; i < problem.free.size(); ++i) displacements[problem.free[i]] = solution[i];
}

std::size_t BiLaplacianSolver::memoryBytes() const {
    if (!problem_) return 0;
    const auto sparse = [](const auto& matrix) {
        return matrix.nonZeros() * (sizeof(double) + sizeof(int)) + matrix.outerSize() * sizeof(int);
    };
    std::size_t bytes = sparse(problem_->laplacian) + problem_->inverseAreas.size() * sizeof(double) +
                        problem_->free.size() * sizeof(std::int32_t);
    // The factor was computed just for a problem with free vertices, so it may be asked for its
    // matrix only then.
    if (!problem_->free.empty()) bytes += sparse(problem_->factor.matrixL().nestedExpression());
    return bytes;
}

}  // namespace Vantor::Core
