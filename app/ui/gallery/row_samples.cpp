/*
 * Generates the sample layers and builds two views from them and the rest of the gallery state: a
 * set of row controls and an editable layer tree. The row controls share chosen and checked, so
 * acting on one control alters what others show. The tree draws its rows by index, but its
 * handlers remember the layer's id and look the layer up again when they run, because a drop can
 * reorder the vector in between. Edits are made inside state.change, so listeners are notified
 * once the edit is complete.
 */
#include "app/ui/gallery/sections.h"

#include "app/l10n/pose_messages.h"
#include "app/ui/gallery/samples.h"
#include "app/ui/kit/badges.h"
#include "app/ui/kit/choice_rows.h"
#include "app/ui/kit/commit_on_leave_field.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/row_groups.h"
#include "app/ui/kit/row_parts.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {

// Makes 400 layers with ids from 1 to 400. An id that leaves remainder 1 when divided by 8 becomes
// a group, so ids 1, 9, 17 and so on up to 393 give 50 groups, each followed by seven strands.
std::vector<SampleLayer> sampleLayers() {
    std::vector<SampleLayer> layers;
    for (int i = 1; i <= 400; ++i) {
        const bool group = i % 8 == 1;
        // The last value is the level: !group converts to 0 for a group and 1 for a strand. The
        // visible flag keeps its default of true.
        layers.push_back(
            {i, group ? QStringLiteral("Hair %1").arg(i) : QStringLiteral("Flyaway strand %1").arg(i), !group});
    }
    return layers;
}

View rowSamples(GalleryState& state, const ThemeTokens& theme) {
    // Works in two steps: choose(id) returns a handler without arguments that has the id stored in
    // it. Rows take that handler as it is, while the choice list, which passes an id to its
    // callback, has to call the result at once, hence choose(id)().
    const auto choose = [&state](int id) { return [&state, id] { state.change([&] { state.chosen = id; }); }; };
    // The badge count is derived from the id, so the three rows show 4, 8 and 12.
    const auto list = [&](int id, QString title, KRowDensity density) {
        return view<KRow>({.title = std::move(title),
                           .subtitle = "12 keys, 2.4 s",
                           .icon = "layers",
                           .trailing = {view<KCountBadge>({.count = id * 4})},
                           .density = density,
                           .selected = state.chosen == id,
                           .onTap = choose(id)});
    };
    // The first three rows and the choice list both go by state.chosen, so picking "Third" also
    // selects the spacious row. In the same way the header row and the "Displacement" check share
    // state.checked: the header inverts it, whereas the check stores the value it is given.
    return row(
        {.gap = theme.spacing.md},
        {column({list(1, "Compact", KRowDensity::compact), list(2, "Regular", KRowDensity::regular),
                 list(3, poseMessages().pairTheActiveExpressionWithTheArmed(), KRowDensity::spacious),
                 held(view<KRow>({.title = "Under the pointer", .onTap = [] {}}), {.hovered = true}),
                 held(view<KRow>({.title = "With the focus", .onTap = [] {}}), {.focused = true}),
                 view<KHeaderRow>({.title = "Header row",
                                   .trailing = {view<KCountBadge>({.count = 3})},
                                   .expanded = state.checked,
                                   .onTap = [&state] { state.change([&] { state.checked = !state.checked; }); }})})
             .width(230),
         column({view<KCheckRow>({.label = "Displacement",
                                  .value = state.checked,
                                  .onChanged = [&state](bool on) { state.change([&] { state.checked = on; }); }}),
                 view<KCheckRow>({.label = "Classify", .onChanged = [](bool) {}}),
                 view<KCheckRow>({.label = "Disabled",
                                  .value = true,
                                  .onChanged = [](bool) {},
                                  .tooltip = "Build a cage first",
                                  .enabled = false}),
                 view<KChoiceList<int>>({.options = {{1, "Ring"}, {2, "Second"}, {3, "Third"}},
                                         .value = state.chosen,
                                         .onChanged = [choose](int id) { choose(id)(); }})})
             .width(190),
         insetBox({view<KLabelValueRow>({.label = "Size", .value = "194 × 99 px"}),
                   view<KLabelValueRow>({.label = "Position", .value = "(927, 1016)"}),
                   row({view<KRowAction>({.label = "Open", .onTap = [] {}}),
                        view<KRowAction>({.label = "Delete", .onTap = [] {}, .tone = KRowActionTone::danger}),
                        view<KRowAction>({.label = "Send"})}),
                   row({.gap = theme.spacing.xs}, {view<KKeyCaptureBox>({.text = "Ctrl+Shift+Z", .onTap = [] {}}),
                                                   view<KKeyCaptureBox>({.listening = true, .onTap = [] {}})}),
                   view<CommitOnLeaveField>(
                       {.value = state.name,
                        .onCommit = [&state](QString text) { state.change([&] { state.name = text; }); },
                        .framed = true,
                        .monospace = true})})
             .width(190)});
}

// Shows the tree in a box nine compact rows high. The row callback takes its own copy of the theme
// colours but refers to the state, so it reads the current layers each time it builds a row.
View treeSamples(GalleryState& state, const ThemeTokens& theme) {
    return row(
        {view<LazyList>(
             {.count = int(state.tree.size()),
              .rowHeight = theme.sizes.rowCompact,
              .row =
                  [&state, colors = theme.colors](int index) {
                      // This reference is good only while the row is being built, since a later
                      // erase or insert moves the elements. That is why the handlers below capture
                      // id and not layer.
                      const SampleLayer& layer = state.tree[std::size_t(index)];
                      const int id = layer.id;
                      // Returns an iterator to the layer with that id, or end() if there is none.
                      // The handlers dereference the result directly, so they rely on the id being
                      // in the tree. They hold a copy of this lambda, which itself refers to the
                      // state.
                      const auto find = [&state](int id) {
                          return std::find_if(state.tree.begin(), state.tree.end(),
                                              [&](const SampleLayer& each) { return each.id == id; });
                      };
                      // "Image" is active on every row, "Mesh" on even ids and "Clip" on multiples
                      // of 5: layer 10 has all three active, layer 9 only the first.
                      const auto badge = [](QString label, QColor color, bool on) {
                          return view<KLetterBadge>({.label = std::move(label), .color = color, .active = on});
                      };
                      // Level 0 makes a row a heading with an open fold, and other levels make it
                      // a leaf. The fold depends on the level alone, as onToggle does nothing. The
                      // row's key is the id and not the index, so it stays with the layer when a
                      // drop reorders the tree.
                      return view<KRow>(
                                 {
                                     .title = layer.name,
                                     .level = layer.level,
                                     .fold = layer.level == 0 ? KRowFold::open : KRowFold::leaf,
                                     .leading = {view<KIconButton>(
                                         {.icon = "eye",
                                          .tooltip = "Hide",
                                          .size = KIconSize::small,
                                          .color = colors.textMuted,
                                          .onTap = [=, &state] { state.change([&] { find(id)->visible ^= true; }); }})},
                                     .trailing = {badge("Image", colors.textMuted, true),
                                                  badge("Mesh", colors.layerMesh, id % 2 == 0),
                                                  badge("Clip", colors.layerClip, id % 5 == 0)},
                                     .density = KRowDensity::compact,
                                     .selected = state.chosen == id,
                                     .heading = layer.level == 0,
                                     .faint = !layer.visible,
                                     .onTap = [&state, id] { state.change([&] { state.chosen = id; }); },
                                     .onContextMenu = [&state,
                                                       id](QPoint) { state.change([&] { state.renaming = id; }); },
                                     .onToggle = [] {},
                                     .renaming = state.renaming == id,
                                     .onRenameStart = [&state, id] { state.change([&] { state.renaming = id; }); },
                                     .onRenamed =
                                         [=, &state](QString name) {
                                             // Ends the renaming and stores the name in one
                                             // change, so listeners never see one without the
                                             // other. Zero matches no layer, because ids start at
                                             // 1.
                                             state.change([&] {
                                                 state.renaming = 0;
                                                 find(id)->name = name;
                                             });
                                         },
                                     .dragging = {.id = id,
                                                  .kind = "sample layer",
                                                  .onDrop =
                                                      [=, &state](std::int64_t dragged, KRowDrop place) {
                                                          // Moves one layer next to the target row. With ids 1
                                                          // to 5 in order, dropping 5 before 3 gives 1, 2, 5,
                                                          // 3, 4; dropping it after or into 3 gives 1, 2, 3,
                                                          // 5, 4.
                                                          state.change([&] {
                                                              const auto from = find(int(dragged));
                                                              // The copy has to be taken before the erase, which
                                                              // destroys the element and invalidates the iterator.
                                                              SampleLayer moved = *from;
                                                              state.tree.erase(from);
                                                              // Dropping into a row gives level 1, while dropping
                                                              // before or after it takes over the target's own
                                                              // level.
                                                              moved.level =
                                                                  place == KRowDrop::into ? 1 : find(id)->level;
                                                              // The target is looked up again after the erase,
                                                              // because removing an element in front of it shifts
                                                              // it by one place.
                                                              state.tree.insert(
                                                                  find(id) + (place == KRowDrop::before ? 0 : 1),
                                                                  moved);
                                                          });
                                                      }},
                                 })
                          .key(id);
                  }})
             .width(250)
             .height(9 * theme.sizes.rowCompact),
         spring()});
}

}  // namespace quillo
