#pragma once

#include <span>

#include <QString>

namespace quillo {

/// "[1, 2, 3]", for log lines.
QString listed(std::span<const int> numbers);

}  // namespace quillo
