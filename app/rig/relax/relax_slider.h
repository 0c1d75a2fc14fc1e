#pragma once

#include <functional>
#include <vector>

#include "app/base/change_notifier.h"
#include "app/rig/relax/layer_shapes.h"

namespace quillo {

struct EditorContext;

/// Takes some layers from how they stand (0) to their rest (1), pose layers also back to the front. Each drag is one
/// undo step. The next one goes on from where the first began, until something else is edited: then the present shape
/// is the new beginning, and the slider is at 0.
class RelaxSlider : public ChangeNotifier {
public:
    /// `layers` are asked for at the beginning of each drag; those without a cage take no part.
    RelaxSlider(EditorContext& session, std::function<std::vector<int>()> layers);

    double amount() const { return amount_; }

    void begin();
    void set(double amount);
    void end();
    /// The present shape is the new beginning.
    void reset();

private:
    bool continues(const LayerStances& layers) const;
    void onEdit();

    EditorContext& session_;
    const std::function<std::vector<int>()> layers_;
    LayerStances start_;
    double amount_ = 0;
    LayerStances beforeDrag_;
    bool isMoving_ = false;  // what changes now is the slider's doing
    ListenerScope listeners_;
};

}  // namespace quillo
