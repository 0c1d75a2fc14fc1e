#include "app/l10n/service/locale_fonts.h"

#include "app/l10n/app_locale.h"

namespace quillo {

LocaleFonts fontsFor(const AppLocale& locale) {
    if (locale.language == u"ko")
        return {1.2, false, true, {"Malgun Gothic", "Apple SD Gothic Neo", "Noto Sans KR", "Noto Sans CJK KR"}};
    if (locale.language == u"ja")
        return {1.2, false, true, {"Yu Gothic UI", "Meiryo UI", "Hiragino Sans", "Noto Sans JP", "Noto Sans CJK JP"}};
    if (locale.language == u"zh" && locale.script == u"Hant")
        return {1.2, false, true, {"Microsoft JhengHei UI", "PingFang HK", "PingFang TC", "Noto Sans HK", "Noto Sans TC",
                                   "Noto Sans CJK TC"}};
    if (locale.language == u"zh")
        return {1.2, false, true, {"Microsoft YaHei UI", "PingFang SC", "Noto Sans SC", "Noto Sans CJK SC"}};
    if (locale.language == u"th") return {1.15, false, false, {"Leelawadee UI", "Thonburi", "Noto Sans Thai"}, 1.3};
    return {};
}

}  // namespace quillo
