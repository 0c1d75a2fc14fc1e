/*
 * Pins down the exact text that the JSON writers produce, what the parser refuses, and how
 * records, points, enumerations and ids are read. Many tests compare whole texts, so a change in
 * number format, key order or wording of a failure shows up here. Failure messages are checked
 * through failureOf, which turns an exception into a string.
 */
#include "app/base/json.h"

#include <cmath>
#include <limits>

#include <gmock/gmock.h>

#include "app/base/json_points.h"
#include "app/base/json_record.h"
#include "app/base/rig_enums.h"

using namespace quillo;

namespace {

// Gives the message of a JsonError, or "no failure" when the call returns. Other exceptions pass
// through and fail the test.
std::string failureOf(const std::function<void()>& read) {
    try {
        read();
    } catch (const JsonError& error) {
        return error.what();
    }
    return "no failure";
}

TEST(Json, NumbersKeepTheirKindAndValue) {
    // 9007199254740993 is 2^53 + 1, which no double can hold, so the literal is already rounded
    // and its text ends in 992.
    const std::pair<double, const char*> reals[] = {
        {1.0, "1.0"},         {-0.0, "-0.0"},   {0.1, "0.1"},          {100000.0, "100000.0"},
        {1.0 / 3, "0.3333333333333333"},        {5e-324, "5e-324"},    {1e21, "1e+21"},
        {9007199254740993.0, "9007199254740992.0"}, {1.7976931348623157e308, "1.7976931348623157e+308"},
    };
    for (const auto& [number, text] : reals) {
        EXPECT_EQ(jsonText(Json(number)), text);
        const Json back = parseJson(text);
        EXPECT_TRUE(back.is_number_float()) << text;
        // This comparison takes -0.0 and 0.0 as equal; the sign is checked by the text above.
        EXPECT_EQ(back.get<double>(), number) << text;
    }
    // The last two are the largest signed and unsigned 64-bit integers, which a detour through
    // double would round.
    for (const char* text : {"0", "-12", "9223372036854775807", "18446744073709551615"}) {
        EXPECT_EQ(jsonText(parseJson(text)), text);
        EXPECT_TRUE(parseJson(text).is_number_integer());
    }
}

TEST(Json, CanonicalTextSortsKeysAtEveryDepth) {
    // U+1F600 is stored as surrogates, which stand before U+FF5E.
    const QByteArray text = R"({"b":[{"z":1,"a":1.0}],"～":1,"😀":2,"a":null,"C":"\"\\\n\u0001é"})";
    const Json json = parseJson(text);
    EXPECT_EQ(jsonText(json), text);
    // "C" comes before "a" because capitals have lower code units. The emoji begins with the unit
    // D83D, below FF5E; sorting by UTF-8 bytes would swap these two keys.
    EXPECT_EQ(encodeCanonicalJson(json),
              R"({"C":"\"\\\n\u0001é","a":null,"b":[{"a":1.0,"z":1}],"😀":2,"～":1})");
    EXPECT_EQ(jsonText(canonicalJsonOf(json)), encodeCanonicalJson(json));

    std::vector<std::pair<std::string, QByteArray>> members;
    // The members are handed over in reading order, b first, so the join has to sort them itself.
    for (const auto& [key, value] : json.items()) members.emplace_back(key, encodeCanonicalJson(value));
    EXPECT_EQ(joinCanonicalJson(members), encodeCanonicalJson(json));
    EXPECT_EQ(joinCanonicalJson({}), "{}");
    EXPECT_EQ(joinJsonList({}), "[]");
    EXPECT_EQ(joinJsonList(std::vector<QByteArray>{"1", "[]"}), "[1,[]]");
}

TEST(Json, WritesNothingThatCannotBeReadBack) {
    const Json damagedName = std::string("layer \xff");
    // The byte ff is never valid in UTF-8; it is replaced by U+FFFD, so that the text can be
    // parsed again.
    EXPECT_EQ(parseJson(jsonText(damagedName)).get<QString>(), QStringLiteral("layer \uFFFD"));
    for (const double number : {std::nan(""), std::numeric_limits<double>::infinity()})
        EXPECT_THROW(jsonText(Json{{"x", number}}), JsonError);
}

TEST(Json, RefusesBrokenText) {
    const std::string deep(100000, '[');
    // The 600 closed lists are well formed, so it is their depth beyond 500 that gets them
    // refused.
    for (const std::string& text : {std::string(), std::string("{"), std::string("[1,]"), std::string("\"\xff\""),
                                    std::string("{} x"), deep, std::string(600, '[') + std::string(600, ']')})
        EXPECT_THROW(parseJson(text), JsonError) << text.substr(0, 20);
    // Brackets inside a text are no nesting.
    EXPECT_NO_THROW(parseJson("\"" + deep + "\""));
    // The text has 23 bytes and its last string is never closed, which the parser notices one past
    // the end.
    EXPECT_EQ(failureOf([] { parseJson(R"({"refreshToken":"secret)"); }), "damaged JSON at byte 24")
        << "the log shows no secrets";
}

TEST(JsonRecord, ReadsFieldsByTheirKind) {
    const Json json = parseJson(
        R"({"id":12,"t":12.0,"name":"Blink","none":null,"e":"hold","odd":"wobble","p":[1,2.5,3],"big":3000000000})");
    const JsonRecord record(json);
    EXPECT_EQ(record.get<int>("id"), 12);
    EXPECT_EQ(record.get<double>("id"), 12.0);
    EXPECT_EQ(record.get<double>("none", 0.5), 0.5);
    EXPECT_EQ(record.get<QString>("missing", "Clip"), "Clip");
    EXPECT_EQ(record.find<QString>("name"), "Blink");
    EXPECT_EQ(record.find<bool>("none"), std::nullopt);
    // A text under the key gives the fallback here, where get<double> would throw.
    EXPECT_EQ(record.numberOr("name", 3.0), 3.0);
    EXPECT_EQ(record.choice("e", AnimEasing::linear), AnimEasing::hold);
    EXPECT_EQ(record.choice("odd", AnimEasing::easeInOut), AnimEasing::easeInOut);
    // The list holds three numbers: 1 and 2.5 make the point, and 3 is left over.
    EXPECT_EQ(pointsFromFlat(record.list("p")), std::vector{QPointF(1, 2.5)});
    EXPECT_EQ(record.get<QPointF>("p"), QPointF(1, 2.5));
    EXPECT_TRUE(record.list("missing").empty());

    // A fallback stands in for an absent or null value, not for one of the wrong type, as "id"
    // read as bool shows. The last message has no key because the record's constructor throws it
    // directly.
    const std::pair<std::function<void()>, const char*> failures[] = {
        {[&] { record.get<int>("t"); }, R"("t": expected an integer, found 12.0)"},
        {[&] { record.get<int>("big"); }, R"("big": expected a 32-bit integer, found 3000000000)"},
        {[&] { record.get<int>("missing"); }, R"("missing" is missing)"},
        {[&] { record.get<bool>("id", false); }, R"("id": expected true or false, found 12)"},
        {[&] { record.list("name"); }, R"("name": expected a list, found a text)"},
        {[&] { JsonRecord list(record.list("p")); }, "expected an object, found a list"},
    };
    for (const auto& [read, text] : failures) EXPECT_EQ(failureOf(read), text);
}

TEST(JsonRecord, WritesNamesNotNumbersForEnumerations) {
    const Json json{{"e", AnimEasing::expIn}, {"name", QStringLiteral("Ärger")}, {"pos", pointToJson({1, 2})}};
    EXPECT_EQ(jsonText(json), R"({"e":"expIn","name":"Ärger","pos":[1.0,2.0]})");
}

TEST(JsonRecord, IdsFromKeysAreWholeDecimalNumbers) {
    EXPECT_EQ(idFromKey("-7"), -7);
    // In turn: no digits, a rest after the number, a leading space, a fraction, and a number too
    // large for int.
    for (const char* key : {"", "7a", " 7", "7.0", "99999999999"}) EXPECT_EQ(idFromKey(key), std::nullopt) << key;
}

}  // namespace
