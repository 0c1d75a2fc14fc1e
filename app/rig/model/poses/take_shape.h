#pragma once

#include <functional>
#include <memory>

#include "app/document/model/document_state.h"

namespace quillo {

/// What the session does for takeShape().
struct ShapeTaking {
    /// The rig is as the artist has it, on the head as it is turned now, until the last copy of the result is gone.
    /// What `shown` has the artist look at may stay.
    std::function<std::shared_ptr<const void>(const void* shown)> putOthersAside = [](const void*) {
        return std::shared_ptr<const void>();
    };
};

/// Keys take the face in here: a pose, an eye keyframe, an expression, a clip's key. What others add just then, such as
/// a played take or a tracked face, is put aside meanwhile and goes on afterwards. The edit is recorded in here, too.
template <class Take>
auto takeShape(DocumentState& document, const Take& take, const void* shown = nullptr) {
    const auto aside = document.part<ShapeTaking>().putOthersAside(shown);
    return take();
}

}  // namespace quillo
