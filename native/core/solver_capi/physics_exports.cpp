// Soft bodies on a layer's cage.
#include <algorithm>
#include <memory>

#include "native/core/softbody/body_arrays.h"
#include "native/core/softbody/body_registry.h"
#include "native/core/solver_capi/solver_call.h"
#include "native/rigbridge.h"

using namespace Vantor::Core;

namespace {

// Registers the body that `build` gives; 0 for none.
template <class Build>
uint64_t registerBody(Build&& build) noexcept {
    // The return type is spelled out so that the handle and the plain 0 come out as one type. A
    // throw while building or adding gives 0, just as a builder that returns no body does.
    return guardedCall(uint64_t{0}, [&]() -> uint64_t {
        std::unique_ptr<XpbdBody> body = build();
        // The registry takes over the body here. From then on the caller has only the handle, and
        // Xpbd_Destroy ends the body's life.
        return body ? xpbdRegistry().add(std::move(body)) : 0;
    });
}

}  // namespace

uint64_t Xpbd_Create(const float* settings, const float* nodes, int32_t nodeCount, const int32_t* links,
                     const float* linkValues, int32_t linkCount, const int32_t* bends, const float* bendValues,
                     int32_t bendCount, const int32_t* anchorNodes, const float* anchorValues, int32_t anchorCount) {
    // The lambda holds references to the arguments, which is enough because registerBody runs it
    // before this call returns.
    return registerBody([&] {
        return bodyFromArrays(settings, nodes, nodeCount, links, linkValues, linkCount, bends, bendValues, bendCount,
                              anchorNodes, anchorValues, anchorCount);
    });
}

// Takes neighbour lists in place of the links, bends and anchors that Xpbd_Create is given.
uint64_t Xpbd_CreateFromCage(const float* settings, const float* nodes, int32_t nodeCount,
                             const int32_t* neighbourOffsets, const int32_t* neighbours, int32_t limitSpeeds) {
    return registerBody([&] {
        return buildFromCageArrays(settings, nodes, nodeCount, neighbourOffsets, neighbours, limitSpeeds != 0);
    });
}

void Xpbd_Destroy(uint64_t body) { xpbdRegistry().destroy(body); }

void Xpbd_Describe(uint64_t body, int32_t* counts) {
    if (!counts) return;
    // Zeroed first, so an unknown body reads as four zeros and not as old values. The caller must
    // give room for all four, in the order nodes, links, bends, anchors.
    std::fill_n(counts, 4, 0);
    changeOn(findXpbd(body), [&](XpbdBody& found) {
        counts[0] = found.nodeCount();
        counts[1] = static_cast<int32_t>(found.links().size());
        counts[2] = static_cast<int32_t>(found.bends().size());
        counts[3] = static_cast<int32_t>(found.anchors().size());
    });
}

// Takes no capacities: ask Xpbd_Describe first and size the arrays by its counts. An unknown body
// leaves every array untouched, and no answer tells so.
void Xpbd_ReadSpec(uint64_t body, float* settings, float* nodes, int32_t* links, float* linkValues, int32_t* bends,
                   float* bendValues, int32_t* anchorNodes, float* anchorValues) {
    changeOn(findXpbd(body), [&](XpbdBody& found) {
        writeBodyArrays(found, settings, nodes, links, linkValues, bends, bendValues, anchorNodes, anchorValues);
    });
}

// No room is passed along, so the array must be sized beforehand from the node count of
// Xpbd_Describe.
int32_t Xpbd_Positions(uint64_t body, float* points) {
    return callOn(findXpbd(body), 0, [&](XpbdBody& found) { return found.positions(points); });
}

int32_t Xpbd_Displacements(uint64_t body, float* points) {
    return callOn(findXpbd(body), 0, [&](XpbdBody& found) { return found.displacements(points); });
}

float Xpbd_MaxSpeed(uint64_t body, float dt) {
    // The failure value sets the answer's type. With 0 in place of 0.0f the speed would be cut to
    // a whole number.
    return callOn(findXpbd(body), 0.0f, [&](XpbdBody& found) { return found.maxSpeed(dt); });
}

void Xpbd_SetNodePosition(uint64_t body, int32_t node, float x, float y, int32_t still) {
    // The flag comes as an integer; each value but 0 means still.
    changeOn(findXpbd(body), [&](XpbdBody& found) { found.setNodePosition(node, {x, y}, still != 0); });
}

void Xpbd_SetAnchorTarget(uint64_t body, int32_t anchor, float x, float y) {
    changeOn(findXpbd(body), [&](XpbdBody& found) { found.setAnchorTarget(anchor, {x, y}); });
}

int32_t Xpbd_Step(uint64_t body, float dt) {
    return callOn(findXpbd(body), 0, [&](XpbdBody& found) { return found.step(dt); });
}

// The targets come without a count, so their number has to fit the body, not the call.
int32_t Xpbd_StepTargets(uint64_t body, float dt, const float* targets) {
    return callOn(findXpbd(body), 0, [&](XpbdBody& found) { return found.stepTargets(dt, targets); });
}

void Xpbd_Reset(uint64_t body) {
    changeOn(findXpbd(body), [](XpbdBody& found) { found.reset(); });
}

int32_t Xpbd_Asleep(uint64_t body) {
    // An unknown body answers 0, the same as one that is awake, so a 0 doesn't prove that the body
    // exists.
    return callOn(findXpbd(body), 0, [](XpbdBody& found) { return found.asleep(); });
}

void Xpbd_Wake(uint64_t body) {
    changeOn(findXpbd(body), [](XpbdBody& found) { found.wake(); });
}
