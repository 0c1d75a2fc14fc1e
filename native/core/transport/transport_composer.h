// Carries many children at once: each along all of its parents, whose results are averaged. A child
// with a cage gets the cage that comes closest to the result, any other child the vertices themselves.
#pragma once

#include <cstdint>
#include <functional>
#include <unordered_map>
#include <vector>

#include "native/core/transport/transport_pairs.h"
#include "native/rigbridge.h"

namespace Vantor::Core {

class DenseBasis;
class WorkerPool;

// Children none of which rides on another, each listed once. No array may be null, not even one without
// elements (as the data() of an empty vector is).
struct TransportStage {
    std::int32_t childCount = 0;
    const std::int32_t* children = nullptr;
    const std::int32_t* parentOffsets = nullptr;  // childCount + 1: child i has the parents from [i] to [i + 1]
    const std::int32_t* parents = nullptr;
    const float* childAffines = nullptr;          // six floats a child
    const float* parentAffines = nullptr;         // six floats for each of `parents`
    const std::int32_t* cageOffsets = nullptr;    // childCount + 1, in floats: child i's place in `cages`
    const std::int32_t* vertexOffsets = nullptr;  // childCount + 1, in floats: its place in `vertices`
    const std::int32_t* tokens = nullptr;         // whatever else the caller's use of a result depends on
    const std::int32_t* force = nullptr;          // non-zero: compose, even if nothing changed
    float* cages = nullptr;                       // displacements of the control points
    float* vertices = nullptr;
    FfdFitStats* stats = nullptr;    // one a child; written for those with a cage, unless `skipsStats`
    std::int32_t* status = nullptr;  // one a child: 1 composed, 2 unchanged since it last was, 0 not composed
    bool skipsStats = false;
};

// What the caller does with a child, by its index, on the thread that carries it: its basis is then in the caches.
struct TransportSteps {
    std::function<bool(std::int32_t)> isStale{};  // the child's own points are to be set before it is carried
    std::function<void(std::int32_t)> before{};   // sets them; only for stale ones
    // Where the cage is to be written that the parents alone would give; null for a child of which nobody asks.
    std::function<float*(std::int32_t)> riddenCage{};
    // It was composed; with where the parents carry its vertices, which a cage may miss.
    std::function<void(std::int32_t, const float*)> after{};
};

class TransportComposer {
public:
    // A layer's basis, or null. One that was not prepared for fitting composes nothing.
    using FindBasis = std::function<DenseBasis*(std::int32_t layer)>;

    // False when there is no child or an array is null. Keeping the new vertices for the frame is the
    // caller's part. Allocates nothing once it has seen the stage.
    bool compose(const TransportStage& stage, TransportPairs& pairs, const FindBasis& findBasis, WorkerPool& pool,
                 const TransportSteps& steps = {});

    void releaseChild(std::int32_t child) { children_.erase(child); }
    void clear() { children_.clear(); }

private:
    // What a child's last result was made of.
    struct ChildState {
        bool valid = false;
        std::uint64_t expressionVersion = 0;
        std::vector<std::int32_t> parents;
        std::vector<std::uint64_t> parentVersions;  // of the parent's frame, then of the pair
        std::vector<float> affines;                 // the child's, then its parents'
        std::int32_t basisGeneration = -1;
        std::int32_t cagePoints = 0;
        std::int32_t token = 0;

        std::uint64_t lastStage = 0;  // in which the child was listed
        std::vector<float> sum;       // of what the parents give
    };
    struct Task {
        std::int32_t index = 0;  // in the stage
        ChildState* state = nullptr;
        DenseBasis* basis = nullptr;
        bool isStale = false;
    };

    struct Carried {
        const float* points = nullptr;
        std::int32_t count = 0;
    };

    static bool isUnchanged(const TransportStage& stage, const Task& task, const TransportPairs& pairs);
    static void remember(const TransportStage& stage, const Task& task, const TransportPairs& pairs);
    static Carried carryChild(const TransportStage& stage, const Task& task, TransportPairs& pairs,
                              TransportPairs::Own own);
    // Where the parents carry it; null when it was not composed.
    static const float* composeChild(const TransportStage& stage, const Task& task, TransportPairs& pairs);
    static void composeRidden(const TransportStage& stage, const Task& task, TransportPairs& pairs, float* cage);

    std::unordered_map<std::int32_t, ChildState> children_;
    std::vector<Task> tasks_;
    std::uint64_t stageNumber_ = 0;
};

}  // namespace Vantor::Core
