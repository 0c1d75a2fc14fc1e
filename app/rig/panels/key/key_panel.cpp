/*
 * Builds a card with three sections: the keys and gesture of the selected package, its five
 * direction slots, and the expressions to choose from. The input state supplies the selected
 * package and carries out the edits, while the expression controller holds the choice that the
 * slot buttons bind. Handlers keep the package id and not the package, since they run after the
 * build that made them. Most changes come back through the watched parts and rebuild the card; the
 * lamps and the progress strip follow the moving value by themselves. Asking for a key is a state
 * of the panel, which lasts until a key is taken, Escape is pressed, another package is shown or
 * the panel closes.
 */
#include "app/rig/panels/key/key_panel.h"

#include <algorithm>
#include <array>

#include <QKeyEvent>
#include <QLoggingCategory>
#include <QTimer>

#include "app/document/model/document_state.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/keys/rig_input_state.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/panels/key/direction_lamp.h"
#include "app/rig/panels/parts/sub_heading.h"
#include "app/settings/keys/key_names.h"
#include "app/ui/kit/badges.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/choice_rows.h"
#include "app/ui/kit/key_capture.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/lazy_list.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

Q_LOGGING_CATEGORY(keysLog, "quillo.keys")

constexpr int kMostSteps = 20;

// The style name is the one that build gives to the card, so the lamps and the strip take their
// colour from the same card style.
QColor keyColor(const QWidget* panel) { return appThemeTokensOf(panel).dynamicCard.styleFor("key-mode").vertical.text; }

}  // namespace

// Both parts are looked up once and kept as references, so they and the session must outlive the
// panel.
KeyPanel::KeyPanel(EditorContext& session)
    : session_(session), input_(session.part<RigInputState>()), expressions_(session.part<ExpressionController>()) {}

// Destroying the members would drop a pending capture as well; the call is here so that the log
// tells why no key was taken.
KeyPanel::~KeyPanel() { endCapture("its panel was closed"); }

View KeyPanel::build() {
    // It also tells of every step of a moving value, which only the lamps show.
    watch(input_, [this] {
        // The callback compares the current state with what the last build showed. A value that
        // moves from 0.2 to 0.3 changes neither the id nor the live flag, so nothing is rebuilt.
        // No selected package counts as an empty id.
        const KeyPackage* const package = input_.selectedPackage();
        if ((package ? package->id : QString()) != shownPackage_ || input_.isLive() != shownLive_) requestRebuild();
    });
    watch(session_.document.part<KeyPackageList>());
    watch(session_.document.part<ExpressionList>());
    watch(expressions_);
    const KeyPackage* const package = input_.selectedPackage();
    // These two fields must be renewed on each build, or the callback above would compare against
    // an outdated card and ask for rebuilds again and again.
    shownPackage_ = package ? package->id : QString();
    shownLive_ = input_.isLive();
    // A key asked for on behalf of one package must not be taken while another is on view, so the
    // pending capture ends when the selection moves on.
    if (capture_ && capturedFor_ != shownPackage_) endCapture("another package is shown");
    // The package is added from the event loop and not from here, because build watches the very
    // list that this changes. With the panel as context object, Qt drops the call if the panel is
    // destroyed first.
    if (!package) QTimer::singleShot(0, this, [this] { addFirstPackage(); });
    return view<KToolCard>({.title = poseMessages().key(),
                            .key = "key-mode",
                            .sections = {bindingSection(), slotSection(), expressionSection()}});
}

/// An empty list gets a package to begin with. The artist has done nothing yet, so there is nothing to undo.
void KeyPanel::addFirstPackage() {
    auto& packages = session_.document.part<KeyPackageList>();
    // The list is checked again because time has passed since build: several builds may each have
    // queued a call, and the first one to run has already filled the list. It can also hold
    // packages while none is selected.
    if (packages.packages().empty()) packages.replaceAll({KeyPackage()});
}

// ---- Keys and gesture ----

View KeyPanel::bindingSection() {
    // With no package the content stays empty, but the footer is still shown and copes with the
    // null pointer.
    const KeyPackage* const package = input_.selectedPackage();
    View content;
    if (package)
        content = row({directionPad(*package),
                       scrolling(column({keyRows(*package), gestureRows(*package)})).expand()});
    return toolSection({.title = poseMessages().bindings(),
                        .width = KToolWidth::wide,
                        .content = std::move(content),
                        .footer = footer(package),
                        .padded = false});
}

// Lays the five lamps out as a cross, with up and down centred above and below the middle row, and
// puts a strip with the value of the package underneath.
View KeyPanel::directionPad(const KeyPackage& package) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QColor color = keyColor(this);
    const auto lamp = [&](DirectionSlot slot) {
        // This runs long after build, so it captures the id by value and looks the package up
        // again; the package reference may no longer be valid by then.
        const auto isLit = [&input = input_, slot, id = package.id] {
            const KeyPackage* const shown = input.selectedPackage();
            // A lamp needs its own package to be selected, a value above 0.005 and its slot to be
            // the nearest one. At a value of 0.004 all five stay dark; at 0.01 the lamp of the
            // nearest slot lights up.
            return shown && shown->id == id && input.valueOf(id) > 0.005 && input.nearestSlot(*shown) == slot;
        };
        // The live binding to the input state moves the light from lamp to lamp without a rebuild,
        // which is what lets build ignore the steps of the value.
        return view<DirectionLamp>({.slot = slot, .label = slotName(slot), .color = color, .lit = live(input_, isLit)});
    };
    const double gap = theme.spacing.xs;
    return column({.gap = gap, .padding = {theme.spacing.sm, theme.spacing.xs}},
                  {row({.gap = gap, .pack = Align::Center}, {lamp(DirectionSlot::up)}),
                   row({.gap = gap, .pack = Align::Center},
                       {lamp(DirectionSlot::left), lamp(DirectionSlot::centre), lamp(DirectionSlot::right)}),
                   row({.gap = gap, .pack = Align::Center}, {lamp(DirectionSlot::down)}), space(theme.spacing.xs),
                   view<KProgressStrip>({.fraction = live(input_, [&input = input_, id = package.id] { return input.valueOf(id); }),
                                         .color = color,
                                         .label = bindingLabel(package)})});
}

// Shows a chip for each key of the combination, where a tap removes that key, and below them the
// toggles for adding a key and for using directions.
Views KeyPanel::keyRows(const KeyPackage& package) {
    const PoseMessages say = poseMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QString id = package.id;
    Views keys;
    for (const QString& key : package.keys)
        keys.add(view<KTagChip>({.text = shownKey(key),
                                 .onTap =
                                     [this, id, key] {
                                         // The edit goes through the input state by id, so it
                                         // reaches the package as it is at the time of the tap.
                                         input_.editPackage(id, [&](KeyPackage& edited) { edited.keys.erase(key); });
                                     }})
                     .tooltip(say.removeKeyFromTheCombination(shownKey(key)))
                     .key(key));
    if (keys.empty()) keys.add(view<KText>({.text = say.noKey(), .style = &TextStyleSet::smallMuted}));

    // The two toggles share one control but mean different things: the first shows that a key is
    // being asked for, the second reflects a setting of the package.
    enum Option { capture, directions };
    const bool isAsking = capture_ != nullptr;
    // Both can be on together, for instance while a key is asked for on a package that uses
    // directions.
    std::vector<int> on;
    if (isAsking) on.push_back(capture);
    if (package.useDirection) on.push_back(directions);
    return {subHeading(this, say.key()),
            row({.gap = theme.spacing.xs, .padding = {theme.spacing.sm, 0}, .align = Align::Center}, {std::move(keys)})
                .height(theme.sizes.row),
            view<KSegmentedToggles<int>>(
                {.segments = {{.value = capture,
                               .label = isAsking ? settingsMessages().pressAKey() : say.addKey(),
                               .tooltip = package.keys.empty() ? say.pressThisThenTheKeyForThis()
                                                               : motionMessages().pressThisThenAnotherKeyToAdd()},
                              {.value = directions, .label = say.directions(), .tooltip = say.theMouseOrTheArrowKeysSteer()}},
                 .selected = on,
                 .onToggle = [this, id](int option) {
                     // Pressing this while a key is already asked for starts the capture anew and
                     // does not cancel it; Escape does that.
                     if (option == capture) return captureKey(id);
                     input_.editPackage(id, [](KeyPackage& edited) { edited.useDirection = !edited.useDirection; });
                 }})};
}

Views KeyPanel::gestureRows(const KeyPackage& package) {
    const PoseMessages say = poseMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QString id = package.id;
    // Holds the id by value, so the handlers below can copy this helper and still work after
    // gestureRows has returned.
    const auto edit = [this, id](std::function<void(KeyPackage&)> change) { input_.editPackage(id, change); };
    const auto moveSteps = [edit](int by) {
        // The change is added to the stored count and not to the one on display, then kept between
        // 1 and 20: one more than 20 stays 20, and one fewer than 1 stays 1.
        edit([by](KeyPackage& edited) { edited.steps = std::clamp(edited.steps + by, 1, kMostSteps); });
    };
    // For the hold and toggle gestures the count stays visible but dimmed, with both buttons
    // disabled. Its value is kept, so it is there again when the gesture goes back to step.
    const bool steps = package.gesture == KeyGesture::step;
    return {
        subHeading(this, commonMessages().mode()),
        view<KSegmentedChoice<KeyGesture>>(
            {.segments = {{.value = KeyGesture::step, .label = say.step(), .tooltip = say.eachPressAdvancesAStepOnePast()},
                          {.value = KeyGesture::hold, .label = say.hold(), .tooltip = say.onWhileHeld()},
                          {.value = KeyGesture::toggle, .label = say.toggle(), .tooltip = say.aPressFlipsItOnOrOff()}},
             .value = package.gesture,
             .onChanged = [edit](KeyGesture gesture) { edit([gesture](KeyPackage& edited) { edited.gesture = gesture; }); }}),
        row({.align = Align::Stretch},
            {row({.padding = {theme.spacing.sm, 0}, .align = Align::Center},
                 {view<KText>({.text = say.stepsCount(package.steps),
                               .color = steps ? theme.colors.textPrimary
                                              : withOpacity(theme.colors.textSecondary, kDisabledOpacity)})})
                 .expand(),
             view<KActionStrip>({.actions = {{.label = QStringLiteral("−"),
                                              .tooltip = say.oneStepFewer(),
                                              .enabled = steps && package.steps > 1,
                                              .onTap = [moveSteps] { moveSteps(-1); }},
                                             {.label = QStringLiteral("+"),
                                              .tooltip = say.oneStepMore(),
                                              .enabled = steps && package.steps < kMostSteps,
                                              .onTap = [moveSteps] { moveSteps(1); }}},
                                 .leadingDivider = true})
                 .width(2.6 * theme.sizes.row)}),
        when(package.useDirection, [&] {
            // What happens to the direction on release matters only to a package that is steered,
            // so the choice appears together with the directions setting.
            return column(
                {subHeading(this, say.release()),
                 view<KSegmentedChoice<DirectionRelease>>(
                     {.segments = {{.value = DirectionRelease::center,
                                    .label = canvasMessages().center(),
                                    .tooltip = say.lettingGoSteersBackToTheCentre()},
                                   {.value = DirectionRelease::hold,
                                    .label = say.hold(),
                                    .tooltip = say.lettingGoKeepsTheDirectionWhereIt()}},
                      .value = package.directionRelease,
                      .onChanged = [edit](DirectionRelease release) {
                          edit([release](KeyPackage& edited) { edited.directionRelease = release; });
                      }})});
        })};
}

// Offers the switch for key mode and the buttons that delete or add a package. The package may be
// null; the id is then empty, and both buttons are disabled.
View KeyPanel::footer(const KeyPackage* package) {
    const PoseMessages say = poseMessages();
    const QString id = package ? package->id : QString();
    // One key or one sample is enough to count as content. Until then the add button is disabled
    // and its tooltip says what is needed, which keeps the artist from piling up blank packages
    // with it.
    const bool hasContent = package && (!package->keys.empty() || !package->samples.empty());
    return column(
        {row({.padding = {appThemeTokensOf(this).spacing.sm, 0}},
             {view<KCheckRow>({.label = say.keyMode(),
                               .value = input_.isLive(),
                               .onChanged = [this](bool live) { input_.setLive(live); },
                               .tooltip = input_.isLive() ? say.boundKeysDriveTheirPackagesTurnOff()
                                                          : say.boundKeysAreIgnoredHereToolShortcuts()})
                  .expand()}),
         view<KActionStrip>({.actions = {{.label = say.deleteKeyPackage(),
                                          .tooltip = say.deleteTheLoadedPackage(),
                                          .enabled = package != nullptr,
                                          .onTap = [this, id] { input_.removePackage(id); }},
                                         {.label = say.addKeyPackage(),
                                          .tooltip = hasContent ? say.keepThisPackageAndStartANew() : say.giveThisPackageAKeyOrAPose(),
                                          .enabled = hasContent,
                                          .onTap = [this] { input_.addPackage(); }}}})});
}

/// The next key that is pressed joins the package's combination, and does nothing else. Escape joins none.
void KeyPanel::captureKey(const QString& package) {
    capturedFor_ = package;
    capture_ = std::make_unique<KeyCapture>([this](const QKeyEvent& press) {
        // Repeats of a key that is held down, and presses that isShortcut picks out, are passed
        // over and leave the capture open for the next press.
        if (press.isAutoRepeat() || isShortcut(press)) return;
        // Escape becomes an empty label, which ends the capture like any other key but skips the
        // edit below. The Q key gives "q", the form in which the package stores it.
        const QString key = press.key() == Qt::Key_Escape ? QString() : keyLabel(logicalKeyOf(press));
        const QString id = capturedFor_;
        capture_.reset();
        // Needed for Escape too, where no package changes and nothing else would turn the toggle
        // back from asking for a key.
        requestRebuild();
        if (!key.isEmpty()) input_.editPackage(id, [&](KeyPackage& edited) { edited.keys.insert(key); });
    });
    // The capture is a field of the panel that no watched part reports, so the rebuild that shows
    // the request for a key has to be asked for here.
    requestRebuild();
}

void KeyPanel::endCapture(const char* why) {
    // A capture that took its key has already cleared the pointer, so closing the panel afterwards
    // logs nothing.
    if (!capture_) return;
    capture_.reset();
    qCInfo(keysLog, "no key was captured: %s", why);
}

// ---- What the directions show ----

View KeyPanel::slotSection() {
    View rows;
    if (const KeyPackage* package = input_.selectedPackage()) {
        // The order is the one in which the list of key pairs shows the slots, with the centre
        // first.
        constexpr std::array kSlotOrder{DirectionSlot::centre, DirectionSlot::up, DirectionSlot::left,
                                        DirectionSlot::down, DirectionSlot::right};
        // All five rows are shown even when the package does not use directions; slotRow then
        // disables the four outer ones.
        rows = column({each(kSlotOrder, [&](DirectionSlot slot) { return slotRow(*package, slot); })});
    }
    return toolSection({.title = poseMessages().keyframes(), .content = std::move(rows), .padded = false});
}

// Builds the row of one slot, with a button that binds or updates it and one that clears it.
View KeyPanel::slotRow(const KeyPackage& package, DirectionSlot slot) {
    const PoseMessages say = poseMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QString name = slotName(slot);
    // The centre can be used without directions, since it is where an unsteered package points.
    const bool isUsed = slot == DirectionSlot::centre || package.useDirection;
    const bool isBound = package.sampleForSlot(slotPoint(slot)) != nullptr;
    const ExpressionKeyframe* const chosen = chosenExpression();
    // The first case that applies wins. With directions off, the up slot asks for them to be
    // turned on, even if an expression is chosen and the slot already has a sample.
    const QString tooltip = !isUsed   ? say.turnOnDirectionsFirst()
                            : chosen  ? say.bindTheExpressionNameAsThePose(chosen->name, name)
                            : isBound ? say.updateThePosePoseFromTheEditor(name)
                                      : say.saveTheEditorStateAsAnExpression(name);
    // The choice is read again at the time of the tap. With an expression chosen, the slot is
    // pointed at it by id; with none, the input state is asked to capture the slot instead.
    const auto assign = [this, id = package.id, slot] {
        if (const ExpressionKeyframe* expression = chosenExpression()) input_.setSlotTarget(id, slot, expression->id);
        else input_.captureSlot(id, slot);
    };
    return row({.align = Align::Stretch},
               {row({.padding = {theme.spacing.sm, 0}, .align = Align::Center},
                    {view<KText>({.text = name,
                                  .color = isUsed ? theme.colors.textPrimary
                                                  : withOpacity(theme.colors.textSecondary, kDisabledOpacity)})})
                    .expand(),
                view<KActionStrip>({.actions = {{.label = isBound ? settingsMessages().update() : say.bind(),
                                                 .tooltip = isUsed ? tooltip + u'\n' + say.keysMoveShapes() : tooltip,
                                                 .enabled = isUsed,
                                                 .onTap = assign},
                                                {.label = commonMessages().clear(),
                                                 .tooltip = say.removeThePosePose(name),
                                                 .enabled = isUsed && isBound,
                                                 .onTap = [this, id = package.id, slot] { input_.clearSlot(id, slot); }}},
                                    .leadingDivider = true})
                    .width(4.8 * theme.sizes.row)})
        .key(slot);
}

// ---- Which expression the next direction gets ----

const ExpressionKeyframe* KeyPanel::chosenExpression() const { return expressions_.selected(); }

// Lists the expressions below a first row that stands for none, in a lazy list that builds its
// rows through choiceRow.
View KeyPanel::expressionSection() {
    const auto& list = session_.document.part<ExpressionList>().expressions();
    const auto choiceRow = [this](int index) {
        // The list is fetched anew for each row, because the lazy list can ask for rows after this
        // method has returned.
        const auto& expressions = session_.document.part<ExpressionList>().expressions();
        const ExpressionKeyframe* const chosen = chosenExpression();
        if (index == 0)
            return view<KChoiceRow>({.label = poseMessages().noExpression(),
                                     .chosen = !chosen,
                                     .onTap = [this] { chooseExpression({}); }});
        // The first row takes index 0, so expression n sits at index n + 1 and an index equal to
        // the size is still valid. With three expressions, index 3 gives the last one and index 4
        // an empty view, which covers a list that has shrunk since its rows were counted.
        if (index > int(expressions.size())) return View();
        const ExpressionKeyframe& expression = expressions[std::size_t(index - 1)];
        return view<KChoiceRow>({.label = expression.name,
                                 .chosen = chosen && chosen->id == expression.id,
                                 .hairline = true,
                                 .onTap = [this, id = expression.id] { chooseExpression(id); }})
            .key(expression.id);
    };
    return toolSection({.title = poseMessages().expression(),
                        .width = KToolWidth::narrow,
                        .content = view<LazyList>({.count = 1 + int(list.size()),
                                                   .rowHeight = appThemeTokensOf(this).sizes.row,
                                                   .row = choiceRow})
                                       .expand(),
                        .padded = false});
}

// Makes an expression the current choice and, at the same time, the target of the delete service.
// An empty id takes back both.
void KeyPanel::chooseExpression(const QString& id) {
    auto& deleting = session_.part<DeleteTargetService>();
    // The callbacks below capture this local reference, and through it the controller itself and
    // not the panel. They copy the id, since the parameter is gone once this method returns.
    auto& expressions = expressions_;
    if (id.isEmpty()) {
        deleting.clear();
        return expressions.clearSelection();
    }
    deleting.choose({.list = listWithFocus(this),
                     .isHighlighted = [&expressions, id] { return expressions.isSelected(id); },
                     .remove = [&expressions, id] { expressions.remove(id); },
                     .onReplaced = [&expressions] { expressions.clearSelection(); }},
                    [&] { expressions.select(id); });
}

}  // namespace quillo
