#pragma once

// Names and versions that the writer and the reader of project bundles share.

#include <array>
#include <optional>
#include <string>
#include <vector>

#include <QString>

#include "app/base/json_record.h"

namespace quillo::bundle {

inline const QString kVersion = QStringLiteral("3.5.0");
inline const QString kProjectEntry = QStringLiteral("project.json");
inline const QString kCoverEntry = QStringLiteral("cover.png");
inline const QString kDepthManifestEntry = QStringLiteral("depth/manifest.json");

inline QString meshEntry(int layer) { return QStringLiteral("meshes/layer_%1.bin").arg(layer); }
inline QString textureEntry(int layer) { return QStringLiteral("textures/layer_%1.rgba").arg(layer); }
inline QString depthEntry(int layer) { return QStringLiteral("depth/layer_%1.png").arg(layer); }

/// The fingerprint of a layer's picture; an empty one tells nothing.
inline std::optional<QString> pixelHashOf(const JsonRecord& layer) {
    std::optional<QString> hash = layer.find<QString>("pixelHash");
    if (hash && hash->isEmpty()) hash.reset();
    return hash;
}

/// Keys of project.json that lie in a file of their own.
struct Part {
    std::string file;
    std::vector<std::string> keys;
};
inline const std::array<Part, 7> kPartTable = {{
    {"rig/cages.json", {"cages"}},
    {"rig/physics.json", {"physicsCages"}},
    {"rig/rotation.json", {"rotationRigs"}},
    {"rig/pose.json", {"poseLayers", "poseBindings", "poseKeyframes", "eyePoseKeyframes", "unifiedImageLayers", "poseCorrections"}},
    {"rig/expressions.json",
     {"expressionKeyframes", "expressionChannels", "authoredExpressions", "matchedKeyframes", "kernelRegions", "kernelFit",
      "kernelCloudPoints", "kernelFaces", "kernelTrainedAt", "kernelSchema"}},
    {"rig/animation.json", {"animationClips", "keyBindings"}},
    {"mocap/calibration.json", {"calibrationPairs", "snapshots"}},
}};

/// Keys of project.json that tell of the bundle itself; all others are sections.
inline const std::array<std::string, 9> kOwnKeys = {"version", "readableFrom", "recoveryOf", "profile", "projectId",
                                                    "cloudProjectId", "psdPath", "layers", "parts"};

}  // namespace quillo::bundle
