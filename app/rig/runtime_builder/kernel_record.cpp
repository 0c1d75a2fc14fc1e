/*
 * Packs a trained kernel into the chunk that a runtime model holds. Schema, layout, regions and
 * transitions are copied, while each keyframe becomes a sample whose target is flattened by
 * packKernelSampleDeltas. The samples have to be complete before the fit is added, as their number
 * decides whether it is.
 */
#include "app/rig/runtime_builder/kernel_record.h"

#include "app/l10n/pose_messages.h"
#include "app/rig/model/kernel/kernel_regions.h"

namespace quillo {

std::optional<std::vector<float>> packKernelSampleDeltas(const LayerDeltas& target,
                                                         const std::vector<KernelChunk::LayoutEntry>& layout) {
    std::vector<float> packed;
    for (const KernelChunk::LayoutEntry& entry : layout) {
        const std::vector<QPointF>* const offsets = target.get(entry.layer);
        // Each point gives two floats, so a layer of 25 points needs a floatCount of 50. One layer
        // that is absent or differs in size rejects the whole target.
        if (!offsets || 2 * offsets->size() != std::size_t(entry.floatCount)) return std::nullopt;
        for (const QPointF& offset : *offsets) packed.insert(packed.end(), {float(offset.x()), float(offset.y())});
    }
    return packed;
}

std::optional<KernelChunk> kernelRecord(const TrainedKernel& kernel, const KernelRegionSet& regions) {
    if (kernel.fit.empty()) return std::nullopt;
    KernelChunk record;
    record.source = kernel.schema.source;
    record.features = kernel.schema.features;
    record.cloudPoints = kernel.schema.cloudPoints;
    record.layout = kernel.layout;
    record.nodeRegion = kernel.nodeRegion;
    record.regionCount = kernel.regionCount;
    record.overrides = kernel.cloudPoints;
    for (const KernelRegion& region : regions.regions()) record.regionNames[region.id] = region.name;
    for (const TrainedKernel::Keyframe& keyframe : kernel.keyframes) {
        auto deltas = packKernelSampleDeltas(keyframe.target, kernel.layout);
        if (!deltas) continue;
        // Unnamed keyframes are numbered by the samples kept so far: if the second of three is
        // left out, an unnamed third one gets number 2.
        const QString name =
            keyframe.name.isEmpty() ? poseMessages().kfNumber(qint64(record.samples.size()) + 1) : keyframe.name;
        record.samples.push_back({name, keyframe.expressionId, keyframe.cloud, keyframe.features, std::move(*deltas)});
    }
    // A fit counts its keyframes: without one of them the engine would refuse it, and the whole model with it.
    if (record.samples.size() == kernel.keyframes.size()) record.fit = kernel.fit;
    record.transitions = kernel.transitions;
    return record;
}

}  // namespace quillo
