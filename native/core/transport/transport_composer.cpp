/*
 * Moves many child layers along with their parents in two phases. A serial pass over the stage
 * decides which children can and must be composed; the worker pool then carries those. For each,
 * the points its parents yield are averaged, then fitted to a cage or copied out as vertices. What
 * went into a result is recorded afterwards, and the next stage compares against it to skip work.
 * The serial pass creates the map entries and hands out pointers to them, and a child gets at most
 * one task a stage, so no two tasks share a child's state.
 */
#include "native/core/transport/transport_composer.h"

#include <algorithm>
#include <span>

#include "native/core/ffd/dense_basis.h"
#include "native/core/pool/worker_pool.h"

namespace Vantor::Core {

namespace {

constexpr std::int32_t kAffine = 6;  // floats

// The arrays of a stage as they concern one child.
struct ChildView {
    std::int32_t id;
    std::span<const std::int32_t> parents;
    const float* affine;
    const float* parentAffines;
    std::int32_t cagePoints;
    std::int32_t vertices;

    // Parent offsets count parents, cage and vertex offsets count floats, hence the halving. With
    // parentOffsets {0, 2, 3}, child 1 has one parent, parents[2], whose affine starts at float
    // 12. A falling pair of offsets gives an empty span instead of a huge one.
    ChildView(const TransportStage& stage, std::int32_t i)
        : id(stage.children[i]),
          parents(stage.parents + stage.parentOffsets[i],
                  std::max(stage.parentOffsets[i + 1] - stage.parentOffsets[i], 0)),
          affine(stage.childAffines + kAffine * std::ptrdiff_t{i}),
          parentAffines(stage.parentAffines + kAffine * std::ptrdiff_t{stage.parentOffsets[i]}),
          cagePoints((stage.cageOffsets[i + 1] - stage.cageOffsets[i]) / 2),
          vertices((stage.vertexOffsets[i + 1] - stage.vertexOffsets[i]) / 2) {}
};

// Looks at the pointers alone: lengths and offsets are the caller's to get right. `stats` is
// required even with `skipsStats`.
bool isComplete(const TransportStage& s) {
    return s.children && s.parentOffsets && s.parents && s.childAffines && s.parentAffines && s.cageOffsets &&
           s.vertexOffsets && s.tokens && s.force && s.cages && s.vertices && s.stats && s.status;
}

}  // namespace

// Which children need work is found out here, so that the pool is woken only for them.
bool TransportComposer::compose(const TransportStage& stage, TransportPairs& pairs, const FindBasis& findBasis,
                                WorkerPool& pool, const TransportSteps& steps) {
    if (stage.childCount <= 0 || !isComplete(stage)) return false;
    // Counted up before use, so the first stage is 1 and a new state's lastStage of 0 never passes
    // for a listing.
    ++stageNumber_;
    tasks_.clear();
    for (std::int32_t i = 0; i < stage.childCount; ++i) {
        // Stays 0 on each early way out below, and when the worker gets no result.
        stage.status[i] = 0;
        const ChildView child(stage, i);
        // Creates the state if it is new. Pointers to elements of an unordered_map survive
        // rehashing, so later children may be added while tasks hold them.
        Task task{i, &children_[child.id], nullptr};
        // A second listing is dropped even if the first came to nothing: two tasks for one child
        // would write the same sum and pair buffers at once.
        const bool listedBefore = task.state->lastStage == stageNumber_;
        task.state->lastStage = stageNumber_;
        if (listedBefore || child.parents.empty()) continue;
        if (child.cagePoints >= 1) {
            task.basis = findBasis(child.id);
            if (!task.basis || task.basis->controlCount() != child.cagePoints) continue;
        }
        // Asked here because a stale child's points are set only in the worker; their version
        // hasn't risen yet, and isUnchanged() alone would skip the child.
        task.isStale = steps.isStale && steps.isStale(i);
        if (!stage.force[i] && !task.isStale && isUnchanged(stage, task, pairs)) {
            stage.status[i] = 2;
            continue;
        }
        tasks_.push_back(task);
    }
    pool.run(static_cast<std::int32_t>(tasks_.size()), [&](std::int32_t t) {
        const Task& task = tasks_[t];
        // Must precede any carrying, which reads the points set here. A caller that provides
        // isStale has to provide before as well.
        if (task.isStale) steps.before(task.index);
        // The ridden cage goes first: both passes write the same pair outputs and sum, and
        // `carried` below must still hold the full result when `after` receives it.
        if (float* const ridden = task.basis && steps.riddenCage ? steps.riddenCage(task.index) : nullptr)
            composeRidden(stage, task, pairs, ridden);
        const float* const carried = composeChild(stage, task, pairs);
        if (!carried) return;
        // Done after `before`, so the stored expression version includes the points just set; the
        // next stage would otherwise take them for a change.
        remember(stage, task, pairs);
        stage.status[task.index] = 1;
        if (steps.after) steps.after(task.index, carried);
    });
    return true;
}

const float* TransportComposer::composeChild(const TransportStage& stage, const Task& task, TransportPairs& pairs) {
    const ChildView child(stage, task.index);
    const auto [points, count] = carryChild(stage, task, pairs, TransportPairs::Own::asSet);
    if (!points) return nullptr;
    if (task.basis) {
        const bool isFitted = count == task.basis->vertexCount() &&
                              task.basis->fitTargets(points, stage.cages + stage.cageOffsets[task.index], child.cagePoints,
                                                     stage.skipsStats ? nullptr : &stage.stats[task.index]);
        return isFitted ? points : nullptr;
    }
    // The child's place in `vertices` has room for exactly this many, so another count is refused
    // before anything is written.
    if (count != child.vertices) return nullptr;
    std::copy_n(points, 2 * std::size_t(count), stage.vertices + stage.vertexOffsets[task.index]);
    return points;
}

// Own::none puts the bind pose in place of the child's own points, which leaves only the parents'
// movement. The cage needs room for controlCount() points, and stays untouched if no parent
// carries the child.
void TransportComposer::composeRidden(const TransportStage& stage, const Task& task, TransportPairs& pairs, float* cage) {
    const auto [points, count] = carryChild(stage, task, pairs, TransportPairs::Own::none);
    if (points && count == task.basis->vertexCount())
        task.basis->fitTargets(points, cage, task.basis->controlCount(), nullptr);
}

// The mean of what the parents make of it.
TransportComposer::Carried TransportComposer::carryChild(const TransportStage& stage, const Task& task,
                                                         TransportPairs& pairs, TransportPairs::Own own) {
    const ChildView child(stage, task.index);
    std::vector<float>& sum = task.state->sum;
    Carried result;
    std::int32_t added = 0;
    for (std::size_t p = 0; p < child.parents.size(); ++p) {
        const std::int32_t parent = child.parents[p];
        const float* carried =
            pairs.transport(child.id, parent, child.affine, child.parentAffines + kAffine * p, own);
        if (!carried) continue;
        const std::int32_t carriedCount = pairs.pairVertexCount(child.id, parent);
        // The first parent that yields points sets the count; a later one with another count is
        // left out of the mean, like one that yields none.
        if (added == 0) {
            result = {carried, carriedCount};
            // A lone parent's result is passed on straight from the pair's buffer. Several are
            // added up in the child's own vector, whose capacity lasts from stage to stage.
            if (child.parents.size() > 1) sum.assign(carried, carried + 2 * std::size_t(carriedCount));
        } else if (carriedCount == result.count) {
            for (std::size_t k = 0; k < sum.size(); ++k) sum[k] += carried[k];
        } else {
            continue;
        }
        ++added;
    }
    if (added > 0 && child.parents.size() > 1) {
        // Divides by the parents that took part, not by those listed: (10, 0) and (0, 30) add up
        // to (10, 30) and give (5, 15), even if a third yielded nothing.
        const float share = 1.0f / added;
        for (float& value : sum) value *= share;
        result.points = sum.data();
    }
    return result;
}

bool TransportComposer::isUnchanged(const TransportStage& stage, const Task& task, const TransportPairs& pairs) {
    const ChildView child(stage, task.index);
    const ChildState& state = *task.state;
    if (!state.valid || state.token != stage.tokens[task.index] || state.cagePoints != child.cagePoints ||
        state.basisGeneration != (task.basis ? task.basis->generation() : -1) ||
        state.expressionVersion != pairs.childExpressionVersion(child.id) ||
        !std::equal(state.parents.begin(), state.parents.end(), child.parents.begin(), child.parents.end())) {
        return false;
    }
    // The parent lists are equal by now, so the remembered versions hold two entries for each of
    // these parents.
    for (std::size_t p = 0; p < child.parents.size(); ++p) {
        if (state.parentVersions[2 * p] != pairs.parentFrameVersion(child.parents[p]) ||
            state.parentVersions[2 * p + 1] != pairs.pairVersion(child.id, child.parents[p])) {
            return false;
        }
    }
    // Compared by value; a NaN in an affine equals nothing, so such a child is composed each time.
    return std::equal(child.affine, child.affine + kAffine, state.affines.begin()) &&
           std::equal(state.affines.begin() + kAffine, state.affines.end(), child.parentAffines);
}

// Mirrors isUnchanged(): an input added to one belongs in the other too, or its changes go
// unnoticed.
void TransportComposer::remember(const TransportStage& stage, const Task& task, const TransportPairs& pairs) {
    const ChildView child(stage, task.index);
    ChildState& state = *task.state;
    state.valid = true;
    state.token = stage.tokens[task.index];
    state.cagePoints = child.cagePoints;
    state.basisGeneration = task.basis ? task.basis->generation() : -1;
    state.expressionVersion = pairs.childExpressionVersion(child.id);
    state.parents.assign(child.parents.begin(), child.parents.end());
    state.parentVersions.clear();
    for (const std::int32_t parent : child.parents) {
        state.parentVersions.push_back(pairs.parentFrameVersion(parent));
        state.parentVersions.push_back(pairs.pairVersion(child.id, parent));
    }
    state.affines.assign(child.affine, child.affine + kAffine);
    state.affines.insert(state.affines.end(), child.parentAffines,
                         child.parentAffines + kAffine * child.parents.size());
}

}  // namespace Vantor::Core
