/*
 * Checks the layer search through its public functions. scoreOf reduces a search to one number, so
 * a table of queries, names and expected scores can cover the matching rules. A small nested tree
 * then covers ranking, the limit and the filter that keeps groups.
 */
#include "app/document/model/layer_search.h"

#include <gtest/gtest.h>

namespace quillo {
namespace {

// Zero can stand for no match because a match scores above 0.
int scoreOf(const QString& query, const QString& name, const QString& path = {}) {
    const auto matches = searchLayers(query, {{1, name, path}});
    return matches.empty() ? 0 : matches.front().score;
}

TEST(LayerSearch, Scores) {
    struct Case {
        const char* query;
        const char* name;
        int score;
        const char* path = "";
    };
    // The expected scores are written as sums: 100 + 100 * 3 / 6 is 150, for instance. Names that
    // differ from the query only in case, width or kind of kana are expected to reach the full
    // 1000.
    const Case cases[] = {
        {" - / ", "anything", 0},
        {"ARM_L", "Arm_L", 1000},
        {"arm l", "Arm_L", 800 + 3 + 3 + 2 - 2},
        {"ar 1", "Arm left 12b", 800 - 4},
        {"left arm", "Arm left", 600 + 3 + 3 - 2},
        {"a a", "arm", 0},  // one word can't match twice
        {"rmle", "Arm left", 400 - 3},
        {"face eye", "Eye", 300 + 3 + 3 - 1, "Body / Face"},
        {"amf", "arm_left", 100 + 100 * 3 / 6},
        {"f", "a/f", 800 + 3 - 2},
        {"z", "arm", 0},
        {"バラ", "ﾊﾞﾗ", 1000},
        {"ばら", "赤いバラ", 400 - 2},
        {"ﾊﾟﾝ", "ぱん", 1000},
        {"ｳﾞ", "ヴ", 1000},
        {"ｱﾞ", "あ", 1000},  // a mark that fits nothing is dropped
        {"ＡＢ　１", "ab 1", 1000},
        {"ㅎㅏ", "한글", 800 - 1},  // while the syllable is being typed
        {"髪", "前髪", 800 + 3 - 2},
        {"ЛЕВ", "левый глаз", 800 - 2},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(scoreOf(c.query, c.name, c.path), c.score) << c.query << " in " << c.name;
    }
}

TEST(LayerSearch, RanksAndFilters) {
    LayerList roots;
    LayerList face;
    face.push_back(std::make_unique<ImageLayer>(LayerFields{.id = 1, .name = "eye left"}));
    face.push_back(std::make_unique<ImageLayer>(LayerFields{.id = 2, .name = "mouth"}));
    LayerList body;
    body.push_back(std::make_unique<GroupLayer>(LayerFields{.id = 3, .name = "face"}, std::move(face)));
    roots.push_back(std::make_unique<GroupLayer>(LayerFields{.id = 4, .name = "body"}, std::move(body)));
    roots.push_back(std::make_unique<ImageLayer>(LayerFields{.id = 5, .name = "eye"}));
    roots.push_back(std::make_unique<ImageLayer>(LayerFields{.id = 6, .name = "eye top"}));

    const auto entries = searchEntries(roots);
    EXPECT_EQ(entries[2].path, "body / face");
    std::vector<int> ids;
    for (const auto& match : searchLayers("eye", entries)) ids.push_back(match.entry.id);
    // Layer 6 comes before layer 1 although the tree lists 1 first, so it must have scored higher;
    // a tie would keep the tree's order.
    EXPECT_EQ(ids, (std::vector{5, 6, 1}));
    EXPECT_EQ(searchLayers("eye", entries, 2).size(), 2u);
    // Only layer 1 matches. Groups 3 and 4 are in the set because they hold it, while its sibling
    // 2 is not.
    EXPECT_EQ(searchFilter("left", roots), (std::unordered_set{1, 3, 4}));
    EXPECT_TRUE(searchFilter("xyz", roots).empty());
}

}  // namespace
}  // namespace quillo
