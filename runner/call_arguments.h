#pragma once

// Reads the values that the app's calls bring along.

#include <optional>

#include <QVariant>

namespace quillo {

/// An integer of any width; none for everything else.
inline std::optional<qint64> integerOf(const QVariant& value) {
    switch (value.typeId()) {
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
        return value.toLongLong();
    default:
        return std::nullopt;
    }
}

inline std::optional<qint64> readInteger(const QVariantMap& arguments, const QString& key) {
    return integerOf(arguments.value(key));
}

}  // namespace quillo
