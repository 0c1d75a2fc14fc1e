/*
 * Builds the light card: preparation, the lighting as a whole, the single lights, and pads for
 * moving a light by hand. The free functions find the document whose depth layers count and tell
 * whether the light can show; the panels enable their sliders by that answer. Values are drawn
 * from the stage service, and a change goes back to it as a whole `StageLighting` or `StageLight`,
 * after which the watching panels build again. The card also follows the width of the scroll area
 * it sits in and narrows three of its sections when they would not fit.
 */
#include "app/stage/panels/light/light_panel.h"

#include <algorithm>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/settings/database/preferences_store.h"
#include "app/stage/model/depth/depth_store.h"
#include "app/stage/panels/light/preparation_panel.h"
#include "app/stage/service/light_name.h"
#include "app/ui/kit/binary_toggle.h"
#include "app/ui/kit/choice_rows.h"
#include "app/ui/kit/color_picker.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/stick_pads.h"
#include "app/ui/kit/swatches.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

// `qRgb` sets alpha to 255 and the swatches compare whole `rgba()` values, so a translucent white
// does not count as a preset.
constexpr QRgb kLightColors[] = {qRgb(255, 255, 255), qRgb(255, 241, 208), qRgb(220, 232, 255)};

NumberFormat decimals(int count) { return {.decimals = count}; }

/// In line with the sliders.
View checkRow(const QWidget* context, KCheckRow::Props props) {
    const ThemeTokens& theme = appThemeTokensOf(context);
    return row({.padding = {theme.spacing.sm, 0}}, {view<KCheckRow>(std::move(props))}).height(theme.sizes.row);
}

/// Sliders, of which some may be left out, on common lines.
View sliders(const QWidget* context, std::vector<KNumberSlider::Props> rows, bool enabled) {
    // Takes the rows as a list built beforehand, since alignment needs them together and some
    // depend on the kind of light.
    return column(alignedSliders(context, std::move(rows))).enabled(enabled);
}

}  // namespace

EditorSession* lightTargetOf(const StageScene& scene) {
    // A selected item decides alone: if it is not an open rig there is no target, and the current
    // document does not step in for it.
    if (const StageItem* const item = scene.selected()) {
        const auto* const rig = dynamic_cast<const StageSceneItem*>(item);
        return rig && rig->isOpen() ? &rig->session() : nullptr;
    }
    return scene.currentDocument();
}

DepthStore* lightStoreOf(const StageScene& scene) {
    EditorSession* const target = lightTargetOf(scene);
    // The store is part of the target's document, so callers ask for it anew in a build and do not
    // keep the pointer.
    return target ? &target->context().document.part<DepthStore>() : nullptr;
}

bool hasRelief(const StageScene& scene) {
    const DepthStore* const store = lightStoreOf(scene);
    // A store without layers counts as no relief, just like no target at all.
    return store && !store->layers().empty();
}

QString wayToRelief(const StageScene& scene) {
    const DepthStore* const store = lightStoreOf(scene);
    // The first encoder in the enum's order with a cached result names the way. Without a store,
    // or with nothing cached, the text falls back to the one for `vits`.
    for (const DepthEncoder encoder : enumMembers<DepthEncoder>())
        if (store && store->cached(depthModelOf(encoder).key))
            return stageMessages().attachTheLabelPrecomputeMadeEarlierThis(qualityLabelOf(encoder));
    return wayToDepth(DepthEncoder::vits);
}

bool lightShows(const LightServices& with) {
    const StageLighting& lighting = with.stage.lighting();
    // Three things must hold together: the lighting is enabled, its depth part is enabled, and the
    // target has relief.
    return lighting.enabled && lighting.depthEnabled && hasRelief(with.scene);
}

View LightCard::build() {
    const StageMessages say = stageMessages();
    // The `type_identity` argument carries the panel's type, because a template lambda can be
    // given it in angle brackets only by spelling out `operator()`. The panel itself is made
    // later, when the factory inside `widget` is called.
    const auto section = [this]<class Content>(QString title, KToolWidth width, std::type_identity<Content>, bool rows = false) {
        return toolSection({.title = std::move(title),
                            .width = width,
                            .content = widget<Content>([this] { return std::make_unique<Content>(with_); }),
                            .padded = false,
                            .rows = rows});
    };
    // Used by three of the four sections; `fit` counts on that number, so the two must change
    // together.
    const KToolWidth wide = isNarrow_ ? KToolWidth::regular : KToolWidth::wide;
    return view<KToolCard>(
        {.title = say.light(),
         .key = "light",
         .sections = {section(say.preparation(), wide, std::type_identity<LightPreparationPanel>()),
                      section(say.lighting(), wide, std::type_identity<LightingPanel>(), true),
                      section(say.lights(), wide, std::type_identity<LightsPanel>(), true),
                      section(say.positioning(), KToolWidth::regular, std::type_identity<LightNudgePanel>())}});
}

void LightCard::showEvent(QShowEvent* event) {
    Panel::showEvent(event);
    QAbstractScrollArea* dock = nullptr;
    // Stops at the nearest scroll area above, which may be a different one, or none, each time the
    // card is shown.
    for (QWidget* above = parentWidget(); above && !dock; above = above->parentWidget())
        dock = qobject_cast<QAbstractScrollArea*>(above);
    // Otherwise resizes of the former dock would go on calling `fit`. Installing the filter again
    // on the same viewport does not double it, as Qt keeps a filter object once.
    if (dock_ && dock_ != dock) dock_->viewport()->removeEventFilter(this);
    dock_ = dock;
    if (dock_) dock_->viewport()->installEventFilter(this);
    fit();
}

bool LightCard::eventFilter(QObject* object, QEvent* event) {
    // A layout request matters as well as a resize, since the content can change its width while
    // the viewport stays the same. The event is passed on in either case.
    if (event->type() == QEvent::Resize || event->type() == QEvent::LayoutRequest) fit();
    return Panel::eventFilter(object, event);
}

/// Narrower sliders are better than some beyond the edge.
void LightCard::fit() {
    if (!dock_) return;
    const ThemeSizes& sizes = appThemeTokensOf(this).sizes;
    // The size hint is measured with the present widths, so what the narrow form saves is added
    // back before the comparison. Otherwise the card would fit once narrow, widen, overflow and
    // narrow again. If the two widths differed by 40, a narrow hint of 900 would count as 1020 and
    // stay narrow in a viewport of 1000.
    const double saved = isNarrow_ ? 3 * (sizes.rackWide - sizes.rackRegular) : 0;
    const bool isNarrow = dock_->sizeHint().width() + saved > dock_->viewport()->width();
    // `exchange` stores the new state and returns the old one. Rebuilding without a change could
    // cause another layout request and so another call of `fit`.
    if (std::exchange(isNarrow_, isNarrow) != isNarrow) requestRebuild();
}

// ---- All light ----

View LightingPanel::build() {
    watch(with_.stage);
    watch(with_.scene);
    // The store changes with the selected item; watching the scene brings a new build, which then
    // watches the right store.
    if (DepthStore* const store = lightStoreOf(with_.scene)) watch(*store);
    watch(with_.models);
    const StageMessages say = stageMessages();
    const StageLighting& lighting = with_.stage.lighting();
    std::vector<KNumberSlider::Props> rows;
    // The pointer to member serves twice: it reads the value for the slider and names the field
    // that a change writes.
    const auto add = [&](QString label, double StageLighting::*field, double min, double max, int places = 2) {
        rows.push_back({.label = std::move(label),
                        .value = lighting.*field,
                        .min = min,
                        .max = max,
                        .format = decimals(places),
                        .onChanged = [&stage = with_.stage, field](double value) {
                            // Starts from the lighting of the moment and not from the one drawn,
                            // so changes made since the build are kept.
                            StageLighting next = stage.lighting();
                            next.*field = value;
                            stage.setLighting(next);
                        }});
    };
    add(say.contrast(), &StageLighting::contrast, 0, 1);
    add(say.lift(), &StageLighting::lift, 0, 1);
    add(commonMessages().color(), &StageLighting::colorGain, 0, 1);
    add(say.saturate(), &StageLighting::saturation, 0, 8, 1);
    add(say.sink(), &StageLighting::sink, 0, 2);
    add(motionMessages().turn(), &StageLighting::normalRotation, 0, 1.5);
    // Looks at the kind of light alone, so a point light that is switched off brings the row too.
    if (std::ranges::any_of(lighting.lights, &StageLight::pointLight))  // last: the others stay where they are
        add(say.zRange(), &StageLighting::depthExtent, 0.05, 1.5);
    // The check box stays usable while the sliders are disabled, as it is one of the things that
    // enable them. The tooltip has text only when relief is missing and then tells how to get it.
    return column({checkRow(this, {.label = say.lighting(),
                                    .value = lighting.enabled,
                                    .onChanged =
                                        [&stage = with_.stage](bool on) {
                                            StageLighting next = stage.lighting();
                                            next.enabled = on;
                                            stage.setLighting(next);
                                        }}),
                   sliders(this, std::move(rows), lightShows(with_))
                       .tooltip(hasRelief(with_.scene) ? QString() : wayToRelief(with_.scene))});
}

// ---- One light ----

void LightsPanel::change(const std::function<void(StageLight&)>& change) {
    // Alters a copy of the light and hands it back whole through `setLight`. The role is read at
    // the call, so the change goes to the light that is selected then, even from a callback of an
    // earlier build.
    StageService& stage = with_.stage;
    StageLight light = lightOf(stage.lighting(), stage.selectedLight());
    change(light);
    stage.setLight(stage.selectedLight(), light);
}

View LightsPanel::build() {
    watch(with_.stage);
    watch(with_.scene);
    if (DepthStore* const store = lightStoreOf(with_.scene)) watch(*store);
    const StageMessages say = stageMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const LightRole role = with_.stage.selectedLight();
    const StageLight light = lightOf(with_.stage.lighting(), role);
    // Holds for the sliders and, together with the point kind, for the aim check box. The light's
    // own check box, its swatches, the choice of role and the choice of kind stay live, so a light
    // that is off can still be set up and switched on.
    const bool isEnabled = lightShows(with_) && light.on;

    std::vector<KSegment<LightRole>> roles;
    for (const LightRole each : enumMembers<LightRole>()) {
        const bool isOn = lightOf(with_.stage.lighting(), each).on;
        roles.push_back({.value = each,
                         .label = lightName(each),
                         .tooltip = isOn ? say.lightLightOn(lightName(each)) : say.lightLightOff(lightName(each))});
    }
    std::vector<KNumberSlider::Props> rows;
    const auto add = [&](QString label, double StageLight::*field, double min, double max, int places = 2) {
        // Same pattern as in `LightingPanel`, but a change goes through `change()` and so reaches
        // the selected light only.
        rows.push_back({.label = std::move(label),
                        .value = light.*field,
                        .min = min,
                        .max = max,
                        .format = decimals(places),
                        .onChanged = [this, field](double value) { change([&](StageLight& next) { next.*field = value; }); }});
    };
    add(commonMessages().strength(), &StageLight::lambert, 0, 3);
    add(say.rim(), &StageLight::rim, 0, 0.4);
    add(say.specular(), &StageLight::specular, 0, 1);
    // Rows for point lights alone; a ray has neither. They come last, so switching the kind does
    // not move the three above.
    if (light.pointLight) {
        add(say.aperture(), &StageLight::aperture, 2, 90, 0);
        add(say.falloff(), &StageLight::falloff, 0, 6, 1);
    }
    return column(
        {colors(light),
         view<KSegmentedChoice<LightRole>>({.segments = std::move(roles),
                                            .value = role,
                                            .onChanged = [this](LightRole chosen) { with_.stage.selectLight(chosen); }}),
         row({.padding = {theme.spacing.sm, 0}},
             {view<KBinaryToggle<bool>>(
                  {.first = {.value = true, .label = say.point(), .tooltip = say.aBulbAtAPositionWithA()},
                   .second = {.value = false, .label = say.ray(), .tooltip = say.aDirectionAtInfinityTheSameEverywhere()},
                   .value = light.pointLight,
                   .onChanged = [this](bool point) { change([&](StageLight& next) { next.pointLight = point; }); }}),
              spring(),
              view<KCheckRow>({.label = say.fixAim(),
                               .value = light.aimLock,
                               .onChanged =
                                   [this](bool locked) { change([&](StageLight& next) { next.aimLock = locked; }); },
                               .enabled = isEnabled && light.pointLight})})
             .height(theme.sizes.row),
         sliders(this, std::move(rows), isEnabled)});
}

View LightsPanel::colors(const StageLight& light) {
    const StageMessages say = stageMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const auto take = [this](const QColor& color) {
        // Picking a colour also switches the light on. Going through `rgba()` stores plain 8-bit
        // RGB whatever form the popup returns, so that later comparisons with the presets are
        // exact.
        change([&](StageLight& next) {
            next.color = QColor::fromRgba(color.rgba());
            next.on = true;
        });
    };
    Views swatches;
    bool isPreset = false;
    for (const QRgb each : kLightColors) {
        const bool isChosen = light.color.rgba() == each;
        isPreset |= isChosen;
        swatches.add(view<KColorSwatch>(
            {.color = QColor::fromRgba(each), .selected = isChosen, .onTap = [take, each] { take(QColor::fromRgba(each)); }}));
    }
    // Marked for a colour that matches none of the presets, such as pure red. The popup gets a
    // copy of the present colour, because `light` refers to a local of `build` that is gone by the
    // time of the tap.
    swatches.add(view<KHueSwatch>(
        {.selected = !isPreset,
         .onTap = [this, take, now = light.color] { showColorPopup(this, QCursor::pos(), now, take); },
         .tooltip = say.pickALightColor()}));
    return row({.padding = {theme.spacing.sm, 0, 0, 0}, .align = Align::Center},
               {view<KCheckRow>({.label = say.light(),
                                 .value = light.on,
                                 .onChanged = [this](bool on) { change([&](StageLight& next) { next.on = on; }); }}),
                spring(), swatchRow(theme, std::move(swatches))})
        .height(theme.sizes.row);
}

// ---- By hand ----

View LightNudgePanel::build() {
    // Keeps the speed slider in step when the preference is changed elsewhere.
    watch(with_.preferences);
    const StageMessages say = stageMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    LightNudger& nudger = with_.nudger;
    // The pads pass their push on to the nudger and do not change the light themselves: position
    // and ray in two axes, depth in one. The callbacks hold the nudger and the store by reference,
    // so both must outlive the panel.
    return column(
        {row({.padding = {theme.spacing.sm, theme.spacing.sm}},
             {view<KVectorPad>({.label = commonMessages().position(),
                                .tooltip = say.pushToMoveTheLightAcrossThe(),
                                .onChanged = [&nudger](QPointF push) { nudger.setMove(push); }}),
              spring(),
              view<KAxisPad>({.label = say.in(),
                              .tooltip = say.pushToMoveTheLightOutToward(),
                              .onChanged = [&nudger](double push) { nudger.setDepth(push); }}),
              spring(),
              view<KVectorPad>({.label = say.ray(),
                                .tooltip = say.pushToTurnTheLightsRayShift(),
                                .onChanged = [&nudger](QPointF push) { nudger.setAim(push); }})}),
         view<KNumberSlider>({.label = commonMessages().speed(),
                              .value = double(with_.preferences.read(preferences::kLightNudgeSpeed)),
                              .min = 10,
                              .max = 200,
                              .format = {.decimals = 0, .unit = QStringLiteral("%")},
                              .tooltip = say.howFastTheKeysAndPadsMove(),
                              .onChanged = [&store = with_.preferences](double speed) {
                                  // Stored as a whole percentage: 87.6 becomes 88. The slider's
                                  // limits keep it between 10 and 200.
                                  store.setValue(preferences::kLightNudgeSpeed, int(std::lround(speed)));
                              }})});
}

}  // namespace quillo
