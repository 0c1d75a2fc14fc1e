/*
 * Drives a LocaleService through a preferences store on an in-memory database, with a Taiwanese
 * system locale. Each change of the setting must show in the locale, the messages, the text scale
 * and the number of notifications.
 */
#include "app/l10n/service/locale_service.h"

#include <gmock/gmock.h>

#include "app/l10n/common_messages.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/preferences_store.h"

using namespace quillo;

namespace {

TEST(LocaleService, followsTheUsersChoiceAndElseTheSystem) {
    AppDatabase database(":memory:");
    PreferencesStore preferences(database);
    // There is no entry for Taiwan in the language table; the nearest one is zh_Hant_HK.
    LocaleService service(preferences, {"zh", "Hant", "TW"});
    EXPECT_EQ(currentMessages().localeName(), "zh_Hant_HK");
    EXPECT_EQ(service.fonts().families.value(1), "PingFang HK");

    int changes = 0;
    const Subscription subscription = service.listen([&] {
        ++changes;
        EXPECT_EQ(currentMessages().localeName(), service.locale().fullName());
    });
    struct Case {
        const char* choice;
        const char* language;
        const char* ok;
        double scale;
        int changes;
    };
    // The cases build on each other: "ru" a second time notifies nobody, and after "xx" has ended
    // at the system's language, "system" changes nothing.
    const Case cases[] = {{"ru", "ru", "ОК", 1, 1},      {"ru", "ru", "ОК", 1, 0},        {"th", "th", "ตกลง", 1.15, 1},
                          {"ko", "ko", "확인", 1.2, 1},   {"zh", "zh", "确定", 1.2, 1},     {"en", "en", "OK", 1, 1},
                          {"xx", "zh_Hant_HK", "確定", 1.2, 1}, {"system", "zh_Hant_HK", "確定", 1.2, 0}};
    for (const Case& c : cases) {
        changes = 0;
        preferences.setValue(preferences::kLanguage, c.choice);
        EXPECT_EQ(service.locale().fullName(), c.language);
        EXPECT_EQ(commonMessages().ok(), c.ok) << c.choice;
        EXPECT_EQ(service.fonts().scale, c.scale) << c.choice;
        EXPECT_EQ(changes, c.changes) << c.choice;
    }
    // Another setting leaves the locale equal, so no listener is called.
    preferences.setValue(preferences::kAutosaveMinutes, 9);
    EXPECT_EQ(changes, 0);
}

}  // namespace
