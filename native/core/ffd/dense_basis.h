// How far each vertex of a layer's mesh follows each control point of the layer's cage, as one dense
// matrix. Answers both ways: where do the vertices go when control points move, and how must control
// points move to bring the vertices to given places.
//
// Points are (x, y) pairs of floats; every count counts points. Displacements are relative to rest.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "native/rigbridge.h"

namespace Vantor::Core {

class WorkerPool;

// What a fit to sample points solves, prepared so that it can serve many targets. Made by
// `DenseBasis::buildSampleSystem`; stale once the basis' generation has moved on.
struct SampleFitSystem {
    std::int32_t generation = -1;  // of the basis it was built against; -1 when not built
    std::int32_t controlCount = 0;
    std::int32_t sampleCount = 0;
    float regularisation = 0;

    // The basis at each sample, its zeros left out: sample s has the entries from rowStart[s] on.
    std::vector<std::int32_t> rowStart;
    std::vector<std::int32_t> rowControls;
    std::vector<double> rowWeights;
    std::vector<double> factor;  // Cholesky factor of the normal matrix, controlCount x controlCount
};

// One call at a time: evaluations and fits share the basis' own buffers.
class DenseBasis {
public:
    // Loads a basis: vertexCount weights per control point, one column after another. Refuses null
    // arrays and counts below 1, and then keeps what it had.
    bool assign(const float* restPoints, std::int32_t vertexCount, const float* weights, std::int32_t controlCount);
    // The same without a copy of the weights, of which there are vertexCount for each control point. Any number of
    // bases may share them.
    using Weights = std::shared_ptr<const std::vector<float>>;
    bool assign(const float* restPoints, std::int32_t vertexCount, Weights weights);

    // Both 0 for a basis that was never assigned, or has been moved elsewhere.
    std::int32_t vertexCount() const { return static_cast<std::int32_t>(rest_.size() / 2); }
    std::int32_t controlCount() const {
        return rest_.empty() ? 0 : static_cast<std::int32_t>(weights_->size() / (rest_.size() / 2));
    }
    std::span<const float> restPoints() const { return rest_; }
    std::span<const float> weights() const {
        return weights_ ? std::span<const float>(*weights_) : std::span<const float>();
    }
    const Weights& sharedWeights() const { return weights_; }
    // Moves on, to a value no other basis has had, with every `assign` and `prepareFit`.
    std::int32_t generation() const { return generation_; }
    std::size_t memoryBytes() const;

    // The moved vertices, valid until the next evaluation; null unless `count` is the control count.
    // Large bases are split over the pool.
    const float* evaluateSerial(const float* displacements, std::int32_t count);
    const float* evaluateWithPool(const float* displacements, std::int32_t count, WorkerPool& pool);

    // Writes the moved vertices to `points`, all on this thread. Many bases can do so side by side.
    bool evaluateTo(const float* displacements, std::int32_t count, float* points) const;
    // Adds what the displacements do to `points`, one for each vertex.
    bool accumulate(const float* displacements, std::int32_t count, float* points) const;

    // Needed once after `assign` for `fitTargets`. A regularisation above 0 holds back control points
    // that the targets say little about; without one, a control point that moves nothing is refused.
    bool prepareFit(float regularisation);
    bool isFitPrepared() const { return !fitFactor_.empty(); }
    // Those that no control point moves, as `prepareFit` found them.
    std::vector<std::int32_t> uninfluencedVertices() const;
    // The displacements (`count` must be the control count) that bring every vertex closest to its
    // target position. `stats` may be null.
    bool fitTargets(const float* targets, float* displacements, std::int32_t count, FfdFitStats* stats);

    // The same for sample points: each lies in the triangle of three vertices, with three weights, and
    // is asked to move by its target. Samples that name a vertex outside the mesh are left out.
    bool buildSampleSystem(const std::int32_t* sampleVertices, const float* sampleWeights, std::int32_t sampleCount,
                           float regularisation, SampleFitSystem& system) const;
    bool solveSampleSystem(const SampleFitSystem& system, const float* targets, float* displacements) const;
    bool fitSamples(const std::int32_t* sampleVertices, const float* sampleWeights, const float* targets,
                    std::int32_t sampleCount, float regularisation, float* displacements) const;

private:
    const float* column(std::int32_t control) const { return weights_->data() + control * (rest_.size() / 2); }
    // Of the vertices in [from, to): `points` becomes `start` and what the displacements do to it. Both may be one.
    void displace(const float* displacements, std::int32_t from, std::int32_t to, const float* start,
                  float* points) const;

    std::int32_t generation_ = 0;
    std::vector<float> rest_;
    Weights weights_;  // there as long as `rest_` is
    std::vector<float> output_;

    std::vector<double> fitFactor_;         // empty until prepared
    std::vector<std::uint8_t> influenced_;  // per vertex: some control point moves it
    std::vector<double> solution_;          // x of every control point, then y
    std::vector<float> offsetX_, offsetY_;  // target minus rest
    std::vector<float> fitted_;             // what the fitted displacements do
};

// Evaluates many bases at once, each on one thread of the pool. Null, or a basis that stands earlier in
// the list, is passed over. Offsets (one more than bases) count floats: basis i reads from
// displacementOffsets[i] to [i + 1] and writes likewise. `status[i]` becomes 1 for a basis that was
// evaluated, else 0 (also when its places don't fit). Returns how many were.
std::int32_t evaluateBatch(std::span<DenseBasis* const> bases, const float* displacements,
                           const std::int32_t* displacementOffsets, float* vertices,
                           const std::int32_t* vertexOffsets, std::int32_t* status, WorkerPool& pool);

}  // namespace Vantor::Core
