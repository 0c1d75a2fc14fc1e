/*
 * Finds the outline of a triangle mesh from how often its edges occur. A first pass counts each
 * edge whatever its direction; a second keeps the edges counted once, as steps from vertex to
 * vertex in the direction of their triangle. boundaryLoops then uses up these steps, one loop
 * after another, until none is left.
 */
#include "app/engine/session/boundary_loops.h"

#include <algorithm>
#include <deque>
#include <unordered_map>

#include "app/base/ordered_map.h"

namespace quillo {

namespace {

// The smaller vertex goes into the high 16 bits, so 1 to 2 and 2 to 1 share the key 0x00010002.
std::uint32_t edgeKey(std::uint16_t a, std::uint16_t b) { return std::uint32_t(std::min(a, b)) << 16 | std::max(a, b); }

template <class Visit>
void forEachEdge(std::span<const std::uint16_t> indices, Visit visit) {
    // One or two indices left over at the end make no triangle and are skipped.
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3)
        for (std::size_t corner = 0; corner < 3; ++corner) visit(indices[i + corner], indices[i + (corner + 1) % 3]);
}

}  // namespace

std::vector<int> boundaryLoops(std::span<const std::uint16_t> indices) {
    std::unordered_map<std::uint32_t, int> uses;
    forEachEdge(indices, [&](std::uint16_t from, std::uint16_t to) { ++uses[edgeKey(from, to)]; });
    OrderedMap<int, std::deque<int>> next;
    forEachEdge(indices, [&](std::uint16_t from, std::uint16_t to) {
        if (uses[edgeKey(from, to)] == 1) next[from].push_back(to);
    });

    std::vector<int> loops;
    while (!next.empty()) {
        const int start = next.begin()->first;
        if (!loops.empty()) loops.push_back(-1);
        int vertex = start;
        do {
            loops.push_back(vertex);
            std::deque<int>* const ways = next.get(vertex);
            if (!ways) break;
            const int reached = ways->front();
            ways->pop_front();
            if (ways->empty()) next.erase(vertex);
            vertex = reached;
        } while (vertex != start);
        // Drops the steps still left at a vertex that two loops share, so that every round shrinks
        // the map. With triangles 0 1 2 and 0 3 4, the step from 0 to 3 goes here; the next loop
        // starts at 3 and ends at 0 for want of a way on, as 3, 4, 0.
        next.erase(start);
    }
    return loops;
}

}  // namespace quillo
