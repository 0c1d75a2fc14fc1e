/*
 * Gives an ordered map the face of a set: members are the keys of an OrderedMap, and the values
 * are an empty struct. Order, lookup and erasure come from that map, while the set adds the rule
 * that inserting an equal member again changes nothing. The filling constructors and insertAll go
 * through insert, so they follow the same rule. Iteration wraps the map's iterators and shows only
 * the key.
 */
#pragma once

#include <iterator>

#include "app/base/ordered_map.h"

namespace quillo {

/// A set that keeps the order in which its members were first inserted.
template <class T, class Hash = std::hash<T>>
class OrderedSet {
    // The value half of a map entry. Any two are equal, so values can't make two sets differ.
    struct Nothing {
        friend bool operator==(Nothing, Nothing) { return true; }
    };
    using Map = OrderedMap<T, Nothing, Hash>;

public:
    using value_type = T;

    class const_iterator {
    public:
        using iterator_category = std::bidirectional_iterator_tag;
        using value_type = T;
        using difference_type = std::ptrdiff_t;
        using pointer = const T*;
        using reference = const T&;

        const_iterator() = default;
        explicit const_iterator(typename Map::const_iterator it) : it_(it) {}
        // Members are handed out as const, since changing one in place would bypass the map that
        // finds it by its hash.
        reference operator*() const { return it_->first; }
        pointer operator->() const { return &it_->first; }
        const_iterator& operator++() {
            ++it_;
            return *this;
        }
        const_iterator operator++(int) { return const_iterator(it_++); }
        const_iterator& operator--() {
            --it_;
            return *this;
        }
        const_iterator operator--(int) { return const_iterator(it_--); }
        friend bool operator==(const const_iterator&, const const_iterator&) = default;

    private:
        typename Map::const_iterator it_;
    };
    using iterator = const_iterator;

    OrderedSet() = default;
    OrderedSet(std::initializer_list<T> members) : OrderedSet(members.begin(), members.end()) {}
    // `End` may be a sentinel of another type. From 3, 1, 3 the set becomes 3, 1.
    template <std::input_iterator Iterator, class End>
    OrderedSet(Iterator first, End last) {
        for (; first != last; ++first) insert(*first);
    }

    /// False when the member was there already; it then keeps its place.
    bool insert(const T& member) {
        // The map is written only for a new member, so one that is there keeps its place and its
        // stored copy.
        if (contains(member)) return false;
        map_.set(member, {});
        return true;
    }
    template <class Range>
    void insertAll(const Range& members) {
        for (const auto& member : members) insert(member);
    }
    bool erase(const T& member) { return map_.erase(member); }
    template <class Test>
    std::size_t eraseIf(Test test) {
        // The map tests key and value; the wrapper drops the value so that `test` sees the member
        // alone.
        return map_.eraseIf([&](const T& member, Nothing) { return test(member); });
    }
    void clear() { map_.clear(); }

    bool contains(const T& member) const { return map_.contains(member); }
    std::size_t size() const { return map_.size(); }
    bool empty() const { return map_.empty(); }
    // Needs a set that isn't empty, as does back(): neither checks before it dereferences.
    const T& front() const { return *begin(); }
    const T& back() const { return *std::prev(end()); }

    const_iterator begin() const { return const_iterator(map_.begin()); }
    const_iterator end() const { return const_iterator(map_.end()); }

    /// The same members in the same order.
    friend bool operator==(const OrderedSet&, const OrderedSet&) = default;

private:
    Map map_;
};

}  // namespace quillo
