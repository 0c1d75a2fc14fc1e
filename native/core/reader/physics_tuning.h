#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <limits>

#include "native/rigbridge.h"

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

// How many of them the model files of each version have, from 5 on. A new one comes last in PhysicsTuning.
inline constexpr std::size_t kPhysicsNumbersOfVersion[] = {8};
static_assert(std::size(kPhysicsNumbersOfVersion) == kModelFileVersion - 4 &&
                  std::end(kPhysicsNumbersOfVersion)[-1] == std::tuple_size_v<PhysicsNumbers>,
              "one more physics value needs a new kModelFileVersion, and each version its number in this list");
constexpr std::size_t physicsNumbersIn(std::uint32_t version) { return kPhysicsNumbersOfVersion[version - 5]; }

// Of a node without values of its own: NaN stands for the body's.
inline constexpr PhysicsTuning kTuningOfTheBody = [] {
    PhysicsNumbers numbers;
    numbers.fill(std::numeric_limits<float>::quiet_NaN());
    return std::bit_cast<PhysicsTuning>(numbers);
}();

}  // namespace Vantor::Core
