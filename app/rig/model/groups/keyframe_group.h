#pragma once

#include <vector>

#include <QHashFunctions>
#include <QString>

#include "app/base/json_record.h"
#include "app/base/ordered_set.h"

namespace quillo {

/// Mocap keyframes of one expression, to be paired together.
struct KeyframeGroup {
    QString id{};
    QString name{};
    std::vector<QString> members{};  // ids of mocap keyframes

    friend bool operator==(const KeyframeGroup&, const KeyframeGroup&) = default;
};

Json keyframeGroupToJson(const KeyframeGroup& group);
template <>
struct JsonReader<KeyframeGroup> {
    static KeyframeGroup read(const Json& json);
};

/// Puts a group at the end of a list, in place of the one with its id. It keeps members that are
/// keyframes, which leave their old groups. Groups without members go, the new one too.
void putKeyframeGroup(std::vector<KeyframeGroup>& groups, KeyframeGroup group, const OrderedSet<QString>& keyframeIds);

}  // namespace quillo
