#pragma once

#include <functional>
#include <vector>

#include "app/base/json_fwd.h"

namespace quillo {

/// A JSON list on its way: one function for each element, which owns copies of the records that it needs. So a
/// document is copied quickly where it is edited, and other threads do the rest, several elements at a time.
using LateJsonList = std::vector<std::function<Json()>>;

Json madeJson(const LateJsonList& list);

}  // namespace quillo
