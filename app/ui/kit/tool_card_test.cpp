/*
 * Checks tool cards in a real panel of a given size: the widths of the sections as they are
 * closed, opened and removed, and where a footer ends in a low dock. Presses go through the shown
 * titles, and the outcome is read from widget sizes, from visible text and from the set that
 * stands in for the dock's memory.
 */
#include <set>

#include <gmock/gmock.h>

#include "app/ui/kit/panel_testing.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/panel.h"

namespace quillo {
namespace {

struct Memory final : KClosedSections {
    bool isClosed(const QString& section) const override { return closed.contains(section); }
    void setClosed(const QString& section, bool isClosed) override {
        // insert() and erase() return different types, so both are cast to void to fit into one
        // conditional expression.
        isClosed ? void(closed.insert(section)) : void(closed.erase(section));
    }
    // Ordered, so that its contents can be compared with ElementsAre.
    std::set<QString> closed;
};

class Dock final : public Panel {
public:
    // The scope keeps the address of the memory, which therefore has to outlive the dock.
    explicit Dock(Memory& memory) : memory_(this, &memory) {}
    bool hasPoints = true;

protected:
    View build() override {
        const auto rows = [](QString text) { return view<KText>({.text = std::move(text)}); };
        return view<KToolCard>(
            {.title = "Cage",
             .key = "cage",
             .sections = {toolSection({.title = "Build", .width = KToolWidth::narrow, .content = rows("14 nodes")}),
                          when(hasPoints, [&] { return toolSection({.title = "Points", .content = rows("None")}); }),
                          toolSection({.title = "Curve", .width = KToolWidth::flex, .content = rows("Linear")})}});
    }

private:
    KClosedSectionsScope memory_;
};

TEST(ToolCard, closesItsSectionsAndKeepsThemClosed) {
    Memory memory;
    {
        Dock dock(memory);
        ShownPanel shown(dock, {1000, 180});
        // Hidden sections are left out, but a closed one counts, with the width of its tab.
        const auto widths = [&] {
            std::vector<int> all;
            for (const auto* section : dock.findChildren<KToolSection*>())
                if (section->isVisible()) all.push_back(section->width());
            return all;
        };
        // 22 is the upright band of the card, 150 a narrow section and 260 a regular one, which
        // leaves 568 for the flexible one.
        EXPECT_THAT(widths(), testing::ElementsAre(150, 260, 1000 - 22 - 150 - 260)) << "the last takes what is left";
        shown.press("Points");
        EXPECT_FALSE(shown.says("None"));
        // The closed section shrinks from 260 to 23, and the flexible one grows by the difference
        // to 805.
        EXPECT_THAT(widths(), testing::ElementsAre(150, 23, 1000 - 22 - 150 - 23));
        EXPECT_THAT(memory.closed, testing::ElementsAre("cage/Points"));
        dock.hasPoints = false;
        dock.rebuildNow();
        // The removed section may linger for a while after the rebuild, so the layout is left to
        // settle before it is measured.
        ShownPanel::settle();
        EXPECT_THAT(widths(), testing::ElementsAre(150, 1000 - 22 - 150));
    }
    // A new dock with the old memory. "Points" was taken out of the first dock while closed, and
    // its entry has survived that.
    Dock again(memory);
    ShownPanel shown(again, {1000, 180});
    EXPECT_FALSE(shown.says("None"));
    // The title is now on the tab, so the same press opens the section.
    shown.press("Points");
    EXPECT_TRUE(shown.says("None"));
    // Open is how this section starts, so nothing is left to remember.
    EXPECT_TRUE(memory.closed.empty());
}

class LowDock final : public Panel {
protected:
    View build() override {
        // Long enough to need more height than the dock has, which forces the content to give way
        // to the footer.
        const QString hint = QStringLiteral("Choose a node, then the points that it turns. ").repeated(20);
        return view<KToolCard>({.title = "Rotation",
                                .key = "rotation",
                                .sections = {toolSection({.title = "Joints",
                                                          .content = view<KText>({.text = hint, .maxLines = 0}),
                                                          .footer = view<KActionStrip>({.actions = {{.label = "Delete"}}})})}});
    }
};

TEST(ToolCard, keepsTheFootOfItsSectionsInSight) {
    LowDock dock;
    ShownPanel shown(dock, {400, 180});
    const QWidget* const foot = shown.find("Delete");
    // One pixel beyond the dock's 180, from the negative padding that a section with a footer
    // gives its column.
    EXPECT_EQ(foot->mapTo(&dock, QPoint(0, foot->height())).y(), 180 + 1) << "its last line lies on the edge of the dock";
}

}  // namespace
}  // namespace quillo
