/*
 * Converts keyframe groups to and from JSON, and puts a group into a list so that its members
 * leave the other groups.
 */
#include "app/rig/model/groups/keyframe_group.h"

namespace quillo {

Json keyframeGroupToJson(const KeyframeGroup& group) {
    Json json = Json::object();
    json["id"] = group.id;
    json["name"] = group.name;
    json["members"] = group.members;
    return json;
}

KeyframeGroup JsonReader<KeyframeGroup>::read(const Json& json) {
    const JsonRecord record(json);
    return {.id = record.get<QString>("id"),
            .name = record.get<QString>("name", {}),
            .members = record.get<std::vector<QString>>("members", {})};
}

void putKeyframeGroup(std::vector<KeyframeGroup>& groups, KeyframeGroup group, const OrderedSet<QString>& keyframeIds) {
    // Comes before the early return, so putting a group without known members still deletes the
    // one with its id.
    std::erase_if(groups, [&](const KeyframeGroup& other) { return other.id == group.id; });
    std::erase_if(group.members, [&](const QString& id) { return !keyframeIds.contains(id); });
    if (group.members.empty()) return;
    const OrderedSet<QString> taken(group.members.begin(), group.members.end());
    for (KeyframeGroup& other : groups)
        std::erase_if(other.members, [&](const QString& id) { return taken.contains(id); });
    // Runs after the members have moved, since that is what may have emptied a group.
    std::erase_if(groups, [](const KeyframeGroup& other) { return other.members.empty(); });
    groups.push_back(std::move(group));
}

}  // namespace quillo
