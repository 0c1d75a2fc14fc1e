/*
 * Builds the row of document tabs with a button for a new project after them. build() makes one
 * view for each open document and compares the front document with the one it saw last; only a
 * change asks showFront() to scroll. Taps look up the tab's index anew, because the list may
 * differ from the painted one.
 */
#include "app/shell/document_tabs/document_tabs.h"

#include <QTimer>

#include "app/l10n/document_messages.h"
#include "app/shell/documents/tab_manager.h"
#include "app/ui/kit/document_tab.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

Task<> closeTab(TabManager& documents, int index) { co_await documents.closeTab(index); }

Views tabsOf(TabManager& documents, bool quiet, double height) {
    const bool several = documents.tabs().size() > 1;
    return each(documents.tabs(), [&](const DocumentTabPtr& tab, int index) {
        // Others may have been closed since the tab was painted.
        const auto withIndex = [&documents, weak = std::weak_ptr(tab)](auto act) {
            // Holds the tab weakly, so a painted tab doesn't keep a closed document alive. If it
            // was painted at index 2 and an earlier one was closed, it is found at 1; if it is
            // gone, nothing happens.
            return [&documents, weak, act] {
                const auto& tabs = documents.tabs();
                const auto at = std::find(tabs.begin(), tabs.end(), weak.lock());
                if (at != tabs.end()) act(int(at - tabs.begin()));
            };
        };
        // Stays empty for a single tab, which therefore can't be closed from here.
        Callback<void()> close;
        if (several) close = withIndex([&documents](int at) { spawn(closeTab(documents, at), "document tab"); });
        // The key is the tab's address, as its index shifts when others are closed.
        return view<KDocumentTab>({.label = tab->heading(),
                                   .selected = index == documents.currentIndex(),
                                   .height = height,
                                   .quiet = quiet,
                                   .onTap = withIndex([&documents](int at) { documents.switchTo(at); }),
                                   .onClose = std::move(close)})
            .key(quintptr(tab.get()));
    });
}

View newButton(TabManager& documents) {
    return view<KIconButton>({.icon = "plus",
                              .tooltip = documentMessages().newProjectTitleDots(),
                              .size = KIconSize::small,
                              .onTap = [&documents] { spawn(documents.newProject(), "document tab"); }});
}

}  // namespace

/// Where there are many tabs, that of the front document is scrolled to, once it has its place.
void DocumentTabs::showFront() {
    // Runs from the event loop, after the present build; with `this` as context it is dropped if
    // the widget is destroyed first. The index is read then, and checked against the widgets that
    // exist.
    QTimer::singleShot(0, this, [this] {
        const QList<KDocumentTab*> tabs = findChildren<KDocumentTab*>();
        const int index = props_.documents->currentIndex();
        if (index < tabs.size()) bringIntoSight(tabs[index]);
    });
}

View DocumentTabs::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    TabManager& documents = watch(*props_.documents);
    // Only compared, never followed, so it doesn't matter whether the former front document still
    // exists.
    const void* const front = documents.front().get();
    if (std::exchange(front_, front) != front) showFront();
    const double height = props_.quiet ? theme.panel.headingHeight : theme.sizes.row;
    return row({.gap = props_.quiet ? 0 : theme.spacing.xs},
               {tabsOf(documents, props_.quiet, height), space(theme.spacing.xs), newButton(documents)});
}

}  // namespace quillo
