/*
 * Builds the card that switches the stage's outputs on and off and picks its backdrop colour. The
 * panel keeps no state of its own: build() watches the stage service, and its two sections read
 * from it which outputs run, the Spout error and the background colour. Taps go back as calls to
 * the same service, so the toggles and swatches show what it reports and not merely what was
 * tapped last.
 */
#include "app/stage/panels/staging/staging_panel.h"

#include <algorithm>

#include "app/l10n/stage_messages.h"
#include "app/stage/service/stage_service.h"
#include "app/ui/kit/color_picker.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/swatches.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

// The order is tied to the names in backdrop(), which are read by the same index: a colour added
// here needs its name there, or the lookup runs past the end of that list. The first colour has an
// alpha of 0 and is the transparent one.
const std::vector<QColor>& backdropSwatches() {
    static const std::vector<QColor> colors{QColor(0, 0, 0, 0), QColor(0, 0, 0), QColor(255, 255, 255), QColor(0, 177, 64)};
    return colors;
}

View label(const ThemeTokens& theme, QString text) {
    return row({.padding = {theme.spacing.sm, 0}}, {upperLabel(std::move(text))}).height(theme.dynamicCard.horizontalHeight);
}

}  // namespace

View StagingPanel::build() {
    watch(stage_);
    const StageMessages say = stageMessages();
    return view<KToolCard>({.title = say.staging(),
                            .key = "staging",
                            .sections = {toolSection({.width = KToolWidth::narrow,
                                                      .content = column({outputs(), backdrop()}),
                                                      .padded = false,
                                                      .id = "staging"})}});
}

View StagingPanel::outputs() {
    const StageMessages say = stageMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    // A null string stands for no error, and the checks below all test for null, not for empty.
    const QString error = stage_.spoutError();
    // A list, since the window and Spout can both be on at once.
    std::vector<StageOutputKind> on;
    if (stage_.isWindowShown()) on.push_back(StageOutputKind::window);
    if (stage_.isSpoutRunning()) on.push_back(StageOutputKind::spout);
    // An error takes the tooltip even while Spout runs; without one, the text tells what the next
    // tap will do.
    const QString aboutSpout = !error.isNull()            ? error
                               : stage_.isSpoutRunning() ? say.stopSpoutOutput()
                                                         : say.startSpoutOutputObsSpout2CaptureSource();
    return column({label(theme, say.outputTarget()),
                   view<KSegmentedToggles<StageOutputKind>>(
                       {.segments = {{.value = StageOutputKind::window,
                                      .label = say.stageWindow(),
                                      .tooltip = say.openOrCloseTheStageWindow()},
                                     {.value = StageOutputKind::spout,
                                      .label = QStringLiteral("Spout"),
                                      .color = error.isNull() ? QColor() : theme.colors.error,
                                      .tooltip = aboutSpout}},
                        .selected = on,
                        .onToggle = [this](StageOutputKind output) { toggle(output); }}),
                   when(!error.isNull(), [&] {
                       // The text is cut at two lines, so the tooltip repeats it in full. The
                       // lambda borrows the locals by reference and must therefore run before
                       // outputs() returns.
                       return row({.padding = {theme.spacing.sm, theme.spacing.sm}},
                                  {view<KText>({.text = error,
                                                .style = &TextStyleSet::smallMuted,
                                                .color = theme.colors.error,
                                                .maxLines = 2})
                                       .expand()
                                       .tooltip(error)});
                   })});
}

// Flips the state in the service instead of setting a given one. Whatever is not the window goes
// to Spout, so a third kind of output would need a branch of its own.
void StagingPanel::toggle(StageOutputKind output) {
    if (output == StageOutputKind::window) stage_.toggleWindow();
    else stage_.toggleSpout();
}

View StagingPanel::backdrop() {
    const StageMessages say = stageMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QColor now = stage_.settings().backgroundColor;
    const QStringList names{say.transparent(), say.black(), say.white(), say.green()};
    Views swatches;
    bool isPreset = false;
    for (std::size_t i = 0; i < backdropSwatches().size(); ++i) {
        const QColor color = backdropSwatches()[i];
        // Equality covers alpha as well: a fully transparent white matches neither the white
        // swatch nor the transparent one, which is a black with alpha 0. Such a colour leaves
        // isPreset false, and the hue swatch is marked instead.
        isPreset |= color == now;
        swatches.add(view<KColorSwatch>({.color = color,
                                          .selected = color == now,
                                          .onTap = [this, color] { stage_.setBackgroundColor(color); },
                                          .tooltip = names[int(i)]}));
    }
    swatches.add(view<KHueSwatch>({.selected = !isPreset,
                                   .onTap =
                                       [this, now] {
                                           // A transparent backdrop would open the picker on a
                                           // colour with alpha 0, so it starts from an opaque mid
                                           // grey. Any other backdrop, even a half transparent
                                           // one, is the starting colour itself, as it was when
                                           // the card was built.
                                           const QColor first = now.alpha() == 0 ? QColor(128, 128, 128) : now;
                                           showColorPopup(this, QCursor::pos(), first, [this](QColor color) {
                                               stage_.setBackgroundColor(color);
                                           });
                                       },
                                   .tooltip = say.pickABackdropColor()}));
    return column({space(theme.spacing.sm), label(theme, say.background()),
                   swatchRow(theme, std::move(swatches))});
}

}  // namespace quillo
