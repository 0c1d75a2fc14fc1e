/*
 * Keeps layers in groups that may have names, and answers which group a layer is in from a second
 * map, layer to group. restore is the one place that fills that map, so put, remove and
 * replaceFromJson build a changed set of groups and hand it over. setName edits in place, as names
 * don't enter the map.
 */
#include "app/rig/model/groups/layer_groups.h"

#include <algorithm>
#include <map>

#include "app/base/json_record.h"

namespace quillo {

std::optional<QString> LayerGroups::groupOfLayer(int layerId) const {
    const QString* id = groupOfLayer_.get(layerId);
    return id ? std::optional(*id) : std::nullopt;
}

std::optional<QString> LayerGroups::nameOf(const QString& groupId) const {
    const Group* group = groups_.get(groupId);
    return group ? group->name : std::nullopt;
}

QString LayerGroups::newGroupId() const {
    // Takes the lowest free number: with eg_1 and eg_3 present it gives eg_2, and the id of a
    // removed group can come back.
    for (int number = 1;; ++number)
        if (const QString id = QStringLiteral("eg_%1").arg(number); !groups_.contains(id)) return id;
}

void LayerGroups::put(const QString& groupId, const OrderedSet<int>& layerIds) {
    Groups groups = groups_;
    for (auto& [id, group] : groups) group.layerIds.eraseIf([&](int layer) { return layerIds.contains(layer); });
    // Only the layers are assigned, so an existing group keeps its name. With an empty set the
    // group goes in the next step.
    groups[groupId].layerIds = layerIds;
    groups.eraseIf([](const QString&, const Group& group) { return group.layerIds.empty(); });
    if (groups != groups_) restore(std::move(groups));
}

bool LayerGroups::remove(const QString& groupId) {
    Groups groups = groups_;
    if (!groups.erase(groupId)) return false;
    restore(std::move(groups));
    return true;
}

void LayerGroups::setName(const QString& groupId, const QString& name) {
    Group* group = groups_.get(groupId);
    if (!group) return;
    const QString trimmed = name.trimmed();
    const auto newName = trimmed.isEmpty() ? std::nullopt : std::optional(trimmed);
    if (group->name == newName) return;
    group->name = newName;
    notifyListeners();
}

void LayerGroups::restore(Groups groups) {
    groups_ = std::move(groups);
    groupOfLayer_.clear();
    // A layer listed in two groups ends up with the later one.
    for (const auto& [id, group] : groups_)
        for (const int layerId : group.layerIds) groupOfLayer_.set(layerId, id);
    notifyListeners();
}

Json LayerGroups::toJson() const {
    // Ids are compared as text, so eg_10 comes before eg_2.
    std::map<QString, const Group*> sorted;
    for (const auto& [id, group] : groups_) sorted.emplace(id, &group);
    Json list = Json::array();
    for (const auto& [id, group] : sorted) {
        Json& json = list.emplace_back(Json::object());
        json["id"] = id;
        std::vector<int> layerIds(group->layerIds.begin(), group->layerIds.end());
        std::sort(layerIds.begin(), layerIds.end());
        json["layerIds"] = layerIds;
        if (group->name) json["name"] = *group->name;
    }
    return list;
}

void LayerGroups::replaceFromJson(const Json& list) {
    if (!list.is_array()) throwJsonType("a list of groups", list);
    Groups groups;
    for (const Json& json : list) {
        const JsonRecord record(json);
        Group group;
        // Read as doubles so that 1.0 is taken as layer 1.
        for (const double layerId : record.get<std::vector<double>>("layerIds"))
            group.layerIds.insert(truncatedInt(layerId));
        if (const Json* name = record.value("name"); name && name->is_string()) {
            const auto text = name->get<QString>();
            // Trimming only decides whether there is a name; the text is stored as read, whereas
            // setName stores it trimmed.
            if (!text.trimmed().isEmpty()) group.name = text;
        }
        groups.set(record.get<QString>("id"), std::move(group));
    }
    restore(std::move(groups));
}

}  // namespace quillo
