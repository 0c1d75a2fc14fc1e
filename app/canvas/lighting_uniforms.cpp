/*
 * Packs lighting, layer and document into one flat array of floats, and writes the shader
 * declarations that read each value back from its place. addAll() lists the values for both uses:
 * lightingUniforms() keeps the numbers, while lightingDeclarations() runs the same list on default
 * lighting and keeps only the names and places. Since places follow from the order and width of
 * what was added before, the two agree only if the lighting has as many lights as a default one.
 */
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
    // Maps -1 to 0 and 1 to the full width or height: x = 1, y = -1 at aspect 0.5 is (1, 0), the
    // upper right corner.
    return QVector3D(float((light.x + 1) / 2), float((light.y + 1) / 2 * aspect), float(light.lightZ));
}

// Turns about the line of sight, so z stays. The angle is in radians; as y points down, a positive
// one turns clockwise on the screen.
QVector3D turned(const QVector3D& direction, double angle) {
    const double c = std::cos(angle), s = std::sin(angle);
    return {float(direction.x() * c - direction.y() * s), float(direction.x() * s + direction.y() * c), direction.z()};
}

// Zero, negative values and NaN all give the fallback.
double positiveOr(double value, double fallback) { return value > 0 ? value : fallback; }

}  // namespace

// A light that is on with nothing but specular doesn't count. The depth view needs no light, but
// like the rest it needs depth to be enabled.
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
        // A light that lies on its focus has no direction to it and would divide by zero, so its
        // angles decide instead.
        if (const float length = towards.length(); length > 1e-6f) return towards / length;
    }
    // Yaw 0 and pitch 0 point to the viewer, yaw 90 to the right. Pitch 90 gives y = -1, which is
    // up.
    const double yaw = qDegreesToRadians(light.yaw), pitch = qDegreesToRadians(light.pitch);
    return QVector3D(float(std::sin(yaw) * std::cos(pitch)), float(-std::sin(pitch)), float(std::cos(yaw) * std::cos(pitch)));
}

std::array<float, 9> normalRotationMatrix(const std::array<double, 3>& degrees) {
    // Without any turn this gives the exact identity and spares the trigonometry.
    if (degrees == std::array<double, 3>{}) return {1, 0, 0, 0, 1, 0, 0, 0, 1};
    const double a = qDegreesToRadians(degrees[0]), b = qDegreesToRadians(degrees[1]), c = qDegreesToRadians(degrees[2]);
    const double ca = std::cos(a), sa = std::sin(a), cb = std::cos(b), sb = std::sin(b), cc = std::cos(c), sc = std::sin(c);
    // One column to a line. For 30 degrees about the vertical axis alone they are (0.87, 0, -0.5),
    // (0, 1, 0) and (0.5, 0, 0.87).
    return {float(ca * cc + sa * sb * sc),  float(cb * sc), float(-sa * cc + ca * sb * sc),
            float(-ca * sc + sa * sb * cc), float(cb * cc), float(sa * sc + ca * sb * cc),
            float(sa * cb),                 float(-sb),     float(ca * cb)};
}

namespace {

/// Puts the values one behind the other, and notes for the shader where each of them stands.
class LightingValues {
public:
    explicit LightingValues(const StageLighting& lighting) : lighting_(lighting) {}

    template <class Value>
    void add(const char* name, const Value& value) {
        // The place is the size before the value is appended, so this has to come first. A size at
        // the very start becomes `(vec2(lights[0 + 0], lights[0 + 1]))`; the outer brackets keep a
        // bool's comparison together wherever the name is used.
        if (declarations) *declarations += QByteArray("#define ") + name + " (" + reading(value, QByteArray::number(values.size())) + ")\n";
        append(value);
    }
    /// The shader reads it as `name(j)` of the light j.
    template <class Of>
    void addOfEachLight(const char* name, Of of) {
        // The values of one name stand together, light after light. Three floats each from place 4
        // on are read at `4 + 3 * j`, so light 1 begins at 7.
        const qsizetype begin = values.size();
        for (const StageLight& light : lighting_.lights) append(of(light));
        if (!declarations) return;
        // Declaring needs at least one light: the first one tells the type, and the width is the
        // number of floats added divided by the number of lights.
        const auto first = of(lighting_.lights.front());
        const QByteArray width = QByteArray::number((values.size() - begin) / qsizetype(lighting_.lights.size()));
        *declarations += typeOf(first) + ' ' + name + "(int j) { return " +
                         reading(first, QByteArray::number(begin) + " + " + width + " * j") + "; }\n";
    }

    LightingUniforms values;
    // Null when only the values are wanted; then no text is built.
    QByteArray* declarations = nullptr;

private:
    void append(double value) { values.append(float(value)); }
    // Stored as 1 or 0, which the shader tells apart at 0.5.
    void append(bool value) { values.append(value ? 1 : 0); }
    void append(QPointF value) { values << float(value.x()) << float(value.y()); }
    void append(QSizeF value) { values << float(value.width()) << float(value.height()); }
    void append(const QVector3D& value) { values << value.x() << value.y() << value.z(); }
    void append(const std::array<float, 9>& value) { values.append(value.data(), value.size()); }

    // Only types that are added for each light need this, as the other values are declared by
    // macros without a type.
    static QByteArray typeOf(double) { return "float"; }
    static QByteArray typeOf(bool) { return "bool"; }
    static QByteArray typeOf(const QVector3D&) { return "vec3"; }

    static QByteArray reading(double, const QByteArray& place) { return "lights[" + place + "]"; }
    static QByteArray reading(bool, const QByteArray& place) { return "lights[" + place + "] > 0.5"; }
    static QByteArray reading(QPointF, const QByteArray& place) { return numbers("vec2", place, 2); }
    static QByteArray reading(QSizeF, const QByteArray& place) { return numbers("vec2", place, 2); }
    static QByteArray reading(const QVector3D&, const QByteArray& place) { return numbers("vec3", place, 3); }
    static QByteArray reading(const std::array<float, 9>&, const QByteArray& place) { return numbers("mat3", place, 9); }
    static QByteArray numbers(const QByteArray& type, const QByteArray& place, int count) {
        QByteArrayList all;
        for (int i = 0; i < count; ++i) all << "lights[" + place + " + " + QByteArray::number(i) + "]";
        return type + "(" + all.join(", ") + ")";
    }

    // Only referred to, so the lighting has to outlive this object.
    const StageLighting& lighting_;
};

/// Places are in document widths, x to the right, y down, z to the viewer.
void addAll(LightingValues& out, const StageLighting& lighting, const LayerNode& layer, QSizeF document, QSizeF depthPicture,
            bool flat) {
    const double width = document.width(), height = document.height(), aspect = height / width;
    // Turned back by the layer's rotation, into the layer's own axes: for a layer turned 90
    // degrees clockwise, a light from the right comes from above.
    const auto towards = [&](const StageLight& light) { return turned(lightDirection(light, aspect), -layer.rotation); };
    const auto cone = [](const StageLight& light) {
        // An aperture of 120 counts as 90, whose cosine is 0. The lower limit keeps the cone from
        // closing, so that coneFull stays above coneEdge.
        return qDegreesToRadians(std::clamp(light.aperture, kSmallestAperture, kLargestAperture));
    };

    out.add("layerSize", QSizeF(layer.width, layer.height));
    out.add("depthSize", depthPicture);
    out.addOfEachLight("towardsLight", towards);
    out.addOfEachLight("lightColor", [](const StageLight& light) {
        return QVector3D(light.color.redF(), light.color.greenF(), light.color.blueF());
    });
    // A light that is off keeps its place with a strength of 0, as leaving it out would shift the
    // values after it.
    out.addOfEachLight("lambert", [](const StageLight& light) { return light.on ? light.lambert : 0; });
    out.addOfEachLight("rim", [](const StageLight& light) { return light.on ? light.rim : 0; });
    out.add("colorGain", lighting.colorGain);
    out.addOfEachLight("specular", [](const StageLight& light) { return light.on ? light.specular : 0; });
    out.add("saturation", lighting.saturation);
    out.add("debugDepth", lighting.debugDepth);
    // Shares of the document's width and height, unlike lightPlace and pivot, which measure both
    // directions in document widths.
    out.add("layerOrigin", QPointF(layer.x / width, layer.y / height));
    // A layer's size is that at full resolution, whatever its pixels were read with.
    out.add("layerExtent", QSizeF(positiveOr(layer.width * layer.scale, width) / width,
                                  positiveOr(layer.height * layer.verticalScale(), height) / height));
    out.addOfEachLight("lightPlace", [&](const StageLight& light) { return lightPosition(light, aspect); });
    out.add("depthExtent", lighting.depthExtent);
    out.addOfEachLight("falloff", [](const StageLight& light) { return light.falloff; });
    out.addOfEachLight("isPointLight", [](const StageLight& light) { return light.pointLight; });
    out.add("aspect", aspect);
    out.add("contrast", lighting.contrast);
    out.addOfEachLight("beam", [&](const StageLight& light) { return -towards(light); });
    out.addOfEachLight("coneEdge", [&](const StageLight& light) { return std::cos(cone(light)); });
    out.addOfEachLight("coneFull", [&](const StageLight& light) { return std::cos(kFullLight * cone(light)); });

    // Scaled before the matrix is made: 60 degrees at a normalRotation of 0.5 turn the normals by
    // 30.
    std::array<double, 3> turn = layer.liveOrientation.degrees;
    for (double& angle : turn) angle *= lighting.normalRotation;
    out.add("turn", normalRotationMatrix(turn));
    const QPointF pivot = layer.liveOrientation.anchor;
    out.add("pivot", QPointF(pivot.x(), pivot.y() * aspect));
    out.add("halfDepth", lighting.depthExtent * 0.5);
    out.add("exaggerate", lighting.exaggerate);
    out.add("sink", lighting.sink);
    out.add("flatLight", flat);
    out.add("lift", lighting.lift);
}

}  // namespace

LightingUniforms lightingUniforms(const StageLighting& lighting, const LayerNode& layer, QSizeF document,
                                  QSizeF depthPicture, bool flat) {
    LightingValues out(lighting);
    addAll(out, lighting, layer, document, depthPicture, flat);
    // A member isn't moved on return by itself; without std::move the array would be copied.
    return std::move(out.values);
}

QByteArray lightingDeclarations() {
    const StageLighting lighting;
    QByteArray names;
    LightingValues out(lighting);
    out.declarations = &names;
    // The numbers are thrown away, so sizes of 1 will do; they only keep addAll() from dividing by
    // zero.
    addAll(out, lighting, ImageLayer({}), {1, 1}, {1, 1}, false);
    // The array's length is known only after addAll(), so the head is put before the names here.
    return "const int kLightCount = " + QByteArray::number(qsizetype(lighting.lights.size())) + ";\nuniform float lights[" +
           QByteArray::number(out.values.size()) + "];\n" + names;
}

}  // namespace quillo
