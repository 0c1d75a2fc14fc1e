/*
 * Keeps the list of keyframe-to-expression pairs and the choice armed for the next one, and reads
 * and writes the list as JSON. Adding, removing and regrouping first find out whether anything
 * changes, and tell listeners after the list is complete again; replacing the whole list always
 * tells them. Loading goes through pairFromJson() into a separate list, then gives names with
 * nextFreeName(), which looks at the list already in place.
 */
#include "app/rig/model/kernel/pair_list.h"

#include <algorithm>

#include "app/base/json_record.h"

namespace quillo {

Json pairToJson(const MatchedPair& pair) {
    Json json = Json::object();
    json["mocap"] = pair.mocapId;
    json["expr"] = pair.exprId;
    json["name"] = pair.name;
    // A pair without a group has no such key at all, rather than a null.
    if (pair.group) json["group"] = *pair.group;
    return json;
}

MatchedPair pairFromJson(const Json& json) {
    const JsonRecord record(json);
    // The keyframe's id may stand under either key, and "mocap" wins when both are there. Writing
    // uses "mocap" only.
    return {.mocapId = record.get<QString>(record.has("mocap") ? "mocap" : "id"),
            .exprId = record.get<QString>("expr"),
            .group = record.find<QString>("group"),
            .name = record.get<QString>("name", {})};
}

QString PairList::nextFreeName(const NumberedName& name) const {
    std::vector<QString> names;
    for (const MatchedPair& pair : pairs_) names.push_back(pair.name);
    return nextNumberedName(names, QStringLiteral("Pair"), name);
}

bool PairList::add(MatchedPair pair) {
    // The name is left out of the comparison: the same pair under another name is refused, and the
    // present name stays.
    const bool isKnown = std::any_of(pairs_.begin(), pairs_.end(), [&](const MatchedPair& other) {
        return other.exprId == pair.exprId && other.mocapId == pair.mocapId && other.group == pair.group;
    });
    if (isKnown) return false;
    // A changed expression or group replaces the keyframe's pair, and the new one goes to the end
    // of the list.
    std::erase_if(pairs_, [&](const MatchedPair& other) { return other.mocapId == pair.mocapId; });
    pairs_.push_back(std::move(pair));
    notifyListeners();
    return true;
}

void PairList::removeByKey(const QString& key) {
    // The key is copied because the caller may pass a string out of a pair that is about to go. A
    // pair without a group equals no key here.
    const auto isOfGroup = [key](const MatchedPair& pair) { return pair.group == key; };
    if (std::any_of(pairs_.begin(), pairs_.end(), isOfGroup)) removeWhere(isOfGroup);
    else removeWhere([key](const MatchedPair& pair) { return pair.mocapId == key; });
}

void PairList::removeWhere(const std::function<bool(const MatchedPair&)>& test) {
    if (std::erase_if(pairs_, test) > 0) notifyListeners();
}

void PairList::forgetGroup(const QString& groupId) {
    // Copied for the same reason: resetting the group that this refers to would end the string in
    // the middle of the loop.
    const QString id = groupId;
    bool isChanged = false;
    for (MatchedPair& pair : pairs_) {
        if (pair.group != id) continue;
        pair.group.reset();
        isChanged = true;
    }
    if (isChanged) notifyListeners();
}

void PairList::replaceAll(std::vector<MatchedPair> pairs) {
    pairs_ = std::move(pairs);
    notifyListeners();
}

// Null disarms whatever is armed, a group included; the same holds for armGroup().
void PairList::armKeyframe(std::optional<QString> keyframeId) { arm(std::move(keyframeId), std::nullopt); }

void PairList::armGroup(std::optional<QString> groupId) { arm(std::nullopt, std::move(groupId)); }

void PairList::arm(std::optional<QString> keyframeId, std::optional<QString> groupId) {
    if (keyframeId == armedKeyframeId_ && groupId == armedGroupId_) return;
    armedKeyframeId_ = std::move(keyframeId);
    armedGroupId_ = std::move(groupId);
    notifyListeners();
}

Json PairList::toJson(const std::vector<QString>& first) const {
    std::vector<MatchedPair> pairs = pairs_;
    // Sorts by the position in `first`. Keyframes not found there all get its end, and the stable
    // sort leaves them in list order: with first k3, k1, the pairs k1, k2, k3, k4 come out as k3,
    // k1, k2, k4.
    std::ranges::stable_sort(pairs, {}, [&](const MatchedPair& pair) { return std::ranges::find(first, pair.mocapId); });
    Json list = Json::array();
    for (const MatchedPair& pair : pairs) list.push_back(pairToJson(pair));
    return list;
}

void PairList::replaceFromJson(const Json& list, const NumberedName& name) {
    if (!list.is_array()) throwJsonType("a list of pairs", list);
    std::vector<MatchedPair> pairs;
    for (const Json& json : list) pairs.push_back(pairFromJson(json));
    // From here on nothing is left to parse, so a damaged list has thrown before the old pairs go.
    // The new ones must be in place before naming, so that each name given counts for the next.
    pairs_ = std::move(pairs);
    for (MatchedPair& pair : pairs_) {
        if (!pair.name.isEmpty()) continue;
        pair.name = nextFreeName(name);
        pair.group.reset();
    }
    notifyListeners();
}

void PairList::retainExpressions(const OrderedSet<QString>& expressionIds) {
    removeWhere([&](const MatchedPair& pair) { return !expressionIds.contains(pair.exprId); });
}

}  // namespace quillo
