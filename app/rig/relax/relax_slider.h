#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "app/base/change_notifier.h"
#include "app/rig/model/live/pose_direction_state.h"
#include "app/rig/model/poses/own_shape.h"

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
    /// How the artist has a layer.
    struct Layer {
        KeptShape shape{};
        std::optional<PoseDirection> direction{};  // of a pose layer that was turned

        bool operator==(const Layer&) const = default;
    };
    using Layers = OrderedMap<int, Layer>;

    std::optional<Layer> present(int layer) const;
    void put(int id, Layer layer) const;
    static Layer relaxed(Layer layer, double amount);
    bool continues(const Layers& layers) const;
    void onEdit();

    EditorContext& session_;
    const std::function<std::vector<int>()> layers_;
    Layers start_;
    double amount_ = 0;
    Layers beforeDrag_;
    bool isMoving_ = false;  // what changes now is the slider's doing
    ListenerScope listeners_;
};

}  // namespace quillo
