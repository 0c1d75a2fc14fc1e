#pragma once

#include <functional>
#include <initializer_list>
#include <list>
#include <unordered_set>
#include <utility>

namespace quillo {

/// A map that keeps the order in which keys were first inserted. Look-up and erase take constant
/// time; references to entries stay valid until the entry is erased. Erasing a key and inserting it
/// again puts it last; giving a present key a new value leaves it in its place.
template <class Key, class Value, class Hash = std::hash<Key>>
class OrderedMap {
public:
    using Entry = std::pair<const Key, Value>;
    using iterator = typename std::list<Entry>::iterator;
    using const_iterator = typename std::list<Entry>::const_iterator;
    using value_type = Entry;

    OrderedMap() = default;
    OrderedMap(std::initializer_list<Entry> entries) {
        for (const auto& [key, value] : entries) set(key, value);
    }
    OrderedMap(const OrderedMap& other) : entries_(other.entries_) {
        index_.reserve(entries_.size());
        for (auto it = entries_.begin(); it != entries_.end(); ++it) index_.insert(it);
    }
    OrderedMap(OrderedMap&& other) noexcept { swap(other); }
    OrderedMap& operator=(OrderedMap other) noexcept {
        swap(other);
        return *this;
    }

    /// The value of a key, or null.
    Value* get(const Key& key) {
        const auto found = index_.find(key);
        return found == index_.end() ? nullptr : &(*found)->second;
    }
    const Value* get(const Key& key) const { return const_cast<OrderedMap*>(this)->get(key); }

    /// The value of a key, or `fallback`.
    Value valueOr(const Key& key, Value fallback) const {
        const Value* value = get(key);
        return value ? *value : std::move(fallback);
    }
    bool contains(const Key& key) const { return get(key) != nullptr; }

    /// The value of a key, made by default when the key is new.
    Value& operator[](const Key& key) {
        if (Value* value = get(key)) return *value;
        return append(key, Value{});
    }
    Value& set(const Key& key, Value value) {
        if (Value* present = get(key)) return *present = std::move(value);
        return append(key, std::move(value));
    }

    bool erase(const Key& key) {
        const auto found = index_.find(key);
        if (found == index_.end()) return false;
        const iterator entry = *found;
        index_.erase(found);
        entries_.erase(entry);
        return true;
    }
    /// Erases the entries for which `test(key, value)` holds; gives their number.
    template <class Test>
    std::size_t eraseIf(Test test) {
        const std::size_t before = size();
        for (auto it = entries_.begin(); it != entries_.end();) {
            if (test(it->first, it->second)) {
                index_.erase(index_.find(it->first));
                it = entries_.erase(it);
            } else {
                ++it;
            }
        }
        return before - size();
    }
    void clear() {
        index_.clear();
        entries_.clear();
    }

    std::size_t size() const { return entries_.size(); }
    bool empty() const { return entries_.empty(); }

    iterator begin() { return entries_.begin(); }
    iterator end() { return entries_.end(); }
    const_iterator begin() const { return entries_.begin(); }
    const_iterator end() const { return entries_.end(); }

    void swap(OrderedMap& other) noexcept {
        entries_.swap(other.entries_);  // keeps iterators valid
        index_.swap(other.index_);
    }

    /// Equal entries in the same order.
    friend bool operator==(const OrderedMap& a, const OrderedMap& b) { return a.entries_ == b.entries_; }

private:
    struct KeyHash {
        using is_transparent = void;
        std::size_t operator()(const Key& key) const { return Hash{}(key); }
        std::size_t operator()(const iterator& entry) const { return Hash{}(entry->first); }
    };
    struct KeyEqual {
        using is_transparent = void;
        bool operator()(const iterator& a, const iterator& b) const { return a->first == b->first; }
        bool operator()(const Key& a, const iterator& b) const { return a == b->first; }
        bool operator()(const iterator& a, const Key& b) const { return a->first == b; }
    };

    Value& append(const Key& key, Value value) {
        const iterator entry = entries_.emplace(entries_.end(), key, std::move(value));
        try {
            index_.insert(entry);
        } catch (...) {
            entries_.erase(entry);
            throw;
        }
        return entry->second;
    }

    std::list<Entry> entries_;
    std::unordered_set<iterator, KeyHash, KeyEqual> index_;
};

}  // namespace quillo
