/*
 * Turns point references into JSON and back; reading prefers the handle id and falls back to the
 * point index.
 */
#include "app/rig/model/cage_handle_ref.h"

namespace quillo {

Json cageHandleRefToJson(const CageHandleRef& ref) {
    Json json = Json::object();
    json["cage"] = ref.cage.isNull() ? Json() : Json(ref.cage);
    json["h"] = ref.handle;
    return json;
}

CageHandleRef JsonReader<CageHandleRef>::read(const Json& json) {
    const JsonRecord record(json);
    CageHandleRef ref;
    ref.cage = record.get<QString>("cage", {});
    // One of the two fields is filled and the other keeps its -1.
    if (const auto handle = record.find<double>("h"))
        ref.handle = truncatedInt(*handle);
    else
        ref.point = truncatedInt(record.get<double>("i"));
    return ref;
}

}  // namespace quillo
