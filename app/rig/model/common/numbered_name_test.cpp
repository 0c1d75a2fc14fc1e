/*
 * Runs nextNumberedName over a table of patterns and names in use, where the pattern plays the
 * language in force.
 */
#include "app/rig/model/common/numbered_name.h"

#include <gtest/gtest.h>

namespace quillo {
namespace {

TEST(NumberedName, continues_the_highest_number_of_both_languages) {
    // "Expression 007" counts as 7 and the twenty nines are too long to count, so 8 follows. "第9表情
    // b" doesn't end in the pattern's suffix, which leaves 5 as the highest and 6 as next.
    const struct {
        const char* pattern;  // in the language in force
        std::vector<QString> names;
        QString next;
    } cases[] = {
        {"Expression %1", {}, "Expression 1"},
        {"Expression %1", {"Base", "Expression 2", "Expression 10"}, "Expression 11"},
        {"Expression %1",
         {"expression 4", "Expression 4b", "Expression  5", "Expression 6 ", "An Expression 7", "Expression "},
         "Expression 1"},
        {"Expression %1", {"Expression 007", "Expression 99999999999999999999"}, "Expression 8"},
        {"表情 %1", {"Expression 4"}, "表情 5"},
        {"第%1表情", {"Expression 4", "第5表情", "第9表情 b"}, "第6表情"},
        {"%1", {"3", "4 faces"}, "4"},
    };
    for (const auto& [pattern, names, next] : cases) {
        const NumberedName name = [&](qint64 number) { return QString(pattern).arg(number); };
        EXPECT_EQ(nextNumberedName(names, "Expression", name).toStdString(), next.toStdString()) << pattern;
    }
}

}  // namespace
}  // namespace quillo
