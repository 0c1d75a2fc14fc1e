/*
 * Shows the drive rows above a footer from which the rig's model is trained. The trainer holds all
 * the state: the panel watches it, derives the message, the buttons and the progress from it, and
 * sends taps and slider moves back to it. While a training runs, the footer swaps its message for
 * a progress strip, locks the slider and offers to cancel.
 */
#include "app/rig/panels/model/model_panel.h"

#include "app/base/capitalise.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/panels/model/drive_rows.h"
#include "app/rig/panels/model/fit_status.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/slider.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

// Gives spawn() a plain Task<>; a value that the training might yield is dropped.
Task<> trainAnew(KernelTrainer& trainer) { co_await trainer.trainAnew(); }

}  // namespace

ModelPanel::ModelPanel(EditorContext& session) : session_(session), trainer_(session.part<KernelTrainer>()) {}

View ModelPanel::build() {
    watch(trainer_);
    return view<KToolCard>(
        {.title = commonMessages().model(),
         .key = "model",
         .sections = {toolSection({.title = commonMessages().model(),
                                   // In a low dock they scroll, so that the button that trains stays in sight.
                                   .content = scrolling(
                                       widget<DriveRows>([this] { return std::make_unique<DriveRows>(session_); })),
                                   .footer = trainingRows(),
                                   .padded = false})}});
}

View ModelPanel::trainingRows() {
    const PoseMessages say = poseMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const bool isBusy = trainer_.isTraining();
    const auto note = [](QString text) {
        return view<KText>({.text = std::move(text), .style = &TextStyleSet::smallMuted});
    };

    // The trainer's own status is the fallback. A ready model whose last training did not fail
    // gets the summary instead; in the other cases a mismatch of the input, if there is one,
    // replaces the status.
    QString state = trainer_.status();
    if (trainer_.isReady() && !trainer_.hasFailed())
        state = say.modelTrainedSummary(selfWeightDescription(trainer_.fittedSelfWeight().value_or(trainer_.selfWeight())));
    else if (!trainer_.inputMismatch().isEmpty())
        state = trainer_.inputMismatch();
    // A failed training is a warning even if the trainer is still ready.
    const bool isWarning = trainer_.hasFailed() || !trainer_.isReady();

    // One button serves the first training and later ones, and its label tells which it will be.
    // It is disabled during a training, so that a second one can't be started from here.
    std::vector<KStripAction> actions{{.label = isBusy ? say.trainingDots() : trainer_.isReady() ? say.retrain() : say.train(),
                                       .tooltip = say.fitTheExpressionModelOverTheBound(),
                                       .enabled = !isBusy,
                                       .onTap = [this] { spawn(trainAnew(trainer_), "Train"); },
                                       .color = isBusy ? QColor() : theme.colors.textPrimary}};
    // Cancel exists only during a training and follows the main button in the strip.
    if (isBusy) actions.push_back({.label = commonMessages().cancel(), .onTap = [this] { trainer_.cancel(); }});

    // The slider runs up to 2 with 1 as the balanced middle, and a step of 0.01 is one whole
    // number in the note below: 1.3 reads as 30 exact. That note shows the weight now set, whereas
    // the summary above prefers the fitted one, so the two can differ until the rig is trained
    // again.
    return column(
        {when(!state.isEmpty() && !isBusy,
              [&] {
                  return row({.padding = {theme.spacing.sm, theme.spacing.xs}},
                             {view<KText>({.text = state,
                                           .style = &TextStyleSet::smallMuted,
                                           .color = isWarning ? theme.colors.warning : QColor(),
                                           .maxLines = 3})
                                  .expand()
                                  .tooltip(state)});
              }),
         view<KSlider>({.tooltip = say.modelSmoothnessBlendSmoothlyBetweenKeyframesOr(),
                        .name = say.modelSmoothnessBlendSmoothlyBetweenKeyframesOr(),
                        .value = live(trainer_, [this] { return trainer_.selfWeight(); }),
                        .max = 2,
                        .step = 0.01,
                        .onChanged = [this](double weight) { trainer_.setSelfWeight(weight); }})
             .enabled(!isBusy),
         row({.padding = {theme.spacing.sm, 0, theme.spacing.sm, theme.spacing.xs}},
             {note(motionMessages().smooth()), spring(), note(capitalise(selfWeightDescription(trainer_.selfWeight()))),
              spring(), note(say.exact())}),
         when(isBusy,
              [&] {
                  return view<KProgressStrip>({.fraction = live(trainer_, [this] { return trainer_.progress(); }),
                                               .label = say.trainingDots()});
              }),
         view<KActionStrip>({.actions = std::move(actions)})});
}

}  // namespace quillo
