/*
 * Labels nodes by how they move. The offsets of a node over all lists become one vector, an edge
 * joins the sets of its two ends when their vectors correlate at 0.75 or more, and the sets are
 * then numbered from 0. Joining uses a union-find forest, in which a root is its own parent.
 */
#include <cmath>
#include <numeric>

#include "app/rig/model/kernel/kernel_regions.h"

namespace quillo {

namespace {

/// How a node moves over all displacement lists: x and y of its offset in each, less their mean.
struct Motion {
    std::vector<double> values;
    double length = 0;
};

Motion motionOf(std::span<const std::vector<QPointF>> displacements, int node) {
    Motion motion;
    for (const auto& list : displacements) {
        // A list too short for this node counts as no offset, so all motions have equally many
        // values, as inner_product needs.
        const QPointF offset = node < int(list.size()) ? list[node] : QPointF();
        motion.values.push_back(offset.x());
        motion.values.push_back(offset.y());
    }
    const double mean = std::accumulate(motion.values.begin(), motion.values.end(), 0.0) / motion.values.size();
    for (double& value : motion.values) value -= mean;
    motion.length =
        std::sqrt(std::inner_product(motion.values.begin(), motion.values.end(), motion.values.begin(), 0.0));
    return motion;
}

/// Pearson's correlation; 0 for a node that doesn't move.
double correlation(const Motion& a, const Motion& b) {
    const double lengths = a.length * b.length;
    if (lengths < 1e-9) return 0;
    return std::inner_product(a.values.begin(), a.values.end(), b.values.begin(), 0.0) / lengths;
}

// Shortens the path on the way up by linking visited nodes to their grandparents, so even a lookup
// writes to parents.
int rootOf(std::vector<int>& parents, int node) {
    while (parents[node] != node) node = parents[node] = parents[parents[node]];
    return node;
}

}  // namespace

std::vector<int> clusterNodesByMotion(std::span<const std::vector<QPointF>> displacements,
                                      std::span<const std::array<int, 2>> edges, int nodeCount) {
    constexpr double kAlike = 0.75;
    if (nodeCount < 1) return {};
    // With one list, x and y less their mean are d and -d, so a correlation could only be 1, -1 or
    // 0.
    if (displacements.size() < 2) return std::vector<int>(nodeCount, 0);

    std::vector<Motion> motions;
    for (int node = 0; node < nodeCount; ++node) motions.push_back(motionOf(displacements, node));
    std::vector<int> parents(nodeCount);
    std::iota(parents.begin(), parents.end(), 0);
    for (const auto& [a, b] : edges) {
        if (a < 0 || b < 0 || a >= nodeCount || b >= nodeCount) continue;
        // Only the ends of an edge are compared, so a chain can join nodes that correlate less
        // than this with each other.
        if (correlation(motions[a], motions[b]) >= kAlike) parents[rootOf(parents, a)] = rootOf(parents, b);
    }

    std::vector<int> labelOfRoot(nodeCount, -1), labels;
    int next = 0;
    for (int node = 0; node < nodeCount; ++node) {
        // Roots get labels in the order in which their first nodes appear, without gaps.
        int& label = labelOfRoot[rootOf(parents, node)];
        if (label < 0) label = next++;
        labels.push_back(label);
    }
    return labels;
}

}  // namespace quillo
