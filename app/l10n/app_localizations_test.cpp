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
        QStringList clips;  // for 0, 1, 2, 5 and 21
    };
    const Case cases[] = {
        {"en", {"0 clips", "1 clip", "2 clips", "5 clips", "21 clips"}},
        {"es", {"0 clips", "1 clip", "2 clips", "5 clips", "21 clips"}},  // the same words as in English
        {"ja", {"0クリップ", "1クリップ", "2クリップ", "5クリップ", "21クリップ"}},
        {"ko", {"클립 0개", "클립 1개", "클립 2개", "클립 5개", "클립 21개"}},
        {"ru", {"0 клипов", "1 клип", "2 клипа", "5 клипов", "21 клип"}},
        {"th", {"0 คลิป", "1 คลิป", "2 คลิป", "5 คลิป", "21 คลิป"}},
        {"vi", {"0 clip", "1 clip", "2 clip", "5 clip", "21 clip"}},
        {"zh_Hant_HK", {"0 個片段", "1 個片段", "2 個片段", "5 個片段", "21 個片段"}},
        {"zh", {"0 个片段", "1 个片段", "2 个片段", "5 个片段", "21 个片段"}}};
    for (const Case& c : cases) {
        QStringList clips;
        for (const int count : {0, 1, 2, 5, 21}) clips << TrackerMessages(messagesIn(c.locale)).countClips(count);
        EXPECT_EQ(clips, c.clips) << c.locale;
    }
}

TEST(Messages, sayOneWithoutANumberOnlyOfOne) {
    struct Case {
        const char* locale;
        int count;
        const char* text;
    };
    const Case cases[] = {{"en", 1, "Held by the open project"},  {"en", 0, "Held by the 0 open projects"},
                          {"es", 1, "En el proyecto abierto"},    {"ru", 1, "В открытом проекте"},
                          {"ru", 21, "В открытых проектах: 21"},  {"ru", 3, "В открытых проектах: 3"}};
    for (const Case& c : cases) EXPECT_EQ(EditorMessages(messagesIn(c.locale)).heldByTheCountOpenProjects(c.count), c.text);
}

TEST(Messages, putArgumentsInTheirPlacesUnchanged) {
    const AppLocalizations english = messagesIn("en");
    EXPECT_EQ(CommonMessages(english).couldNotLoadNameError(" {error} %2 \1\2", "<b>"), "Could not load  {error} %2 \1\2: <b>");
    EXPECT_EQ(CommonMessages(english).bytesB(-3), "-3 B");
    for (const AppLocale& locale : supportedLocales())
        EXPECT_TRUE(CommonMessages(lookupAppLocalizations(locale)).widthHeightPx(1234567, 8).contains("1234567")) << locale.fullName().toStdString();
    EXPECT_EQ(HubMessages(messagesIn("ja")).usedOfTotalUsed("1 GB", "5 GB"), "5 GB中1 GB使用");
    EXPECT_EQ(TrackerMessages(english).countClips(std::numeric_limits<qint64>::min()), "-9223372036854775808 clips");
}

TEST(Messages, readInEnglishUntilALanguageIsChosen) {
    EXPECT_EQ(currentMessages().localeName(), "en");
    EXPECT_EQ(commonMessages().ok(), "OK");
    EXPECT_EQ(CommonMessages(messagesIn("ru")).ok(), "ОК");
}

template <class Argument>
concept IsANumberForMessages = requires(const CommonMessages& messages, Argument argument) { messages.bytesB(argument); };
template <class Argument>
concept IsATextForMessages = requires(const CommonMessages& messages, Argument argument) { messages.addToTarget(argument); };

static_assert(IsANumberForMessages<int> && IsANumberForMessages<qint64> && IsANumberForMessages<std::size_t>);
static_assert(!IsANumberForMessages<QString> && !IsANumberForMessages<double> && !IsANumberForMessages<bool>);
static_assert(IsATextForMessages<QString> && !IsATextForMessages<int> && !IsATextForMessages<double>);

}  // namespace
