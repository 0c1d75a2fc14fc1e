#include "app/cloud/pages/parts/table_selection.h"

#include <memory>

namespace quillo {

void TableSelection::offer(KTable::Props& table, std::vector<QString> ids, std::function<void()> changed, const std::set<QString>& fixed) {
    std::set<QString> kept;
    for (std::size_t i = 0; i < ids.size(); ++i) {
        if (!ids_.contains(ids[i])) continue;
        kept.insert(ids[i]);
        table.selected.insert(int(i));
    }
    ids_ = std::move(kept);
    std::set<QString> all(ids.begin(), ids.end());
    for (const QString& id : fixed) table.fixedCount += int(all.erase(id));
    const auto shown = std::make_shared<const std::vector<QString>>(std::move(ids));
    table.onToggle = [this, shown, changed](int index, bool isOn) {
        const QString& id = shown->at(std::size_t(index));
        if (isOn) ids_.insert(id);
        else ids_.erase(id);
        changed();
    };
    table.onSelectAll = [this, all = std::move(all), changed](bool isOn) {
        ids_.clear();
        if (isOn) ids_ = all;
        changed();
    };
}

}  // namespace quillo
