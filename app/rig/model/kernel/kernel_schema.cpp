/*
 * Describes the tracker input of a kernel, as a short text, as a shared default and as JSON. The
 * writer and the reader use the same three keys, so a schema that goes out and comes back compares
 * equal to itself.
 */
#include "app/rig/model/kernel/kernel_schema.h"

namespace quillo {

QString KernelSchema::idText() const {
    // Only the number of features goes into the text: two schemas with 52 differently named or
    // ordered features give the same id here, while operator== tells them apart.
    return QStringLiteral("%1-%2/%3").arg(source).arg(features.size()).arg(cloudPoints);
}

const KernelSchema& defaultKernelSchema() {
    // Built at the first call and kept until the program ends, so the reference may be held. The
    // order of the names is part of the schema: swapping two makes it unequal to one saved before.
    static const KernelSchema schema{
        .source = "arkit",
        .features = {"browDownLeft",      "browDownRight",      "browInnerUp",         "browOuterUpLeft",
                     "browOuterUpRight",  "cheekPuff",          "cheekSquintLeft",     "cheekSquintRight",
                     "eyeBlinkLeft",      "eyeBlinkRight",      "eyeLookDownLeft",     "eyeLookDownRight",
                     "eyeLookInLeft",     "eyeLookInRight",     "eyeLookOutLeft",      "eyeLookOutRight",
                     "eyeLookUpLeft",     "eyeLookUpRight",     "eyeSquintLeft",       "eyeSquintRight",
                     "eyeWideLeft",       "eyeWideRight",       "jawForward",          "jawLeft",
                     "jawOpen",           "jawRight",           "mouthClose",          "mouthDimpleLeft",
                     "mouthDimpleRight",  "mouthFrownLeft",     "mouthFrownRight",     "mouthFunnel",
                     "mouthLeft",         "mouthLowerDownLeft", "mouthLowerDownRight", "mouthPressLeft",
                     "mouthPressRight",   "mouthPucker",        "mouthRight",          "mouthRollLower",
                     "mouthRollUpper",    "mouthShrugLower",    "mouthShrugUpper",     "mouthSmileLeft",
                     "mouthSmileRight",   "mouthStretchLeft",   "mouthStretchRight",   "mouthUpperUpLeft",
                     "mouthUpperUpRight", "noseSneerLeft",      "noseSneerRight",      "tongueOut"},
        .cloudPoints = 1220};
    return schema;
}

Json kernelSchemaToJson(const KernelSchema& schema) {
    Json json = Json::object();
    json["source"] = schema.source;
    json["features"] = schema.features;
    json["cloudPoints"] = schema.cloudPoints;
    return json;
}

KernelSchema JsonReader<KernelSchema>::read(const Json& json) {
    const JsonRecord record(json);
    // The count is read as a double and then made an int.
    return {.source = record.get<QString>("source"),
            .features = record.get<std::vector<QString>>("features"),
            .cloudPoints = truncatedInt(record.get<double>("cloudPoints"))};
}

}  // namespace quillo
