/*
 * Asks a loaded model, through the core's functions, what it can be driven by and what its kernel
 * expects. buildCatalogue() goes through parameters, clips and expressions by index, gets the id
 * of each and looks up the rest by that id. readKernelSchema() describes the kernel's input, and
 * kernelMismatchText() compares two such descriptions.
 */
#include "app/engine/session/model_catalogue.h"

#include "app/engine/bindings/engine_values.h"
#include "app/l10n/pose_messages.h"

namespace quillo {

ModelCatalogue buildCatalogue(const CoreBindings& core, CoreModel* model) {
    ModelCatalogue catalogue;
    for (int i = 0; i < core.Core_ParameterCount(model); ++i) {
        const QByteArray id = core.Core_ParameterId(model, i);
        const auto positions = enginePoints(core.Core_ParameterSamplePositions, model, id.constData());
        auto& parameter = catalogue.parameters.emplace_back();
        // Positions come as a flat list of x, y pairs: four values make two points. The check on
        // at + 1 drops a last value that has no partner.
        for (std::size_t at = 0; at + 1 < positions.size(); at += 2)
            parameter.samplePositions.emplace_back(positions[at], positions[at + 1]);
        parameter.id = QString::fromUtf8(id);
        parameter.name = engineText(core.Core_ParameterName(model, id));
        parameter.region = core.Core_ParameterRegion(model, id);
    }
    for (int i = 0; i < core.Core_ClipCount(model); ++i) {
        // The id is kept as the engine's bytes for the lookups below and turned into a QString for
        // the catalogue alone.
        const QByteArray id = core.Core_ClipId(model, i);
        catalogue.clips.push_back({QString::fromUtf8(id), engineText(core.Core_ClipName(model, id)),
                                   core.Core_ClipDurationMs(model, id), core.Core_ClipLoops(model, id) != 0});
    }
    for (int i = 0; i < core.Core_ExpressionCount(model); ++i) {
        const QByteArray id = core.Core_ExpressionId(model, i);
        catalogue.expressions.push_back({QString::fromUtf8(id), engineText(core.Core_ExpressionName(model, id))});
    }
    return catalogue;
}

std::optional<KernelSchema> readKernelSchema(const CoreBindings& core, CoreModel* model) {
    const QString id = engineText(core.Core_KernelSchemaId(model));
    if (id.isEmpty()) return std::nullopt;
    // The source is the id without its last part: "a-b-2" gives "a-b". An id without a dash, or
    // with its one dash at the very start, is taken whole.
    const qsizetype dash = id.lastIndexOf('-');
    KernelSchema schema{.source = dash > 0 ? id.first(dash) : id,
                        .cloudPoints = core.Core_KernelCloudPointCount(model)};
    for (int i = 0; i < core.Core_KernelFeatureCount(model); ++i)
        schema.features.push_back(engineText(core.Core_KernelFeatureName(model, i)));
    return schema;
}

// Reports the first difference found, from the broadest to the narrowest: source, features, then
// cloud points.
std::optional<QString> kernelMismatchText(const KernelSchema& fit, const KernelSchema& sample) {
    if (fit.source != sample.source) return poseMessages().theFitWasTrainedOnExpectedSamples(fit.source, sample.source);
    // Must come before the loop, which reads the sample's features at indices counted by the
    // fit's.
    if (fit.features.size() != sample.features.size())
        return poseMessages().theFitExpectsExpectedFeaturesTheSample(fit.features.size(), sample.features.size());
    for (std::size_t i = 0; i < fit.features.size(); ++i)
        if (fit.features[i] != sample.features[i])
            return poseMessages().featureIndexIsValueTheFitExpects(i, sample.features[i], fit.features[i]);
    if (fit.cloudPoints != sample.cloudPoints)
        return poseMessages().theFitExpectsAExpectedPointCloud(fit.cloudPoints, sample.cloudPoints);
    return std::nullopt;
}

}  // namespace quillo
