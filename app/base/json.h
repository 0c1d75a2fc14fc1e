#pragma once

#include <span>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include <QByteArray>
#include <QByteArrayView>
#include <QString>
#include <nlohmann/json.hpp>

#include "app/base/json_fwd.h"

/// A QString is a JSON text: `Json j = name;`, `j.get<QString>()`.
template <>
struct nlohmann::adl_serializer<QString> {
    template <class AnyJson>
    static void to_json(AnyJson& json, const QString& text) {
        json = text.toStdString();
    }
    template <class AnyJson>
    static void from_json(const AnyJson& json, QString& text) {
        text = QString::fromStdString(json.template get_ref<const std::string&>());
    }
};

namespace quillo {

/// JSON that can't be read or written as asked; the text tells what and where. It repeats no text that was read, which
/// may be a secret: errors are logged.
class JsonError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
    explicit JsonError(const QString& text) : std::runtime_error(text.toStdString()) {}
};

/// What a parser found wrong.
JsonError damagedJson(const nlohmann::detail::exception& error);

/// Parses UTF-8 text. Nesting deeper than 500 levels is refused, so that readers may recurse.
Json parseJson(QByteArrayView text);

/// Compact UTF-8 text with the keys in their own order. Real numbers take the shortest form that
/// reads back to the same value and stay recognisable as reals (1.0, 1e+21). Throws JsonError for a
/// number that is not finite, which no reader would take back.
QByteArray jsonText(const Json& value);

/// The same with the keys of every object in ascending order (by UTF-16 code units).
QByteArray encodeCanonicalJson(const Json& value);

/// The same for a list and an object whose elements and members were written on their own.
QByteArray joinJsonList(std::span<const QByteArray> elements);
QByteArray joinCanonicalJson(std::vector<std::pair<std::string, QByteArray>> members);

/// A copy whose objects all have their keys in that order.
Json canonicalJsonOf(const Json& value);

}  // namespace quillo
