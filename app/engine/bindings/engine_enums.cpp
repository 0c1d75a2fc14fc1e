// The engine takes these by their positions: what one side adds, the other has to know.
#include "app/base/layer_enums.h"
#include "app/base/rig_enums.h"
#include "app/base/stage_enums.h"
#include "native/rigbridge.h"

namespace quillo {

namespace {

// True when the member has the engine's position and the enum ends there. Positions start at 0, so
// a last position of 8 needs a count of 9; a member appended only on the app's side makes the
// count 10 and stops the build.
template <class Enum>
constexpr bool isLast(Enum member, int inEngine) {
    return int(member) == inEngine && kEnumCount<Enum> == inEngine + 1;
}

// Each mode is compared by itself, so swapping two of them fails here even though the count stays
// the same.
static_assert(int(LayerBlendMode::normal) == kBlendNormal && int(LayerBlendMode::multiply) == kBlendMultiply &&
              int(LayerBlendMode::screen) == kBlendScreen && int(LayerBlendMode::add) == kBlendAdd &&
              int(LayerBlendMode::overlay) == kBlendOverlay && int(LayerBlendMode::softLight) == kBlendSoftLight &&
              int(LayerBlendMode::hardLight) == kBlendHardLight && int(LayerBlendMode::colorDodge) == kBlendColorDodge &&
              isLast(LayerBlendMode::colorBurn, kBlendColorBurn));

static_assert(int(AnimEasing::linear) == kEaseLinear && int(AnimEasing::easeIn) == kEaseIn &&
              int(AnimEasing::easeOut) == kEaseOut && int(AnimEasing::easeInOut) == kEaseInOut &&
              int(AnimEasing::hold) == kEaseHold && int(AnimEasing::expIn) == kEaseExpIn &&
              int(AnimEasing::expOut) == kEaseExpOut && int(AnimEasing::overshoot) == kEaseOvershoot &&
              isLast(AnimEasing::doubleHit, kEaseDoubleHit));

// Bake states pass through depthBakeState(), so its results are checked instead of the positions.
static_assert(depthBakeState(kBakeRunning) == DepthBakeState::running && depthBakeState(kBakeDone) == DepthBakeState::done &&
              depthBakeState(kBakeFailed) == DepthBakeState::failed &&
              depthBakeState(kBakeUnknown) == DepthBakeState::unknown);

}  // namespace

}  // namespace quillo
