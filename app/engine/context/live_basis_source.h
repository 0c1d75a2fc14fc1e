#pragma once

#include <vector>

#include "app/base/change_notifier.h"
#include "app/base/task.h"

namespace quillo {

/// The deformation bases that the session's engine holds, as the live rig needs them.
class LiveBasisSource {
public:
    virtual ~LiveBasisSource() = default;

    /// Rises whenever a basis came, changed or went.
    virtual const ValueNotifier<int>& basisRevision() const = 0;
    /// Brings the basis of a layer with one cage up to date; false when there is none afterwards.
    virtual Task<bool> ensureBasis(int layer) = 0;
    /// The layers whose basis fits their one cage as it is now.
    virtual std::vector<int> layersWithBasis() const = 0;
};

}  // namespace quillo
