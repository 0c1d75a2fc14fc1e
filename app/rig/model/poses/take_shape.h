#pragma once

#include <functional>
#include <memory>

#include "app/document/model/document_state.h"

namespace quillo {

/// What the session does for takeShape().
struct ShapeTaking {
    /// The rig is as the artist has it, on the head as it is turned now, until the last copy of the result is gone.
    std::function<std::shared_ptr<const void>()> putOthersAside = [] { return std::shared_ptr<const void>(); };
};

/// Whatever is kept of the face is taken in here: a pose, an eye keyframe, an expression, a mesh vertex, a joint. What
/// others add just then, such as a played take, a tracked face or a clip, is put aside meanwhile and goes on afterwards.
/// The edit is recorded in here, too.
template <class Take>
auto takeShape(DocumentState& document, const Take& take) {
    const auto aside = document.part<ShapeTaking>().putOthersAside();
    return take();
}

}  // namespace quillo
