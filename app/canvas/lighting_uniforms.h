#pragma once

#include <array>

#include <QByteArray>
#include <QSizeF>
#include <QVarLengthArray>
#include <QVector3D>

namespace quillo {

class LayerNode;
struct StageLight;
struct StageLighting;

/// Whether lighting would show on a layer with normals and depth.
bool lightingActive(const StageLighting& lighting);

/// Towards the light; x to the right, y down, z to the viewer. `aspect` is the document's height over its width.
QVector3D lightDirection(const StageLight& light, double aspect);

/// How a layer's normals turn with the head, as the columns of a 3 x 3 matrix. Angles in degrees: about the
/// vertical axis, the horizontal one and the line of sight.
std::array<float, 9> normalRotationMatrix(const std::array<double, 3>& degrees);

using LightingUniforms = QVarLengthArray<float, 128>;

/// Everything that shaders/layer_lighting.frag gets to know beside its two pictures. `document` and `depthPicture` are
/// sizes in pixels.
LightingUniforms lightingUniforms(const StageLighting& lighting, const LayerNode& layer, QSizeF document,
                                  QSizeF depthPicture, bool flat);

/// How the shader begins: with the names by which it reads them.
QByteArray lightingDeclarations();

}  // namespace quillo
