#pragma once

#include <functional>
#include <set>

#include "app/ui/kit/table.h"

namespace quillo {

/// The entries of a table that are ticked, by what they stand for: they stay ticked through refreshes. What is no
/// longer in the table, or filtered away, is no longer ticked.
class TableSelection {
public:
    /// Puts boxes before the entries, whose ids stand in their order; `fixed` ones have none.
    void offer(KTable::Props& table, std::vector<QString> ids, std::function<void()> changed,
               const std::set<QString>& fixed = {});
    bool contains(const QString& id) const { return ids_.contains(id); }

private:
    std::set<QString> ids_;
};

}  // namespace quillo
