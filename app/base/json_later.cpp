/*
 * Calls the functions of a list in turn and gathers their results, in order, as one JSON list.
 */
#include "app/base/json_later.h"

#include "app/base/json.h"

namespace quillo {

Json madeJson(const LateJsonList& list) {
    Json::array_t elements;
    elements.reserve(list.size());
    for (const auto& make : list) elements.push_back(make());
    return elements;
}

}  // namespace quillo
