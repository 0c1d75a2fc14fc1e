#pragma once

#include <vector>

namespace quillo {

struct TrainedKernel;

/// Leaves a kernel at most so many regions. Those that move most stay; each of the others joins the one that looks at the
/// most like points of a face. Gives those that stayed, by their numbers before; empty when all did.
std::vector<int> mergeRegions(TrainedKernel& kernel, int most);

}  // namespace quillo
