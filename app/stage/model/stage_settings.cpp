/*
 * Converts the stage settings to and from JSON and keeps each light on the side of the art that
 * its role demands. Writing and reading walk through the same field lists, once with a FieldWriter
 * and once with a FieldReader. Reading starts from the defaults, and a field that is missing or of
 * the wrong type leaves its default in place. Lights that were read are first mirrored to their
 * side and then clamped, while withLight() only clamps.
 */
#include "app/stage/model/stage_settings.h"

#include <algorithm>
#include <cmath>

#include "app/base/json.h"

namespace quillo {

namespace {

constexpr double kFarthest = 3;  // from the middle, in half stages
// Distances from the art; lights behind it use them with a minus.
constexpr double kNearestZ = 0.15, kFarthestZ = 2;

// Mirrors between front and back while left stays left: 120 becomes 60, and -30 becomes -150.
double otherSide(double yaw) { return std::copysign(180 - std::abs(yaw), yaw); }

// Each field under its key, in the file's order: one list serves for reading and writing.
template <class Light, class Visit>
void visitLight(Light& light, Visit visit) {
    visit("on", light.on);
    visit("x", light.x);
    visit("y", light.y);
    visit("color", light.color);
    visit("lambert", light.lambert);
    visit("rim", light.rim);
    visit("specular", light.specular);
    visit("yaw", light.yaw);
    visit("pitch", light.pitch);
    visit("aimLock", light.aimLock);
    visit("focusX", light.focusX);
    visit("focusY", light.focusY);
    visit("aperture", light.aperture);
    visit("pointLight", light.pointLight);
    visit("lightZ", light.lightZ);
    visit("falloff", light.falloff);
}

// Lighting is const when writing and changeable when reading. The "enabled" flag and the lights
// are left to the callers, as the lights need more than one plain field.
template <class Lighting, class Visit>
void visitLighting(Lighting& lighting, Visit visit) {
    visit("bloom", lighting.bloom);
    visit("exposure", lighting.exposure);
    visit("depthEnabled", lighting.depthEnabled);
    visit("depthExtent", lighting.depthExtent);
    visit("contrast", lighting.contrast);
    visit("colourGain", lighting.colorGain);  // files spell it so
    visit("saturation", lighting.saturation);
    visit("normalRotation", lighting.normalRotation);
    visit("debugDepth", lighting.debugDepth);
    visit("exaggerate", lighting.exaggerate);
    visit("sink", lighting.sink);
    visit("lift", lighting.lift);
}

struct FieldWriter {
    Json& json;
    void operator()(const char* key, bool value) const { json[key] = value; }
    void operator()(const char* key, double value) const { json[key] = value; }
    // The colour is stored as one number with its alpha.
    void operator()(const char* key, const QColor& value) const { json[key] = value.rgba(); }
};

struct FieldReader {
    const Json& json;
    void operator()(const char* key, bool& value) const {
        if (const Json* found = field(key); found && found->is_boolean()) value = found->get<bool>();
    }
    void operator()(const char* key, double& value) const {
        // Whole numbers count too, so a 1 in the file is read as 1.0.
        if (const Json* found = field(key); found && found->is_number()) value = found->get<double>();
    }
    void operator()(const char* key, QColor& value) const {
        if (const Json* found = field(key); found && found->is_number_integer())
            value = QColor::fromRgba(QRgb(found->get<std::int64_t>()));
    }
    /// Null when there is none.
    const Json* field(const char* key) const {
        // Asking a value that is no object finds nothing, so a broken entry in the list of lights
        // leaves that light at its defaults.
        if (!json.is_object()) return nullptr;
        const auto found = json.find(key);
        return found == json.end() ? nullptr : &*found;
    }
};

StageLight lightFromJson(LightRole role, StageLight light, const Json& json) {
    visitLight(light, FieldReader{json});
    light.aperture = std::clamp(light.aperture, 2.0, 90.0);
    // Mirroring has to come before clamping: a front light with yaw 120 turns to 60, where
    // clamping alone would push it to 89.
    return normaliseStageLight(role, orientStageLight(role, light));
}

StageLighting lightingFromJson(const Json& json) {
    StageLighting lighting;
    const FieldReader read{json};
    read("enabled", lighting.enabled);
    const Json* const lights = read.field("lights");
    const bool isList = lights && lights->is_array();
    for (const LightRole role : enumMembers<LightRole>()) {
        const auto index = std::size_t(role);
        static const Json kNothing = Json::object();
        const Json* source = &kNothing;
        // A list that is too short leaves the remaining lights at their defaults, which still pass
        // through lightFromJson().
        if (isList && index < lights->size()) source = &(*lights)[index];
        if (!isList && role == LightRole::key) source = &json;  // older files have one light, without a list
        lighting.lights[index] = lightFromJson(role, lighting.lights[index], *source);
    }
    visitLighting(lighting, read);
    return lighting;
}

}  // namespace

Json stageSettingsToJson(const StageSettings& settings) {
    Json lights = Json::array();
    for (const StageLight& light : settings.lighting.lights) {
        Json fields = Json::object();
        visitLight(light, FieldWriter{fields});
        lights.push_back(std::move(fields));
    }
    Json lighting = Json::object();
    lighting["enabled"] = settings.lighting.enabled;
    lighting["lights"] = std::move(lights);
    visitLighting(settings.lighting, FieldWriter{lighting});

    Json json = Json::object();
    json["backgroundColor"] = settings.backgroundColor.rgba();
    json["lighting"] = std::move(lighting);
    // The key is left out when there is no video, and reading then leaves the setting empty.
    if (settings.backgroundVideo) json["backgroundVideo"] = *settings.backgroundVideo;
    return json;
}

StageSettings stageSettingsFromJson(const Json& json) {
    StageSettings settings;
    const FieldReader read{json};
    read("backgroundColor", settings.backgroundColor);
    if (const Json* lighting = read.field("lighting"); lighting && lighting->is_object())
        settings.lighting = lightingFromJson(*lighting);
    if (const Json* video = read.field("backgroundVideo"); video && video->is_string())
        settings.backgroundVideo = video->get<QString>();
    return settings;
}

StageLight orientStageLight(LightRole role, StageLight light) {
    // The sign lets one test serve both sides: 1 for lights in front, -1 for those behind.
    const double side = isBackLight(role) ? -1 : 1;
    if (light.lightZ * side < 0) light.lightZ = -light.lightZ;
    // In front, 120 is 30 degrees too far and becomes 60; behind, 45 becomes 135. Exactly 90 stays
    // here and is moved to 89 or 91 by normaliseStageLight().
    if ((std::abs(light.yaw) - 90) * side > 0) light.yaw = otherSide(light.yaw);
    return light;
}

StageLight normaliseStageLight(LightRole role, StageLight light) {
    light.x = std::clamp(light.x, -kFarthest, kFarthest);
    light.y = std::clamp(light.y, -kFarthest, kFarthest);
    if (isBackLight(role)) {
        light.lightZ = std::clamp(light.lightZ, -kFarthestZ, -kNearestZ);
        // Only the size of the angle is clamped and its sign is kept, so -45 becomes -91 and the
        // light stays on the left.
        light.yaw = std::copysign(std::clamp(std::abs(light.yaw), 91.0, 180.0), light.yaw);
    } else {
        light.lightZ = std::clamp(light.lightZ, kNearestZ, kFarthestZ);
        light.yaw = std::clamp(light.yaw, -89.0, 89.0);
    }
    return light;
}

StageLighting withLight(StageLighting lighting, LightRole role, const StageLight& light) {
    // Without mirroring, a back light pushed forwards stops at -0.15 instead of jumping to the
    // mirrored place.
    lighting.lights[std::size_t(role)] = normaliseStageLight(role, light);
    return lighting;
}

}  // namespace quillo
