// A layer's shape for any head direction, smoothly through the shapes that the artist made for some.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace Vantor::Core {

// What a model gives between keyframes that lie on one line, as a mirrored pair always does. Following the line, it
// takes its nearest point for directions beside it and beyond its ends. It does so too where they meet a line only
// roughly, and the less the farther they are from one.
enum class OnOneLine { mean, follow };

// Points are x, y pairs; a direction is normally within -1 to 1 on both axes, and (0, 0) looks ahead.
//
// Blending only reads and may happen on several threads at once. It allocates nothing once a thread has
// blended a model of that size.
class PoseModel {
public:
    PoseModel();
    PoseModel(PoseModel&&) noexcept;
    PoseModel& operator=(PoseModel&&) noexcept;
    ~PoseModel();

    // Replaces everything, the mesh fields too. `cageValues`: `nodeCount` points for each keyframe, one
    // keyframe after another. False, and the model is left empty, for null arrays, no keyframe or a negative
    // node count.
    bool setKeyframes(const float* directions, const float* cageValues, std::int32_t keyframeCount,
                      std::int32_t nodeCount, OnOneLine rule = OnOneLine::mean);
    // Lets the model blend a mesh too, in which triangles turn and stretch instead of shrinking on the way.
    // `keyframeVertices`: the mesh at each keyframe. False, and the model has no mesh, without a basis, for
    // null arrays or when there are no vertices.
    bool setMeshFields(const float* restVertices, std::int32_t vertexCount, const std::int32_t* triangles,
                       std::int32_t triangleCount, const float* keyframeVertices);

    std::int32_t keyframeCount() const { return static_cast<std::int32_t>(directions_.size() / 2); }
    std::int32_t nodeCount() const { return nodeCount_; }
    std::int32_t vertexCount() const;
    // False when the keyframes lie on one line that isn't followed: then there is no smooth way between them.
    bool hasBasis() const { return basis_ != nullptr; }
    bool hasMeshChannels() const { return mesh_ != nullptr; }

    // The first keyframe at that very direction, or -1.
    std::int32_t exactHit(float x, float y) const;

    // Writes `nodeCount()` points. Without a basis, between keyframes, it is the mean of all of them. False
    // for an empty model or no output.
    bool blendCage(float x, float y, float* out) const;
    // Writes `vertexCount()` points. False without mesh fields or output.
    bool blendMesh(float x, float y, float* out) const;

private:
    struct Basis;
    struct MeshFields;

    // One for each keyframe; they last until the thread's next call.
    const double* weightsAt(float x, float y) const;

    std::vector<float> directions_;
    std::vector<double> cageValues_;
    std::int32_t nodeCount_ = 0;
    std::unique_ptr<Basis> basis_;
    std::unique_ptr<MeshFields> mesh_;
};

}  // namespace Vantor::Core
