/*
 * Writes physics settings as a JSON object with one named key and reads them back, so text from
 * elsewhere is told apart by that key and reads as none.
 */
#include "app/animation/physics/physics_settings_block.h"

#include "app/base/json.h"

namespace quillo {

namespace {

constexpr const char* kKey = "vantorPhysicsSettings";

}  // namespace

QString physicsSettingsBlockText(const PhysicsParams& params) {
    Json block = Json::object();
    block[kKey] = physicsParamsToJson(params);
    return QString::fromUtf8(jsonText(block));
}

std::optional<PhysicsParams> parsePhysicsSettingsBlock(const QString& text) {
    try {
        const Json block = parseJson(text.toUtf8());
        // Order counts: the key can only be looked up once the value is known to be an object.
        if (!block.is_object() || !block.contains(kKey) || !block[kKey].is_object()) return std::nullopt;
        return physicsParamsFromJson(block[kKey]);
    } catch (const JsonError&) {
        return std::nullopt;
    }
}

}  // namespace quillo
