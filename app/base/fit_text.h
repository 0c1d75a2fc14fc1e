#pragma once

#include <QString>

namespace quillo {

/// How well a fit came out, for log lines: "rms=0.125 max=0.500", and with vertices that it left
/// uncovered " uncovered=3(wanted<=1.000)" after it.
QString fitText(double rms, double max, int uncovered, double wanted);

}  // namespace quillo
