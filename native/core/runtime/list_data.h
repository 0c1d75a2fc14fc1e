#pragma once

#include <vector>

namespace Vantor::Core {

// An empty vector may have no data, and the solvers take null for an array that is missing.
template <class Value>
const Value* dataOf(const std::vector<Value>& list) {
    static constexpr Value kNone{};
    return list.empty() ? &kNone : list.data();
}

}  // namespace Vantor::Core
