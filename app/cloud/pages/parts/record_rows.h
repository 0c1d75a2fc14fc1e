#pragma once

#include <memory>
#include <vector>

#include "app/ui/kit/table.h"

namespace quillo {

/// A list as it was loaded: pages that are described again and again share it.
template <class Record>
using RecordList = std::shared_ptr<const std::vector<Record>>;

/// Gives a table one row for each record. Rows are made when they come into sight, long after the page was described:
/// `entryOf` captures what outlives it.
template <class Record, class EntryOf>
void showRecords(KTable::Props& table, RecordList<Record> shown, EntryOf entryOf) {
    table.count = int(shown->size());
    table.entry = [shown = std::move(shown), entryOf](int index) -> KTableEntry {
        return entryOf((*shown)[std::size_t(index)]);
    };
}
template <class Record, class EntryOf>
void showRecords(KTable::Props& table, std::vector<Record> records, EntryOf entryOf) {
    showRecords(table, std::make_shared<const std::vector<Record>>(std::move(records)), std::move(entryOf));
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
