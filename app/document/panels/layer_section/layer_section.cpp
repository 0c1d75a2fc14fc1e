/*
 * Shows one layer in a card with two panels: one tells what it is, where it lies and how it
 * blends, the other what it is clipped to. Each panel finds its layer anew in every build through
 * currentLayerOf, so that a clip pick, which moves the selection, does not change the layer shown.
 * The panels hold nothing but the session. They watch the document's notifiers, and hand changes
 * to LayerLooksEditor and ClipTargetEditor, whose effect comes back as another build.
 */
#include "app/document/panels/layer_section/layer_section.h"

#include "app/document/looks/clip_target_editor.h"
#include "app/document/looks/layer_looks_editor.h"
#include "app/document/model/document_state.h"
#include "app/document/panels/layers/layer_chips.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/kit/row_groups.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/select.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

// The caption takes a fixed width, so that the contents of rows given the same labelWidth begin at
// one edge.
View labelled(const ThemeTokens& theme, QString label, double labelWidth, Views content) {
    return row({.gap = theme.spacing.sm, .padding = {theme.spacing.sm, 0}},
               {view<KText>({.text = std::move(label), .color = theme.colors.textMuted}).width(labelWidth),
                std::move(content)})
        .height(theme.sizes.row);
}

// Expands into what the caption leaves of the row.
View value(QString text) {
    return view<KText>({.text = std::move(text), .style = &TextStyleSet::bodySecondary}).expand();
}

// There is no default case, so a compiler can warn when a new mode has no name here. The empty
// string is only for a value that is none of the enumerators.
QString blendModeName(LayerBlendMode mode) {
    const DocumentMessages say = documentMessages();
    switch (mode) {
        case LayerBlendMode::normal: return say.normal();
        case LayerBlendMode::multiply: return say.multiply();
        case LayerBlendMode::screen: return say.screen();
        case LayerBlendMode::add: return commonMessages().add();
        case LayerBlendMode::overlay: return say.overlay();
        case LayerBlendMode::softLight: return say.softLight();
        case LayerBlendMode::hardLight: return say.hardLight();
        case LayerBlendMode::colorDodge: return say.colorDodge();
        case LayerBlendMode::colorBurn: return say.colorBurn();
    }
    return {};
}

}  // namespace

// The clipped layer must win over the selection, because targets are picked by selecting them:
// while layer 2 is being clipped and layer 1 gets selected, this stays 2. With neither, the -1
// leads the panels to a null node and an empty view.
int currentLayerOf(EditorContext& session) {
    const auto layer = session.part<ClipTargetEditor>().layer();
    return layer ? *layer : session.document.selection.firstId().value_or(-1);
}

View LayerFactsPanel::build() {
    DocumentState& document = session_.document;
    // These come before the early return: a panel that is empty because nothing is selected must
    // still be built again once something is.
    watch(document.selection);
    watch(document.layers);
    watch(session_.part<ClipTargetEditor>());
    const LayerNode* layer = document.layers.layerNodeById(currentLayerOf(session_));
    if (!layer) return {};

    const DocumentMessages say = documentMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QRect area = areaOf(*layer);
    // One width for all captions. It also goes to looks(), so that blend mode and opacity line up
    // with the rows built here.
    const double label = labelColumnWidth(this, {say.layer(), commonMessages().size(), commonMessages().position(),
                                                 say.blend(), say.opacity(), say.clip()});
    return column(
        {.padding = {0, theme.spacing.sm, 0, 0}},
        {
            labelled(theme, say.layer(), label, {layerKindChip(*layer, theme), value(layer->name)}),
            labelled(theme, commonMessages().size(), label,
                     {value(commonMessages().widthHeightPx(area.width(), area.height()))}),
            labelled(theme, commonMessages().position(), label, {value(commonMessages().xY(area.x(), area.y()))}),
            looks(label),
            when(layer->kind() == LayerKind::pose,  // it lies over all that it turns
                 [&] {
                     return row({.padding = {theme.spacing.sm, theme.spacing.xs}},
                                {view<KText>({.text = canvasMessages().rightClickPicksTheLayerBelow(),
                                              .style = &TextStyleSet::smallMuted,
                                              .maxLines = 0})
                                     .expand()});
                 }),
        });
}

/// Where the layer was moved to. A group has no picture of its own: it reaches as far as what lies in it.
QRect LayerFactsPanel::areaOf(const LayerNode& layer) {
    // The node holds the place it was given in the tree, and moves are kept apart as an offset, so
    // both are added: (5, 6) moved by (10, -20) gives (15, -14). Watching the offset builds the
    // panel again on each move. The offset is rounded to whole pixels.
    const auto placed = [this](const LayerNode& one) {
        const QPointF offset = watch(session_.document.layers.looks().offsetOf(one.id)).value();
        return QRect(one.x, one.y, one.width, one.height).translated(offset.toPoint());
    };
    QRect area = placed(layer);
    // A group that does have a size of its own keeps it; only an empty one is measured by its
    // content.
    if (const auto* group = layerAs<GroupLayer>(&layer); group && area.isEmpty()) {
        // Starts from a null rectangle, which QRect leaves out of a union. One that is merely
        // empty, say 0 wide and 30 high, would still stretch the result to where it lies.
        area = {};
        // Two layers of 10 × 20 at (100, 50) and (200, 40) span x 100 to 210 and y 40 to 70, so
        // the group shows 110 × 30 at (100, 40).
        forEachLayer(group->children, [&](const LayerNode& within) { area |= placed(within); });
    }
    return area;
}

/// With several layers selected, the images of all of them.
std::vector<int> LayerFactsPanel::chosenImages() {
    const auto& editor = session_.part<LayerLooksEditor>();
    // A set, so that an image yielded by two of the selected layers counts once in the average
    // opacity.
    OrderedSet<int> images;
    // During a pick the selection holds the targets. The controls must stay with the layer that is
    // being clipped, or they would change the targets instead.
    if (session_.part<ClipTargetEditor>().layer()) return editor.imagesOf(currentLayerOf(session_));
    for (const int layer : session_.document.selection.selectedIds())
        for (const int image : editor.imagesOf(layer)) images.insert(image);
    return {images.begin(), images.end()};
}

// Without images there is nothing to blend, and both rows are left out, as for a group that yields
// none.
Views LayerFactsPanel::looks(double labelWidth) {
    const std::vector<int> images = chosenImages();
    if (images.empty()) return {};
    LayerLookNotifiers& looks = session_.document.layers.looks();
    // Each image has its own notifiers, and the values shown are drawn from all images, so one
    // left unwatched would leave them stale. The ids must belong to nodes in the tree, since the
    // node's own value is read here too.
    for (const int image : images) {
        watch(looks.opacityOf(image, session_.document.layers.layerNodeById(image)->opacity));
        watch(looks.blendModeOf(image, session_.document.layers.layerNodeById(image)->blendMode()));
    }
    // The callbacks below run long after this build has returned. They therefore copy the image
    // ids, and refer only to the editor, which is a part of the session.
    auto& editor = session_.part<LayerLooksEditor>();
    const DocumentMessages say = documentMessages();
    std::vector<KOption<LayerBlendMode>> modes;
    for (const LayerBlendMode mode : enumMembers<LayerBlendMode>()) modes.push_back({mode, blendModeName(mode)});
    // The slider counts in percent and the editor in fractions: 0.5 shows as 50, and 20 is set as
    // 0.2. Only beginOpacity is told the images, so it has to come before setOpacity, and
    // commitOpacity ends the change.
    return {
        labelled(appThemeTokensOf(this), say.blend(), labelWidth,
                 {view<KSelect<LayerBlendMode>>(
                     {.label = say.blendMode(),
                      .options = std::move(modes),
                      .value = editor.commonBlendMode(images),
                      .placeholder = commonMessages().mixed(),
                      .onChanged = [&editor, images](LayerBlendMode mode) { editor.setBlendMode(images, mode); }})}),
        view<KNumberSlider>({.label = say.opacity(),
                             .value = 100 * editor.averageOpacity(images),
                             .max = 100,
                             .format = {.decimals = 0, .unit = QStringLiteral("%")},
                             .labelColor = appThemeTokensOf(this).colors.textMuted,
                             .labelWidth = labelWidth,
                             .onChangeStart = [&editor, images] { editor.beginOpacity(images); },
                             .onChanged = [&editor](double percent) { editor.setOpacity(percent / 100); },
                             .onChangeEnd = [&editor] { editor.commitOpacity(); }}),
    };
}

View LayerClipPanel::build() {
    DocumentState& document = session_.document;
    auto& editor = watch(session_.part<ClipTargetEditor>());
    watch(document.selection);
    watch(document.layers);
    const int id = currentLayerOf(session_);
    const LayerNode* layer = document.layers.layerNodeById(id);
    if (!layer) return {};

    const DocumentMessages say = documentMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const bool isImage = layer->kind() == LayerKind::image, isUnified = layer->kind() == LayerKind::unifiedImage;
    // Only a plain image has targets of its own here; for other kinds the list stays empty. During
    // a pick the list already follows the selection, before anything is committed.
    const std::vector<int> targets =
        isImage ? watch(document.layers.looks().clipTargetsOf(id)).value() : std::vector<int>();
    // currentLayerOf puts the clipped layer first, so this holds for as long as the pick lasts,
    // whatever gets selected meanwhile.
    const bool picking = editor.layer() == id;

    // The values are what choose() tells apart: 0 starts or commits, 1 cancels, 2 clears.
    std::vector<KSegment<int>> picks{
        {.value = 0,
         .label = picking ? commonMessages().commit() : commonMessages().set(),
         .tooltip = picking ? say.commitClipToTheSelectedLayerS() : say.clipToLayersPickTheTargetsThen()}};
    if (picking) picks.push_back({.value = 1, .label = commonMessages().cancel()});
    const KSegment<int> clear{.value = 2,
                              .label = commonMessages().clear(),
                              .tooltip = targets.empty() ? say.notClipped() : say.clipToNothing(),
                              .enabled = !targets.empty()};
    // While picking, one strip has no room for all three.
    std::vector<KSegment<int>> others;
    if (isImage) (picking ? others : picks).push_back(clear);
    // Option 0 has two meanings, so the editor is asked at the moment of the press whether this
    // layer is being clipped: if so the pick is finished, else one starts.
    const auto choose = [&editor, id](int option) {
        if (option == 1) editor.cancel();
        else if (option == 2) editor.clear(id);
        else if (editor.layer() == id) editor.finish();
        else editor.start(id);
    };
    // Only the first button is ever lit, and only during a pick, when it reads as commit.
    const auto strip = [&](std::vector<KSegment<int>> options) {
        return view<KSegmentedStrip>({.segments = std::move(options),
                                      .isSelected = [picking](int option) { return picking && option == 0; },
                                      .onSelect = choose});
    };
    // The unified layer is asked for first: its target list is empty here, and it would otherwise
    // be called not clipped.
    const QString state = isUnified         ? say.onMembers()
                          : targets.empty() ? say.notClipped()
                                            : layerNames(document, targets);
    // Groups and pose layers get the line of text alone. A unified image can start a pick but has
    // no button to clear.
    return column({.padding = {0, theme.spacing.sm, 0, 0}},
                  {
                      row({.padding = {theme.spacing.sm, 0}},
                          {view<KText>({.text = state, .color = theme.colors.textMuted}).expand()})
                          .height(theme.sizes.row),
                      when(isImage || isUnified,
                           [&] { return edgedGroup({.top = true, .bottom = true}, {strip(std::move(picks)).expand()}); }),
                      when(!others.empty(), [&] { return strip(std::move(others)); }),
                  });
}

// ---- The card ----

View LayerSection::build() {
    watch(session_.document.selection);
    watch(session_.document.layers);
    const LayerNode* layer = session_.document.layers.layerNodeById(currentLayerOf(session_));
    if (!layer) return {};
    const DocumentMessages say = documentMessages();
    // The inner panels get only the session, and find and watch their layer themselves. This build
    // needs the layer for the section title, which names its kind.
    const auto facts = [this] { return std::make_unique<LayerFactsPanel>(session_); };
    const auto clip = [this] { return std::make_unique<LayerClipPanel>(session_); };
    // The same sections for every layer: the cards beside this one keep their widths.
    return view<KToolCard>({.title = say.layer(),
                            .key = "layer",
                            .sections = {toolSection({.title = layerKindName(layer->kind()),
                                                      .elastic = true,
                                                      .content = widget<LayerFactsPanel>(facts),
                                                      .padded = false,
                                                      .id = "facts"}),
                                         toolSection({.title = say.clip(),
                                                      .width = KToolWidth::narrow,
                                                      .content = widget<LayerClipPanel>(clip),
                                                      .padded = false})}});
}

}  // namespace quillo
