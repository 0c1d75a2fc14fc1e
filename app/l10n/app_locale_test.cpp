/*
 * Checks two separate steps: narrowing the system's locale to a supported one, and finding the
 * messages for a locale. They treat Chinese differently, since the first looks at the region and
 * the second at the full name or else the language alone.
 */
#include "app/l10n/app_locale.h"

#include <QFuture>
#include <gmock/gmock.h>

#include "app/l10n/app_localizations.h"

using namespace quillo;

namespace {

TEST(AppLocale, choosesTheNearestSupportedOne) {
    struct Case {
        AppLocale system;
        const char* nearest;
    };
    // For Chinese the region outweighs the script: "Hans" with "HK" still gives zh_Hant_HK. A
    // language that isn't supported ends at English, whatever its region.
    const Case cases[] = {{{"zh", "Hant", "TW"}, "zh_Hant_HK"}, {{"zh", "", "TW"}, "zh_Hant_HK"}, {{"zh", "Hans", "HK"}, "zh_Hant_HK"},
                          {{"zh", "", "MO"}, "zh_Hant_HK"},     {{"zh", "Hans", "CN"}, "zh"},     {{"zh"}, "zh"},
                          {{"ko", "Kore", "KR"}, "ko"},         {{"es", "", "MX"}, "es"},         {{"xx", "", "BR"}, "en"},
                          {{"C"}, "en"}};
    for (const Case& c : cases) EXPECT_EQ(nearestSupportedLocale(c.system).fullName(), c.nearest) << c.system.fullName().toStdString();
}

TEST(AppLocale, looksUpItsMessages) {
    struct Case {
        const char* tag;
        const char* messages;
    };
    // zh_Hant_TW gets plain zh, because the lookup compares the full name with zh_Hant_HK and
    // otherwise keeps nothing but the language.
    const Case cases[] = {{"zh_Hant_HK", "zh_Hant_HK"}, {"zh_Hant_TW", "zh"}, {"zh_HK", "zh"}, {"en_US", "en"}, {"es_MX", "es"}};
    for (const Case& c : cases) EXPECT_EQ(lookupAppLocalizations(localeFromTag(c.tag)).localeName(), c.messages) << c.tag;
    for (const AppLocale& locale : supportedLocales())
        EXPECT_EQ(lookupAppLocalizations(locale).localeName(), locale.fullName());

    EXPECT_TRUE(isSupportedLocale(localeFromTag("zh_Hant_TW")));
    EXPECT_FALSE(isSupportedLocale(localeFromTag("xx_CA")));
    EXPECT_EQ(loadAppLocalizations({"ja"}).result().localeName(), "ja");
    try {
        loadAppLocalizations(localeFromTag("xx_CA"));
        // Reached only when the call above returned instead of throwing.
        ADD_FAILURE() << "found messages in a language that nobody speaks";
    } catch (const UnsupportedLocaleError& error) {
        EXPECT_THAT(error.what(), testing::StartsWith("AppLocalizations.delegate failed to load unsupported locale \"xx_CA\"."));
    }
}

}  // namespace
