/*
 * Carries ticks over from one description of a table to the next by matching ids to the new rows,
 * and gives the table callbacks that change the set.
 */
#include "app/cloud/pages/parts/table_selection.h"

#include <memory>

namespace quillo {

void TableSelection::offer(KTable::Props& table, std::vector<QString> ids, std::function<void()> changed,
                           const std::set<QString>& fixed) {
    std::set<QString> kept;
    for (std::size_t i = 0; i < ids.size(); ++i) {
        if (fixed.contains(ids[i])) ++table.fixedCount;
        if (!ids_.contains(ids[i])) continue;
        kept.insert(ids[i]);
        table.selected.insert(int(i));
    }
    // Ticked ids that have no row this time are dropped here.
    ids_ = std::move(kept);
    // Both callbacks outlive this call, so they share the list in which their row index counts.
    const auto shown = std::make_shared<const std::vector<QString>>(std::move(ids));
    table.onToggle = [this, shown, changed](int index, bool isOn) {
        const QString& id = shown->at(std::size_t(index));
        if (isOn) ids_.insert(id);
        else ids_.erase(id);
        changed();
    };
    table.onSelectAll = [this, shown, fixed, changed](bool isOn) {
        ids_.clear();
        for (const QString& id : *shown)
            if (isOn && !fixed.contains(id)) ids_.insert(id);
        changed();
    };
}

}  // namespace quillo
