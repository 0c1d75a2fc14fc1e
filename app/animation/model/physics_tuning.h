#pragma once

#include <algorithm>
#include <array>
#include <limits>
#include <optional>
#include <type_traits>

namespace quillo {

/// The numbers that a soft body has as a whole and each of its nodes may have for itself, in the order in which the
/// engine and runtime model files take them. Frequencies are in hertz; damping is a ratio, 1 being critical.
template <class Number>
struct PhysicsTuning {
    Number mass = initially(1.0);
    Number frequency = initially(1.41421356);  // of a free node's pull towards its anchors
    Number damping = initially(0.5);
    Number sag = initially(10.0);
    Number linkFrequency = initially(60.0);  // from 60 on a link is rigid
    Number linkDamping = initially(1.0);
    Number bendFrequency = initially(6.0);  // between two nodes linked to a common one
    Number bendDamping = initially(0.7);

    friend bool operator==(const PhysicsTuning&, const PhysicsTuning&) = default;

private:
    static constexpr Number initially(double value) {
        if constexpr (std::is_same_v<Number, double>) return value;
        else return std::nullopt;
    }
};

using BodyTuning = PhysicsTuning<double>;
using NodeTuning = PhysicsTuning<std::optional<double>>;  // without a value: the body's

struct PhysicsValue {
    const char* key;  // in project files and on the clipboard
    double BodyTuning::*shared;
    std::optional<double> NodeTuning::*own;
};

/// Whatever is done with every value goes through this list.
inline constexpr PhysicsValue kPhysicsValues[] = {
    {"mass", &BodyTuning::mass, &NodeTuning::mass},
    {"frequency", &BodyTuning::frequency, &NodeTuning::frequency},
    {"damping", &BodyTuning::damping, &NodeTuning::damping},
    {"sag", &BodyTuning::sag, &NodeTuning::sag},
    {"linkFrequency", &BodyTuning::linkFrequency, &NodeTuning::linkFrequency},
    {"linkDamping", &BodyTuning::linkDamping, &NodeTuning::linkDamping},
    {"bendFrequency", &BodyTuning::bendFrequency, &NodeTuning::bendFrequency},
    {"bendDamping", &BodyTuning::bendDamping, &NodeTuning::bendDamping},
};
static_assert(sizeof(BodyTuning) == std::size(kPhysicsValues) * sizeof(double), "kPhysicsValues lacks a value");

/// What the engine and runtime model files take: the values in the order of the list, NaN for those that a node takes
/// from the body.
template <class Number>
std::array<float, std::size(kPhysicsValues)> numbersOf(const PhysicsTuning<Number>& tuning) {
    std::array<float, std::size(kPhysicsValues)> numbers;
    std::ranges::transform(kPhysicsValues, numbers.begin(), [&](const PhysicsValue& value) {
        if constexpr (std::is_same_v<Number, double>) return float(tuning.*value.shared);
        else return float((tuning.*value.own).value_or(std::numeric_limits<double>::quiet_NaN()));
    });
    return numbers;
}

}  // namespace quillo
