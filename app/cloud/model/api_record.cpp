/*
 * Does the part of record reading that needs no templates: it turns a record's member list into
 * JSON keys and converts single values. The templates fetch the split names once for each record
 * type and walk them in step with the tuple of members, so splitting must keep their order. A
 * reader returns false for a value of the wrong type, and the caller decides whether that is an
 * error.
 */
#include "app/cloud/model/api_record.h"

#include <cctype>
#include <cstdlib>

namespace quillo {

std::optional<QDateTime> readApiTime(const Json& json) {
    constexpr qint64 kFarthest = 8'640'000'000'000'000;  // milliseconds from 1970
    if (json.is_number_integer()) {
        const qint64 time = json.get<qint64>();
        return std::abs(time) <= kFarthest ? std::optional(QDateTime::fromMSecsSinceEpoch(time, Qt::UTC))
                                           : std::nullopt;
    }
    if (!json.is_string()) return std::nullopt;
    // An offset is converted, so 10:30+01:00 becomes 09:30 UTC; a text without one is taken as
    // local time.
    const QDateTime time = QDateTime::fromString(json.get<QString>(), Qt::ISODateWithMs);
    return time.isValid() ? std::optional(time.toUTC()) : std::nullopt;
}

QString apiTimeText(const QDateTime& time) { return time.toUTC().toString(Qt::ISODateWithMs); }

namespace detail {

namespace {

std::vector<std::string> splitNames(std::string_view names) {
    std::vector<std::string> parts;
    std::string part;
    // The preprocessor turns a line break in the macro's list into one space, so commas and spaces
    // are all there is to remove.
    for (const char letter : names) {
        if (letter == ',') parts.push_back(std::exchange(part, {}));
        else if (letter != ' ') part += letter;
    }
    // The last name has no comma after it; an empty list yields no names at all.
    if (!part.empty()) parts.push_back(part);
    return parts;
}

std::string snakeCase(const std::string& name) {
    std::string key;
    for (const char letter : name) {
        // Every capital gets its own underscore: thumbnailUrl becomes thumbnail_url, but
        // thumbnailURL would become thumbnail_u_r_l.
        if (std::isupper(static_cast<unsigned char>(letter))) key += '_';
        key += char(std::tolower(static_cast<unsigned char>(letter)));
    }
    return key;
}

}  // namespace

// A defaulted name has to match its member exactly; one that matches none is ignored without an
// error.
std::vector<ApiFieldName> splitApiFields(std::string_view names, std::string_view defaulted) {
    const std::vector<std::string> withDefault = splitNames(defaulted);
    std::vector<ApiFieldName> fields;
    for (const std::string& name : splitNames(names))
        fields.push_back(
            {snakeCase(name), name, std::find(withDefault.begin(), withDefault.end(), name) != withDefault.end()});
    return fields;
}

void throwMissingApiField(std::string_view record, const std::string& key) {
    throw JsonError(std::string(record) + ": \"" + key + "\" is missing");
}

bool readApiValue(const Json& json, QString& value) {
    if (!json.is_string()) return false;
    value = json.get<QString>();
    return true;
}

bool readApiValue(const Json& json, qint64& value) {
    if (!json.is_number_integer()) return false;
    value = json.get<qint64>();
    return true;
}

bool readApiValue(const Json& json, bool& value) {
    if (!json.is_boolean()) return false;
    value = json.get<bool>();
    return true;
}

bool readApiValue(const Json& json, QDateTime& value) {
    const std::optional<QDateTime> time = readApiTime(json);
    // Left untouched on failure, so a default set in the record survives.
    if (time) value = *time;
    return time.has_value();
}

bool readApiValue(const Json& json, SecretText& value) { return readApiValue(json, value.text); }

bool readApiValue(const Json& json, std::vector<QString>& value) {
    // Cleared before the check, so a missing list ends up empty. Elements that are no texts are
    // dropped: ["a", 1, "b"] gives a and b.
    value.clear();
    if (!json.is_array()) return false;
    for (const Json& element : json)
        if (element.is_string()) value.push_back(element.get<QString>());
    return true;
}

Json writeApiValue(const QDateTime& value) { return apiTimeText(value); }

}  // namespace detail

}  // namespace quillo
