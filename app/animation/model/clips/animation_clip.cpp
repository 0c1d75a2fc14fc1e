/*
 * Turns clips, their keys and their triggers into JSON and back, and finds keys and touched
 * layers. Writing goes from the clip to its keys, and from each key to one lane per layer it
 * touches. Reading takes the same path, but also accepts flatter records, where the trigger lies
 * in the clip and the lane in the key itself. Keys are sorted after reading, because the duration
 * is the time of the last one.
 */
#include "app/animation/model/clips/animation_clip.h"

#include <algorithm>

#include "app/base/json_points.h"

namespace quillo {

namespace {

/// One layer's part of a key.
Json laneToJson(const ClipKey& key, int layerId) {
    // Writes only what the key holds for this layer, as a missing field means that the layer is
    // left alone.
    Json lane = Json::object();
    if (const auto* deltas = key.deltas.get(layerId)) lane["d"] = pointsToFlat(*deltas);
    if (const auto* opacity = key.appearance.opacity.get(layerId)) lane["op"] = *opacity;
    if (const auto* visible = key.appearance.visibility.get(layerId)) lane["vis"] = *visible;
    if (const auto* blend = key.appearance.blendMode.get(layerId)) lane["bm"] = *blend;
    return lane;
}

// Sets an entry only for a field that is there. The lane may also be a whole key record, whose
// other fields are not looked at.
void readLane(const JsonRecord& lane, int layerId, ClipKey& key) {
    if (const Json* deltas = lane.value("d")) key.deltas.set(layerId, pointsFromFlat(*deltas));
    if (const auto opacity = lane.find<double>("op")) key.appearance.opacity.set(layerId, *opacity);
    if (const auto visible = lane.find<bool>("vis")) key.appearance.visibility.set(layerId, *visible);
    // An unknown name still makes an entry, with the normal mode: "Multiply" reads as normal.
    if (lane.has("bm")) key.appearance.blendMode.set(layerId, lane.choice("bm", LayerBlendMode::normal));
}

/// Older records know "state" for what is an expression trigger now.
AnimTrigger triggerType(const JsonRecord& record, const char* key) {
    // The fallback of choice() does the translation: "state" is no known name and so gives
    // expression, while another unknown name gives manual.
    const Json* type = record.value(key);
    return record.choice(key, type && *type == "state" ? AnimTrigger::expression : AnimTrigger::manual);
}

// The values already in settings are the defaults, so a record without these fields keeps 4000 and
// 1500.
void readIntervals(const JsonRecord& record, ClipTriggerSettings& settings) {
    settings.intervalMs = record.get<double>("intervalMs", settings.intervalMs);
    settings.intervalJitterMs = record.get<double>("intervalJitterMs", settings.intervalJitterMs);
}

// A nested trigger record wins. Without one, type and intervals come from the clip record itself,
// and the other settings keep their defaults.
ClipTriggerSettings triggerOfClip(const JsonRecord& clip) {
    if (const Json* settings = clip.value("triggerCfg")) return clipTriggerFromJson(*settings);
    ClipTriggerSettings settings{.type = triggerType(clip, "trigger")};
    readIntervals(clip, settings);
    return settings;
}

}  // namespace

OrderedSet<int> ClipKey::touchedLayers() const {
    OrderedSet<int> layers;
    const auto add = [&](const auto& map) {
        for (const auto& [layerId, value] : map) layers.insert(layerId);
    };
    add(deltas);
    add(appearance.opacity);
    add(appearance.visibility);
    add(appearance.blendMode);
    return layers;
}

std::optional<int> AnimationClip::indexOfKey(const QString& keyId) const {
    const auto found = std::find_if(keys.begin(), keys.end(), [&](const ClipKey& key) { return key.id == keyId; });
    return found == keys.end() ? std::nullopt : std::optional(int(found - keys.begin()));
}

void AnimationClip::sortKeys() {
    // Stable, so that keys at the same time keep their order.
    std::stable_sort(keys.begin(), keys.end(), [](const ClipKey& a, const ClipKey& b) { return a.t < b.t; });
}

std::set<int> AnimationClip::touchedLayers() const {
    // Starts with the clip's own layer, which is thus in the set even when no key touches it.
    std::set<int> layers{layerId};
    for (const ClipKey& key : keys)
        for (const int layer : key.touchedLayers()) layers.insert(layer);
    return layers;
}

Json clipToJson(const AnimationClip& clip) {
    Json json = Json::object();
    json["id"] = clip.id;
    json["name"] = clip.name;
    if (clip.autoNamed) json["autoNamed"] = true;
    json["layerId"] = clip.layerId;
    json["loop"] = clip.loop;
    json["triggerCfg"] = clipTriggerToJson(clip.triggerSettings);
    json["enabled"] = clip.enabled;
    if (clip.timing) json["timing"] = timingCurveToJson(*clip.timing);
    // Filled through the reference, which holds because json gets no further members meanwhile.
    Json& keys = json["keys"] = Json::array();
    for (const ClipKey& key : clip.keys) keys.push_back(clipKeyToJson(key));
    return json;
}

Json clipKeyToJson(const ClipKey& key) {
    Json json = Json::object();
    json["id"] = key.id;
    json["t"] = key.t;
    json["e"] = key.easing;
    Json& layers = json["layers"] = Json::object();
    // Names in JSON are text, so layer 3 is written as "3"; idFromKey() turns it back when
    // reading.
    for (const int layerId : key.touchedLayers()) layers[std::to_string(layerId)] = laneToJson(key, layerId);
    return json;
}

Json clipTriggerToJson(const ClipTriggerSettings& settings) {
    Json json = Json::object();
    json["type"] = settings.type;
    json["intervalMs"] = settings.intervalMs;
    json["intervalJitterMs"] = settings.intervalJitterMs;
    json["exprId"] = settings.exprId;
    json["threshold"] = settings.threshold;
    json["dir"] = pointToJson(settings.dir);
    json["radius"] = settings.radius;
    json["speed"] = settings.speed;
    json["hotkey"] = settings.hotkey;
    return json;
}

AnimationClip clipFromJson(const Json& json) {
    const JsonRecord record(json);
    AnimationClip clip;
    // A record without an id leaves the clip the one it was just made with.
    clip.id = record.get<QString>("id", clip.id);
    clip.name = record.get<QString>("name", QStringLiteral("Clip"));
    clip.autoNamed = record.get<bool>("autoNamed", false);
    // Has no default: a record without it throws. It has to be read before the keys, since older
    // ones take their layer from it.
    clip.layerId = record.get<int>("layerId");
    clip.loop = record.get<bool>("loop", false);
    clip.triggerSettings = triggerOfClip(record);
    clip.enabled = record.get<bool>("enabled", false);
    for (const Json& key : record.list("keys")) clip.keys.push_back(clipKeyFromJson(key, clip.layerId));
    clip.sortKeys();
    clip.timing = record.find<TimingCurve>("timing");
    return clip;
}

ClipKey clipKeyFromJson(const Json& json, int clipLayerId) {
    const JsonRecord record(json);
    ClipKey key;
    key.id = record.get<QString>("id", key.id);
    // A key without a time throws as well.
    key.t = record.get<double>("t");
    key.easing = record.choice("e", AnimEasing::easeInOut);

    const Json* layers = record.value("layers");
    if (!layers || !layers->is_object()) {  // an older key acts on the clip's layer only
        readLane(record, clipLayerId, key);
        return key;
    }
    // Passes over names that are no layer ids and lanes that are no objects, instead of throwing:
    // {"x":{"op":1},"6":3} adds nothing to the key.
    for (const auto& [name, lane] : layers->items())
        if (const auto layerId = idFromKey(name); layerId && lane.is_object())
            readLane(JsonRecord(lane), *layerId, key);
    return key;
}

ClipTriggerSettings clipTriggerFromJson(const Json& json) {
    const JsonRecord record(json);
    ClipTriggerSettings settings{.type = triggerType(record, "type")};
    readIntervals(record, settings);
    settings.exprId = record.get<QString>("exprId", {});
    settings.threshold = record.get<double>("threshold", settings.threshold);
    settings.dir = record.get<QPointF>("dir", {});
    settings.radius = record.get<double>("radius", settings.radius);
    settings.speed = record.get<double>("speed", settings.speed);
    settings.hotkey = record.get<QString>("hotkey", {});
    return settings;
}

}  // namespace quillo
