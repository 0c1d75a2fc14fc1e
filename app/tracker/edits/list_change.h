/*
 * Finds the one stretch in which two versions of a list differ, and puts it into a list or takes
 * it out again later. The constructor trims the common start and the common end; apply() and
 * undo() then make the same replacement in opposite directions, so only the differing elements are
 * stored.
 */
#pragma once

#include <algorithm>
#include <vector>

namespace quillo {

/// How a list became another: between its unchanged ends, some elements took the place of others.
template <class T>
class ListChange {
public:
    ListChange(const std::vector<T>& before, const std::vector<T>& after) {
        const auto [leftEnd, newLeftEnd] = std::mismatch(before.begin(), before.end(), after.begin(), after.end());
        // The search from the back stops at leftEnd, so that no element counts for both ends: [a,
        // a] to [a] gives start 1, one a removed, none added.
        const auto [rightEnd, newRightEnd] = std::mismatch(before.rbegin(), std::make_reverse_iterator(leftEnd),
                                                           after.rbegin(), std::make_reverse_iterator(newLeftEnd));
        start_ = std::size_t(leftEnd - before.begin());
        removed_.assign(leftEnd, rightEnd.base());
        added_.assign(newLeftEnd, newRightEnd.base());
    }

    bool isEmpty() const { return removed_.empty() && added_.empty(); }
    void apply(std::vector<T>& list) const { replace(list, removed_.size(), added_); }
    void undo(std::vector<T>& list) const { replace(list, added_.size(), removed_); }

private:
    /// The list may have grown or shrunk since.
    void replace(std::vector<T>& list, std::size_t count, const std::vector<T>& by) const {
        // With a start past the end the elements are appended; a count that reaches past the end
        // is cut.
        const auto first = list.begin() + std::ptrdiff_t(std::min(start_, list.size()));
        const auto last = first + std::min<std::ptrdiff_t>(std::ptrdiff_t(count), list.end() - first);
        list.insert(list.erase(first, last), by.begin(), by.end());
    }

    std::size_t start_ = 0;
    std::vector<T> removed_;
    std::vector<T> added_;
};

}  // namespace quillo
