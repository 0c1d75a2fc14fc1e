/*
 * Checks that the ordered map and set keep insertion order through updates, erasure and
 * re-insertion, and that copied or moved maps are independent of their source. The element lists
 * are compared in order, so a misplaced entry fails as well as a wrong value.
 */
#include "app/base/ordered_map.h"

#include <gmock/gmock.h>

#include "app/base/ordered_set.h"

using namespace quillo;
using testing::ElementsAre;
using testing::Pair;

namespace {

TEST(OrderedMap, KeepsTheOrderOfInsertion) {
    OrderedMap<std::string, int> map{{"jaw", 1}, {"brow", 2}, {"lid", 3}};
    map.set("jaw", 10);
    EXPECT_TRUE(map.erase("brow"));
    EXPECT_FALSE(map.erase("brow"));
    // The erased key starts again from 0 and goes last, with the value 5.
    map["brow"] += 5;
    map["jaw"] += 1;
    EXPECT_THAT(map, ElementsAre(Pair("jaw", 11), Pair("lid", 3), Pair("brow", 5)));
    EXPECT_EQ(map.eraseIf([](const std::string&, int value) { return value < 10; }), 2u);
    EXPECT_THAT(map, ElementsAre(Pair("jaw", 11)));
    EXPECT_EQ(map.get("lid"), nullptr);
}

// A copy that kept the index of its source would read and erase foreign entries.
TEST(OrderedMap, CopiesAndMovesStandOnTheirOwn) {
    OrderedMap<int, std::string> source;
    for (int i = 0; i < 100; ++i) source[i] = std::to_string(i);
    OrderedMap<int, std::string> copy = source;
    source.clear();
    copy.erase(50);
    OrderedMap<int, std::string> moved = std::move(copy);
    ASSERT_EQ(moved.size(), 99u);
    EXPECT_EQ(*moved.get(99), "99");
    // A map that was moved from can be assigned and used again, without touching the entries it
    // gave away.
    copy = {{1, "again"}};
    EXPECT_EQ(*copy.get(1), "again");
    EXPECT_EQ(copy.size(), 1u);
    EXPECT_EQ(*moved.get(1), "1");
}

TEST(OrderedSet, KeepsTheFirstPlaceOfAMember) {
    OrderedSet<int> set{5, 3, 5, 9};
    EXPECT_FALSE(set.insert(3));
    EXPECT_THAT(set, ElementsAre(5, 3, 9));
    set.erase(5);
    // The 5 was erased and is appended; the 9 is still present and keeps its place.
    set.insertAll(std::vector{5, 9});
    EXPECT_THAT(set, ElementsAre(3, 9, 5));
    EXPECT_EQ(set, OrderedSet<int>({3, 9, 5}));
    EXPECT_FALSE(set == OrderedSet<int>({9, 3, 5}));
}

}  // namespace
