#include "app/canvas/lighting_uniforms.h"

#include <algorithm>
#include <cmath>

#include <QtMath>

#include "app/document/model/layer_tree.h"
#include "app/stage/model/stage_lighting.h"

namespace quillo {

namespace {

constexpr double kSmallestAperture = 2;
constexpr double kLargestAperture = 90;
constexpr double kFullLight = 0.72;  // the share of the cone that has the light's full strength

/// In document widths.
QVector3D lightPosition(const StageLight& light, double aspect) {
    return QVector3D(float((light.x + 1) / 2), float((light.y + 1) / 2 * aspect), float(light.lightZ));
}

QVector3D turned(const QVector3D& direction, double angle) {
    const double c = std::cos(angle), s = std::sin(angle);
    return {float(direction.x() * c - direction.y() * s), float(direction.x() * s + direction.y() * c), direction.z()};
}

double positiveOr(double value, double fallback) { return value > 0 ? value : fallback; }

}  // namespace

bool lightingActive(const StageLighting& lighting) {
    if (!lighting.enabled || !lighting.depthEnabled) return false;
    return lighting.debugDepth || std::ranges::any_of(lighting.lights, [](const StageLight& light) {
               return light.on && (light.lambert > 0 || light.rim > 0);
           });
}

QVector3D lightDirection(const StageLight& light, double aspect) {
    if (light.aimLock && light.pointLight) {
        const QVector3D focus(float(light.focusX), float(light.focusY * aspect), 0);
        const QVector3D towards = lightPosition(light, aspect) - focus;
        if (const float length = towards.length(); length > 1e-6f) return towards / length;
    }
    const double yaw = qDegreesToRadians(light.yaw), pitch = qDegreesToRadians(light.pitch);
    return QVector3D(float(std::sin(yaw) * std::cos(pitch)), float(-std::sin(pitch)), float(std::cos(yaw) * std::cos(pitch)));
}

std::array<float, 9> normalRotationMatrix(const std::array<double, 3>& degrees) {
    if (degrees == std::array<double, 3>{}) return {1, 0, 0, 0, 1, 0, 0, 0, 1};
    const double a = qDegreesToRadians(degrees[0]), b = qDegreesToRadians(degrees[1]), c = qDegreesToRadians(degrees[2]);
    const double ca = std::cos(a), sa = std::sin(a), cb = std::cos(b), sb = std::sin(b), cc = std::cos(c), sc = std::sin(c);
    return {float(ca * cc + sa * sb * sc),  float(cb * sc), float(-sa * cc + ca * sb * sc),
            float(-ca * sc + sa * sb * cc), float(cb * cc), float(sa * sc + ca * sb * cc),
            float(sa * cb),                 float(-sb),     float(ca * cb)};
}

std::array<float, 87> lightingUniforms(const StageLighting& lighting, const LayerNode& layer, QSizeF document,
                                       QSizeF depthPicture, bool flat) {
    const double width = document.width(), height = document.height(), aspect = height / width;
    std::array<float, 87> values{};
    const auto put = [&](std::size_t index, std::initializer_list<double> numbers) {
        for (const double number : numbers) values[index++] = float(number);
    };

    put(0, {double(layer.width), double(layer.height), depthPicture.width(), depthPicture.height()});
    for (std::size_t j = 0; j < lighting.lights.size(); ++j) {
        const StageLight& light = lighting.lights[j];
        const QVector3D towards = turned(lightDirection(light, aspect), -layer.rotation);
        const QVector3D position = lightPosition(light, aspect);
        const double cone = qDegreesToRadians(std::clamp(light.aperture, kSmallestAperture, kLargestAperture));
        put(4 + 3 * j, {towards.x(), towards.y(), towards.z()});
        put(13 + 3 * j, {light.color.redF(), light.color.greenF(), light.color.blueF()});
        put(22 + j, {light.on ? light.lambert : 0});
        put(25 + j, {light.on ? light.rim : 0});
        put(29 + j, {light.on ? light.specular : 0});
        put(38 + 3 * j, {position.x(), position.y(), position.z()});
        put(48 + j, {light.falloff});
        put(51 + j, {light.pointLight ? 1.0 : 0.0});
        put(56 + 3 * j, {-towards.x(), -towards.y(), -towards.z()});
        put(65 + j, {std::cos(cone)});
        put(68 + j, {std::cos(kFullLight * cone)});
    }
    put(28, {lighting.colorGain});
    put(32, {lighting.saturation, lighting.debugDepth ? 1.0 : 0.0, layer.x / width, layer.y / height});
    // A layer's size is that at full resolution, whatever its pixels were read with.
    put(36, {positiveOr(layer.width * layer.scale, width) / width,
             positiveOr(layer.height * layer.verticalScale(), height) / height});
    put(47, {lighting.depthExtent});
    put(54, {aspect, lighting.contrast});

    std::array<double, 3> turn = layer.liveOrientation.degrees;
    for (double& angle : turn) angle *= lighting.normalRotation;
    std::ranges::copy(normalRotationMatrix(turn), values.begin() + 71);
    const QPointF pivot = layer.liveOrientation.anchor;
    put(80, {pivot.x(), pivot.y() * aspect, lighting.depthExtent * 0.5, lighting.exaggerate ? 1.0 : 0.0, lighting.sink,
             flat ? 1.0 : 0.0, lighting.lift});
    return values;
}

}  // namespace quillo
