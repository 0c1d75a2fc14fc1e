/*
 * Checks the texts that the topic classes make from an AppLocalizations: the form of words after a
 * number, the places of arguments, the language at the start and, at compile time, the argument
 * types that a message takes. The tests hand each topic class its language, so setCurrentMessages
 * isn't called and English stays in force.
 */
#include "app/l10n/app_localizations.h"

#include <limits>

#include <gmock/gmock.h>

#include "app/l10n/app_locale.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/tracker_messages.h"

using namespace quillo;

namespace {

AppLocalizations messagesIn(const char* tag) { return lookupAppLocalizations(localeFromTag(tag)); }

TEST(Messages, takeTheFormOfTheirNumber) {
    struct Case {
        const char* locale;
        QStringList clips;  // for 0, 1, 2, 5, 11, 12, 21 and 112
    };
    // Russian shows that the last digit isn't enough: 21 takes the form of 1, but 11 takes that of
    // 5, and 112 ends in 2 yet also takes that of 5.
    const Case cases[] = {
        {"en", {"0 clips", "1 clip", "2 clips", "5 clips", "11 clips", "12 clips", "21 clips", "112 clips"}},
        {"es", {"0 clips", "1 clip", "2 clips", "5 clips", "11 clips", "12 clips", "21 clips", "112 clips"}},  // the same words as in English
        {"ja", {"0クリップ", "1クリップ", "2クリップ", "5クリップ", "11クリップ", "12クリップ", "21クリップ", "112クリップ"}},
        {"ko", {"클립 0개", "클립 1개", "클립 2개", "클립 5개", "클립 11개", "클립 12개", "클립 21개", "클립 112개"}},
        {"ru", {"0 клипов", "1 клип", "2 клипа", "5 клипов", "11 клипов", "12 клипов", "21 клип", "112 клипов"}},
        {"th", {"0 คลิป", "1 คลิป", "2 คลิป", "5 คลิป", "11 คลิป", "12 คลิป", "21 คลิป", "112 คลิป"}},
        {"vi", {"0 clip", "1 clip", "2 clip", "5 clip", "11 clip", "12 clip", "21 clip", "112 clip"}},
        {"zh_Hant_HK", {"0 個片段", "1 個片段", "2 個片段", "5 個片段", "11 個片段", "12 個片段", "21 個片段", "112 個片段"}},
        {"zh", {"0 个片段", "1 个片段", "2 个片段", "5 个片段", "11 个片段", "12 个片段", "21 个片段", "112 个片段"}}};
    for (const Case& c : cases) {
        QStringList clips;
        for (const int count : {0, 1, 2, 5, 11, 12, 21, 112}) clips << TrackerMessages(messagesIn(c.locale)).countClips(count);
        EXPECT_EQ(clips, c.clips) << c.locale;
    }
}

TEST(Messages, sayOneWithoutANumberOnlyOfOne) {
    struct Case {
        const char* locale;
        int count;
        const char* text;
    };
    // Russian 21 has the word form of 1 in other texts but must keep its number here, so the text
    // without a number needs a count of exactly 1.
    const Case cases[] = {{"en", 1, "Held by the open project"},  {"en", 0, "Held by the 0 open projects"},
                          {"es", 1, "En el proyecto abierto"},    {"ru", 1, "В открытом проекте"},
                          {"ru", 21, "В открытых проектах: 21"},  {"ru", 3, "В открытых проектах: 3"}};
    for (const Case& c : cases) EXPECT_EQ(EditorMessages(messagesIn(c.locale)).heldByTheCountOpenProjects(c.count), c.text);
}

TEST(Messages, putArgumentsInTheirPlacesUnchanged) {
    const AppLocalizations english = messagesIn("en");
    // The name holds things that look like placeholders. Filling in the arguments one after
    // another would replace them again inside the name; they have to come out as they went in.
    EXPECT_EQ(CommonMessages(english).couldNotLoadNameError(" {error} %2 \1\2", "<b>"), "Could not load  {error} %2 \1\2: <b>");
    EXPECT_EQ(CommonMessages(english).bytesB(-3), "-3 B");
    // Formatting by locale could split the seven digits with separators. They have to stay
    // together in each supported language.
    for (const AppLocale& locale : supportedLocales())
        EXPECT_TRUE(CommonMessages(lookupAppLocalizations(locale)).widthHeightPx(1234567, 8).contains("1234567")) << locale.fullName().toStdString();
    // The total comes first in Japanese although it is the second argument.
    EXPECT_EQ(HubMessages(messagesIn("ja")).usedOfTotalUsed("1 GB", "5 GB"), "5 GB中1 GB使用");
    // The smallest qint64 has no positive counterpart, so negating it to choose a word form would
    // overflow.
    EXPECT_EQ(TrackerMessages(english).countClips(std::numeric_limits<qint64>::min()), "-9223372036854775808 clips");
}

TEST(Messages, readInEnglishUntilALanguageIsChosen) {
    // Holds as long as nothing in this process has called setCurrentMessages before.
    EXPECT_EQ(currentMessages().localeName(), "en");
    EXPECT_EQ(commonMessages().ok(), "OK");
    // These are Cyrillic letters, so the text differs from the English one that looks the same.
    EXPECT_EQ(CommonMessages(messagesIn("ru")).ok(), "ОК");
}

// Gives false for a type that the call refuses, where a plain call would stop the build. That is
// what lets the refusals be asserted.
template <class Argument>
concept IsANumberForMessages = requires(const CommonMessages& messages, Argument argument) { messages.bytesB(argument); };
template <class Argument>
concept IsATextForMessages = requires(const CommonMessages& messages, Argument argument) { messages.addToTarget(argument); };

static_assert(IsANumberForMessages<int> && IsANumberForMessages<qint64> && IsANumberForMessages<std::size_t>);
// C++ would convert both double and bool to an integer by itself, losing the fraction of 2.5 or
// turning true into 1.
static_assert(!IsANumberForMessages<QString> && !IsANumberForMessages<double> && !IsANumberForMessages<bool>);
static_assert(IsATextForMessages<QString> && !IsATextForMessages<int> && !IsATextForMessages<double>);

}  // namespace
