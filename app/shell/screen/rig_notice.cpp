/*
 * Tells over the canvas that the rig is being prepared, or why it failed. News from the rig
 * reaches follow(), which picks between an immediate update and a delayed one; show() then decides
 * whether the notice is visible, and build() picks the hourglass or the error.
 */
#include "app/shell/screen/rig_notice.h"

#include "app/document/model/layer_model.h"
#include "app/engine/live/live_rig.h"
#include "app/l10n/document_messages.h"
#include "app/settings/theme/theme_tokens.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr std::chrono::milliseconds kPatience{300};  // what is over sooner would only flash

}  // namespace

RigNotice::RigNotice(LiveRig& rig, const LayerModel& layers, QWidget* canvas)
    : Panel(canvas),
      rig_(rig),
      layers_(layers),
      soon_("RigNotice", kPatience, [this] { show(); }),
      news_(rig.listen([this] { follow(); })) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    // Hidden first, so that follow() takes the delayed way at the start.
    hide();
    follow();
}

void RigNotice::follow() {
    // A notice in view changes at once, so it goes as soon as the rig is live. A hidden one waits,
    // and further news doesn't ask again while a request is pending.
    if (!isHidden()) show();
    else if (!soon_.pending()) soon_.request();
}

void RigNotice::show() {
    const bool isLive = rig_.model() && rig_.lastError().isEmpty();
    // An error keeps the notice up even if the rig has a model.
    setVisible(layers_.document() && rig_.isAttached() && !isLive);
    requestRebuild();
}

View RigNotice::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QString& error = rig_.lastError();
    const bool isComing = error.isEmpty();
    View notice =
        row({.gap = theme.spacing.md,
             .padding = {theme.spacing.lg, theme.spacing.md},
             .align = Align::Center,
             .fill = theme.colors.bgPanel,
             .radius = theme.card.radius},
            {view<KSizedIcon>(
                 {.icon = isComing ? Icon("hourglass") : Icon("triangle-alert"), .color = theme.colors.textSecondary}),
             view<KText>({.text = isComing ? documentMessages().preparingTheModel() : error, .maxLines = 0})});
    return column({.padding = theme.spacing.lg, .pack = Align::Center, .align = Align::Center}, {std::move(notice)});
}

}  // namespace quillo
