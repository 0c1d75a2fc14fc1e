#pragma once

#include <array>
#include <bit>
#include <limits>

namespace Vantor::Core {

// What a soft body has as a whole and each of its nodes may have for itself, in the order of model files and of
// the C interface.
struct PhysicsTuning {
    float mass = 1;                // of a node
    float frequency = 1.4142135f;  // Hz, of the springs that hold nodes to the cage
    float damping = 0.5f;          // ratio
    float sag = 10;                // px
    float linkFrequency = 60;      // Hz; from 60 on links are rigid, at 0 there are none
    float linkDamping = 1;         // ratio
    float bendFrequency = 6;       // Hz; 0: the body folds freely
    float bendDamping = 0.7f;      // ratio
};

// The same as a list, by std::bit_cast.
using PhysicsNumbers = std::array<float, sizeof(PhysicsTuning) / sizeof(float)>;

// Of a node without values of its own: NaN stands for the body's.
inline constexpr PhysicsTuning kTuningOfTheBody = [] {
    PhysicsNumbers numbers;
    numbers.fill(std::numeric_limits<float>::quiet_NaN());
    return std::bit_cast<PhysicsTuning>(numbers);
}();

}  // namespace Vantor::Core
