#pragma once

#include <vector>

#include <QPointF>

#include "app/base/layer_enums.h"
#include "app/base/ordered_map.h"
#include "app/base/ordered_set.h"
#include "app/base/signal.h"
#include "app/document/commands/document_command.h"
#include "app/document/commands/shown_meanwhile.h"
#include "app/engine/context/editor_part.h"
#include "app/rig/model/poses/own_shape.h"

namespace quillo {

class LookedAt;
struct EditorContext;

/// A layer with a cage, as far as a clip changes it.
struct LayerMoment {
    struct Looks {
        double opacity = 1;
        bool isVisible = true;
        LayerBlendMode blendMode = LayerBlendMode::normal;

        bool operator==(const Looks&) const = default;
    };
    std::vector<QPointF> shape{};  // with all that is sculpted on the layer
    Looks looks{};
};

/// The moment of a clip, or a captured face, that the layers show in place of how the artist has them:
/// `session.part<ShownMoment>()`. What is edited meanwhile stays when it ends, unless a key has taken it.
///
/// Shapes are shown on top of what is kept (ShownShifts). Looks go through the document, as the panels show them.
class ShownMoment final : public EditorPart, public ShownMeanwhile {
public:
    explicit ShownMoment(EditorContext& session);
    ~ShownMoment();

    /// Gives these layers what change() makes of how the artist has them; all others are as the artist has them.
    void show(const OrderedSet<int>& layers, const std::function<void(int layer, LayerMoment&)>& change);
    /// Part of the step by which a key takes these layers as they are.
    std::unique_ptr<DocumentCommand> take(OrderedSet<int> layers);

    /// The layers are as the artist has them again.
    void end();
    /// So they are: whoever showed the moment has ended it, the artist has left, or the history went back to before it.
    Signal<> ended;

    void reset() override;

    // ShownMeanwhile
    State state() const override { return now_; }
    void run(const State& state, const std::function<void()>& step) override;

private:
    struct Layer {
        LayerMoment::Looks kept;  // as the artist has it
        LayerMoment::Looks shown;
        KeptShape shape;  // before it was looked at, or since another key took it
    };
    struct Moment {
        int look = 0;
        OrderedMap<int, Layer> layers;
        mutable ShownShifts::Layers shifts;  // as they are shown now, or were last: a joint turns them
    };
    using MomentPtr = std::shared_ptr<const Moment>;
    using Shapes = OrderedMap<int, std::vector<QPointF>>;
    class TakeCommand;

    void lookAt(MomentPtr moment);
    void putAside();
    void bringBack();
    MomentPtr onOtherKeys(const MomentPtr& moment) const;
    void switchTo(MomentPtr moment);
    void goOn(const MomentPtr& before, const MomentPtr& madeWith, const Shapes& seen);

    EditorContext& session_;
    LookedAt& lookedAt_;
    const Subscription shifted_;
    MomentPtr now_;
    MomentPtr aside_;
    OrderedMap<int, Layer> layersAside_;  // as they were given back, and as they were shown
    int look_ = 0;  // rises when the artist has looked enough
};

}  // namespace quillo
