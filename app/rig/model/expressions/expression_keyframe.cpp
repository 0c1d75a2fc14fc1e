/*
 * Writes expressions to JSON and reads them back, including the older layout that lists keyframes
 * by layer. expressionsFromJson picks the layout for each entry and hands it to expressionFromJson
 * or, keyframe by keyframe, to expressionOfLayer. Layer deltas and looks go through the shared
 * layer value functions, while names of clip layers, curves and thresholds are handled here.
 * Curves that aren't objects are passed over, but a clip key that is no layer id throws.
 */
#include "app/rig/model/expressions/expression_keyframe.h"

#include "app/base/json_points.h"

namespace quillo {

namespace {

Json curvesToJson(const OrderedMap<QString, TimingCurve>& curves) {
    Json json = Json::object();
    for (const auto& [source, curve] : curves) json[source.toStdString()] = timingCurveToJson(curve);
    return json;
}

OrderedMap<QString, TimingCurve> curvesFromJson(const Json& object) {
    OrderedMap<QString, TimingCurve> curves;
    // An entry that isn't an object is skipped, so that pair falls back to the expression's
    // general curve.
    for (const auto& [source, curve] : object.items())
        if (curve.is_object()) curves.set(QString::fromStdString(source), readJson<TimingCurve>(curve));
    return curves;
}

std::optional<TimingCurve> curveFromJson(const JsonRecord& record, const char* key) {
    const Json* curve = record.value(key);
    // Missing, null and any other value that isn't an object all mean that the expression has no
    // such curve.
    if (!curve || !curve->is_object()) return std::nullopt;
    return record.get<TimingCurve>(key);
}

OrderedMap<int, std::vector<int>> clipTargetsFromJson(const Json& object) {
    OrderedMap<int, std::vector<int>> targets;
    for (const auto& [key, layers] : object.items())
        targets.set(layerIdFromKey(key), readJson<std::vector<int>>(layers));
    return targets;
}

/// A keyframe of one layer, as older projects hold it.
ExpressionKeyframe expressionOfLayer(int layerId, const Json& keyframe) {
    const JsonRecord record(keyframe);
    // No id is read here, so the member's default makes a new one at each reading.
    ExpressionKeyframe expression{.name = record.get<QString>("name", QStringLiteral("Expression"))};
    // Missing values get neutral ones: no deltas, full opacity, visible. The layer still gets an
    // entry in each of these maps, but none for its blend mode.
    expression.deltas.set(layerId, record.get<std::vector<QPointF>>("deltas", {}));
    expression.appearance.opacity.set(layerId, record.get<double>("opacity", 1.0));
    expression.appearance.visibility.set(layerId, record.get<bool>("visible", true));
    return expression;
}

}  // namespace

Json expressionToJson(const ExpressionKeyframe& expression) {
    Json json = Json::object();
    json["id"] = expression.id;
    json["name"] = expression.name;
    json["layers"] = layerDeltasToJson(expression.deltas);
    // The look maps lie directly in the expression's record, beside its id and name, and are
    // written even when empty. Curves and thresholds below are left out when unset, which reads
    // back as unset.
    appearanceToJson(expression.appearance, json, EmptyMaps::write);
    Json& clip = json["clip"] = Json::object();
    for (const auto& [layerId, targets] : expression.clipTargets) clip[std::to_string(layerId)] = targets;
    if (expression.weightCurve) json["wCurve"] = timingCurveToJson(*expression.weightCurve);
    if (expression.opacityCurve) json["oCurve"] = timingCurveToJson(*expression.opacityCurve);
    if (!expression.pairWeightCurves.empty()) json["pairW"] = curvesToJson(expression.pairWeightCurves);
    if (!expression.pairOpacityCurves.empty()) json["pairO"] = curvesToJson(expression.pairOpacityCurves);
    if (expression.visibilityThreshold) json["vThresh"] = *expression.visibilityThreshold;
    if (expression.blendThreshold) json["bThresh"] = *expression.blendThreshold;
    if (expression.clipThreshold) json["cThresh"] = *expression.clipThreshold;
    return json;
}

// Only id and name are asked for without a fallback here. appearanceFromJson gets the whole
// record, because the look maps have no object of their own.
ExpressionKeyframe expressionFromJson(const Json& json) {
    const JsonRecord record(json);
    return {.id = record.get<QString>("id"),
            .name = record.get<QString>("name"),
            .deltas = layerDeltasFromJson(record.object("layers")),
            .appearance = appearanceFromJson(json),
            .clipTargets = clipTargetsFromJson(record.object("clip")),
            .weightCurve = curveFromJson(record, "wCurve"),
            .opacityCurve = curveFromJson(record, "oCurve"),
            .visibilityThreshold = record.find<double>("vThresh"),
            .blendThreshold = record.find<double>("bThresh"),
            .clipThreshold = record.find<double>("cThresh"),
            .pairWeightCurves = curvesFromJson(record.object("pairW")),
            .pairOpacityCurves = curvesFromJson(record.object("pairO"))};
}

std::vector<ExpressionKeyframe> expressionsFromJson(const Json& list) {
    if (!list.is_array()) throwJsonType("a list of expressions", list);
    std::vector<ExpressionKeyframe> expressions;
    for (const Json& entry : list) {
        const JsonRecord record(entry);
        // The key "layerId" marks the older layout. It is tested for each entry, so a list may mix
        // both.
        if (!record.has("layerId")) {
            expressions.push_back(expressionFromJson(entry));
            continue;
        }
        // Each keyframe becomes an expression of its own that touches this one layer; they aren't
        // joined across layers. Two layers with three keyframes each give six expressions, in the
        // order of the list.
        const int layerId = record.get<int>("layerId");
        for (const Json& keyframe : record.list("keyframes"))
            expressions.push_back(expressionOfLayer(layerId, keyframe));
    }
    return expressions;
}

}  // namespace quillo
