/*
 * Checks with fake rigs and a made-up memory reading which models the budget drops, and in which
 * order.
 */
#include "app/engine/live/live_model_budget.h"

#include <QTest>
#include <gmock/gmock.h>

namespace quillo {

namespace {

struct Rig final : LiveModelHolder {
    bool loaded = true;
    bool released = true;
    bool hasModel() const override { return loaded; }
    bool isReleased() const override { return released; }
    void dropModel() override { loaded = false; }
};

}  // namespace

TEST(LiveModelBudget, TakesTheModelsOfTheRigsReleasedFirst) {
    qint64 inUse = 0;
    LiveModelBudget budget(
        {.models = [] { return 3; }, .memory = [] { return 100; }, .memoryInUse = [&] { return inUse; }});
    Rig rigs[5];
    const auto loaded = [&] {
        std::vector<int> numbers;
        for (int i = 0; i < 5; ++i)
            if (rigs[i].loaded) numbers.push_back(i);
        return numbers;
    };
    // In use, so it is passed over though it is the oldest.
    rigs[0].released = false;
    for (int i = 0; i < 3; ++i) budget.add(rigs[i]);
    budget.add(rigs[1]);  // released once more, and so after 2
    budget.add(rigs[3]);
    EXPECT_THAT(loaded(), testing::ElementsAre(0, 1, 3, 4));
    // Loaded are now 0, 1, 3 and 4, and three are allowed: 0 is in use, so 1 goes.
    budget.add(rigs[4]);
    EXPECT_THAT(loaded(), testing::ElementsAre(0, 3, 4));

    // Short of memory, one more goes with each look at it.
    inUse = 101;
    budget.enforce();
    EXPECT_THAT(loaded(), testing::ElementsAre(0, 4));
    // Nobody calls enforce here: the budget's own two-second timer has to do it within the three
    // seconds.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !rigs[4].loaded; }, 3000));
    budget.enforce();
    EXPECT_THAT(loaded(), testing::ElementsAre(0));
}

}  // namespace quillo
