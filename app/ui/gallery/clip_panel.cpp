/*
 * Shows a searchable list of sample clips and holds the store behind it. Buttons call the store's
 * add, remove or play; the store changes its data and then notifies, and the panel, which watches
 * both the store and the search text, builds its rows again from what matching returns. The panel
 * only borrows the store, so the store must outlive it.
 */
#include "app/ui/gallery/clip_panel.h"

#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/panel_header.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

View ClipPanel::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const MotionMessages say = motionMessages();
    watch(clips_);
    watch(search_);
    const std::vector<SampleClip> clips = clips_.matching(search_.text());
    return column({
        view<KPanelHeader>({
            .title = say.clips(),
            .actions = {view<KIconButton>(
                {.icon = "plus", .tooltip = say.newClip(), .onTap = [this] { clips_.add(); }})},
            .fill = theme.panel.headingColorLeft,
        }),
        view<KSearchField>({.text = search_, .hint = say.searchClips()}),
        when(clips.empty(), [&] { return view<KEmptyState>({.icon = "search", .message = say.noClips()}); }),
        scrolling(column({each(clips, [this](const SampleClip& clip) { return clipRow(clip); })})).expand(),
    });
}

View ClipPanel::clipRow(const SampleClip& clip) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const CommonMessages say = commonMessages();
    // The id is copied because clip refers into the vector local to build, which is gone by the
    // time a button is tapped.
    const int id = clip.id;
    const bool playing = clips_.playing() == id;
    return row({.gap = theme.spacing.xs,
                .padding = {theme.spacing.sm, 0},
                .fill = playing ? theme.colors.bgSelection : QColor()},
               {
                   view<KText>({.text = clip.name}).expand(),
                   view<KIconButton>({.icon = "play", .tooltip = say.play(), .onTap = [this, id] { clips_.play(id); }}),
                   view<KIconButton>(
                       {.icon = "x", .tooltip = say.remove(), .onTap = [this, id] { clips_.remove(id); }}),
               })
        .height(theme.sizes.row)
        .key(id);
}

// Ignores case and keeps store order; an empty search text is contained in any name, so it returns
// the whole list.
std::vector<SampleClip> SampleClips::matching(const QString& text) const {
    std::vector<SampleClip> found;
    for (const SampleClip& clip : clips_) {
        if (clip.name.contains(text, Qt::CaseInsensitive)) found.push_back(clip);
    }
    return found;
}

void SampleClips::add() {
    // The first call puts clip 5 at the front. The counter only grows, so a removed id is not
    // handed out again.
    clips_.insert(clips_.begin(), {nextId_, motionMessages().clipNumber(nextId_)});
    ++nextId_;
    notifyListeners();
}

void SampleClips::remove(int id) {
    std::erase_if(clips_, [&](const SampleClip& clip) { return clip.id == id; });
    notifyListeners();
}

void SampleClips::play(int id) {
    // Playing the clip that already plays stops it: play(2) twice goes 0, 2, 0. Ids start at 1,
    // which leaves 0 free to mean none.
    playing_ = playing_ == id ? 0 : id;
    notifyListeners();
}

}  // namespace quillo
