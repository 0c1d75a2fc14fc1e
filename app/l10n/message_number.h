#pragma once

#include <concepts>

#include <QString>

namespace quillo {

/// A whole number in a message. Made from any integer; a text, a real number or a bool does not compile.
class MessageNumber {
public:
    template <std::integral Number>
        requires(!std::same_as<Number, bool>)
    MessageNumber(Number value) : value_(qint64(value)) {}

    qint64 value() const { return value_; }
    operator QString() const { return QString::number(value_); }

private:
    qint64 value_;
};

}  // namespace quillo
