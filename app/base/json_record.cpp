/*
 * Reads typed values out of parsed JSON and refuses a value of another kind with a JsonError. The
 * readers check the kind before they convert, and throwJsonType words the failure. JsonRecord
 * looks up a key, hands the value to a reader and puts the key in front of the reader's message,
 * so nested records yield a path of keys.
 */
#include "app/base/json_record.h"

#include <charconv>
#include <cmath>
#include <limits>

namespace quillo {

namespace {

// Texts, lists and objects are named by kind alone, so that nothing secret reaches the log.
// Numbers, booleans and null are spelled out, except a number that is not finite, for which
// jsonText would itself throw.
std::string described(const Json& json) {
    if (json.is_object()) return "an object";
    if (json.is_array()) return "a list";
    if (json.is_string()) return "a text";
    if (json.is_number_float() && !std::isfinite(json.get<double>())) return "a number";
    return jsonText(json).toStdString();
}

std::string quoted(std::string_view key) {
    return '"' + std::string(key) + '"';
}

// Static, because list() returns a reference that must outlive the call.
const Json& emptyList() {
    static const Json empty = Json::array();
    return empty;
}

const Json& emptyObject() {
    static const Json empty = Json::object();
    return empty;
}

}  // namespace

void throwJsonType(const char* expected, const Json& found) {
    throw JsonError("expected " + std::string(expected) + ", found " + described(found));
}

bool JsonReader<bool>::read(const Json& json) {
    if (!json.is_boolean()) throwJsonType("true or false", json);
    return json.get<bool>();
}

qint64 JsonReader<qint64>::read(const Json& json) {
    if (!json.is_number_integer()) throwJsonType("an integer", json);
    // Values above the signed maximum are held as unsigned; 9223372036854775808 would turn
    // negative in the conversion below.
    if (json.is_number_unsigned() && json.get<quint64>() > quint64(std::numeric_limits<qint64>::max()))
        throwJsonType("a 64-bit integer", json);
    return json.get<qint64>();
}

int JsonReader<int>::read(const Json& json) {
    const qint64 number = JsonReader<qint64>::read(json);
    if (number < std::numeric_limits<int>::min() || number > std::numeric_limits<int>::max())
        throwJsonType("a 32-bit integer", json);
    return int(number);
}

double JsonReader<double>::read(const Json& json) {
    if (!json.is_number()) throwJsonType("a number", json);
    return json.get<double>();
}

std::string JsonReader<std::string>::read(const Json& json) {
    if (!json.is_string()) throwJsonType("a text", json);
    return json.get_ref<const std::string&>();
}

QString JsonReader<QString>::read(const Json& json) {
    return QString::fromStdString(JsonReader<std::string>::read(json));
}

JsonRecord::JsonRecord(const Json& json) : json_(json) {
    if (!json.is_object()) throwJsonType("an object", json);
}

const Json* JsonRecord::value(std::string_view key) const {
    // Walks the members from the first, so the cost grows with the size of the object.
    for (const auto& [name, value] : json_.get_ref<const Json::object_t&>())
        if (name == key) return value.is_null() ? nullptr : &value;
    return nullptr;
}

double JsonRecord::numberOr(std::string_view key, double fallback) const {
    const Json* found = value(key);
    return found && found->is_number() ? found->get<double>() : fallback;
}

const Json& JsonRecord::list(std::string_view key) const {
    const Json* found = value(key);
    if (!found) return emptyList();
    if (!found->is_array()) throw JsonError(quoted(key) + ": expected a list, found " + described(*found));
    return *found;
}

const Json& JsonRecord::object(std::string_view key) const {
    const Json* found = value(key);
    if (!found) return emptyObject();
    if (!found->is_object()) throw JsonError(quoted(key) + ": expected an object, found " + described(*found));
    return *found;
}

void JsonRecord::throwMissing(std::string_view key) {
    throw JsonError(quoted(key) + " is missing");
}

void JsonRecord::throwAt(std::string_view key, const JsonError& error) {
    throw JsonError(quoted(key) + ": " + error.what());
}

std::optional<int> idFromKey(std::string_view key) {
    int id = 0;
    const auto [end, error] = std::from_chars(key.data(), key.data() + key.size(), id);
    // The number must use up the whole key: "7a" parses as 7 but stops before the "a", so it is no
    // id.
    if (error != std::errc() || end != key.data() + key.size()) return std::nullopt;
    return id;
}

int truncatedInt(double number) {
    // Clamping would let NaN through, and converting it to int is undefined.
    if (std::isnan(number)) return 0;
    constexpr double low = std::numeric_limits<int>::min();
    constexpr double high = std::numeric_limits<int>::max();
    // Clamped before the conversion, which is undefined out of range: 3e9 gives 2147483647, while
    // -2.9 is cut to -2.
    return int(std::clamp(number, low, high));
}

}  // namespace quillo
