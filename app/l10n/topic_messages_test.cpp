/*
 * Checks the fall back to English with a small table made by hand, for single texts and for
 * plurals.
 */
#include "app/l10n/topic_messages.h"

#include <gtest/gtest.h>

#include "app/l10n/app_locale.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/table/message_table.h"

using namespace quillo;

namespace {

/// Two messages in English, "Save" and a plural; the second language has neither.
constexpr std::uint32_t kStarts[] = {0, 4, 4, 4, 4, 5, 5, 5, 7, 7, 7, 7, 7, 7, 7, 7, 7};
// Eight rows a language: "Save" is row 0, "c" is "one" in row 4, and "\1s" is "other" in row 7.
constexpr MessageTable kTable{1 + kPluralRows, u"Savec\1s", kStarts};

struct SampleMessages : TopicMessages {
    SampleMessages(const char* language) : TopicMessages(lookupAppLocalizations({language}), kTable) {}
    QString save() const { return text(0); }
    QString clips(MessageNumber count) const { return pluralText(1, count, {count}); }
};

TEST(TopicMessages, readInEnglishWhereALanguageHasNoText) {
    EXPECT_EQ(SampleMessages("ko").save(), "Save");
    EXPECT_EQ(SampleMessages("ko").clips(1), "c");
    // 7 has no row of its own and takes the English "other", where the count replaces \1.
    EXPECT_EQ(SampleMessages("ko").clips(7), "7s");
}

}  // namespace
