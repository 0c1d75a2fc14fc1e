#pragma once

#include <optional>

#include <QHashFunctions>
#include <QString>

#include "app/base/change_notifier.h"
#include "app/base/json_fwd.h"
#include "app/base/ordered_map.h"
#include "app/base/ordered_set.h"

namespace quillo {

/// Layers that the artist keeps together in the editor, whatever group of the layer tree they are in.
/// Tells its listeners once after each operation that changed something.
class LayerGroups : public ChangeNotifier {
public:
    struct Group {
        OrderedSet<int> layerIds;
        std::optional<QString> name;

        friend bool operator==(const Group&, const Group&) = default;
    };
    using Groups = OrderedMap<QString, Group>;

    const Groups& groups() const { return groups_; }
    std::optional<QString> groupOfLayer(int layerId) const;
    std::optional<QString> nameOf(const QString& groupId) const;

    /// An id that no group of the document has: "eg_" and a number.
    QString newGroupId() const;
    /// Makes a group of exactly these layers; they leave their old groups, and groups left empty go.
    void put(const QString& groupId, const OrderedSet<int>& layerIds);
    bool remove(const QString& groupId);
    /// A blank name takes the group's name away.
    void setName(const QString& groupId, const QString& name);

    /// For undo: `restore(saved)` after `const auto saved = layerGroups.groups()`.
    void restore(Groups groups);
    void clear() { restore({}); }

    /// By ascending id.
    Json toJson() const;
    /// Replaces everything. Throws JsonError, and changes nothing, when a group can't be read.
    void replaceFromJson(const Json& list);

private:
    Groups groups_;
    OrderedMap<int, QString> groupOfLayer_;
};

}  // namespace quillo
