#pragma once

#include <variant>
#include <vector>

#include <QByteArray>

#include "app/base/task.h"
#include "app/files/runtime/driver_chunks.h"
#include "app/files/runtime/layer_chunks.h"
#include "app/files/runtime/physics_chunk.h"

namespace quillo {

/// One record of a runtime model file. The writer keeps the order of the list; the engine wants every
/// layer before the depth pictures and atlases.
using RuntimeChunk = std::variant<DocChunk, LayerChunk, DepthChunk, AtlasChunk, BaseChunk, TransformChunk, MembersChunk,
                                  PoseChunk, EyePoseChunk, ExpressionChunk, ParameterChunk, ClipChunk, KernelChunk, PhysicsChunk>;

struct RuntimeBlob {
    qint64 structureHash = 0;
    QByteArray bytes;
};

/// The bytes of a runtime model file. Throws RuntimeBlobError when a record doesn't fit the layout.
QByteArray writeRuntimeBlob(const std::vector<RuntimeChunk>& chunks);

/// Equal for two lists that differ only in what a loaded model takes directly: how layers are placed and
/// shown (LayerChunkLook), base deltas and physics. Throws as writeRuntimeBlob does.
qint64 runtimeStructureHash(const std::vector<RuntimeChunk>& chunks);

/// Both, made in the background.
Task<RuntimeBlob> buildRuntimeBlob(std::vector<RuntimeChunk> chunks);

}  // namespace quillo
