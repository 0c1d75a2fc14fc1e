// What several contributors want of a layer, mixed over its own baseline.
#include <algorithm>

#include "native/core/engine/live_engine.h"
#include "native/core/solver_capi/appearance_values.h"
#include "native/core/solver_capi/solver_call.h"

using namespace Vantor::Core;

namespace {

// Calls `change(mixer)`; the answer tells whether there was an engine.
template <class Change>
int32_t changeMixer(LiveEngine* engine, Change&& change) noexcept {
    // A throw inside `change` is answered with 0 as well, like a missing engine. The 1 says only
    // that the change ran through, not that the mixer took the values.
    return callOn(engine, 0, [&](LiveEngine& session) {
        change(session.mixer);
        return 1;
    });
}

}  // namespace

// Deltas are x, y pairs, so the array holds 2 * pointCount floats; Mix_Baseline reads them back in
// the same form.
int32_t Mix_SetBaseline(LiveEngine* engine, int32_t layer, const float* deltas, int32_t pointCount) {
    return changeMixer(engine, [&](ContributorMixer& mixer) { mixer.setBaseline(layer, deltas, pointCount); });
}

int32_t Mix_SetBaselineAppearance(LiveEngine* engine, int32_t layer, float opacity, int32_t visible, int32_t blend,
                                  const int32_t* clipTargets, int32_t clipCount) {
    return changeMixer(engine, [&](ContributorMixer& mixer) {
        // The loose values are packed inside the guarded call, so a throw while the clip list is
        // taken over ends as 0, too.
        mixer.setBaselineAppearance(layer, appearanceFrom(opacity, visible, blend, clipTargets, clipCount));
    });
}

int32_t Mix_SetLayerRegions(LiveEngine* engine, int32_t layer, const int32_t* regions, int32_t count) {
    return changeMixer(engine, [&](ContributorMixer& mixer) { mixer.setLayerRegions(layer, regions, count); });
}

int32_t Mix_SetContributor(LiveEngine* engine, int32_t contributor, int32_t layer, const float* deltas,
                           int32_t pointCount, float weight, const int32_t* regions, int32_t regionCount,
                           int32_t isBase) {
    // Goes past changeMixer because the mixer's own answer is wanted here. A missing engine gives
    // 0.
    return callOn(engine, 0, [&](LiveEngine& session) {
        return session.mixer.setContributor(contributor, layer, deltas, pointCount, weight, regions, regionCount,
                                            isBase != 0);
    });
}

int32_t Mix_SetContributorAppearance(LiveEngine* engine, int32_t contributor, int32_t layer, float weight,
                                     float opacity, int32_t visible, int32_t blend, const int32_t* clipTargets,
                                     int32_t clipCount, int32_t isBase) {
    return callOn(engine, 0, [&](LiveEngine& session) {
        // The weight says how far the layer moves from its baseline: opacity 0 at weight 0.5 over
        // a baseline of 1 mixes to 0.5. A visible of -1 leaves the baseline's value standing.
        return session.mixer.setContributorAppearance(
            contributor, layer, weight, appearanceFrom(opacity, visible, blend, clipTargets, clipCount), isBase != 0);
    });
}

int32_t Mix_RemoveContributor(LiveEngine* engine, int32_t contributor) {
    return changeMixer(engine, [&](ContributorMixer& mixer) { mixer.removeContributor(contributor); });
}

int32_t Mix_RemoveContributorLayer(LiveEngine* engine, int32_t contributor, int32_t layer) {
    return changeMixer(engine, [&](ContributorMixer& mixer) { mixer.removeContributorFromLayer(contributor, layer); });
}

int32_t Mix_RemoveLayer(LiveEngine* engine, int32_t layer) {
    return callOn(engine, 0, [&](LiveEngine& session) {
        // The layer lives in two places: the mixer holds what is asked of it, the frame what
        // Mix_Mix and Mix_MixAppearance stored last. Both must forget it, or the frame would keep
        // the last mix of a removed layer.
        session.mixer.removeLayer(layer);
        session.frame.removeLayer(layer);
        return 1;
    });
}

// Reaches the mixer alone; what earlier mixes stored in the frame isn't touched here, unlike in
// Mix_RemoveLayer.
int32_t Mix_Clear(LiveEngine* engine) {
    return changeMixer(engine, [](ContributorMixer& mixer) { mixer.clear(); });
}

int32_t Mix_Adopt(LiveEngine* engine, int32_t layer) {
    return changeMixer(engine, [&](ContributorMixer& mixer) { mixer.adopt(layer); });
}

// The && gives plain 1 or 0, and keeps a null engine from being read.
int32_t Mix_IsDriven(LiveEngine* engine, int32_t layer) { return engine && engine->mixer.isDriven(layer); }

int32_t Mix_TouchedLayers(LiveEngine* engine, int32_t* layers, int32_t capacity) {
    return engine ? engine->mixer.touchedLayers(layers, capacity) : 0;
}

int32_t Mix_Baseline(LiveEngine* engine, int32_t layer, float* deltas, int32_t pointCapacity) {
    // Looks up without a change to the mixer. The -1 below tells a layer without a baseline from
    // one whose baseline has no points, which gives 0.
    const auto baseline = engine ? engine->mixer.baseline(layer) : std::nullopt;
    if (!baseline) return -1;
    const auto pointCount = static_cast<int32_t>(baseline->size() / 2);
    // Null deltas ask for the size only. The answer is the full count even if less was copied:
    // with 4 points and room for 3, 6 floats are written and 4 is returned, so the caller can come
    // back with more room. A negative capacity copies nothing.
    if (deltas) std::copy_n(baseline->data(), 2 * std::ptrdiff_t(std::clamp(pointCapacity, 0, pointCount)), deltas);
    return pointCount;
}

int32_t Mix_BaselineAppearance(LiveEngine* engine, int32_t layer, float* opacity, int32_t* visible, int32_t* blend,
                               int32_t* clipTargets, int32_t clipCapacity, int32_t* clipCount) {
    const LayerAppearance* appearance = engine ? engine->mixer.baselineAppearance(layer) : nullptr;
    // Without an engine or a baseline the outputs stay as the caller left them, so they count only
    // after a 1.
    if (!appearance) return 0;
    AppearanceOuts{opacity, visible, blend, clipTargets, clipCapacity, clipCount}.write(*appearance);
    return 1;
}

int32_t Mix_Mix(LiveEngine* engine, int32_t layer, float* deltas, int32_t pointCount) {
    return callOn(engine, 0, [&](LiveEngine& session) {
        // The mix is written into the caller's own array, and the frame is then given that same
        // array. The order matters: stored earlier, the frame would get what the array held before
        // the mix.
        const MixResult result = session.mixer.mixDeltas(layer, deltas, pointCount);
        // With nothing to mix, the frame keeps the deltas that it has.
        if (result != MixResult::nothing) session.frame.storeLayerCageDeltas(layer, deltas, pointCount);
        return static_cast<int32_t>(result);
    });
}

int32_t Mix_MixAppearance(LiveEngine* engine, int32_t layer, float* opacity, int32_t* visible, int32_t* blend,
                          int32_t* clipTargets, int32_t clipCapacity, int32_t* clipCount) {
    return callOn(engine, 0, [&](LiveEngine& session) {
        LayerAppearance mixed;
        // Returns before the frame or an output is touched, so a layer without a mix keeps its
        // stored appearance.
        if (!session.mixer.mixAppearance(layer, mixed)) return 0;
        // The frame gets the whole appearance, whatever the caller has room for. So a call with
        // null for all outputs still updates the frame.
        session.frame.storeLayerAppearance(layer, mixed);
        AppearanceOuts{opacity, visible, blend, clipTargets, clipCapacity, clipCount}.write(mixed);
        return 1;
    });
}
