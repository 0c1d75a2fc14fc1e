#pragma once

#include <optional>
#include <string_view>
#include <tuple>
#include <vector>

#include <QDateTime>
#include <QString>

#include "app/base/json.h"

namespace quillo {

/// Makes a plain struct a record of the cloud's API. Its keys are the members' names in snake_case, in the order given.
///
///   struct ProjectOut {
///       QString id{};                       // required: reading fails without it
///       std::optional<qint64> headSeq{};    // may be missing or null
///       bool isMine = true;                 // the value it keeps when missing, since it is named below
///       std::vector<QString> labels{};      // empty when missing
///
///       QUILLO_API_RECORD(ProjectOut, id, headSeq, isMine, labels)
///       QUILLO_API_DEFAULTS(isMine)
///   };
///
/// Members are QString, qint64, bool, QDateTime (UTC), SecretText, records, and optionals and lists of these.
#define QUILLO_API_RECORD(Record, ...)                        \
    static constexpr std::string_view recordName = #Record;   \
    static constexpr std::string_view fieldNames = #__VA_ARGS__; \
    auto fields() { return std::tie(__VA_ARGS__); }           \
    auto fields() const { return std::tie(__VA_ARGS__); }     \
    bool operator==(const Record&) const = default;

#define QUILLO_API_DEFAULTS(...) static constexpr std::string_view defaultedNames = #__VA_ARGS__;

template <class R>
concept ApiRecord = requires(R& record) {
    R::recordName;
    record.fields();
};

/// A text that never shows up where records are printed.
struct SecretText {
    QString text{};
    bool operator==(const SecretText&) const = default;
};

/// The record in a JSON value; none when it is no object. Throws JsonError when a required field is missing; a value
/// of another type counts as missing.
template <ApiRecord R>
std::optional<R> readApiRecord(const Json& json);

/// Those of a JSON list; what is no object is left out. One that can't be read fails the whole list.
template <ApiRecord R>
std::vector<R> readApiList(const Json& json);

/// Every key, with null for what is none.
template <ApiRecord R>
Json writeApiRecord(const R& record);

/// "QuotaOut[bytesLimit=10, bytesUsed=4, bytesAvailable=6]", for log lines.
template <ApiRecord R>
QString apiRecordText(const R& record);

/// Milliseconds since 1970 or an ISO 8601 text; none for anything else.
std::optional<QDateTime> readApiTime(const Json& json);
/// "2025-03-01T09:30:00.000Z"
QString apiTimeText(const QDateTime& time);

// ---- How it is done ----

namespace detail {

struct ApiFieldName {
    std::string key;   // "manifest_sha256"
    std::string name;  // "manifestSha256"
    bool hasDefault;
};
std::vector<ApiFieldName> splitApiFields(std::string_view names, std::string_view defaulted);
[[noreturn]] void throwMissingApiField(std::string_view record, const std::string& key);

template <ApiRecord R>
const std::vector<ApiFieldName>& apiFieldsOf() {
    static const std::vector<ApiFieldName> names = [] {
        if constexpr (requires { R::defaultedNames; }) return splitApiFields(R::fieldNames, R::defaultedNames);
        else return splitApiFields(R::fieldNames, {});
    }();
    return names;
}

// False when the value has another type.
bool readApiValue(const Json& json, QString& value);
bool readApiValue(const Json& json, qint64& value);
bool readApiValue(const Json& json, bool& value);
bool readApiValue(const Json& json, QDateTime& value);
bool readApiValue(const Json& json, SecretText& value);
bool readApiValue(const Json& json, std::vector<QString>& value);
template <ApiRecord R>
bool readApiValue(const Json& json, R& value) {
    std::optional<R> read = readApiRecord<R>(json);
    if (read) value = std::move(*read);
    return read.has_value();
}
template <ApiRecord R>
bool readApiValue(const Json& json, std::vector<R>& value) {
    value = readApiList<R>(json);
    return true;
}
template <class T>
bool readApiValue(const Json& json, std::optional<T>& value) {
    T read{};
    if (readApiValue(json, read)) value = std::move(read);
    return true;
}

Json writeApiValue(const QDateTime& value);
inline Json writeApiValue(const QString& value) { return value; }
inline Json writeApiValue(qint64 value) { return value; }
inline Json writeApiValue(bool value) { return value; }
inline Json writeApiValue(const SecretText& value) { return value.text; }
template <ApiRecord R>
Json writeApiValue(const R& value) {
    return writeApiRecord(value);
}
template <class T>
Json writeApiValue(const std::vector<T>& values) {
    Json list = Json::array();
    for (const T& value : values) list.push_back(writeApiValue(value));
    return list;
}
template <class T>
Json writeApiValue(const std::optional<T>& value) {
    return value ? writeApiValue(*value) : Json();
}

inline QString apiValueText(const QString& value) { return value; }
inline QString apiValueText(qint64 value) { return QString::number(value); }
inline QString apiValueText(bool value) { return value ? QStringLiteral("true") : QStringLiteral("false"); }
inline QString apiValueText(const QDateTime& value) { return apiTimeText(value); }
inline QString apiValueText(const SecretText&) { return QStringLiteral("•••"); }
template <ApiRecord R>
QString apiValueText(const R& value) {
    return apiRecordText(value);
}
template <class T>
QString apiValueText(const std::vector<T>& values) {
    QStringList texts;
    for (const T& value : values) texts << apiValueText(value);
    return QLatin1Char('[') + texts.join(QStringLiteral(", ")) + QLatin1Char(']');
}
template <class T>
QString apiValueText(const std::optional<T>& value) {
    return value ? apiValueText(*value) : QStringLiteral("null");
}

/// Calls visit(name, field) for each field.
template <class R, class Visit>
void visitApiFields(R& record, Visit&& visit) {
    auto name = apiFieldsOf<std::remove_const_t<R>>().begin();
    std::apply([&](auto&... field) { (visit(*name++, field), ...); }, record.fields());
}

/// Lists are empty when their key is missing.
template <class T>
constexpr bool isApiList = false;
template <class T>
constexpr bool isApiList<std::vector<T>> = true;

}  // namespace detail

template <ApiRecord R>
std::optional<R> readApiRecord(const Json& json) {
    if (!json.is_object()) return std::nullopt;
    R record{};
    detail::visitApiFields(record, [&](const detail::ApiFieldName& field, auto& value) {
        static const Json kNothing;
        const auto found = json.find(field.key);
        const bool isRead = detail::readApiValue(found == json.end() ? kNothing : *found, value);
        if (!isRead && !field.hasDefault && !detail::isApiList<std::remove_cvref_t<decltype(value)>>)
            detail::throwMissingApiField(R::recordName, field.key);
    });
    return record;
}

template <ApiRecord R>
std::vector<R> readApiList(const Json& json) {
    std::vector<R> records;
    if (!json.is_array()) return records;
    for (const Json& element : json) {
        if constexpr (requires { R::isSkippedWhenUnreadable; }) {
            try {
                if (auto record = readApiRecord<R>(element)) records.push_back(std::move(*record));
            } catch (const JsonError&) {
            }
        } else if (auto record = readApiRecord<R>(element)) {
            records.push_back(std::move(*record));
        }
    }
    return records;
}

template <ApiRecord R>
Json writeApiRecord(const R& record) {
    Json json = Json::object();
    detail::visitApiFields(record, [&](const detail::ApiFieldName& field, const auto& value) {
        json[field.key] = detail::writeApiValue(value);
    });
    return json;
}

template <ApiRecord R>
QString apiRecordText(const R& record) {
    QStringList texts;
    detail::visitApiFields(record, [&](const detail::ApiFieldName& field, const auto& value) {
        texts << QString::fromStdString(field.name) + QLatin1Char('=') + detail::apiValueText(value);
    });
    return QString::fromUtf8(R::recordName.data(), qsizetype(R::recordName.size())) + QLatin1Char('[') +
           texts.join(QStringLiteral(", ")) + QLatin1Char(']');
}

}  // namespace quillo
