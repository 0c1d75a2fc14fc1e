#include "app/ui/gallery/samples.h"
#include "app/ui/gallery/sections.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/table.h"

namespace quillo {

namespace {

const char* const kNames[] = {"Ginkgo", "Rowan", "Juniper", "Tansy", "Sorrel", "Lilac in winter"};

KTableEntry sampleEntry(GalleryState& state, int index) {
    const auto tap = [&state] { state.change([&] { ++state.taps; }); };
    KTableEntry entry{
        .key = index,
        .texts = {kNames[index % 6], index % 2 ? "Pending" : "Delivered", QStringLiteral("%1 MB").arg(16.4 + index % 7),
                  QStringLiteral("2026-11-%1 09:20").arg(index % 28 + 1, 2, 10, QChar('0'))},
        .leading = [] { return view<KSizedIcon>({.icon = "audio-waveform"}); },
        .actions = {{.label = "Open", .onTap = tap}, {.label = "Delete", .onTap = tap, .tone = KRowActionTone::danger}},
        .active = state.chosen == index,
        .onTap = [&state, index] { state.change([&] { state.chosen = index; }); },
    };
    if (index == 2) entry.note = "@mika";
    if (index == 3) entry.actions[0] = {.label = "Accept", .onTap = tap, .pinned = true};
    if (index == 4) entry.dimmed = true;
    return entry;
}

KTable::Props sampleTable(GalleryState& state, int count) {
    KTable::Props table{
        .title = "Received",
        .columns = {{.title = "Name", .flex = 3},
                    {.title = "Status", .width = 80},
                    {.title = "Size", .width = 70, .numeric = true},
                    {.title = "Date", .width = 120, .sorted = Qt::DescendingOrder, .onSort = [] {}}},
        .onToggle =
            [&state](int index, bool on) {
                state.change([&] { on ? void(state.ticked.insert(index)) : void(state.ticked.erase(index)); });
            },
        .onSelectAll =
            [&state, count](bool on) {
                state.change([&] {
                    state.ticked.clear();
                    for (int i = 0; on && i < count; ++i) state.ticked.insert(i);
                });
            },
        .selectionActions = {{.label = "Add to the library", .onTap = [] {}},
                             {.label = "Delete selected", .onTap = [] {}, .tone = KRowActionTone::danger}},
        .leadingWidth = 24,
    };
    for (int i = 0; i < count; ++i) table.entries.push_back(sampleEntry(state, i));
    return table;
}

}  // namespace

View tableSamples(GalleryState& state, const ThemeTokens& theme) {
    KTable::Props ticked = sampleTable(state, 5);
    ticked.selected = state.ticked;
    KTable::Props list = sampleTable(state, 3);
    list.presentation = KTablePresentation::list;
    KTable::Props empty = sampleTable(state, 0);
    empty.emptyText = "Nothing was sent to you yet";
    KTable::Props loading = sampleTable(state, 0);
    loading.loading = true;
    return column(
        {.gap = theme.spacing.lg},
        {view<KTable>(sampleTable(state, 5)), view<KTable>(std::move(ticked)), view<KTable>(std::move(list)),
         view<KTable>(std::move(empty)), view<KTable>(std::move(loading)), view<KTable>(sampleTable(state, 2000))});
}

}  // namespace quillo
