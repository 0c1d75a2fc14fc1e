/*
 * Lets the artist look at layers in a state that they don't keep, and edit them there. A moment
 * records what was kept, what is shown and the shifts between the shapes; looks are written into
 * the document, while a shape is shown by a shift on top of it. show() makes a moment, LookedAt
 * has it put aside and brought back, and end() drops it. Steps of the history go through run(), so
 * that they meet the document as it was when they were made.
 */
#include "app/animation/clips/shown_moment.h"

#include <utility>

#include "app/document/commands/command_stack.h"
#include "app/document/commands/layer_look_command.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/engine/context/looked_at.h"
#include "app/rig/model/point_deltas.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

namespace {

using Looks = LayerMoment::Looks;

std::optional<Looks> looksOf(DocumentState& document, int layer) {
    const LayerLookValues look = lookOfLayer(document, layer);
    if (!look.opacity) return std::nullopt;
    return Looks{.opacity = *look.opacity, .isVisible = *look.visible, .blendMode = *look.blendMode};
}

void setLooks(DocumentState& document, int layer, const Looks& looks) {
    if (looksOf(document, layer) != looks)
        setLayerLook(document, layer,
                     {.visible = looks.isVisible, .opacity = looks.opacity, .blendMode = looks.blendMode});
}

/// What was edited since the layer was like `from`, on top of `to`.
Looks carried(const Looks& present, const Looks& from, const Looks& to) {
    // With 0.5 shown and 1 kept, a present 0.5 becomes 1, while a present 0.7 was edited meanwhile
    // and stays 0.7.
    const auto carry = [&](auto Looks::*look) { return present.*look == from.*look ? to.*look : present.*look; };
    return {.opacity = carry(&Looks::opacity),
            .isVisible = carry(&Looks::isVisible),
            .blendMode = carry(&Looks::blendMode)};
}

/// So that the layer, which is kept like this, is seen in that shape.
ShownShifts::Shift shiftTo(const std::vector<QPointF>& seen, const KeptShape& kept) {
    // The shift takes the departure away and makes up the rest in `own`. Seen 8 with own 1 and
    // departure 2 gives shifts of 7 and -2, and 1 + 2 + 7 - 2 = 8.
    const std::vector<QPointF>& departure = kept.departure.residual;
    return {.cage = kept.cage,
            .own = sumOf(seen, kept.own, -1),
            .departure = sumOf(std::vector<QPointF>(departure.size()), departure, -1)};
}

/// Another cage that was drawn in the place of the first begins anew.
bool isOfSameCage(const KeptShape& a, const KeptShape& b) { return a.cage == b.cage && a.own.size() == b.own.size(); }

}  // namespace

/// What was edited at the moment is in the key, and the layers are kept as before.
class ShownMoment::TakeCommand final : public DocumentCommand {
public:
    TakeCommand(ShownMoment& shown, OrderedSet<int> layers) : shown_(shown), layers_(std::move(layers)) {}

    void apply() override {
        // The moment is read when the step is first applied, not when the command is made. A redo
        // goes straight to set() with what was stored then.
        if (!std::exchange(hasApplied_, true)) {
            before_.moment = after_.moment = shown_.now_;
            if (before_.moment) take();
        }
        set(after_);
    }
    void undo() override { set(before_); }

private:
    struct State {
        MomentPtr moment;
        KeptShapes shapes;
    };

    void take() {
        DocumentState& document = shown_.session_.document;
        const auto taken = std::make_shared<Moment>(*before_.moment);
        for (const int id : layers_) {
            Layer* const layer = taken->layers.get(id);
            const std::optional<KeptShape> present = keptShapeOf(document, id);
            // Passes over layers that the moment doesn't have, or whose cage is gone or another
            // one since; undo and redo then leave their shapes alone.
            if (!layer || !present || !isOfSameCage(*present, layer->shape)) continue;
            layer->shown = looksOf(document, id).value_or(layer->shown);
            if (!document.part<PoseBindings>().isBound(id)) layer->shape = aloneShapeOf(std::move(layer->shape));
            // The layer goes back to its shape in the moment while the shift grows by what was
            // edited, so the view stays. Kept at 3, edited to 7 and seen at 12, the shift goes
            // from 5 to 9.
            taken->shifts.set(id, shiftTo(shapeInMoment(document, id, *present), layer->shape));
            before_.shapes.set(id, *present);
            after_.shapes.set(id, layer->shape);
        }
        after_.moment = taken;
    }
    void set(const State& state) {
        DocumentState& document = shown_.session_.document;
        for (const auto& [id, shape] : state.shapes) setKeptShape(document, id, shape);
        // now_ has to change before the shifts do: the listener in the constructor copies the
        // shifts into now_, and the former moment must keep its own.
        shown_.now_ = state.moment;
        showShifts(document, state.moment ? state.moment->shifts : ShownShifts::Layers());
    }

    ShownMoment& shown_;
    const OrderedSet<int> layers_;
    State before_, after_;
    bool hasApplied_ = false;
};

ShownMoment::ShownMoment(EditorContext& session)
    : session_(session),
      lookedAt_(session.part<LookedAt>()),
      shifted_(session.document.part<ShownShifts>().listen([this] {
          if (now_) now_->shifts = session_.document.part<ShownShifts>().layers();
      })) {
    session.commands.setShownMeanwhile(this);
}

ShownMoment::~ShownMoment() { session_.commands.setShownMeanwhile(nullptr); }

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

void ShownMoment::show(const OrderedSet<int>& layers, const std::function<void(int, LayerMoment&)>& change) {
    DocumentState& document = session_.document;
    const auto moment = std::make_shared<Moment>(Moment{.look = look_, .layers = {}, .shifts = {}});
    for (const auto& [id, shape] : keptShapes(document)) {
        const std::optional<Looks> present = looksOf(document, id);
        if (!present || layerAs<PoseLayerNode>(document.layers.layerNodeById(id))) continue;
        const Layer* const before = now_ ? now_->layers.get(id) : nullptr;
        // Looks that the former moment put there must not become the kept ones, so they are taken
        // out first and edits stay in.
        const Looks kept = before ? carried(*present, before->shown, before->kept) : *present;
        const std::vector<QPointF> whole = wholeShapeOf(shape);
        LayerMoment wanted{whole, kept};
        // A layer that isn't asked for is recorded too, with nothing changed, so that what the
        // former moment showed comes off it.
        if (layers.contains(id)) change(id, wanted);
        if (wanted.shape != whole) moment->shifts.set(id, shiftTo(wanted.shape, shape));
        setLooks(document, id, wanted.looks);
        moment->layers.set(id, {kept, wanted.looks, shape});
    }
    now_ = moment;
    showShifts(document, moment->shifts);
    lookAt(moment);
    session_.liveRig.pushEditNow();
}

std::unique_ptr<DocumentCommand> ShownMoment::take(OrderedSet<int> layers) {
    return std::make_unique<TakeCommand>(*this, std::move(layers));
}

void ShownMoment::switchTo(MomentPtr moment) {
    DocumentState& document = session_.document;
    const auto carry = [&](const MomentPtr& moment, Looks Layer::*from, Looks Layer::*to) {
        if (!moment) return;
        for (const auto& [id, layer] : moment->layers)
            if (const auto present = looksOf(document, id))
                setLooks(document, id, carried(*present, layer.*from, layer.*to));
    };
    // The old moment comes off before the new one goes on. Looks that were edited survive both
    // passes, since carried() replaces just the values that still match.
    carry(now_, &Layer::shown, &Layer::kept);
    now_ = std::move(moment);
    carry(now_, &Layer::kept, &Layer::shown);
    showShifts(document, now_ ? now_->shifts : ShownShifts::Layers());
}

// ---- Given back ----

void ShownMoment::putAside() {
    aside_ = now_;
    layersAside_.clear();
    if (!now_) return;
    for (const auto& [id, layer] : now_->layers)
        if (const auto present = looksOf(session_.document, id))
            layersAside_.set(id, {*present, *present, keptShapeOf(session_.document, id).value_or(KeptShape())});
    switchTo(nullptr);
    // Now `kept` is the look without the moment and `shown` the one with it, edits included.
    // bringBack() compares with `kept`, so a change made while the moment was aside stays.
    for (auto& [id, layer] : layersAside_) layer.kept = looksOf(session_.document, id).value_or(layer.kept);
    session_.liveRig.pushEditNow();
}

void ShownMoment::bringBack() {
    if (!aside_) return;
    now_ = onOtherKeys(std::exchange(aside_, nullptr));
    for (const auto& [id, layer] : layersAside_)
        if (const auto present = looksOf(session_.document, id))
            setLooks(session_.document, id, carried(*present, layer.kept, layer.shown));
    showShifts(session_.document, now_->shifts);
    session_.liveRig.pushEditNow();
}

/// What another key has taken meanwhile is below the moment from now on, and comes back with no key of the clip.
ShownMoment::MomentPtr ShownMoment::onOtherKeys(const MomentPtr& moment) const {
    // Copied at the first change, because a command may hold the same moment for its undo.
    std::shared_ptr<Moment> changed;
    for (const auto& [id, aside] : layersAside_) {
        const KeptShape &before = moment->layers.get(id)->shape, &edited = aside.shape;
        std::optional<KeptShape> present = keptShapeOf(session_.document, id);
        if (!present || present == edited || !isOfSameCage(*present, before)) continue;
        if (!changed) changed = std::make_shared<Moment>(*moment);
        // What was edited at the moment has gone into a keyframe of head or eyes; an expression has a copy.
        const bool isCopied = present->own != edited.own && present->eyes != EyeStance::posed;
        // Aims at the shape that was seen, but starts from the present one. Seen 8 over a former
        // 0, with 3 there now, makes a shift of 5.
        if (const ShownShifts::Shift* const shift = moment->shifts.get(id))
            changed->shifts.set(
                id, shiftTo(sumOf(sumOf(wholeShapeOf(isCopied ? edited : before), shift->own), shift->departure),
                            *present));
        // Takes the edit made at the moment out of the record: 0 before, 2 edited and 5 now
        // records 3, the shape that a later take() gives back to the layer.
        if (isCopied)
            present->own = sumOf(std::move(present->own), sumOf(wholeShapeOf(edited), wholeShapeOf(before), -1), -1);
        changed->layers.get(id)->shape = std::move(*present);
    }
    return changed ? changed : moment;
}

void ShownMoment::end() { lookedAt_.end(this); }

void ShownMoment::reset() {
    now_.reset();
    aside_.reset();
    showShifts(session_.document, {});
    // Moments carry the number of their look, so from here on goOn() treats steps with an older
    // moment as made in another look.
    ++look_;
}

// ---- The history ----

void ShownMoment::run(const State& state, const std::function<void()>& step) {
    // Also holds when the step was made at no moment and none is shown now.
    if (state == now_) return step();
    const MomentPtr before = now_, madeWith = std::static_pointer_cast<const Moment>(state);
    Shapes seen;
    // Has to be read before the step, which may change the kept shapes that the shifts build on.
    if (before)
        for (const auto& [id, shift] : before->shifts)
            if (const auto shape = keptShapeOf(session_.document, id))
                seen.set(id, shapeInMoment(session_.document, id, *shape));
    switchTo(madeWith);
    try {
        step();
    } catch (...) {
        goOn(before, madeWith, seen);
        throw;
    }
    goOn(before, madeWith, seen);
}

/// The artist goes on looking at these shapes when the step was made at it.
void ShownMoment::goOn(const MomentPtr& before, const MomentPtr& madeWith, const Shapes& seen) {
    switchTo(nullptr);
    session_.liveRig.pushEditNow();
    if (!before) return;
    // The step was made outside of this look, so its result is shown without the moment.
    if (!madeWith || madeWith->look != look_) {
        end();
        return;
    }
    const auto moment = std::make_shared<Moment>(*before);
    for (auto& [id, layer] : moment->layers) {
        const Looks present = looksOf(session_.document, id).value_or(layer.kept);
        // Where the moment had left the looks alone, the shown ones follow the step; otherwise
        // they stay and just the kept ones are new.
        if (layer.shown == layer.kept) layer.shown = present;
        layer.kept = present;
        // A cage that has come back is seen as it was then.
        const std::optional<KeptShape> shape = keptShapeOf(session_.document, id);
        const Layer* const then = madeWith->layers.get(id);
        if (!shape || !then || shape->cage == layer.shape.cage || shape->cage != then->shape.cage) continue;
        layer.shape = then->shape;
        if (const ShownShifts::Shift* const shift = madeWith->shifts.get(id)) moment->shifts.set(id, *shift);
    }
    // The shifts are made anew from the shapes seen before: with 0 seen and 3 kept after the step,
    // the shift is -3 and the view stays at 0.
    for (const auto& [id, shape] : seen)
        if (const auto kept = keptShapeOf(session_.document, id)) moment->shifts.set(id, shiftTo(shape, *kept));
    switchTo(moment);
    lookAt(moment);
    session_.liveRig.pushEditNow();
}

}  // namespace quillo
