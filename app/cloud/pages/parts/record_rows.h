#pragma once

#include <memory>
#include <vector>

#include "app/ui/kit/table.h"

namespace quillo {

/// Gives a table one row for each record. Rows are made when they come into sight, long after the page was described:
/// `entryOf` captures what outlives it.
template <class Record, class EntryOf>
void showRecords(KTable::Props& table, std::vector<Record> records, EntryOf entryOf) {
    const auto shown = std::make_shared<const std::vector<Record>>(std::move(records));
    table.count = int(shown->size());
    table.entry = [shown, entryOf](int index) -> KTableEntry { return entryOf((*shown)[std::size_t(index)]); };
}

/// Those of a list for which `passes` holds.
template <class Record, class Passes>
std::vector<Record> recordsThat(const std::vector<Record>& list, Passes passes) {
    std::vector<Record> found;
    for (const Record& record : list)
        if (passes(record)) found.push_back(record);
    return found;
}

}  // namespace quillo
