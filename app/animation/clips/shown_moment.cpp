#include "app/animation/clips/shown_moment.h"

#include <algorithm>
#include <utility>

#include "app/document/commands/command_stack.h"
#include "app/document/commands/layer_look_command.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/engine/context/looked_at.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/authored_offsets.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/relax/layer_shapes.h"

namespace quillo {

namespace {

std::optional<LayerMoment> momentOf(DocumentState& document, int layer) {
    std::optional<std::vector<QPointF>> shape = ownShapeOf(document, layer);
    const LayerLookValues look = lookOfLayer(document, layer);
    if (!shape || !look.opacity) return std::nullopt;
    return LayerMoment{
        .shape = std::move(*shape),
        .isShaped = !document.part<PoseBindings>().isBound(layer) || document.part<AuthoredOffsets>().find(layer),
        .departure = document.part<PoseLayerRegistry>().departureOf(layer),
        .opacity = *look.opacity,
        .isVisible = *look.visible,
        .blendMode = *look.blendMode};
}

void setMoment(DocumentState& document, int layer, LayerMoment moment) {
    const std::optional<LayerMoment> present = momentOf(document, layer);
    if (!present || *present == moment) return;
    if (present->departure != moment.departure)
        document.part<PoseLayerRegistry>().setDeparture(layer, moment.departure);
    if (present->shape != moment.shape) setOwnShape(document, layer, std::move(moment.shape));
    if (!moment.isShaped) document.part<AuthoredOffsets>().remove(layer);
    setLayerLook(document, layer,
                 {.visible = moment.isVisible, .opacity = moment.opacity, .blendMode = moment.blendMode});
}

template <class T>
T unlessEdited(const T& present, const T& from, const T& to) {
    return present == from ? to : present;
}

/// An empty list is one of zeros; one that doesn't fit the others is left alone.
std::vector<QPointF> carried(std::vector<QPointF> present, const std::vector<QPointF>& from,
                             const std::vector<QPointF>& to) {
    if (from == to) return present;
    if (present == from) return to;
    const std::size_t count = std::max({present.size(), from.size(), to.size()});
    const auto fits = [&](const std::vector<QPointF>& list) { return list.empty() || list.size() == count; };
    if (!fits(present) || !fits(from) || !fits(to)) return present;
    const auto at = [](const std::vector<QPointF>& list, std::size_t i) { return list.empty() ? QPointF() : list[i]; };
    std::vector<QPointF> carried(count);
    for (std::size_t i = 0; i < count; ++i)
        carried[i] = at(present, i) == at(from, i) ? at(to, i) : at(present, i) + (at(to, i) - at(from, i));
    return carried;
}

/// What was edited since the layer was like `from`, on top of `to`.
LayerMoment carried(const LayerMoment& present, const LayerMoment& from, const LayerMoment& to) {
    const auto& [baseBlend, residual] = present.departure;
    return {.shape = carried(present.shape, from.shape, to.shape),
            .isShaped = to.isShaped || present.shape != from.shape,
            .departure = {.baseBlend = unlessEdited(baseBlend, from.departure.baseBlend, to.departure.baseBlend),
                          .residual = carried(residual, from.departure.residual, to.departure.residual)},
            .opacity = unlessEdited(present.opacity, from.opacity, to.opacity),
            .isVisible = unlessEdited(present.isVisible, from.isVisible, to.isVisible),
            .blendMode = unlessEdited(present.blendMode, from.blendMode, to.blendMode)};
}

}  // namespace

class ShownMoment::TakeCommand final : public DocumentCommand {
public:
    TakeCommand(ShownMoment& shown, OrderedSet<int> layers) : shown_(shown), layers_(std::move(layers)) {}

    void apply() override {
        if (!std::exchange(hasApplied_, true)) {
            before_ = after_ = shown_.now_;
            if (before_) after_ = taken();
        }
        shown_.now_ = after_;
    }
    void undo() override { shown_.now_ = before_; }

private:
    MomentPtr taken() const {
        const auto taken = std::make_shared<Moment>(*before_);
        for (const int id : layers_)
            if (const auto present = momentOf(shown_.session_.document, id); present && taken->layers.contains(id))
                taken->layers[id].shown = *present;
        return taken;
    }

    ShownMoment& shown_;
    const OrderedSet<int> layers_;
    MomentPtr before_, after_;
    bool hasApplied_ = false;
};

ShownMoment::ShownMoment(EditorContext& session) : session_(session), lookedAt_(session.part<LookedAt>()) {
    session.commands.setShownMeanwhile(this);
}

ShownMoment::~ShownMoment() { session_.commands.setShownMeanwhile(nullptr); }

/// All layers as they are, and as the artist has them.
std::shared_ptr<ShownMoment::Moment> ShownMoment::begin() const {
    const auto moment = std::make_shared<Moment>(Moment{.look = look_, .layers = {}});
    for (const Cage* cage : session_.document.part<MeshStore>().cagesByLayer()) {
        const int id = cage->layerId();
        const std::optional<LayerMoment> present = momentOf(session_.document, id);
        if (!present || layerAs<PoseLayerNode>(session_.document.layers.layerNodeById(id))) continue;
        const Layer* const before = now_ ? now_->layers.get(id) : nullptr;
        moment->layers.set(id, {before ? carried(*present, before->shown, before->kept) : *present, *present});
    }
    return moment;
}

void ShownMoment::lookAt(MomentPtr moment) {
    now_ = std::move(moment);
    aside_.reset();
    lookedAt_.begin(this, {.show = [this] { bringBack(); },
                           .giveBack = [this] { putAside(); },
                           .onEnd =
                               [this] {
                                   reset();
                                   ended.notify();
                               }});
}

void ShownMoment::rest() { lookAt(now_ ? now_ : begin()); }

void ShownMoment::show(const OrderedSet<int>& layers, const std::function<void(int, LayerMoment&)>& change) {
    const auto moment = begin();
    for (auto& [id, layer] : moment->layers) {
        LayerMoment wanted = layer.kept;
        if (layers.contains(id)) change(id, wanted);
        setMoment(session_.document, id, std::move(wanted));
        layer.shown = momentOf(session_.document, id).value_or(layer.shown);
    }
    lookAt(moment);
    session_.liveRig.pushEditNow();
}

std::unique_ptr<DocumentCommand> ShownMoment::take(OrderedSet<int> layers) {
    return std::make_unique<TakeCommand>(*this, std::move(layers));
}

void ShownMoment::switchTo(MomentPtr moment) {
    const auto carry = [this](const MomentPtr& moment, LayerMoment Layer::*from, LayerMoment Layer::*to) {
        if (!moment) return;
        for (const auto& [id, layer] : moment->layers)
            if (const auto present = momentOf(session_.document, id))
                setMoment(session_.document, id, carried(*present, layer.*from, layer.*to));
    };
    carry(now_, &Layer::shown, &Layer::kept);
    now_ = std::move(moment);
    carry(now_, &Layer::kept, &Layer::shown);
}

// ---- Given back ----

void ShownMoment::putAside() {
    aside_ = now_;
    layersAside_.clear();
    if (!now_) return;
    for (const auto& [id, layer] : now_->layers)
        if (const auto present = momentOf(session_.document, id)) layersAside_.set(id, {*present, *present});
    switchTo(nullptr);
    for (auto& [id, layer] : layersAside_) layer.kept = momentOf(session_.document, id).value_or(layer.kept);
    session_.liveRig.pushEditNow();
}

void ShownMoment::bringBack() {
    if (!aside_) return;
    now_ = std::exchange(aside_, nullptr);
    for (const auto& [id, layer] : layersAside_)
        if (const auto present = momentOf(session_.document, id))
            setMoment(session_.document, id, carried(*present, layer.kept, layer.shown));
    session_.liveRig.pushEditNow();
}

void ShownMoment::end() { lookedAt_.end(this); }

void ShownMoment::reset() {
    now_.reset();
    aside_.reset();
    ++look_;
}

// ---- The history ----

void ShownMoment::run(const State& state, const std::function<void()>& step) {
    if (state == now_) return step();
    const MomentPtr before = now_, madeWith = std::static_pointer_cast<const Moment>(state);
    switchTo(madeWith);
    try {
        step();
    } catch (...) {
        goOn(before, madeWith);
        throw;
    }
    goOn(before, madeWith);
}

/// The artist goes on looking when the step was made at it.
void ShownMoment::goOn(const MomentPtr& before, const MomentPtr& madeWith) {
    switchTo(nullptr);
    session_.liveRig.pushEditNow();
    if (!before) return;
    if (!madeWith || madeWith->look != look_) {
        end();
        return;
    }
    OrderedSet<int> moved;
    for (const auto& [id, layer] : before->layers)
        if (layer.shown != layer.kept) moved.insert(id);
    show(moved, [&](int id, LayerMoment& layer) { layer = before->layers.get(id)->shown; });
}

}  // namespace quillo
