/*
 * Shows menus, prompts, a colour popup, pickers, document tabs and tool cards in the gallery.
 * FloatingSamples is a panel of its own because what it opens needs a widget to belong to and a
 * menu bar controller that lasts between builds; the other sections are plain functions that build
 * views. They share one GalleryState: results of the prompts and the colour popup land in its
 * name, while chosen and checked tie together controls in different sections.
 */
#include "app/ui/gallery/sections.h"

#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/ui/gallery/samples.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/color_picker.h"
#include "app/ui/kit/option_list.h"
#include "app/ui/kit/text_field_row.h"
#include "app/ui/kit/card.h"
#include "app/ui/kit/dialog.h"
#include "app/ui/kit/document_tab.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/menu.h"
#include "app/ui/kit/menu_bar.h"
#include "app/ui/kit/state_box.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/tool_card.h"

namespace quillo {

namespace {

// Makes a fresh list on each call, so the mark on the second item follows state.checked as it is
// at that moment. The third item has a reason and no action, and the submenus go two levels deep.
std::vector<KMenuItem> sampleMenu(GalleryState& state) {
    const auto tap = [&state] { state.change([&] { ++state.taps; }); };
    const auto flip = [&state] { state.change([&] { state.checked = !state.checked; }); };
    return {
        {.label = commonMessages().renameName("Left eye"), .icon = "pencil", .shortcut = "F2", .onTap = tap},
        {.label = poseMessages().selectLayers(), .marked = state.checked, .onTap = flip},
        {.label = commonMessages().apply(), .shortcut = "Ctrl+Shift+V", .reason = "Nothing was copied yet"},
        menuSeparator(),
        {.label = canvasMessages().lattice(),
         .items = {{.label = motionMessages().newClip(), .onTap = tap},
                   {.label = trackerMessages().mocap(), .items = {{.label = commonMessages().play(), .onTap = tap}}}}},
        {.label = commonMessages().deleteSelected(), .tone = KRowActionTone::danger, .onTap = tap}};
}

/// The panel around a control that opens something, as a real panel would be.
class FloatingSamples final : public Panel {
public:
    explicit FloatingSamples(GalleryState& state) : state_(state) {}

protected:
    View build() override {
        const ThemeTokens& theme = appThemeTokensOf(this);
        watch(state_);
        watch(bar_);
        Views lines;
        for (const KMenuItem& item : sampleMenu(state_)) {
            // The argument is worked out before add runs, so lines is empty only for the first
            // item and only that row is drawn as current. Submenus are not walked; an item with
            // children gives one row.
            lines.add(view<KMenuRow>({.item = item, .current = lines.empty(), .iconColumn = true}));
        }
        const auto opens = [this](QString label, std::function<void()> open) {
            return view<KButton>({.label = std::move(label), .variant = KButtonVariant::subtle, .onTap = open});
        };
        const auto title = [&](QString label) {
            // The titles share bar_ by pointer, so they belong to one bar, while each gets its own
            // list of items.
            return view<KMenuBarButton>({.bar = &bar_, .label = std::move(label), .items = sampleMenu(state_)});
        };
        return row({.gap = theme.spacing.md},
                   {column({.padding = Padding(theme.spacing.xs),
                            .border = theme.colors.border,
                            .radius = theme.card.radius},
                           {std::move(lines)})
                        .width(theme.sizes.rackRegular),
                    column({.gap = theme.spacing.xs},
                           {row({title(editorMessages().rig()), title(trackerMessages().mocap()),
                                 title(hubMessages().runtime())}),
                            opens("Menu below", [this] { showMenuBelow(this, sampleMenu(state_)); }),
                            opens("Action sheet", [this] { showThemedMenu(this, sampleMenu(state_)); }),
                            opens("Text prompt", [this] { spawn(rename(), "gallery"); }),
                            opens("Question", [this] { spawn(remove(), "gallery"); }),
                            opens("Colour",
                                  [this] {
                                      // The popup point is 300 to the right of this panel's top
                                      // left corner, turned into screen coordinates. The pick is
                                      // stored as text: the starting colour itself would give
                                      // #2bb3d6.
                                      showColorPopup(this, mapToGlobal(QPoint(300, 0)), QColor(0x2BB3D6),
                                                      [this](QColor color) {
                                                          state_.change([&] { state_.name = color.name(); });
                                                      });
                                  }),
                            view<KText>({.text = state_.name, .style = &TextStyleSet::smallMuted})})
                        .expand()})
            .onContextMenu([this](QPoint at) { pushThemedPopupRoute(this, sampleMenu(state_), at); });
    }

private:
    // Title and starting text are read before the wait; the code after it runs once the prompt has
    // been answered, and still uses state_.
    Task<> rename() {
        const QString title = commonMessages().renameName(state_.name);
        const std::optional<QString> name = co_await askText(this, title, state_.name);
        // An empty optional means no answer and leaves the name alone. An empty string is still an
        // answer and would be stored.
        if (name) state_.change([&] { state_.name = *name; });
    }
    // Nothing is really deleted: a yes only replaces the name, which the text under the buttons
    // then shows. A no leaves the state as it was.
    Task<> remove() {
        const QString title = poseMessages().deleteRig();
        const QString text = documentMessages().thisProjectWasSavedByANewer();
        const bool sure = co_await askWhether(this, title, text, title);
        if (sure) state_.change([&] { state_.name = QStringLiteral("Deleted"); });
    }

    GalleryState& state_;
    KMenuBarController bar_;
};

// The boxes all read and write the one state.checked, so ticking one label ticks the whole list,
// and any other list made with the same state.
View checks(GalleryState& state, const QStringList& labels) {
    return column({each(labels, [&](const QString& label) {
        return view<KCheckLabel>({.label = label,
                                  .checked = state.checked,
                                  .onChanged = [&state](bool on) { state.change([&] { state.checked = on; }); }})
            .height(28);
    })});
}

}  // namespace

// The theme is not passed on, since the panel looks up its own tokens when it builds. The factory
// keeps state by reference, so state must outlive the widget.
View floatingSamples(GalleryState& state, const ThemeTokens&) {
    return widget<FloatingSamples>([&state] { return std::make_unique<FloatingSamples>(state); });
}

// The option values 0 to 2 are also the tab indexes in tabSamples, so choosing Screen selects the
// third tab there. The first two text rows submit into state.name; the third is disabled and has
// no onSubmit.
View pickerSamples(GalleryState& state, const ThemeTokens& theme) {
    const auto rename = [&state](QString name) { state.change([&] { state.name = name; }); };
    return row(
        {.gap = theme.spacing.md},
        {view<KColorPicker>({.color = QColor(0x6CC287)}).width(theme.sizes.rackRegular),
         view<KOptionList<int>>({.options = {{0, "Normal"}, {1, "Multiply"}, {2, "Screen"}},
                                 .value = state.chosen,
                                 .onChanged = [&state](int value) { state.change([&] { state.chosen = value; }); }})
             .width(theme.sizes.rackCompact),
         column({view<KTextFieldRow>({.value = state.name, .button = "Add", .onSubmit = rename}),
                 view<KTextFieldRow>({.label = "Name", .hint = "Pose 7", .busy = true, .onSubmit = rename}),
                 view<KTextFieldRow>({.label = "Name", .value = "Locked", .enabled = false})})
             .expand()});
}

View tabSamples(GalleryState& state, const ThemeTokens& theme) {
    const QStringList names{"Ginkgo", "Rowan", "A portrait with a very long name indeed"};
    return row(
        {.gap = theme.spacing.xs, .fill = theme.colors.bgBar},
        {each(names,
              [&](const QString& name, int index) {
                  // The index is copied into the callback because the parameter is gone after the
                  // call. onClose is set but empty, so closing leaves the tab in place.
                  return view<KDocumentTab>({.label = name,
                                             .selected = state.chosen == index,
                                             .onTap = [&state, index] { state.change([&] { state.chosen = index; }); },
                                             .onClose = [] {}});
              }),
         held(view<KDocumentTab>({.label = "Pointed at", .onTap = [] {}}), {.hovered = true}),
         held(view<KDocumentTab>({.label = "Focused", .onTap = [] {}}), {.focused = true}),
         view<KIconButton>({.icon = "plus", .tooltip = "New", .onTap = [] {}})});
}

View toolCardSamples(GalleryState& state, const ThemeTokens& theme) {
    const auto card = [&](QString title, QString key, Views sections) {
        return view<KToolCard>({.title = std::move(title), .key = std::move(key), .sections = std::move(sections)});
    };
    const QStringList marks{"Displacement", "Classify", "Bind"};
    // The first row sets a card with narrow and compact sections beside an expanded card with a
    // flex section. The second squeezes six cards to a width of 60, with a section that has
    // neither title nor content.
    return column(
        {.gap = theme.spacing.sm},
        {plainCard(
             theme,
             row({card(canvasMessages().lattice(), "lattice",
                       {toolSection({.title = "Build", .width = KToolWidth::narrow, .content = checks(state, marks)}),
                        toolSection(
                            {.title = "Visualise", .width = KToolWidth::compact, .content = checks(state, marks)})}),
                  card(trackerMessages().mocap(), "device",
                       {toolSection({.title = motionMessages().warpTiming(),
                                     .width = KToolWidth::flex,
                                     .content = checks(state, marks)})})
                      .expand()}))
             .height(150),
         row({.gap = theme.spacing.xs},
             {each(QStringList{"pose", "expression", "transition", "animation", "key-mode", "physics"},
                   [&](const QString& key) {
                       return card(key, key, {toolSection({.width = KToolWidth::compact})}).width(60);
                   })})
             .height(110)});
}

}  // namespace quillo
