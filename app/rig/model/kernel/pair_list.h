#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QString>

#include "app/base/change_notifier.h"
#include "app/base/json_fwd.h"
#include "app/base/ordered_set.h"
#include "app/rig/model/common/numbered_name.h"

namespace quillo {

/// A captured face and the expression that the rig is to show for it.
struct MatchedPair {
    QString mocapId{};  // the mocap keyframe
    QString exprId{};
    std::optional<QString> group{};  // the keyframe group that it was made from
    QString name{};

    friend bool operator==(const MatchedPair&, const MatchedPair&) = default;
};

Json pairToJson(const MatchedPair& pair);
/// Throws JsonError for a missing id.
MatchedPair pairFromJson(const Json& json);

/// What the expression kernel is trained from, and what the next pair would be made of. Tells its
/// listeners once after each operation that changed something.
class PairList : public ChangeNotifier {
public:
    /// In the order of their making; a mocap keyframe is in one pair at most.
    const std::vector<MatchedPair>& pairs() const { return pairs_; }
    QString nextFreeName(const NumberedName& name) const;

    /// Takes the place of the keyframe's present pair. False when that same pair is there already.
    bool add(MatchedPair pair);
    /// Removes the pairs of a keyframe group or, when no pair has that group, of a mocap keyframe.
    void removeByKey(const QString& key);
    void removeWhere(const std::function<bool(const MatchedPair&)>& test);
    /// The pairs made from a group stay, on their own.
    void forgetGroup(const QString& groupId);
    void replaceAll(std::vector<MatchedPair> pairs);

    /// The mocap keyframe or the keyframe group chosen for the next pair; choosing one lets the other go.
    const std::optional<QString>& armedKeyframeId() const { return armedKeyframeId_; }
    const std::optional<QString>& armedGroupId() const { return armedGroupId_; }
    void armKeyframe(std::optional<QString> keyframeId);
    void armGroup(std::optional<QString> groupId);

    /// The pairs of the mocap keyframes `first` come before the others, in that order.
    Json toJson(const std::vector<QString>& first = {}) const;
    /// Replaces every pair; those without a name get one, and leave their group. Throws JsonError, and
    /// changes nothing, when one can't be read.
    void replaceFromJson(const Json& list, const NumberedName& name);
    /// For a document just loaded: drops pairs whose expression is gone.
    void retainExpressions(const OrderedSet<QString>& expressionIds);

private:
    void arm(std::optional<QString> keyframeId, std::optional<QString> groupId);

    std::vector<MatchedPair> pairs_;
    std::optional<QString> armedKeyframeId_;
    std::optional<QString> armedGroupId_;
};

}  // namespace quillo
