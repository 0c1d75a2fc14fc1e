/*
 * Checks the YAML editing by whole texts: each edit is made on a small document and the complete
 * result is compared, so a lost comment, space or line break fails as well. A table drives the
 * edits of one entry, and separate tests cover refused changes, moving an entry between documents
 * and texts that must not parse.
 */
#include "app/settings/yaml/yaml_text.h"

#include <gmock/gmock.h>

using namespace quillo;

namespace {

struct EditCase {
    const char* before;
    QStringList path;
    // The value is YAML source, so quotes that should end up in the text are part of it.
    const char* value;  // null removes the entry
    // The whole expected text, not the after argument of setValue.
    const char* after;
};

class YamlEdit : public testing::TestWithParam<EditCase> {};

TEST_P(YamlEdit, changesOneEntryAndKeepsTheRest) {
    const EditCase& edit = GetParam();
    YamlText text(edit.before);
    // setValue gets no third argument here, so a missing entry is added behind the last one of its
    // map.
    if (edit.value)
        text.setValue(edit.path, edit.value);
    else
        text.removeEntry(edit.path);
    EXPECT_EQ(text.text(), edit.after);
}

// The rows differ in what surrounds the entry: comments, quotes, flow and block style, block
// scalars, CRLF with a byte order mark, list items, aliases and a missing final line break.
const EditCase kEdits[] = {
    {"# top\na:\n  b: \"#111111\"  # why\n  c: 2\n",
     {"a", "b"},
     "\"#222222\"",
     "# top\na:\n  b: \"#222222\"  # why\n  c: 2\n"},
    {"a:\n      b: 'it''s'\n\n      # note\n      c: x y\n",
     {"a", "b"},
     "z",
     "a:\n      b: z\n\n      # note\n      c: x y\n"},
    {"a: {b: don't, c: [1, '}'], d: e}\n", {"a", "c"}, "3", "a: {b: don't, c: 3, d: e}\n"},
    {"a:\n  list:   # held keys\n    - x\n    - y\n  b: 1",
     {"a", "list"},
     "[z]",
     "a:\n  list: [z]   # held keys\n  b: 1"},
    {"a:\n  b:\n  c: ~\n", {"a", "b"}, "1", "a:\n  b: 1\n  c: ~\n"},
    {"a: {b: , c: ~}\n", {"a", "c"}, "1", "a: {b: , c: 1}\n"},
    {"a: one\n  two  # c\nb: |\n  text\n\nc: 3\n", {"a"}, "x", "a: x  # c\nb: |\n  text\n\nc: 3\n"},
    {"a: one\nb: |\n  text\n\nc: 3\n", {"b"}, "x", "a: one\nb: x\n\nc: 3\n"},
    {"\xEF\xBB\xBF# \xC3\xA9\r\na: 1\r\nb:\r\n    c: 2 # x\r\n",
     {"b", "d"},
     "3",
     "\xEF\xBB\xBF# \xC3\xA9\r\na: 1\r\nb:\r\n    c: 2 # x\r\n    d: 3\r\n"},
    {"a: {b: 1}", {"a", "c"}, "2", "a: {b: 1, c: 2}"},
    {"a: {}", {"a", "c"}, "2", "a: {c: 2}"},
    {"a:\n  - b: 1\n    c: 2\n  - b: 3\n", {"a", "1", "b"}, "4", "a:\n  - b: 1\n    c: 2\n  - b: 4\n"},
    {"x: &x\n  b: 1\na: *x\nc: *x\n", {"c"}, "2", "x: &x\n  b: 1\na: *x\nc: 2\n"},
    {"x: &x\n  b: 1\na: *x\n", {"a", "b"}, "2", "x: &x\n  b: 2\na: *x\n"},
    {"a:\n  b: 1\n  c: [2]  # gone\n  d: 3\n", {"a", "c"}, nullptr, "a:\n  b: 1\n  d: 3\n"},
    {"a: {b: 1, c: [2], d: 3}", {"a", "c"}, nullptr, "a: {b: 1, d: 3}"},
    {"a: {b: 1, c: [2]}", {"a", "c"}, nullptr, "a: {b: 1}"},
    {"a:\n  - b: 1\n    c: 2\n", {"a", "0", "b"}, nullptr, "a:\n  - c: 2\n"},
};
INSTANTIATE_TEST_SUITE_P(All, YamlEdit, testing::ValuesIn(kEdits));

TEST(YamlText, refusesAChangeThatWouldReachFurther) {
    // The second user of the anchor would lose its value.
    const char* shared = "a: &x 1\nb: *x\n";
    // One object takes all the refused changes, so the last check also shows that none of them
    // left a trace.
    YamlText text(shared);
    EXPECT_THROW(text.setValue({"a"}, "2"), YamlError);
    // The value can't be parsed even by itself.
    EXPECT_THROW(text.setValue({"b"}, "[1"), YamlError);
    EXPECT_THROW(text.setValue({"b"}, "1\nc: 2"), YamlError);
    // Missing entries are added, but missing maps on the way to them are not.
    EXPECT_THROW(text.setValue({"missing", "b"}, "1"), YamlError);
    EXPECT_EQ(text.text(), shared);
}

TEST(YamlText, movesAnEntryIntoAMapOfOtherIndentation) {
    // The entry is indented by 2 here and by 6 in the target, so its inner lines go from 4 to 8.
    // The comment "of the next" lies behind its last line and stays.
    const YamlText from(
        "top:\n  new:  # what it does\n    key: q\n    # held too\n    more: [1]\n  # of the next\n  next: 1\n");
    YamlText into("top:  # mine\n      # of old\n      old: 1\n");
    into.insertFirst({"top"}, from.entryLines({"top", "new"}));
    EXPECT_EQ(into.text(),
              "top:  # mine\n      new:  # what it does\n        key: q\n        # held too\n        more: [1]\n\n"
              "      # of old\n      old: 1\n");
}

TEST(YamlNode, refusesWhatHasNoSingleMeaning) {
    // The repeated name and the self reference are refused while the tree is built, the other
    // three by the parser.
    for (const char* text : {"a: 1\na: 2\n", "a: &a {b: *a}\n", "a: [1", "a: b: c", "a: *nowhere"})
        EXPECT_THROW(parseYaml(text), YamlError) << text;
    // These parse, but to a null, a list or a scalar.
    for (const char* text : {"", "# only a comment\n", "- a\n", "word"})
        EXPECT_THROW(parseYamlRootMap(text), YamlError) << text;
}

}  // namespace
