#pragma once

#include <nlohmann/json_fwd.hpp>

namespace quillo {

/// JSON that keeps the order of keys and tells 1 from 1.0.
using Json = nlohmann::ordered_json;

}  // namespace quillo
