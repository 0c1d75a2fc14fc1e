/*
 * Gives the target document its relief and offers the controls for it: extra visibility states,
 * the quality tiers and the bake actions. The choice of quality is worked out anew from
 * chosenEncoder() whenever it is needed, and only the artist's last pick is kept, in picked_. A
 * tap on a tier either picks it or starts its download. Baking or attaching goes through the bake
 * engine, and lighting is switched on once that is done. The bake and download coroutines can
 * outlast the panel, so guard_ goes along with them.
 */
#include "app/stage/panels/light/preparation_panel.h"

#include <algorithm>
#include <cmath>

#include "app/base/when_done.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/stage/model/depth/depth_store.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

/// Light shows at once on a document that just got its relief.
void switchLightOn(StageService& stage) {
    // The whole lighting is read, changed in two switches and written back, so the lights and the
    // mix keep what the artist set.
    StageLighting lighting = stage.lighting();
    lighting.enabled = lighting.depthEnabled = true;
    stage.setLighting(lighting);
}

// A model file on disk does not count when its encoder is not offered.
bool isDownloaded(DepthEncoder encoder) { return isOffered(encoder) && !findDepthModelFile(encoder).isEmpty(); }

}  // namespace

// The bake stores its encoder as a key, which is matched against the key of each known encoder. No
// document, no bake and a key that matches nothing all give the same empty answer.
std::optional<DepthEncoder> LightPreparationPanel::documentEncoder() const {
    const DepthStore* const store = lightStoreOf(with_.scene);
    if (!store || !store->bake()) return std::nullopt;
    for (const DepthEncoder encoder : enumMembers<DepthEncoder>())
        if (depthModelOf(encoder).key == store->bake()->encoder) return encoder;
    return std::nullopt;
}

// A relief in the document's cache is enough, so the answer for one encoder can differ from
// document to document.
bool LightPreparationPanel::isAtHand(DepthEncoder encoder) const {
    const DepthStore* const store = lightStoreOf(with_.scene);
    return isDownloaded(encoder) || (store && store->cached(depthModelOf(encoder).key));
}

// The artist's pick goes first, then what the document was baked with, then the last installed
// model. A pick that is not at hand for the present target is passed over but not forgotten, so it
// counts again once a target has it cached or its model arrives.
std::optional<DepthEncoder> LightPreparationPanel::chosenEncoder() const {
    for (const auto& wanted : {picked_, documentEncoder()})
        if (wanted && isAtHand(*wanted)) return wanted;
    const std::vector<DepthEncoder> installed = downloadedDepthEncoders();
    if (!installed.empty()) return installed.back();
    // With no installed model, an encoder can still have a cached relief for this document; the
    // first in enum order wins.
    for (const DepthEncoder encoder : enumMembers<DepthEncoder>())
        if (isAtHand(encoder)) return encoder;
    return std::nullopt;
}

// The encoder of the attached bake is left out, since attaching the same relief again would change
// nothing. A document without a bake has an empty documentEncoder(), which differs from any chosen
// one, so its cached reliefs do count.
bool LightPreparationPanel::hasCachedBake() const {
    const auto encoder = chosenEncoder();
    const DepthStore* const store = lightStoreOf(with_.scene);
    return encoder && store && encoder != documentEncoder() && store->cached(depthModelOf(*encoder).key);
}

View LightPreparationPanel::build() {
    watch(with_.stage);
    watch(with_.scene);
    watch(with_.baking);
    watch(with_.models);
    // The store belongs to the target of the moment, so it is looked up at each build rather than
    // once.
    if (DepthStore* const store = lightStoreOf(with_.scene)) watch(*store);
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QString text = status();
    return column({states(),
                   row({.padding = {theme.spacing.sm, 0}}, {upperLabel(stageMessages().lightQuality())})
                       .height(theme.dynamicCard.horizontalHeight),
                   qualities(), space(theme.spacing.sm), actions(), spring(), when(!text.isEmpty(), [&] {
                       return row({.padding = theme.spacing.sm}, {view<KText>({.text = text,
                                                                               .style = &TextStyleSet::smallMuted,
                                                                               .maxLines = 0})
                                                                      .expand()});
                   })});
}

// ---- What was captured ----

View LightPreparationPanel::states() {
    const StageMessages say = stageMessages();
    const int count = with_.baking.stateCount();
    const QString list = count == 0 ? say.noExtraVisibilityStatesHeld() : with_.baking.stateLabels().join(QStringLiteral(", "));
    // Neither chip keeps a state of its own. The first is lit while states are held and a tap on
    // it drops them all; the second captures one more, and does nothing without a target document.
    enum Chip { held, add };
    return view<KSegmentedToggles<int>>(
        {.segments = {{.value = held, .label = motionMessages().countStates(count), .tooltip = list, .enabled = count > 0},
                      {.value = add,
                       .label = say.addState(),
                       .tooltip = say.captureTheCurrentVisibilityStateAsAn(),
                       .enabled = !with_.baking.isBusy()}},
         .selected = count > 0 ? std::vector<int>{held} : std::vector<int>(),
         .onToggle =
             [this](int chip) {
                 if (chip == held) with_.baking.clearStates();
                 else if (EditorSession* const target = lightTargetOf(with_.scene)) with_.baking.captureState(*target);
             }});
}

// ---- The models ----

View LightPreparationPanel::qualities() {
    const StageMessages say = stageMessages();
    // These two can differ: the accent colour marks the tier of the attached bake, the selected
    // segment the tier that the next bake would use.
    const auto baked = documentEncoder(), chosen = chosenEncoder();
    std::vector<KSegment<int>> segments;
    for (const DepthEncoder encoder : kOfferedDepthEncoders) {
        const QString quality = qualityLabelOf(encoder);
        const int size = depthModelOf(encoder).sizeMb;
        KSegment<int> segment{.value = int(encoder), .label = quality, .tooltip = say.nameSizeMb(quality, size)};
        // The running download is tested first, so its percentage shows even where a cached relief
        // already puts the tier at hand. A progress of 0.426 reads as 43%.
        if (with_.models.current() == encoder) {
            segment.label = QStringLiteral("%1 %2%").arg(quality).arg(std::lround(with_.models.progress() * 100));
            segment.tooltip = say.downloadingModel(quality);
        } else if (isAtHand(encoder)) {
            if (baked == encoder) segment.color = appThemeTokensOf(this).colors.throttleAccent;
        } else {
            segment.label = say.nameText(quality);
            segment.tooltip = say.downloadModelSizeMbToAppdataVantor(quality, size);
        }
        segments.push_back(std::move(segment));
    }
    return view<KSegmentedChoice<int>>({.segments = std::move(segments),
                                        .value = chosen ? int(*chosen) : -1,
                                        .onChanged = [this](int encoder) { choose(DepthEncoder(encoder)); }});
}

// A tier at hand is picked at once, and an old download error is dropped so that status() can move
// on to other texts. Any other tier is downloaded first. While a download runs, a tap on a tier
// that is not at hand does nothing.
void LightPreparationPanel::choose(DepthEncoder encoder) {
    if (isAtHand(encoder)) {
        picked_ = encoder;
        with_.models.forgetError();
        requestRebuild();
    } else if (!with_.models.current()) {
        whenDone(guard_, with_.models.download(encoder), "LightPreparationPanel: download",
                 [this, encoder](const QString& file) {
                     // An empty name means that no file came, so the earlier pick stays.
                     if (file.isEmpty()) return;
                     picked_ = encoder;
                     requestRebuild();
                 });
    }
}

// ---- Baking ----

View LightPreparationPanel::actions() {
    const StageMessages say = stageMessages();
    const auto chosen = chosenEncoder();
    // isBusy has to stand before canPrepare, which reads it in the same declaration. isCached is
    // the same test that prepare() uses to decide between attaching and baking, so the label tells
    // what a tap will do.
    const bool isBusy = with_.baking.isBusy(), canPrepare = chosen && !isBusy, isCached = hasCachedBake();
    const QString quality = chosen ? qualityLabelOf(*chosen) : say.theChosenTier();
    const QString provider = with_.baking.providerName();

    std::vector<KStripAction> actions{
        {.label = isBusy     ? QStringLiteral("%1 %2%").arg(say.precomputing()).arg(std::lround(with_.baking.progress() * 100))
                  : !chosen  ? say.precomputeNoModel()
                  : isCached ? say.attachLabel(quality)
                             : say.precomputeModel(quality),
         .tooltip = !chosen    ? say.noLightQualityInstalledDownloadOneFrom()
                    : isCached ? say.attachTheLabelPrecomputeMadeEarlierThis(quality)
                               : say.precomputeTheLightModuleAtTierDetail(quality, provider.isEmpty() ? say.gpuIfAvailable() : provider),
         .enabled = canPrepare,
         .onTap = [this] { prepare(); },
         .color = canPrepare ? appThemeTokensOf(this).colors.textPrimary : QColor()}};
    // bakeAll() bakes every document and attaches nothing from a cache, so here the model itself
    // must be downloaded. Testing canPrepare first also keeps an empty choice from being
    // dereferenced.
    if (!with_.scene.items().empty())
        actions.push_back({.label = say.precomputeAll(),
                           .tooltip = say.precomputeEveryModelOnTheSceneOne(quality),
                           .enabled = canPrepare && isDownloaded(*chosen),
                           .onTap = [this] { spawn(bakeAll(), "LightPreparationPanel: bake all"); }});
    // The store is looked up at the tap, as the target may have changed since the panel was built.
    const auto detach = [this] {
        if (DepthStore* const store = lightStoreOf(with_.scene)) store->detach();
    };
    // Below each other: their labels are long in every language.
    const auto strip = [](KStripAction& action) { return view<KActionStrip>({.actions = {std::move(action)}}); };
    // The strips move the actions out of the list, so it must not be read after this.
    return column({each(actions, strip), when(hasRelief(with_.scene), [&] {
                       return view<KActionStrip>({.actions = {{.label = say.detachPrecompute(),
                                                               .tooltip = say.detachTheDepthBakeFromThisModel(),
                                                               .enabled = !isBusy,
                                                               .onTap = detach}}});
                   })});
}

// Target and encoder are asked for again, because either can be gone by the time of the tap.
void LightPreparationPanel::prepare() {
    EditorSession* const target = lightTargetOf(with_.scene);
    const auto encoder = chosenEncoder();
    if (!target || !encoder) return;
    auto task = hasCachedBake() ? with_.baking.restore(*target, *encoder) : with_.baking.bake(*target, *encoder);
    whenDone(guard_, std::move(task), "LightPreparationPanel: bake", [this](bool isDone) {
        if (isDone) switchLightOn(with_.stage);
    });
}

Task<> LightPreparationPanel::bakeAll() {
    // Taken before the first wait, while the panel surely exists.
    const WeakGuard alive = guard_.watch();
    const auto encoder = chosenEncoder();
    if (!encoder) co_return;
    // Ids are kept instead of pointers, because items can be removed from the scene while a bake
    // is awaited.
    std::vector<qint64> items;
    for (const auto& item : with_.scene.items()) items.push_back(item->id());
    bool isBaked = false;
    for (const qint64 id : items) {
        const auto* const rig = dynamic_cast<StageSceneItem*>(with_.scene.item(id));
        // Skips items that have gone meanwhile, those of another kind and those without a layer
        // tree.
        if (!rig || !rig->layerTree()) continue;
        EditorSession& session = rig->session();
        const bool done = co_await with_.baking.bake(session, *encoder);
        // The guard is asked before any member is touched again. A bake that did not finish ends
        // the run for the remaining items too.
        if (!alive || !done) co_return;
        isBaked = true;
    }
    // Stays false when no item had layers to bake, and the lighting is then left alone.
    if (isBaked) switchLightOn(with_.stage);
}

// The first text that applies wins: the engine's notice, a download error, the store's error, the
// way to a relief, and last the count of baked layers. An empty result makes build() leave the
// line out.
QString LightPreparationPanel::status() const {
    const DepthStore* const store = lightStoreOf(with_.scene);
    if (!with_.baking.notice().isEmpty()) return with_.baking.notice();
    if (!with_.models.lastError().isEmpty()) return with_.models.lastError();
    if (store && store->errorText()) return *store->errorText();
    if (!hasRelief(with_.scene)) return wayToRelief(with_.scene);
    const auto encoder = documentEncoder();
    if (!store || !store->bake() || !encoder) return {};
    return stageMessages().bakedCountLayersWithModel(store->bake()->matched, qualityLabelOf(*encoder));
}

}  // namespace quillo
