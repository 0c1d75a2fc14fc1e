/*
 * Runs readMessages on small English and Russian files held in memory and compares the text of the
 * fault it throws. The table in the test puts a few entries at a time into a Russian file whose
 * other topic is complete; the lines after it try an unknown topic and faults in the English file
 * itself.
 */
#include "app/l10n/generator/message_files.h"

#include <gmock/gmock.h>

using namespace quillo;

namespace {

const std::string kEnglish = R"({
  "save": "Save",
  "open": {"arguments": {"name": "text", "count": "integer"}, "text": "Open {name}, {count}"},
  "clips": {"arguments": {"count": "plural"}, "one": "{count} clip", "other": "{count} clips"}})";

// Gives "none" for a read without a fault. Both topics have a "save", so a name needs to be unique
// only within its topic.
std::string faultsOf(const std::string& english, const std::string& russian) {
    try {
        readMessages({{"clip", english}, {"pose", R"({"save": "Keep", "pose": "Pose"})"}}, {{"ru", russian}});
        return "none";
    } catch (const MessageFault& fault) {
        return fault.what();
    }
}

TEST(MessageFiles, refuseWhatWouldShowAWrongText) {
    struct Case {
        const char* russian;
        const char* fault;
    };
    // The first case passes although its "one" leaves out {count}; in the sixth, "few" may not do
    // the same.
    const Case cases[] = {
        {R"("save": "С", "open": "{count}: {name}", "clips": {"one": "клип", "few": "{count} к", "other": "{count} к"})", "none"},
        {R"("sawe": "С")", "ru.json: sawe: en/clip.json has no message of this name\n"},
        {R"("open": "О {nаme}, {count}")", "ru.json: open: {nаme} is none of its arguments"},  // a Cyrillic a
        {R"("open": "О {name}")", "ru.json: open: its placeholders differ from the English text\n"},
        {R"("clips": "{count} к")", "ru.json: clips: needs at least the form \"other\"\n"},
        {R"("clips": {"other": "{count} к", "few": "к"})", "ru.json: clips: the placeholders of \"few\" differ"},
        {R"("clips": {"other": "{count} к", "meny": "{count} к"})", "ru.json: clips: there is no form \"meny\"\n"},
        {R"("save": "")", "ru.json: save: has no text\n"},
        {R"("save": "С", "save": "З")", "ru.json: save: stands here twice\n"},
        {R"("save": )", "ru.json: save: "}};
    for (const Case& c : cases)
        EXPECT_THAT(faultsOf(kEnglish, "{\"pose\": {\"save\": \"Х\", \"pose\": \"П\"}, \"clip\": {" + std::string(c.russian) + "}}"), testing::StartsWith(c.fault)) << c.russian;

    // The whole text is compared here, which shows that topics left out of a translation are no
    // fault.
    EXPECT_EQ(faultsOf(kEnglish, R"({"clips": {}})"), "ru.json: clips: is no topic\n");
    EXPECT_THAT(faultsOf(R"({"open": "Open {name}"})", "{}"), testing::StartsWith("en/clip.json: open: {name} is none"));
    EXPECT_THAT(faultsOf(R"({"save": "S", "save": "S"})", "{}"), testing::StartsWith("en/clip.json: save: stands here twice"));
    EXPECT_THAT(faultsOf(R"({"b": {"arguments": {"c": "float"}, "text": "{c}"}})", "{}"), testing::HasSubstr("{c} is neither"));
}

}  // namespace
