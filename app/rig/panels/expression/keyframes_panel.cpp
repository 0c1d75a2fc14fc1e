/*
 * Builds the list of saved expressions, and the card that adds new ones and relaxes poses and
 * expressions towards base. Both panels keep references only: they watch the document's list and
 * the controller, and describe themselves anew from these. Changes go the other way, from a row, a
 * menu or a text field through ExpressionController. Actions that may run later carry an
 * expression's id, not a reference to it.
 */
#include "app/rig/panels/expression/keyframes_panel.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/viewport.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/panels/parts/entry_menu.h"
#include "app/rig/poses/pose_eye_controller.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text_field_row.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {

namespace {

// The slider counts in percent and RelaxSlider in fractions: an amount of 0.25 shows as 25 %, and
// a drag to 40 calls set(0.4). A change is framed by begin and end, with any number of set calls
// between them. `relax` is held by reference and must outlive the row.
KNumberSlider::Props relaxRow(RelaxSlider& relax, QString label, QString tooltip) {
    return {.label = std::move(label),
            .value = live(relax, [&relax] { return 100 * relax.amount(); }),
            .max = 100,
            .format = {.decimals = 0, .unit = QStringLiteral("%")},
            .tooltip = std::move(tooltip),
            .onChangeStart = [&relax] { relax.begin(); },
            .onChanged = [&relax](double percent) { relax.set(percent / 100); },
            .onChangeEnd = [&relax] { relax.end(); }};
}

}  // namespace

KeyframesPanel::KeyframesPanel(EditorContext& session)
    : session_(session), expressions_(session.part<ExpressionController>()) {}

View KeyframesPanel::build() {
    // The list gives the names and the count, the controller the selection that the rows show.
    // Both are watched before the early return, so an empty panel also learns of the first
    // expression.
    const auto& list = watch(session_.document.part<ExpressionList>()).expressions();
    watch(expressions_);
    if (list.empty()) return view<KEmptyState>({.icon = "smile", .message = poseMessages().noKeyframesYet()});
    return view<LazyList>({.count = int(list.size()),
                           .rowHeight = appThemeTokensOf(this).sizes.row,
                           .row = [this](int index) { return expressionRow(index); }});
}

View KeyframesPanel::expressionRow(int index) {
    const auto& list = session_.document.part<ExpressionList>().expressions();
    // A row may be asked for after the list has shrunk; an empty view then replaces a read past
    // the end.
    if (index >= int(list.size())) return {};
    const ExpressionKeyframe& expression = list[std::size_t(index)];
    auto& expressions = expressions_;
    // The id is copied because `expression` refers into the list, where an insertion or a removal
    // can invalidate it before the action runs. The controller is captured by itself, so the
    // action doesn't reach through the panel.
    const auto remove = [&expressions, id = expression.id] { expressions.remove(id); };
    // The key is the id, which stays the same when a rename changes the title or a removal further
    // up changes the index.
    return view<KRow>({.title = expression.name,
                       .selected = expressions_.isSelected(expression.id),
                       .onTap =
                           [this, id = expression.id, remove] {
                               // Selecting the row and telling what a delete would remove go into
                               // one call. `isHighlighted` asks the controller each time it is
                               // called, so it follows later changes of the selection.
                               session_.part<DeleteTargetService>().choose(
                                   {.list = listWithFocus(this),
                                    .isHighlighted = [&expressions = expressions_, id] { return expressions.isSelected(id); },
                                    .remove = remove},
                                   [&] { expressions_.select(id); });
                           },
                       .onContextMenu =
                           [this, id = expression.id, name = expression.name, remove](QPoint at) {
                               // The menu shows the name as it was when the row was built, while
                               // renaming and deleting go by id.
                               showEntryMenu(this,
                                             {.name = name,
                                              .renameTitle = poseMessages().renameExpression(),
                                              .onRename = [&expressions = expressions_,
                                                           id](const QString& to) { expressions.rename(id, to); },
                                              .onDelete = remove},
                                             at);
                           }})
        .key(expression.id);
}

NewExpressionPanel::NewExpressionPanel(EditorContext& session)
    : session_(session),
      expressions_(session.part<ExpressionController>()),
      list_(session.document.part<ExpressionList>()),
      poses_(session.part<PoseEyeController>()) {}

View NewExpressionPanel::build() {
    watch(expressions_);
    watch(list_);  // names the next one
    return view<KToolCard>(
        {.title = poseMessages().expression(), .key = "expression", .sections = {newSection(), relaxSection()}});
}

// The field starts with the next free name, so the button works without any typing and the first
// expression can become "Expression 1". `onSubmit` keeps a reference to the controller, which must
// outlive the view.
View newExpressionRow(ExpressionController& expressions) {
    const PoseMessages say = poseMessages();
    return view<KTextFieldRow>({.value = expressions.nextFreeName(),
                                .hint = say.keyframeName(),
                                .button = commonMessages().add(),
                                .buttonTooltip = say.saveTheEditorsCurrentStateAsA() + u'\n' + say.looksNeedACage(),
                                .onSubmit = [&expressions](const QString& name) { expressions.createNamed(name); }});
}

View NewExpressionPanel::newSection() {
    const PoseMessages say = poseMessages();
    return toolSection({.title = say.keyframe(),
                        .width = KToolWidth::narrow,
                        .elastic = true,
                        .content = column({newExpressionRow(expressions_)}),
                        .padded = false});
}

// The two sliders act on separate amounts, one for poses and one for expressions. They read them
// through `live`, which matters for the pose side, since build() doesn't watch `poses_`. Of the
// two buttons, the first changes only the view, while the second changes the head pose.
View NewExpressionPanel::relaxSection() {
    const PoseMessages say = poseMessages();
    return toolSection(
        {.title = say.moveTowardBase(),
         .elastic = true,
         .content = column({alignedSliders(
             this, {relaxRow(poses_.relax, say.pose(), say.posesBetweenAsAuthoredLeftAndBase()),
                    relaxRow(expressions_.relax, say.expression(), say.expressionBetweenAsAuthoredLeftAndBase())})}),
         .footer = view<KActionStrip>(
             {.actions = {{.label = say.fitInView(), .onTap = [this] { fitInView(); }},
                          {.label = say.returnToCentre(), .onTap = [this] { poses_.resetHeadPose(); }}}}),
         .rows = true});
}

void NewExpressionPanel::fitInView() {
    // Without an open drawing there is no size to fit, and the view stays as it is.
    if (const LayerDocument* const drawing = session_.document.layers.document())
        session_.viewport.fitToView(QSizeF(drawing->width, drawing->height));
}

}  // namespace quillo
