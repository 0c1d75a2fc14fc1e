#pragma once

#include <optional>
#include <vector>

#include "app/base/ordered_map.h"

namespace quillo {

/// What a map lost, or held otherwise, before an edit took things away from it.
template <class Key, class Value>
class ChangedEntries {
public:
    ChangedEntries() = default;
    ChangedEntries(const OrderedMap<Key, Value>& before, const OrderedMap<Key, Value>& after) {
        for (const auto& [key, value] : before)
            if (const Value* now = after.get(key); !now || *now != value)
                entries_.push_back({key, value, now ? std::optional(*now) : std::nullopt});
    }

    /// The map with these entries as they were. Those that were edited since, past the undo history, stay.
    OrderedMap<Key, Value> broughtBackTo(OrderedMap<Key, Value> map) const {
        for (const Entry& entry : entries_) {
            const Value* now = map.get(entry.key);
            if (now ? entry.after == *now : !entry.after) map.set(entry.key, entry.before);
        }
        return map;
    }
    bool empty() const { return entries_.empty(); }

private:
    struct Entry {
        Key key;
        Value before;
        std::optional<Value> after;
    };
    std::vector<Entry> entries_;
};

}  // namespace quillo
