#pragma once

#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "app/base/enum_names.h"
#include "app/base/json.h"

namespace quillo {

/// How a value of type T is read from JSON; throws JsonError when the JSON holds another type. Ready
/// for bool, int, qint64, double, QString, std::string, Json and lists of them; a record type joins
/// by a specialisation of its own.
template <class T>
struct JsonReader;

template <>
struct JsonReader<bool> {
    static bool read(const Json& json);
};
/// An integer. 12.0 is none.
template <>
struct JsonReader<int> {
    static int read(const Json& json);
};
template <>
struct JsonReader<qint64> {
    static qint64 read(const Json& json);
};
/// Any number.
template <>
struct JsonReader<double> {
    static double read(const Json& json);
};
template <>
struct JsonReader<QString> {
    static QString read(const Json& json);
};
template <>
struct JsonReader<std::string> {
    static std::string read(const Json& json);
};
template <>
struct JsonReader<Json> {
    static Json read(const Json& json) { return json; }
};
template <class T>
struct JsonReader<std::vector<T>> {
    static std::vector<T> read(const Json& json);
};

template <class T>
T readJson(const Json& json) {
    return JsonReader<T>::read(json);
}

/// "expected a list, found 12.0"
[[noreturn]] void throwJsonType(const char* expected, const Json& found);

/// Reads the fields of a JSON object as the app's records need them. Borrows the object.
///
///   const JsonRecord record(json);
///   clip.layerId = record.get<int>("layerId");               // required
///   clip.name = record.get<QString>("name", "Clip");         // absent or null: the fallback
///   clip.easing = record.choice("e", AnimEasing::easeInOut); // unknown names too
///
/// A value of the wrong type throws a JsonError that names the key.
class JsonRecord {
public:
    /// Throws unless `json` is an object.
    explicit JsonRecord(const Json& json);
    explicit JsonRecord(Json&&) = delete;

    /// The value under a key; null when absent or null.
    const Json* value(std::string_view key) const;
    bool has(std::string_view key) const { return value(key) != nullptr; }

    template <class T>
    T get(std::string_view key) const {
        const Json* found = value(key);
        if (!found) throwMissing(key);
        return readField<T>(key, *found);
    }
    template <class T>
    T get(std::string_view key, T fallback) const {
        const Json* found = value(key);
        return found ? readField<T>(key, *found) : std::move(fallback);
    }
    template <class T>
    std::optional<T> find(std::string_view key) const {
        const Json* found = value(key);
        return found ? std::optional<T>(readField<T>(key, *found)) : std::nullopt;
    }

    /// The member of that name; the fallback for anything else.
    template <NamedEnum E>
    E choice(std::string_view key, E fallback) const {
        const Json* found = value(key);
        if (!found || !found->is_string()) return fallback;
        return enumFromName<E>(found->get_ref<const std::string&>()).value_or(fallback);
    }

    /// The number under a key; the fallback for anything that is no number, instead of a failure.
    double numberOr(std::string_view key, double fallback) const;

    /// The list or object under a key, to walk through; an empty one when absent or null.
    const Json& list(std::string_view key) const;
    const Json& object(std::string_view key) const;

    const Json& json() const { return json_; }

private:
    template <class T>
    static T readField(std::string_view key, const Json& json) {
        try {
            return JsonReader<T>::read(json);
        } catch (const JsonError& error) {
            throwAt(key, error);
        }
    }
    [[noreturn]] static void throwMissing(std::string_view key);
    [[noreturn]] static void throwAt(std::string_view key, const JsonError& error);

    const Json& json_;
};

/// The integer that an object's key spells in decimal, as layer ids do; none for other texts.
std::optional<int> idFromKey(std::string_view key);

/// A number cut to an integer; one out of range gives the nearest end, one that is none gives 0.
int truncatedInt(double number);

template <class T>
std::vector<T> JsonReader<std::vector<T>>::read(const Json& json) {
    if (!json.is_array()) throwJsonType("a list", json);
    std::vector<T> values;
    values.reserve(json.size());
    for (const Json& element : json) values.push_back(JsonReader<T>::read(element));
    return values;
}

}  // namespace quillo
