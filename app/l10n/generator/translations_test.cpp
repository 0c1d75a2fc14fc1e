/*
 * Reads the real message folder and checks each translation against the English texts. A message
 * without a text, or with one that has no letter of the language's script, leaves its name in a
 * list kept by the language's index in languages(). The lists are judged only after all topics are
 * read, so that a failure sums up a whole language.
 */
#include <algorithm>
#include <regex>
#include <span>

#include <gtest/gtest.h>

#include "app/l10n/generator/message_files.h"
#include "app/l10n/table/languages.h"

using namespace quillo;

namespace {

/// Units, names and abbreviations that stay as they are in every language.
const std::regex kUntranslated(R"(\b(px|s|ms|fps|Hz|KB|MB|GB|KF|LOO|OK|HTTP|for|SHA|Spout)\b)");
// Two Latin letters side by side make a word; a lone "x" or a number asks for no other script.
const std::regex kWord("[A-Za-z]{2}");

/// Whether some letter lies in one of the ranges that the script has.
bool isWrittenIn(std::string_view locale, const std::u16string& text) {
    // One letter in the range is enough, so a text may mix in Latin names.
    const auto has = [&](char16_t first, char16_t last) {
        return std::ranges::any_of(text, [&](char16_t c) { return c >= first && c <= last; });
    };
    if (locale == "ru") return has(0x400, 0x4ff);
    if (locale == "th") return has(0xe00, 0xe7f);
    if (locale == "ko") return has(0xac00, 0xd7af);
    // A Japanese text may consist of Han characters alone, without any kana.
    if (locale == "ja") return has(0x3040, 0x30ff) || has(0x4e00, 0x9fff);
    if (locale.starts_with("zh")) return has(0x4e00, 0x9fff);
    return true;  // Latin letters, as in English
}

/// "ru.json: 12 texts are missing: common.ok common.name …"
std::string summary(std::string_view tag, const char* fault, const std::vector<std::string>& names) {
    std::string text = std::string(tag) + ".json: " + std::to_string(names.size()) + " texts " + fault + ':';
    for (const std::string& name : std::span(names).first(std::min<std::size_t>(names.size(), 5))) text += ' ' + name;
    return names.size() > 5 ? text + " …" : text;
}

TEST(Translations, haveEveryTextInTheirOwnScript) {
    std::vector<std::vector<std::string>> missing(languages().size()), foreign(languages().size());
    for (const MessageTopic& topic : readMessageFolder(QUILLO_MESSAGES)) {
        for (const Message& message : topic.messages) {
            // A plural is judged by its form "other" alone: with its first row at 10, that is row
            // 16.
            const auto row = std::size_t(message.row + (message.plural ? int(PluralRow::other) : 0));
            // "100 MB" becomes "100 " and leaves no word, so its translation may stay in Latin
            // letters.
            const std::string words = std::regex_replace(topic.rows.front()[row], kUntranslated, "");
            const bool hasWords = std::regex_search(words, kWord);
            for (std::size_t language = 1; language < languages().size(); ++language) {
                const std::string& text = topic.rows[language][row];
                const std::string name = topic.name + "." + message.name;
                if (text.empty()) missing[language].push_back(name);
                else if (hasWords && !isWrittenIn(languages()[language].tag, std::filesystem::path(text).u16string()))
                    foreign[language].push_back(name);
            }
        }
    }
    for (std::size_t language = 1; language < languages().size(); ++language) {
        const std::string_view tag = languages()[language].tag;
        EXPECT_TRUE(missing[language].empty()) << summary(tag, "are missing", missing[language]);
        EXPECT_TRUE(foreign[language].empty()) << summary(tag, "are in another script", foreign[language]);
    }
}

}  // namespace
