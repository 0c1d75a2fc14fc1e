#pragma once

#include <optional>

#include <QString>

namespace quillo {

/// How a number is written.
struct NumberFormat {
    int decimals = 2;
    QString unit = {};  // stands behind the number as it is, with its blank if it has one
    QString zero = {};  // written in place of 0

    QString text(double value) const;
    /// The value as it is written, halves away from zero.
    double rounded(double value) const;

    bool operator==(const NumberFormat&) const = default;
};

/// The first number in what somebody typed, "," or "." before its decimals, within the range.
std::optional<double> parseNumberInput(const QString& text, double min, double max);

}  // namespace quillo
