/*
 * Lists the key packages of the document, each as a heading with its binding and gesture, followed
 * by a row for each expression that its keys bring up. The build watches the packages, the
 * expressions and the thumbnails, then turns each package into rows, and each sample into a row
 * with a name and a picture. It reads the document and changes nothing in it.
 */
#include "app/rig/panels/key/key_pairs_panel.h"

#include <array>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/keys/rig_input_state.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/panels/parts/expression_parts.h"
#include "app/rig/thumbnails/expression_thumbnails.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

// The lower-case names follow the binding in a heading, as in "Q · step".
QString gestureName(KeyGesture gesture) {
    switch (gesture) {
        case KeyGesture::step: return poseMessages().stepLower();
        case KeyGesture::hold: return poseMessages().holdLower();
        case KeyGesture::toggle: return poseMessages().toggleLower();
    }
    return {};
}

}  // namespace

View KeyPairsPanel::build() {
    const auto& packages = watch(session_.document.part<KeyPackageList>()).packages();
    // The result is not used here, but sampleRow reads names from this list, so a renamed or
    // removed expression has to rebuild the panel. The thumbnails are watched for the same reason.
    watch(session_.document.part<ExpressionList>());
    watch(session_.part<ExpressionThumbnails>());
    if (packages.empty()) return view<KEmptyState>({.icon = "keyboard", .message = poseMessages().noKeysBoundYetBindThemIn()});
    return scrolling(column({each(packages, [this](const KeyPackage& package) {
        // The package id as key ties each group of rows to its package rather than to its place in
        // the list.
        return column({rowsOf(package)}).key(package.id);
    })}));
}

Views KeyPairsPanel::rowsOf(const KeyPackage& package) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const CommonMessages say = commonMessages();
    Views rows;
    rows.add(view<KRow>({.title = say.firstSecondText(bindingLabel(package), gestureName(package.gesture)), .heading = true}));
    // The early return also guarantees that samples.front() further down has an element to return.
    if (package.samples.empty()) {
        rows.add(row({.padding = {theme.spacing.sm, theme.spacing.xs}},
                     {view<KText>({.text = poseMessages().noExpression(), .style = &TextStyleSet::smallMuted}).expand()}));
        return rows;
    }
    // The binding label stands in when a package has samples but no keys yet, so that its rows
    // still have a title.
    const QString keys = package.keys.empty() ? bindingLabel(package) : package.comboLabel(shownKey);
    // Without directions a package shows its first sample alone, even if it holds several.
    if (!package.useDirection) {
        rows.add(sampleRow(keys, package.samples.front()));
        return rows;
    }
    constexpr std::array kSlots{DirectionSlot::centre, DirectionSlot::up, DirectionSlot::left, DirectionSlot::down,
                                DirectionSlot::right};
    // Slots without a sample are left out. With samples at the centre and up, a package on Q gets
    // two rows: one titled with the key alone and one that joins the key with the name of the up
    // slot.
    for (const DirectionSlot slot : kSlots)
        if (const KeyPackageSample* sample = package.sampleForSlot(slotPoint(slot)))
            rows.add(sampleRow(slot == DirectionSlot::centre ? keys : say.leftPlusRight(keys, slotName(slot)), *sample));
    return rows;
}

View KeyPairsPanel::sampleRow(QString title, const KeyPackageSample& sample) {
    // The pointer is null both when the sample has no expression id and when findById finds none
    // for it. Either way the row says that there is no expression, and the thumbnail helper
    // receives the null pointer.
    const ExpressionKeyframe* const expression =
        sample.exprId ? session_.document.part<ExpressionList>().findById(*sample.exprId) : nullptr;
    const bool isNamed = expression && !expression->name.isEmpty();
    return view<KRow>({.title = std::move(title),
                       .subtitle = isNamed ? expression->name : poseMessages().noExpression(),
                       .leading = {expressionThumbnail(session_, expression, appThemeTokensOf(this).sizes.rowSpacious - 6)},
                       .density = KRowDensity::spacious});
}

}  // namespace quillo
